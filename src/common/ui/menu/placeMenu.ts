const margin = 4;

export interface MenuPlace {
  left: number;
  top: number;
  /** Only where the menu is taller than the window. */
  height?: number;
}

/** Opens to the right of and below a point of the window, or wherever the menu then fits. */
export function placeMenu(
  { x, y }: { x: number; y: number },
  menu: { width: number; height: number },
  view: { width: number; height: number },
  opensAbove = false,
): MenuPlace {
  const left = x + menu.width + margin > view.width ? Math.max(x - menu.width, margin) : x;
  const isClamped = menu.height + 2 * margin > view.height;
  const height = isClamped ? view.height - 2 * margin : menu.height;
  let top = Math.max(y, margin);
  if (top + height + margin > view.height)
    top = Math.max((opensAbove ? y : view.height - margin) - height, margin);
  return { left, top, height: isClamped ? height : undefined };
}

export interface TargetRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface View {
  width: number;
  height: number;
  scrollX: number;
  scrollY: number;
}

export interface TooltipPlace {
  left: number;
  top: number;
  /** It stands on the other side of its target. */
  flipped: boolean;
  /** Moves the arrow back to the target's centre where the window's edge pushed the tooltip aside. */
  arrow?: { left?: string; top?: string };
}

const margin = 4;
const gap = 10;
const halfArrow = 6;

const within = (value: number, size: number, room: number) =>
  Math.max(margin, Math.min(value, room - margin - size));

/** Above the target where there is room, else below; or to its left, else to its right. */
export function placeTooltip(
  target: TargetRect,
  { width, height }: { width: number; height: number },
  view: View,
  horizontal: boolean,
): TooltipPlace {
  const { x, y } = target;
  if (horizontal) {
    const flipped = x - view.scrollX - width - gap < margin;
    const centred = y + target.height / 2 - height / 2;
    const top = within(centred - view.scrollY, height, view.height) + view.scrollY;
    return {
      left: Math.round(flipped ? x + target.width + gap : x - width - gap),
      top: Math.round(top),
      flipped,
      arrow: shift('top', centred - top),
    };
  }
  const flipped = y - view.scrollY - height - gap < margin;
  const centred = x + target.width / 2 - width / 2;
  const left = within(centred - view.scrollX, width, view.width) + view.scrollX;
  return {
    left: Math.round(left),
    top: Math.round(flipped ? y + target.height + gap : y - height - gap),
    flipped,
    arrow: shift('left', centred - left),
  };
}

function shift(side: 'left' | 'top', distance: number): TooltipPlace['arrow'] {
  return distance ? { [side]: `calc(50% + ${Math.round(distance - halfArrow)}px)` } : undefined;
}

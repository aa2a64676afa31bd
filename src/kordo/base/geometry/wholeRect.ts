/** An element's box in window coordinates as hosts take it: whole numbers, cut off. All zero without one. */
export function wholeRect(element: Element | null | undefined) {
  const { width, height, left, top } = element?.getBoundingClientRect?.() ?? new DOMRect();
  return {
    width: Math.trunc(width),
    height: Math.trunc(height),
    left: Math.trunc(left),
    top: Math.trunc(top),
  };
}

import { inWindow } from '../dom/zoom';

export interface Box {
  top: number;
  bottom: number;
  left: number;
  right: number;
  width: number;
  height: number;
}

const boxOf = (top: number, right: number, bottom: number, left: number): Box => ({
  top,
  bottom,
  left,
  right,
  width: right - left,
  height: bottom - top,
});

/** The boxes that the range's lines cover in the window, one for text that runs through several elements. */
export function getBoundingBoxesFromRange(range: Range): Box[] {
  const boxes: Box[] = [];
  let taken: DOMRect | undefined;
  for (const rect of Array.from(range.getClientRects(), inWindow)) {
    const { top, right, bottom, left } = rect;
    const isInside =
      taken && top >= taken.top && bottom <= taken.bottom && left >= taken.left && right <= taken.right;
    if (rect.width <= 1 || rect.height <= 1 || isInside) continue;
    taken = rect;
    const last = boxes.at(-1);
    // Safari leaves a hair's breadth between the two elements of a word.
    const overlaps =
      last && left < last.right + 1 && last.left < right + 1 && top <= last.bottom && last.top <= bottom;
    if (overlaps)
      boxes[boxes.length - 1] = boxOf(
        Math.max(last.top, top),
        right,
        Math.min(last.bottom, bottom),
        last.left,
      );
    else boxes.push(boxOf(top, right, bottom, left));
  }
  return boxes;
}

export interface LineBox {
  top: number;
  bottom: number;
  left: number;
  right: number;
  width: number;
  height: number;
}

const boxOf = (top: number, bottom: number, left: number, right: number): LineBox => ({
  top,
  bottom,
  left,
  right,
  width: right - left,
  height: bottom - top,
});

/** The lines that a text's rectangles make: pieces of one line that overlap count as one. */
export function lineBoxes(rects: Iterable<DOMRect>, keepTiny = false): LineBox[] {
  const lines: LineBox[] = [];
  let taken: DOMRect | undefined;
  for (const rect of rects) {
    const { top, right, bottom, left } = rect;
    const isInside =
      taken && top >= taken.top && bottom <= taken.bottom && left >= taken.left && right <= taken.right;
    if ((!keepTiny && (rect.width <= 1 || rect.height <= 1)) || isInside) continue;
    taken = rect;
    const last = lines.at(-1);
    // Safari leaves a hair's breadth between the two elements of a word.
    const overlaps =
      last && left < last.right + 1 && last.left < right + 1 && top <= last.bottom && last.top <= bottom;
    if (!overlaps) lines.push(boxOf(top, bottom, left, right));
    else
      lines[lines.length - 1] = boxOf(
        Math.max(last.top, top),
        Math.min(last.bottom, bottom),
        last.left,
        right,
      );
  }
  return lines;
}

/*
 * Turns column and row indexes into pixel offsets by adding up sizes.
 */
import type { Rect } from 'prosemirror-tables';

/** Where the line before an index runs. */
export function sumUntil(sizes: readonly number[], index: number): number {
  let sum = 0;
  for (let i = 0; i < index && i < sizes.length; i++) sum += sizes[i];
  return sum;
}

/**
 * Right and bottom are measured from the far edges: columns of 100, 50 and 50 with right at 2 give
 * 50.
 */
export function cellRectToPixels(rows: readonly number[], cols: readonly number[], rect: Rect) {
  const rest = (sizes: readonly number[], index: number) =>
    sumUntil(sizes, sizes.length) - sumUntil(sizes, index);
  return {
    left: sumUntil(cols, rect.left),
    right: rest(cols, rect.right),
    top: sumUntil(rows, rect.top),
    bottom: rest(rows, rect.bottom),
  };
}

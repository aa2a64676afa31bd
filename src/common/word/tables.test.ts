/*
 * Checks how `continueSpans` fills the rows below tall cells. Tables are written as short text,
 * parsed into cells, and the names in the result are joined again for comparison.
 */
import { expect, test } from 'vitest';
import { continueSpans } from './tables';

/** `a21` is two rows high and one column wide; a continued cell shows as its width. */
test.each([
  ['a12 b21 / c11 d11', 'a B / c d 1'],
  ['a22 b11 / c11 / d11 e11 f11', 'A b / 2 c / d e f'],
  ['a11 b11 c31 d11 / e21 f11 g11 / h11 i11', 'a b C d / E f 1 g / 1 h 1 i'],
  ['a31 / / ', 'A / 1 / 1'],
])('the cells %s stand in their columns', (table, expected) => {
  const rows = table.split('/').map(row =>
    [...row.matchAll(/(\w)(\d)(\d)/g)].map(([, name, high, wide]) => ({
      name,
      attrs: { rowspan: Number(high), colspan: Number(wide) },
    })),
  );
  // In the second case `a22` starts as `A`, and the `2` below it keeps both its columns, so `c`
  // lands in the third.
  const cells = continueSpans(rows, {
    start: cell => ({ ...cell, name: cell.name.toUpperCase() }),
    continued: colspan => ({ name: String(colspan), attrs: { rowspan: 1, colspan } }),
  });
  expect(cells.map(row => row.map(({ name }) => name).join(' ')).join(' / ')).toBe(expected);
});

/*
 * Moves a block of rows or columns to a boundary of the same or another grid. The target is first
 * made large enough, then the cells are lifted out, and moveColumns() or moveRows() puts them in.
 * The moved cells carry the class 'selected', by which the first of them is found again at the end
 * to become the active cell.
 */
import type { EditorMultiRange } from '../../base/plugins/EditorMultiRange';
import { Axis, type AxisValue } from '../../base/structure/tableDefs';
import { setActive } from '../adornments/activeTable';
import { layout } from '../adornments/adornments';
import { createEmptyTd, insertTd, normalizeCellBorders } from '../model/cells';
import { insertColumns, insertRows } from '../model/editStructure';
import { type Cell, colsOf, tableFor, tdFor } from '../model/findTables';
import { matrix } from '../model/matrix';
import { clear, create } from '../selection/cellSelection';

/** The cells of a row or column that begin there; null where another cell covers the place. */
type Line = (Cell | null)[];

/** Takes rows or columns out of one table and puts them into another, or elsewhere in the same. */
export function moveLines(
  source: HTMLElement,
  target: HTMLElement,
  axis: AxisValue,
  indexes: number[],
  boundary: number,
  multirange: EditorMultiRange,
): void {
  const [from, to] = [tableFor(source)!, tableFor(target)!];
  const isColumn = axis === Axis.VERTICAL;
  // Lines taken out before the boundary shift it. Moving columns 1 and 2 to boundary 5 gives 5 - 2
  // = 3.
  const at = source === target ? boundary - indexes.filter(index => index < boundary).length : boundary;
  clear();
  const across = (table: HTMLTableElement) => {
    const grid = matrix(table)!;
    return isColumn ? grid.length : (grid[0]?.length ?? 0);
  };
  const missing = across(from) - across(to);
  if (missing > 0) (isColumn ? insertRows : insertColumns)(to, across(to), missing);
  // A target that is larger across needs filling instead: 3 rows moved into 5 give -2 missing, so
  // each column gets 2 empty cells.
  const surplus = Math.max(-missing, 0);
  const grid = matrix(from)!;
  const take = (row: number, column: number): Cell | null => {
    const info = grid[row][column]?.info;
    // A merged cell is taken only at its top left place, so that it does not turn up twice.
    if (!info || info.startRowIndex !== row || info.startColIndex !== column) return null;
    info.node.classList.add('selected');
    return info.node;
  };
  const lines: Line[] = indexes.map(index => {
    const cells = isColumn
      ? grid.map((_, row) => take(row, index))
      : Array.from(grid[index], (_, column) => take(index, column));
    return [...cells, ...Array.from({ length: surplus }, () => createEmptyTd({ class: 'selected' }))];
  });
  // Only now, when all lines have been collected from the grid, may cells leave the table.
  for (const cell of lines.flat()) cell?.remove();
  if (isColumn) moveColumns(from, to, lines, indexes, at);
  else moveRows(from, to, lines, indexes, at);
  if (source !== target) {
    // A source that has lost all its rows or columns is removed as a whole.
    if (from.rows.length && colsOf(from).length) {
      normalizeCellBorders(from);
      layout(source);
    } else source.remove();
  }
  normalizeCellBorders(to);
  layout(target);
  setActive(target, tdFor(to.querySelector('td.selected')));
  create(target, multirange);
}

function moveColumns(
  from: HTMLTableElement,
  to: HTMLTableElement,
  lines: Line[],
  indexes: number[],
  at: number,
) {
  // Looked up together before any is removed, since each removal would shift the positions of the
  // rest.
  const cols = indexes.map(index => colsOf(from)[index]);
  for (const col of cols) col?.remove();
  // `at` already allows for the removed columns, so it is looked up after they are gone.
  const next = colsOf(to)[at];
  for (const col of cols)
    if (next) next.before(col);
    else to.querySelector(':scope > colgroup')?.append(col);
  // Read once, after the old cells have left; all lines go in against this same grid.
  const grid = matrix(to)!;
  for (const line of lines)
    for (const [row, cell] of line.entries()) if (cell) insertTd(cell, row, at, to, grid);
}

function moveRows(
  from: HTMLTableElement,
  to: HTMLTableElement,
  lines: Line[],
  indexes: number[],
  at: number,
) {
  // With their own colours.
  const rows = indexes.map(index => from.rows[index]);
  for (const row of rows) row.remove();
  // Null at the end of the table, where insertBefore() then appends.
  const next = to.rows[at] ?? null;
  for (const [number, row] of rows.entries()) {
    // The row element itself moves along, and its cells return in column order with the fillers
    // last.
    row.append(...lines[number].filter(cell => cell !== null));
    // The row joins the section of the row it goes before, or the first body when there is none.
    (next?.parentNode ?? to.tBodies[0]).insertBefore(row, next);
  }
}

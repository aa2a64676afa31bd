/*
 * Adds and removes rows, columns or the whole table while spans and col elements keep step with
 * the cells. Each row or column edit reads the table into a grid, changes the DOM by it, and ends
 * in columnsChanged or rowsChanged, which act only when the element handed in is itself a
 * vq-table; a bare table gets just the structural change. The edits return false when they have
 * changed nothing.
 */
import { isVqtable } from '../../base/dom/nodeKinds';
import { Axis } from '../../base/structure/tableDefs';
import { removeStyle } from '../../base/styles/styleText';
import { layout, updateAdornments } from '../adornments/adornments';
import { layoutMenuButton } from '../adornments/menuButton';
import { createEmptyTd, insertTd, normalizeCellBorders, setColSpan, setRowSpan } from './cells';
import { colsOf, tableFor, vqTablefor } from './findTables';
import { type CellInfo, infosOf, type Matrix, matrix } from './matrix';

/** Brings an edited table's borders and handles in line with its new columns. */
function columnsChanged(element: Element): void {
  if (!isVqtable(element)) return;
  normalizeCellBorders(element);
  layout(element);
}

function rowsChanged(element: Element): void {
  if (!isVqtable(element)) return;
  normalizeCellBorders(element);
  updateAdornments(element, Axis.HORIZONTAL);
  layoutMenuButton();
}

/** Takes the whole table out of the note. */
export function deleteTable(element: Element | null): boolean {
  // The frame is preferred to the table in it, or an empty frame would stay in the note.
  const whole = vqTablefor(element) ?? tableFor(element);
  if (!whole?.parentNode) return false;
  whole.remove();
  return true;
}

export function insertColumns(element: Element, index: number, count = 1): boolean {
  const table = tableFor(element);
  const cols = table ? colsOf(table) : [];
  // The index is a boundary between columns: 0 puts the new ones in front, cols.length behind the
  // last.
  if (!table || index < 0 || index > cols.length) return false;
  const grid = matrix(table)!;
  const reference = Math.max(index - 1, 0);
  // A cell over columns 1 to 3 is crossed by index 2 and gets wider; index 4 lies just behind it,
  // so new cells are added there.
  const isInside = (info: CellInfo) => index > 0 && info.startColIndex < index && info.endColIndex >= index;
  for (let added = 0; added < count; added++) {
    const col = cols[reference]?.cloneNode(false) ?? document.createElement('col');
    if (cols[index]) cols[index].before(col);
    else table.querySelector(':scope > colgroup')?.append(col);
  }
  for (const [rowIndex, row] of grid.entries()) {
    const info = row[reference]?.info;
    // A cell that spans rows turns up in each of them; acting only where it begins widens it once,
    // and a new cell beside it takes over its rowSpan.
    if (info?.startRowIndex !== rowIndex) continue;
    if (isInside(info)) {
      setColSpan(info.node, info.node.colSpan + count);
      continue;
    }
    for (let added = 0; added < count; added++) {
      const cell = createEmptyTd({ style: info.node.getAttribute('style'), rowSpan: info.node.rowSpan });
      // In a smart table, who adds a column beside dates may want to write there.
      removeStyle(cell, '--vq-typeInfo');
      insertTd(cell, rowIndex, index, table, grid);
    }
  }
  columnsChanged(element);
  return true;
}

const cellsOfRow = (grid: Matrix, row: number): CellInfo[] => [
  ...new Set((grid[row] ?? []).flatMap(slot => slot?.info ?? [])),
];

/** The row that a new one takes after: the one above, but a smart table's titles lack the types of its columns. */
function modelRow({ rows }: HTMLTableElement, index: number): number {
  const above = Math.max(index - 1, 0);
  const isTitles = rows[above]?.matches('[style*="--vq-compatible"]');
  return isTitles && rows[above + 1] ? above + 1 : above;
}

export function insertRows(element: Element, index: number, count = 1): boolean {
  const table = tableFor(element);
  if (!table || index < 0 || index > table.rows.length) return false;
  const grid = matrix(table)!;
  const isInside = (info: CellInfo) => index > 0 && info.startRowIndex < index && info.endRowIndex >= index;
  const references = cellsOfRow(grid, modelRow(table, index));
  // Counted from the grid and not from node.rowSpan, which may be 0 for a cell that reaches the
  // last row. A cell over rows 1 to 3 gets 3 + 2 = 5 when two rows go in.
  for (const info of references)
    if (isInside(info)) setRowSpan(info.node, info.endRowIndex - info.startRowIndex + 1 + count);
  const next = table.rows[index];
  // New rows join the section of the row they push down, or at the end that of the last row.
  const section = next?.parentNode ?? table.rows[index - 1]?.parentNode ?? table;
  for (let added = 0; added < count; added++) {
    const row = document.createElement('tr');
    for (const info of references) {
      if (isInside(info)) continue;
      const { node } = info;
      const cell = createEmptyTd({ style: node.getAttribute('style'), colSpan: node.colSpan });
      cell.style.removeProperty('height');
      if (!cell.getAttribute('style')) cell.removeAttribute('style');
      row.append(cell);
    }
    section.insertBefore(row, next ?? null);
  }
  rowsChanged(element);
  return true;
}

/** The distinct indexes within the grid, the last one first. */
const validIndexes = (indexes: number[] | null | undefined, length: number): number[] =>
  [...new Set(indexes ?? [])]
    .filter(index => Number.isInteger(index) && index >= 0 && index < length)
    .sort((a, b) => b - a);

export function deleteColumns(element: Element, indexes: number[] | null | undefined): boolean {
  const table = tableFor(element);
  if (!table) return false;
  const length = Math.max(0, ...matrix(table)!.map(row => row.length));
  const valid = validIndexes(indexes, length);
  if (!valid.length) return false;
  if (valid.length === length) return deleteTable(element);
  // The last index goes first, so the ones still to come stay right, and the grid is read anew
  // each time. Deleting columns 2 and 1 under a cell over 0 to 2 takes its colSpan from 3 to 2 to
  // 1.
  for (const index of valid) {
    const covering = infosOf(matrix(table)!).filter(
      ({ startColIndex, endColIndex }) => startColIndex <= index && endColIndex >= index,
    );
    for (const { node } of covering)
      if (node.colSpan > 1) setColSpan(node, node.colSpan - 1);
      else node.remove();
    colsOf(table)[index]?.remove();
  }
  columnsChanged(element);
  return true;
}

export function deleteRows(element: Element, indexes: number[] | null | undefined): boolean {
  const table = tableFor(element);
  if (!table) return false;
  const { length } = table.rows;
  const valid = validIndexes(indexes, length);
  if (!valid.length) return false;
  if (valid.length === length) return deleteTable(element);
  for (const index of valid) {
    const grid = matrix(table)!;
    for (const { node, startRowIndex, endRowIndex, startColIndex } of cellsOfRow(grid, index)) {
      if (endRowIndex === startRowIndex) continue;
      // The difference is one less than the rows covered, thus the span that remains: 3 for a cell
      // over rows 1 to 4.
      setRowSpan(node, endRowIndex - startRowIndex);
      // What begins in the row that goes lives on in the next one.
      if (startRowIndex === index) insertTd(node, index + 1, startColIndex, table, grid);
    }
    // Only now, because insertTd looks for the next row at index + 1, which holds while this one
    // is still in the table.
    table.rows[index].remove();
  }
  rowsChanged(element);
  return true;
}

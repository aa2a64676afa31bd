/*
 * Joins a rectangle of cells into its top left cell, and splits a merged cell into single ones
 * again. Both first turn cells into records of a grid, one passed in or one read from the table,
 * and take spans and positions from those records while the DOM changes. At the end tableChanged
 * tidies the borders, and after a merge also calls layout, but only for a table inside a vq-table.
 */
import { isEmpty } from '../../base/dom/emptiness';
import { isInlineNode } from '../../base/dom/nodeKinds';
import { State } from '../../base/structure/tableDefs';
import { layout } from '../adornments/adornments';
import { createEmptyTd, insertTd, normalizeCellBorders, setColSpan, setRowSpan } from './cells';
import { type Cell, tableFor, vqTablefor } from './findTables';
import { type CellInfo, infoForCell, type Matrix, matrix } from './matrix';

/** The cells of a full rectangle, row by row, or null when the cells don't fill one. */
function infosForMerge(cells: readonly Cell[], grid?: Matrix | null): CellInfo[] | null {
  if (cells.length < 2) return null;
  const known = grid ?? matrix(tableFor(cells[0]));
  const infos = cells.map(cell => infoForCell(cell, known));
  if (!known || infos.includes(undefined)) return null;
  const found = infos as CellInfo[];
  // The mark lets the scan below tell the given cells from others in their bounding box. Single
  // cells at row 0, column 0 and at row 1, column 1 have a box of 2 by 2 whose other two places
  // are unmarked, so the answer is null.
  for (const info of found) info.state |= State.MERGE_CANDIDATE;
  const top = Math.min(...found.map(info => info.startRowIndex));
  const bottom = Math.max(...found.map(info => info.endRowIndex));
  const left = Math.min(...found.map(info => info.startColIndex));
  const right = Math.max(...found.map(info => info.endColIndex));
  const merged: CellInfo[] = [];
  for (let row = top; row <= bottom; row++)
    for (let column = left; column <= right; column++) {
      const info = known[row][column]?.info;
      if (!info || !(info.state & State.MERGE_CANDIDATE)) return null;
      // Each cell counts once, at its top left place; hence the first record is the corner into
      // which mergeCells puts everything.
      if (info.startRowIndex === row && info.startColIndex === column) merged.push(info);
    }
  return merged;
}

export const mergeable = (cells: readonly Cell[]): boolean => infosForMerge(cells) !== null;
export const unmergeable = (cells: readonly Cell[]): boolean =>
  cells.some(cell => cell.rowSpan > 1 || cell.colSpan > 1);

function tableChanged(table: HTMLTableElement, changesWidths: boolean): void {
  const frame = vqTablefor(table);
  if (!frame) return;
  normalizeCellBorders(table);
  if (changesWidths) layout(frame);
}

/** Makes one cell of a rectangle of cells, with the content of all of them. */
export function mergeCells(cells: readonly Cell[], grid?: Matrix | null): Cell | null {
  const infos = infosForMerge(cells, grid);
  if (!infos) return null;
  const [target, ...others] = infos;
  const { node } = target;
  let [colSpan, rowSpan] = [
    target.endColIndex - target.startColIndex + 1,
    target.endRowIndex - target.startRowIndex + 1,
  ];
  let isTargetEmpty = isBlank(node);
  for (const info of others) {
    // In a grid older than the table, cells may be gone already; they must not add to the spans or
    // the content.
    if (!info.node.isConnected && node.isConnected) continue;
    colSpan = Math.max(colSpan, info.endColIndex - target.startColIndex + 1);
    rowSpan = Math.max(rowSpan, info.endRowIndex - target.startRowIndex + 1);
    info.node.remove();
    if (isBlank(info.node)) continue;
    // What a blank target holds goes when the first real content arrives, so no placeholder stays
    // in front of it.
    if (isTargetEmpty) node.replaceChildren();
    else if (isInlineNode(node.lastChild) && isInlineNode(info.node.firstChild)) node.append(' ');
    node.append(...info.node.childNodes);
    isTargetEmpty = false;
  }
  setColSpan(node, colSpan);
  setRowSpan(node, rowSpan);
  tableChanged(tableFor(node)!, true);
  return node;
}

/** Whatever the cell's own style. */
const isBlank = (cell: Cell): boolean => [...cell.childNodes].every(child => isEmpty(child));

/** The cell and the new cells that cover the rest of its place. */
export function splitCell(cell: Cell, grid?: Matrix | null): Cell[] {
  // For each of a thousand cells the grid would take seconds.
  if (cell.rowSpan === 1 && cell.colSpan === 1) return [cell];
  const table = tableFor(cell);
  const known = grid ?? matrix(table);
  const info = infoForCell(cell, known);
  if (!table || !known || !info) return [cell];
  // Done before the style is copied, so that neither the cell nor the new ones keep the height of
  // the merged one.
  cell.style.removeProperty('height');
  const style = cell.getAttribute('style');
  const cells = [cell];
  for (let row = info.startRowIndex; row <= info.endRowIndex; row++)
    for (let column = info.startColIndex; column <= info.endColIndex; column++) {
      if (row === info.startRowIndex && column === info.startColIndex) continue;
      const added = createEmptyTd({ style });
      // The grid still shows the table before the split, so in each row the new cells line up in
      // front of the first old cell to the right of the area, or at the row's end.
      insertTd(added, row, column, table, known);
      cells.push(added);
    }
  setColSpan(cell, 1);
  setRowSpan(cell, 1);
  tableChanged(table, false);
  return cells;
}

/**
 * No grid is passed on, since each split outdates it.
 */
export const splitCells = (cells: readonly Cell[]): Cell[] => cells.flatMap(cell => splitCell(cell));

import { isTable, isVqtable } from '../../base/dom/nodeKinds';
import { State } from '../../base/structure/tableDefs';
import { type Cell, tableFor } from './findTables';

/** One cell, and the places of the grid that it covers. */
export interface CellInfo {
  startRowIndex: number;
  endRowIndex: number;
  startColIndex: number;
  endColIndex: number;
  nodeRowIndex: number;
  nodeColIndex: number;
  node: Cell;
  /** Bits of `State`. */
  state: number;
}

export interface Slot {
  /** The cell that covers this place. All places of a cell share the record. */
  info?: CellInfo;
  /** The cell that stands at this position among the cells of the row's element. */
  origin?: CellInfo;
}

/** The rows of a table as a grid. It doesn't follow later changes of the table. */
export type Matrix = Slot[][];

/** A span far beyond the table would take all memory. */
const maxSpan = 1000;

const slotAt = (grid: Matrix, row: number, column: number): Slot => {
  grid[row] ??= [];
  grid[row][column] ??= {};
  return grid[row][column];
};

export function matrix(node: Node | null | undefined, { selection = false } = {}): Matrix | null {
  const table = isTable(node) || isVqtable(node) ? tableFor(node) : null;
  if (!table) return null;
  const grid: Matrix = [];
  const { rows } = table;
  for (const [rowIndex, row] of [...rows].entries()) {
    grid[rowIndex] ??= [];
    let column = 0;
    for (const [position, cell] of [...row.cells].entries()) {
      const colSpan = Math.min(cell.colSpan, maxSpan);
      // A span of 0 reaches down to the last row.
      const rowSpan = Math.min(cell.rowSpan || rows.length, rows.length - rowIndex);
      while (grid[rowIndex][column]?.info) column += 1;
      const info: CellInfo = {
        startRowIndex: rowIndex,
        endRowIndex: rowIndex + rowSpan - 1,
        startColIndex: column,
        endColIndex: column + colSpan - 1,
        nodeRowIndex: rowIndex,
        nodeColIndex: position,
        node: cell,
        state:
          (selection && cell.classList.contains('selected') ? State.SELECTED : 0) |
          (rowSpan > 1 || colSpan > 1 ? State.MERGED : 0),
      };
      slotAt(grid, rowIndex, position).origin = info;
      for (let end = column + colSpan; column < end; column++)
        for (let down = 0; down < rowSpan; down++) slotAt(grid, rowIndex + down, column).info = info;
    }
  }
  return grid;
}

export const infosOf = (grid: Matrix): CellInfo[] => [
  ...new Set(grid.flatMap(row => [...row].flatMap(slot => slot?.info ?? []))),
];

export function infoForCell(cell: Cell | null | undefined, grid?: Matrix | null): CellInfo | undefined {
  if (!cell) return undefined;
  const known = grid ?? matrix(tableFor(cell));
  for (const row of known ?? []) {
    const found = row.find(slot => slot?.origin?.node === cell);
    if (found) return found.origin;
  }
}

/** The grid boundary before the cell, or behind it. */
export function colIndex(cell: Cell, after = false): number {
  const info = infoForCell(cell);
  if (!info) return -1;
  return after ? info.endColIndex + 1 : info.startColIndex;
}

export function rowIndex(cell: Cell, after = false): number {
  const info = infoForCell(cell);
  if (!info) return -1;
  return after ? info.endRowIndex + 1 : info.startRowIndex;
}

export interface RectIndexes {
  startRowIndex: number;
  endRowIndex: number;
  startColIndex: number;
  endColIndex: number;
}

/** The smallest rectangle around the given one whose edges cross no cell. */
export function expandIntoRectIndexes(
  grid: Matrix,
  startRowIndex: number,
  endRowIndex: number,
  startColIndex: number,
  endColIndex: number,
): RectIndexes {
  const rect = { startRowIndex, endRowIndex, startColIndex, endColIndex };
  for (let row = startRowIndex; row <= endRowIndex; row++)
    for (let column = startColIndex; column <= endColIndex; column++) {
      const info = grid[row]?.[column]?.info;
      if (!info) continue;
      const wider = [
        Math.min(startRowIndex, info.startRowIndex),
        Math.max(endRowIndex, info.endRowIndex),
        Math.min(startColIndex, info.startColIndex),
        Math.max(endColIndex, info.endColIndex),
      ] as const;
      if (String(wider) !== String(Object.values(rect))) return expandIntoRectIndexes(grid, ...wider);
    }
  return rect;
}

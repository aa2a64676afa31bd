import { touching } from '../../base/input/touch';
import type { EditorMultiRange } from '../../base/plugins/EditorMultiRange';
import { normalize } from '../../base/range/normalize';
import { currentRange, fromInfo, selectNodeContents, selectRange } from '../../base/range/rangePoints';
import { Axis, type AxisValue, CELL_HTML, State } from '../../base/structure/tableDefs';
import { getActive, getActiveCell, setActive } from '../adornments/activeTable';
import { generateAdornments, updateAdornments } from '../adornments/adornments';
import { type Cell, cellsForNode, tableFor } from '../model/findTables';
import {
  expandIntoRectIndexes,
  infoForCell,
  infosOf,
  type Matrix,
  matrix,
  type RectIndexes,
} from '../model/matrix';
import { getPastableHtml } from './getPastableHtml';

interface HandleState {
  node: Element;
  state: number;
}

interface TableSelectionState {
  vqTable: HTMLElement;
  /** Holds the caret meanwhile. */
  cursorProxy: HTMLElement;
  multirange: EditorMultiRange;
  activationTimer: ReturnType<typeof setTimeout> | null;
  anchorCell: Cell;
  colVector: HandleState[];
  rowVector: HandleState[];
  matrix: Matrix;
  /** One for each selected cell. */
  ranges: Map<Cell, Range>;
}

type WholeCellRange = Range & { fillContainer?: boolean };

let selection: TableSelectionState | null = null;

const isIn = (table: Element | null | undefined) => table === undefined || selection?.vqTable === table;

export const isActive = (table?: Element | null): boolean =>
  selection !== null && !selection.activationTimer && isIn(table);
export const isPending = (table?: Element | null): boolean =>
  Boolean(selection?.activationTimer) && isIn(table);

/** Pending or active: keys and commands don't wait for the caret to be parked. */
export const exists = (table?: Element | null): boolean => selection !== null && isIn(table);

const handlesOf = (table: Element, part: string): HandleState[] =>
  [...table.querySelectorAll(`.${part} .handles > .handle`)].map(node => ({ node, state: 0 }));

function wholeCell(cell: Cell): Range {
  const range: WholeCellRange = document.createRange();
  range.selectNodeContents(cell);
  range.fillContainer = true;
  return range;
}

/** The bits of a row's or a column's handle: some, all, and whether all can be dragged along. */
function handleBits(counts: number[], at: number, whole: number, coupled: Set<number>): number {
  if (!counts[at]) return 0;
  if (counts[at] < whole) return State.SELECTED;
  const isFree = [...coupled].every(other => counts[other] === whole);
  return State.SELECTED | State.WHOLE_SELECTED | (isFree ? State.DRAGGABLE : 0);
}

/** Selects just the cells that the given matrix of the same table marks. */
function apply(state: TableSelectionState, wanted: Matrix, force = false): boolean {
  const isWanted = (row: number, column: number) =>
    Boolean((wanted[row]?.[column]?.info?.state ?? 0) & State.SELECTED);
  const rowCounts: number[] = [];
  const colCounts: number[] = [];
  const coupledRows: Set<number>[] = [];
  const coupledCols: Set<number>[] = [];
  const rowCount = state.matrix.length;
  const colCount = state.matrix[0]?.length ?? 0;
  for (const info of infosOf(state.matrix)) {
    const { startRowIndex, endRowIndex, startColIndex, endColIndex, node } = info;
    const selected = isWanted(startRowIndex, startColIndex);
    if (force || selected !== Boolean(info.state & State.SELECTED)) {
      if (selected) state.ranges.set(node, wholeCell(node));
      else state.ranges.delete(node);
      node.classList.toggle('selected', selected);
      if (node.className === '') node.removeAttribute('class');
      info.state = selected ? info.state | State.SELECTED : info.state & ~State.SELECTED;
    }
    if (!selected) continue;
    for (let row = startRowIndex; row <= endRowIndex; row++)
      for (let column = startColIndex; column <= endColIndex; column++) {
        rowCounts[row] = (rowCounts[row] ?? 0) + 1;
        colCounts[column] = (colCounts[column] ?? 0) + 1;
        coupledRows[row] ??= new Set();
        coupledCols[column] ??= new Set();
        for (let other = startRowIndex; other <= endRowIndex; other++) coupledRows[row].add(other);
        for (let other = startColIndex; other <= endColIndex; other++) coupledCols[column].add(other);
      }
  }
  const mark = (vector: HandleState[], counts: number[], whole: number, coupled: Set<number>[]) => {
    for (const [at, handle] of vector.entries()) {
      handle.state = handleBits(counts, at, whole, coupled[at] ?? new Set());
      const { classList } = handle.node;
      classList.toggle('selected', (handle.state & State.SELECTED) > 0);
      classList.toggle('wselected', (handle.state & State.WHOLE_SELECTED) > 0);
      classList.toggle('draggable', (handle.state & State.DRAGGABLE) > 0);
    }
  };
  state.multirange.setTextRanges(getCells().flatMap(cell => state.ranges.get(cell) ?? []));
  mark(state.colVector, colCounts, rowCount, coupledCols);
  mark(state.rowVector, rowCounts, colCount, coupledRows);
  return rowCounts.length > 0;
}

export const isParked = (range: Range | null): boolean =>
  selection?.cursorProxy.contains(range?.commonAncestorContainer ?? null) ?? false;

/** The caret goes where no text shows it. While a button is down, the browser keeps pulling it out again. */
export function parkCaret(): void {
  if (!selection || touching()) return;
  clearTimeout(selection.activationTimer ?? undefined);
  selection.activationTimer = null;
  selectNodeContents(selection.cursorProxy);
}

/** The selection is active once the caret has arrived. A finger on the page leaves the caret where it is. */
function activate(state: TableSelectionState): void {
  if (touching()) return;
  state.activationTimer = setTimeout(() => {
    parkCaret();
    state.activationTimer = setTimeout(() => {
      state.activationTimer = null;
    }, 10);
  }, 10);
}

function createProxy(table: HTMLTableElement): HTMLElement {
  const proxy = table.querySelector<HTMLElement>('cursor-proxy') ?? document.createElement('cursor-proxy');
  proxy.textContent = '\u00a0';
  // Chrome counts from here to where it puts the caret into a word that is composed. Behind the cells that could be
  // beyond the note, once one of them is empty: the word would end there.
  table.prepend(proxy);
  return proxy;
}

/**
 * Selects cells as wholes: those from the start to the end, with an axis their whole rows or columns.
 * Without a start, those that are still marked, after a change of the table.
 */
export function create(
  vqTable: HTMLElement,
  multirange: EditorMultiRange,
  startCell?: Cell | null,
  endCell?: Cell | null,
  axis?: AxisValue,
): boolean {
  const marked = matrix(vqTable, { selection: true });
  const table = tableFor(vqTable);
  if (!marked || !table) return false;
  const start = startCell ?? infosOf(marked).find(({ state }) => state & State.SELECTED)?.node;
  clear();
  if (!start) {
    vqTable.classList.remove('multirange');
    return false;
  }
  generateAdornments(vqTable);
  updateAdornments(vqTable);
  vqTable.classList.add('multirange');
  selection = {
    vqTable,
    cursorProxy: createProxy(table),
    multirange,
    activationTimer: null,
    anchorCell: start,
    colVector: handlesOf(vqTable, 'columns'),
    rowVector: handlesOf(vqTable, 'rows'),
    matrix: matrix(vqTable)!,
    ranges: new Map(),
  };
  const state = selection;
  multirange.cellSelection = {
    getCells,
    getPasteCell,
    getPastableHtml: dark => getPastableHtml(getCells(), dark),
    getWrittenCell,
    end: () => end(state),
  };
  activate(state);
  if (startCell) return selectTo(endCell ?? startCell, axis);
  const isAny = apply(selection, marked, true);
  multirange.editor.lentSelection.lend();
  return isAny;
}

function end(state: TableSelectionState): void {
  const written = isParked(currentRange()) ? getWrittenCell() : null;
  clearTimeout(state.activationTimer ?? undefined);
  for (const { node } of infosOf(state.matrix)) {
    node.classList.remove('selected');
    if (node.className === '') node.removeAttribute('class');
  }
  for (const { node } of [...state.colVector, ...state.rowVector])
    node.classList.remove('selected', 'wselected', 'draggable');
  state.cursorProxy.remove();
  state.vqTable.classList.remove('multirange');
  selection = null;
  // The caret would be left between the cells, where a key may take the table apart.
  if (written?.isConnected) state.multirange.editor.selection.selectEnd(written);
}

function selectRect(grid: Matrix, rect: RectIndexes, selected = true): void {
  const { startRowIndex, endRowIndex, startColIndex, endColIndex } = rect;
  const wide = expandIntoRectIndexes(grid, startRowIndex, endRowIndex, startColIndex, endColIndex);
  for (let row = wide.startRowIndex; row <= wide.endRowIndex; row++)
    for (let column = wide.startColIndex; column <= wide.endColIndex; column++) {
      const info = grid[row]?.[column]?.info;
      if (info) info.state = selected ? info.state | State.SELECTED : info.state & ~State.SELECTED;
    }
}

/** The first cell of the cell's row or column stands for the whole. */
function leadingCell(grid: Matrix, cell: Cell, axis?: AxisValue): Cell {
  const info = infoForCell(cell, grid);
  if (!info || !axis) return cell;
  const slot = axis === Axis.VERTICAL ? grid[0]?.[info.startColIndex] : grid[info.startRowIndex]?.[0];
  return slot?.info?.node ?? cell;
}

export function selectTo(cell: Cell, axis?: AxisValue): boolean {
  if (!selection) throw new Error('Calling util.table.selection.selectTo on inactive model.');
  const grid = matrix(selection.vqTable)!;
  const from = infoForCell(selection.anchorCell, grid);
  const to = infoForCell(cell, grid);
  if (!from || !to) return false;
  const rect = {
    startRowIndex: Math.min(from.startRowIndex, to.startRowIndex),
    endRowIndex: Math.max(from.endRowIndex, to.endRowIndex),
    startColIndex: Math.min(from.startColIndex, to.startColIndex),
    endColIndex: Math.max(from.endColIndex, to.endColIndex),
  };
  if (axis === Axis.VERTICAL) Object.assign(rect, { startRowIndex: 0, endRowIndex: grid.length - 1 });
  if (axis === Axis.HORIZONTAL) Object.assign(rect, { startColIndex: 0, endColIndex: grid[0].length - 1 });
  selectRect(grid, rect);
  setActive(selection.vqTable, leadingCell(grid, cell, axis));
  return apply(selection, grid);
}

export function toggleAt(cell: Cell, axis?: AxisValue): boolean {
  if (!selection) throw new Error('Calling util.table.selection.toggleAt on inactive model.');
  const grid = matrix(selection.vqTable, { selection: true })!;
  const info = infoForCell(cell, grid);
  if (!info) return false;
  if (!axis) info.state ^= State.SELECTED;
  else {
    const isColumn = axis === Axis.VERTICAL;
    const handle = isColumn
      ? selection.colVector[info.startColIndex]
      : selection.rowVector[info.startRowIndex];
    const { startRowIndex, endRowIndex, startColIndex, endColIndex } = info;
    const band = isColumn
      ? { startRowIndex: 0, endRowIndex: grid.length - 1, startColIndex, endColIndex }
      : { startRowIndex, endRowIndex, startColIndex: 0, endColIndex: grid[0].length - 1 };
    selectRect(grid, band, !((handle?.state ?? 0) & State.WHOLE_SELECTED));
  }
  setActive(selection.vqTable, leadingCell(grid, cell, axis));
  if (apply(selection, grid)) return true;
  // With the last cell gone, nothing would show where the caret is.
  clear();
  selectRange(normalize(fromInfo({ container: cell, offset: 0 })));
  return false;
}

export function clear(): void {
  selection?.multirange.clear();
}

const placesOf = (grid: Matrix) =>
  infosOf(grid).flatMap(({ node, startRowIndex, endRowIndex, startColIndex, endColIndex }) => [
    node,
    startRowIndex,
    endRowIndex,
    startColIndex,
    endColIndex,
  ]);

/**
 * Somebody else has changed the note: the selected cells that are left stay selected, wherever they stand now.
 * True: the table has other rows or columns.
 */
export function followTable(): boolean {
  if (!selection) return false;
  const { vqTable, multirange } = selection;
  const { lentSelection } = multirange.editor;
  const wasLent = lentSelection.isLent;
  const [before, now] = [selection.matrix, matrix(vqTable) ?? []].map(placesOf);
  if (before.length === now.length && before.every((each, i) => each === now[i])) return false;
  const wasParked = isParked(currentRange());
  if (vqTable.isConnected && create(vqTable, multirange)) {
    if (!wasLent) lentSelection.end();
    if (!getActiveCell()) setActive(vqTable, getCells()[0]);
    if (wasParked) parkCaret();
  } else {
    clear();
    // What was to be done with them must not happen to the cells that the browser would go on in.
    if (wasParked) {
      (document.activeElement as HTMLElement | null)?.blur();
      document.getSelection()?.removeAllRanges();
    }
  }
  return true;
}

const indexesOf = (vector: HandleState[] | undefined, flag: number): number[] =>
  (vector ?? []).flatMap(({ state }, at) => (state & flag ? [at] : []));

export const getColumnIndexes = (flag: number = State.SELECTED): number[] =>
  indexesOf(selection?.colVector, flag);
export const getRowIndexes = (flag: number = State.SELECTED): number[] =>
  indexesOf(selection?.rowVector, flag);

export const getCells = (): Cell[] =>
  infosOf(selection?.matrix ?? []).flatMap(({ state, node }) => (state & State.SELECTED ? [node] : []));

/** Where copied cells go. In the corner of cells that were picked one by one may stand one that isn't selected. */
const getPasteCell = (): Cell | null => getCells()[0] ?? null;

function getWrittenCell(): Cell | null {
  const active = getActiveCell();
  return active && getCells().includes(active) ? active : getPasteCell();
}

/** A double click in the last cell can't take the caret out of it, and so selects it. */
export function shouldSelectCell(cell: Cell, range: Range | null): boolean {
  if (!/AppleWebKit/.test(navigator.userAgent)) return false;
  if (cell !== cellsForNode(getActive()).at(-1)) return false;
  if (cell.innerHTML === CELL_HTML) return true;
  return Boolean(range?.collapsed && cell.lastChild?.contains(range.startContainer));
}

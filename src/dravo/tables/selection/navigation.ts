import { isVqtable, matches } from '../../base/dom/nodeKinds';
import { getNodeLength, index } from '../../base/dom/walkNodes';
import { rowEdgeOf } from '../../base/input/rowEdgeOf';
import { normalize } from '../../base/range/normalize';
import { fromInfo, selectRange } from '../../base/range/rangePoints';
import { blockBeside } from '../../base/structure/besideRules';
import { scrollCellIntoView, setActive } from '../adornments/activeTable';
import { type Cell, cellsForNode, tableFor, tdFor, vqTablefor } from '../model/findTables';
import { infoForCell, matrix } from '../model/matrix';

/** An arrow key in a cell, kept until the caret has moved. */
export interface KeyState {
  vqTable: HTMLElement;
  cell: Cell;
  key: string;
  shiftKey: boolean;
  scrollLeft: number;
}

const containerOf = (table: Element) => table.querySelector('.container');

export const createKeyState = (vqTable: HTMLElement, cell: Cell, event: KeyboardEvent): KeyState => ({
  vqTable,
  cell,
  key: event.key,
  shiftKey: event.shiftKey,
  scrollLeft: containerOf(vqTable)?.scrollLeft ?? 0,
});

function step(node: Node, direction: 1 | -1, startsOnly: boolean): Cell | null {
  const start = tdFor(node);
  const grid = matrix(tableFor(start));
  const from = infoForCell(start, grid);
  if (!start || !grid || !from) return null;
  const width = grid[0].length;
  for (let at = from.startRowIndex * width + from.startColIndex + direction; at >= 0; at += direction) {
    const row = Math.floor(at / width);
    if (row >= grid.length) return null;
    const info = grid[row][at % width]?.info;
    if (info && info.node !== start && (!startsOnly || info.startRowIndex === row)) return info.node;
  }
  return null;
}

/** In reading order; `startsOnly` meets a cell over several rows once. */
export const nextCell = (node: Node, startsOnly = false): Cell | null => step(node, 1, startsOnly);
export const prevCell = (node: Node, startsOnly = false): Cell | null => step(node, -1, startsOnly);

function cellBeside(cell: Cell, rows: number, columns: number): Cell | null {
  const grid = matrix(tableFor(cell));
  const info = infoForCell(cell, grid);
  if (!grid || !info) return null;
  const row = rows > 0 ? info.endRowIndex + 1 : info.startRowIndex + rows;
  const column = columns > 0 ? info.endColIndex + 1 : info.startColIndex + columns;
  return grid[row]?.[column]?.info?.node ?? null;
}

const upCell = (cell: Cell): Cell | null => cellBeside(cell, -1, 0);
const downCell = (cell: Cell): Cell | null => cellBeside(cell, 1, 0);

function siblingWithContent(table: Element, side: 'previousSibling' | 'nextSibling'): Node | null {
  let at = table[side];
  while (at && !at.firstChild) at = at[side];
  return at;
}

function placeCaret(target: Node, atEnd: boolean): void {
  const offset = atEnd ? target.childNodes.length : 0;
  const range = fromInfo({ container: target, offset });
  selectRange(normalize(range) ?? range);
}

/** Takes the caret on from the cell that an arrow key left: up and down stay in the column. */
export function navigateByKeyState({ vqTable, cell, key, shiftKey, scrollLeft }: KeyState): boolean {
  if (shiftKey) return false;
  const moves: Record<string, () => Node | null> = {
    ArrowUp: () => upCell(cell) ?? siblingWithContent(vqTable, 'previousSibling'),
    ArrowDown: () => downCell(cell) ?? siblingWithContent(vqTable, 'nextSibling'),
    ArrowLeft: () => prevCell(cell),
    ArrowRight: () => nextCell(cell),
  };
  const target = moves[key]?.();
  if (!target) return false;
  placeCaret(target, key === 'ArrowUp' || key === 'ArrowLeft');
  if (!vqTable.contains(target)) {
    setActive();
    return true;
  }
  setActive(vqTable, target as Cell);
  const container = containerOf(vqTable);
  if (container) container.scrollLeft = scrollLeft;
  scrollCellIntoView(target as Cell);
  return true;
}

/** The browser's arrows stop in the frame around the cells, where nothing can be written: this goes on. */
export function stepOverFrame({ collapsed, startContainer, startOffset }: Range, key: string): boolean {
  const vqTable = collapsed && !tdFor(startContainer) && vqTablefor(startContainer);
  if (!vqTable) return false;
  const isBack = key === 'ArrowLeft' || key === 'ArrowUp';
  const isAbove = startOffset === 0;
  const target =
    isBack === isAbove
      ? siblingWithContent(vqTable, isBack ? 'previousSibling' : 'nextSibling')
      : cellsForNode(vqTable).at(isBack ? -1 : 0);
  // What has no inside, a rule for one, may lie between: the browser stops there itself.
  const beside = isBack ? vqTable.previousElementSibling : vqTable.nextElementSibling;
  if (!target || (isBack === isAbove && target !== beside)) return false;
  placeCaret(target, isBack);
  return true;
}

/** However else the caret has come into the frame, it goes into the nearest cell. */
export const leaveFrame = (range: Range): boolean =>
  stepOverFrame(range, range.startOffset === 0 ? 'ArrowRight' : 'ArrowLeft');

/** Up and down, the browser enters a table at its last or first cell: this goes to the column that the caret was in. */
export function enterColumn({ collapsed, startContainer }: Range, key: string, x: number): boolean {
  const vqTable = collapsed && vqTablefor(startContainer);
  const isUp = key === 'ArrowUp';
  const row = vqTable && matrix(vqTable)?.at(isUp ? -1 : 0);
  if (!row) return false;
  const cells = row.flatMap(slot => slot?.info?.node ?? []);
  const target = cells.find(cell => cell.getBoundingClientRect().right > x) ?? cells.at(-1);
  if (!target || target.contains(startContainer)) return false;
  placeCaret(target, isUp);
  return true;
}

/** For a selection that ends with a whole table, the next step with Shift is beyond it, or back before it. */
export function extendFromTable(key: string): boolean {
  const selection = document.getSelection()!;
  const { anchorNode, focusNode: table, focusOffset } = selection;
  if (selection.isCollapsed || !isVqtable(table)) return false;
  const forward = key === 'ArrowRight' || key === 'ArrowDown';
  const grows = forward === focusOffset > 0;
  const block = blockBeside(table.parentNode!, index(table) + Number(forward), forward);
  if (!block || (anchorNode === table && !grows)) return false;
  selection.extend(block, forward ? 0 : getNodeLength(block));
  if (grows && /Up|Down/.test(key))
    selection.modify('extend', forward ? 'forward' : 'backward', 'lineboundary');
  return true;
}

/** From a selection that ends with a whole table, the browser would go on to an end of the note. */
export function goToTableEdge(event: KeyboardEvent): boolean {
  const edge = rowEdgeOf(event);
  const { focusNode: table, isCollapsed } = document.getSelection()!;
  if (!edge || isCollapsed || !isVqtable(table)) return false;
  const cell = cellsForNode(table).at(edge === 'end' ? -1 : 0);
  if (!event.shiftKey && cell) placeCaret(cell, edge === 'end');
  return true;
}

const directions: Record<string, [rows: number, columns: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** The cell to which Shift and an arrow key extend a selection of cells. */
export function navigatedFocusSelectionCell(state: KeyState): Cell | null {
  const direction = directions[state.key];
  if (!state.shiftKey || !direction) return null;
  const container = containerOf(state.vqTable);
  if (container) container.scrollLeft = state.scrollLeft;
  return cellBeside(state.cell, ...direction);
}

/** What a selection of the browser means for the tables. */
export interface RangeState {
  startNode: Node;
  endNode: Node;
  startOffset: number;
  endOffset: number;
  isCollapsed: boolean;
  /** It is to select cells as wholes. */
  isSelection: boolean;
  vqTable: HTMLElement | null;
  cell: Cell | null;
  focusCell?: Cell | null;
}

export type Reason = 'multiclick' | 'arrowkey' | null;

export const isProcessedRange = (range: Range, state: RangeState | null): boolean =>
  state !== null &&
  range.startContainer === state.startNode &&
  range.endContainer === state.endNode &&
  range.startOffset === state.startOffset &&
  range.endOffset === state.endOffset;

interface Ends {
  anchor: Node;
  focus: Node;
  isReversed: boolean;
}

function endsOf(range: Range): Ends {
  const { anchorNode, anchorOffset, focusNode } = document.getSelection() ?? {};
  const isReversed =
    !range.collapsed && anchorNode === range.endContainer && anchorOffset === range.endOffset;
  const anchor = anchorNode ?? range.startContainer;
  // Some browsers select a cell as a whole by a range in its row.
  const cell = matches(anchor, 'tr') && anchor.childNodes[anchorOffset ?? 0];
  if (cell && focusNode === anchor) return { anchor: cell, focus: cell, isReversed };
  return { anchor: cell || anchor, focus: focusNode ?? range.endContainer, isReversed };
}

/** A selection that crosses a table's edge takes the whole table. */
function widen(
  range: Range,
  startTable: Element | null,
  endTable: Element | null,
  isReversed: boolean,
): Range {
  const wide = range.cloneRange();
  if (startTable) wide.setStart(startTable, 0);
  if (endTable) wide.setEnd(endTable, endTable.childNodes.length);
  const { startContainer, startOffset, endContainer, endOffset } = wide;
  if (isReversed)
    document.getSelection()?.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset);
  else selectRange(wide);
  return wide;
}

export function processRange(given: Range, tables: Iterable<Element>, reason: Reason): RangeState {
  let range = given;
  const { anchor, isReversed, ...ends } = endsOf(given);
  let { focus } = ends;
  const startTable = vqTablefor(range.startContainer);
  let endTable = vqTablefor(range.endContainer);
  // A triple click runs on to the start of the next block.
  if (reason === 'multiclick' && range.endOffset === 0 && startTable && !range.collapsed) {
    const startCell = tdFor(range.startContainer);
    if (startCell && tdFor(focus) !== startCell) {
      endTable = startTable;
      focus = startCell;
    }
  }
  let vqTable = startTable === endTable ? startTable : null;
  if (reason === 'arrowkey') vqTable = vqTablefor(anchor);
  const cell = vqTable && tdFor(anchor);
  if (!cell) vqTable = null;
  if (!vqTable && (startTable || endTable) && !range.collapsed)
    range = widen(range, startTable, endTable, isReversed);
  const isInCell =
    cell?.contains(range.startContainer) && cell.contains(range.endContainer) && focus !== cell;
  const isSelection = Boolean(vqTable && cell && !given.collapsed && !isInCell);
  for (const table of tables)
    table.classList.toggle('selected', !vqTable && !range.collapsed && range.intersectsNode(table));
  return {
    startNode: range.startContainer,
    endNode: range.endContainer,
    startOffset: range.startOffset,
    endOffset: range.endOffset,
    isCollapsed: given.collapsed,
    isSelection,
    vqTable,
    cell,
    ...(isSelection && {
      focusCell: cell?.contains(range.endContainer) && focus === cell ? cell : tdFor(focus),
    }),
  };
}

/** Whether a third click may select the cell: the second one took all of its text. */
export const isSelectableCellCandidate = (cell: Cell, range: Range | null): boolean =>
  range !== null && range.toString().trim() === (cell.textContent ?? '').trim();

import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorState, Selection, Transaction } from 'prosemirror-state';
import { CellSelection, type Rect, TableMap } from 'prosemirror-tables';
import { findAnyCell, findAnyTable, findCellOf, type TableInfo } from './tableFinders';

export interface CellLines {
  rows: ReadonlySet<number>;
  cols: ReadonlySet<number>;
}

export interface SelectedCellInfo {
  selected: CellLines;
  /** Lines that are selected whole can be dragged. */
  draggable: CellLines;
  /** The map's slot of the top right corner of the cell that holds the selection's head. */
  headCell: number;
}

/** The table that holds both ends of a selection. */
function tableOfSelection({ $from, $to }: Selection): TableInfo | null {
  const table = findAnyTable($from);
  return table && findAnyTable($to)?.pos === table.pos ? table : null;
}

/** The cells of a cell selection, else the one that holds the start of a selection inside one table. */
export function forEachSelectedCell(selection: Selection, visit: (cell: Node, pos: number) => void): void {
  if (selection instanceof CellSelection) selection.forEachCell(visit);
  else if (tableOfSelection(selection)) {
    const cell = findAnyCell(selection.$from);
    if (cell) visit(cell.node, cell.pos);
  }
}

export function cellRectAt(table: TableInfo, cell: number): Rect {
  return TableMap.get(table.node).findCell(cell - table.pos - 1);
}

export function getSelectedCellInfo(selection: Selection): SelectedCellInfo | null {
  const table = findAnyTable(selection.$from);
  if (!table) return null;
  const head =
    selection instanceof CellSelection
      ? { pos: selection.$headCell.pos }
      : (findCellOf(table, selection.$head) ?? findCellOf(table, selection.$from));
  if (!head) return null;
  const { width } = TableMap.get(table.node);
  const { top, right } = cellRectAt(table, head.pos);
  const rows = new Set<number>();
  const cols = new Set<number>();
  const add = (rect: Rect) => {
    for (let row = rect.top; row < rect.bottom; row++) rows.add(row);
    for (let col = rect.left; col < rect.right; col++) cols.add(col);
  };
  if (selection instanceof CellSelection) add(selectedRect(selection));
  else forEachSelectedCell(selection, (_cell, pos) => add(cellRectAt(table, pos)));
  const none = new Set<number>();
  const isCells = selection instanceof CellSelection;
  return {
    selected: { rows, cols },
    draggable: {
      rows: isCells && selection.isRowSelection() ? rows : none,
      cols: isCells && selection.isColSelection() ? cols : none,
    },
    headCell: top * width + right - 1,
  };
}

/** The rows and columns that a cell selection covers. */
export function selectedRect({ $anchorCell, $headCell }: CellSelection): Rect {
  const start = $anchorCell.start(-1);
  return TableMap.get($anchorCell.node(-1)).rectBetween($anchorCell.pos - start, $headCell.pos - start);
}

export function selectTable(tr: Transaction, $table: ResolvedPos): Transaction {
  const table = tr.doc.nodeAt($table.pos);
  if (!table) return tr;
  const { map } = TableMap.get(table);
  const start = $table.pos + 1;
  return tr.setSelection(CellSelection.create(tr.doc, start + map[0], start + map[map.length - 1]));
}

/** After rows or columns were deleted, the block of the same size in their place is selected. */
export function selectAfterDelete(
  { selection }: EditorState,
  tr: Transaction,
  kind: 'row' | 'col',
): Transaction {
  if (!(selection instanceof CellSelection)) return tr;
  const rect = selectedRect(selection);
  const old = TableMap.get(selection.$anchorCell.node(-1));
  const pos = selection.$anchorCell.before(-1);
  const table = tr.doc.nodeAt(pos);
  if (!table || table.type !== selection.$anchorCell.node(-1).type) return tr;
  const [near, far, size] =
    kind === 'row' ? (['top', 'bottom', 'height'] as const) : (['left', 'right', 'width'] as const);
  const count = rect[far] - rect[near];
  const followed = old[size] - rect[far];
  const start = Math.max(0, count <= followed ? rect[near] : rect[near] - (count - followed));
  const map = TableMap.get(table);
  const block: Rect = { ...rect, [near]: start, [far]: start + count };
  const clamped = {
    left: Math.min(block.left, map.width - 1),
    top: Math.min(block.top, map.height - 1),
    right: Math.min(block.right, map.width),
    bottom: Math.min(block.bottom, map.height),
  };
  const first = map.map[clamped.top * map.width + clamped.left];
  const last = map.map[(clamped.bottom - 1) * map.width + clamped.right - 1];
  return tr.setSelection(CellSelection.create(tr.doc, pos + 1 + first, pos + 1 + last));
}

/** The columns and rows from one cell to another; both positions lie directly before a cell. */
export function getTableCellRect(
  $from: ResolvedPos,
  $to: ResolvedPos = $from,
): { tableInfo: TableInfo; rect: Rect } {
  const tableInfo = findAnyTable($from);
  if (!tableInfo) throw new Error(`the pos ${$from.pos} is not in a table!`);
  const start = tableInfo.pos + 1;
  const rect = TableMap.get(tableInfo.node).rectBetween($from.pos - start, $to.pos - start);
  return { tableInfo, rect };
}

import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { addColumn, addRow, removeColumn, removeRow, TableMap, type TableRect } from 'prosemirror-tables';
import { Transform } from 'prosemirror-transform';
import { SetAttrsStep } from '../views/SetAttrsStep';
import { getColumnWidths, setTableColumns } from './columnWidths';
import { type HeadInfo, headHeight, headInfosOf, newHeadInfo } from './headInfos';
import { kindOf } from './tableKinds';

export interface CellTypeInfo {
  type: string;
  data?: Record<string, any>;
}

/** The library counts its positions from a transaction's first step: it gets a fresh one. */
function restructure(tr: Transaction, pos: number, change: (own: Transaction, at: TableRect) => void): void {
  const own = new Transform(tr.doc);
  const table = tr.doc.nodeAt(pos)!;
  const map = TableMap.get(table);
  const at = { map, table, tableStart: pos + 1, left: 0, top: 0, right: map.width, bottom: map.height };
  change(own as Transaction, at);
  for (const step of own.steps) tr.step(step);
}

const isSmart = (table: Node) => table.type.name === 'smarttable';

export interface NewColumn {
  width?: number;
  /** In a smart table the column gets this head, else one that tells its number. */
  head?: HeadInfo;
  /** Given to every cell of the column. */
  typeInfo?: CellTypeInfo;
}

export function insertColumn(
  tr: Transaction,
  pos: number,
  index: number,
  column: NewColumn = {},
): Transaction {
  const old = tr.doc.nodeAt(pos)!;
  const widths = getColumnWidths(old);
  widths.splice(index, 0, { width: column.width ?? kindOf(old).columnWidth });
  restructure(tr, pos, (own, at) => addColumn(own, at, index));
  if (column.typeInfo) setColumnCells(tr, pos, index, { typeInfo: column.typeInfo });
  if (isSmart(old)) {
    const heads = headInfosOf(old);
    const height = headHeight(heads);
    const head = column.head ? structuredClone(column.head) : newHeadInfo(index, { height });
    if (head.cellStyle) head.cellStyle.height = height;
    heads.splice(index, 0, head);
    tr.setNodeAttribute(pos, 'headInfos', heads);
  }
  return setTableColumns(tr, pos, widths);
}

/** Sets attributes of every cell of a column. */
export function setColumnCells(tr: Transaction, pos: number, column: number, attrs: object): Transaction {
  const table = tr.doc.nodeAt(pos)!;
  for (const offset of getColumnCellOffsets(table, column)) {
    const cell = table.nodeAt(offset)!;
    tr.step(new SetAttrsStep(pos + 1 + offset, { ...cell.attrs, ...structuredClone(attrs) }));
  }
  return tr;
}

/** The cells of a column from top to bottom, each once. */
export function getColumnCellOffsets(table: Node, column: number): number[] {
  const { map, width, height } = TableMap.get(table);
  return [...new Set(Array.from({ length: height }, (_, row) => map[row * width + column]))];
}

/** A new row of a smart table gets the types of its columns, or those of the row it is made after. */
export function insertRow(
  tr: Transaction,
  pos: number,
  index: number,
  source?: readonly Node[],
): Transaction {
  restructure(tr, pos, (own, at) => addRow(own, at, index));
  return isSmart(tr.doc.nodeAt(pos)!) ? copyRowTypes(tr, pos, index, source) : tr;
}

export function copyRowTypes(
  tr: Transaction,
  pos: number,
  row: number,
  source?: readonly Node[],
  outsideHistory = false,
): Transaction {
  const table = tr.doc.nodeAt(pos)!;
  const { map, width, height } = TableMap.get(table);
  if (row >= height) return tr;
  const reference = row === 0 && height > 1 ? 1 : 0;
  for (let column = 0; column < width; column++) {
    const offset = map[row * width + column];
    // Cells that reach into the row have their type.
    if (row > 0 && map[(row - 1) * width + column] === offset) continue;
    if (column > 0 && map[row * width + column - 1] === offset) continue;
    const cell = table.nodeAt(offset)!;
    const columnType: CellTypeInfo | undefined = table.nodeAt(map[reference * width + column])?.attrs
      .typeInfo;
    const typeInfo = source?.[column]?.attrs.typeInfo ?? columnType;
    if (!typeInfo || cell.attrs.typeInfo === typeInfo) continue;
    const changeType = !source && !!cell.attrs.typeInfo?.type && cell.attrs.typeInfo.type !== typeInfo.type;
    const attrs = { ...cell.attrs, typeInfo: structuredClone(typeInfo), changeType };
    tr.step(new SetAttrsStep(pos + 1 + offset, attrs));
  }
  return outsideHistory ? tr.setMeta('addToHistory', false) : tr;
}

/** False when no column would be left. */
export function deleteColumns(tr: Transaction, pos: number, left: number, right: number): boolean {
  const old = tr.doc.nodeAt(pos)!;
  const widths = getColumnWidths(old);
  if (left === 0 && right >= widths.length) return false;
  for (let column = right - 1; column >= left; column--)
    restructure(tr, pos, (own, at) => removeColumn(own, at, column));
  if (isSmart(old)) {
    const heads = headInfosOf(old);
    heads.splice(left, right - left);
    tr.setNodeAttribute(pos, 'headInfos', heads);
  }
  widths.splice(left, right - left);
  setTableColumns(tr, pos, widths);
  return true;
}

/** False when no row would be left. */
export function deleteRows(tr: Transaction, pos: number, top: number, bottom: number): boolean {
  if (top === 0 && bottom >= TableMap.get(tr.doc.nodeAt(pos)!).height) return false;
  for (let row = bottom - 1; row >= top; row--) restructure(tr, pos, (own, at) => removeRow(own, at, row));
  return true;
}

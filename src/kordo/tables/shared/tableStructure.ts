import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { addColumn, removeColumn, rowIsHeader, TableMap, type TableRect } from 'prosemirror-tables';
import { Transform } from 'prosemirror-transform';
import { type CellTypeInfo, typeInfoOf } from '../../base/tables/cellTypeInfo';
import { getColumnWidths, setTableColumns } from '../../base/tables/columnWidths';
import { type HeadInfo, headHeight, headInfosOf, newHeadInfo } from '../../base/tables/headInfos';
import { kindOf } from '../../base/tables/tableKinds';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { isSelect, optionsIn } from '../cells/cellValues';
import { conversions } from '../cells/conversions.carried';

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
  if (column.typeInfo) setColumnTypeInfo(tr, pos, index, column.typeInfo);
  if (isSmart(old)) {
    const heads = headInfosOf(old);
    const height = headHeight(heads);
    const head = column.head ? structuredClone(column.head) : newHeadInfo(index, { height });
    head.cellStyle.height = height;
    heads.splice(index, 0, head);
    tr.setNodeAttribute(pos, 'headInfos', heads);
  }
  return setTableColumns(tr, pos, widths);
}

/** Gives the cells that begin in a column the type; what they hold stays as it is. */
export function setColumnTypeInfo(
  tr: Transaction,
  pos: number,
  column: number,
  typeInfo: CellTypeInfo,
): void {
  for (const offset of cellsBeginningIn(tr.doc.nodeAt(pos)!, column))
    tr.setNodeAttribute(pos + 1 + offset, 'typeInfo', typeInfo);
}

/** A column has the type of the first cell that begins in it: one that reaches into it has that of its own. */
export function typeOfColumn(table: Node, column: number): CellTypeInfo {
  const { map, width } = TableMap.get(table);
  let at = column;
  while (column > 0 && at < map.length && map[at] === map[at - 1]) at += width;
  return typeInfoOf(table.nodeAt(map[at] ?? map[column])!);
}

/**
 * A column's type with all the options that its cells hold. Of two who add an option at once only one changes the
 * type in the end; the other's option stands in a cell.
 */
export function columnSettings(table: Node, column: number): CellTypeInfo {
  const { type, data } = typeOfColumn(table, column);
  if (!isSelect(type)) return { type, data };
  const options = new Map((data.options ?? []).map(option => [option.title, option]));
  for (const offset of getColumnCellOffsets(table, column))
    for (const option of optionsIn(table.nodeAt(offset)!))
      if (!options.has(option.title)) options.set(option.title, option);
  return { type, data: { ...data, options: [...options.values()] } };
}

/** The cells of a column from top to bottom, each once. */
export function getColumnCellOffsets(table: Node, column: number): number[] {
  const { map, width, height } = TableMap.get(table);
  if (column < 0 || column >= width) return [];
  return [...new Set(Array.from({ length: height }, (_, row) => map[row * width + column]))];
}

const startOfRow = ({ table, tableStart }: TableRect, row: number): number =>
  table.content.content.slice(0, row).reduce((at, { nodeSize }) => at + nodeSize, tableStart);

/**
 * Adds empty rows, in a smart table with the types of its columns. Merged cells that cross the line grow. (The table
 * library's own way loses count of the columns behind a cell that is wider than one.)
 */
function addRows(tr: Transaction, at: TableRect, row: number, count: number): void {
  const { map, table, tableStart } = at;
  const { td, tr: rowType } = table.type.schema.nodes;
  const isInside = row > 0 && row < map.height;
  let model: number | null = Math.max(0, row - 1);
  if (rowIsHeader(map, table, model)) model = isInside ? row : null;
  const cells: (() => Node)[] = [];
  for (let column = 0; column < map.width; column++) {
    const offset = map.map[row * map.width + column];
    if (isInside && offset === map.map[(row - 1) * map.width + column]) {
      const { attrs } = table.nodeAt(offset)!;
      tr.setNodeMarkup(tableStart + offset, null, { ...attrs, rowspan: attrs.rowspan + count });
      column += attrs.colspan - 1;
    } else {
      const type = model === null ? td : table.nodeAt(map.map[model * map.width + column])!.type;
      const attrs = isSmart(table) ? { typeInfo: typeOfColumn(table, column) } : null;
      cells.push(() => type.createAndFill(attrs)!);
    }
  }
  // Each cell gets a name of its own: by that its files, its dates and an undo find it.
  const newCells = () => cells.map(create => create());
  const rows = Array.from({ length: count }, () => rowType.create(null, newCells()));
  tr.insert(startOfRow(at, row), rows);
}

/** Deletes a row. Merged cells that reach into others stay there, with all that they hold. */
function removeRow(tr: Transaction, at: TableRect, row: number): void {
  const { map, table, tableStart } = at;
  const start = startOfRow(at, row);
  tr.delete(start, start + table.child(row).nodeSize);
  for (let column = 0; column < map.width; column++) {
    const offset = map.map[row * map.width + column];
    const { top, bottom, right } = map.findCell(offset);
    const { type, attrs, content } = table.nodeAt(offset)!;
    const shorter = { ...attrs, rowspan: attrs.rowspan - 1 };
    if (top < row) tr.setNodeMarkup(tr.mapping.map(tableStart + offset), null, shorter);
    else if (bottom > row + 1) {
      const place = tableStart + map.positionAt(row + 1, column, table);
      tr.insert(tr.mapping.map(place), type.create(shorter, content));
    }
    column = right - 1;
  }
}

const cellsBeginningIn = (table: Node, column: number): number[] =>
  getColumnCellOffsets(table, column).filter(offset => TableMap.get(table).findCell(offset).left === column);

/**
 * The cells that have a column's type: merged ones that only reach into it have that of the column in which they
 * begin, unless there are no others.
 */
export function typedCellOffsets(table: Node, column: number): number[] {
  const own = cellsBeginningIn(table, column);
  return own.length ? own : getColumnCellOffsets(table, column);
}

export function insertRow(tr: Transaction, pos: number, index: number, count = 1): Transaction {
  restructure(tr, pos, (own, at) => addRows(own, at, index, count));
  return tr;
}

/** Merged cells that lose the column in which they begin follow the next one, if what they hold can stay. */
function retypeCutCells(tr: Transaction, pos: number, left: number, right: number): void {
  const table = tr.doc.nodeAt(pos)!;
  const map = TableMap.get(table);
  const typeInfo = typeOfColumn(table, right);
  for (const offset of getColumnCellOffsets(table, right)) {
    const cell = table.nodeAt(offset)!;
    const start = map.findCell(offset).left;
    if (start < left || start >= right) continue;
    const next = conversions().carryCell(cell, typeInfo);
    if (next.content.eq(cell.content)) tr.step(new SetAttrsStep(pos + 1 + offset, next.attrs));
  }
}

/** False when no column would be left. */
export function deleteColumns(tr: Transaction, pos: number, left: number, right: number): boolean {
  const old = tr.doc.nodeAt(pos)!;
  const widths = getColumnWidths(old);
  if (left === 0 && right >= widths.length) return false;
  if (isSmart(old) && right < widths.length) retypeCutCells(tr, pos, left, right);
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

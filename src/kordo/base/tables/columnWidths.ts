/*
 * Reads, writes and recalculates the column widths of tables, which are stored twice: in the
 * cells' `colwidth` and in the table's `cols` and `width`. Reading lets the first row win over the
 * table's record; writing goes to the cells first and then derives the record from them. The
 * fitting and sharing functions only calculate columns and change no document. Writers add to the
 * transaction they are given and leave dispatching to the caller.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { pluginKeys } from '../editor/pluginKeys';
import { kindOf, tableKinds } from './tableKinds';

/** The width of a new column of a plain table, and of one that has none. */
export const defaultColumnWidth = tableKinds.table.columnWidth;

export interface Column {
  width: number;
}

export interface WidthChange {
  col: number;
  width: number;
}

/** One width a column: what its cell in the first row says, else the table's own record. */
export function getColumnWidths(table: Node): Column[] {
  const { map, width } = TableMap.get(table);
  return Array.from({ length: width }, (_, col) => {
    const cell = table.nodeAt(map[col]);
    // A merged cell has one width for each column it covers. With a first row of [1, 5, 5], column
    // 2 lies in cell 5, first found at 1, so entry 2 - 1 = 1 counts. A width of 0 means unset and
    // falls through to the table's record.
    const inCell = cell?.attrs.colwidth?.[col - map.indexOf(map[col])];
    return { width: inCell || table.attrs.cols?.[col]?.width || kindOf(table).columnWidth };
  });
}

const sameWidths = (a: readonly Column[] | null, b: readonly Column[]) =>
  a?.length === b.length && a.every(({ width }, i) => width === b[i].width);

export function setTableColumns(transaction: Transaction, pos: number, cols: Column[]): Transaction {
  const { attrs } = transaction.doc.nodeAt(pos)!;
  // The total is kept as text, such as "300px". Both attributes are written only where they
  // differ, so a table that already agrees adds no step.
  const width = `${cols.reduce((sum, col) => sum + col.width, 0)}px`;
  if (!sameWidths(attrs.cols, cols)) transaction.setNodeAttribute(pos, 'cols', cols);
  if (attrs.width !== width) transaction.setNodeAttribute(pos, 'width', width);
  return transaction;
}

/** The cells by their places. Looking each up by itself counts through the table's rows each time. */
function cellsOf(table: Node): Map<number, Node> {
  // Descends into the rows but not into the cells, so tables nested in a cell stay out. The keys
  // count from the table's content, as those of TableMap do.
  const cells = new Map<number, Node>();
  table.descendants((node, pos, parent) => {
    if (parent !== table) cells.set(pos, node);
    return parent === table;
  });
  return cells;
}

/** Writes widths into the cells that cover the columns, then into the table. */
export function applyColumnWidths(
  transaction: Transaction,
  $table: ResolvedPos,
  changes: readonly WidthChange[],
): Transaction {
  const { pos } = $table;
  // Read from the transaction, as earlier steps may have changed the table; `$table` gives only
  // the position, which must still hold there.
  const table = transaction.doc.nodeAt(pos)!;
  const { map, width: columns, height } = TableMap.get(table);
  const cells = cellsOf(table);
  const written = new Map<number, number[]>();
  for (const { col, width } of changes)
    for (let row = 0; row < height; row++) {
      const slot = row * columns + col;
      // A cell that spans rows is handled in the first of them.
      if (row && map[slot] === map[slot - columns]) continue;
      const cell = cells.get(map[slot]);
      // A slot without a cell holds 0 in the map, where a row starts, so nothing is found and it
      // is skipped.
      if (!cell?.type.spec.tableRole?.includes('cell')) continue;
      const index =
        cell.attrs.colspan === 1 ? 0 : col - map.slice(row * columns, (row + 1) * columns).indexOf(map[slot]);
      // Widths already collected in this call come first, so that changes to two columns under one
      // merged cell both survive.
      const widths = written.get(map[slot]) ?? cell.attrs.colwidth;
      if (widths?.[index] === width) continue;
      // A copy, because the array belongs to the old node. A cell spanning two columns without
      // widths becomes [0, 120] when its second one is set to 120.
      const changed = widths ? widths.slice() : new Array(cell.attrs.colspan).fill(0);
      changed[index] = width;
      written.set(map[slot], changed);
    }
  // Setting attributes moves nothing, so the places collected before the first step stay right.
  // The 1 steps over the table's opening.
  for (const [cell, widths] of written) transaction.setNodeAttribute(pos + 1 + cell, 'colwidth', widths);
  return setTableColumns(transaction, pos, getColumnWidths(transaction.doc.nodeAt(pos)!));
}

/** Makes cells and table agree on the widths of the columns. */
export function syncColumnWidths(transaction: Transaction, $table: ResolvedPos): Transaction {
  // The first row decides: its widths go to the cells below, even where those say otherwise.
  const widths = getColumnWidths(transaction.doc.nodeAt($table.pos)!);
  return applyColumnWidths(
    transaction,
    $table,
    widths.map(({ width }, col) => ({ col, width })),
  );
}

/** Leaves the widths of the columns to the table's own record. */
export function clearCellWidths(transaction: Transaction, $table: ResolvedPos): Transaction {
  // Only rows are entered, so the contents of cells keep their attributes.
  const start = $table.pos + 1;
  transaction.doc.nodeAt($table.pos)?.descendants((node, offset) => {
    if (node.attrs.colwidth) transaction.setNodeAttribute(start + offset, 'colwidth', null);
    return node.type.name === 'tr';
  });
  return transaction;
}

export const setFitWindow = (tr: Transaction, pos: number, fitwindow: boolean): Transaction =>
  tr.doc.nodeAt(pos)?.attrs.fitwindow === fitwindow ? tr : tr.setNodeAttribute(pos, 'fitwindow', fitwindow);

const sum = (columns: readonly Column[]) => columns.reduce((total, { width }) => total + width, 0);

/**
 * Scales all columns alike: 100 and 300 fitted to 200 become 50 and 150, if `leastWidth` allows.
 * That minimum can push the total above the target, and rounding down can leave it a little below.
 */
export function fitColumnWidths(table: Node, target: number): Column[] {
  const columns = getColumnWidths(table);
  const scale = target / sum(columns);
  const { leastWidth } = kindOf(table);
  return columns.map(({ width }) => ({ width: Math.floor(Math.max(leastWidth, width * scale)) }));
}

/**
 * Asks the plugin's state first, then the view's `getNoteWidth` prop, and falls back on 760.
 */
const widthsOf = (view: EditorView): { noteWidth: number; fullWidth: number } =>
  pluginKeys.noteWidth.getState(view.state) ??
  view.someProp('getNoteWidth', measure => measure()) ?? { noteWidth: 760, fullWidth: 760 };

export const fitColumnsToNote = (view: EditorView, table: Node): Column[] =>
  fitColumnWidths(table, widthsOf(view).noteWidth);

export const fitColumnsToWindow = (view: EditorView, table: Node): Column[] =>
  fitColumnWidths(table, widthsOf(view).fullWidth);

/** The chosen columns share their room evenly; null when there is nothing to share. */
export function distributeColumns(table: Node, chosen: readonly number[]): Column[] | null {
  // `chosen` holds column indexes that must exist in the table. Columns of 100 and 201 both get
  // 151, so rounding may shift the total slightly.
  if (chosen.length < 2) return null;
  const columns = getColumnWidths(table);
  const average = sum(chosen.map(column => columns[column])) / chosen.length;
  const width = Math.round(Math.max(kindOf(table).leastWidth, average));
  return columns.map((column, index) => (chosen.includes(index) ? { width } : column));
}

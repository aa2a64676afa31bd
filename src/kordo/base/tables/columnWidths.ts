import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { TableMap } from 'prosemirror-tables';

/** The width of a new column, and of one that has none. */
export const defaultColumnWidth = 130;

export interface Column {
  width: number;
}

/** One width a column: what its cell in the first row says, else the table's own record. */
export function getColumnWidths(table: Node): Column[] {
  const { map, width } = TableMap.get(table);
  return Array.from({ length: width }, (_, col) => {
    const cell = table.nodeAt(map[col]);
    const inCell = cell?.attrs.colwidth?.[col - map.indexOf(map[col])];
    return { width: inCell || table.attrs.cols?.[col]?.width || defaultColumnWidth };
  });
}

const sameWidths = (a: readonly Column[] | null, b: readonly Column[]) =>
  a?.length === b.length && a.every(({ width }, i) => width === b[i].width);

export function setTableColumns(transaction: Transaction, pos: number, cols: Column[]): Transaction {
  const { attrs } = transaction.doc.nodeAt(pos)!;
  const width = `${cols.reduce((sum, col) => sum + col.width, 0)}px`;
  if (!sameWidths(attrs.cols, cols)) transaction.setNodeAttribute(pos, 'cols', cols);
  if (attrs.width !== width) transaction.setNodeAttribute(pos, 'width', width);
  return transaction;
}

/** Writes widths into the cells that cover the columns, then into the table. */
export function applyColumnWidths(
  transaction: Transaction,
  $table: ResolvedPos,
  changes: readonly { col: number; width: number }[],
): Transaction {
  const { pos } = $table;
  const table = transaction.doc.nodeAt(pos)!;
  const { map, width: columns, height } = TableMap.get(table);
  const written = new Map<number, number[]>();
  for (const { col, width } of changes)
    for (let row = 0; row < height; row++) {
      const slot = row * columns + col;
      if (row && map[slot] === map[slot - columns]) continue;
      const cell = table.nodeAt(map[slot]);
      if (!cell?.type.spec.tableRole?.includes('cell')) continue;
      const index =
        cell.attrs.colspan === 1 ? 0 : col - map.slice(row * columns, (row + 1) * columns).indexOf(map[slot]);
      const widths = written.get(map[slot]) ?? cell.attrs.colwidth;
      if (widths?.[index] === width) continue;
      const changed = widths ? widths.slice() : new Array(cell.attrs.colspan).fill(0);
      changed[index] = width;
      written.set(map[slot], changed);
    }
  for (const [cell, widths] of written) transaction.setNodeAttribute(pos + 1 + cell, 'colwidth', widths);
  return setTableColumns(transaction, pos, getColumnWidths(transaction.doc.nodeAt(pos)!));
}

/** Makes cells and table agree on the widths of the columns. */
export function syncColumnWidths(transaction: Transaction, $table: ResolvedPos): Transaction {
  const widths = getColumnWidths(transaction.doc.nodeAt($table.pos)!);
  return applyColumnWidths(
    transaction,
    $table,
    widths.map(({ width }, col) => ({ col, width })),
  );
}

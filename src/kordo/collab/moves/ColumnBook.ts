import { type Item, type Transaction, XmlElement } from 'yjs';
import { columnNameOf, writeColumnName } from '../binding/columnHeads';
import {
  type Counts,
  cellName,
  isGone,
  isLive,
  itemsOf,
  type Lines,
  parentOf,
  type SharedType,
  spansOne,
  stoodBefore,
  typeIn,
} from './letters';

export interface GridRow {
  row: SharedType;
  cells: Item[];
}

/** The rows of a table and their cells; nothing where any cell is merged. */
export function gridOf(table: SharedType, counts: Counts): GridRow[] | undefined {
  const rows = [...itemsOf(table)].flatMap(item => {
    const row = counts(item) ? typeIn(item) : undefined;
    return row ? [{ row, cells: [...itemsOf(row)].filter(cell => typeIn(cell) && counts(cell)) }] : [];
  });
  return rows.every(({ cells }) => cells.every(spansOne)) ? rows : undefined;
}

/** The tables whose rows or cells have come or gone. */
export function changedGrids({ changed }: Transaction, lines: Lines): SharedType[] {
  const tables = new Set<SharedType>();
  for (const [type, keys] of changed as Map<SharedType, Set<string | null>>) {
    const role = keys.has(null) && lines.nodeTypeOf(type)?.spec.tableRole;
    const table = role === 'row' ? parentOf(type) : role === 'table' ? type : undefined;
    if (table && !isGone(table)) tables.add(table);
  }
  return [...tables];
}

function sharedName(cell: Item): string | undefined {
  const table = parentOf(cell.parent as SharedType);
  return table instanceof XmlElement ? columnNameOf(table, cellName(cell)) : undefined;
}

/**
 * Knows which cells have ever stood in one column while this page wrote: a cell has no other sign of it, and a row that
 * comes back by undo must find its columns again, wherever others have moved them.
 */
export class ColumnBook {
  private readonly columns = new Map<string, number>();
  /** The names under which smart tables keep the heads of their columns. */
  private readonly named = new Map<string, number>();
  private count = 0;

  columnOf(cell: Item): number | undefined {
    return this.columns.get(cellName(cell)) ?? this.named.get(sharedName(cell) ?? '');
  }

  /** Tells all pages that a cell belongs to the column of another, which is gone. */
  share(copy: XmlElement, like: Item): void {
    const column = this.columnOf(like);
    const [name] = [...this.named].find(([, other]) => other === column) ?? [];
    if (name !== undefined) writeColumnName(copy, name);
  }

  /**
   * Answers the columns in their order. A row that is out of step with the others teaches nothing, nor does one that may
   * still have to follow them.
   */
  learn(rows: readonly GridRow[], mayLearnRows = true): number[] {
    const width = Math.max(0, ...rows.map(({ cells }) => cells.length));
    const known = rows.map(({ cells }) => cells.map(cell => this.columnOf(cell)));
    const hasKnown = known.flat().some(column => column !== undefined);
    const order: number[] = [];
    for (let i = 0; i < width; i++) {
      const votes = new Map<number, number>();
      for (const row of known) {
        const column = row[i];
        if (column !== undefined && !order.includes(column)) votes.set(column, (votes.get(column) ?? 0) + 1);
      }
      const [best] = [...votes].sort(([, a], [, b]) => b - a);
      order.push(best?.[0] ?? this.count++);
    }
    for (const [i, { cells }] of rows.entries()) {
      const isInStep = known[i].every((column, j) => column === undefined || column === order[j]);
      const isNew = !mayLearnRows && known[i].every(column => column === undefined);
      const isShort = cells.length < width && known[i].every(column => column === undefined);
      if (isShort || !isInStep || (isNew && hasKnown)) continue;
      for (const [j, cell] of cells.entries()) {
        if (known[i][j] === undefined) this.columns.set(cellName(cell), order[j]);
        const name = sharedName(cell);
        if (name !== undefined) this.named.set(name, order[j]);
      }
    }
    return order;
  }

  /** Takes in what the tables were before others have changed them. */
  beforeMerge(merge: Transaction, lines: Lines): void {
    for (const table of changedGrids(merge, lines)) {
      const rows = gridOf(table, stoodBefore(merge));
      if (rows) this.learn(rows, false);
    }
  }

  /** Takes in what this page has made of its tables, and what they were before that. */
  follow(transaction: Transaction, lines: Lines): void {
    for (const table of changedGrids(transaction, lines))
      for (const counts of [stoodBefore(transaction), isLive]) {
        const rows = gridOf(table, counts);
        if (rows) this.learn(rows);
      }
  }
}

import { ContentType, type Item, type Transaction, XmlElement } from 'yjs';
import type { KordoNodeSpec } from '../../../base/schema/specTypes';
import { newBlockId } from '../../../base/views/blockId';
import type { ColumnBook } from '../ColumnBook';
import {
  attributesOf,
  type Counts,
  deepCopy,
  indexOf,
  isGone,
  isLive,
  itemsOf,
  type LetterId,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  spansOne,
  typeIn,
} from '../letters';
import type { Move } from '../spans';

/** Of a row that a change from elsewhere has touched. */
export interface ShownCell {
  cell: Item;
  /** The number that it had before the change, wherever it has been moved since; -1 when it has come with it. */
  before: number;
  /** All that have stood for its column in this row. */
  known: readonly Item[];
}

/** What a change from elsewhere has done, together with what has put its letters right since. */
export interface Merge {
  changed: Transaction['changed'];
  isNew: Counts;
  wasDeleted: Counts;
  /** Cells that a page has written or deleted so that its row follows the columns of others. */
  isAnswer: Counts;
}

/**
 * Who merges cells takes some away, and who splits them adds some, where no column has come or gone. Their spans tell that
 * from a column that others' cells stretch across.
 */
function hasMergedOrSplit(table: SharedType, cells: readonly ShownCell[], merge: Merge): boolean {
  const { isNew, wasDeleted } = merge;
  const stood: Counts = item => !isNew(item) && (isLive(item) || wasDeleted(item));
  const all = [...itemsOf(table)].flatMap(row => [...(typeIn(row) ? itemsOf(typeIn(row)!) : [])]);
  const covered = (counts: Counts) => {
    const spanOf = (cell: SharedType, name: string) => {
      let item = cell._map.get(name);
      while (item && !counts(item)) item = item.left ?? undefined;
      return Number(item?.content.getContent().at(-1)) || 1;
    };
    const standing = all.flatMap(cell => (counts(cell) ? (typeIn(cell) ?? []) : []));
    return standing.reduce((sum, cell) => sum + spanOf(cell, 'colspan') * spanOf(cell, 'rowspan') - 1, 0);
  };
  const grown = covered(isLive) - covered(stood);
  return (
    (grown > 0 && cells.some(({ cell }) => cell.deleted)) ||
    (grown < 0 && cells.some(({ cell }) => isNew(cell)))
  );
}

/** A cell keeps its name when its row or its column is moved. */
function nameOf(cell: Item): unknown {
  const type = typeIn(cell);
  return type && attributesOf(type, () => true).blockId;
}

/** A row's cells as they were, along with those that have come. */
export function cellsAcross(row: SharedType, { isNew, wasDeleted }: Merge): ShownCell[] {
  const names = new Map([...itemsOf(row)].map(cell => [cell, nameOf(cell)]));
  const cells = [...names.keys()].filter(cell => !cell.deleted || (!isNew(cell) && wasDeleted(cell)));
  const known = cells.filter(cell => !isNew(cell));
  return cells.map(cell => {
    const name = names.get(cell);
    const namesakes = name ? [...names.keys()].filter(other => names.get(other) === name) : [cell];
    const before = known.findIndex(
      other => other === cell || (isNew(cell) && other.deleted && namesakes.includes(other)),
    );
    return { cell, before, known: namesakes };
  });
}

/** The row that tells what a change has done to the columns: of those that were there, the one in which most has changed. */
export function leadingRow(
  table: SharedType,
  { isNew, wasDeleted, isAnswer }: Merge,
): SharedType | undefined {
  const rows = [...itemsOf(table)]
    .flatMap(row => (isLive(row) && !isNew(row) ? (typeIn(row) ?? []) : []))
    .map(row => {
      const cells = [...itemsOf(row)].filter(cell => isNew(cell) || isLive(cell) || wasDeleted(cell));
      const changed = cells.filter(cell => isNew(cell) || cell.deleted);
      const width = cells.filter(cell => !isNew(cell)).length;
      return { row, width, changes: changed.some(isAnswer) ? 0 : changed.length };
    });
  const width = Math.max(...rows.map(row => row.width));
  const changed = rows.filter(({ changes }) => changes).sort((a, b) => b.changes - a.changes);
  // A single one that was shorter than others has only been filled up.
  return (changed.find(row => row.width === width) ?? (changed.length > 1 ? changed[0] : undefined))?.row;
}

/**
 * What the change has put into the row that these cells were moved from, for each cell that it has put into another. It may
 * hold words by now.
 */
function cellsAtSource(row: SharedType, cells: readonly Item[], { isNew }: Merge): Map<Item, Item> {
  const names = new Set(cells.map(nameOf));
  names.delete(undefined);
  const here = [...itemsOf(row)].filter(isNew);
  for (const { deleted, content } of itemsOf(parentOf(row)!)) {
    const others = deleted && content instanceof ContentType ? [...itemsOf(content.type)] : [];
    const there = others.filter(isNew);
    if (there.length === here.length && others.some(cell => !isNew(cell) && names.has(nameOf(cell))))
      return new Map(here.map((cell, i) => [cell, there[i]]));
  }
  return new Map();
}

/** With the name and the value of the cell that it stands for, whose words its writer sends after it. */
function emptyCell(like: SharedType, source?: SharedType): XmlElement {
  const attributes = source
    ? attributesOf(source, () => true)
    : { typeInfo: attributesOf(like, isLive).typeInfo, blockId: newBlockId() };
  const cell = new XmlElement('td');
  for (const [name, value] of Object.entries(attributes)) if (value) cell.setAttribute(name, value as string);
  cell.insert(0, [new XmlElement('p')]);
  return cell;
}

/**
 * A row that another has moved lacks the column that this user has added meanwhile, until the other gives it that. Answers
 * the empty cells that have come so, each with the one that this user had written in.
 */
export function awaitedCells(
  { changed, isNew }: Merge,
  lines: Lines,
  isOwn: (id: LetterId) => boolean,
): { from: SharedType; to: SharedType }[] {
  const roleOf = (type: SharedType) => (lines.nodeTypeOf(type)?.spec as KordoNodeSpec | undefined)?.tableRole;
  const rows = [...(changed.keys() as Iterable<SharedType>)].flatMap(type => {
    if (isGone(type) || roleOf(type) !== 'table') return roleOf(type) === 'row' ? [type] : [];
    return [...itemsOf(type)].filter(row => isLive(row) && isNew(row)).flatMap(row => typeIn(row) ?? []);
  });
  return rows.flatMap(row => {
    const table = parentOf(row);
    const came = [...itemsOf(row)].filter(
      cell => isLive(cell) && isNew(cell) && !isOwn(letterId(cell.id)) && lines.isBlank(typeIn(cell)!),
    );
    if (!came.length || !table) return [];
    const written = new Map<unknown, SharedType>();
    for (const { deleted, content } of itemsOf(table))
      if (deleted && content instanceof ContentType)
        for (const cell of itemsOf(content.type))
          if (isOwn(letterId(cell.id)) && nameOf(cell)) written.set(nameOf(cell), typeIn(cell)!);
    return came.flatMap(cell => {
      const from = written.get(nameOf(cell));
      return from ? [{ from, to: typeIn(cell)! }] : [];
    });
  });
}

/**
 * Who adds, moves or deletes a column knows nothing of a row that another adds or moves at the same time: its cells
 * would stand under the wrong columns. Whose row it is gives it the same columns. Answers what is to be written.
 */
export function crossedRows(
  merge: Merge,
  lines: Lines,
  isOwn: (id: LetterId) => boolean,
  /** Whether the writer of the change deleted all that a cell holds, not knowing where it has been moved. */
  isDeletedElsewhere: (cell: SharedType) => boolean,
  book: ColumnBook,
  deletersOf: (id: LetterId) => readonly Move[],
): (() => void)[] {
  const { isNew, wasDeleted } = merge;
  const isRow = (type: SharedType | undefined) =>
    (lines.nodeTypeOf(type)?.spec as KordoNodeSpec | undefined)?.tableRole === 'row';
  const touched = new Set<SharedType>([...merge.changed.keys()] as SharedType[]);
  const changes = new Map<SharedType, ShownCell[]>();
  const tables = new Set([...touched].flatMap(row => (isRow(row) ? (parentOf(row) ?? []) : [])));
  for (const table of tables) {
    const row = leadingRow(table, merge);
    if (!row || !touched.has(row) || isNew(row._item!)) continue;
    const cells = cellsAcross(row, merge);
    const isChanged = cells.some(({ cell }) => isNew(cell) || cell.deleted);
    if (!isChanged || !cells.every(({ cell }) => cell.deleted || spansOne(cell))) continue;
    if (!hasMergedOrSplit(table, cells, merge)) changes.set(table, cells);
  }
  return [...changes].flatMap(([table, columns]) => {
    const count = columns.filter(({ cell }) => !isNew(cell)).length;
    const changed = columns.filter(({ cell }) => isNew(cell) || cell.deleted).length;
    /** It may still have lost cells whose words went with the change. */
    const isSettled = (cells: readonly Item[]) =>
      cells.some(isNew) || cells.filter(cell => cell.deleted && wasDeleted(cell)).length >= changed;
    const order = columns.filter(({ cell }) => !cell.deleted).map(({ cell }) => book.columnOf(cell));
    /** Its cells may have been waiting for these columns to come back. */
    const isInOrder = (cells: readonly Item[]) =>
      cells.length === order.length &&
      cells.every((cell, i) => order[i] !== undefined && book.columnOf(cell) === order[i]);
    const kept = new Set(columns.filter(({ cell }) => !cell.deleted).map(({ before }) => before));
    const deleters = columns.map(({ cell }) => (cell.deleted ? deletersOf(letterId(cell.id)) : []));
    /** Who pastes cells, or merges them, changes some rows and means the others to stay. */
    const wasSeen = (row: Item) => {
      const knowing = deleters.flat().filter(move => move.hasSeen(letterId(row.id)));
      return columns.every(({ cell }, i) =>
        cell.deleted
          ? deleters[i].some(move => knowing.includes(move))
          : !isNew(cell) || knowing.some(({ client }) => client === cell.id.client),
      );
    };
    return [...itemsOf(table)].flatMap(item => {
      const row = typeIn(item);
      if (!(row instanceof XmlElement) || item.deleted || isNew(item) || isSettled([...itemsOf(row)]))
        return [];
      if (isInOrder([...itemsOf(row)].filter(isLive)) || wasSeen(item)) return [];
      const cells = [...itemsOf(row)].filter(cell => isLive(cell) || wasDeleted(cell));
      // What only this row holds may stand behind all columns.
      if (!isOwn(letterId(item.id)) || cells.length < count || !cells.every(spansOne)) return [];
      return () => {
        const take = ({ before }: ShownCell): XmlElement | undefined => {
          // Two others may have moved one column, each to a place of its own.
          if (cells[before].deleted) return;
          const copy = deepCopy(typeIn(cells[before]) as XmlElement, isLive);
          row.delete(indexOf(cells[before]), 1);
          return copy;
        };
        const moved = new Map(
          columns
            .filter(({ cell, before }) => isNew(cell) && !cell.deleted && before >= 0)
            .map(column => [column, take(column)]),
        );
        for (const column of columns) {
          const { cell, before } = column;
          if (!cell.deleted || kept.has(before)) continue;
          const type = typeIn(cells[before])!;
          const isLost = lines.isBlank(type) || isDeletedElsewhere(type);
          const copy = take(column);
          // What only this row holds goes behind all columns.
          if (!copy || isLost) continue;
          row.push([copy]);
          book.share(copy, cell);
        }
        const sources = cellsAtSource(columns[0].cell.parent as SharedType, cells, merge);
        for (const [i, column] of columns.filter(({ cell }) => !cell.deleted).entries()) {
          const { cell } = column;
          const source = sources.get(cell);
          if (isNew(cell))
            row.insert(i, [moved.get(column) ?? emptyCell(typeIn(cell)!, source && typeIn(source))]);
        }
      };
    });
  });
}

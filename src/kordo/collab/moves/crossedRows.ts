import { type Item, type Transaction, XmlElement } from 'yjs';
import type { KordoNodeSpec } from '../../base/schema/specTypes';
import {
  addedIn,
  attributesOf,
  deletedIn,
  isLive,
  itemsOf,
  type LetterId,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  typeIn,
} from './letters';

interface ShownCell {
  cell: Item;
  isNew: boolean;
}

const spansOne = (cell: Item) => {
  const { colspan = 1, rowspan = 1 } = attributesOf(typeIn(cell)!, isLive);
  return Number(colspan) === 1 && Number(rowspan) === 1;
};

/** A row's cells as they were, along with those that have come. */
export function cellsAcross(row: SharedType, merge: Transaction): ShownCell[] {
  const [isNew, wasDeleted] = [addedIn(merge), deletedIn(merge)];
  return [...itemsOf(row)]
    .filter(cell => !cell.deleted || (!isNew(cell) && wasDeleted(cell)))
    .map(cell => ({ cell, isNew: isNew(cell) }));
}

/**
 * The first that is left of the rows that a table was made with. Who changes the columns knows it, whereas it is never
 * one that is made to follow them: so nobody answers the answer of another.
 */
export function firstRowOf(table: SharedType): SharedType | undefined {
  const { client, clock } = table._item!.id;
  // An element gets its attributes right after what it is made with.
  let end = Number.POSITIVE_INFINITY;
  for (let item of table._map.values()) {
    while (item.left) item = item.left;
    if (item.id.client === client) end = Math.min(end, item.id.clock);
  }
  for (const row of itemsOf(table))
    if (!row.deleted && row.id.client === client && row.id.clock > clock && row.id.clock < end)
      return typeIn(row);
}

function emptyCell(like: SharedType): XmlElement {
  const { typeInfo } = attributesOf(like, isLive);
  const cell = new XmlElement('td');
  if (typeInfo) cell.setAttribute('typeInfo', typeInfo as string);
  cell.insert(0, [new XmlElement('p')]);
  return cell;
}

/**
 * Who adds or deletes a column knows nothing of a row that another adds at the same time: its cells would stand under
 * the wrong columns. Whose row it is gives it the same columns. Answers what is to be written.
 */
export function crossedRows(
  merge: Transaction,
  lines: Lines,
  isOwn: (id: LetterId) => boolean,
): (() => void)[] {
  const isNew = addedIn(merge);
  const isRow = (type: SharedType | undefined) =>
    (lines.nodeTypeOf(type)?.spec as KordoNodeSpec | undefined)?.tableRole === 'row';
  const touched = new Set<SharedType>([...merge.changed.keys()] as SharedType[]);
  const changes = new Map<SharedType, ShownCell[]>();
  for (const row of touched) {
    const table = isRow(row) ? parentOf(row) : undefined;
    if (!table || isNew(row._item!) || firstRowOf(table) !== row) continue;
    const cells = cellsAcross(row, merge);
    const isChanged = cells.some(({ cell, isNew }) => isNew || cell.deleted);
    if (isChanged && cells.every(({ cell }) => cell.deleted || spansOne(cell))) changes.set(table, cells);
  }
  return [...changes].flatMap(([table, columns]) => {
    const count = columns.filter(({ isNew }) => !isNew).length;
    return [...itemsOf(table)].flatMap(item => {
      const row = typeIn(item);
      if (!(row instanceof XmlElement) || item.deleted || isNew(item) || touched.has(row)) return [];
      const cells = [...itemsOf(row)].filter(isLive);
      const known = columns.filter(({ isNew }) => !isNew);
      const isLossy = cells.some((cell, i) => known[i]?.cell.deleted && !lines.isBlank(typeIn(cell)!));
      if (!isOwn(letterId(item.id)) || cells.length !== count || isLossy || !cells.every(spansOne)) return [];
      return () => {
        let at = 0;
        for (const { cell, isNew } of columns)
          if (isNew) row.insert(at++, [emptyCell(typeIn(cell)!)]);
          else if (cell.deleted) row.delete(at, 1);
          else at++;
      };
    });
  });
}

import { createID, type Doc, getItem, type ID, Item, type Transaction, XmlElement } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { isRecord } from '../../../common/data/isRecord';
import { joinChanges } from '../../../common/data/joinChanges';
import type { KordoNodeSpec } from '../../base/schema/specTypes';
import { cellsAcross, firstRowOf } from './crossedRows';
import { addedIn, isGone, type LetterId, type Lines, letterId } from './letters';

type Values = Map<LetterId, unknown>;

/** The values of an attribute that the writer of one knew, the latest first, from that one on. */
function knownWith(doc: Doc, last: ID): Values {
  const values: Values = new Map();
  for (let id: ID | null = last; id; ) {
    const item: unknown = getItem(doc.store, id);
    if (!(item instanceof Item)) break;
    const index: number = id.clock - item.id.clock;
    values.set(letterId(id), item.content.getContent()[index]);
    id = index ? createID(id.client, id.clock - 1) : item.origin;
  }
  return values;
}

/**
 * A table has an entry for each column in some of its lists. Says which column each of those that stand now was
 * before the change; -1 for one that has come with it.
 */
function columnsBefore(table: XmlElement, merge: Transaction, count: number): number[] | undefined {
  const row = firstRowOf(table);
  let columns = 0;
  const were =
    row && cellsAcross(row, merge).map(({ cell, isNew }) => [cell, isNew ? -1 : columns++] as const);
  if (columns === count) return were?.filter(([cell]) => !cell.deleted).map(([, column]) => column);
}

/** What has replaced this user's value without knowing it, with all that only this user has changed. */
function joined(mine: Values, theirs: Values, columnsOf: (count: number) => number[] | undefined): unknown {
  const shared = [...mine.keys()].find(id => theirs.has(id));
  const before = shared === undefined ? undefined : theirs.get(shared);
  const [[own], [other]] = [[...mine.values()], [...theirs.values()]];
  if (!Array.isArray(before)) return isRecord(before) ? joinChanges(before, own, other) : other;
  if (!Array.isArray(own) || !Array.isArray(other) || own.length !== before.length) return other;
  const columns = columnsOf(own.length);
  if (columns?.length !== other.length) return other;
  return other.map((entry, i) => joinChanges(before[columns[i]], own[columns[i]], entry));
}

/**
 * A record, or a list, in an attribute is one value: of two who change a field each, only one value stays. Whose has gone
 * puts its fields into the other. Runs after a change from elsewhere; answers what is to be written.
 */
export function crossedFields(
  merge: Transaction,
  lines: Lines,
  isOwn: (id: LetterId) => boolean,
): (() => void)[] {
  const isNew = addedIn(merge);
  return [...merge.changed].flatMap(([type, names]) => {
    if (!(type instanceof XmlElement) || isGone(type)) return [];
    const attrs = (lines.nodeTypeOf(type)?.spec as KordoNodeSpec | undefined)?.attrs;
    return [...names].flatMap(name => {
      if (name === null || !attrs?.[name]?.hasOwnFields) return [];
      const winner = type._map.get(name);
      if (!winner || winner.deleted || !isNew(winner)) return [];
      let mine = winner.left;
      while (mine && isNew(mine)) mine = mine.left;
      if (!mine || !isOwn(letterId(mine.lastId))) return [];
      const theirs = knownWith(merge.doc, winner.lastId);
      if (theirs.has(letterId(mine.lastId))) return [];
      const value = joined(knownWith(merge.doc, mine.lastId), theirs, count =>
        columnsBefore(type, merge, count),
      );
      const isSame = deepEqual(value, theirs.get(letterId(winner.lastId)));
      return isSame ? [] : () => type.setAttribute(name, value as never);
    });
  });
}

import { createID, type Doc, getItem, type ID, Item, type Transaction, XmlElement } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { isRecord } from '../../../common/data/isRecord';
import type { KordoNodeSpec } from '../../base/schema/specTypes';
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

/** What has replaced this user's value without knowing it, with the fields that only this user has changed. */
function joined(mine: Values, theirs: Values): Record<string, unknown> | undefined {
  const shared = [...mine.keys()].find(id => theirs.has(id));
  const before = shared === undefined ? undefined : theirs.get(shared);
  const [[own], [other]] = [[...mine.values()], [...theirs.values()]];
  if (!isRecord(before) || !isRecord(own) || !isRecord(other)) return;
  const names = Object.keys({ ...before, ...own }).filter(
    name => !deepEqual(own[name], before[name]) && deepEqual(other[name], before[name]),
  );
  return names.length ? { ...other, ...Object.fromEntries(names.map(name => [name, own[name]])) } : undefined;
}

/**
 * A record in an attribute is one value: of two who change a field each, only one value stays. Whose has gone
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
      const value = joined(knownWith(merge.doc, mine.lastId), theirs);
      return value ? () => type.setAttribute(name, value as never) : [];
    });
  });
}

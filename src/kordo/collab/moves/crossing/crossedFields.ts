import { createID, getItem, type ID, Item, XmlElement } from 'yjs';
import { deepEqual } from '../../../../common/data/deepEqual';
import { isRecord } from '../../../../common/data/isRecord';
import { joinChanges } from '../../../../common/data/joinChanges';
import { bestInOrder } from '../../../base/document/alignChildren';
import type { KordoNodeSpec } from '../../../base/schema/specTypes';
import { baseOfHead, headsByColumn, isColumnHead } from '../../binding/columnHeads';
import { isGone, type LetterId, type Lines, letterId, sharedId } from '../letters';
import { cellsAcross, leadingRow, type Merge, type ShownCell } from './crossedRows';

type Values = Map<LetterId, unknown>;

/** The values of an attribute that the writer of one knew, the latest first, from that one on. */
export function knownWith({ lastId, parent }: Item): Values {
  const { store } = (parent as XmlElement).doc!;
  const values: Values = new Map();
  for (let id: ID | null = lastId; id; ) {
    const item: unknown = getItem(store, id);
    if (!(item instanceof Item)) break;
    const index: number = id.clock - item.id.clock;
    values.set(letterId(id), item.content.getContent()[index]);
    id = index ? createID(id.client, id.clock - 1) : item.origin;
  }
  return values;
}

/** A table has an entry for each column in some of its lists. Says which columns it has now. */
function columnsOf(table: XmlElement, merge: Merge, count: number): ShownCell[] | undefined {
  const row = leadingRow(table, merge);
  const all = row && cellsAcross(row, merge);
  if (all?.filter(({ cell }) => !merge.isNew(cell)).length === count)
    return all.filter(({ cell }) => !cell.deleted);
}

/** An entry is the same one as long as it stays as it is; where none has come or gone, also when it is changed. */
const likeness = (before: unknown[], now: unknown[]) => (i: number, j: number) =>
  deepEqual(before[i], now[j]) ? 3 : Number(i === j && before.length === now.length);

/** Which entry of the first list each one of the last is; -1 for one that has come since. */
function entriesSince([first, ...later]: unknown[][]): number[] {
  let before = first;
  let entries = [...first.keys()];
  for (const now of later) {
    const pairs = bestInOrder([...before.keys()], [...now.keys()], likeness(before, now));
    const found = new Map(pairs.map(([i, j]) => [j, i]));
    const left = new Set(before.keys());
    for (const i of found.values()) left.delete(i);
    // One that has passed others is the same, too.
    for (const [j, entry] of now.entries()) {
      const moved = found.has(j) ? undefined : [...left].find(i => deepEqual(before[i], entry));
      if (moved === undefined) continue;
      found.set(j, moved);
      left.delete(moved);
    }
    const known = entries;
    entries = now.map((_, j) => (found.has(j) ? known[found.get(j)!] : -1));
    before = now;
  }
  return entries;
}

/** Both lists as one, for the columns that there are now. */
function joinedLists(
  mine: unknown[][],
  theirs: unknown[][],
  columns: readonly ShownCell[],
  isOnlyHere: (cell: Item) => boolean,
): unknown[] {
  const [start, own, other] = [mine[0], mine.at(-1)!, theirs.at(-1)!];
  const [ownEntries, otherEntries] = [mine, theirs].map(entriesSince);
  const isNewHere = ({ before, known }: ShownCell) => before >= 0 && known.every(isOnlyHere);
  const places = new Map<ShownCell, number>();
  for (const column of columns) {
    const entry = column.before < 0 || isNewHere(column) ? -1 : ownEntries[column.before];
    const place = entry < 0 ? -1 : otherEntries.indexOf(entry);
    if (place >= 0) places.set(column, place);
  }
  const taken = new Set(places.values());
  const waiting = columns.filter(column => !places.has(column) && !isNewHere(column));
  const free = [...other.keys()].filter(j => !taken.has(j));
  const likeness = (i: number, j: number) => (waiting[i].before < 0 && otherEntries[free[j]] < 0 ? 3 : 1);
  for (const [i, j] of bestInOrder([...waiting.keys()], [...free.keys()], likeness))
    places.set(waiting[i], free[j]);
  return columns.map(column => {
    const { before } = column;
    const j = places.get(column) ?? -1;
    if (before < 0) return other[j];
    const entry = ownEntries[before];
    return entry >= 0 && otherEntries[j] === entry
      ? joinChanges(start[entry], own[before], other[j])
      : own[before];
  });
}

/** The same where a column's cells have come before its entry: the other list alone tells what the columns are. */
function joinedEntries(mine: unknown[][], theirs: unknown[][]): unknown[] {
  const [start, own] = [mine[0], mine.at(-1)!];
  const [ownEntries, otherEntries] = [mine, theirs].map(entriesSince);
  return theirs.at(-1)!.map((other, j) => {
    const entry = otherEntries[j];
    const i = entry < 0 ? -1 : ownEntries.indexOf(entry);
    return i < 0 ? other : joinChanges(start[entry], own[i], other);
  });
}

const areLists = (values: unknown[]): values is unknown[][] => values.every(Array.isArray);

/**
 * Whether the writer of a value didn't know of something that was there before the change. Who doesn't know a value
 * doesn't know either what its writer did after it.
 */
function unknownTo(winner: Item, theirs: Values): (item: Item) => boolean {
  const known = new Map<number, number>([[winner.id.client, Number.POSITIVE_INFINITY]]);
  for (const { client, clock } of [...theirs.keys()].map(sharedId))
    known.set(client, Math.max(clock, known.get(client) ?? 0));
  const unknown: ID[] = [];
  for (let item = winner.left; item; item = item.left)
    if (item.lastId.clock > (known.get(item.id.client) ?? -1)) unknown.push(item.lastId);
  return ({ id }) => unknown.some(({ client, clock }) => client === id.client && clock < id.clock);
}

/**
 * A record, or a list, in an attribute is one value: of two who change a field each, only one value stays. Whose has gone
 * puts its fields into the other; for somebody who has left the note, whose value stays does. Runs after a change from
 * elsewhere; answers what is to be written.
 */
export function crossedFields(
  merge: Merge,
  lines: Lines,
  isOwn: (id: LetterId) => boolean,
  hasLeft: (writer: number) => boolean,
): (() => void)[] {
  const { isNew } = merge;

  /** What has replaced this user's value without knowing it, with all that only this user has changed. */
  function joined(table: XmlElement, mine: Values, theirs: Values, winner: Item): unknown {
    const [own, other] = [[...mine], [...theirs]];
    const start = own.findIndex(([id]) => theirs.has(id));
    const last = other[0][1];
    if (start < 0) return last;
    const valuesFrom = (values: typeof own) =>
      values
        .slice(0, values.findIndex(([id]) => id === own[start][0]) + 1)
        .map(([, value]) => value)
        .reverse();
    const [ours, others] = [own, other].map(valuesFrom);
    if (isRecord(ours[0])) return joinChanges(ours[0], ours.at(-1), last);
    if (!areLists(ours) || !areLists(others)) return last;
    const columns = columnsOf(table, merge, ours.at(-1)!.length);
    const all = columns
      ? joinedLists(ours, others, columns, unknownTo(winner, theirs))
      : joinedEntries(ours, others);
    return all.every(entry => entry !== undefined) ? all : last;
  }

  return [...merge.changed].flatMap(([type, names]) => {
    if (!(type instanceof XmlElement) || isGone(type)) return [];
    const attrs = (lines.nodeTypeOf(type)?.spec as KordoNodeSpec | undefined)?.attrs;
    return [...names].flatMap(name => {
      if (name === null) return [];
      const { hasOwnFields, join } = attrs?.[name] ?? {};
      if (!hasOwnFields && !join && !isColumnHead(name)) return [];
      if (name === 'headInfos' && headsByColumn(type)) return [];
      const winner = type._map.get(name);
      if (!winner || winner.deleted) return [];
      let mine = winner.left;
      while (mine && isNew(mine) === isNew(winner)) mine = mine.left;
      if (!mine) return [];
      const isForAnother = !isOwn(letterId(mine.lastId));
      if (isForAnother && !(isOwn(letterId(winner.lastId)) && hasLeft(mine.id.client))) return [];
      const theirs = knownWith(winner);
      if (theirs.has(letterId(mine.lastId))) return [];
      const ours = knownWith(mine);
      if (isColumnHead(name)) {
        const base = type.getAttribute(baseOfHead(name));
        for (const values of [ours, theirs]) values.set(-1, base);
      }
      const last = theirs.get(letterId(winner.lastId));
      // Lists are joined by what the change has done to the columns, which this page must have had before.
      if ((isForAnother || !isNew(winner)) && Array.isArray(last)) return [];
      const before = [...ours].find(([id]) => theirs.has(id))?.[1];
      const value = join
        ? join(before, ours.get(letterId(mine.lastId)), last)
        : joined(type, ours, theirs, winner);
      const isSame = deepEqual(value, last);
      return isSame ? [] : () => type.setAttribute(name, value as never);
    });
  });
}

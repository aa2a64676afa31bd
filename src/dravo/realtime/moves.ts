import { compareIDs, type Doc, type Item } from 'yjs';
import { areAtOnePlace } from '../../common/collab/areAtOnePlace';
import { isAlive, itemOf, type LetterId, sharedId } from '../../common/collab/letterIds';
import type { PageUnit } from './page/readPage';
import { type Insertion, isEnd, type Run, type SharedText, type SharedUnit } from './shared/SharedText';
import { tasksIn, withTasks } from './shared/taskLists';
import { lineBounds, noPath, plain } from './units';

type Pair = [old: SharedUnit, copy: SharedUnit];

/** This page has written it. */
const isOwn = (doc: Doc, id: LetterId): boolean => sharedId(id).client === doc.clientID;

/** A block that is dragged stays the node that it was. */
function movedNodes(gone: readonly PageUnit[], fresh: readonly PageUnit[]): Pair[] {
  const keyOf = ({ kind, offset, value, formats }: PageUnit) => `${kind} ${offset} ${value} ${formats}`;
  const byNode = new Map<Node | undefined, Map<string, SharedUnit | undefined>>();
  for (const unit of gone)
    (byNode.get(unit.node) ?? byNode.set(unit.node, new Map()).get(unit.node)!).set(keyOf(unit), unit.shared);
  return fresh.flatMap((unit): Pair[] => {
    const units = unit.node && byNode.get(unit.node);
    const old = units?.get(keyOf(unit));
    units?.delete(keyOf(unit));
    return old ? [[old, unit.shared!]] : [];
  });
}

/** By their text, the stretches within a line of which this is true. Blanks around them don't count. */
function wordsOf(
  units: readonly PageUnit[],
  isMeant: (unit: PageUnit) => boolean,
): Map<string, SharedUnit[]> {
  const found = new Map<string, SharedUnit[]>();
  const isSolid = ({ value }: PageUnit) => value.trim() !== '';
  for (let from = 0, to = 0; from < units.length; from = to + 1) {
    for (to = from; to < units.length && units[to].kind !== 'end' && isMeant(units[to]); ) to++;
    const run = units.slice(from, to);
    const words = run.slice(run.findIndex(isSolid), run.findLastIndex(isSolid) + 1);
    const text = words.map(({ value }) => value.replace('\u00a0', ' ')).join('');
    if (text)
      found.set(
        text,
        words.map(({ shared }) => shared!),
      );
  }
  return found;
}

/**
 * The shared document can't move anything: what is dragged is deleted and written again. Its new units are told
 * to be the old ones, so that others' carets, formats and comments go along, and what two people drag stands once.
 */
export function recordMoves(text: SharedText, olds: readonly PageUnit[], nows: readonly PageUnit[]): void {
  const idsOf = (units: readonly PageUnit[]) => new Set(units.map(({ shared }) => shared?.id));
  const [known, staying] = [idsOf(olds), idsOf(nows)];
  const isGone = ({ shared }: PageUnit) => shared !== undefined && !staying.has(shared.id);
  const isFresh = ({ shared }: PageUnit) => shared !== undefined && !known.has(shared.id);
  const gone = olds.filter(isGone);
  if (!gone.length) return;
  const blocks = gone.some(({ kind }) => kind === 'end') ? movedNodes(gone, nows.filter(isFresh)) : [];
  if (blocks.length) {
    text.recordCopies(blocks);
    return;
  }
  // Words are written as new text.
  const fresh = wordsOf(nows, isFresh);
  const moved = [...wordsOf(olds, isGone)].flatMap(([words, units]) =>
    (fresh.get(words) ?? []).map((copy, i): Pair => [units[i], copy]),
  );
  text.recordCopies(moved);
}

/**
 * What this user wrote in a line while somebody else moved it has stayed behind, and follows it now. Only its
 * writer does that, so it is done once. `shown` is what the page still has. True: the note has changed.
 */
export function followMoves(
  text: SharedText,
  shown: readonly SharedUnit[],
  units: readonly SharedUnit[],
): boolean {
  const { doc } = text;
  const copies = new Map<LetterId, SharedUnit>();
  for (const unit of units) if (unit.origin !== unit.id) copies.set(unit.origin, unit);
  const copyOf = (unit?: SharedUnit) =>
    unit && !isAlive(doc, unit.id) ? copies.get(unit.origin) : undefined;
  const runs: Run[] = [];
  const bounds = copies.size ? lineBounds(shown) : [];
  for (let i = 1; i < bounds.length; i++) {
    const line = shown.slice(bounds[i - 1], bounds[i]);
    if (!line.some(({ id }) => isOwn(doc, id) && isAlive(doc, id))) continue;
    const end = copyOf(line.at(-1));
    // An undo brings a line back where it was.
    const place = end ? units.indexOf(end) : 0;
    let start = place;
    while (start && units[start - 1].kind !== 'end') start--;
    const there = new Set(units.slice(start, place).map(({ id }) => id));
    const isLeft = (unit?: SharedUnit) =>
      unit && unit.kind !== 'end' && isOwn(doc, unit.id) && isAlive(doc, unit.id) && !there.has(unit.id);
    for (let from = 0, to = 0; from < line.length; from = to + 1) {
      for (to = from; isLeft(line[to]); ) to++;
      if (to === from) continue;
      const left = copyOf(line[from - 1]);
      const right = line[to]?.kind === 'end' ? undefined : copyOf(line[to]);
      // Of a line that stays, only what was written within moved words goes with them.
      if (!end && !(left && right && units.indexOf(right) === units.indexOf(left) + 1)) continue;
      const beside = left ?? right;
      if (beside) runs.push({ beside: beside.id, step: left ? 1 : 0, units: line.slice(from, to) });
    }
  }
  return text.moveRuns(runs);
}

/**
 * What this user wrote in a line while somebody else deleted that has come to stand before the next line's words,
 * and gets a line of its own. True: the note has changed.
 */
export function keepLines(
  text: SharedText,
  shown: readonly SharedUnit[],
  units: readonly SharedUnit[],
): boolean {
  const { doc } = text;
  const bounds = lineBounds(shown);
  const ends: [old: SharedUnit, last: LetterId][] = [];
  for (let i = 1; i < bounds.length; i++) {
    const end = shown[bounds[i] - 1];
    if (end.kind !== 'end' || isAlive(doc, end.id) || !text.isRemoved(end.id)) continue;
    const last = shown.slice(bounds[i - 1], bounds[i]).findLast(({ id }) => isAlive(doc, id));
    // Only one of several writers does it.
    if (last && isOwn(doc, last.id) && last.kind !== 'end') ends.push([end, last.id]);
  }
  const lost = ends.filter(([{ origin }, last]) => {
    const at = units.findIndex(({ id }) => id === last);
    return units.find(({ kind }, i) => i > at && kind === 'end')?.origin !== origin;
  });
  if (!lost.length) return false;
  const standing = new Set(units.flatMap(({ path }) => path.map(({ id }) => id)));
  const places = text.placesOf(lost.map(([, last]) => last));
  const copies = lost.map(([end]): SharedUnit => {
    // A table isn't brought back for them.
    const isTableGone = end.path[0]?.tag === 'table' && !standing.has(end.path[0].id);
    return { ...end, path: isTableGone ? noPath : end.path, isStandIn: true };
  });
  text.splice(
    [],
    copies.map((copy, i) => ({ index: places.get(lost[i][1])!.index + 1, units: [copy] })),
  );
  text.recordCopies(copies.map((copy, i) => [lost[i][0], copy]));
  return true;
}

/** Where this user has begun to write there: the first letters may be gone again. */
function firstItem(doc: Doc, id: LetterId): Item {
  let item = itemOf(doc, id)!;
  while (
    item.left?.deleted &&
    item.left.id.client === doc.clientID &&
    compareIDs(item.origin, item.left.lastId)
  )
    item = item.left;
  return item;
}

/** What stands there now. */
function itemsBetween(left: Item, right: Item): Item[] {
  const items: Item[] = [];
  for (let at = left; at !== right; at = at.right) {
    if (at !== left && !at.deleted) items.push(at);
    if (!at.right) return [];
  }
  return items;
}

/**
 * What this user wrote at the start of a line while somebody else put others before that may have come to stand in
 * those, and goes back. True: the note has changed.
 */
export function keepStarts(text: SharedText, shown: readonly SharedUnit[]): boolean {
  const { doc } = text;
  const runs: Run[] = [];
  const bounds = lineBounds(shown);
  for (let i = 1; i < bounds.length; i++) {
    const line = shown.slice(bounds[i - 1], bounds[i]).filter(({ id }) => isAlive(doc, id));
    for (let to = 1; to < line.length && isOwn(doc, line[to - 1].id); to++) {
      const between = itemsBetween(itemOf(doc, line[to - 1].id)!, itemOf(doc, line[to].id)!);
      if (!between.some(isEnd)) continue;
      const first = firstItem(doc, line[0].id);
      if (between.some(item => areAtOnePlace(first, item)))
        runs.push({ beside: line[to].id, step: 0, units: line.slice(0, to) });
      break;
    }
  }
  return text.moveRuns(runs);
}

/** A box that this user has ticked while somebody else dragged its line is ticked there, too. True: the note has changed. */
export function updateMoved(
  text: SharedText,
  shown: readonly SharedUnit[],
  units: readonly SharedUnit[],
): boolean {
  const changed = shown.filter(({ id, origin }) => text.formerValues.has(origin) && !isAlive(text.doc, id));
  if (!changed.length) return false;
  const copies = new Map(units.map(unit => [unit.origin, unit]));
  const late = changed.flatMap(({ origin, value }) => {
    const copy = copies.get(origin);
    const isOld = copy && copy.value !== value && text.formerValues.get(origin)!.has(copy.value);
    return isOld ? [{ copy, value }] : [];
  });
  for (const { copy, value } of late) text.update({ ...copy, value }, copy.value);
  return late.length > 0;
}

/**
 * Tasks that this user has added to a list while somebody else deleted or dragged it get a list of their own.
 * True: the note has changed.
 */
export function keepTasks(
  text: SharedText,
  shown: readonly SharedUnit[],
  units: readonly SharedUnit[],
): boolean {
  const gone = shown.filter(({ id, value }) => tasksIn(value) && !isAlive(text.doc, id));
  if (!gone.length) return false;
  const known = new Set([...units.flatMap(({ value }) => tasksIn(value) ?? []), ...text.removedTasks()]);
  const places = text.placesOf(gone.map(({ id }) => id));
  const insertions = gone.flatMap((unit): Insertion[] => {
    const ids = tasksIn(unit.value)!.filter(id => text.addedTasks.has(id) && !known.has(id));
    const list = { ...unit, value: withTasks(unit.value, ids) };
    const end: SharedUnit = { ...unit, kind: 'end', value: '', formats: plain, path: noPath };
    return ids.length ? [{ index: places.get(unit.id)!.index, units: [list, end] }] : [];
  });
  text.splice([], insertions);
  return insertions.length > 0;
}

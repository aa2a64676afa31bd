import { type Doc, getState, type Item, type Array as SharedArray, Map as SharedMap } from 'yjs';
import { areAtOnePlace } from '../../../common/collab/areAtOnePlace';
import { itemOf, type LetterId, letterId } from '../../../common/collab/letterIds';
import { type Block, lineBounds, noPath, plain, type Unit } from '../units';
import { FormatLog } from './FormatLog';
import { idsIn, stretchesOf } from './stretches';
import { readMarkup, taskKeysOf, writeTasks } from './taskLists';

export interface SharedBlock extends Block {
  id: string;
}

export interface SharedUnit extends Unit<SharedBlock> {
  id: LetterId;
  /** What an undo brings back, or a drag moves, is a new item of the document, and still the unit that it was. */
  origin: LetterId;
  /** An end that holds words together whose own line somebody has deleted. */
  isStandIn?: boolean;
}

/** Units that go before the one at `index`. */
export interface Insertion {
  index: number;
  units: SharedUnit[];
}

/** Units that are to stand before another one, or behind it. */
export interface Run {
  beside: LetterId;
  step: 0 | 1;
  units: SharedUnit[];
}

const deepestPath = 200;

/** Also of one that is deleted, as long as its change runs. */
export function isEnd({ content }: Item): boolean {
  const [stored] = content.getContent();
  return stored instanceof SharedMap && stored._map.has('path');
}

const formatsNameIn = (stored: unknown): unknown =>
  stored instanceof SharedMap ? stored.get('formats') : Array.isArray(stored) && stored[1];

const storedPath = ({ path }: SharedUnit) => path.map(({ tag, id }) => `${tag} ${id}`);

/** Two people have put a box before the same words, neither knowing of the other's. */
const isSecondBox = (item: Item, unit: SharedUnit, before: Item | null, last: SharedUnit | undefined) =>
  last?.value.startsWith('<vq-todo') &&
  unit.value.startsWith('<vq-todo') &&
  before !== null &&
  areAtOnePlace(item, before);

export const isSameUnit = (a: SharedUnit, b: SharedUnit | undefined): boolean =>
  a.id === b?.id &&
  a.value === b.value &&
  a.formats === b.formats &&
  a.path.length === b.path.length &&
  a.path.every(
    ({ id, tag, looks }, i) => id === b.path[i].id && tag === b.path[i].tag && looks === b.path[i].looks,
  );

/** Where an end stands in for this one, which has come back, in the same line. */
function standInWithin(units: readonly SharedUnit[], end: SharedUnit): number {
  const last = units.findLastIndex(({ kind }) => kind === 'end');
  const isMeant = units[last]?.isStandIn && units[last].origin === end.origin;
  return isMeant && (!end.isStandIn || last === units.length - 1) ? last : -1;
}

/**
 * A cell that one person adds to a row, and a row that another adds below it, are written at the same place,
 * and may stand in either order. Answers the units with each table and row in one piece.
 */
function withWholeTables(units: SharedUnit[]): SharedUnit[] {
  const bounds = lineBounds(units);
  const lines: { from: number; to: number; path: readonly SharedBlock[] }[] = [];
  const seen = new Set<SharedBlock>();
  let isMoved = false;
  for (let i = 1; i < bounds.length; i++) {
    const { path } = units[bounds[i] - 1];
    const frames = path.filter(({ tag }) => tag === 'table' || tag === 'tr');
    const home = frames.findLast(block => seen.has(block));
    let place = lines.length;
    while (home && !lines[place - 1].path.includes(home)) place--;
    isMoved ||= place < lines.length;
    lines.splice(place, 0, { from: bounds[i - 1], to: bounds[i], path });
    for (const block of frames) seen.add(block);
  }
  return isMoved ? lines.flatMap(({ from, to }) => units.slice(from, to)) : units;
}

/**
 * The note's content in the shared document. A letter is a text, or a list of the text and the name of its
 * formats; an object and a line's end are maps, so that they can change and stay the same unit. All of it may
 * come from a peer: what has another form is passed over.
 */
export class SharedText {
  readonly units: SharedArray<unknown>;
  /** The looks of the blocks that have any, by id. They stay when a block goes: a line may still come. */
  readonly looks: SharedMap<unknown>;
  /** Which units an undo has brought back, or a drag has moved, as which. */
  readonly returns: SharedArray<unknown>;
  readonly formats: FormatLog;
  /** The ends of lines that were deleted as a whole: what others wrote there meanwhile is no part of the next one. */
  private readonly removals: SharedArray<unknown>;
  private readonly removed = new Set<LetterId>();
  private readRemovals = 0;
  /** What the objects that this page has changed were before, by their origins. */
  readonly formerValues = new Map<LetterId, Set<string>>();
  /** By this page, to lists. */
  readonly addedTasks = new Set<string>();
  private readonly origins = new Map<LetterId, LetterId>();
  private readonly knownReturns = new Set<unknown>();
  /** Letters as they were last read, until a format or an origin changes. */
  private letters = new WeakMap<Item, SharedUnit[]>();

  constructor(readonly doc: Doc) {
    this.units = doc.getArray('lines');
    this.looks = doc.getMap('blocks');
    this.returns = doc.getArray('returns');
    this.removals = doc.getArray('removals');
    this.formats = new FormatLog(doc);
  }

  originOf(id: LetterId): LetterId {
    return this.origins.get(id) ?? id;
  }

  /** To be written as the same unit: what has changed its formats since names its origin, and may be taken back. */
  private copyOf(unit: SharedUnit): SharedUnit {
    const item = itemOf(this.doc, unit.id)!;
    const stored: unknown = item.content.getContent()[unit.id - letterId(item.id)];
    return { ...unit, formats: this.formats.named(formatsNameIn(stored)) };
  }

  /** Tells everybody that units which were just written are these deleted ones. */
  recordCopies(pairs: readonly [old: SharedUnit, copy: SharedUnit][]): void {
    const runs: [origins: LetterId[], copies: LetterId[]][] = [];
    for (const [{ origin }, copy] of pairs) {
      const [origins, copies] = runs.at(-1) ?? [[], []];
      if (origins.at(-1) === origin - 1 && copies.at(-1) === copy.id - 1) {
        origins.push(origin);
        copies.push(copy.id);
      } else runs.push([[origin], [copy.id]]);
      copy.origin = origin;
    }
    if (!runs.length) return;
    this.returns.push(runs.map(run => run.flatMap(stretchesOf)));
    this.readReturns();
  }

  readReturns(): void {
    for (const record of this.returns) {
      if (!Array.isArray(record) || this.knownReturns.has(record)) continue;
      this.knownReturns.add(record);
      this.letters = new WeakMap();
      const [origins, copies] = [idsIn(this.doc, record[0]), idsIn(this.doc, record[1])];
      for (const [i, copy] of copies.entries()) this.origins.set(copy, origins[i] ?? copy);
    }
  }

  /** The units as they are read, and those that stand twice because two people brought them back or moved them. */
  read(): { units: SharedUnit[]; doubles: LetterId[] } {
    this.readReturns();
    if (this.formats.catchUp()) this.letters = new WeakMap();
    const units: SharedUnit[] = [];
    const doubles: LetterId[] = [];
    const returned = new Set<LetterId>();
    const blocks = new Map<string, SharedBlock>();
    let before: Item | null = null;
    for (let item = this.units._start; item; item = item.right) {
      if (item.deleted) continue;
      for (const unit of this.readItem(item, blocks)) {
        const { id, origin } = unit;
        const last = units.at(-1);
        if (isSecondBox(item, unit, before, last)) {
          doubles.push(id);
          continue;
        }
        const ownStandIn = returned.has(origin) ? standInWithin(units, unit) : -1;
        // The line has come back.
        if (ownStandIn >= 0) doubles.push(...units.splice(ownStandIn, 1).map(({ id }) => id));
        // Several may have written in it.
        else if (origin !== id && returned.has(origin) && !(unit.isStandIn && last && last.kind !== 'end')) {
          doubles.push(id);
          continue;
        }
        units.push(unit);
        if (origin !== id) returned.add(origin);
        before = item;
      }
    }
    return { units: withWholeTables(units), doubles };
  }

  private readItem(item: Item, blocks: Map<string, SharedBlock>): SharedUnit[] {
    const known = this.letters.get(item);
    if (known?.length === item.length) return known;
    const units: SharedUnit[] = [];
    let id = letterId(item.id);
    for (const stored of item.content.getContent()) {
      const unit = this.readUnit(stored, id, this.originOf(id++), blocks);
      if (unit) units.push(unit);
    }
    if (units[0]?.kind === 'letter' && units.length === item.length) this.letters.set(item, units);
    return units;
  }

  private readUnit(
    stored: unknown,
    id: LetterId,
    origin: LetterId,
    blocks: Map<string, SharedBlock>,
  ): SharedUnit | undefined {
    const isMap = stored instanceof SharedMap;
    if (isMap && !stored.has('markup')) {
      const path = this.readPath(stored.get('path'), blocks);
      const end: SharedUnit = { kind: 'end', value: '', formats: plain, path, id, origin };
      return stored.get('standsIn') ? { ...end, isStandIn: true } : end;
    }
    const value: unknown = isMap ? readMarkup(stored) : Array.isArray(stored) ? stored[0] : stored;
    if (typeof value !== 'string' || (!isMap && value.length !== 1 && [...value].length !== 1)) return;
    const formats = this.formats.formatsOf(origin, formatsNameIn(stored));
    return { kind: isMap ? 'object' : 'letter', value, formats, path: noPath, id, origin };
  }

  private readPath(stored: unknown, blocks: Map<string, SharedBlock>): SharedBlock[] {
    const names = Array.isArray(stored) ? stored.filter(name => typeof name === 'string') : [];
    return [...new Set(names.slice(0, deepestPath))].map(name => {
      if (!blocks.has(name)) {
        const [tag, id = ''] = name.split(' ');
        const looks = this.looks.get(id);
        blocks.set(name, { tag, id, looks: typeof looks === 'string' ? looks : plain });
      }
      return blocks.get(name)!;
    });
  }

  /** Where units stand now; for one that is deleted, where it would. */
  placesOf(ids: Iterable<LetterId>): Map<LetterId, { index: number; isAlive: boolean }> {
    const wanted = new Map<Item | undefined, LetterId[]>();
    for (const id of ids) {
      const item = itemOf(this.doc, id);
      wanted.get(item)?.push(id) ?? wanted.set(item, [id]);
    }
    const places = new Map<LetterId, { index: number; isAlive: boolean }>();
    let index = 0;
    for (let item = this.units._start; item && wanted.size; item = item.right) {
      const isAlive = !item.deleted;
      for (const id of wanted.get(item) ?? [])
        places.set(id, { index: index + (isAlive ? id - letterId(item.id) : 0), isAlive });
      wanted.delete(item);
      if (isAlive) index += item.length;
    }
    return places;
  }

  /** Both by the indices of before the call. The inserted units get their ids. */
  splice(
    deleted: readonly number[],
    insertions: readonly Insertion[],
    opensLine: (end: SharedUnit) => boolean = () => false,
  ): void {
    const doomed = [...deleted].sort((a, b) => a - b);
    const deleteFrom = (index: number) => {
      while (doomed.length && doomed[doomed.length - 1] >= index) {
        const last = doomed.pop()!;
        let first = last;
        while (first > index && doomed.at(-1) === first - 1) first = doomed.pop()!;
        this.units.delete(first, last - first + 1);
      }
    };
    for (const { index, units } of [...insertions].sort((a, b) => a.index - b.index).reverse()) {
      deleteFrom(index);
      const stored = units.map(unit => this.toStored(unit, opensLine));
      const { store, clientID } = this.doc;
      const clock = getState(store, clientID);
      this.units.insert(index, stored);
      let item = itemOf(this.doc, letterId({ client: clientID, clock }))!;
      for (let i = 0; i < units.length; item = item.right!)
        for (let at = 0; at < item.length; at++, i++) units[i].id = units[i].origin = letterId(item.id) + at;
    }
    deleteFrom(0);
  }

  /** Writes them again where they are to stand, as the units that they were. True: there were any. */
  moveRuns(runs: readonly Run[]): boolean {
    if (!runs.length) return false;
    const olds = runs.flatMap(run => run.units);
    const places = this.placesOf([...olds.map(({ id }) => id), ...runs.map(({ beside }) => beside)]);
    const insertions: Insertion[] = runs.map(run => ({
      index: places.get(run.beside)!.index + run.step,
      units: run.units.map(unit => this.copyOf(unit)),
    }));
    this.splice(
      olds.map(({ id }) => places.get(id)!.index),
      insertions,
    );
    this.recordCopies(insertions.flatMap(each => each.units).map((copy, i) => [olds[i], copy]));
    return true;
  }

  private toStored(unit: SharedUnit, opensLine: (end: SharedUnit) => boolean): unknown {
    const { kind, value, formats } = unit;
    if (kind === 'end') {
      const end = new SharedMap([['path', storedPath(unit)]]);
      if (opensLine(unit)) end.set('opens', true);
      if (unit.isStandIn) end.set('standsIn', true);
      return end;
    }
    const name = formats === plain ? null : this.formats.nameOf(formats);
    if (kind === 'letter') return name ? [value, name] : value;
    return new SharedMap<unknown>([['markup', value], ['formats', name], ...taskKeysOf(value)]);
  }

  /** Of these deleted ends, remembers those before which nothing of their line is left. */
  noteRemovals(ends: readonly LetterId[]): void {
    const answers = new Map<Item, boolean>();
    const isAlone = (end: Item): boolean => {
      let left = end.left;
      while (left?.deleted && !answers.has(left)) left = left.left;
      const isAlone = !left || (answers.get(left) ?? isEnd(left));
      answers.set(end, isAlone);
      return isAlone;
    };
    const removed = ends.filter(id => {
      const item = itemOf(this.doc, id);
      return item?.deleted && isAlone(item);
    });
    if (removed.length) this.removals.push([stretchesOf(removed)]);
  }

  /** These tasks have gone with their list; what others have added to it meanwhile hasn't. */
  noteRemovedTasks(tasks: readonly string[]): void {
    if (tasks.length) this.removals.push([{ tasks }]);
  }

  removedTasks(): unknown[] {
    return this.removals.toArray().flatMap(record => Object(record).tasks ?? []);
  }

  isRemoved(end: LetterId): boolean {
    for (const record of this.removals.slice(this.readRemovals)) {
      this.readRemovals++;
      if (!Array.isArray(record)) continue;
      for (const stretch of record) for (const id of idsIn(this.doc, stretch)) this.removed.add(id);
    }
    return this.removed.has(end);
  }

  /** Gives an end its path, or an object its markup in place of `before`, unless somebody has deleted it. */
  update(unit: SharedUnit, before: string): void {
    const item = itemOf(this.doc, unit.id);
    const [stored] = item && !item.deleted ? item.content.getContent() : [];
    if (!(stored instanceof SharedMap)) return;
    if (unit.kind === 'end') stored.set('path', storedPath(unit));
    else {
      const values = this.formerValues.get(unit.origin) ?? new Set();
      this.formerValues.set(unit.origin, values.add(before));
      stored.set('markup', unit.value);
      for (const id of writeTasks(stored, before, unit.value)) this.addedTasks.add(id);
    }
  }

  erase(ids: readonly LetterId[]): void {
    const alive = [...this.placesOf(ids).values()].filter(({ isAlive }) => isAlive);
    this.splice(
      alive.map(({ index }) => index),
      [],
    );
  }

  /** The nearest unit that still stands before, or behind, a deleted one. */
  neighbourOf(id: LetterId, side: 'left' | 'right'): LetterId | undefined {
    let item = itemOf(this.doc, id)?.[side];
    while (item?.deleted) item = item[side];
    return item ? letterId(side === 'left' ? item.lastId : item.id) : undefined;
  }

  /** The last unit that stands in place of a deleted one, in the line of `known`, which was the last until now. */
  lastInPlaceOf(deleted: LetterId, known: LetterId): LetterId | undefined {
    const old = itemOf(this.doc, deleted);
    let last: Item | undefined;
    for (let item = itemOf(this.doc, known) ?? null; item && item !== old; item = item.right) {
      if (item.deleted) continue;
      if (isEnd(item)) break;
      last = item;
    }
    return last ? letterId(last.lastId) : this.neighbourOf(known, 'left');
  }
}

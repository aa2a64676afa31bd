import { ContentFormat, type ID, Item, iterateDeletedStructs, XmlElement, XmlText } from 'yjs';
import type { AttrSpec, KordoNodeSpec } from '../../../base/schema/specTypes';
import { isColumnMark } from '../../binding/columnHeads';
import {
  addedIn,
  type Counts,
  deletedIn,
  type Formats,
  idOf,
  isAlive,
  isGone,
  isLive,
  itemOf,
  itemsOf,
  type Letter,
  type LetterId,
  letterId,
  parentOf,
  restoredAs,
  type SharedType,
  sharedId,
  spansOne,
  stoodBefore,
  typeIn,
  writtenIn,
} from '../letters';
import type { Mover, Place } from '../Mover';
import { cellNameOf, follow, placeAmong, rehome } from '../rehome';
import type { Lock, Move } from '../spans';
import { ReturnedFormats } from './ReturnedFormats';
import { alignRows, bringCellsHome } from './returnedCells';
import { covers, type Knowledge, type Ranges, type Step } from './Step';

const lastValue = ({ content }: Item): unknown => content.getContent().at(-1);

/** One step of this user's history while it is undone or redone. What it had deleted stands again already. */
class TakeBack {
  private readonly doc;
  /** What this page had of everybody's changes when the step was made. */
  private readonly known: ReadonlyMap<number, number>;
  /** What the library has restored already, formats too, wasn't there until now. */
  private readonly stood: Counts;
  private readonly formats: ReturnedFormats;
  /** Letters that go. */
  private readonly doomed = new Set<LetterId>();
  /** Copies that the step made: they go only where their source has come back. */
  private readonly copies = new Set<LetterId>();
  /** Elements and texts that the step made, and its attributes and formats. */
  private readonly made = new Set<SharedType>();
  private readonly settings: [now: Item, made: Item][] = [];
  /** What the step made and others have written memos on. */
  private readonly kept = new Set<SharedType>();
  /** Lines that came back for letters which stand elsewhere by now. */
  private readonly needless = new Set<XmlElement>();
  private readonly homeless = new Set<LetterId>();
  /** Letters that the step took out of a line which others have made anew since; they stand where it put them. */
  private readonly displaced = new Map<LetterId, Formats>();
  private readonly movedOn = new Map<XmlElement, boolean>();
  /** Letters that stood nowhere until now. */
  private readonly returned = new Set<LetterId>();
  /** Letters that stood elsewhere until now. */
  private readonly movedBack = new Set<LetterId>();
  /** For a line that the step joined letters to: the lines in which its own letters stand now. */
  private readonly successors = new Map<XmlElement, Set<XmlElement | undefined>>();

  /** Lines in which the step locked a text that somebody has unlocked for good. */
  private readonly unlocked = new Set<XmlElement>();

  /** What holds letters that would have come back, each with one of those. */
  private readonly locks = new Map<Lock, LetterId>();

  /** Lines that stood for a missing cell, each with the change that may have made them. */
  private readonly strayed = new Map<XmlElement, Move>();

  constructor(
    private readonly mover: Mover,
    private readonly step: Step,
    private readonly knowledge: Knowledge,
  ) {
    this.doc = mover.transaction.doc;
    this.stood = stoodBefore(mover.transaction);
    this.known = step.meta.get('known');
    this.formats = new ReturnedFormats(mover, step);
  }

  run(): void {
    const { mover, step } = this;
    const { transaction, lines, ledger } = mover;
    ledger.columns.follow(transaction, lines);
    this.restoreAttributes();
    for (const item of this.itemsIn(step.insertions)) this.sortInserted(item);
    for (const item of this.itemsIn(step.deletions)) if (lines.isLetter(item)) this.sortDeleted(item);
    this.freeUnlocked();
    this.bringToLocks();
    const left = this.linesOf(this.doomed);
    mover.erase(this.doomed);
    this.bringBackDisplaced();
    for (const [line, move] of this.strayed) mover.prune(line, type => move.hasMade(type));

    const hasDied = deletedIn(transaction);
    mover.counts = item => isLive(item) || hasDied(item);
    // What others added to a line that the step made, or parted, goes back with the line's own text.
    for (const line of left) {
      const isMade = ({ id }: Letter) =>
        this.made.has(line) || this.made.has(itemOf(this.doc, id)!.parent as SharedType);
      const letters = lines.letters(line, mover.counts).filter(isMade);
      follow(
        mover,
        letters,
        () => true,
        () => true,
      );
      this.followRest(line);
    }
    mover.counts = () => true;
    for (const line of this.linesOf(this.homeless)) {
      // What the step put there is no landmark.
      const letters = lines.letters(line, mover.counts).filter(({ id }) => !covers(step.insertions, id));
      rehome(
        mover,
        line,
        letters,
        ({ id }) => this.homeless.has(id),
        id => ledger.whereIs(id),
        true,
      );
    }

    this.bringWordsHome();

    for (const [now, item] of this.settings)
      if (!this.made.has(now.parent as SharedType) && !this.kept.has(now.parent as SharedType)) {
        now.delete(transaction);
        this.restoreSetting(now, item);
      }
    bringCellsHome(mover, this.made);
    this.deleteEmptied();
    for (const [lock, letter] of this.locks) mover.bringLock(lock, letter, true);
    const isNew = addedIn(transaction);
    for (const line of this.needless) mover.prune(line, type => !!type?._item && isNew(type._item));
    alignRows(mover);
    mover.clearCode();
    // Formats were deleted behind the back of the library's shortcuts into their texts.
    for (const type of transaction.changed.keys()) type._searchMarker?.splice(0);
    this.followLocks();
    this.formats.comment(this.returned, this.movedBack, this.linesOf(this.returned), this.knowledge);
    this.formats.write();
    this.followNeighbours();
  }

  /**
   * The step had brought letters here, from another line or from this one, and they have gone back: what others have
   * written beside them since goes along.
   */
  private followRest(line: XmlElement): void {
    const { mover, doc, doomed, copies, known } = this;
    const { ledger, lines, transaction } = mover;
    if (this.made.has(line)) return;
    const isNew = addedIn(transaction);
    const isLater = (id: LetterId) => sharedId(id).clock >= (known.get(sharedId(id).client) ?? 0);
    const lineOf = (id: LetterId) => {
      const item = itemOf(doc, id);
      return item && lines.around(item);
    };
    const hasGone = (id: LetterId) => {
      const now = doomed.has(id) ? ledger.whereIs(id) : undefined;
      const home = now === undefined ? undefined : lineOf(now);
      return home !== undefined && isNew(home === line ? itemOf(doc, now!)! : home._item!);
    };
    const letters = lines.letters(line, mover.counts);
    const gone = letters.find(({ id }) => hasGone(id));
    if (!gone) return;
    const lineage = ledger.lineageOf(gone.id);
    const made = lineage.findIndex(id => covers(this.step.insertions, id));
    /** The joined line, whatever has been made of it since, and the one that the letters came from. */
    const [joined, old] = [lineage.slice(0, made + 1), lineage.slice(made + 1)].map(
      some => new Set(some.map(lineOf)),
    );
    for (const home of joined) old.delete(home);
    /** Written right behind such a letter, or before it at the start of the line. */
    const isBeside = (id: LetterId): boolean => {
      for (let item = itemOf(doc, id); item; ) {
        const { origin, rightOrigin } = item;
        const near = origin ?? rightOrigin;
        let other = near ? letterId(near) : undefined;
        let beside: Item | null | undefined = other === undefined ? undefined : itemOf(doc, other);
        while (beside && !lines.isLetter(beside)) {
          beside = origin ? beside.left : beside.right;
          other = beside ? letterId(origin ? beside.lastId : beside.id) : undefined;
        }
        if (!beside || other === undefined) return false;
        const now = restoredAs(this.doc, other);
        if (copies.has(now) || hasGone(now)) return true;
        if (!origin || !isLater(other)) return false;
        item = beside;
      }
      return false;
    };
    const goesAlong = (id: LetterId) => {
      if (!isAlive(doc, id) || isNew(itemOf(doc, id)!)) return false;
      const lineage = ledger.lineageOf(id);
      const first = lineage.findLast(member => joined.has(lineOf(member))) ?? lineage.at(-1)!;
      return isLater(first) && lineage.some(member => old.has(lineOf(member)) || isBeside(member));
    };
    follow(
      mover,
      letters.filter(({ id }) => hasGone(id) || goesAlong(id)),
      () => true,
      () => true,
    );
  }

  private bringBackDisplaced(): void {
    const { mover, step, displaced } = this;
    const whereIs = (id: LetterId) => mover.ledger.whereIs(id);
    mover.counts = () => true;
    for (const line of this.linesOf(new Set(displaced.keys()))) {
      const letters = mover.lines
        .letters(line, mover.counts)
        .filter(({ id }) => !covers(step.insertions, id));
      rehome(mover, line, letters, ({ id }) => displaced.has(id), whereIs);
    }
    for (const [id, formats] of displaced) this.formats.set(whereIs(id)!, formats);
  }

  /** Some of the line's text, which the step has left alone, stands elsewhere. */
  private hasMovedOn(item: Item): boolean {
    const { mover, step } = this;
    const line = mover.lines.around(item)!;
    let hasMoved = this.movedOn.get(line);
    if (hasMoved === undefined) {
      hasMoved = mover.lines
        .letters(line, () => true)
        .some(
          ({ id }) =>
            !covers(step.insertions, id) &&
            !covers(step.deletions, id) &&
            mover.ledger.whereIs(id) !== undefined,
        );
      this.movedOn.set(line, hasMoved);
    }
    return hasMoved;
  }

  /** Others may have parted or moved the text around what comes back: it goes where its neighbours went. */
  private followNeighbours(): void {
    const { mover, doc, returned, step, known } = this;
    const { ledger, lines } = mover;
    const restored = new Set([...returned, ...this.movedBack]);
    const isLater = (client: number, clock: number) => clock >= (known.get(client) ?? 0);
    /** Where a letter stands that stood here at the time of the step. */
    const whereIs = (id: LetterId) => {
      const { client, clock } = sharedId(id);
      // What the step itself put there is no landmark.
      if (isLater(client, clock) || covers(step.insertions, id)) return;
      if (isAlive(doc, id)) return id;
      const lock = ledger.lockOn(id);
      const spans = ledger.copiesOf(id).flatMap(({ span }) => (span.isReturn ? [] : span));
      const moves = [lock, ...spans].flatMap(span => span?.move ?? []);
      // This user's own later steps are undone by now.
      const isOthers = ({ client, isMending }: Move) => client !== doc.clientID || isMending;
      if (!moves.some(move => isOthers(move) && isLater(move.client, move.start))) return;
      return ledger.whereIs(id) ?? (lock && ledger.whereIs(lock.to));
    };
    const lineOf = (id: LetterId) => lines.around(itemOf(doc, id)!)!;
    const landmarkAt = ({ id }: Letter) => {
      const now = whereIs(id);
      return now === undefined || restored.has(now) ? undefined : { now, isHere: now === id };
    };
    const nearest = (letters: readonly Letter[], from: number, direction: 1 | -1, isHere = false) => {
      for (let i = from; i >= 0 && i < letters.length; i += direction) {
        const landmark = landmarkAt(letters[i]);
        if (landmark && (landmark.isHere || !isHere)) return landmark;
      }
    };
    for (const line of this.linesOf(restored)) {
      const all = lines.letters(line, () => true);
      const isBack = all.map(({ id, element }) => !element && restored.has(id) && isAlive(doc, id));
      for (let end = 0, start = isBack.indexOf(true); start >= 0; start = isBack.indexOf(true, end)) {
        // What came back in pieces belongs together.
        for (end = start; end < all.length && (isBack[end] || !landmarkAt(all[end])); ) end++;
        const [before, behind] = [nearest(all, start - 1, -1), nearest(all, end, 1)];
        const near = before ?? behind;
        if (!near || before?.isHere || behind?.isHere) continue;
        const home = lineOf(near.now);
        // Words that were dragged away don't take along what stood at their side.
        if (home === line) {
          const order = lines.letters(line, isLive).map(({ id }) => id);
          const row = [nearest(all, start - 1, -1, true), before, behind, nearest(all, end, 1, true)];
          const places = row.flatMap(letter => (letter ? order.indexOf(letter.now) : []));
          if (places.some((at, i) => at < 0 || at < places[i - 1])) continue;
        } else if (before && behind) {
          if (lineOf(behind.now) !== home) continue;
        } else if (!ledger.sourceOf(near.now)?.span.move.hasMade(home)) continue;
        const back = new Set(all.slice(start, end).flatMap(({ id }, i) => (isBack[start + i] ? id : [])));
        const run = lines.letters(line, isLive).filter(({ id }) => back.has(id));
        let place: Place = { id: near.now, side: near === before ? 'after' : 'before' };
        while (run.length) {
          const isReturn = returned.has(run[0].id);
          const next = run.findIndex(({ id }) => returned.has(id) !== isReturn);
          const part = run.splice(0, next < 0 ? run.length : next);
          mover.put(part, place, isReturn);
          place = { id: ledger.whereIs(part.at(-1)!.id)!, side: 'after' };
        }
      }
    }
  }

  private itemsIn(ranges: Ranges): Item[] {
    const items: Item[] = [];
    iterateDeletedStructs(this.mover.transaction, ranges, struct => {
      if (struct instanceof Item) items.push(struct);
    });
    return items;
  }

  private linesOf(ids: Set<LetterId>): Set<XmlElement> {
    const items = new Set([...ids].map(id => itemOf(this.doc, id)!));
    return new Set([...items].flatMap(item => this.mover.lines.around(item) ?? []));
  }

  /** What others have made of an element's attributes since it was deleted: the library brings back none of it. */
  private restoreAttributes(): void {
    const { ledger } = this.mover;
    for (const item of this.itemsIn(this.step.deletions)) {
      const gone = typeIn(item);
      if (!(gone instanceof XmlElement) || !isGone(gone)) continue;
      const back = itemOf(this.doc, restoredAs(this.doc, idOf(gone)));
      const element = back && isLive(back) ? typeIn(back) : undefined;
      if (!(element instanceof XmlElement)) continue;
      const own = ledger.deletersAround(gone).filter(({ client }) => client === this.doc.clientID);
      for (const [name, { id, content }] of gone._map) {
        const value = content.getContent().at(-1);
        const isNews = !own.some(move => move.hasSeen(letterId(id)));
        if (isNews && value !== undefined && !element.hasAttribute(name)) element.setAttribute(name, value);
      }
    }
  }

  /**
   * What others had typed in a line before they saw it deleted, or have brought back since, stands in a line of its own
   * until theirs comes back.
   */
  private bringWordsHome(): void {
    const { lines } = this.mover;
    for (const item of this.itemsIn(this.step.deletions)) {
      const gone = typeIn(item);
      if (!(gone instanceof XmlElement) || !isGone(gone) || !lines.holdsText(gone)) continue;
      const back = itemOf(this.doc, restoredAs(this.doc, idOf(gone)));
      const home = back && isLive(back) ? typeIn(back) : undefined;
      if (home instanceof XmlElement) this.bringWords(gone, home);
    }
  }

  private bringWords(gone: XmlElement, home: XmlElement): void {
    const { mover, doc, step } = this;
    const { ledger, lines } = mover;
    const lineOf = (id: LetterId) => lines.around(itemOf(doc, id)!);
    const letters = lines.letters(gone, () => true);
    const shelters = new Map<XmlElement, Move>();
    const places = new Map<LetterId, number>();
    for (const [index, { id }] of letters.entries()) {
      const now = covers(step.deletions, id) ? undefined : ledger.whereIs(id);
      const lineage = now === undefined ? [] : ledger.lineageOf(now);
      const spans = lineage.slice(0, lineage.indexOf(id)).map(copy => ledger.sourceOf(copy)!.span);
      const isWaiting = spans.length > 0 && spans.every(({ move, isReturn }) => move.isMending || isReturn);
      const shelter = isWaiting ? lineOf(now!) : undefined;
      if (!shelter || shelter === home || !spans[0].move.hasMade(shelter)) continue;
      shelters.set(shelter, spans[0].move);
      places.set(now!, index);
    }
    const isHome = (id: LetterId) => {
      const now = ledger.whereIs(id);
      return now !== undefined && lineOf(now) === home ? now : undefined;
    };
    for (const [shelter, move] of shelters) {
      // What was typed on beside a word goes with it.
      const runs: Letter[][] = [];
      let last: number | undefined;
      for (const letter of lines.letters(shelter, isLive)) {
        const at = places.get(letter.id);
        const isApart = at !== undefined && last !== undefined && at !== last + 1;
        if (!runs.length || isApart) runs.push([]);
        runs.at(-1)!.push(letter);
        last = at ?? last;
      }
      for (const run of runs) {
        const at = run.map(({ id }) => places.get(id)).find(place => place !== undefined)!;
        mover.put(run, placeAmong(letters, at, isHome) ?? { id: idOf(home), side: 'after' });
      }
      mover.prune(shelter, type => move.hasMade(type));
    }
  }

  /** Where another has set an attribute at the same time, the library brings back no value at all. */
  private restoreSetting(now: Item, item: Item): void {
    const { parentSub: name, parent } = now;
    if (name === null || !(parent instanceof XmlElement)) return;
    let first = item;
    while (first.left && covers(this.step.insertions, letterId(first.left.id))) first = first.left;
    const { left, origin } = first;
    const latest = parent._map.get(name);
    if (latest !== now) {
      const isLast = !item.right || !covers(this.step.insertions, letterId(item.right.id));
      const join = isLast && latest && isLive(latest) && this.stood(latest) && this.joinOf(parent, name);
      // Others have gone on from this value: only what the step has put into it goes.
      if (join)
        parent.setAttribute(name, join(lastValue(item), this.valueAt(origin), lastValue(latest)) as never);
      return;
    }
    if (!left) return;
    const isCrossed = !origin || letterId(origin) !== letterId(left.lastId);
    if (isCrossed || covers(this.step.deletions, letterId(left.lastId)))
      parent.setAttribute(name, left.content.getContent().at(-1));
  }

  private joinOf(element: SharedType, name: string): AttrSpec['join'] {
    const { attrs } = (this.mover.lines.nodeTypeOf(element)?.spec ?? {}) as KordoNodeSpec;
    return attrs?.[name]?.join;
  }

  private valueAt(id: ID | null): unknown {
    const item = id && itemOf(this.doc, letterId(id));
    return item ? item.content.getContent()[id.clock - item.id.clock] : undefined;
  }

  /** Somebody else has written memos on the recording that the step has put there. */
  private hasOthersTexts(made: SharedType, now: SharedType): boolean {
    return [...now._map].some(([name, latest]) => {
      const join = isLive(latest) && this.joinOf(now, name);
      if (!join) return false;
      let own = made._map.get(name);
      while (own && !covers(this.step.insertions, letterId(own.lastId))) own = own.left ?? undefined;
      const value = lastValue(latest);
      return join(own && lastValue(own), undefined, value) !== join(value, undefined, value);
    });
  }

  private sortInserted(item: Item): void {
    const { lines, ledger } = this.mover;
    const first = letterId(item.id);
    if (!lines.isLetter(item)) {
      const now = itemOf(this.doc, restoredAs(this.doc, first));
      const type = now && typeIn(now);
      if (type) this.made.add(type);
      else if (now && (now.parentSub !== null || now.content instanceof ContentFormat)) {
        if (!isColumnMark(now.parentSub ?? '')) this.settings.push([now, item]);
      }
      return;
    }
    const line = lines.around(item);
    if (line && ledger.locksIn(first).length && ledger.unlockedFrom(first).length) this.unlocked.add(line);
    const element = typeIn(item);
    for (let id = first; id < first + item.length; id++) {
      const source = ledger.sourceOf(id);
      if (source && !source.span.isReturn) this.copies.add(restoredAs(this.doc, id));
      // What this user wrote goes, wherever others have moved it since.
      else {
        for (const member of ledger.descendantsOf(id).filter(member => isAlive(this.doc, member))) {
          const now = element && typeIn(itemOf(this.doc, member)!);
          if (now && this.hasOthersTexts(element, now)) {
            this.kept.add(now);
            continue;
          }
          this.doomed.add(member);
          ledger.markErased(member);
        }
      }
    }
  }

  private sortDeleted(item: Item): void {
    const { mover, step } = this;
    const { ledger, transaction } = mover;
    const first = letterId(item.id);
    if (covers(step.insertions, first)) return;
    const { redone } = item;
    const isBack = redone && redone.clock >= (transaction.beforeState.get(redone.client) ?? 0);
    if (redone && !isBack) return;
    for (let id = first; id < first + item.length; id++) {
      const restored = redone ? letterId(redone) + id - first : undefined;
      // What surrounded it may have come back and gone again.
      const back = restored !== undefined && isAlive(this.doc, restored) ? restored : undefined;
      // The step had written it, and others moved it before the step took it out again.
      if (covers(step.insertions, ledger.originalOf(id))) {
        if (back !== undefined) this.withdraw(back);
        continue;
      }
      const standing = ledger.familyOf(id).find(member => isAlive(this.doc, member));
      const wasMoved = ledger
        .copiesOf(id)
        .some(copy => covers(step.insertions, copy.id) && !covers(step.deletions, copy.id));
      // Others have moved it on, or deleted it, since the step.
      const isOthers =
        standing === undefined
          ? wasMoved
          : // The block had parted the line's text.
            this.unlocked.has(mover.lines.around(item)!) ||
            (!this.copies.has(standing) &&
              !this.hasGoneAlong(standing) &&
              !(back !== undefined && (this.isInMovedRow(standing, back) || this.isStray(standing, back))));
      const locks = ledger.locksOn(id);
      const others = locks.find(({ to }) => !covers(step.insertions, to) || ledger.unlockedFrom(to).length);
      const isLocked = others !== undefined || this.isUnlockedByOthers(id);
      if (others && back !== undefined) this.locks.set(others, back);
      if (back === undefined) {
        if (standing === undefined) {
          if (!wasMoved && !isLocked && !this.isPasted(id)) this.homeless.add(id);
        } else if (!isOthers && !isLocked && this.hasMovedOn(item)) {
          this.displaced.set(id, this.formats.ofMoved(id, standing));
          this.doomed.add(standing);
        }
      } else if (isOthers || isLocked || (standing === undefined && this.isPasted(id))) {
        this.withdraw(back);
      } else if (standing === undefined) {
        mover.copied(id, back, true);
        this.returned.add(back);
        const formats = this.formats.ofReturned(id);
        if (formats) this.formats.set(back, formats);
      } else {
        mover.copied(standing, back);
        this.movedBack.add(back);
        this.doomed.add(standing);
        this.formats.set(back, this.formats.ofMoved(id, standing));
      }
    }
  }

  /** The library has brought back a letter that is to stay away. */
  private withdraw(back: LetterId): void {
    this.doomed.add(back);
    const line = this.mover.lines.around(itemOf(this.doc, back)!);
    if (line) this.needless.add(line);
  }

  /** Others have kept what this user had pasted, so that the paste could not be taken back. */
  private isPasted(id: LetterId): boolean {
    const pasted = this.knowledge.pastedAs(id);
    return pasted !== undefined && !this.doomed.has(pasted);
  }

  /** It is a locked block, and what it held stands in its place. */
  private isUnlockedByOthers(id: LetterId): boolean {
    const { ledger, lines } = this.mover;
    if (!lines.isLeaf(typeIn(itemOf(this.doc, id)!))) return false;
    return [...ledger.unlockedFrom(id), ...ledger.takenBackFrom(id)].some(letter => !this.doomed.has(letter));
  }

  /** What another had unlocked for good, while this user locked it, went into that lock, and comes out again. */
  private freeUnlocked(): void {
    const { step } = this;
    const { ledger } = this.mover;
    const isFree = (id: LetterId) =>
      ledger.isUnlocked(id) &&
      !covers(step.deletions, id) &&
      ledger.whereIs(id) === undefined &&
      ledger.locksOn(id).every(({ to }) => covers(step.insertions, to));
    for (const item of ledger.hasLocks ? this.itemsIn(step.insertions) : []) {
      const letters = ledger.lockedIn(letterId(item.id)).filter(isFree);
      for (const id of new Map(letters.map(id => [ledger.originalOf(id), id])).values())
        this.homeless.add(id);
    }
  }

  /** Where another has cut a line and pasted it, the lock alone tells where its text belongs. */
  private bringToLocks(): void {
    const { mover, step, homeless } = this;
    const { ledger, lines } = mover;
    if (!ledger.hasLocks || !homeless.size) return;
    for (const item of this.itemsIn(step.insertions)) {
      const block = letterId(item.id);
      const place = ledger.locksIn(block).length ? ledger.whereIs(block) : undefined;
      if (place === undefined) continue;
      const inside = new Set(ledger.lockedIn(block).filter(id => homeless.has(id)));
      const [line, ...others] = this.linesOf(inside);
      const letters = line && !others.length ? lines.letters(line, () => true) : [];
      const isLandmark = ({ id }: Letter) => !covers(step.insertions, id) && ledger.whereIs(id) !== undefined;
      const back = letters.some(isLandmark) ? [] : letters.filter(({ id }) => inside.has(id));
      if (back.length) mover.put(back, { id: place, side: 'before' }, true);
      for (const { id } of back) homeless.delete(id);
    }
  }

  /** This user takes back that they locked a text, or does it again. */
  private followLocks(): void {
    const { mover, step } = this;
    const { ledger } = mover;
    const idsIn = (ranges: Ranges) => this.itemsIn(ranges).map(({ id }) => letterId(id));
    for (const block of idsIn(step.insertions)) if (ledger.locksIn(block).length) mover.release(block);
    for (const block of idsIn(step.deletions).filter(id => ledger.isReleased(id))) {
      const back = restoredAs(this.doc, block);
      if (back === block || !isAlive(this.doc, back)) continue;
      for (const { from, length } of [...ledger.locksIn(block)])
        for (let id = from; id < from + length; id++) mover.lock(id, back);
    }
  }

  /** It stands in its own cell, in a row that this step has moved and that moves back now. */
  private isInMovedRow(letter: LetterId, back: LetterId): boolean {
    const { lines } = this.mover;
    const [line, own] = [letter, back].map(id => lines.around(itemOf(this.doc, id)!));
    const name = cellNameOf(this.mover, own);
    if (!name || cellNameOf(this.mover, line) !== name) return false;
    let row: SharedType | undefined = line;
    while (row && lines.nodeTypeOf(row)?.spec.tableRole !== 'row') row = parentOf(row);
    return !!row && this.made.has(row);
  }

  /** Another page has taken back its own deletion of a letter while the cell was missing that it belongs to. */
  private isStray(letter: LetterId, back: LetterId): boolean {
    const { ledger, lines } = this.mover;
    const span = ledger.sourceOf(letter)?.span;
    if (!span?.isReturn && !span?.move.isMending) return false;
    const line = lines.around(itemOf(this.doc, letter)!);
    const name = cellNameOf(this.mover, lines.around(itemOf(this.doc, back)!));
    if (!line || !name || cellNameOf(this.mover, line) === name) return false;
    this.strayed.set(line, span.move);
    return true;
  }

  /** The line that the step joined a letter to was reshaped or dragged since, with all that stood in it. */
  private hasGoneAlong(letter: LetterId): boolean {
    const { doc, step, successors } = this;
    const { ledger, lines } = this.mover;
    const lineOf = (id: LetterId) => lines.around(itemOf(doc, id)!);
    const lineage = ledger.lineageOf(letter);
    const copy = lineage.find(id => covers(step.insertions, id));
    const since = copy === undefined ? [] : lineage.slice(0, lineage.indexOf(copy));
    // Its row has only followed the columns of others.
    if (since.length && since.every(id => ledger.sourceOf(id)!.span.move.isAnswer)) return true;
    const line = copy === undefined ? undefined : lineOf(copy);
    if (!line || covers(step.insertions, idOf(line))) return false;
    let found = successors.get(line);
    if (!found) {
      const own = lines.letters(line, () => true).filter(({ id }) => !covers(step.insertions, id));
      const standing = own.flatMap(({ id }) => ledger.whereIs(id) ?? []);
      found = new Set(standing.map(lineOf));
      successors.set(line, found);
    }
    return found.has(lineOf(letter));
  }

  /** An element that holds what others wrote stays, with its attributes; so do the rows and cells beside it. */
  private deleteEmptied(): void {
    const { lines, transaction, ledger } = this.mover;
    const roleOf = (type: SharedType) => lines.nodeTypeOf(type)?.spec.tableRole;
    const heldColumns = new Map<SharedType | undefined, Set<number | undefined>>();
    const isNew = addedIn(transaction);
    const isMergedNow = (cell: Item) => {
      const spans = ['colspan', 'rowspan'].map(name => typeIn(cell)!._map.get(name));
      return !spansOne(cell) && spans.some(span => span && isNew(span));
    };
    /** Others have written in the column that this step added. */
    const isHeld = (cell: SharedType) => {
      const row = parentOf(cell)!;
      const table = parentOf(row)!;
      if (this.made.has(table) || this.made.has(row)) return false;
      const column = ledger.columns.columnOf(cell._item!);
      // The column has been moved back. The cells of a head have no names: those that come back are known no more.
      const isBack = (item: Item) => {
        const other = ledger.columns.columnOf(item);
        return isLive(item) && (other === column || (other === undefined && isNew(item)));
      };
      if ([...itemsOf(row)].some(item => item !== cell._item && isBack(item))) return false;
      let held = heldColumns.get(table);
      if (!held) {
        const cells = [...itemsOf(table)].filter(isLive).flatMap(row => [...itemsOf(typeIn(row)!)]);
        const live = cells.filter(isLive);
        // A merged cell takes the place of others, and of no column.
        const full = live.some(isMergedNow) ? [] : live.filter(item => !lines.isBlank(typeIn(item)!));
        held = new Set(full.map(item => ledger.columns.columnOf(item)));
        held.delete(undefined);
        heldColumns.set(table, held);
      }
      return held.has(column);
    };
    const stays = (type: SharedType): boolean => {
      if (type instanceof XmlText) return type.length > 0;
      const isCell = roleOf(type) === 'cell';
      // Others may have put a cell into a row of this step that they moved.
      if (!this.made.has(type)) return !isCell || !lines.isBlank(type);
      return (isCell && isHeld(type)) || childrenOf(type).some(child => !child || stays(child));
    };
    const childrenOf = (type: SharedType) => [...itemsOf(type)].filter(isLive).map(typeIn);
    const tableOf = (part: SharedType) => {
      let table: SharedType | undefined;
      for (let type: SharedType | undefined = part; type && this.made.has(type); type = parentOf(type)) {
        const role = roleOf(type);
        if (role && role !== 'table') table = parentOf(role === 'row' ? type : parentOf(type)!);
      }
      return table;
    };
    const standing = [...this.made].filter(type => !isGone(type));
    const staying = new Set(standing.filter(stays));
    const grids = new Set([...staying].map(tableOf));
    grids.delete(undefined);
    for (const type of standing)
      if (!staying.has(type) && !grids.has(tableOf(type))) type._item!.delete(transaction);
  }
}

/**
 * Finishes the undo or redo of a step whose deletions have been restored: takes out what it added, and
 * nothing that others wrote. Answers whether the note has changed.
 */
export function takeBack(mover: Mover, step: Step, knowledge: Knowledge): boolean {
  new TakeBack(mover, step, knowledge).run();
  const { transaction } = mover;
  const isNew = addedIn(transaction);
  const isLasting: Counts = item => item.deleted !== isNew(item);
  let hasChanged = false;
  iterateDeletedStructs(transaction, transaction.deleteSet, struct => {
    hasChanged ||= struct instanceof Item && isLasting(struct);
  });
  hasChanged ||= writtenIn(transaction).some(isLasting);
  mover.finish();
  return hasChanged;
}

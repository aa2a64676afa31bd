import { createID, type Doc, getState, type Item, type Transaction } from 'yjs';
import { ColumnBook } from './ColumnBook';
import type { KeptState } from './KeptState';
import {
  idOf,
  isAlive,
  isGone,
  itemOf,
  type LetterId,
  letterId,
  parentOf,
  type SharedType,
  sharedId,
  typeIn,
} from './letters';
import { Records, rowsIn } from './Records';
import { byRank, type Lock, Move, type Relative, type Span, SpanIndex } from './spans';

/**
 * The shared document can't move anything: a line that becomes a heading, is split or is dragged is deleted,
 * and written again. So that the copy can be told from new text, the page that does it leaves a record.
 */
const recordsName = 'moves';

/** Lists of whole numbers; a span is the source's client and clock, the copy's clock, and the length. */
interface StoredMove {
  start: number;
  copies: number[][];
  returns: number[][];
  /** The same with the block that holds them, its client first. */
  locks?: number[][];
  /** Such blocks, where a lock was taken back. */
  released?: number[][];
  gone: number[][];
  seen: number[][];
  mending?: true;
  answer?: true;
  heading?: true;
}

/** Records are outside input. */
const mostLocked = 1_000_000;

/** What a locked block holds has letters of its own, by a client that nobody is. */
function letterIn(block: LetterId, index: number): LetterId | undefined {
  const { client, clock } = sharedId(block);
  const inside = (clock + 1) * 2 ** 32 + client;
  return Number.isSafeInteger(inside) ? letterId(createID(inside, index)) : undefined;
}

function blockWith(letter: LetterId): LetterId | undefined {
  const { client } = sharedId(letter);
  return client < 2 ** 32
    ? undefined
    : letterId(createID(client % 2 ** 32, Math.floor(client / 2 ** 32) - 1));
}

/** Knows which letters of a shared document are copies of which. */
export class MoveLedger {
  readonly columns = new ColumnBook();
  private readonly bySource = new SpanIndex('from');
  private readonly byCopy = new SpanIndex('to');
  private readonly locked = new SpanIndex('from');
  private readonly byBlock = new Map<LetterId, Lock[]>();
  /** Blocks whose locker has taken that back. */
  private readonly released = new Set<LetterId>();
  /** Blocks that somebody has unlocked for good. */
  private readonly opened = new Set<LetterId>();
  /** Until something else is moved or locked. */
  private readonly orders = new Map<LetterId, ReadonlyMap<LetterId, number>>();
  private readonly deleters = new Map<LetterId, Move[]>();
  private readonly answers: Move[] = [];
  /** In the order in which they were made. */
  private readonly byClient = new Map<number, Move[]>();
  private readonly records: Records<StoredMove>;
  /** The originals of letters that this user has deleted: a copy that comes late doesn't bring them back. */
  private readonly erased = new Set<LetterId>();
  private readonly kept: KeptState[] = [];

  constructor(readonly doc: Doc) {
    this.records = new Records(doc, recordsName);
    this.readRecords();
  }

  /** Takes in the records that have come since the last call; answers what they have moved, deleted, locked and released. */
  readRecords(): { spans: Span[]; gone: LetterId[]; locks: Lock[]; released: Lock[] } {
    const spans: Span[] = [];
    const locks: Lock[] = [];
    const gone: LetterId[] = [];
    const released: Lock[] = [];
    for (const [{ client, clock }, stored] of this.records.unread()) {
      if (typeof stored.start !== 'number') continue;
      const move = new Move(client, stored.start, clock);
      const moves = this.byClient.get(client);
      if (moves) moves.push(move);
      else this.byClient.set(client, [move]);
      for (const span of this.read(move, stored)) spans.push(span);
      for (const [client, source, locker, block, length] of rowsIn(stored.locks, 5)) {
        if (length > mostLocked) continue;
        const [from, to] = [letterId(createID(client, source)), letterId(createID(locker, block))];
        locks.push({ from, to, length, move, isReturn: false });
        this.addLock(locks.at(-1)!);
      }
      for (const [client, clock] of rowsIn(stored.released, 2)) {
        const block = letterId(createID(client, clock));
        this.release(block);
        for (const lock of this.locksIn(block)) released.push({ ...lock, move });
      }
      for (const [client, clock] of rowsIn(stored.gone, 2)) {
        gone.push(letterId(createID(client, clock)));
        this.addGone(gone.at(-1)!, move);
      }
    }
    return { spans, gone, locks, released };
  }

  private read(move: Move, stored: Partial<StoredMove>): Span[] {
    for (const [client, clock] of rowsIn(stored.seen, 2)) move.seen.set(client, clock);
    move.isMending = stored.mending === true;
    move.isAnswer = stored.answer === true;
    move.isHeading = stored.heading === true;
    if (move.isAnswer) this.answers.push(move);
    let room = move.end - Math.max(move.start, 0);
    return [stored.copies, stored.returns].flatMap((rows, kind) =>
      rowsIn(rows, 4).flatMap(([client, source, copy, length]) => {
        room -= length;
        if (room < 0 || copy < move.start || copy + length > move.end) return [];
        const [from, to] = [letterId(createID(client, source)), letterId(createID(move.client, copy))];
        const span = { from, to, length, move, isReturn: kind === 1 };
        this.add(span);
        return [span];
      }),
    );
  }

  /** Whether somebody else is sure to have known one item when they wrote the other. */
  hadSeen(written: Item, { id }: Item): boolean {
    const { client, clock } = written.id;
    if (client === id.client) return true;
    const move = this.byClient.get(client)?.findLast(({ start }) => start <= clock);
    return !!move?.hasWritten(written) && move.hasSeen(letterId(id));
  }

  /** Writes down the move that this page is making. */
  writeRecord(
    transaction: Transaction,
    move: Move,
    spans: readonly Span[],
    gone: readonly LetterId[],
    locks: readonly Lock[],
    released: readonly LetterId[],
  ): void {
    const { clientID, store } = transaction.doc;
    const pair = (id: LetterId) => [sharedId(id).client, sharedId(id).clock];
    const row = ({ from, to, length }: Span) => [...pair(from), sharedId(to).clock, length];
    const rows = (isReturn: boolean) => spans.filter(span => span.isReturn === isReturn).map(row);
    const stored: StoredMove = {
      start: move.start,
      copies: rows(false),
      returns: rows(true),
      ...(locks.length && {
        locks: locks.map(({ from, to, length }) => [...pair(from), ...pair(to), length]),
      }),
      ...(released.length && { released: released.map(pair) }),
      gone: gone.map(pair),
      seen: [...move.seen],
      ...(move.isMending && { mending: true }),
      ...(move.isAnswer && { answer: true }),
      ...(move.isHeading && { heading: true }),
    };
    for (const id of gone) this.addGone(id, move);
    move.end = getState(store, clientID);
    if (move.isAnswer) this.answers.push(move);
    this.records.write(stored);
  }

  /** Takes in a span, or what it has grown by from an offset on. */
  add(span: Span, offset = 0): void {
    const block = offset ? undefined : blockWith(span.from);
    if (block !== undefined) this.opened.add(block);
    this.orders.clear();
    this.bySource.add(span, offset);
    this.byCopy.add(span, offset);
    if (!span.isReturn) span.move.weight += span.length - offset;
    else if (this.erased.size)
      for (let i = offset; i < span.length; i++) this.erased.delete(this.originalOf(span.from + i));
  }

  /** Takes in locked letters, or by how many they have grown. */
  addLock(lock: Lock, offset = 0): void {
    this.locked.add(lock, offset);
    this.orders.clear();
    if (!offset) this.byBlock.set(lock.to, [...(this.byBlock.get(lock.to) ?? []), lock]);
  }

  /** The blocks in which a letter was locked, wherever it stood then. */
  locksOf(id: LetterId): Lock[] {
    return this.locked.isEmpty ? [] : this.familyOf(id).flatMap(member => this.locked.covering(member));
  }

  /** The blocks that hold a letter: two may have locked it at once. Only who locked it can take that back. */
  locksOn(id: LetterId): Lock[] {
    return this.locksOf(id).filter(({ to }) => !this.released.has(to));
  }

  release(block: LetterId): void {
    this.released.add(block);
  }

  isReleased(block: LetterId): boolean {
    return this.released.has(block);
  }

  /** What went into a block where it stands, and not where it has been moved from. */
  locksIn(block: LetterId): readonly Lock[] {
    return this.byBlock.get(block) ?? [];
  }

  lockOn(id: LetterId): Lock | undefined {
    return this.locksOn(id)[0];
  }

  /** Two who unlock a text for good have written the same letters. */
  letterIn(block: LetterId, index: number): LetterId | undefined {
    return letterIn(this.originalOf(block), index);
  }

  /** What stands in the place of a block, since somebody has unlocked it for good. */
  unlockedFrom(block: LetterId): LetterId[] {
    return [...this.unlockedLetters(block)];
  }

  private *unlockedLetters(block: LetterId): Generator<LetterId> {
    if (!this.opened.has(this.originalOf(block))) return;
    for (let i = 0; ; i++) {
      const letter = this.letterIn(block, i);
      if (letter === undefined || !this.copiesOf(letter).length) return;
      yield* this.standing(letter);
    }
  }

  get hasLocks(): boolean {
    return this.byBlock.size > 0 || this.opened.size > 0;
  }

  /** The letters that went into a block, where they stood then. */
  lockedIn(block: LetterId): LetterId[] {
    const locks = this.byBlock.size ? this.familyOf(block).flatMap(id => this.byBlock.get(id) ?? []) : [];
    return locks.flatMap(({ from, length }) => Array.from({ length }, (_, i) => from + i));
  }

  /** What stands in the place of a block, since whoever locked it has taken that back. */
  takenBackFrom(block: LetterId): LetterId[] {
    // It may hold a whole page, and is asked about for each letter.
    if (!this.familyOf(block).some(id => this.released.has(id))) return [];
    const letters = this.lockedIn(block).flatMap(id => this.standing(id));
    return letters.filter(id => !this.lockOn(id));
  }

  /** The blocks that a letter is, was locked in, or came from, as far as there are any. */
  blocksAbout(id: LetterId): LetterId[] {
    if (!this.byBlock.size && !this.opened.size) return [];
    const original = this.originalOf(id);
    const own =
      blockWith(original) ?? (this.opened.has(original) || this.byBlock.has(original) ? original : []);
    return [own, this.locksOf(id).map(({ to }) => this.originalOf(to))].flat();
  }

  /** The block that still keeps a letter which stands nowhere. */
  lockKeeping(id: LetterId): Lock | undefined {
    const lock = this.lockOn(id);
    const isOpen =
      lock && (!this.unlockedLetters(lock.to).next().done || this.takenBackFrom(lock.to).length > 0);
    return isOpen ? undefined : lock;
  }

  isUnlocked(id: LetterId): boolean {
    return blockWith(this.originalOf(id)) !== undefined;
  }

  /** The letters that went into a block, each with its place among them. */
  private orderIn(block: LetterId): ReadonlyMap<LetterId, number> {
    let order = this.orders.get(block);
    if (!order) {
      const inside = new Set(this.lockedIn(block).map(id => this.originalOf(id)));
      order = new Map([...inside].map((id, index) => [id, index]));
      this.orders.set(block, order);
    }
    return order;
  }

  /** The letters that were written for a locked one when somebody unlocked that for good. */
  unlockedFor(id: LetterId): LetterId[] {
    const original = this.originalOf(id);
    return this.locksOf(id).flatMap(({ to }) => {
      if (!this.opened.has(this.originalOf(to))) return [];
      const letter = this.letterIn(to, this.orderIn(to).get(original)!);
      return letter === undefined ? [] : this.familyOf(letter);
    });
  }

  /** The one of these that stands. */
  unlockedAs(id: LetterId): LetterId | undefined {
    return this.unlockedFor(id).find(letter => isAlive(this.doc, letter));
  }

  /** What somebody has unlocked for good, each letter with the lock that another, not knowing of that, has put on it. */
  lockedAnew(block: LetterId): [unlocked: LetterId, lock: Lock][] {
    if (!this.opened.has(block)) return [];
    return [...this.orderIn(block)].flatMap(([id, index]) => {
      const letter = this.letterIn(block, index);
      const unlocked = letter === undefined ? [] : this.copiesOf(letter);
      const lock = this.locksOn(id).find(
        ({ to }) =>
          this.originalOf(to) !== block &&
          (this.whereIs(to) !== undefined || this.isBuried(to)) &&
          !unlocked.some(({ span }) => span.move.hasSeen(to)),
      );
      return lock && unlocked.length
        ? this.standing(letter!).map(now => [now, lock] as [LetterId, Lock])
        : [];
    });
  }

  /** Locked blocks that were deleted, or cut. */
  deletedBlocks(): LetterId[] {
    return [...this.byBlock.keys()].filter(
      id => this.whereIs(id) === undefined && !this.released.has(id) && !this.opened.has(this.originalOf(id)),
    );
  }

  /** A locked block went down with its line, whose deleter didn't know of it. */
  isBuried(block: LetterId): boolean {
    const family = this.familyOf(block);
    if (family.some(id => isAlive(this.doc, id))) return false;
    const ends = family.filter(id => !this.copiesOf(id).length);
    return !ends.some(id => {
      const item = itemOf(this.doc, id);
      const deleters = this.deletersAround(item && typeIn(item));
      return deleters.some(move => !move.isMending && move.hasSeen(id));
    });
  }

  private addGone(id: LetterId, move: Move): void {
    this.deleters.set(id, [...this.deletersOf(id), move]);
  }

  /** The changes that deleted an element with all that it held. */
  deletersOf(id: LetterId): readonly Move[] {
    return this.deleters.get(id) ?? [];
  }

  /** The same for an element and all those around it that are gone. */
  deletersAround(element: SharedType | undefined): Move[] {
    const found: Move[] = [];
    for (let type = element; type && isGone(type); type = parentOf(type))
      found.push(...this.deletersOf(idOf(type)));
    return found;
  }

  /** Whether an element was made, or deleted, so that its row follows the columns of others. */
  readonly isAnswer = ({ id, deleted }: Item): boolean =>
    (deleted && this.deletersOf(letterId(id)).some(({ isAnswer }) => isAnswer)) ||
    this.answers.some(
      ({ client, start, end }) => id.client === client && id.clock >= start && id.clock < end,
    );

  markErased(id: LetterId): void {
    this.erased.add(this.originalOf(id));
  }

  isErased(id: LetterId): boolean {
    if (this.erased.size > 0 && this.erased.has(this.originalOf(id))) return true;
    return this.kept.some(state => this.wasErased(id, state));
  }

  /** What had been deleted when this device closed the note stays so. Answers what others have moved since. */
  addKept(state: KeptState): Span[] {
    this.kept.push(state);
    return [...this.byCopy.all].filter(({ to }) => !state.knows(to));
  }

  private wasErased(id: LetterId, state: KeptState): boolean {
    const { knows, lacks } = state;
    const family = this.familyOf(id);
    const known = family.filter(knows);
    if (!known.length || !known.every(lacks) || this.locksOf(id).length) return false;
    const isBack = family.some(member => !knows(member) && this.sourceOf(member)?.span.isReturn);
    // What went down with a line whose deleter didn't know of it may be brought back yet.
    return (
      !isBack &&
      known.every(member => this.copiesOf(member).some(copy => knows(copy.id)) || this.isMeant(member, state))
    );
  }

  /** A deleted letter didn't just go down with its line, which others may have moved since. */
  private isMeant(id: LetterId, { knows, stood }: KeptState): boolean {
    const item = itemOf(this.doc, id);
    const around = item && (typeIn(item) ?? (item.parent as SharedType));
    if (!around) return false;
    const isKnown = ({ client, start }: Move) => knows(letterId(createID(client, start)));
    return (
      !isGone(around) ||
      stood(idOf(around)) ||
      this.deletersAround(around).some(move => isKnown(move) && move.hasSeen(id))
    );
  }

  sourceOf(id: LetterId): Relative | undefined {
    const [span] = this.byCopy.covering(id);
    return span && { id: span.from + id - span.to, span };
  }

  /** The copies that were made of a letter, the one that wins first. */
  copiesOf(id: LetterId): Relative[] {
    return this.bySource
      .covering(id)
      .map(span => ({ id: span.to + id - span.from, span }))
      .sort(byRank);
  }

  /** A letter, its source, and so on back to the one that was typed. */
  lineageOf(id: LetterId): LetterId[] {
    const lineage = [id];
    // Records are outside input, and may lead in a circle.
    for (
      let source = this.sourceOf(id);
      source && !lineage.includes(source.id);
      source = this.sourceOf(source.id)
    )
      lineage.push(source.id);
    return lineage;
  }

  originalOf(id: LetterId): LetterId {
    return this.lineageOf(id).at(-1)!;
  }

  /** A letter and all that came of it, by rank. A copy keeps the rank of its source, wherever it goes. */
  descendantsOf(id: LetterId): LetterId[] {
    const found = new Set<LetterId>();
    const waiting = [id];
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
      if (found.has(next)) continue;
      found.add(next);
      for (const copy of this.copiesOf(next)) waiting.push(copy.id);
    }
    return [...found].reverse();
  }

  /** All that are the same letter as this one, by rank. */
  familyOf(id: LetterId): LetterId[] {
    return this.descendantsOf(this.originalOf(id));
  }

  /** All places where a letter stands; by rights one at most. */
  standing(id: LetterId): LetterId[] {
    return this.familyOf(id).filter(member => isAlive(this.doc, member));
  }

  /** Where a letter stands now, if anywhere. */
  whereIs(id: LetterId): LetterId | undefined {
    return this.familyOf(id).find(member => isAlive(this.doc, member));
  }
}

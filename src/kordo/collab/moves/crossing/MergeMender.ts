import { ContentFormat, Item, iterateDeletedStructs, type Transaction, type XmlElement, XmlText } from 'yjs';
import type { CutWords } from '../CutWords';
import { changeFormats, formatChangesIn, meantChanges } from '../formatChanges';
import { type IsPresent, incoming, mendingOrigin } from '../incoming';
import {
  addedIn,
  type Counts,
  deletedIn,
  isAlive,
  isGone,
  isLive,
  itemOf,
  itemsOf,
  type Letter,
  type LetterId,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  sharedId,
  typeIn,
} from '../letters';
import type { MoveLedger } from '../MoveLedger';
import { Mover } from '../Mover';
import { follow, rehome } from '../rehome';
import type { Move, Span } from '../spans';
import type { TypedWords } from '../TypedWords';
import { attributesLeftBehind } from './attributeChanges';
import { CrossedLocks } from './CrossedLocks';
import { crossedBoxes } from './crossedBoxes';
import { crossedFields } from './crossedFields';
import { hasOldHeads, renewHeadList, tablesToFollow } from './crossedHeads';
import { awaitedCells, crossedRows } from './crossedRows';
import { formatsLeftBehind } from './formatsLeftBehind';
import { Losses } from './Losses';
import { RowMender } from './RowMender';

/** In one line after one change. Records are outside input, and might never let a word rest. */
const mostJoins = 20;

/**
 * Puts right what the shared document makes of changes that crossed. A letter that two pages moved stands
 * once; one that was written where another page, not knowing of it, moved or deleted the line goes where its
 * neighbours went; one that this user deleted doesn't come back as a copy.
 */
export class MergeMender {
  /** The clocks of other clients that came as this device's own. */
  private readonly kept: { client: number; from: number; to: number }[] = [];
  /** What a client that leaves no records seems to have moved in its last change. */
  private readonly guessed = new Map<LetterId, LetterId>();

  private readonly losses: Losses;
  private readonly rows: RowMender;
  private readonly locks: CrossedLocks;

  /** What has put the letters of the last change right. */
  private mending: Transaction | undefined;

  private readonly mendingOf = ({ local }: Transaction) => (local ? [] : (this.mending ?? []));

  constructor(
    private readonly ledger: MoveLedger,
    private readonly lines: Lines,
    private readonly typed: TypedWords,
    /** What this user has cut and pasted. */
    private readonly cutWords: Pick<CutWords, 'successorOf' | 'sameAs'>,
  ) {
    this.losses = new Losses(ledger, lines, this.isOwn);
    this.rows = new RowMender(ledger, lines, this.isOwn);
    this.locks = new CrossedLocks(ledger, lines, cutWords, this.isOwn);
  }

  readonly whereIs = (id: LetterId): LetterId | undefined => this.ledger.whereIs(this.guessed.get(id) ?? id);

  private readonly isOwn = (id: LetterId): boolean => {
    const { client, clock } = sharedId(id);
    return (
      client === this.ledger.doc.clientID ||
      this.kept.some(range => range.client === client && clock >= range.from && clock < range.to)
    );
  };

  /**
   * Who only reads changes nothing. But what this user wrote before closing the note is nobody else's to put right,
   * and the host hands it over while the note takes no keys yet.
   */
  get hasWritten(): boolean {
    const { doc } = this.ledger;
    return this.kept.length > 0 || doc.store.clients.has(doc.clientID);
  }

  /** The library has deleted formats that a change from elsewhere has made useless. */
  noteTidied({ deleteSet }: Transaction): void {
    this.losses.noteTidied(deleteSet);
  }

  /** What stood in the note before a change from elsewhere, and before it was put right. */
  stoodBefore(merge: Transaction): Counts {
    const isNew = addedIn(merge);
    const deletions = [merge, this.mendingOf(merge)].flat().map(deletedIn);
    return item => !isNew(item) && (isLive(item) || deletions.some(wasDeleted => wasDeleted(item)));
  }

  /** The texts that such a change has written in or taken out, and those that were put right. */
  textsBefore(merge: Transaction): Set<XmlText> {
    const texts = new Set<unknown>();
    for (const { changed, deleteSet } of [merge, this.mendingOf(merge)].flat()) {
      for (const type of changed.keys()) texts.add(type);
      iterateDeletedStructs(merge, deleteSet, struct => {
        if (struct instanceof Item)
          texts.add(struct.content instanceof ContentFormat ? struct.parent : typeIn(struct));
      });
    }
    return new Set([...texts].filter(type => type instanceof XmlText));
  }

  /** The texts that such a change has written in or added, and those that were put right. */
  textsAfter(merge: Transaction): Set<XmlText> {
    const texts = new Set<XmlText>();
    const waiting: [type: SharedType, counts: Counts][] = [];
    for (const transaction of [merge, this.mendingOf(merge)].flat())
      for (const type of transaction.changed.keys())
        if (!isGone(type)) waiting.push([type, addedIn(transaction)]);
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const [type, counts] = next;
      if (type instanceof XmlText) texts.add(type);
      else
        for (const item of itemsOf(type)) {
          const child = isLive(item) && counts(item) && typeIn(item);
          if (child) waiting.push([child, isLive]);
        }
    }
    return texts;
  }

  /** Runs after a change that came from elsewhere. Answers whether it has changed the document. */
  mend(merge: Transaction, isEditable: boolean): boolean {
    const { ledger, lines, isOwn } = this;
    this.mending = undefined;
    ledger.columns.beforeMerge(merge, lines);
    let hasChanged = this.mendLetters(merge, isEditable);
    if (!isEditable && !this.hasWritten) return hasChanged;
    const source = incoming.get(merge.doc);
    if (source?.kept && this.rows.align(source.kept.ends, isOwn)) hasChanged = true;
    const deletions = [merge, this.mending ?? []].flat().map(deletedIn);
    const wasDeleted: Counts = item => deletions.some(counts => counts(item));
    const change = { changed: merge.changed, isNew: addedIn(merge), wasDeleted, isAnswer: ledger.isAnswer };
    const deletersOf = (id: LetterId) => ledger.deletersOf(id);
    const hasLeft = (writer: number) => !!source && !source.isPresent(writer);
    const isAnswered = (id: LetterId) => isOwn(id) || (!!source?.kept && hasLeft(sharedId(id).client));
    const rows = crossedRows(
      change,
      lines,
      isAnswered,
      this.rows.isDeletedElsewhere,
      ledger.columns,
      deletersOf,
    );
    const awaited = awaitedCells(change, lines, isOwn);
    const writes = [...crossedFields(change, lines, isOwn, hasLeft), ...crossedBoxes(merge, lines)];
    const tables = tablesToFollow(change, isOwn);
    const hasRows = rows.length > 0 || awaited.length > 0;
    if (!writes.length && !hasRows && !tables.some(hasOldHeads)) return hasChanged;
    merge.doc.transact(transaction => {
      for (const write of writes) write();
      if (hasRows) this.rows.write(transaction, rows, awaited);
      for (const table of tables) renewHeadList(table);
    }, mendingOrigin);
    return true;
  }

  /**
   * Who has added a row and left the note never hears of the columns that this page has changed meanwhile, while it was
   * cut off: the row follows them here. Runs before the others, who know so much of each writer, hear of those.
   */
  alignRowsOfOthers(known: ReadonlyMap<number, number>, isPresent: IsPresent): void {
    this.rows.align(known, id => !this.isOwn(id) && !isPresent(sharedId(id).client));
  }

  private mendLetters(merge: Transaction, isEditable: boolean): boolean {
    const { ledger, lines } = this;
    const { doc } = ledger;
    const { spans, gone, locks, released } = ledger.readRecords();
    const { kept, isPresent } = incoming.get(doc) ?? {};
    const movedSince = kept ? ledger.addKept(kept) : [];
    if (kept)
      for (const [client, to] of kept.ends) {
        const from = isPresent!(client) ? (merge.beforeState.get(client) ?? 0) : 0;
        if (to > from) this.kept.push({ client, from, to });
      }
    const orphans = this.hasWritten ? this.losses.orphansIn(merge) : [];
    const losses = this.losses.learnFrom(merge, orphans, spans, gone);
    const [loss] = losses;
    const touched = new Set(losses.flatMap(({ lines }) => [...lines]));
    const isCutOff: Counts = item => losses.some(({ isCutOff }) => isCutOff(item));
    this.guessed.clear();
    const unseen = this.guessMoves(merge, loss.lines, loss.isCutOff);
    if (!isEditable && !this.hasWritten) return false;
    const moved = [...spans, ...movedSince];
    const losers = this.losersAmong(moved);
    const locked = this.locks.lockedAmong(spans, locks);
    const alsoLocked = this.locks.lockedElsewhere(locks);
    const freed = this.locks.freedAmong(locks, released);
    for (const id of [...locked.values(), this.locks.unlockedAmong(spans)].flat()) losers.add(id);
    const grown = this.typed.isEmpty ? [] : this.grownLines(merge, spans);
    const stood: Counts = item => isLive(item) || isCutOff(item);
    const left = this.losses.settingsAmong(orphans);
    const isNew = addedIn(merge);
    const formats = formatsLeftBehind(ledger, this.isOwn, moved, stood, isNew);
    for (const text of left.texts)
      for (const [id, change] of meantChanges(
        text,
        formatChangesIn(text, left.isSetting, left.isSetting),
        isNew,
      ))
        if (!formats.has(id)) formats.set(id, change);
    const attributes = attributesLeftBehind(
      ledger,
      lines,
      [...moved, ...left.spans],
      item => stood(item) || left.isSetting(item),
      (item, isChanged) => this.isOwn(letterId(item.lastId)) || (!isChanged && left.isSetting(item)),
    );
    if (
      !touched.size &&
      !losers.size &&
      !alsoLocked.length &&
      !freed.size &&
      !formats.size &&
      !attributes.size &&
      !grown.some(line => this.typed.partedIn(line))
    )
      return false;

    // The library forgets its shortcuts into changed texts only when it tells their observers.
    for (const type of merge.changed.keys()) type._searchMarker?.splice(0);
    let hasChanged = false;
    doc.transact(transaction => {
      this.mending = transaction;
      const mover = new Mover(transaction, ledger, lines);
      mover.move.isMending = true;
      const emptied = this.eraseCopies(mover, losers);
      for (const [lock, letters] of locked) {
        mover.bringLock(lock, letters[0]);
        // Others can't know what was pasted, and the lock may have been taken back.
        for (const id of letters) mover.lock(id, lock.to);
      }
      for (const [id, block] of alsoLocked) mover.lock(id, block);
      // This user had emptied a line and left it standing.
      for (const id of losers) {
        const source = ledger.whereIs(id) === undefined ? ledger.sourceOf(id) : undefined;
        const item = source && itemOf(doc, source.id);
        const old = item && lines.around(item);
        if (old && isCutOff(old._item!)) emptied.delete(lines.around(itemOf(doc, id)!)!);
      }
      const hasLost = deletedIn(transaction);
      const left: [XmlElement, Move][] = [];
      mover.counts = item => isLive(item) || isCutOff(item) || hasLost(item);
      for (const line of this.inReadingOrder(new Set([...touched, ...emptied.keys()]), mover.counts)) {
        // Kept words can come to a line that is long gone.
        const isOld = isGone(line) && (!!kept || loss.buried.has(line));
        const letters = lines.letters(line, isOld ? () => true : mover.counts);
        const isLost = ({ id }: Letter) =>
          unseen.has(id) || (this.isStranded(id, loss.buried.has(line)) && isCutOff(itemOf(doc, id)!));
        rehome(mover, line, letters, isLost, this.whereIs);
        if (isGone(line)) continue;
        const hasFollowed = follow(mover, letters, (id, by) => this.isLeftBehind(id, by, line), this.isOwn);
        const move = emptied.get(line) ?? (hasFollowed ? this.makerOf(line, letters) : undefined);
        if (move) left.push([line, move]);
      }
      for (const line of this.linesOf(freed))
        rehome(
          mover,
          line,
          lines.letters(line, () => true),
          ({ id }) => freed.has(id),
          this.whereIs,
          true,
        );
      for (const [line, move] of left) mover.prune(line, type => move.hasMade(type));
      // A letter that was saved may outrank a copy that stands.
      for (const [line, move] of this.eraseCopies(mover, this.losersAmong(mover.spans)))
        mover.prune(line, type => move.hasMade(type));
      this.joinWords(mover, new Set([...grown, ...emptied.keys(), ...this.linesWith(mover.spans)]));
      this.locks.order(mover, new Set(this.linesWith([...spans, ...locks, ...mover.spans])));
      mover.clearCode();
      const found = [...formats].flatMap(([id, change]) => {
        const now = this.whereIs(id);
        return now === undefined ? [] : [[now, change] as const];
      });
      changeFormats(doc, new Map(found));
      for (const [element, changes] of attributes)
        if (!isGone(element))
          for (const [name, value] of changes) (element as XmlElement).setAttribute(name, value as string);
      mover.finish();
      hasChanged = transaction.changed.size > 0;
    }, mendingOrigin);
    return hasChanged;
  }

  private joinWords(mover: Mover, some: Set<XmlElement>): void {
    for (const line of some) {
      for (let joins = 0; joins < mostJoins; joins++) {
        const parted = this.typed.partedIn(line);
        if (!parted) break;
        mover.put(parted.rest, { id: parted.start, side: 'after' });
      }
    }
  }

  /** The lines that a change may have put letters into. */
  private grownLines({ changed }: Transaction, spans: readonly Span[]): XmlElement[] {
    const written = [...changed.keys()].flatMap(({ _item }) => (_item && this.lines.around(_item)) ?? []);
    return [...new Set([...written, ...this.linesWith(spans)])];
  }

  private linesWith(spans: readonly Span[]): XmlElement[] {
    return [...this.linesOf(spans.map(({ to }) => to))];
  }

  private linesOf(ids: Iterable<LetterId>): Set<XmlElement> {
    const items = [...ids].flatMap(id => itemOf(this.ledger.doc, id) ?? []);
    return new Set(items.flatMap(item => this.lines.around(item) ?? []));
  }

  /** Others have left the note: this page answers for what they wrote without hearing where its line had gone. */
  answerFor(writers: readonly number[]): void {
    const { ledger, lines } = this;
    const lost = new Set(this.losses.takeEntrusted(writers).filter(id => this.isStranded(id, true)));
    if (!lost.size) return;
    ledger.doc.transact(transaction => {
      const mover = new Mover(transaction, ledger, lines, () => true);
      mover.move.isMending = true;
      for (const line of this.inReadingOrder(this.linesOf(lost), mover.counts))
        rehome(mover, line, lines.letters(line, mover.counts), ({ id }) => lost.has(id), this.whereIs);
      this.joinWords(mover, new Set(this.linesWith(mover.spans)));
      mover.clearCode();
      mover.finish();
    }, mendingOrigin);
  }

  /** Answers the lines that they stood in, each with the move that had put them there. */
  private eraseCopies(mover: Mover, losers: Set<LetterId>): Map<XmlElement, Move> {
    const { ledger, lines } = this;
    const emptied = new Map<XmlElement, Move>();
    for (const id of losers) {
      const line = lines.around(itemOf(ledger.doc, id)!);
      const move = ledger.sourceOf(id)?.span.move;
      if (line && move) emptied.set(line, move);
    }
    mover.erase([...losers].filter(id => lines.isLetter(itemOf(ledger.doc, id)!)));
    return emptied;
  }

  /** Lines that were deleted together get their places one after the other. */
  private inReadingOrder(some: Set<XmlElement>, counts: Counts): Set<XmlElement> {
    const blocks = new Set<SharedType>();
    for (const line of some) {
      let block: SharedType = line;
      while (isGone(parentOf(block)!)) block = parentOf(block)!;
      blocks.add(block);
    }
    const ordered = [...blocks].flatMap(block => this.lines.within(block, counts));
    return new Set([...ordered.filter(line => some.has(line)), ...some]);
  }

  /** The copies that must go: all but the best of a letter, and all of one that this user has deleted. */
  private losersAmong(spans: readonly Span[]): Set<LetterId> {
    const { ledger } = this;
    const losers = new Set<LetterId>();
    for (const { to, length, isReturn } of spans) {
      for (let id = to; id < to + length; id++) {
        if (!isAlive(ledger.doc, id)) continue;
        const standing = ledger.familyOf(id).filter(member => isAlive(ledger.doc, member));
        // Another brings back what this user had cut, and it stands where that was pasted.
        const isTwice = isReturn && this.cutWords.successorOf(id) !== undefined;
        for (const loser of standing.slice(isTwice || ledger.isErased(id) ? 0 : 1)) losers.add(loser);
      }
    }
    return losers;
  }

  /** A letter that this user typed or moved went down with its line, whose deleter didn't know of it. */
  private isStranded(id: LetterId, isBuried: boolean): boolean {
    const { ledger } = this;
    const item = isBuried || ledger.lineageOf(id).some(this.isOwn) ? itemOf(ledger.doc, id) : undefined;
    if (!item?.deleted || ledger.copiesOf(id).length || ledger.isErased(id)) return false;
    const deleters = ledger.deletersAround(typeIn(item) ?? (item.parent as SharedType));
    if (deleters.every(move => move.hasSeen(id))) return false;
    // A lesser copy is no reason to stay away: another page may be deleting it for this one's sake.
    return ledger.familyOf(id).find(member => member === id || isAlive(ledger.doc, member)) === id;
  }

  private isLeftBehind(id: LetterId, by: LetterId, line: XmlElement): boolean {
    const copies = this.ledger.copiesOf(by);
    const { ledger, lines } = this;
    if (copies.length) {
      // Who has parted a text since, or locked some of it, has written it anew.
      const stoodHere = [...ledger.lineageOf(id), ...ledger.lockedIn(id)].filter(other => {
        const item = itemOf(ledger.doc, other);
        return item && lines.around(item) === line;
      });
      return copies.every(({ span }) => ![id, ...stoodHere].some(other => span.move.hasSeen(other)));
    }
    // The neighbour was one copy too many, and its line with it. What the winner's mover had left there stays.
    const winner = ledger.whereIs(by);
    if (winner === undefined || !ledger.sourceOf(by)?.span.move.hasMade(line)) return false;
    const shared = ledger.lineageOf(by);
    const parting = ledger.lineageOf(winner).findLast(member => !shared.includes(member));
    const move = parting === undefined ? undefined : ledger.sourceOf(parting)?.span.move;
    return !ledger.lineageOf(id).some(member => move?.hasSeen(member));
  }

  private makerOf(line: XmlElement, letters: readonly Letter[]): Move | undefined {
    return letters.map(({ id }) => this.ledger.sourceOf(id)?.span.move).find(move => move?.hasMade(line));
  }

  /**
   * Older clients leave no records. Where one has written a line anew that reads as a deleted one did before
   * this user's last keys, it has moved that line without them. Answers those letters.
   */
  private guessMoves(merge: Transaction, touched: Set<XmlElement>, isCutOff: Counts): Set<LetterId> {
    const { lines, ledger } = this;
    const unseen = new Set<LetterId>();
    let written: Map<string, Letter[]> | undefined;
    const textOf = (letters: Letter[]) => letters.map(({ text }) => text || '\ufffc').join('');
    for (const line of touched) {
      const letters = lines.letters(line, isCutOff);
      if (ledger.deletersAround(line).length || letters.some(({ id }) => ledger.copiesOf(id).length))
        continue;
      written ??= new Map(this.newLines(merge).map(copy => [textOf(copy), copy]));
      const newest = letters.map(({ id }) => id).filter(id => isGone(line) && this.isOwn(id));
      newest.sort((a, b) => b - a);
      for (const length of new Set([...written.values()].map(copy => copy.length))) {
        const missing = letters.length - length;
        if (!length || missing < 0 || missing > newest.length) continue;
        const last = new Set(newest.slice(0, missing));
        const known = letters.filter(({ id }) => !last.has(id));
        const copy = written.get(textOf(known));
        if (!copy) continue;
        written.delete(textOf(known));
        for (const [i, { id }] of known.entries()) this.guessed.set(id, copy[i].id);
        for (const id of last) unseen.add(id);
        break;
      }
    }
    return unseen;
  }

  /** The letters of the lines that a change has added, as far as no record tells where they come from. */
  private newLines(merge: Transaction): Letter[][] {
    const { lines, ledger } = this;
    const isNew = addedIn(merge);
    return [...merge.changed.keys()]
      .filter(type => !type._item || !lines.around(type._item))
      .flatMap(type => [...itemsOf(type)].filter(isNew))
      .flatMap(item => lines.within(typeIn(item), isLive))
      .map(line => lines.letters(line, isLive))
      .filter(letters => !letters.some(({ id }) => ledger.sourceOf(id)));
  }
}

import type { XmlElement } from 'yjs';
import type { CutWords } from '../CutWords';
import { isAlive, isGone, type LetterId, type Lines } from '../letters';
import type { MoveLedger } from '../MoveLedger';
import type { Mover } from '../Mover';
import type { Lock, Span } from '../spans';

/** Finds what has become of locked texts where one locks, or unlocks, and another knows nothing of it. */
export class CrossedLocks {
  constructor(
    private readonly ledger: MoveLedger,
    private readonly lines: Lines,
    private readonly cutWords: Pick<CutWords, 'successorOf' | 'sameAs'>,
    private readonly isOwn: (id: LetterId) => boolean,
  ) {}

  /** Letters that somebody has locked, and that another brought back, or took elsewhere, without knowing of it. */
  lockedAmong(spans: readonly Span[], locks: readonly Lock[]): Map<Lock, LetterId[]> {
    const { ledger } = this;
    const found = new Map<Lock, LetterId[]>();
    const look = (id: LetterId) => {
      const lock = isAlive(ledger.doc, id) ? ledger.lockOn(id) : undefined;
      if (lock) found.set(lock, [...(found.get(lock) ?? []), id]);
    };
    for (const lock of locks)
      for (let id = lock.from; id < lock.from + lock.length; id++) {
        for (const member of ledger.familyOf(id)) look(member);
        const pasted = this.cutWords.successorOf(id);
        if (pasted !== undefined && ledger.lockKeeping(id) === lock)
          found.set(lock, [...(found.get(lock) ?? []), pasted]);
      }
    for (const { to, length } of spans) for (let id = to; id < to + length; id++) look(id);
    for (const block of ledger.hasLocks ? this.blocksAmong(spans, locks) : [])
      for (const [id, lock] of ledger.lockedAnew(block)) found.set(lock, [...(found.get(lock) ?? []), id]);
    return found;
  }

  /** What this user had cut, and pasted where somebody has locked it now: undo would bring it back in the clear. */
  lockedElsewhere(locks: readonly Lock[]): [id: LetterId, block: LetterId][] {
    const { ledger, cutWords } = this;
    const found: [LetterId, LetterId][] = [];
    for (const { from, to, length } of locks)
      for (let id = from; id < from + length; id++)
        for (const other of cutWords.sameAs(id)) {
          const isMissing = other !== ledger.originalOf(id) && ledger.whereIs(other) === undefined;
          // What this user has unlocked for good came out of that very block.
          const isOutside = isMissing && !ledger.blocksAbout(other).includes(ledger.originalOf(to));
          if (isOutside && !ledger.lockOn(other)) found.push([other, to]);
        }
    return found;
  }

  /**
   * Letters that stand nowhere: somebody has put them into this user's lock, not knowing that it was taken back, or
   * both have taken theirs back at once, each leaving the letters to the other's.
   */
  freedAmong(locks: readonly Lock[], released: readonly Lock[]): Set<LetterId> {
    const { ledger, isOwn } = this;
    const freed = new Set<LetterId>();
    const look = ({ from, length }: Lock, isLeft: (id: LetterId) => boolean) => {
      for (let id = from; id < from + length; id++)
        if (ledger.whereIs(id) === undefined && !ledger.lockOn(id) && isLeft(id)) freed.add(id);
    };
    for (const lock of locks)
      if (isOwn(lock.to) && ledger.isReleased(lock.to)) look(lock, id => !ledger.isErased(id));
    for (const lock of released)
      look(lock, id => {
        const isBack = ledger.familyOf(id).some(member => ledger.sourceOf(member)?.span.move === lock.move);
        return !isBack && ledger.locksOf(id).some(({ to }) => isOwn(to));
      });
    return freed;
  }

  /** The block that took the place of a whole line stands behind what another has joined to that from above. */
  order(mover: Mover, some: Set<XmlElement>): void {
    const { ledger, lines } = this;
    for (const line of ledger.hasLocks ? some : []) {
      const letters = isGone(line) ? [] : lines.letters(line, () => true);
      for (const [at, block] of letters.entries()) {
        if (!block.element || !isAlive(ledger.doc, block.id)) continue;
        const inside = new Set(ledger.lockedIn(block.id));
        const end = letters.findIndex(({ id }) => inside.has(id));
        const joined = end < at ? [] : letters.slice(at + 1, end).filter(({ id }) => isAlive(ledger.doc, id));
        const moves = joined.map(({ id }) => ledger.sourceOf(id)?.span.move);
        if (joined.length && moves.every(move => move && !move.hasSeen(block.id)))
          mover.put([block], { id: joined.at(-1)!.id, side: 'after' });
      }
    }
  }

  /** The blocks that moved letters, and locked ones, have to do with. */
  private blocksAmong(spans: readonly Span[], locks: readonly Lock[] = []): Set<LetterId> {
    const blocks = new Set<LetterId>();
    const look = (from: LetterId, length: number) => {
      for (let id = from; id < from + length; id++)
        for (const block of this.ledger.blocksAbout(id)) blocks.add(block);
    };
    for (const { to, length } of spans) look(to, length);
    for (const { from, length } of locks) look(from, length);
    return blocks;
  }

  /** Of a text that two have unlocked, or one while another brought it back, the block goes, and what stands twice. */
  unlockedAmong(spans: readonly Span[]): LetterId[] {
    const { ledger } = this;
    return [...this.blocksAmong(spans)].flatMap(block => {
      const unlocked = ledger.unlockedFrom(block);
      const back = ledger.takenBackFrom(block);
      if (back.length) return [...unlocked, ...ledger.standing(block)];
      return unlocked.length ? ledger.standing(block) : [];
    });
  }
}

import { ContentFormat, createID, getState, type Transaction, XmlElement, XmlText } from 'yjs';
import {
  addedIn,
  type Counts,
  deletedIn,
  idOf,
  isLive,
  itemsOf,
  type LetterId,
  letterId,
  type SharedType,
  sharedId,
} from '../../moves/letters';
import type { MoveLedger } from '../../moves/MoveLedger';
import { Records, rowsIn } from '../../moves/Records';
import { type Attributes, commentIdsIn, commentsAttribute, formatsAttribute } from '../sharedMarks';
import { type Threads, threadsIn } from './lostThreads';

/** Rows of a client, a clock, and a length; `seen` holds how far each writer of that text was known. */
interface StoredComment {
  thread: string;
  letters: number[][];
  seen: number[][];
}

/** Letters in a row as one row: client, clock, length. */
function rowsOf(letters: readonly LetterId[]): number[][] {
  const rows: number[][] = [];
  let next: LetterId | undefined;
  for (const id of letters) {
    const { client, clock } = sharedId(id);
    if (id === next) rows.at(-1)![2]++;
    else rows.push([client, clock, 1]);
    next = id + 1;
  }
  return rows;
}

interface Made {
  runs: { first: LetterId; length: number }[];
  seen: ReadonlyMap<number, number>;
}

/**
 * Knows on which letters each comment was made. The shared document only says where it begins and ends, and what others
 * delete, bring back or comment on in the same moment can move that.
 */
export class MadeComments {
  private readonly records: Records<StoredComment>;
  private readonly byThread = new Map<string, Made[]>();

  constructor(private readonly ledger: MoveLedger) {
    this.records = new Records(ledger.doc, 'comments');
    this.read();
  }

  get isEmpty(): boolean {
    return !this.byThread.size;
  }

  /** Takes in what others have made. */
  read(): void {
    for (const [, stored] of this.records.unread()) this.add(stored);
  }

  private add({ thread, letters, seen }: Partial<StoredComment>): void {
    if (typeof thread !== 'string') return;
    const runs = rowsIn(letters, 3).map(([client, clock, length]) => ({
      first: letterId(createID(client, clock)),
      length,
    }));
    const made = { runs, seen: new Map(rowsIn(seen, 2) as [number, number][]) };
    this.byThread.set(thread, [...(this.byThread.get(thread) ?? []), made]);
  }

  /** Whether the comment was made on this letter, or on one that it is a copy of. */
  isOn(id: LetterId, thread: string): boolean {
    const made = this.byThread.get(thread);
    if (!made) return false;
    const family = [...this.ledger.familyOf(id), ...this.ledger.unlockedFor(id)];
    return made.some(({ runs }) =>
      runs.some(({ first, length }) => family.some(member => member >= first && member < first + length)),
    );
  }

  /** Whether who made the comment knew the letter, and left it out. */
  isBeside(id: LetterId, thread: string): boolean {
    const made = this.byThread.get(thread);
    if (!made) return false;
    const { client, clock } = sharedId(this.ledger.originalOf(id));
    return made.some(({ seen }) => clock < (seen.get(client) ?? 0)) && !this.isOn(id, thread);
  }

  /**
   * Words that were cut have come back, and comments that were made on the pasted ones are on them now. Answers what
   * `tell` is to tell the others.
   */
  passOn(letters: Threads, sameAs: (id: LetterId) => LetterId[]): StoredComment[] {
    const passed = new Map<string, LetterId[]>();
    for (const [id, threads] of letters)
      for (const thread of new Set(threads)) {
        if (!this.isBeside(id, thread) || !sameAs(id).some(other => this.isOn(other, thread))) continue;
        if (!passed.has(thread)) passed.set(thread, []);
        passed.get(thread)!.push(id);
      }
    const records = [...passed].map(([thread, ids]) => ({ thread, letters: rowsOf(ids), seen: [] }));
    for (const stored of records) this.add(stored);
    return records;
  }

  tell(records: readonly StoredComment[]): void {
    for (const stored of records) this.records.write(stored);
  }

  /** Takes note of what this user has commented on. `isKnown` says whether a thread was in the note before. */
  note(
    transaction: Transaction,
    textsBefore: () => Iterable<XmlText>,
    isKnown: (thread: string) => boolean,
  ): void {
    const { doc, changed } = transaction;
    const [isNew, isDeleted] = [addedIn(transaction), deletedIn(transaction)];
    const marksChange = (text: SharedType) =>
      [...itemsOf(text)].some(
        item =>
          item.content instanceof ContentFormat &&
          item.content.key === commentsAttribute &&
          isNew(item) !== isDeleted(item),
      );
    const texts = [...changed.keys()].flatMap(type =>
      type instanceof XmlText && marksChange(type) ? [type] : [],
    );
    if (!texts.length) return;
    const wasThere: Counts = item => !isNew(item) && (isLive(item) || isDeleted(item));
    const before: Threads = [...textsBefore()].flatMap(text => threadsIn(text, wasThere));
    const had = new Map(before);
    const there = new Set(before.flatMap(([, threads]) => threads));
    const made = new Map<string, { letters: LetterId[]; texts: Set<XmlText> }>();
    for (const text of texts)
      for (const [id, threads] of threadsIn(text, isLive))
        for (const thread of threads) {
          if (had.get(id)?.includes(thread)) continue;
          const isFirst = !this.byThread.has(thread) && !there.has(thread) && !isKnown(thread);
          if (!isFirst && !this.isBeside(id, thread)) continue;
          if (!made.has(thread)) made.set(thread, { letters: [], texts: new Set() });
          made.get(thread)!.letters.push(id);
          made.get(thread)!.texts.add(text);
        }
    // A comment on a lock is on what that holds.
    const lines = this.ledger.hasLocks ? new Set(texts.map(({ parent }) => parent as XmlElement)) : [];
    for (const element of [...lines].flatMap(line => line.toArray())) {
      if (!(element instanceof XmlElement)) continue;
      const { [formatsAttribute]: formats = {} }: Attributes = element.getAttributes();
      for (const thread of commentIdsIn(formats))
        made.get(thread)?.letters.push(...this.ledger.lockedIn(idOf(element)));
    }
    for (const [thread, { letters, texts }] of made) {
      // Later letters only join the others.
      const known = this.byThread.has(thread) ? [] : [...texts].flatMap(text => [...itemsOf(text)]);
      const writers = new Set(known.map(({ id }) => id.client));
      const seen = [...writers].map(client => [client, getState(doc.store, client)]);
      const stored = { thread, letters: rowsOf(letters), seen };
      this.add(stored);
      this.records.write(stored);
    }
  }
}

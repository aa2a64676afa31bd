import { ContentFormat, ContentString, type Doc, type ID, XmlText, type YTextEvent } from 'yjs';
import { type Counts, isLive, itemOf, itemsOf, type LetterId, lettersOfText } from '../../moves/letters';
import type { WhereIs } from '../../moves/rehome';
import { commentIdsIn, commentsAttribute } from '../sharedMarks';
import type { StrayThreads } from './strayThreads';

/** Letters of a text, and the threads that belong to them. */
export interface Commented {
  text: XmlText;
  at: number;
  length: number;
  threads: string[];
}

/** What the comments know of a thread. */
export type ThreadState = 'there' | 'deleted';

const isCommented = (text: XmlText): boolean =>
  [...itemsOf(text)].some(
    ({ content }) => content instanceof ContentFormat && content.key === commentsAttribute,
  );

export type Threads = [letter: LetterId, threads: readonly string[]][];

/** The letters of a text, each with its threads. */
export const threadsIn = (text: XmlText, counts: Counts, hasFormat = counts): Threads => {
  const known = new Map<unknown, string[]>();
  return lettersOfText(text, counts, hasFormat).map(({ id, formats }) => {
    if (!known.has(formats)) known.set(formats, commentIdsIn(formats));
    return [id, known.get(formats)!];
  });
};

/**
 * The threads that letters have had on this page. A thread leaves a letter only when it is deleted itself, so
 * whoever brings a letter back, or moves it on, has to bring them too.
 */
export class KnownThreads {
  private readonly byLetter = new Map<LetterId, readonly string[]>();
  private readonly all = new Set<string>();
  private readonly dropped: StrayThreads = new Map();

  private learn(letters: Threads): void {
    for (const [id, threads] of letters) {
      const known = this.of(id);
      const more = threads.filter(thread => !known.includes(thread));
      for (const thread of more) this.all.add(thread);
      if (more.length) this.byLetter.set(id, known.length ? [...known, ...more] : threads);
    }
  }

  get isEmpty(): boolean {
    return !this.byLetter.size;
  }

  /** Takes in what stood in texts before a change. */
  learnFrom(texts: Iterable<XmlText>, wasThere: Counts): void {
    for (const text of texts) if (isCommented(text)) this.learn(threadsIn(text, wasThere));
  }

  /**
   * Somebody may have commented on letters without knowing that they are gone: answers those. The library deletes
   * such formats at once.
   */
  learnBuried(texts: Iterable<XmlText>, hadFormat: Counts, whereIs: WhereIs): Threads {
    const found: Threads = [];
    for (const text of texts) {
      if (!isCommented(text)) continue;
      const buried = threadsIn(
        text,
        ({ deleted }) => deleted,
        item => isLive(item) || hadFormat(item),
      ).filter(([id, threads]) => threads.length && whereIs(id) === undefined);
      this.learn(buried);
      for (const letter of buried) found.push(letter);
    }
    return found;
  }

  /** Those of the letters that a change has brought into a text. */
  ofNew(text: XmlText, wasThere: Counts, sameAs: (id: LetterId) => LetterId[]): Threads {
    return lettersOfText(text, item => isLive(item) && !wasThere(item)).map(({ id }) => [
      id,
      sameAs(id).flatMap(member => this.of(member)),
    ]);
  }

  has(thread: string): boolean {
    return this.all.has(thread);
  }

  /**
   * Remembers which threads letters lose because they have got them by chance. One that comes back to its letter was
   * given by somebody who has seen both: from then on it belongs there.
   */
  dropStrays(strays: StrayThreads): void {
    for (const [id, threads] of strays) {
      const before = this.dropped.get(id) ?? [];
      this.learn([[id, threads.filter(thread => before.includes(thread))]]);
      this.dropped.set(id, [...new Set([...before, ...threads])]);
    }
  }

  of(id: LetterId): readonly string[] {
    return this.byLetter.get(id) ?? [];
  }
}

/**
 * For each letter the threads that a change brings, that `had` hasn't, and that lose at once against what stood
 * here before: their writer may be gone without hearing of that.
 */
function broughtThreads(event: YTextEvent, had: ReadonlySet<string>): string[][] {
  const letters: string[][] = [];
  const open = new Map<number, { over: string[][]; threads: string[]; before: ID | null }>();
  let stoodBefore = true;
  for (let item = event.target._start; item; item = item.right) {
    if (item.deleted) continue;
    const { content, id } = item;
    if (!(content instanceof ContentFormat)) {
      // One by one: a pasted text may have more letters than a call takes arguments.
      for (let i = content instanceof ContentString ? item.length : 0; i > 0; i--) {
        const letter: string[] = [];
        letters.push(letter);
        if (stoodBefore) for (const { over } of open.values()) over.push(letter);
      }
      continue;
    }
    if (content.key !== commentsAttribute) continue;
    // Whoever formats letters also writes what holds behind them, or finds it there.
    for (const [client, { over, threads, before }] of open) {
      const isFound = before?.client === id.client && before.clock === id.clock;
      if (client !== id.client && !isFound) continue;
      for (const letter of over) letter.push(...threads);
      open.delete(client);
    }
    stoodBefore = !event.adds(item);
    if (stoodBefore) continue;
    const threads = commentIdsIn({ [commentsAttribute]: content.value }).filter(thread => !had.has(thread));
    if (threads.length) open.set(id.client, { over: [], threads, before: item.rightOrigin });
  }
  return letters;
}

/** What is known of the letters on which a thread was made. */
interface Made {
  isOn(id: LetterId, thread: string): boolean;
  isBeside(id: LetterId, thread: string): boolean;
}

/** Takes away threads from letters that who made them had left out. Those between two that have it stay. */
function withoutSpread(letters: Threads, made: Made): Threads {
  const ends = new Map<string, [first: number, last: number]>();
  const endsOf = (thread: string) => {
    if (!ends.has(thread)) {
      const isOn = ([id]: Threads[number]) => made.isOn(id, thread);
      ends.set(thread, [letters.findIndex(isOn), letters.findLastIndex(isOn)]);
    }
    return ends.get(thread)!;
  };
  return letters.map(([id, threads], i) => {
    const isSpread = (thread: string) => {
      if (!made.isBeside(id, thread)) return false;
      const [first, last] = endsOf(thread);
      return i < first || i > last;
    };
    return threads.some(isSpread) ? [id, threads.filter(thread => !isSpread(thread))] : [id, threads];
  });
}

/** What else is known of the letters' threads. */
interface Known {
  /** Threads that letters are to have again. */
  returned?: Threads;
  /** Threads that letters are to lose. */
  strays?: StrayThreads;
  made?: Made;
  /** The texts in which a thread may have spread. */
  touched?: Iterable<XmlText>;
}

/**
 * All threads of a letter travel as one value. Of two people who comment on it at once, one overwrites the
 * other without having seen that thread: answers the letters that have lost one, of those that are known here
 * and of those that come with the change, wherever they stand now. `texts` are those that the change has touched or taken out,
 * and `wasThere` says what stood before it.
 */
export function lostThreads(
  doc: Doc,
  events: readonly YTextEvent[],
  texts: ReadonlySet<XmlText>,
  wasThere: Counts,
  whereIs: WhereIs,
  stateOf: (thread: string) => ThreadState | undefined,
  { returned = [], strays = new Map(), made, touched = [] }: Known = {},
): Commented[] {
  const wanted = new Map<XmlText, Map<LetterId, string[]>>();
  const want = (id: LetterId | undefined, threads: string[]) => {
    const isNone = id === undefined || !(threads.length || strays.has(id));
    const text = isNone ? undefined : itemOf(doc, id)?.parent;
    if (!(text instanceof XmlText)) return;
    if (!wanted.has(text)) wanted.set(text, new Map());
    const letters = wanted.get(text)!;
    letters.set(id!, [...(letters.get(id!) ?? []), ...threads]);
  };
  const had = [...texts].filter(isCommented).flatMap(text => threadsIn(text, wasThere));
  const known = new Set(had.flatMap(([, threads]) => threads));
  for (const event of events) {
    const text = event.target as XmlText;
    if (!isCommented(text)) continue;
    const brought = broughtThreads(event, known);
    // The note tells of a thread before the comments do.
    threadsIn(text, isLive).forEach(([id], i) => {
      want(id, brought[i]?.filter(thread => stateOf(thread) !== 'deleted') ?? []);
    });
  }
  for (const [id, threads] of had) {
    const there = threads.filter(thread => stateOf(thread) === 'there');
    if (there.length) want(whereIs(id), there);
  }
  for (const [id, threads] of returned) want(id, [...threads]);
  for (const id of strays.keys()) want(id, []);

  if (made)
    for (const text of touched) if (!wanted.has(text) && isCommented(text)) wanted.set(text, new Map());

  const lost: Commented[] = [];
  for (const [text, letters] of wanted) {
    const now = threadsIn(text, isLive);
    const all = now.map(([id, threads]): Threads[number] => {
      const stray = strays.get(id);
      const both = new Set([...threads, ...(letters.get(id) ?? [])]);
      return [id, [...both].filter(thread => !stray?.includes(thread))];
    });
    for (const [at, [, threads]] of (made ? withoutSpread(all, made) : all).entries()) {
      const before = now[at][1];
      if (threads.length === before.length && threads.every(thread => before.includes(thread))) continue;
      const last = lost.at(-1);
      if (last?.text === text && last.at + last.length === at && last.threads.join() === threads.join())
        last.length++;
      else lost.push({ text, at, length: 1, threads: [...threads] });
    }
  }
  return lost;
}

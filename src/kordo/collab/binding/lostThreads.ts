import { ContentFormat, ContentString, type Doc, type ID, XmlText, type YTextEvent } from 'yjs';
import { type Counts, isLive, itemOf, itemsOf, type LetterId, lettersOfText } from '../moves/letters';
import type { WhereIs } from '../moves/rehome';
import { commentIdsIn, commentsAttribute } from './sharedMarks';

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

/** The letters of a text, each with its threads. */
const threadsIn = (text: XmlText, counts: Counts): [LetterId, string[]][] =>
  lettersOfText(text, counts).map(({ id, formats }) => [id, commentIdsIn(formats)]);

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
      const run = Array.from(
        { length: content instanceof ContentString ? item.length : 0 },
        (): string[] => [],
      );
      letters.push(...run);
      if (stoodBefore) for (const { over } of open.values()) over.push(...run);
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

/**
 * All threads of a letter travel as one value. Of two people who comment on it at once, one overwrites the
 * other without having seen that thread: answers the letters that have lost one, of those that are known here
 * and of those that come with the change, wherever they stand now. `texts` are those that the change has
 * touched or taken out, and `wasThere` says what stood before it.
 */
export function lostThreads(
  doc: Doc,
  events: readonly YTextEvent[],
  texts: ReadonlySet<XmlText>,
  wasThere: Counts,
  whereIs: WhereIs,
  stateOf: (thread: string) => ThreadState | undefined,
): Commented[] {
  const wanted = new Map<XmlText, Map<LetterId, string[]>>();
  const want = (id: LetterId | undefined, threads: string[]) => {
    const text = id === undefined || !threads.length ? undefined : itemOf(doc, id)?.parent;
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

  const lost: Commented[] = [];
  for (const [text, letters] of wanted) {
    for (const [at, [id, now]] of threadsIn(text, isLive).entries()) {
      const threads = [...new Set([...now, ...(letters.get(id) ?? [])])];
      if (threads.length === now.length) continue;
      const last = lost.at(-1);
      if (last?.text === text && last.at + last.length === at && last.threads.join() === threads.join())
        last.length++;
      else lost.push({ text, at, length: 1, threads });
    }
  }
  return lost;
}

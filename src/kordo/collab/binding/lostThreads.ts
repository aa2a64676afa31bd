import type { Node } from 'prosemirror-model';
import { ContentFormat, type ID, type YTextEvent } from 'yjs';
import { type Attributes, commentIdsIn, commentsAttribute } from './sharedMarks';

/** Letters of a text, and the threads that belong to them. */
export interface Commented {
  at: number;
  length: number;
  threads: string[];
}

/** What the comments know of a thread. */
export type ThreadState = 'there' | 'deleted';

const threadsOf = ({ marks }: Node): string[] =>
  marks.filter(({ type }) => type.name === 'comment').map(({ attrs }) => attrs.id);

/** For each letter of a text what `read` says of its run. */
const perLetter = <Run, Value>(
  runs: readonly Run[],
  length: (run: Run) => number,
  read: (run: Run) => Value,
) => runs.flatMap(run => Array<Value>(length(run)).fill(read(run)));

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
      const run = Array.from({ length: item.countable ? item.length : 0 }, (): string[] => []);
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

const insertedLength = (insert: string | object): number => (typeof insert === 'string' ? insert.length : 1);

/**
 * All threads of a letter travel as one value. Of two people who comment on it at once, one overwrites the
 * other without having seen that thread: answers the letters that have lost one, of those that are known here
 * and of those that come with the change. `before` is what the text was here.
 */
export function lostThreads(
  event: YTextEvent,
  before: readonly Node[],
  stateOf: (thread: string) => ThreadState | undefined,
): Commented[] {
  const had = perLetter(before, ({ nodeSize }) => nodeSize, threadsOf);
  const brought = broughtThreads(event, new Set(had.flat()));
  if (![...had, ...brought].some(({ length }) => length)) return [];
  const { delta, target } = event;
  const runs = target.toDelta() as { insert: string; attributes?: Attributes }[];
  const has = perLetter(
    runs,
    ({ insert }) => insert.length,
    ({ attributes }) => commentIdsIn(attributes ?? {}),
  );
  const growth = delta.reduce(
    (sum, { insert = '', delete: gone = 0 }) => sum + insertedLength(insert) - gone,
    0,
  );
  // What mends a change is in the text before anybody hears of the change: its letters can't be told apart then.
  if (had.length + growth !== has.length) return [];
  // The note tells of a thread before the comments do.
  const wanted = has.map((_, at) => (brought[at] ?? []).filter(id => stateOf(id) !== 'deleted'));
  let [old, at] = [0, 0];
  const keep = (count: number) => {
    for (const end = old + count; old < end; old++, at++)
      wanted[at].push(...had[old].filter(id => stateOf(id) === 'there'));
  };
  for (const { retain = 0, insert = '', delete: gone = 0 } of delta) {
    keep(retain);
    old += gone;
    at += insertedLength(insert);
  }
  // What follows the last change isn't told.
  keep(Math.min(had.length - old, has.length - at));

  const lost: Commented[] = [];
  for (const [at, now] of has.entries()) {
    const threads = [...new Set([...now, ...wanted[at]])];
    if (threads.length === now.length) continue;
    const last = lost.at(-1);
    if (last && last.at + last.length === at && last.threads.join() === threads.join()) last.length++;
    else lost.push({ at, length: 1, threads });
  }
  return lost;
}

import type { Node } from 'prosemirror-model';
import type { YTextEvent } from 'yjs';
import { type Attributes, commentIdsIn } from './sharedMarks';

/** Letters of a text, and the threads that belong to them. */
export interface Commented {
  at: number;
  length: number;
  threads: string[];
}

const threadsOf = ({ marks }: Node): string[] =>
  marks.filter(({ type }) => type.name === 'comment').map(({ attrs }) => attrs.id);

/** For each letter of a text what `read` says of its run. */
const perLetter = <Run, Value>(
  runs: readonly Run[],
  length: (run: Run) => number,
  read: (run: Run) => Value,
) => runs.flatMap(run => Array<Value>(length(run)).fill(read(run)));

/**
 * All threads of a letter travel as one value. Of two people who comment on it at once, one overwrites the
 * other without having seen that thread: answers the letters that have lost one which still is `known`.
 * `before` is what the text was here.
 */
export function lostThreads(
  { delta, target }: YTextEvent,
  before: readonly Node[],
  known: (thread: string) => boolean,
): Commented[] {
  const had = perLetter(before, ({ nodeSize }) => nodeSize, threadsOf);
  if (!had.some(({ length }) => length)) return [];
  const runs = target.toDelta() as { insert: string; attributes?: Attributes }[];
  const has = perLetter(
    runs,
    ({ insert }) => insert.length,
    ({ attributes }) => commentIdsIn(attributes ?? {}),
  );
  const lost: Commented[] = [];
  let [old, at] = [0, 0];
  const compare = (count: number) => {
    for (const end = old + count; old < end; old++, at++) {
      const now = has[at];
      const missing = had[old].filter(id => !now.includes(id) && known(id));
      if (!missing.length) continue;
      const threads = [...now, ...missing];
      const last = lost.at(-1);
      if (last && last.at + last.length === at && last.threads.join() === threads.join()) last.length++;
      else lost.push({ at, length: 1, threads });
    }
  };
  for (const { retain = 0, insert = '', delete: gone = 0 } of delta) {
    compare(retain);
    old += gone;
    at += typeof insert === 'string' ? insert.length : 1;
  }
  // What follows the last change isn't told.
  compare(Math.min(had.length - old, has.length - at));
  return lost;
}

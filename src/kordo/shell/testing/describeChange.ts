import type { EditorState } from 'prosemirror-state';
import { describeNote } from './describeNote';

/** The whole note, with the formats of what is written next, and without what is new each time. */
export const describeState = (state: EditorState): string => {
  const next = state.storedMarks?.map(({ type }) => type.name).join();
  return describeNote(state).replace(/[\da-f]{8}-[\da-f-]{27}/g, 'ID') + (next ? ` then ${next}` : '');
};

/** What has come in the place of what, with a little of what stands before it. */
export function describeChange(before: string, after: string): string {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let end = 0;
  while (end < most - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  const gone = before.slice(start, before.length - end);
  const shown = gone.length < 40 ? gone : `${gone.length} letters`;
  return `${before.slice(Math.max(start - 12, 0), start)}[${shown}] [${after.slice(start, after.length - end)}]`;
}

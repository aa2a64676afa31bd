import { useSyncExternalStore } from 'react';
import { CommentDrafts } from '../../../common/collab/CommentDrafts';
import { editorStore } from '../../base/store/editorStore';
import type { Contact } from '../../base/store/slices/sidebars/commentRecords';
import type { ThreadInfo } from '../comments/threadRecords';

/** A comment that is being written, and whom its writer has picked to mention. */
export interface Draft {
  text: string;
  picked: readonly Contact[];
}

/** What isn't sent yet outlasts its field, and the note's page: the caret moves on, a thread is resolved. */
const draftsOfNote = () => {
  const { noteInformation, user } = editorStore.getState();
  return new CommentDrafts<Draft>(`${noteInformation.guid} ${user.userID ?? ''}`);
};

const hearers = new Set<() => void>();
let changes = 0;

export const draftOf = (key: string): Draft | undefined => draftsOfNote().get(key);

export function keepDraft(key: string, draft: Draft): void {
  const drafts = draftsOfNote();
  const wasBlank = !drafts.has(key);
  if (draft.text) drafts.set(key, draft);
  else drafts.delete(key);
  if (wasBlank === !draft.text) return;
  changes++;
  for (const hear of hearers) hear();
}

/** Has a component follow which fields hold something. */
export const useDrafts = (): number =>
  useSyncExternalStore(
    hear => {
      hearers.add(hear);
      return () => void hearers.delete(hear);
    },
    () => changes,
  );

/** The fields of a thread: for an answer, and for each comment that is corrected. */
const fieldsOf = ({ guid, comments }: ThreadInfo): string[] => [
  guid,
  ...(comments ?? []).map(comment => `edit ${comment.guid}`),
];

export function isAnswered(thread: ThreadInfo): boolean {
  const drafts = draftsOfNote();
  return fieldsOf(thread).some(field => drafts.has(field));
}

/** Who deletes a thread is done with what was begun in it. */
export function giveUpAnswers(thread: ThreadInfo): void {
  for (const field of fieldsOf(thread)) keepDraft(field, { text: '', picked: [] });
}

/** Those of the picked whose names still stand in the text. "@Ann Lee" doesn't name "Ann". */
export function mentionedIn({ text, picked }: Draft): Contact[] {
  let rest = text;
  const named = new Set<string>();
  const names = picked.flatMap(({ nickname }) => nickname || []).sort((a, b) => b.length - a.length);
  for (const name of names) {
    const parts = rest.split(`@${name}`);
    const endsWord = (next: string) => !/\w$/.test(name) || !/^\w/.test(next);
    if (parts.slice(1).some(endsWord)) named.add(name);
    rest = parts.join(' ');
  }
  const mentioned = picked.filter(({ nickname }) => named.has(nickname));
  return [...new Map(mentioned.map(contact => [String(contact.userId), contact])).values()];
}

/** Whom a corrected comment mentions: also those whom it had called by names that this page doesn't know (any more). */
export function mentionedStill(before: Draft, named: readonly Contact[]): Contact[] {
  const known = new Set([...mentionedIn(before), ...named].map(({ userId }) => String(userId)));
  return [...named, ...before.picked.filter(({ userId }) => !known.has(String(userId)))];
}

import { useSyncExternalStore } from 'react';
import { noteLives } from '../../base/editor/noteLives';
import type { Contact } from '../../base/store/slices/sidebars/commentRecords';
import type { ThreadInfo } from '../comments/threadRecords';

/** A comment that is being written, and whom its writer has picked to mention. */
export interface Draft {
  text: string;
  picked: readonly Contact[];
}

/** What isn't sent yet outlasts its field: the caret moves on, the panel closes, a thread is resolved. */
export const drafts = new Map<string, Draft>();

noteLives.onEveryEnd(() => drafts.clear());

const hearers = new Set<() => void>();

export function keepDraft(key: string, draft: Draft): void {
  if (draft.text) drafts.set(key, draft);
  else drafts.delete(key);
  for (const hear of hearers) hear();
}

/** Has a component follow which fields hold something. */
export const useDraftKeys = (): string =>
  useSyncExternalStore(
    hear => {
      hearers.add(hear);
      return () => void hearers.delete(hear);
    },
    () => [...drafts.keys()].join(),
  );

export const isAnswered = ({ guid, comments }: ThreadInfo): boolean =>
  drafts.has(guid) || !!comments?.some(comment => drafts.has(`edit ${comment.guid}`));

/** Those of the picked whose names still stand in the text. "@Ann Lee" doesn't name "Ann". */
export function mentionedIn({ text, picked }: Draft): Contact[] {
  let rest = text;
  const named = new Set<string>();
  const names = picked.map(({ nickname }) => nickname).sort((a, b) => b.length - a.length);
  for (const name of names) {
    const parts = rest.split(`@${name}`);
    const endsWord = (next: string) => !/\w$/.test(name) || !/^\w/.test(next);
    if (parts.slice(1).some(endsWord)) named.add(name);
    rest = parts.join(' ');
  }
  const mentioned = picked.filter(({ nickname }) => named.has(nickname));
  return [...new Map(mentioned.map(contact => [String(contact.userId), contact])).values()];
}

import { Map as SharedMap } from 'yjs';
import type { CommentRecord } from '../base/editor/CommentingState';
import { getColor, getInitial, textIn } from './user';

/** The `comments` map of the shared document: one entry for each comment, by id. */
export type SharedComments = SharedMap<unknown>;

export function entryOf(shared: SharedComments, id: string): SharedMap<unknown> | undefined {
  const entry = shared.get(id);
  return entry instanceof SharedMap ? entry : undefined;
}

/** Null for a comment that the service hasn't taken yet, or that is removed. */
export function read(shared: SharedComments, id: string): CommentRecord | null {
  const entry = entryOf(shared, id);
  if (entry?.get('saved') !== true || entry.get('active') !== true) return null;
  const text = (key: string) => textIn(entry, key);
  const name = text('tmpPrettyName') ?? '';
  return {
    id,
    parentId: text('parent_comment_guid') || null,
    userId: text('creator_info') ?? '',
    name,
    initial: getInitial(name),
    color: getColor(name),
    created: Number(text('created_time')),
    updated: Number(text('last_updated_time')),
    resolved: text('status') === 'resolved',
    removed: false,
    text: (text('content') ?? '').trim(),
    saved: true,
    editable: false,
    selectedText: text('selection_string'),
  };
}

/** An entry as this page writes it. */
interface SharedCommentEntry {
  parent_comment_guid: string | null;
  status: 'resolved' | 'open';
  creator_info: string;
  content: string;
  selection_string: string | undefined;
  created_time: number;
  last_updated_time: number;
  tmpPrettyName: string;
  saved: boolean;
  active: boolean;
}

const valuesOf = (record: CommentRecord): SharedCommentEntry => ({
  parent_comment_guid: record.parentId,
  status: record.resolved ? 'resolved' : 'open',
  creator_info: record.userId,
  content: record.text,
  selection_string: record.selectedText ?? undefined,
  created_time: record.created,
  last_updated_time: record.updated,
  tmpPrettyName: record.name,
  saved: Boolean(record.saved),
  active: !record.removed,
});

/** A value that stays isn't written again: it would undo what somebody else changes at the same time. */
export function write(shared: SharedComments, record: CommentRecord): void {
  shared.doc!.transact(() => {
    const entry = entryOf(shared, record.id) ?? shared.set(record.id, new SharedMap<unknown>());
    for (const [key, value] of Object.entries(valuesOf(record)))
      if (!entry.has(key) || !Object.is(entry.get(key), value)) entry.set(key, value);
  });
}

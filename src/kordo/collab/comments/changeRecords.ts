/*
 * Turns the Yjs events of the three root maps into records on a transaction's origin: what is new,
 * and which properties of which threads and comments have changed. `recordChanges` joins each
 * event's path with the changed key, then hands added shared types to `addType` and plain values
 * to `changeField`. The length of that joined path tells a thread, a comment and a field apart.
 * Objects are looked up through the reader when the record is made, and removed keys leave no
 * record.
 */
import { type AbstractType, Array as SharedArray, Map as SharedMap, type YEvent } from 'yjs';
import type { CommentEntry, CommentThread } from './commentAccessors';
import { commentFields, fieldName, threadFields } from './commentFields';
import type { CommentChangeOrigin } from './commentOrigin';

export type RootName = 'threads' | 'comments' | 'mentions';

/** What a record needs of the document's owner. */
interface Reader {
  getThread(guid: string): CommentThread | undefined;
  getComment(threadGuid: string, commentGuid: string): CommentEntry | undefined;
}

/**
 * Keeps one list entry per guid and gathers the property names beside it. If a thread's status and
 * resolver both change, the thread is listed once and its set holds two names.
 */
function note<T extends { guid: string }>(
  list: T[],
  properties: Map<string, Set<string>>,
  changed: T,
  property: string,
): void {
  const { guid } = changed;
  if (!list.some(known => known.guid === guid)) list.push(changed);
  const names = properties.get(guid) ?? new Set();
  properties.set(guid, names.add(property));
}

function mentionsIn(origin: CommentChangeOrigin, threadGuid: string, commentGuid: string, ids: unknown[]) {
  origin.new.mentions ??= [];
  for (const to of ids) origin.new.mentions.push({ threadGuid, commentGuid, to: to as number });
}

/** A map or list that has joined the document. */
function addType(
  origin: CommentChangeOrigin,
  root: RootName,
  [threadGuid, commentGuid, ...deeper]: string[],
  value: unknown,
  reader: Reader,
): void {
  // The path holds at most a thread and a comment guid here; types that lie deeper are fields'
  // contents and are not recorded.
  if (deeper.length) return;
  const { new: added } = origin;
  const addComment = (guid: string) => {
    const comment = reader.getComment(threadGuid, guid);
    if (comment) added.comments.push(comment);
  };
  if (root === 'threads' && commentGuid === undefined) {
    const thread = reader.getThread(threadGuid);
    if (thread) added.threads.push(thread);
  } else if (root === 'comments') {
    // Yjs fires no event for a type made in the same transaction as its parent. When a thread's
    // whole map of comments arrives at once, its comments are therefore read from the map itself.
    if (commentGuid !== undefined) addComment(commentGuid);
    else if (value instanceof SharedMap) for (const guid of value.keys()) addComment(guid);
  } else if (root === 'mentions') {
    if (value instanceof SharedArray) mentionsIn(origin, threadGuid, commentGuid, value.toArray());
    else if (value instanceof SharedMap)
      for (const [guid, ids] of value.entries())
        if (ids instanceof SharedArray) mentionsIn(origin, threadGuid, guid, ids.toArray());
  }
}

function changeField(
  { updated }: CommentChangeOrigin,
  root: RootName,
  path: string[],
  reader: Reader,
  isReplaced: boolean,
): void {
  const key = path.at(-1)!;
  const [threadGuid, commentGuid] = path;
  // A thread's field has the path [thread, field], a comment's field [thread, comment, field];
  // other lengths are passed over.
  if (root === 'threads' && path.length === 2) {
    const thread = reader.getThread(threadGuid);
    const name = fieldName(threadFields, key);
    if (thread && name) note(updated.threads, updated.threadChangedProperties, thread, name);
    else if (!thread && isReplaced) throw new Error(`Updated thread object cannot be found: ${threadGuid}`);
  } else if (root === 'comments' && path.length === 3) {
    const comment = reader.getComment(threadGuid, commentGuid);
    const name = fieldName(commentFields, key);
    if (comment && name) note(updated.comments, updated.commentChangedProperties, comment, name);
    else if (!comment && isReplaced)
      throw new Error(`Updated comment object cannot be found: ${threadGuid}:${commentGuid}`);
  }
}

/** Writes into the transaction's origin what one of the three maps has seen change. */
export function recordChanges(
  root: RootName,
  events: YEvent<AbstractType<unknown>>[],
  origin: CommentChangeOrigin,
  reader: Reader,
): void {
  for (const event of events) {
    // The path starts below the root map, so an event on the root itself has an empty one and the
    // key alone is the thread's guid.
    const path = event.path.map(String);
    if (event.target instanceof SharedMap) {
      for (const [key, { action }] of event.changes.keys) {
        if (action === 'delete') continue;
        const value = event.target.get(key);
        const where = [...path, key];
        const isType = value instanceof SharedMap || value instanceof SharedArray;
        if (isType && action === 'add') addType(origin, root, where, value, reader);
        else if (!isType) changeField(origin, root, where, reader, action === 'update');
      }
    } else if (root === 'mentions' && path.length === 2) {
      // Only the inserted pieces of a list's delta carry an array; kept and deleted stretches are
      // skipped.
      for (const { insert } of event.changes.delta)
        if (Array.isArray(insert)) mentionsIn(origin, path[0], path[1], insert);
    }
  }
}

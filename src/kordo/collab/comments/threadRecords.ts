/*
 * Turns the threads and comments of the shared comment document into plain records, and answers
 * what may still be added to them. The reading starts at delegatorOfNote, which throws in an
 * ordinary note and may give undefined in a real-time one; most callers then go on as if there
 * were no threads. toThreadInfo joins a thread with its visible comments and their authors'
 * contacts, getThreadInfoList does so for the threads that aren't deleted, and the sorting and
 * filtering functions work on the resulting records.
 */
import type { EditorState } from 'prosemirror-state';
import { localStore } from '../../../common/storage/localStore';
import { editorStore } from '../../base/store/editorStore';
import type { CommentInfo, ThreadRecord } from '../../base/store/slices/sidebars/commentRecords';
import type { CollabBinding } from '../binding/CollabBinding';
import type { DisplacedPosition } from '../binding/relativePositionMapping';
import type { AtMentions, CommentEntry, CommentThread } from './commentAccessors';
import { decodeQuote } from './commentCodecs';
import type { commentingDelegator } from './commentDocument';
import { CommentStatus, ThreadStatus } from './commentStatus';
import { contactsCache } from './contactsCache';
import { decodeRange } from './rangePositions';

export interface ThreadInfo extends ThreadRecord {
  /** Its anchors; never sent to the host. */
  range?: (DisplacedPosition | null)[];
}

/**
 * A missing, unreadable or zero entry gives the usual limit. The limits are read once, when the
 * module loads, so a changed entry counts only after a reload.
 */
const storedLimit = (name: string, usual: number) =>
  Number.parseInt(localStore.getItem(name) ?? '', 10) || usual;

export const threadLimit = storedLimit('threadLimit', 500);
export const threadCommentLimit = storedLimit('threadCommentLimit', 50);

/** Fails in a note that isn't a real-time note. */
export function delegatorOfNote(): commentingDelegator | undefined {
  const { realtime } = editorStore.getState().noteInformation;
  if (!realtime) throw new Error('the note is no real-time note');
  return realtime.commentingDelegator as commentingDelegator | undefined;
}

/** NaN when the host gave none. */
export const currentUserId = (): number =>
  Number.parseInt(String(editorStore.getState().user.userID ?? ''), 10);

const byCreation = (a: { createTime: number }, b: { createTime: number }) =>
  (a.createTime || 0) - (b.createTime || 0);
const refused = 2;

/** What waits for the audit, or was refused, is seen by its author only. */
function isShown({ author, status, auditStatus, isMadeHere }: CommentEntry): boolean {
  if (status === CommentStatus.DELETED) return false;
  const user = currentUserId();
  // All whom the host gives no id write under the same one.
  const isOwn = Number.isNaN(user) ? isMadeHere : author === user;
  // A NaN audit status means that there is no result yet; others see the comment once it has a
  // status other than 2.
  return isOwn || !(Number.isNaN(auditStatus) || auditStatus === refused);
}

function toCommentInfo(comment: CommentEntry, mentions: AtMentions | null): CommentInfo {
  const { guid, text, author, createTime, updateTime, status, auditStatus, version, threadGuid } = comment;
  const { nickname, avatarUrl } = contactsCache.getContact(author);
  const info: CommentInfo = {
    guid,
    text,
    author,
    createTime,
    updateTime,
    status,
    auditStatus: [0, 1, 2].includes(auditStatus) ? auditStatus : 1,
    version,
    nickname,
    avatarUrl,
  };
  if (mentions)
    info.mentions = mentions.known(threadGuid, guid).map(({ to }) => ({ ...contactsCache.getContact(to) }));
  return info;
}

/**
 * A negative commentLimit leaves comments null and the count 0, and 0 means no limit. The count is
 * taken before the cut: with a limit of 2 and five visible comments, commentCount is 5 and
 * comments holds the two oldest. Unless includeAll is set, deleted comments and those hidden from
 * this user are left out of both.
 */
export function toThreadInfo(
  thread: CommentThread,
  commentLimit = 0,
  mentions: AtMentions | null = null,
  includeAll = false,
): ThreadInfo {
  const { guid, resolver, status, auditStatus } = thread;
  const quote = decodeQuote(thread.quote);
  let comments: CommentInfo[] | null = null;
  let commentCount = 0;
  if (commentLimit >= 0) {
    const shown = (delegatorOfNote()?.getComments(guid) ?? []).filter(
      comment => includeAll || isShown(comment),
    );
    commentCount = shown.length;
    const kept = shown.sort(byCreation).slice(0, commentLimit || undefined);
    comments = kept.map(comment => toCommentInfo(comment, mentions));
  }
  return {
    guid,
    resolver: Number.isNaN(resolver) ? null : resolver,
    quoteType: quote.type,
    quote: quote.text,
    status,
    auditStatus: auditStatus === 0 ? 0 : 1,
    comments,
    commentCount,
  };
}

/**
 * A thread without a visible comment is left out, so a negative commentLimit gives an empty list.
 * Pass a binding to decode the ranges with it instead of the one in the state.
 */
export function getThreadInfoList(
  state: EditorState,
  commentLimit = 0,
  { range = false, atMention = false } = {},
  binding: CollabBinding | null = null,
  includeAll = false,
): ThreadInfo[] {
  const delegator = delegatorOfNote();
  if (!delegator) return [];
  const mentions = atMention ? delegator.getAtMentions() : null;
  return delegator
    .getThreads()
    .filter(({ status }) => status !== ThreadStatus.DELETE)
    .map(thread => {
      const info = toThreadInfo(thread, commentLimit, mentions, includeAll);
      if (range) info.range = decodeRange(state, thread.range, binding);
      return info;
    })
    .filter(({ comments }) => comments?.length);
}

const firstTime = ({ comments }: ThreadInfo) => comments?.[0]?.createTime || 0;

/** Orders the list in place; threads without comments leave it. */
export function sortThreadsByFirstComment(list: ThreadInfo[]): ThreadInfo[] {
  // Runs backwards, so that removing an entry doesn't make the loop skip the next one. The
  // comments are sorted here because firstTime takes the first of them as the oldest.
  for (let i = list.length - 1; i >= 0; i--) {
    if (list[i].comments?.length) list[i].comments?.sort(byCreation);
    else list.splice(i, 1);
  }
  return list.sort((a, b) => firstTime(a) - firstTime(b));
}

export function filterUnresolvedThreads(list: readonly ThreadInfo[]): ThreadInfo[] {
  // The list is new but its records are not: the caller's open threads lose their deleted comments
  // too. A thread left with none is then dropped by the sorting.
  const open = list.filter(({ status }) => status !== ThreadStatus.RESOLVED);
  for (const thread of open)
    thread.comments = (thread.comments ?? []).filter(({ status }) => status !== CommentStatus.DELETED);
  return sortThreadsByFirstComment(open);
}

/**
 * An unknown guid counts as not deleted.
 */
export const isThreadDeleted = (guid = ''): boolean =>
  delegatorOfNote()?.getThread(guid)?.status === ThreadStatus.DELETE;

export const countThreads = (): number =>
  (delegatorOfNote()?.getThreads() ?? []).filter(({ status }) => status !== ThreadStatus.DELETE).length;

/** Comments on a note that the service hasn't taken would go with the page. */
export const hasListeners = (): boolean => (delegatorOfNote()?.upload ?? 'sent') === 'sent';

export function canCreateThread(): boolean {
  const { realtime, editable } = editorStore.getState().noteInformation;
  // Has to come before the count, since delegatorOfNote throws without realtime. Only an explicit
  // false forbids editing; undefined allows it.
  if (!realtime || editable === false) return false;
  return hasListeners() && countThreads() < threadLimit;
}

export const countComments = (threadGuid: string): number =>
  (delegatorOfNote()?.getComments(threadGuid) ?? []).filter(({ status }) => status !== CommentStatus.DELETED)
    .length;

export function sortThreadIdsByCreateTime(ids: readonly string[]): string[] {
  // Nothing to compare, so the note isn't asked, and this works in an ordinary note too.
  if (ids.length < 2) return [...ids];
  const delegator = delegatorOfNote();
  if (!delegator) return [];
  // The comment that opens a thread is looked up under the thread's own id. A thread where it
  // isn't found counts as 0 and comes first.
  const timeOf = (id: string) => delegator.getComment(id, id)?.createTime || 0;
  return [...ids].sort((a, b) => timeOf(a) - timeOf(b));
}

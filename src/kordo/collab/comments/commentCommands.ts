/*
 * Defines the commands with which a host or the editor's own interface reads and changes the
 * comments of a note. `exec`, `change` and `query` wrap plain functions into command modules, so
 * the functions themselves hold just the checks and the work. A command that writes checks what it
 * was given, changes the comment document through the delegator and, where users are mentioned,
 * notifies the host. A thread shares its guid with its first comment: `addThread` sets this up and
 * `deleteComment` depends on it. The remaining commands convert positions, fill the store or open
 * the comment bar.
 */
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import type { CommandModule, CommandModules } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { asUnshownChange } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import {
  hideSelectMenu,
  setCommentContacts,
  setCommentSabrotelAllContacts,
  setComments,
  setCommentYSelectionData,
  showOneNavbarAndHideOthers,
  updateRealtime,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import type { CommentedSelection, Contact } from '../../base/store/slices/sidebars/commentRecords';
import { storeSelectors } from '../../base/store/storeSelectors';
import { base64ToBytes, bytesToBase64 } from '../../base/text/base64';
import { leaveText } from '../../base/writer/leaveSelection';
import { realtimeLayer } from '../realtimeLayer.carried';
import { commentManager } from './CommentManager';
import { markQuotedRange, QuoteIsGone, setBlockComment } from './commentAnchors';
import { encodeQuote } from './commentCodecs';
import type { commentingDelegator } from './commentDocument';
import { canCommentSelection, ySelectionCommand } from './commentSelection';
import { CommentStatus, ThreadStatus } from './commentStatus';
import { contactsCache } from './contactsCache';
import { quoteNow } from './lockedQuotes';
import { bindingOf, decodeRange } from './rangePositions';
import { findThread, scrollToThread } from './scrollToThread';
import {
  canCreateThread,
  countComments,
  countThreads,
  currentUserId,
  delegatorOfNote,
  filterUnresolvedThreads,
  getThreadInfoList,
  hasListeners,
  isThreadDeleted,
  sortThreadsByFirstComment,
  threadCommentLimit,
  toThreadInfo,
} from './threadRecords';

const log = getLogger('comments');

/**
 * Ids may come as text or as numbers; the commands turn them into numbers in the host's own
 * objects before these are sent back.
 */
interface MentionUser {
  userId: number | string;
  [field: string]: unknown;
}

/** What a host is meant to send with these commands; each reads its own fields. */
interface Given {
  threadId?: string;
  commentId?: string;
  text?: string;
  atMentionUsers?: MentionUser[];
  range?: ArrayLike<number>;
  quote?: { type: string; text?: string };
  notifyClient?: boolean;
  threads?: unknown;
  type?: unknown;
  commentLimit?: number;
}

/** A dry run answers like a run that would work: these commands check what they are given when they run. */
const exec = (
  run: (value: Given, view: EditorView) => boolean,
): Pick<CommandModule<Given>, 'execCommand'> => ({
  // Without `dispatch` the call is a dry run and `run` is not reached. A missing value becomes an
  // empty object, so the commands can destructure it and test single fields.
  execCommand: ({ value, dispatch, view }) =>
    dispatch ? run(value ?? {}, view) : storeSelectors.isNoteShared(),
});

/** Whom the host lets only read the note changes nothing of what is said about it either. */
const isReadOnly = () => editorStore.getState().noteInformation.editable === false || !hasListeners();

/** Without a connection only this page has what was said, and the host's copy once it is told. */
const tellHost = (view: EditorView) => view.dispatch(asUnshownChange(view.state.tr));

/**
 * Adds two things to `exec`: a read-only note is refused before `run` starts, and the host is told
 * only after `run` has answered true. A refusal or a thrown error leaves the host untold.
 */
const change = (run: (value: Given, view: EditorView) => boolean) =>
  exec((value, view) => {
    if (isReadOnly() || !run(value, view)) return false;
    tellHost(view);
    return true;
  });

const query = (answer: (value: Given, view: EditorView) => unknown): CommandModule<Given> => ({
  queryCommandValue: ({ value, view }) => answer(value ?? {}, view),
});

/** Fails where the note has no comment document. */
function comments(): commentingDelegator {
  // Commands that call this throw without a comment document, whereas those that use
  // `delegatorOfNote` directly answer false or something empty.
  const delegator = delegatorOfNote();
  if (!delegator) throw new Error('the note has no comments');
  return delegator;
}

function mention(
  delegator: commentingDelegator,
  users: MentionUser[],
  threadGuid: string,
  commentGuid: string,
) {
  for (const user of users) {
    // Writes the number back into the given object, so '42' is stored as 42 and `tellMentioned`
    // later sends 42 as well.
    user.userId = Number(user.userId);
    delegator.newAtMention({ threadGuid, commentGuid, to: user.userId });
  }
}

const tellMentioned = (mentions: MentionUser[]) => HostNotifier.send('commentAtMentions', { mentions });

/**
 * First secures the place in the note, then writes the thread, so a quote that is gone leaves no
 * thread behind. A text quote gets a mark that carries the guid; any other quote is tied to its
 * block by an anchor. It needs a text or at least one mention.
 */
const addThread = exec(({ text = '', atMentionUsers = [], range, quote }, view) => {
  const delegator = delegatorOfNote();
  if (!delegator || !canCreateThread() || !range || !quote) return false;
  if (!text && !atMentionUsers.length) return false;
  const guid = crypto.randomUUID();
  const now = Date.now();
  let anchor: number[] = Array.from(range);
  if (quote.type === 'text') {
    view.dispatch(markQuotedRange(view.state, anchor, { id: guid, status: ThreadStatus.CREATED }));
    // While an older version is on show, the note takes no mark: nobody would find the thread.
    if (!findThread(view.state.doc, guid)) return false;
    // The mark just set now shows where the thread is, so the thread is stored with an empty
    // range.
    anchor = [];
  } else {
    // Each part of a range starts with its length, so this keeps the first part alone: of [3, a,
    // b, c, 2, d, e] the first 1 + 3 = 4 numbers remain. The check that follows works on a
    // transaction that is not dispatched; it tries the place without changing the note.
    anchor = anchor.slice(0, 1 + anchor[0]);
    // It may have gone, or to another place, while the comment was written: nobody would see that.
    if (!setBlockComment(view.state.tr, decodeRange(view.state, anchor)[0], guid, false))
      throw new QuoteIsGone('the quoted block is gone');
  }
  const quoted = quoteNow(view.state, guid, anchor, quote.text ?? '');
  // Mentions and thread go into one transaction, so observers find the mentions already there when
  // the new thread is reported.
  delegator.transact(() => {
    mention(delegator, atMentionUsers, guid, guid);
    const first = {
      guid,
      threadGuid: guid,
      author: currentUserId() || -1,
      text,
      status: CommentStatus.CREATED,
      createTime: now,
      updateTime: now,
      version: 1,
    };
    // The quote's type goes before its text with a length byte: type 'text' with the words 'Hi'
    // makes 1 + 4 + 2 = 7 bytes.
    delegator.newThread(first, anchor, encodeQuote(quote.type, quoted));
  }, 'LOCAL');
  if (atMentionUsers.length) tellMentioned(atMentionUsers);
  scrollToThread(view, guid, true);
  return true;
});

/**
 * Refuses a thread that is unknown here, deleted or full. The limit counts what is there before
 * the reply: with `threadCommentLimit` comments present, no further one is taken.
 */
const replyThread = change(({ threadId, text = '', atMentionUsers = [] }) => {
  const delegator = delegatorOfNote();
  // A host may know of a thread that hasn't come yet. Its comments would be lost to those that are written without them.
  if (!delegator || !threadId || !delegator.threadExists(threadId)) return false;
  // Nobody would see what is said in one that is gone.
  if (isThreadDeleted(threadId) || countComments(threadId) >= threadCommentLimit) return false;
  const guid = crypto.randomUUID();
  const now = Date.now();
  delegator.transact(() => {
    delegator.newComment({
      guid,
      author: currentUserId() || -1,
      text,
      status: CommentStatus.CREATED,
      threadGuid: threadId,
      createTime: now,
      updateTime: now,
      version: 1,
    });
    mention(delegator, atMentionUsers, threadId, guid);
  }, 'LOCAL');
  if (atMentionUsers.length) tellMentioned(atMentionUsers);
  return true;
});

const editComment = change(({ threadId, commentId, text = '', atMentionUsers = [] }) => {
  if (!threadId || !commentId || !(text || atMentionUsers.length)) return false;
  const delegator = comments();
  const comment = delegator.getComment(threadId, commentId);
  if (!comment || isThreadDeleted(threadId)) return false;
  // Brings the mentions in line with the given list, and only for the comment's own author. With 7
  // and 9 stored and '9' and 12 given, 12 is added, 7 is deleted and 9 stays as it is.
  if (comment.author === currentUserId()) {
    const mentions = delegator.getAtMentions();
    // This array is a copy made before anything is added, so the deletions below can walk it while
    // the shared list changes.
    const known = mentions.get(threadId, commentId);
    const users: MentionUser[] = atMentionUsers;
    // Compared as text, because a host may send '9' where 9 is stored; otherwise it would be added
    // a second time.
    const added = users.filter(({ userId }) => !known.some(({ to }) => String(to) === String(userId)));
    mention(delegator, added, threadId, commentId);
    // `mention` has converted only the added users; this does the same for those who were
    // mentioned before, as the whole list is sent.
    for (const user of users) user.userId = Number(user.userId);
    for (const old of known)
      if (!users.some(({ userId }) => String(userId) === String(old.to))) mentions.delete(old);
    tellMentioned(users);
  }
  delegator.updateComment({
    text,
    updateTime: Date.now(),
    guid: commentId,
    threadGuid: threadId,
    version: 1,
  });
  return true;
});

/** Gives a thread another status. */
const threadStatus = (status: number, resolver: () => number | null) =>
  change(({ threadId }) => {
    if (!threadId) return false;
    // Who has it open still may not have seen that it was deleted: all would read it again.
    if (status === ThreadStatus.RESOLVED && isThreadDeleted(threadId)) return false;
    // `resolver` is a function so that the user is looked up when the command runs, not when this
    // module loads.
    comments().updateThread({ guid: threadId, resolver: resolver(), status });
    return true;
  });

const removeThread = threadStatus(ThreadStatus.DELETE, () => null);

/**
 * Running it marks the thread as deleted; querying it tells whether the thread is deleted.
 */
const deleteThread: CommandModule<Given> = {
  ...removeThread,
  ...query(({ threadId }) => isThreadDeleted(threadId)),
};

const deleteComment: CommandModule<Given> = {
  // Does its own dry run, read-only check and host notice instead of using `change`, since it
  // needs the full command arguments to pass them on to `removeThread`.
  execCommand({ name, value, state, dispatch, view, editor }) {
    if (!dispatch) return storeSelectors.isNoteShared();
    const { threadId, commentId } = value ?? {};
    if (isReadOnly() || !threadId || !commentId || !comments().getComment(threadId, commentId)) return false;
    // The thread's first comment has its guid, whatever order the document gives them in.
    if (commentId === threadId) {
      // The warning says that the first comment is being deleted and that `deleteThread` is the
      // command for this. The call then goes on as that command, which checks and tells the host
      // itself.
      log.warn('正在尝试删除第一条评论，请使用deleteThread接口');
      return removeThread.execCommand?.({ name, value, state, dispatch, view, editor });
    }
    comments().updateComment({ guid: commentId, threadGuid: threadId, status: CommentStatus.DELETED });
    tellHost(view);
    return true;
  },
  ...query(
    ({ threadId = '', commentId = '' }) =>
      delegatorOfNote()?.getComment(threadId, commentId)?.status === CommentStatus.DELETED,
  ),
};

const getThread = query(({ threads }) => {
  const delegator = delegatorOfNote();
  if (!Array.isArray(threads) || !delegator) return [];
  // Guids without a thread are dropped, so the answer can be shorter than the list asked for.
  return threads.flatMap(guid => {
    const thread = delegator.getThread(guid);
    return thread ? [toThreadInfo(thread, 0, delegator.getAtMentions())] : [];
  });
});

function threadLists({ type, commentLimit = 0 }: Given, view: EditorView) {
  const list = getThreadInfoList(view.state, commentLimit, { atMention: true });
  if (!Array.isArray(type)) return {};
  const undeleted = type.includes('undeleted') ? sortThreadsByFirstComment(list) : undefined;
  // Each list has records of its own: filtering one would take comments from the others.
  const copy = () => (undeleted ?? list).map(thread => ({ ...thread }));
  // Only the requested lists appear as keys: `type` ['unresolved'] gives an object with
  // `unresolved` alone, and a `type` that is no array gives an empty one.
  return {
    ...(undeleted && { undeleted }),
    ...(type.includes('unresolved') && { unresolved: filterUnresolvedThreads(copy()) }),
    ...(type.includes('all') && { all: list }),
  };
}

const commentPosition: CommandModule = {
  execCommand: () => true,
  queryCommandValue({ state }) {
    const binding = bindingOf(state);
    if (!binding) throw new Error('the note is not shared yet');
    const { anchor, head } = binding.encodeSelection(state);
    // Base64 text is the form that `prosemirrorPos` takes back and resolves to positions in the
    // current document.
    return { anchor: bytesToBase64(anchor), head: bytesToBase64(head) };
  },
};

const prosemirrorPos: CommandModule<{ anchor?: unknown; head?: unknown }> = {
  queryCommandValue({ value, state }) {
    const { anchor, head } = value ?? {};
    const binding = bindingOf(state);
    // Answers false unless both ends are text and the note is bound to a shared document.
    if (typeof anchor !== 'string' || typeof head !== 'string' || !binding) return false;
    const resolve = (text: string) => binding.decodePosition(base64ToBytes(text)).absolutePosition;
    return { anchor: resolve(anchor), head: resolve(head) };
  },
};

const setContactMembers: CommandModule = {
  execCommand({ value, dispatch, view }) {
    if (!dispatch) return true;
    const { members = [], allMembers = [] }: { members?: Contact[]; allMembers?: Contact[] } = value ?? {};
    // The cache is filled on every platform; what follows concerns the desktop's store only.
    contactsCache.setContacts(members);
    if (!platform.getIsDesktop()) return true;
    // Only an explicit false shuts a contact out; one without `supportAt` can be mentioned. An
    // empty result is not dispatched, so the store keeps its earlier list.
    const mentionable = members.filter(({ supportAt }) => supportAt !== false);
    if (mentionable.length) dispatchToStore(setCommentContacts(mentionable));
    if (allMembers.length) dispatchToStore(setCommentSabrotelAllContacts(allMembers));
    if (!storeSelectors.isNoteShared()) return true;
    dispatchToStore(setComments(threadLists({ type: ['undeleted'] }, view)));
    commentManager.updateUIDisplayComment();
    return true;
  },
};

const triggerThreadEditor: CommandModule = {
  execCommand({ name, state, dispatch, view }) {
    // On phones the host has its own comment editor.
    if (!platform.getIsDesktop()) return true;
    const isShared = storeSelectors.isNoteShared();
    if (!dispatch || !isShared) return isShared;
    // The selection is read before `leaveText` is dispatched and before the bar opens, so it is
    // the one the user had when the command came.
    const ySelection = ySelectionCommand.queryCommandValue?.({ name, state, dispatch, view });
    // Without a field for it, the comment would be written over the words.
    if (!ySelection) dispatch(leaveText(state.tr));
    dispatchToStore(setCommentYSelectionData(ySelection as CommentedSelection | undefined));
    dispatchToStore(showOneNavbarAndHideOthers('comment'));
    // The bar of formats over the words would lie on the field, too.
    dispatchToStore(hideSelectMenu());
    return true;
  },
};

const convertRte: CommandModule = {
  execCommand({ dispatch }) {
    const { noteInformation, user } = editorStore.getState();
    const { guid, realtime } = noteInformation;
    // Without a service the note would wait for its own text.
    const isShared = realtime && delegatorOfNote()?.upload !== 'failed';
    // Conversion needs a guid, a signed-in user, a configured `rteUrl` and a note not yet shared.
    // A note marked realtime whose upload failed counts as not shared, so it can be converted
    // again.
    if (!guid || !user.authToken || isShared || !editorConfig.getConfig().rteUrl) return false;
    if (!dispatch) return true;
    dispatchToStore(updateRealtime({ convertToRTE: true, ...realtimeLayer().createSharedNote(guid) }));
    return true;
  },
};

export const commentCommands: CommandModules = {
  addThread,
  getThread,
  ySelection: ySelectionCommand,
  getThreadList: query(threadLists),
  commentPosition,
  prosemirrorPos,
  deleteThread,
  deleteComment,
  editComment,
  reOpenThread: threadStatus(ThreadStatus.CREATED, () => null),
  replyThread,
  resolveThread: threadStatus(ThreadStatus.RESOLVED, currentUserId),
  scrollToThreadBlock: exec(
    ({ threadId, notifyClient }, view) => !!threadId && scrollToThread(view, threadId, notifyClient),
  ),
  setContactMembers,
  comment: {
    queryCommandEnabled: ({ view }) => canCommentSelection(view),
  },
  threadCount: query(() => countThreads()),
  threadState: query(({ threadId = '' }, view) => {
    // An unknown thread gets the same answer as a deleted one. For a known thread `quoteInNote` is
    // looked up separately, as its quote may have left the note while the thread lives on.
    const thread = delegatorOfNote()?.getThread(threadId);
    return thread
      ? { status: thread.status, quoteInNote: findThread(view.state.doc, threadId) !== null }
      : { status: ThreadStatus.DELETE, quoteInNote: false };
  }),
  triggerThreadEditor,
  convertRte,
};

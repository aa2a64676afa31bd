/*
 * Ties the comment threads of a shared note to its editor, in both directions. Changes of the
 * comment document arrive through onCommentYDocUpdate and become marks and block attributes;
 * changes of the note arrive through apply, appendTransaction and the sync props, and tell threads
 * of locks and new places. commentManager holds the active threads and the list that is shown.
 * Work that needs the finished state waits in a microtask, and hasPassedOn carries news from
 * appendTransaction to the next view update.
 */
import type { Node } from 'prosemirror-model';
import { Plugin, type Transaction } from 'prosemirror-state';
import { AddMarkStep, RemoveMarkStep } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isLock, showsOthersChange, showsShared, showsVersion } from '../../base/editor/sharedMetas';
import { editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { commentManager } from './CommentManager';
import type { CommentThread } from './commentAccessors';
import {
  addRangeAnchor,
  applyThreadChanges,
  blockCommentsOf,
  type ChangedThread,
  computeDisplayedThreads,
  passThreadsOn,
} from './commentAnchors';
import { commentMarkView } from './commentMarkView';
import type { CommentChangeOrigin } from './commentOrigin';
import { getThreadIdsAtSelection } from './commentSelection';
import { ThreadStatus } from './commentStatus';
import { contactsCache } from './contactsCache';
import { followLocks, hideLocked } from './lockedQuotes';
import { bindingOf } from './rangePositions';
import { currentUserId, delegatorOfNote, toThreadInfo } from './threadRecords';

function rememberSelf(): void {
  const { avatar, formalName, displayName, email } = editorStore.getState().user;
  contactsCache.setContact({
    userId: currentUserId(),
    avatarUrl: avatar || '',
    nickname: formalName || displayName || '',
    email,
  });
}

const withRange = (thread: CommentThread): ChangedThread => ({
  ...toThreadInfo(thread),
  range: thread.range,
});

/** Brings the note in line with a change of the comment document. */
function followComments(view: EditorView, { new: added, updated }: CommentChangeOrigin): void {
  // Threads without a single comment to show put no mark into the note.
  const isSeen = ({ comments }: ChangedThread) => Boolean(comments?.length);
  const created = added.threads.map(withRange).filter(isSeen);
  const changed = updated.threads.map(withRange).filter(isSeen);
  // A change of the audit status can show or hide a comment while its thread isn't listed as
  // changed, so such threads are looked up and added below.
  const audited = updated.comments.filter(({ guid }) =>
    updated.commentChangedProperties.get(guid)?.has('auditStatus'),
  );
  for (const { threadGuid } of audited) {
    const thread = delegatorOfNote()?.getThread(threadGuid);
    if (!thread) continue;
    const info = withRange(thread);
    // A thread of which nothing may be seen any more looks closed.
    if (!info.commentCount && info.status !== ThreadStatus.DELETE) info.status = ThreadStatus.RESOLVED;
    changed.push(info);
  }
  const isLive = ({ status }: ChangedThread) =>
    status === ThreadStatus.CREATED || status === ThreadStatus.RESOLVED;
  // The second list takes deleted threads straight from the change, because isSeen has dropped
  // those whose comments are gone. A deleted thread that still has comments is in both.
  const deleted = [
    ...changed.filter(thread => !isLive(thread)),
    ...updated.threads.filter(({ status }) => status === ThreadStatus.DELETE),
  ];
  const binding = bindingOf(view.state);
  if (binding) applyThreadChanges(view, created, changed.filter(isLive), deleted);
  // Somebody may have locked the words before this thread was heard of, so the quotes of new
  // threads are checked against the locks in the note.
  if (binding?.putsRight && created.length && !showsVersion(view.state))
    hideLocked(view.state.doc, id => created.some(({ guid }) => guid === id));
  commentManager.updateDisplayComment();
}

/** Blocks that were written anew have new places: their threads learn them. */
function followMovedBlocks(view: EditorView, doc: Node, written: readonly Node[]): void {
  // Nodes are compared by identity, so `written` has to hold the very nodes that stand in `doc`.
  // Both walks end at text blocks, whose content is left out.
  const commented = new Set<Node>();
  const gather = (node: Node) => {
    if (blockCommentsOf(node).length) commented.add(node);
    if (!node.isTextblock) node.forEach(gather);
  };
  written.forEach(gather);
  if (!commented.size) return;
  doc.descendants((node, pos) => {
    if (commented.has(node))
      for (const { id } of blockCommentsOf(node)) if (id) addRangeAnchor(id, view, pos);
    return !node.isTextblock;
  });
}

function learnPlaces(view: EditorView): void {
  if (view.isDestroyed || !storeSelectors.isNoteShared() || showsVersion(view.state)) return;
  // The whole document counts as written here, so every commented block in it is looked at.
  if (bindingOf(view.state)?.putsRight) followMovedBlocks(view, view.state.doc, [view.state.doc]);
}

const changesFontSize = ({ steps }: Transaction) =>
  steps.some(
    step =>
      (step instanceof AddMarkStep || step instanceof RemoveMarkStep) && step.mark.type.name === 'fontsize',
  );

interface ThreadsAtCaret {
  selectionComments: string[];
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    comment: ThreadsAtCaret;
  }
}

/** Shows what is commented, and follows the user from thread to thread. */
export function commentPlugin(): Plugin<ThreadsAtCaret> {
  /** Threads have another block, whose place they have yet to learn. */
  let hasPassedOn = false;
  return new Plugin<ThreadsAtCaret>({
    key: pluginKeys.comment,
    state: {
      init: () => ({ selectionComments: [] }),
      apply(tr, value, before, state) {
        if (!storeSelectors.isNoteShared()) return value;
        const { from, to } = state.selection;
        // Both ends must have moved. A caret that goes from 5 to 8 counts; a selection that grows
        // from 5–5 to 5–8 keeps the threads it had.
        const isMoved = from !== before.selection.from && to !== before.selection.to;
        const isIgnored = tr.getMeta(pluginKeys.comment)?.ignoreSelectionChange;
        const isTyping = platform.getIsIos() && tr.docChanged;
        const isShown = showsShared(tr);
        if (tr.docChanged && !isShown) commentManager.updateDisplayComment();
        const isOwn = isLock(tr) || !!tr.getMeta(pluginKeys.ySync)?.isUndoRedoOperation;
        // The undo of a lock counts as one's own change here, too.
        if (tr.docChanged && (isOwn || isShown) && !showsVersion(before) && !showsVersion(state))
          queueMicrotask(() => {
            // apply runs before the view has the new state. By the time of the microtask
            // `binding.view.state` is the current one, and followLocks works on that.
            const binding = bindingOf(state);
            if (binding?.putsRight) followLocks(tr, isOwn, binding.view.state);
          });
        // What others write above moves the caret, but not the user to another thread.
        if (!isMoved || isIgnored || isTyping || isShown) return value;
        const selectionComments = getThreadIdsAtSelection(state);
        commentManager.setActiveComment(selectionComments);
        return { selectionComments };
      },
    },
    appendTransaction(transactions, before, state) {
      // This stands before the checks below, because the classes for the font size don't depend on
      // the note being shared.
      if (transactions.some(changesFontSize)) commentManager.updateCommentMark();
      if (!storeSelectors.isNoteShared() || before.doc === state.doc || showsOthersChange(state)) return null;
      const tr = passThreadsOn(transactions, before.doc, state);
      // appendTransaction can run several times before the view is updated. A later round without
      // a result must not wipe out an earlier one.
      hasPassedOn ||= !!tr;
      // One change outside the history is enough to keep the appended one out, too; otherwise an
      // undo would have a step of which the user knows nothing.
      const isUndoable = transactions.every(change => change.getMeta('addToHistory') !== false);
      return tr && !isUndoable ? tr.setMeta('addToHistory', false) : tr;
    },
    props: {
      markViews: {
        // A mark that is drawn anew gets the active threads at once, since the bus tells of them
        // only when they change.
        comment: (mark, view, inline) =>
          new commentMarkView(mark, view, inline, { selectedThreadIds: commentManager.getActiveComment() }),
      },
      handleClick(_view, _pos, { target }) {
        const openMark = '.vq-comment-text.open';
        // The walk goes from the innermost mark outwards, so the list starts with the mark nearest
        // to what was pressed. It is passed on even when empty.
        const pressed: string[] = [];
        // Several threads may be about the same words.
        for (
          let mark = (target as Element).closest(openMark);
          mark;
          mark = mark.parentElement!.closest(openMark)
        )
          pressed.push(mark.getAttribute('thread-id')!);
        commentManager.showPressed(pressed);
        return false;
      },
      onYFragmentSyncToDocBefore(view, tr, binding) {
        // The move is reported in the middle of a sync, so the places are learnt after it.
        const onMove = () => queueMicrotask(() => learnPlaces(view));
        commentManager.setDisplayComment(computeDisplayedThreads(view, tr, binding, onMove));
        return false;
      },
      threadState(id) {
        // There are three answers: undefined for a thread that isn't known or a note that isn't
        // shared, `deleted`, and `there`, which includes resolved threads.
        const thread = storeSelectors.isNoteShared() ? delegatorOfNote()?.getThread(id) : undefined;
        return thread && (thread.status === ThreadStatus.DELETE ? 'deleted' : 'there');
      },
      onCommentYDocUpdate(view, _update, _noteGuid, origin) {
        if (view) followComments(view, origin as CommentChangeOrigin);
        return false;
      },
      onDocUpdateToYFragmentDone(view, _doc, _type, doc, _mapping, written) {
        // The prop gives the new document itself, since the state of the view may not have it yet.
        followMovedBlocks(view, doc, written);
        return false;
      },
    },
    view(view) {
      // Without sharing there is nothing to update or to clear: `clear` is called only where
      // `setView` was.
      if (!storeSelectors.isNoteShared()) return {};
      commentManager.setView(view);
      rememberSelf();
      return {
        update({ state }, before) {
          // Only this page knows that a block which its undo has brought back is the one that was there.
          const isTakenBack = pluginKeys.yUndo.getState(state)?.undoManager.isTakingBack;
          // learnPlaces can write to the thread's range, so it runs after this update and reads
          // the state of the view afresh.
          if (hasPassedOn || (isTakenBack && state.doc !== before.doc))
            queueMicrotask(() => learnPlaces(view));
          // The flag is cleared in every update, so one passing on leads to one round of learning.
          hasPassedOn = false;
        },
        destroy: () => commentManager.clear(),
      };
    },
  });
}

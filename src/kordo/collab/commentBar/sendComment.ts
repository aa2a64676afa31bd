/*
 * Sends a comment command to the editor and turns a failure into a localized reason. A false
 * result and a thrown error both end as text for the caller, so nothing escapes to the field.
 */
import { getEditorInstance } from '../../base/editor/editorInstance';
import { kordoL10n } from '../../base/l10n/localizer';
import { commentManager } from '../comments/CommentManager';
import { QuoteIsGone } from '../comments/commentAnchors';
import {
  countComments,
  countThreads,
  isThreadDeleted,
  threadCommentLimit,
  threadLimit,
} from '../comments/threadRecords';

type Sending = 'addThread' | 'replyThread' | 'editComment';

/**
 * Called only after the command has failed. The order counts: a reply to a deleted thread is told
 * that, even if the thread was also full.
 */
function refusal(name: Sending, threadId = ''): string {
  if (name === 'addThread' && countThreads() >= threadLimit) return 'Comment too many';
  if (name !== 'addThread' && isThreadDeleted(threadId)) return 'Comment noOriginText';
  if (name === 'replyThread' && countComments(threadId) >= threadCommentLimit) return 'Comment full';
  return 'Comment refused';
}

/** Answers why the comment wasn't taken; nothing when it was. */
export function sendComment(
  name: Sending,
  value: { threadId?: string; [field: string]: unknown },
): string | undefined {
  try {
    if (!getEditorInstance()?.execCommand(name, value)) return kordoL10n.t(refusal(name, value.threadId));
    commentManager.showNow();
  } catch (error) {
    return kordoL10n.t(error instanceof QuoteIsGone ? 'Comment noOriginText' : 'Comment refused');
  }
}

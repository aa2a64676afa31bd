import type { EditorView } from 'prosemirror-view';

/** What blocks and menus ask of comments. The feature that owns the threads answers. */
export interface CommentHooks {
  /** Whether the note takes one more thread. */
  canCreateThread(): boolean;
  /** Whether a thread can be made from what is selected. */
  canCommentSelection(view: EditorView): boolean;
  /** The open threads at the selection, the oldest first. */
  getSelectedThreadIds(view: EditorView): string[];
  /** The threads that the user is on. */
  getActiveComment(): string[];
  /** Opens the comment editor on the block at a position. */
  selectNodeForComment(view: EditorView, pos: number): void;
}

/** A page without that feature has no comments. */
export const commentHooks: CommentHooks = {
  canCreateThread: () => false,
  canCommentSelection: () => false,
  getSelectedThreadIds: () => [],
  getActiveComment: () => [],
  selectNodeForComment() {},
};

/** What the host's menu for a block is told of comments. */
export const commentsForMenu = (view: EditorView) => ({
  canAddThread: commentHooks.canCommentSelection(view),
  threadList: commentHooks.getSelectedThreadIds(view),
});

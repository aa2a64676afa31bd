/*
 * Connects comments and remote cursors to the base editor. Merely importing the module has an
 * effect: it fills the shared commentHooks object with functions from the comments code. The
 * exported feature brings commands, a plugin and two panels, whose components come by dynamic
 * import when load is called.
 */
import { type CommentHooks, commentHooks } from '../base/editor/commentHooks';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { commentManager } from './comments/CommentManager';
import { commentCommands } from './comments/commentCommands';
import { commentPlugin } from './comments/commentPlugin';
import { canCommentSelection, getSelectedThreadIds, selectNodeForComment } from './comments/commentSelection';
import { canCreateThread } from './comments/threadRecords';
import './binding/versions.css';
import './presence/blockFrames.css';

Object.assign(commentHooks, {
  canCreateThread,
  canCommentSelection,
  getSelectedThreadIds,
  // The arrow calls the method on commentManager itself; handed over bare, it would lose its this.
  getActiveComment: () => commentManager.getActiveComment(),
  selectNodeForComment,
} satisfies CommentHooks);

/** Notes that several people edit at once, and their comments. */
export const collabFeature: EditorFeature = {
  commands: commentCommands,
  plugins: () => [commentPlugin()],
  panels: {
    commentBar: {
      isShown: state => !state.commentNavBar.folded,
      // False until a new comment is begun, which is what sets ySelection.
      field: state => !!state.commentNavBar.ySelection && 'text',
      load: async () => (await import('./commentBar/CommentBar')).CommentBar,
    },
    remoteCursors: {
      isShown: state => state.awareness.size > 0,
      load: async () => (await import('./presence/RemoteCursors')).RemoteCursors,
    },
  },
};

import type { EditorFeature } from '../base/editor/feature';
import { commentCommands } from './comments/commentCommands';
import { commentPlugin } from './comments/commentPlugin';
import { provideSharedDocuments } from './sharedDocumentCodec';

provideSharedDocuments();

/** Notes that several people edit at once, and their comments. */
export const collabFeature: EditorFeature = {
  commands: commentCommands,
  plugins: () => [commentPlugin()],
  panels: {
    commentBar: {
      isShown: state => !state.commentNavBar.folded,
      load: async () => (await import('./commentBar/CommentBar')).CommentBar,
    },
    remoteCursors: {
      isShown: state => state.awareness.size > 0,
      load: async () => (await import('./presence/RemoteCursors')).RemoteCursors,
    },
  },
};

import type { EditorFeature } from '../../base/editor/feature';
import { CodeBlockView } from './CodeBlockView';
import { codeBlockPlugin } from './codeBlockPlugin';
import { searchHighlightPlugin } from './search/searchHighlightPlugin';
import './codeBlock.css';

/** Blocks of source text, each with a code editor that is fetched when the first comes on screen. */
export const codeBlockFeature: EditorFeature = {
  nodeViews: {
    codeblock: (node, view, getPos, decorations, innerDecorations) =>
      new CodeBlockView(node, view, getPos, decorations, innerDecorations),
  },
  plugins: () => [codeBlockPlugin(), searchHighlightPlugin()],
};

/*
 * Gathers what running text adds to the editor: the quote box, the view for p nodes and the list
 * of plugins. It holds no state itself.
 */
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { headingPlugin } from './headings/headingPlugin';
import { revealPlugin } from './headings/revealPlugin';
import { topHeadingPlugin } from './headings/topHeadingPlugin';
import { listDragPlugin } from './lists/listDragPlugin';
import { blockHandlePlugin } from './paragraphs/blockHandlePlugin';
import { ParagraphView } from './paragraphs/ParagraphView';
import { contentFixPlugin } from './plugins/contentFixPlugin';
import { layoutPlugin } from './plugins/layoutPlugin';
import { macZoomFixPlugin } from './plugins/macZoomFixPlugin';
import { placeholderPlugin } from './plugins/placeholderPlugin';
import { sectionBreakPlugin } from './plugins/sectionBreakPlugin';
import { selectionStylingPlugin } from './plugins/selectionStylingPlugin';
import { todoPlugin } from './plugins/todoPlugin';
import { quoteBox } from './quotes/quoteBox';
import './text.css';

/** Running text: paragraphs, lists, headings, quotes. */
export const textFeature: EditorFeature = {
  boxes: [quoteBox],
  nodeViews: {
    // ProseMirror also offers decorations here; ParagraphView is made without them.
    p: (node, view, getPos) => new ParagraphView(node, view, getPos),
  },
  // A function, so that each call makes fresh plugins. ProseMirror asks handlers in plugin order
  // until one returns true. Without layoutPlugin in the editor, mayLayOutLater would find no state
  // and leave its blocks unmarked.
  plugins: () => [
    todoPlugin(),
    headingPlugin(),
    revealPlugin(),
    topHeadingPlugin(),
    listDragPlugin(),
    sectionBreakPlugin(),
    blockHandlePlugin(),
    placeholderPlugin(),
    contentFixPlugin(),
    layoutPlugin(),
    macZoomFixPlugin(),
    selectionStylingPlugin(),
  ],
};

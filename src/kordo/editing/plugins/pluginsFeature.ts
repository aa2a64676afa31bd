/*
 * Bundles the view's plugins and one command into a feature that the editor can register.
 * `plugins` is a function, so each call builds its plugins anew instead of handing the same ones
 * out twice.
 */
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { darkModePlugin } from './darkModePlugin';
import { dragDropPlugin } from './dragDrop/dragDropPlugin';
import { dropCursorPlugin } from './dragDrop/dropCursorPlugin';
import { editorStatePlugin } from './editorStatePlugin';
import { insertEmptyBlockToTop } from './insertEmptyBlockToTop';
import { noteWidthPlugin } from './noteWidthPlugin';

/** The view's status, its width and colours, and dragging. */
export const pluginsFeature: EditorFeature = {
  commands: { insertEmptyBlockToTop },
  plugins: () => [
    editorStatePlugin(),
    noteWidthPlugin(),
    darkModePlugin(),
    dragDropPlugin(),
    dropCursorPlugin(),
  ],
};

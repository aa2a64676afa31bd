import type { EditorFeature } from '../../base/editor/EditorFeature';
import { dragDropPlugin } from './dragDropPlugin';
import { dropCursorPlugin } from './dropCursorPlugin';

/** Blocks and text that are dragged and dropped. */
export const draggingFeature: EditorFeature = {
  plugins: () => [dragDropPlugin(), dropCursorPlugin()],
};

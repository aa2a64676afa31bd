import type { EditorFeature } from '../../base/editor/feature';
import { formatPainterPlugin } from './formatPainter/formatPainterPlugin';
import { linkPopoverPlugin } from './links/linkPopoverPlugin';
import { findBlockPlugin } from './search/findBlockPlugin';
import { findPlugin } from './search/findPlugin';
import { searchHighlightPlugin } from './search/searchHighlightPlugin';
import { virtualCursorPlugin } from './virtualCursor/virtualCursorPlugin';

/** What helps while writing: links, find, the format painter, the selection that stays visible. */
export const toolsFeature: EditorFeature = {
  panels: {
    linkPopover: {
      isShown: state => state.linkPopover.displayMode !== 'hidden',
      load: async () => (await import('./links/LinkPopover')).LinkPopover,
    },
  },
  plugins: () => [
    linkPopoverPlugin(),
    formatPainterPlugin(),
    findPlugin(),
    findBlockPlugin(),
    searchHighlightPlugin(),
    virtualCursorPlugin(),
  ],
};

/*
 * Gathers panels and plugins for the editor into one feature object. Each panel pairs a test on
 * the store's state with a dynamic import, so its component's module is fetched only when `load`
 * is called. The plugins are imported directly and created anew on each call of `plugins`.
 */
import { platform } from '../../base/config/platform';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { convertButtonPlugin } from './convertMenu/convertButtonPlugin';
import { formatPainterPlugin } from './formatPainter/formatPainterPlugin';
import { insertMenuPlugin } from './insertMenu/insertMenuPlugin';
import { linkPopoverPlugin } from './links/linkPopoverPlugin';
import { tocPlugin } from './outline/tocPlugin';
import { findBlockPlugin } from './search/findBlockPlugin';
import { findPlugin } from './search/findPlugin';
import { hostSearchPlugin } from './search/hostSearchPlugin';
import { searchHighlightPlugin } from './searchDialog/searchHighlightPlugin';
import { selectMenuPlugin } from './selectMenu/selectMenuPlugin';
import { virtualCursorPlugin } from './virtualCursor/virtualCursorPlugin';
import './tools.css';

/** What helps while writing: menus, links, find, the format painter, the selection that stays visible. */
export const toolsFeature: EditorFeature = {
  panels: {
    insertMenu: {
      isShown: state => state.insertMenu.show,
      // The import yields the whole module, so the named component is picked from it.
      load: async () => (await import('./insertMenu/InsertMenu')).InsertMenu,
    },
    convertMenu: {
      isShown: state => state.convertMenu.show,
      load: async () => (await import('./convertMenu/ConvertMenu')).ConvertMenu,
    },
    embedPopover: {
      // Two separate parts of the state open this one panel; it stays wanted while either is on.
      isShown: state => state.video.visible || state.mapPopover.show,
      load: async () => (await import('./embeds/EmbedPopover')).EmbedPopover,
    },
    searchDialog: {
      isShown: state => state.searchAndReplaceDialog.show,
      load: async () => (await import('./searchDialog/SearchDialog')).SearchDialog,
    },
    outlineSheet: {
      // This and `outline` below read the same flag and split on the platform, so at most one of
      // them is wanted. A change to one condition needs its counterpart in the other.
      isShown: state => !state.tableContentNavBar.folded && platform.getIsMobile(),
      load: async () => (await import('./outline/MobileOutlineSheet')).MobileOutlineSheet,
    },
    outline: {
      isShown: state => !state.tableContentNavBar.folded && !platform.getIsMobile(),
      load: async () => (await import('./outline/OutlineBar')).OutlineBar,
    },
    linkPopover: {
      isShown: state => state.linkPopover.displayMode !== 'hidden',
      load: async () => (await import('./links/LinkPopover')).LinkPopover,
    },
  },
  // Order matters where plugins handle the same event: ProseMirror asks them in turn, and the
  // first handler to return true ends the round.
  plugins: () => [
    insertMenuPlugin(),
    convertButtonPlugin(),
    selectMenuPlugin(),
    tocPlugin(),
    linkPopoverPlugin(),
    formatPainterPlugin(),
    findPlugin(),
    findBlockPlugin(),
    hostSearchPlugin(),
    searchHighlightPlugin(),
    virtualCursorPlugin(),
  ],
};

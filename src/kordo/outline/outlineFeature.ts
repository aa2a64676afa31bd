/*
 * Offers two panels for the same outline and the plugin that feeds them. Both follow one folded
 * flag in the store and differ by platform, so they exclude each other, and each is imported only
 * when its `load` is called.
 */
import { platform } from '../base/config/platform';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { tocPlugin } from './tocPlugin';

/** The note's headings, as a list beside it. */
export const outlineFeature: EditorFeature = {
  panels: {
    outlineSheet: {
      isShown: state => !state.tableContentNavBar.folded && platform.getIsMobile(),
      load: async () => (await import('./MobileOutlineSheet')).MobileOutlineSheet,
    },
    outline: {
      isShown: state => !state.tableContentNavBar.folded && !platform.getIsMobile(),
      load: async () => (await import('./OutlineBar')).OutlineBar,
    },
  },
  plugins: () => [tocPlugin()],
};

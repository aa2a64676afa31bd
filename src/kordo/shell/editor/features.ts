import type { Node } from 'prosemirror-model';
import { EditorState, type Plugin } from 'prosemirror-state';
import { aiFeature } from '../../ai/aiFeature';
import { analyticsPlugin } from '../../base/analytics/analyticsPlugin';
import { closeFoldedBlocks } from '../../base/blocks/foldedBlocks';
import type { CommandModules } from '../../base/commands/commandModule';
import { inUndoSteps, undoHistory } from '../../base/commands/undoSteps';
import { type EditorFeature, pluginsOf } from '../../base/editor/EditorFeature';
import { fixTables, simplifyForeignContent } from '../../base/vqml/foreignContent';
import { calloutFeature } from '../../callout/calloutFeature';
import { cardsFeature } from '../../cards/cardsFeature';
import { datesFeature } from '../../cards/dates/datesFeature';
import { servicesFeature } from '../../cards/services/servicesFeature';
import { clipboardFeature } from '../../clipboard/clipboardFeature';
import { draggingFeature } from '../../clipboard/dragging/draggingFeature';
import { codeBlockFeature } from '../../code/codeBlockFeature';
import { collabFeature } from '../../collab/collabFeature';
import { cryptFeature } from '../../crypt/cryptFeature';
import { exportFeature } from '../../export/exportFeature';
import { linksFeature } from '../../links/linksFeature';
import { markerFeature } from '../../marker/markerFeature';
import { mediaFeature } from '../../media/mediaFeature';
import { menusFeature } from '../../menus/menusFeature';
import { noteFeature } from '../../note/noteFeature';
import { selectionFeature } from '../../note/selection/selectionFeature';
import { viewFeature } from '../../note/view/viewFeature';
import { outlineFeature } from '../../outline/outlineFeature';
import { searchFeature } from '../../search/searchFeature';
import { tablesFeature } from '../../tables/tablesFeature';
import { marksFeature } from '../../text/marks/marksFeature';
import { textFeature } from '../../text/textFeature';
import { contextCommand, contextInfoCommand } from '../context/contextCommands';
import { keymapPlugins } from './keymapPlugins';
import { patternsFeature } from './typedPatterns';

/** What keys do where no block has its own. */
const keysFeature: EditorFeature = { plugins: keymapPlugins };

const shellFeature: EditorFeature = {
  commands: { context: contextCommand, contextInfo: contextInfoCommand },
  panels: {
    formatBar: {
      isShown: state => state.selectMenu.show,
      load: async () => (await import('../toolbar/FormatBar')).FormatBar,
    },
    zoomIndicator: {
      isShown: state => state.zoomPopover.show,
      load: async () => (await import('../panels/ZoomIndicator')).ZoomIndicator,
    },
    highlightBar: {
      isShown: state => state.highlightBar.visible,
      load: async () => (await import('../panels/HighlightBar')).HighlightBar,
    },
    noteLinks: {
      isShown: state => state.biDirectionalLink.visible,
      load: async () => (await import('../panels/NoteLinksBar')).NoteLinksBar,
    },
  },
  plugins: () => [undoHistory(), analyticsPlugin()],
};

/**
 * All that the editor can do, in the order of its plugins; a folder whose plugins stand apart has several
 * features. A key goes down this list twice, and stays with the first plugin that answers true: first to the
 * `keydown` listeners (`handleDOMEvents`), then to the key maps (`handleKeyDown`). Who takes keys says so here.
 */
export const features: readonly EditorFeature[] = [
  clipboardFeature,
  menusFeature, // map: the arrows and Enter while the insert menu is open
  outlineFeature,
  linksFeature,
  marksFeature,
  searchFeature,
  selectionFeature,
  viewFeature, // listener: Ctrl or Cmd with B, I, Y and Z, which are the host's
  draggingFeature,
  patternsFeature, // map: word deletion at a line's edge; Space, Tab, Enter and Backspace after a typed pattern
  markerFeature, // map: Enter, Backspace, Delete, left and right in a smart marker
  textFeature, // map: Enter, Backspace and Delete at quotes, check boxes, headings and section breaks
  calloutFeature, // map: the same keys in a callout
  codeBlockFeature, // none: the code editor inside the block has its own
  cardsFeature,
  cryptFeature, // map: Space on encrypted text
  mediaFeature,
  datesFeature,
  servicesFeature,
  tablesFeature, // listeners: leaving a table, its menu, emptying a picked cell; map: selections of cells
  aiFeature,
  collabFeature,
  exportFeature,
  noteFeature,
  keysFeature, // map: all that is left, from lists and cells to paragraphs, in the order of `keymapPlugins`
  shellFeature,
];

export const featureBoxes = features.flatMap(feature => feature.boxes ?? []);

export const featureCommands: readonly CommandModules[] = [
  ...features.map(feature => feature.commands ?? {}),
  ...featureBoxes.map(({ type, command }) => inUndoSteps({ [type]: command })),
];

/** The plugins of one loaded note. */
export function notePlugins(): Plugin[] {
  return features.flatMap(pluginsOf);
}

/** What a loaded document still needs before it shows. It runs without plugins: none of it can be undone. */
export function prepareDoc(doc: Node): Node {
  const { doc: regular } = simplifyForeignContent(fixTables(EditorState.create({ doc })));
  return closeFoldedBlocks(regular);
}

import { history } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { EditorState, type Plugin } from 'prosemirror-state';
import { aiFeature } from '../../ai/aiFeature';
import { analyticsPlugin } from '../../base/analytics/analyticsPlugin';
import { closeFoldedBlocks } from '../../base/blocks/foldedBlocks';
import type { CommandModules } from '../../base/commands/commandModule';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { fixTables, simplifyForeignContent } from '../../base/vqml/foreignContent';
import { calloutFeature } from '../../blocks/callout/calloutFeature';
import { cardsFeature } from '../../blocks/cards/cardsFeature';
import { codeBlockFeature } from '../../blocks/code/codeBlockFeature';
import { markerFeature } from '../../blocks/marker/markerFeature';
import { textFeature } from '../../blocks/text/textFeature';
import { collabFeature } from '../../collab/collabFeature';
import { cryptFeature } from '../../commands/crypt/cryptFeature';
import { exportFeature } from '../../commands/export/exportFeature';
import { handlersFeature } from '../../commands/handlers/handlersFeature';
import { toolsFeature } from '../../commands/tools/toolsFeature';
import { clipboardFeature } from '../../editing/clipboard/clipboardFeature';
import { inputFeature, patternsFeature } from '../../editing/input/inputFeature';
import { pluginsFeature } from '../../editing/plugins/pluginsFeature';
import { mediaFeature } from '../../media/mediaFeature';
import { tablesFeature } from '../../tables/tablesFeature';
import { contextCommand, contextInfoCommand } from '../context/contextCommands';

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
  plugins: () => [history(), analyticsPlugin()],
};

/** All that the editor can do, in the order of its plugins: an earlier one sees a key first. */
export const features: readonly EditorFeature[] = [
  clipboardFeature,
  toolsFeature,
  pluginsFeature,
  patternsFeature,
  markerFeature,
  textFeature,
  calloutFeature,
  codeBlockFeature,
  cardsFeature,
  mediaFeature,
  tablesFeature,
  aiFeature,
  collabFeature,
  handlersFeature,
  cryptFeature,
  exportFeature,
  inputFeature,
  shellFeature,
];

export const featureBoxes = features.flatMap(feature => feature.boxes ?? []);

export const featureCommands: readonly CommandModules[] = [
  ...features.map(feature => feature.commands ?? {}),
  ...featureBoxes.map(({ type, command }) => ({ [type]: command })),
];

/** The plugins of one loaded note. */
export function notePlugins(): Plugin[] {
  return features.flatMap(feature => feature.plugins?.() ?? []);
}

/** What a loaded document still needs before it shows. It runs without plugins: none of it can be undone. */
export function prepareDoc(doc: Node): Node {
  const { doc: regular } = simplifyForeignContent(fixTables(EditorState.create({ doc })));
  return closeFoldedBlocks(regular);
}

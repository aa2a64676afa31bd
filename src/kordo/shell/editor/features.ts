import type { EditorState, Plugin } from 'prosemirror-state';
import { analyticsPlugin } from '../../base/analytics/analyticsPlugin';
import type { EditorFeature } from '../../base/editor/feature';
import { applyFoldedBlocks } from '../../base/utils/foldedBlocks';
import { fixTables, simplifyForeignContent } from '../../base/vqml/foreignContent';

const shellFeature: EditorFeature = {
  plugins: () => [analyticsPlugin()],
};

/** All that the editor can do, in the order of its plugins: an earlier one sees a key first. */
export const features: readonly EditorFeature[] = [shellFeature];

/** The plugins of one loaded note. */
export function notePlugins(): Plugin[] {
  return features.flatMap(feature => feature.plugins?.() ?? []);
}

/** What a loaded document still needs before it shows. */
export function prepareState(state: EditorState): EditorState {
  const prepared = simplifyForeignContent(fixTables(state));
  const tr = applyFoldedBlocks(prepared.tr);
  return tr.docChanged ? prepared.apply(tr) : prepared;
}

interface PageHooks {
  mountBookCover?(): void;
  unmountBookCover?(): void;
  /** Shows or hides the edit icons of a book's thoughts. */
  markerGroupsEditable?(editable: boolean): void;
}

/** What features show outside the document. */
export const pageHooks: PageHooks = {};

import type { EditorFeature } from '../../base/editor/feature';
import { caretLocationPlugin } from './changes/caretLocationPlugin';
import { changesPlugin } from './changes/changesPlugin';
import { keymapPlugins } from './keymaps/keymapPlugins';

/** What keys do in the note, and what the host hears of changes. */
export const inputFeature: EditorFeature = {
  plugins: () => [changesPlugin(), caretLocationPlugin(), ...keymapPlugins()],
};

import type { EditorFeature } from '../../base/editor/EditorFeature';
import { caretLocationPlugin } from './changes/caretLocationPlugin';
import { changesPlugin } from './changes/changesPlugin';
import { edgeDeletionPlugin } from './keymaps/edgeDeletionPlugin';
import { keymapPlugins } from './keymaps/keymapPlugins';
import { memberCapsulePlugin } from './memberCapsule/memberCapsulePlugin';
import { ruleList } from './typebehind/ruleList';
import { emojiNamesPlugin } from './typebehind/rules/emojiRules';
import { typebehindPlugin } from './typebehind/typebehindPlugin';

/** Typed patterns see a key before the blocks do: most of them wait for what the key does. */
export const patternsFeature: EditorFeature = {
  plugins: () => [edgeDeletionPlugin(), typebehindPlugin(ruleList), emojiNamesPlugin()],
};

/** What keys do where no block has its own, and what the host hears of changes. */
export const inputFeature: EditorFeature = {
  plugins: () => [changesPlugin(), caretLocationPlugin(), memberCapsulePlugin(), ...keymapPlugins()],
};

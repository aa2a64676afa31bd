import type { EditorFeature } from '../../base/editor/EditorFeature';
import type { TypebehindRule } from '../../base/text/TypebehindRule';
import { linkRules } from '../../links/linkRules';
import { edgeDeletionPlugin } from '../../text/keys/edgeDeletionPlugin';
import { blockRules } from '../../text/patterns/blockRules';
import { emojiNamesPlugin, emojiRules } from '../../text/patterns/emojiRules';
import { listRules } from '../../text/patterns/listRules';
import { markRules } from '../../text/patterns/markRules';
import { typebehindPlugin } from '../../text/patterns/typebehindPlugin';

/** All patterns. The first that matches what was typed has it. */
const typedPatterns: readonly TypebehindRule[] = [
  ...blockRules,
  ...listRules,
  ...markRules,
  ...linkRules,
  ...emojiRules,
];

/** Typed patterns see a key before the blocks do: most of them wait for what the key does. */
export const patternsFeature: EditorFeature = {
  plugins: () => [edgeDeletionPlugin(), typebehindPlugin(typedPatterns), emojiNamesPlugin()],
};

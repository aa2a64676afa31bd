import { blockRules } from './rules/blockRules';
import { emojiRules } from './rules/emojiRules';
import { linkRules } from './rules/linkRules';
import { listRules } from './rules/listRules';
import { markRules } from './rules/markRules';
import type { TypebehindRule } from './TypebehindRule';

/** All patterns. The first that matches what was typed has it. */
export const ruleList: readonly TypebehindRule[] = [
  ...blockRules,
  ...listRules,
  ...markRules,
  ...linkRules,
  ...emojiRules,
];

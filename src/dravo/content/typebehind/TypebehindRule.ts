import type { Editor } from '../../base/editor/Editor';

/** What a typed text becomes when Space, Tab or Enter ends it. */
export interface TypebehindRule {
  name: string;
  /** Part of a pattern: it has to match all that was typed since the last blank. */
  pattern: string;
  matchBeginningOfLine?: boolean;
  /** The key that ended the text does nothing else. */
  suppressTriggerKey?: boolean;
  contextReplaceable(caret: Range, key: string): boolean;
  /** Replaces the matched text. The node that the caret follows, or null when the caret has its place. */
  insertReplacement(matched: Range, groups: string[], editor: Editor): Node | null;
}

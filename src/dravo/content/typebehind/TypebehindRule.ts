import type { Editor } from '../../base/editor/Editor';

/** What a typed text becomes when Space, Tab or Enter ends it. */
export interface TypebehindRule {
  name: string;
  /** Its first group is all that was typed since the last blank. */
  regex: RegExp;
  matchBeginningOfLine?: boolean;
  /** The key that ended the text does nothing else. */
  suppressTriggerKey?: boolean;
  contextReplaceable(caret: Range, key: string): boolean;
  /** False: what the pattern found stays as it was typed. */
  accepts?(groups: string[]): boolean;
  /** Replaces the matched text. The node that the caret follows, or null when the caret has its place. */
  insertReplacement(matched: Range, groups: string[], editor: Editor): Node | null;
}

/** The two ends of a link that is typed as "[label](address)". */
export const prelinkPatternFrag = '\\[([^\\]\\n\\r]*)]\\(';
export const postlinkPatternFrag = '\\)';

/** Finds the pattern as a word of its own that ends at the caret. */
export function compileTypebehindRegex(pattern: string, isLineStart = false, caseSensitive = false): RegExp {
  const before = isLineStart ? '^[\\s\\u200b]{0,4}' : '(?:^|[\\s\\u200b]{1,4})';
  return new RegExp(`${before}(${pattern})\\u200b?$`, caseSensitive ? '' : 'i');
}

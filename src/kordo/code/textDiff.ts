export interface TextChange {
  from: number;
  to: number;
  text: string;
}

/** Whether the place lies inside a character that takes two units. */
const splitsCharacter = (text: string, at: number) =>
  at > 0 && (text.charCodeAt(at) & 0xfc00) === 0xdc00 && (text.charCodeAt(at - 1) & 0xfc00) === 0xd800;

/**
 * The one replacement that makes the new text of the old; null when they are equal. Half a character never
 * changes alone: a shared document can't carry it.
 */
export function textDiff(old: string, text: string): TextChange | null {
  if (old === text) return null;
  let from = 0;
  while (from < old.length && from < text.length && old.charCodeAt(from) === text.charCodeAt(from)) from++;
  if (splitsCharacter(old, from) || splitsCharacter(text, from)) from--;
  let to = old.length;
  let end = text.length;
  while (to > from && end > from && old.charCodeAt(to - 1) === text.charCodeAt(end - 1)) {
    to--;
    end--;
  }
  if (splitsCharacter(old, to) || splitsCharacter(text, end)) {
    to++;
    end++;
  }
  return { from, to, text: text.slice(from, end) };
}

/** What the editors tell of how long a text is. */
export interface TextCounts {
  words: number;
  charsWithoutSpaces: number;
  charsWithSpaces: number;
  paragraphs: number;
  lines: number;
}

/**
 * What words are made of, for a pattern with the flag `u`. What only says how the sign before it looks is no part of one.
 * Persian words have letters that don't join (U+200C).
 */
export const wordLetter = "(?!\\p{VS})[\\p{L}\\p{M}\\p{N}'\\u200c]";

/** What words are made of: the inside of a character class, for a pattern with the flag `u`. */
export const WORD_CHARACTERS = '\\p{L}\\p{M}\\p{N}';

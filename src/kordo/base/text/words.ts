/** A text, or a line as a list of its code units and the names of its elements. */
export type Units = string | readonly string[];

/** A piece of a text: a word, a character, or an element. */
export interface Piece {
  text: string;
  at: number;
  size: number;
  /** How much it tells when it stands elsewhere too: a blank nothing, a single letter little. */
  worth: number;
}

/** Where no blanks part the words, a character of these tells as much as a short word, */
const characters = '\\p{scx=Han}\\p{scx=Hiragana}\\p{scx=Katakana}';
/** and one of these as little as any single letter. */
const unparted = '\\p{scx=Thai}\\p{scx=Lao}\\p{scx=Khmer}\\p{scx=Myanmar}';
export const wordCharacter = new RegExp(`[${characters}]`, 'u');
const unpartedLetter = new RegExp(`[${unparted}]`, 'u');
/** Fewer characters than these may be the same by chance. */
export const leastCharacters = 2;

/** What a word is made of: letters and digits, unless each of them may begin or end one. */
const letter = `(?![${characters}${unparted}])[\\p{L}\\p{M}\\p{N}\\ufffd]`;
/** A word, or one character of anything else. */
const word = new RegExp(`(?:${letter})+|[${characters}${unparted}]\\p{M}*|.`, 'gsu');
const letterAtStart = new RegExp(`^${letter}`, 'u');
const letterAtEnd = new RegExp(`${letter}$`, 'u');
const character = /./gsu;
const isLetter = /[\p{L}\p{N}]/u;

export const splitsWord = (text: string, at: number): boolean =>
  letterAtEnd.test(text.slice(0, at)) && letterAtStart.test(text.slice(at));

function piecesIn(
  units: Units,
  form: RegExp,
  worthOf: (text: string, size: number) => number,
  from = 0,
  to = units.length,
): Piece[] {
  const pieces: Piece[] = [];
  let at = from;
  let text = '';
  const add = (text: string, size = text.length) => {
    pieces.push({ text, at, size, worth: worthOf(text, size) });
    at += size;
  };
  const addText = () => {
    for (const piece of text.match(form) ?? []) add(piece);
    text = '';
  };
  for (let i = from; i < to; i++) {
    if (units[i].length === 1) text += units[i];
    else {
      addText();
      add(units[i], 1);
    }
  }
  addText();
  return pieces;
}

export const charactersIn = (units: Units, from?: number, to?: number): Piece[] =>
  piecesIn(units, character, (_, size) => size, from, to);

/** The words of a text, and what stands between them. */
export const wordsIn = (units: Units): Piece[] =>
  piecesIn(units, word, (text, size) => {
    const isOne = size === 1 || unpartedLetter.test(text);
    if (isOne && !isLetter.test(text)) return 0;
    if (wordCharacter.test(text)) return 2;
    return isOne ? 1 : size;
  });

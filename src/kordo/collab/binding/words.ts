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

/** Where no blanks part the words, each of these may begin or end one. */
export const wordCharacter = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}]/u;
/** Fewer of them than these may be the same by chance. */
export const leastCharacters = 2;

/** Letters and digits that stand together, or one character of anything else. */
const word = /(?:(?![\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}])[\p{L}\p{M}\p{N}\ufffd])+|./gsu;
const character = /./gsu;
const isLetter = /[\p{L}\p{N}]/u;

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
    if (size > 1) return size;
    return wordCharacter.test(text) ? 2 : Number(isLetter.test(text));
  });

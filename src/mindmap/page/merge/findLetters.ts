import { commonPairs, gapsBetween, type Pair, sharedEnds } from '../../../common/data/commonPairs';
import type { Letter, SpeltText } from './letters';

export const isInWord = (letter?: Letter): boolean =>
  letter !== undefined && letter.char < '\u2e80' && /^[\p{L}\p{N}]$/u.test(letter.char);

/** Browsers put one kind of blank for the other. */
const charOf = ({ char }: Letter) => (char === '\u00a0' ? ' ' : char);
export const charsOf = (letters: Letter[]): string[] => letters.map(charOf);

/** Each word, with the place where it begins. */
function wordsIn(letters: Letter[]): [start: number, word: string][] {
  const words: [number, string][] = [];
  for (const [i, letter] of letters.entries()) {
    const last = letters[i - 1];
    const goesOn = last?.text === letter.text && last.at === letter.at - 1 && isInWord(last);
    if (goesOn && isInWord(letter)) words.at(-1)![1] += letter.char;
    else if (letter.char.trim()) words.push([i, letter.char]);
  }
  return words;
}

/** Where the words begin that stand in both, in the same order. */
function sharedWords(olds: Letter[], nows: Letter[]): Pair[] {
  const [before, after] = [olds, nows].map(wordsIn);
  const [former, present] = [before, after].map(words => words.map(([, word]) => word));
  return commonPairs(former, present).map(([old, now]) => [before[old][0], after[now][0]]);
}

/** Who writes within a word leaves its letters, and who replaces it leaves none. */
function sharedInGap(olds: Letter[], nows: Letter[]): [start: number, end: number] {
  let [start, end] = sharedEnds(charsOf(olds), charsOf(nows));
  if (start + end === Math.min(olds.length, nows.length)) return [start, end];
  const cutsWord = (at: number, letters: Letter[]) => isInWord(letters[at - 1]) && isInWord(letters[at]);
  while (cutsWord(start, olds) || cutsWord(start, nows)) start--;
  while (cutsWord(olds.length - end, olds) || cutsWord(nows.length - end, nows)) end--;
  return [start, end];
}

/** The letters before some of a text and behind them, as far as they are such. */
function beside(
  letters: Letter[],
  isSuch: (letter?: Letter) => boolean,
): [before: Letter[], behind: Letter[]] {
  const all = letters[0].text.letters;
  const [start, end] = [letters[0].at, letters.at(-1)!.at + 1];
  let [from, to] = [start, end];
  while (isSuch(all[from - 1])) from--;
  while (isSuch(all[to])) to++;
  return [all.slice(from, start), all.slice(end, to)];
}

/** Which letter of the former texts is which of the present ones. */
class LetterPairs {
  readonly found = new Map<Letter, Letter>();
  private readonly taken = new Set<Letter>();

  readonly isGone = (letter?: Letter): boolean =>
    letter !== undefined && letter.at > 0 && !this.found.has(letter);

  readonly isNew = (letter?: Letter): boolean =>
    letter !== undefined && letter.at > 0 && !this.taken.has(letter);

  pair(old: Letter, now: Letter): void {
    this.found.set(old, now);
    this.taken.add(now);
  }

  /** What stands in one place in both. */
  pairWithin(olds: Letter[], nows: Letter[]): void {
    const pairs = sharedWords(olds, nows);
    for (const { from, to, newFrom, newTo } of gapsBetween(pairs, olds.length, nows.length)) {
      const [start, end] = sharedInGap(olds.slice(from, to), nows.slice(newFrom, newTo));
      for (let i = 0; i < start; i++) pairs.push([from + i, newFrom + i]);
      for (let i = 1; i <= end; i++) pairs.push([to - i, newTo - i]);
    }
    for (const [old, now] of pairs) this.pair(olds[old], nows[now]);
  }

  /** A word that is gone from one place and new in another, with what has moved along. */
  pairMoved(old: Letter, now: Letter): void {
    const { isGone, isNew } = this;
    if (!isGone(old) || !isNew(now)) return;
    const [before, behind] = [this.reach(old, now, -1), this.reach(old, now, 1)];
    const [olds, nows] = [old, now].map(({ text, at }) => text.letters.slice(at - before, at + behind + 1));
    const [goneBefore, goneBehind] = beside(olds, isGone);
    const [newBefore, newBehind] = beside(nows, isNew);
    const isWhole = [goneBefore.at(-1), goneBehind[0]].every(letter => !letter?.char.trim());
    const isMost = () => {
      const all = [...goneBefore, ...olds, ...goneBehind];
      return sharedWords(all, [...newBefore, ...nows, ...newBehind]).length * 2 >= wordsIn(all).length;
    };
    // A few letters may be the same by chance.
    if (!isWhole && olds.length < 5 && !isMost()) return;
    for (const [i, letter] of olds.entries()) this.pair(letter, nows[i]);
    // Where one has written beside them, the others have moved along.
    this.pairWithin(goneBefore, newBefore);
    this.pairWithin(goneBehind, newBehind);
  }

  /** How many letters more are the same in one direction: whole words, or all that is gone or new there. */
  private reach(old: Letter, now: Letter, step: 1 | -1): number {
    const { isGone, isNew } = this;
    const next = ({ text, at }: Letter, length: number) => text.letters[at + step * length];
    const isSame = (one?: Letter, other?: Letter) =>
      isGone(one) && isNew(other) && charOf(one!) === charOf(other!);
    const cutsWord = (from: Letter) => isInWord(next(from, length)) && isInWord(next(from, length + 1));
    let length = 0;
    while (isSame(next(old, length + 1), next(now, length + 1))) length++;
    if (isGone(next(old, length + 1)) && isNew(next(now, length + 1)))
      while (length > 0 && (cutsWord(old) || cutsWord(now))) length--;
    return length;
  }
}

/** Where each letter of the former texts stands in the present ones, be it in another text. */
export function findLetters(
  former: Map<string, SpeltText>,
  present: Map<string, SpeltText>,
): Map<Letter, Letter> {
  const pairs = new LetterPairs();
  const { found } = pairs;
  for (const [id, { letters: nows }] of present) {
    const olds = former.get(id)?.letters;
    if (olds === nows) for (const letter of nows) pairs.pair(letter, letter);
    else if (olds) {
      pairs.pair(olds[0], nows[0]);
      pairs.pairWithin(olds.slice(1), nows.slice(1));
    }
  }
  // Two texts that changed places are found one by one.
  for (let count = -1; count < found.size; ) {
    count = found.size;
    const gone = [...former.values()].flatMap(({ letters }) => letters.filter(pairs.isGone));
    const added = [...present.values()].flatMap(({ letters }) => letters.filter(pairs.isNew));
    for (const [old, now] of sharedWords(gone, added)) pairs.pairMoved(gone[old], added[now]);
  }
  return found;
}

/** What was typed one by one: a Korean syllable grows by letters of its own. */
const typedLetters = (text: string): string =>
  text.replace(/\p{Script=Hangul}/gu, syllable => syllable.normalize('NFKD'));

export const countLetters = (text: string): number => typedLetters(text).match(/[\p{L}\p{N}]/gu)?.length ?? 0;

/**
 * Where a command draws the line anew while a word is composed (a list, a heading), the web view lets go of the word,
 * but the input method may not: it goes on with the whole of it, beside the letters that are there.
 */
export class ResumedWord {
  /** As far as the word that is being composed has come. */
  private word = '';
  /** What the web view has let go of. */
  private letters = '';

  constructor(private readonly isBeforeCaret: (text: string) => boolean) {}

  start(): void {
    // Else the last one has had no end.
    this.letters = this.word && this.isBeforeCaret(this.word) ? this.word : '';
    this.word = '';
  }

  /** The letters before the caret that the word brings along once more. */
  update(data: string): string {
    const { letters } = this;
    this.word = data;
    this.letters = '';
    // A new word begins with a letter. Who goes on sends all of the word, or, after a Backspace, all but its last letter:
    // any other word like it is a new one that comes whole, or this one, taken up where it stands.
    const [now, before] = [data, letters].map(typedLetters);
    // The last letter of a Korean syllable can become the first of the next.
    const stem = before.replace(/[\u11a8-\u11c2]$/, '');
    const goesOn = now.length > before.length ? now.startsWith(stem) : now === before.slice(0, -1);
    return goesOn && now.length > 1 ? letters : '';
  }

  /** Accepted as it stands, the word comes as mere text. One letter can as well be the next. */
  accepts(data: string): boolean {
    return typedLetters(data).length > 1 && data === this.word;
  }

  /**
   * What one picks for the word comes as mere text, too: a longer or a mended word, or one of another script. What stands
   * behind a word without a blank is seldom the next. Answers what it takes the place of.
   */
  replacedBy(data: string): string {
    const { word } = this;
    if (!word || !/^\p{L}[\p{L}\p{M}'’-]* ?$/u.test(data)) return '';
    const isWritten =
      /^[a-z' \p{scx=Hiragana}]+$/iu.test(word) && /^[\p{Script=Han}\p{Script=Katakana}]/u.test(data);
    return isWritten || (data.length > 1 && data[0].toLowerCase() === word[0].toLowerCase()) ? word : '';
  }

  /** The word is done, or something else is written. */
  end(): void {
    this.word = '';
  }
}

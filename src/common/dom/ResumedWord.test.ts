/*
 * Plays a ResumedWord through compositions that start anew, with or without an end between them.
 * What update returns already stands in the line and is cut before the whole word is written; an
 * empty string cuts nothing. The first and last tests keep such a line themselves, and the others
 * answer true to whatever the callback is asked.
 */
import { expect, test } from 'vitest';
import { ResumedWord } from './ResumedWord';

const letters = ['n', 'i', 'nn', 'ni', 'in', 'nin'];

test.each([true, false])('each letter stands once, whether a word is composed on: %s', goesOn => {
  for (const first of letters)
    for (const second of letters) {
      let text = '';
      const word = new ResumedWord(composed => text.endsWith(composed));
      const compose = (whole: string, known: number) => {
        word.start();
        let twice = '';
        for (let length = known + 1; length <= whole.length; length++)
          twice ||= word.update(whole.slice(0, length));
        text = text.slice(0, text.length - twice.length) + whole;
      };
      compose(first, 0);
      // A command has drawn the line anew, and the web view lets go of the word without its end.
      if (goesOn) compose(first + second, first.length);
      else compose(second, 0);
      // For "n" and "ni" both ways give "nni": composed on, the whole "nni" replaces the "n";
      // begun anew, "ni" goes behind it.
      expect(text).toBe(first + second);
      word.end();
      compose(second, 0);
      expect(text).toBe(first + second + second);
    }
});

test('a Korean syllable that goes on once a command has drawn its line anew stands there once, and the next one leaves it', () => {
  // Each row holds the text before the new start, the text after it, and what must be cut. In "하나"
  // the last consonant of "한" has moved on to the next syllable, and still all of "한" goes.
  for (const [composed, next, known] of [
    ['ㅎ', '하', 'ㅎ'],
    ['하', '한', '하'],
    ['한', '하', '한'],
    ['한', '한ㄱ', '한'],
    ['한', '하나', '한'],
    ['하', 'ㅎ', ''],
    ['한', '그', ''],
  ]) {
    const word = new ResumedWord(() => true);
    word.start();
    word.update(composed);
    word.start();
    expect(word.update(next), `${composed} ${next}`).toBe(known);
  }
});

test('a word of which a Backspace takes the last letter once a command has drawn its line anew stands there once', () => {
  for (const [composed, goesOn] of [
    ['nin', 'ni'],
    ['中文字', '中文'],
  ]) {
    const word = new ResumedWord(() => true);
    word.start();
    word.update(composed);
    word.start();
    // The longer, old text has to go: cutting only the length of "ni" from "nin" would leave
    // "nni".
    expect(word.update(goesOn)).toBe(composed);
  }
});

test.each([
  ['ni', true],
  ['녕', true],
  ['n', false],
  ['ㄴ', false],
])(
  '“%s” that comes again once a command has drawn its line anew is the word that is accepted: %s',
  (typed, isWord) => {
    const word = new ResumedWord(() => true);
    word.start();
    word.update(typed);
    // The number of characters doesn't decide: "녕" is one, but a full syllable, while "n" and "ㄴ"
    // are single letters.
    expect(word.accepts(typed)).toBe(isWord);
  },
);

test.each([
  ['ni hao', '你好'],
  ['かんじ', '漢字'],
  ['こーひー', 'コーヒー'],
])('what is picked for %s once a command has drawn its line anew takes its place: %s', (typed, picked) => {
  const word = new ResumedWord(() => true);
  word.start();
  word.update(typed);
  expect(word.replacedBy(picked)).toBe(typed);
});

test('a word that a keyboard takes up where it stands, or glides behind a longer one, leaves that', () => {
  for (const next of ['there', 'the']) {
    const word = new ResumedWord(() => true);
    word.start();
    word.update('there');
    word.start();
    // "the" is two letters shorter than "there", where a Backspace would have taken one.
    expect(word.update(next)).toBe('');
  }
});

test('a word that comes at once stands whole behind one that has ended, behind another, and in another line', () => {
  for (const first of letters)
    for (const second of letters)
      for (const way of ['ended', 'another', 'in another line']) {
        let line = '';
        const word = new ResumedWord(composed => line.endsWith(composed));
        const compose = (whole: string) => {
          word.start();
          const twice = word.update(whole);
          line = line.slice(0, line.length - twice.length) + whole;
        };
        compose(first);
        const next = way === 'another' ? second : first + second;
        // Whoever goes on with a word, or takes a letter of it back, can't be told from one who writes a word like it.
        const isAlike =
          (next !== first && next.startsWith(first)) || (next.length > 1 && first.slice(0, -1) === next);
        // After "ni", a "nin" is passed over here, but a lone "n" must stand as a new word. In the
        // other two ways the end, or the emptied line, settles it.
        if (isAlike && way === 'another') continue;
        if (way === 'ended') word.end();
        if (way === 'in another line') line = '';
        const before = line;
        compose(next);
        expect(line).toBe(before + next);
      }
});

/*
 * Checks that edits make the new text out of the old one, and that they leave alone what both
 * have. Random texts replay the edits of both functions; the fixed cases pin down which words
 * stay. `typedEdits` gets a caret but no selection here, so `typedOver` isn't reached.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { textEdits, typedEdits } from './textEdits';

// Some share their first half, some their second.
const text = fc
  .array(fc.constantFrom('a', 'b', ' ', '字', '😀', '😁', '👀', '\u{1f200}'), { maxLength: 12, size: 'max' })
  .map(characters => characters.join(''));
/** Halves of characters. */
const half = /\p{Surrogate}/u;

test('the edits make one text of the other, and part no character', () => {
  fc.assert(
    fc.property(text, text, text, text, (start, before, after, end) => {
      const [old, fresh] = [start + before + end, start + after + end];
      // The caret stands right behind `after`, as if that had just been typed.
      for (const edits of [textEdits(old, fresh), typedEdits(old, fresh, (start + after).length)]) {
        let result = '';
        let at = 0;
        // Edits must come in ascending order without overlap: `at` only moves forward, and what
        // lies between two edits is copied from the old text.
        for (const { from, to, newFrom, newTo } of edits) {
          for (const piece of [old.slice(from, to), fresh.slice(newFrom, newTo)])
            expect(piece).not.toMatch(half);
          result += old.slice(at, from) + fresh.slice(newFrom, newTo);
          at = to;
        }
        expect(result + old.slice(at)).toBe(fresh);
      }
    }),
    { numRuns: 2000 },
  );
});

test.each([
  ['remark', 'tea remark landmark', 'milk remark'],
  ['plan', 'a plan and tea', 'a new plan on tea'],
  ['remark', 'the remote remark dark', 'the remake remark'],
  ['remark', 'tea mark remark r', 'the mark remark mark r'],
])('without a caret, the word "%s" of "%s" stays whole in "%s"', (word, before, after) => {
  // The blanks find the word only as a whole. The one put before the text makes up for the one
  // before the word: " remark " is at 4 in " tea remark landmark ", and so is "remark" without
  // them.
  const start = ` ${before} `.indexOf(` ${word} `);
  const end = start + word.length;
  expect(textEdits(before, after).filter(({ from, to }) => from < end && to > start)).toEqual([]);
});

test('in a long paragraph, only the words that were changed come and go', () => {
  const words = Array.from({ length: 400 }, (_, i) => `word${i}`);
  const changed = words.map((word, i) => (i % 50 ? word : `other${i}`));
  for (const gap of [' ', '，']) {
    const [before, after] = [words, changed].map(some => some.join(gap));
    const gone = textEdits(before, after).map(({ from, to }) => before.slice(from, to));
    expect(gone).toEqual(words.filter((_, i) => i % 50 === 0));
  }
});

test('all commas of a long line may be replaced at once', () => {
  // No two figures are alike, so each search finds a single one to keep. That uses up the patience
  // of `sharedIn`, and `sharedInTurn` does the rest.
  const figures = Array.from({ length: 5000 }, (_, i) => String(100_000 + i * 7919));
  const [before, after] = [',', ';'].map(sign => figures.join(sign));
  const [from, to] = [figures[0].length, figures[0].length + 1];
  for (const edits of [textEdits(before, after), typedEdits(before, after, after.length)]) {
    expect(edits).toHaveLength(figures.length - 1);
    expect(edits[0]).toEqual({ from, to, newFrom: from, newTo: to });
  }
});

test('a sentence that is dragged past a hundred others takes no letter of theirs, nor leaves one behind', () => {
  const sentences = Array.from({ length: 100 }, (_, i) => `${i} others went there with ${i * 7} more. `);
  const [first, ...others] = sentences;
  const [before, after] = [sentences, [...others, first]].map(some => some.join(''));
  for (const edits of [textEdits(before, after), typedEdits(before, after, after.length)]) {
    const gone = edits.map(({ from, to }) => before.slice(from, to));
    // The second edit only inserts the sentence at the end, so it takes nothing away.
    expect(gone).toEqual([first, '']);
  }
});

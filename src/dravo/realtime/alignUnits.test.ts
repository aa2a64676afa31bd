/*
 * Tests how units, lines and blocks of an edited text are matched with those from before the edit.
 * The pairing beneath is held against a plain count on random lists, and the caret table spells
 * out which letters an edit keeps. The last two tests cover very many changed lines and blocks
 * whose looks change.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { commonPairs } from '../../common/data/commonPairs';
import { alignBlocks, alignUnits } from './alignUnits';
import { type Block, plain, type Unit } from './units';

function mostInCommon(a: string[], b: string[]): number {
  let row = new Array<number>(b.length + 1).fill(0);
  for (const key of a) {
    const next = [0];
    // Reads the row of the previous key, so one key never pairs twice: for a, b against b, a the
    // rows are 0 0 1, then 0 1 1, giving 1.
    b.forEach((other, j) => void next.push(key === other ? row[j] + 1 : Math.max(row[j + 1], next[j])));
    row = next;
  }
  return row[b.length];
}

test('the pairs of two lists are equal, in order, and as many as can be', () => {
  const list = fc.array(fc.constantFrom('a', 'b', 'c'), { maxLength: 14, size: 'max' });
  const holds = fc.property(list, list, (a, b) => {
    const pairs = commonPairs(a, b);
    expect(pairs).toHaveLength(mostInCommon(a, b));
    // Both indexes must rise strictly, so no item is used twice.
    return pairs.every(
      ([old, now], i) => a[old] === b[now] && (!i || (old > pairs[i - 1][0] && now > pairs[i - 1][1])),
    );
  });
  fc.assert(holds, { seed: 1, numRuns: 2000 });
});

const unitsOf = (text: string) =>
  Array.from(
    text,
    (value): Unit => ({ kind: value === '\n' ? 'end' : 'letter', value, formats: plain, path: [] }),
  );

/** `|` is the caret; in the answer, `+` stands for each unit that is new. */
test.each([
  ['word\n', 'w|word\n', '+word\n'],
  ['a b\n', 'a | b\n', 'a+ b\n'],
  ['a\u00a0\n', 'a b|\n', 'a +\n'],
  ['left right\n', 'left\n|\u00a0right\n', 'left+\u00a0right\n'],
  ['one\ntwo\nthree\n', 'two\nthree\none\n', 'two\nthree\n++++'],
  ['one two\nmore\n', 'two\nmore one|\n', 'two\nmore++++\n'],
  ['word\n', '\nwor|\n', '+wor\n'],
  ['word\n\n', 'wo|d\n', 'wod\n'],
  ['word\n', 'woxrd\n|\n', 'wo+rd\n+'],
  ['x red cat y\n', 'z tree cat w\n', '+ ++++ cat +\n'],
  ['cost\nb\ncount\nd\n', 'b\ncost\nd\ncount\n', 'b\n+++++d\n++++++'],
])('%j to %j keeps %j', (before, after, kept) => {
  const text = after.replace('|', '');
  // With the bar removed, its index is that of the unit behind it; without one it is -1, meaning
  // no caret.
  const alignment = alignUnits(unitsOf(before), unitsOf(text), { caret: after.indexOf('|') });
  expect(Array.from(text, (letter, i) => (alignment[i] < 0 ? '+' : letter)).join('')).toBe(kept);
});

test('lines stay between more changed ones than are compared', () => {
  const [olds, nows] = ['old', 'new'].map(word =>
    unitsOf(Array.from({ length: 800 }, (_, i) => `${word}\nstays ${i}\n`).join('')),
  );
  // Only the three letters of each changed line count as new, since its line end is kept.
  expect(alignUnits(olds, nows).filter(old => old < 0)).toHaveLength(800 * 'new'.length);
});

test('code stays the same block when its first line joins the one before, and when it is made plain', () => {
  const block = (looks = plain): Block => ({ tag: 'div', looks });
  const endOf = (...path: Block[]): Unit => ({ kind: 'end', value: '', formats: plain, path });
  const [code, rest, line] = [block('code'), block('code'), block()];
  const olds = [endOf(code, block()), endOf(code, block())];
  const alignment = Int32Array.of(0, 1);
  // Equal looks are matched first, so the plain line can't take the code block before its rest
  // does.
  expect(alignBlocks(olds, [endOf(line), endOf(rest, block())], alignment).get(rest)).toBe(code);
  expect(alignBlocks(olds, [endOf(line), endOf(block())], alignment).get(line)).toBe(code);
});

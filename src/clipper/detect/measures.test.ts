/*
 * Pins down the text measures with fixed examples: word counts, lengths, edit distances, page
 * fragments and tag removal.
 */
import { expect, test } from 'vitest';
import { firstFragment, levenshteinDistance, stripTags, textLength, wordCount } from './measures';

// In '潮汐海。' the mark adds 1 + 5 * 4 = 21 and replaces the run of three before it by a run of 2. In
// 'sea … sky' the mark gives 11 and each word 1, so 13.
test.each([
  ['', 0],
  ['sea sky my', 2],
  ['a-b-c', 0],
  ['2024', 0],
  ['ab1cd2ef', 0],
  ['潮汐海。', 21],
  ['潮汐海。潮汐海。', 42],
  ['sea\u3000sky', 2],
  ['sea | sky', 2],
  ['sea … sky', 13],
])('counts the words of "%s"', (text, words) => {
  expect(wordCount(text)).toBe(words);
});

test('lengths leave white space out, the ideographic one too', () => {
  expect(textLength(' a\u3000\u00a0\ufeffb\n')).toBe(2);
  expect(textLength('\t\u2003')).toBe(0);
});

test.each([
  ['', 'sea', 3],
  ['kitten', 'sitting', 3],
  ['/news/1', '/news/2', 1],
  ['same', 'same', 0],
  ['abcdef', 'azced', 3],
])('edit distance of "%s" and "%s"', (first, second, distance) => {
  expect(levenshteinDistance(first, second)).toBe(distance);
  expect(levenshteinDistance(second, first)).toBe(distance);
});

test('a first fragment is 2000 characters of text without tags', () => {
  expect(firstFragment('<p class="a">One \n <b>two</b></p><>')).toBe('One two<>');
  expect(firstFragment(`<i>${'sea '.repeat(1000)}</i>`)).toHaveLength(2000);
  expect(firstFragment('1 < 2 and no end')).toBe('1 < 2 and no end');
});

test('tags go, and what only looks like one stays', () => {
  expect(stripTags('a<b>c</b><>d<<i>e < f')).toBe('ac<>de < f');
  // Without a '>' the first search ends the loop, so the long text is not searched again for each
  // '<'.
  expect(stripTags('<'.repeat(500_000))).toHaveLength(500_000);
});

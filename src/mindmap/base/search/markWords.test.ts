/*
 * Runs markWord over small pieces of HTML and compares the letters in each mark, in the order of
 * the page, with the expected ones. A match over two formats is one mark, a match over two lines
 * is two.
 */
import { expect, test } from 'vitest';
import { markWord } from './markWords';

test.each([
  ['any letter case', 'Node, NODE, <b>no</b>de', 'node', ['Node', 'NODE', 'node']],
  ['a word without its pattern characters', 'ab a.b', 'a.b', ['ab']],
  ['nothing for pattern characters alone', 'what? why?', '?', []],
  ['a word over two formats', '<b>bold</b> plain', 'd p', ['d p']],
  ['words that follow each other over formats', 'a<b>ba</b>bab', 'ab', ['ab', 'ab', 'ab']],
  ['a word over two lines', '<p>te</p><p>a</p>', 'tea', ['te', 'a']],
  ['a name that a Mac has taken apart', '한글.md'.normalize('NFD'), '한글', ['한글'.normalize('NFD')]],
  ['words after letters that grow in lower case', 'İİ tea', 'tea', ['tea']],
])('marks %s', (_, html, word, expected) => {
  const element = document.createElement('div');
  element.innerHTML = html;
  // Taken before the marking: marks may wrap letters, but neither add, drop nor move them.
  const text = element.textContent;
  markWord(element, word);
  expect([...element.querySelectorAll('.highlight')].map(mark => mark.textContent)).toEqual(expected);
  expect(element.textContent).toBe(text);
});

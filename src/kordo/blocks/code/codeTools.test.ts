/*
 * Checks the helpers around code blocks: text comparison, title length, language search, language
 * modes, formatting and pasted markup. The modes and the formatter run with their real loaders,
 * and the paste cases need a DOM to read the result back.
 */
import { describe, expect, it, test } from 'vitest';
import { codeLanguages } from '../../base/schema/codeLanguageTable';
import { textDiff } from './editor/textDiff';
import { formatCode } from './format/formatCode';
import { languageLoaders, legacyLanguageLoaders } from './languages/languageLoaders';
import { transformPastedHTML } from './pastedCode';
import { limitTitle } from './toolbox/limitTitle';
import { searchLanguages } from './toolbox/searchLanguages';

// Offsets count UTF-16 units of the old text. The common start is matched first, so that aaa to aa
// removes the last letter, 2 to 3. A surrogate pair must be replaced whole, even if one half is
// equal, and equal texts give null.
test.each([
  ['hello', 'help', { from: 3, to: 5, text: 'p' }],
  ['ab', 'axb', { from: 1, to: 1, text: 'x' }],
  ['aaa', 'aa', { from: 2, to: 3, text: '' }],
  ['😀', '😁', { from: 0, to: 2, text: '😁' }],
  // The second half is the same in both.
  ['\u{1f600}', '\u{1fa00}', { from: 0, to: 2, text: '\u{1fa00}' }],
  ['same', 'same', null],
])('textDiff of %s and %s', (old, text, change) => expect(textDiff(old, text)).toEqual(change));

// A wide character counts as two towards a limit of 100: 90 letters leave room for 5 wide ones,
// which makes 95 characters.
test.each([
  ['a'.repeat(120), 100],
  ['中'.repeat(60), 50],
  ['a'.repeat(90) + '中'.repeat(10), 95],
])('limits the title %s', (title, length) => expect(limitTitle(title)).toBe(title.slice(0, length)));

// The letters of sq needn't be adjacent, as SPARQL shows, but SQL comes first. Brackets,
// backslashes and plus signs must be taken as plain characters, not as a pattern.
test.each([
  ['sq', ['SQL', 'SPARQL']],
  [']', []],
  ['\\', []],
  ['c++', ['C++']],
])('searches the languages for %s', (text, first) => {
  expect(searchLanguages(codeLanguages, text).slice(0, 2)).toEqual(first);
});

// A language counts as missing when it has no loader or its loader yields nothing. The modes are
// loaded one after another, hence the longer time limit.
it('has a mode for every language but one', async () => {
  const loaders = { ...languageLoaders, ...legacyLanguageLoaders };
  const missing = [];
  for (const name of codeLanguages) if (!(await loaders[name]?.())) missing.push(name);
  expect(missing).toEqual(['Lezer']);
}, 60_000);

// Blanks within the template string belong to its value and must stay. In JSON 1.10 keeps its last
// zero, which parsing and printing would drop. Python comes back untouched, since its indents
// carry meaning.
test.each([
  ['JavaScript', 'if (a) {\nb(`x\n y`);\n}', 'if (a) {\n  b(`x\n y`);\n}'],
  ['Json', '{"b":[1.10,{"x y":{}}]}', '{\n  "b": [\n    1.10,\n    {\n      "x y": {}\n    }\n  ]\n}'],
  ['Python', 'if a:\n    b()\nc()', 'if a:\n    b()\nc()'],
])('formats %s', async (language, text, formatted) => {
  expect(await formatCode(language, text)).toBe(formatted);
});

// Long enough that a syntax tree read only in part would leave the later lines without their
// indent.
it('formats long code to its end', async () => {
  const lines = (indent: string) => `if (a) {\n${`${indent}b(1, [2], { c: 'd' });\n`.repeat(4000)}}`;
  expect(await formatCode('JavaScript', lines(''))).toBe(lines('  '));
});

describe('pasted code', () => {
  const text = (html: string) => {
    const container = document.createElement('div');
    container.innerHTML = transformPastedHTML(html);
    return container.textContent;
  };

  test.each([
    ['a page', '<pre>a<br>b\n<b>c</b> &lt;stdio.h&gt;</pre>', 'a\nb\nc <stdio.h>'],
    [
      'a code editor',
      '<div style="font-family: Menlo, monospace"><div>a</div><br><div style="font-family: monospace">b</div></div>',
      'a\n\nb\n',
    ],
    ['this editor', '<div style="--vq-codeblock:true;">a<br>\nb</div>', 'a\nb'],
  ])('keeps its lines from %s', (_, html, expected) => expect(text(html)).toBe(expected));

  // Parsing and writing it out again would change the case of the tags and add quotes, so an exact
  // match proves that the string itself came back.
  it('leaves all other markup as it came', () => {
    const html = '<P class=x>a<BR>b';
    expect(transformPastedHTML(html)).toBe(html);
  });
});

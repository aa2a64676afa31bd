/*
 * Holds the helpers behind code blocks to fixed inputs and outputs: the text diff, the title
 * limit, the language search, the language modes and the formatter. The modes are the real ones,
 * loaded through the same loader tables that the editor gets, so those tests are asynchronous. No
 * note or view is needed; at most a bare editor state is made.
 */
import { EditorState } from '@codemirror/state';
import { expect, it, test } from 'vitest';
import { codeLanguages } from '../base/schema/codeLanguageTable';
import { formatCode } from './format/formatCode';
import { languageLoaders, legacyLanguageLoaders } from './languages/languageLoaders';
import { textDiff } from './textDiff';
import { searchLanguages } from './toolbox/LanguagePicker';
import { limitTitle } from './toolbox/TitleEditor';

// Offsets count UTF-16 units, and what both texts begin with is passed over first: `hello` and
// `help` share `hel`, so 3 to 5 becomes `p`, and of `aaa` the last letter goes. The first two
// emoji share their first unit, yet the pair is replaced whole, as half of one is no character.
test.each([
  ['hello', 'help', { from: 3, to: 5, text: 'p' }],
  ['ab', 'axb', { from: 1, to: 1, text: 'x' }],
  ['aaa', 'aa', { from: 2, to: 3, text: '' }],
  ['😀', '😁', { from: 0, to: 2, text: '😁' }],
  // The second half is the same in both.
  ['\u{1f600}', '\u{1fa00}', { from: 0, to: 2, text: '\u{1fa00}' }],
  ['same', 'same', null],
])('textDiff of %s and %s', (old, text, change) => expect(textDiff(old, text)).toEqual(change));

// A wide character takes two of the 100 places: after 90 letters five of them fit, which makes 95
// characters.
test.each([
  ['a'.repeat(120), 100],
  ['中'.repeat(60), 50],
  ['a'.repeat(90) + '中'.repeat(10), 95],
  // Half an emoji is none.
  [`${'a'.repeat(99)}😀`, 99],
])('limits the title %s', (title, length) => expect(limitTitle(title)).toBe(title.slice(0, length)));

// `c++` and a lone backslash would be syntax errors as regular expressions, so typed text must not
// be used as one unescaped.
test.each([
  ['sq', ['SQL', 'SPARQL']],
  [']', []],
  ['\\', []],
  ['c++', ['C++']],
])('searches the languages for %s', (text, first) => {
  // Two results are compared, so `C++` has to be the only match, and `SQL` has to stand before
  // `SPARQL`, which has the letters only apart.
  expect(searchLanguages(codeLanguages, text).slice(0, 2)).toEqual(first);
});

it('has a mode for every language but one', async () => {
  const loaders = { ...languageLoaders, ...legacyLanguageLoaders };
  const missing = [];
  // A name without a loader counts as missing, and so does a loader that gives nothing.
  for (const name of codeLanguages) if (!(await loaders[name]?.())) missing.push(name);
  expect(missing).toEqual(['Lezer']);
}, 60_000);

test.each([
  ['Yacas', '文'],
  ['Factor', '" '],
  ['NSIS', '/* '],
  ['Gas', 'constructor'],
  ['TOML', '"\u2028'],
  ['Spreadsheet', '"\u2028'],
])('takes what is typed in %s', async (language, text) => {
  // Reading `.state` applies the change, and the mode reads the text with it: one that throws
  // there would stop the typing.
  const state = EditorState.create({ extensions: await legacyLanguageLoaders[language]() });
  expect(state.update({ changes: { from: 0, insert: text } }).state.doc.toString()).toBe(text);
});

test.each([
  ['JavaScript', 'if (a) {\nb(`x\n y`);\n}', 'if (a) {\n  b(`x\n y`);\n}'],
  ['Json', '{"b":[1.10,{"x y":{}}]}', '{\n  "b": [\n    1.10,\n    {\n      "x y": {}\n    }\n  ]\n}'],
  ['Python', 'if a:\n    b()\nc()', 'if a:\n    b()\nc()'],
])('formats %s', async (language, text, formatted) => {
  expect(await formatCode(language, text)).toBe(formatted);
});

it('formats long code to its end', async () => {
  const lines = (indent: string) => `if (a) {\n${`${indent}b(1, [2], { c: 'd' });\n`.repeat(4000)}}`;
  expect(await formatCode('JavaScript', lines(''))).toBe(lines('  '));
});

test.each([
  ['Go', 'func a() {\nb := `x\n      y\nz`\n}', 'func a() {\n  b := `x\n      y\nz`\n}'],
  ['C++', 'void a() {\nb(R"(x\n y\nz)");\n}', 'void a() {\n  b(R"(x\n y\nz)");\n}'],
  ['Java', 'class A {\nString b = """\n y\nz""";\n}', 'class A {\n  String b = """\n y\nz""";\n}'],
  ['PHP', '<?php\nif ($a) {\n$b = <<<T\n y\nT;\n}', '<?php\nif ($a) {\n  $b = <<<T\n y\nT;\n}'],
  ['XML', '<a>\n<b><![CDATA[x\n y\nz]]></b>\n</a>', '<a>\n  <b><![CDATA[x\n y\nz]]></b>\n</a>'],
  ['Kotlin', 'fun a() {\nval b = """x\n y\nz"""\n}', 'fun a() {\n  val b = """x\n y\nz"""\n}'],
  ['JavaScript', 'a([\n"b",\n`x\n y`\n])', 'a([\n  "b",\n  `x\n y`\n])'],
])('formatting %s leaves the lines of its texts alone', async (language, code, expected) => {
  expect(await formatCode(language, code)).toBe(expected);
});

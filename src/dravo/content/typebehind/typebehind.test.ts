/*
 * Types into a real editor in the browser and compares the saved note, or the field itself, with
 * what the signs should have become. Most of the work goes through the helper that starts an
 * editor on one empty line, sends keys and returns the tidied content. The editor it started stays
 * in a shared variable, so a test can go on with undo, Backspace or paste. The last test tries a
 * list of signs in several surroundings and checks that neighbouring words survive and that undo
 * restores everything.
 */
import { afterEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaretAfter } from '../../base/range/rangePoints';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
// The question mark covers a test that failed before its editor had started.
afterEach(() => editor?.cleanup());

/**
 * Every setting of the rules switched on, as a map from its name to true.
 */
const typebehind = Object.fromEntries(
  ['code', 'email', 'emoticon', 'horizontalrule', 'list', 'phone', 'table', 'todo', 'url'].map(name => [
    name,
    true,
  ]),
);

const type = async (keys: string, settings: object = typebehind) => {
  editor = await startEditor('<vq-note><div><br /></div></vq-note>', { rte: { typebehind: settings } });
  editor.field.focus();
  editor.selection.placeCursorAtStart();
  await userEvent.keyboard(keys);
  // No-break spaces count as plain ones, and empty lines at the end are cut off, so the
  // expectations needn't say which kind of blank a key left or whether an empty line follows.
  return savedContent(editor)
    .replaceAll('\u00a0', ' ')
    .replace(/(?:<div><br \/><\/div>)+$/, '');
};

// In these key strings "[[" types a single "[", and braces name a key, so "[[x] a" is typed as
// "[x] a". The third case leaves the list with a second Enter and then joins it again with "2.",
// which is why no start number appears.
test.each([
  ['- a', '<ul><li><div>a</div></li></ul>'],
  ['5) a', '<ol start="5"><li><div>a</div></li></ol>'],
  ['1. a{Enter}{Enter}2. b', '<ol><li><div>a</div></li><li><div>b</div></li></ol>'],
  ['- a{Backspace}b', '<ul><li><div>b</div></li></ul>'],
  ['b 1. a', '<div>b 1. a</div>'],
  ['[[x] a', '<div><vq-todo checked="true" />a</div>'],
  ['---{Enter}a', '<hr /><div>a</div>'],
  ['--- a', '<div>--- a</div>'],
  ['see a.com/x now', '<div>see <a href="http://a.com/x">a.com/x</a> now</div>'],
  ['https://a.b/c{Enter}d', '<div><a href="https://a.b/c">https://a.b/c</a></div><div>d</div>'],
  ['[[site](a.org) d', '<div><a href="http://a.org">site</a> d</div>'],
  ['x.co.uk d', '<div><a href="http://x.co.uk">x.co.uk</a> d</div>'],
  ['javascript://a%0ab() [[c](javascript://d) e', '<div>javascript://a%0ab() [c](javascript://d) e</div>'],
  ['me@a.org d', '<div><a href="mailto:me@a.org">me@a.org</a> d</div>'],
  ['https://a.b/c, d', '<div><a href="https://a.b/c">https://a.b/c</a>, d</div>'],
  [
    'https://a.b/c_(d)).{Enter}e',
    '<div><a href="https://a.b/c_(d)">https://a.b/c_(d)</a>).</div><div>e</div>',
  ],
  [
    'me@a.org! a.org? d',
    '<div><a href="mailto:me@a.org">me@a.org</a>! <a href="http://a.org">a.org</a>? d</div>',
  ],
  ['on 10 12 2025 d', '<div>on 10 12 2025 d</div>'],
  ['hi :) d', '<div>hi 🙂 d</div>'],
])('%s becomes %s', async (typed, expected) => {
  expect(await type(typed)).toBe(expected);
});

test.each([
  [':smile:', '😄'],
  ['[site](a.org)', 'site'],
])('on a keyboard that presses no keys one writes on behind what %s became', async (typed, expected) => {
  editor = await startEditor('<vq-note><div><br /></div><div>the next line</div></vq-note>', {
    rte: { typebehind },
  });
  editor.field.focus();
  editor.selection.placeCursorAtStart();
  // Inserted text raises no key events, so the replacement has to be set off by the input alone.
  // The sign arrives in one piece, then the blank, then the "x" that shows where the caret ended
  // up; the second line would reveal a caret that slipped down.
  for (const text of [typed, ' ', 'x']) await cdp().send('Input.insertText', { text });
  expect([...editor.field.children].map(line => line.textContent!.replace('\u00a0', ' '))).toEqual([
    `${expected} x`,
    'the next line',
  ]);
});

// A pause of a second ends a step to undo.
test.each([0, 1200])('what was typed comes back after %i ms, and isn’t replaced again', async pause => {
  await type('1. ');
  await new Promise(resolve => setTimeout(resolve, pause));
  // Set by hand, this makes the coming Backspace take the replacement back instead of deleting a
  // character.
  editor.context.typebehind.undo = true;
  await userEvent.keyboard('{Backspace}');
  expect(savedContent(editor)).toBe('<div>1.</div>');
  // The same blank that made the list is typed once more; now "1." has to remain text. The pattern
  // accepts either kind of blank.
  await userEvent.keyboard(' ');
  expect(editor.field.textContent).toMatch(/^1\.\s$/);
});

test.each([
  ['a :) ', 'a :) x'],
  ['a a.com ', 'a a.com x'],
  ['a a.com{Tab}', 'a a.com x'],
])('Backspace after "%s" takes back the replacement with its key', async (keys, expected) => {
  // The key that set off the replacement must go with it: were its blank still there, the one
  // typed after Backspace would make two before the "x". For Tab, the whole gap has to vanish.
  await type(keys);
  editor.context.typebehind.undo = true;
  await userEvent.keyboard('{Backspace} x');
  expect(savedContent(editor).replaceAll('\u00a0', ' ')).toBe(`<div>${expected}</div>`);
});

test('undoing what was written after a replacement leaves the caret behind it', async () => {
  // Undo takes back the "b" but not the smiley. An "x" typed next shows whether the caret stands
  // behind the emoji; the blank between may have gone with the undone step, hence the optional one
  // in the pattern.
  await type('a :) b');
  editor.execCommand('undo');
  await userEvent.keyboard('x');
  expect(editor.field.textContent).toMatch(/^a\s🙂\s?x$/u);
});

test('a phone number can be called from the editor, and is stored as text', async () => {
  // The link lives in the field only. The saved note holds the bare number, so the field has to be
  // asked for the address.
  expect(await type('call 555-1234 d')).toBe('<div>call 555-1234 d</div>');
  expect(editor.field.querySelector('a.vq-phone')?.getAttribute('href')).toBe('tel:555-1234');
});

test('only what the host switched on is replaced', async () => {
  // With lists switched off, the dash stays a dash, while the address behind it is still linked.
  expect(await type('- a.com b', { url: true })).toBe('<div>- <a href="http://a.com">a.com</a> b</div>');
});

test('an address that is pasted into a half-typed link becomes that link’s', async () => {
  await type('[[label](');
  // The pasted address has to stay plain text in the half-typed sign: inside a link of its own the
  // closing bracket and blank would find no match, as the rules look at one text node and skip
  // those in links.
  editor.execCommand('paste', { type: 'plain', value: 'https://a.example/b' });
  await userEvent.keyboard(') ');
  expect(savedContent(editor)).toContain('<div><a href="https://a.example/b">label</a>');
});

test('a check box that is typed after an embedded file leaves the file', async () => {
  const resources = { bb: { hash: 'bb', mime: 'application/pdf', url: 'corvantacid:bb' } };
  editor = await startEditor('<vq-note><div><vq-media hash="bb" type="application/pdf" /></div></vq-note>', {
    env: { client: 'mac' },
    rte: { typebehind, resources },
  });
  editor.field.focus();
  placeCaretAfter(editor.field.querySelector('embed, object')!);
  // The box is typed behind the file in the same line, and the saved order, file first, proves
  // that clearing the sign took nothing before it.
  await userEvent.keyboard(' [[] a');
  expect(savedContent(editor)).toMatch(/<vq-media .*<vq-todo /);
});

test('backquotes before a text open a code block above it', async () => {
  // Home puts the backquotes in front of "words", so the line isn't empty once they are cleared.
  // The blank opens the block, "let" is written in it, and "words" stays in the line after it.
  await type('words{Home}``` let');
  expect(editor.field.querySelector('.vq-code')?.textContent).toBe('let');
  expect(editor.field.querySelector('.vq-code + div')?.textContent).toBe('words');
});

/**
 * Each sign carries the key that sets it off: a blank for most, Enter for the horizontal rule.
 */
const signs = [
  ...['- ', '5) ', '[[] ', '[[][[] ', '``` ', '---{Enter}', ':) '],
  ...['a.com ', '[[site](a.org) '],
];
/**
 * Apart from the plain line, every place has a neighbour of its own, so that a replacement which
 * swallows the next item, cell or line is noticed.
 */
const places: Record<string, (line: string) => string> = {
  'a line': line => line,
  'an item': line => `<ul><li>${line}</li><li><div>己</div></li></ul>`,
  'a cell': line => `<table><tr><td>${line}</td><td><div>己</div></td></tr></table>`,
  'a quote': line => `<blockquote>${line}<div>己</div></blockquote>`,
};

test.each(Object.entries(places))(
  'whatever a sign becomes in %s, the words around it stay, and it can be taken back',
  { timeout: 120_000 },
  async (_, hold) => {
    editor = await startEditor('', { rte: { typebehind } });
    const content = `<div>甲</div>${hold('<div>乙<b>丙</b>丁</div>')}<div>戊</div>`;
    // Only the Chinese characters are kept. They occur in the prepared content and in no sign, so
    // tags, typed letters and emoji can't blur the comparison.
    const words = () => savedContent(editor).replace(/<[^>]*>|[^\u3400-\u9fff]/g, '');
    for (const sign of signs)
      for (const [word, side] of [
        ['乙', 'before'],
        ['乙', 'after'],
        ['丁', 'after'],
      ] as const) {
        // Nine signs at three spots make 27 rounds in one editor, so each begins with fresh
        // content.
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${content}</vq-note>` });
        editor.field.focus();
        placeCaret(editor, word, side);
        const [before, all] = [savedContent(editor), words()];
        await userEvent.keyboard(sign);
        expect(words(), `${sign} ${side} ${word}`).toBe(all);
        // Runs until the command reports that nothing is left to undo. The comparison after it
        // holds only if setting the content wasn't itself a step that undo takes back.
        while (editor.execCommand('undo'));
        expect(savedContent(editor), `${sign} ${side} ${word}, taken back`).toBe(before);
      }
  },
);

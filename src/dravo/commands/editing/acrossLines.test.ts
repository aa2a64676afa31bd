/*
 * Checks edits whose selection crosses lines, code, lists, rules or links, with real key and
 * composition input in a browser. A short notation is expanded to note markup, its marks become
 * the selection, and after the input the saved content is brought to the same form and compared.
 * The first table also undoes once and expects the content from before the input. The later tests
 * set the selection by DOM offsets that the marks don't express.
 */
import { afterEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { selectMarked } from '../../content/testing/selectMarked';
import { savedContent, startEditor } from '../../shell/testing/startEditor';

/**
 * Shared with the cleanup, which uses "?." because a failed start leaves nothing to clean up.
 */
let editor: Editor;
afterEach(() => editor?.cleanup());

/** In the cases a line stands in brackets, code in braces, and "/" for the break in an empty line. */
const markup = (short: string) =>
  short
    .replaceAll('{', '<div style="-vq-codeblock: true;">')
    .replaceAll('[/]', '[<br />]')
    .replaceAll('[', '<div>')
    .replace(/[\]}]/g, '</div>');

/**
 * Saved code blocks may carry more styles than the notation gives them, so their opening tag is
 * cut down to the one that "{" expands to. No-break spaces count as plain ones here.
 */
const saved = () =>
  savedContent(editor)
    .replace(/<div style="[^"]*codeblock[^"]*">/g, markup('{'))
    .replaceAll('\u00a0', ' ')
    // After a pause an empty line comes below a list or code at the note's end.
    .replace(/(<\/(?:ul|ol|div)>)<div><br \/><\/div>$/, '$1');

/**
 * Two updates of the pending text, "n" and "ni", come before the final character, as with an input
 * method. An editor that treats an update as finished text would leave letters behind.
 */
async function compose(): Promise<void> {
  for (const text of ['n', 'ni'])
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await cdp().send('Input.insertText', { text: '你' });
}

/** Keys, with "~" for a composed word; or a command. */
async function act(input: string): Promise<void> {
  if (input.startsWith('!')) editor.execCommand(input.slice(1), undefined, undefined, true);
  else if (input === '~') await compose();
  else await userEvent.keyboard(input);
}

const picture = '<img src="x.png" />';

// In the first case the selection runs from behind "ab" to behind "e": "cd" and "e" go, the
// composed word takes their place, and "f" moves up into the first line.
test.each([
  ['[ab‹][cd][e›f]', '~', '[ab你f]'],
  ['[a ‹b][c› d]', '{Backspace}', '[a  d]'],
  ['[‹ab]<h2>c›d</h2>', 'X', '<h2>Xd</h2>'],
  ['<h2>ab</h2>[|cd]', '{Backspace}', '<h2>abcd</h2>'],
  ['<h2>ab|</h2>{[cd]}[e]', '{Delete}', '<h2>abcd</h2>[e]'],
  ['[a]{[b‹c]}[d›<b>e</b>][f]', '{Delete}', '[a]{[be]}[f]'],
  ['[a‹b]{[c›d][e]}[f]', 'X', '[aXd]{[e]}[f]'],
  [`[a]{[b‹c]}[d›${picture}][f]`, '{Delete}', `[a]{[b]}[${picture}][f]`],
  ['<ul><li>[a‹b]</li></ul>[c›d]', '!delete', '<ul><li>[ad]</li></ul>'],
  ['[a]<blockquote>[|]</blockquote>[b]', '{Delete}', '[a][b]'],
  ['[a]{[‹b]}[c›][d]', 'X', '[a][X][d]'],
  ['[a][<hr />][|b]', '{Backspace}', '[a][b]'],
  ['[a]{[b]}<hr />[|c]', '{Backspace}', '[a]{[b]}[c]'],
  ['[a][<a href="https://e.org/">‹b›</a>][c]', '!codeblock', '[a]{[b]}[c]'],
  [
    '[ab‹<a href="https://e.org/">›cd</a>]',
    '!insertparagraph',
    '[ab<br />][<a href="https://e.org/">cd</a>]',
  ],
  [
    '[ab‹<a href="https://e.org/">›cd</a>]',
    '!inserthorizontalrule',
    '[ab]<hr />[<a href="https://e.org/">cd</a>]',
  ],
  [`[‹a${picture}b›][c]`, '!codeblock', `[a${picture}b][c]`],
  [
    '<ol><li>[a]</li><ol><li>[b|]</li></ol><li>[c]</li></ol>',
    '!insertorderedlist',
    '<ol><li>[a]</li></ol>[b]<ol><li>[c]</li></ol>',
  ],
  ['[a|b]', '{Tab}', '[a    b]'],
])('in %s, %s leaves %s; one undo takes it back', async (before, input, after) => {
  editor = await startEditor(`<vq-note>${markup(before)}</vq-note>`);
  selectMarked(editor);
  // Comes after the marks have become a selection and before the input, so that one undo leads
  // back to what original holds.
  editor.undoRedo!.refreshCurrentState();
  const original = saved();
  await act(input);
  expect(saved()).toBe(markup(after));
  editor.execCommand('undo');
  expect(saved()).toBe(original);
});

// The numbers count the note's child blocks, not letters: 2, 2 in the second case is a caret
// between the two rules, where no line exists until the word is written.
test.each([
  ['<hr />[b]', 0, 0, 'X', '[X]<hr />[b]'],
  ['[a]<hr /><hr />[b]', 2, 2, '~', '[a]<hr />[你]<hr />[b]'],
  ['[<a href="https://e.org/">a</a>][b]', 0, 1, '{Enter}X', '[/][X][b]'],
  ['[a]<hr />[b]', 0, 1, 'X', '[X]<hr />[b]'],
  ['[a][b]', 0, 2, '{Enter}X', '[/][X]'],
  ['[a]<hr /><hr />[b]', 2, 2, '{Backspace}X', '[a][X]<hr />[b]'],
])('in %s from block %i to %i, %s leaves %s', async (before, from, to, input, after) => {
  editor = await startEditor(`<vq-note>${markup(before)}</vq-note>`);
  editor.field.focus();
  document.getSelection()!.setBaseAndExtent(editor.field, from, editor.field, to);
  await act(input);
  expect(saved()).toBe(markup(after));
});

test('a picture that a new paragraph begins with outlives a letter that is written and deleted before it', async () => {
  editor = await startEditor(`<vq-note>${markup(`[a|${picture}][b]`)}</vq-note>`);
  selectMarked(editor);
  await act('!insertparagraph');
  await act('X{Backspace}');
  // The DOM lets an img have child nodes though they never show, so the empty list proves that no
  // text or break was put inside the picture. A lost picture fails too.
  expect(editor.field.querySelector('img')?.childNodes).toHaveLength(0);
});

test('a word is composed once behind the break of an empty line', async () => {
  editor = await startEditor(`<vq-note>${markup('[a][/][b]')}</vq-note>`);
  editor.field.focus();
  // Offset 1 in a line that holds just a break is the place behind that break.
  document.getSelection()!.collapse(editor.field.children[1], 1);
  await compose();
  expect(saved()).toBe(markup('[a][你][b]'));
});

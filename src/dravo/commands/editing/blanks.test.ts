/*
 * Checks that blanks survive where typing, deleting or splitting happens next to formats and
 * links. Such blanks easily end up at the edge of a line or element, where HTML collapses them.
 * The marks in a line become the selection, then commands, keys or raw browser input follow, and
 * the text is compared.
 */
import { afterEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { selectMarked } from '../../content/testing/selectMarked';
import { startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

/**
 * Its text is one letter, so replacing "b<" by "b|<" puts the caret mark at the end inside the
 * link.
 */
const link = '<a href="https://e.org/">b</a>';

// In the third case two Backspaces take "y" and "m", which leaves the blank before the bold word
// at the start of the line; it must still be there once "our" is written.
test.each([
  ['‹my› <b>bold</b> word', '{Backspace}our', 'our bold word'],
  ['‹my› <b>bold</b> word', '!delete our', 'our bold word'],
  ['my| <b>bold</b> word', '{Backspace}{Backspace}our', 'our bold word'],
  ['|my <b>bold</b> word', '{Delete}{Delete}our', 'our bold word'],
  [`‹a› ${link} c`, '{Backspace}x', 'x b c'],
  [`<i>a</i> ‹${link}›`, '{Backspace}x', 'a x'],
  ['a <b>‹bold›</b>', '{Backspace}x', 'a x'],
  ['‹my› <b>bold</b> word', 'our', 'our bold word'],
  ['see <b>bold|</b> two', '{Enter}x', 'see bold/x two'],
  ['see <i>a|</i> two', '{Enter}x', 'see a/x two'],
  [`see ${link.replace('b<', 'b|<')} two`, '{Enter}x', 'see b/x two'],
  ['one |two', '{Enter}{ArrowLeft}x', 'one x/two'],
  ['<b>one</b> |two', '{Enter}{ArrowLeft}x', 'one x/two'],
  ['see <b>bold|</b> two', '!insertparagraph x', 'see bold/x two'],
])('%s, then %s, is read as %s', async (line, steps, expected) => {
  editor = await startEditor(`<vq-note><div>${line}</div><div>end</div></vq-note>`);
  selectMarked(editor);
  // Splits "!delete our" into the command "delete" and the keys "our"; without the "!" the command
  // is undefined and the whole string is keys.
  const [, command, keys] = /^(?:!(\w+) )?(.*)$/.exec(steps)!;
  if (command) editor.execCommand(command, undefined, undefined, true);
  await userEvent.keyboard(keys);
  const lines = [...editor.field.children].map(({ textContent }) => textContent!.replaceAll('\u00a0', ' '));
  expect(lines.join('/')).toBe(`${expected}/end`);
});

test.each([
  [link.replace('b<', 'b|<'), ' x y', 'b x y'],
  [link.replace('b<', 'b|<').concat('c'), ' ', 'b c'],
  [`a|${link}`, ' x ', 'a x b'],
  [`a| ${link}`, 'x', 'ax b'],
  [`ax| ${link}`, '{Backspace}', 'a b'],
  [`${link.replace('b<', 'bx|<')} c`, '{Backspace}', 'b c'],
  ['<b>ax|</b> b', '{Backspace}y', 'ay b'],
  [`a two| ${link}`, '{Control>}{Backspace}{/Control}{Backspace}', 'a b'],
])('a line may break at each blank beside a link, whatever one types: %s', async (line, keys, expected) => {
  editor = await startEditor(`<vq-note><div>${line}</div></vq-note>`);
  selectMarked(editor);
  await userEvent.keyboard(keys);
  // No-break spaces aren't turned into plain ones here, unlike above: one left beside the link
  // would keep the line from breaking there, and fails the test.
  expect(editor.field.textContent).toBe(expected);
});

// While the accent replaces "word", the blank after "the" is the last thing in the link. The empty
// rest puts it at the line's end as well.
test.each(['', ' end'])('an accent typed over a link’s last word stands behind its blank: %s', async rest => {
  editor = await startEditor(`<vq-note><div>${link.replace('b<', 'the ‹word›<')}${rest}</div></vq-note>`);
  selectMarked(editor);
  await cdp().send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 });
  await cdp().send('Input.insertText', { text: 'é' });
  expect(editor.field.textContent).toBe(`the é${rest}`);
});

test('several words at once over a line’s first word stay apart from the next one, and have none of its format', async () => {
  editor = await startEditor('<vq-note><div>‹alot› <b>more</b></div></vq-note>');
  selectMarked(editor);
  await cdp().send('Input.insertText', { text: 'a lot' });
  expect(editor.field.textContent).toBe('a lot more');
  // The formatted element still holds "more" alone, so the new words haven't slipped into it.
  expect(editor.field.querySelector('span')!.textContent).toBe('more');
});

test.each(['', ' c'])(
  'the blank that a phone writes with a full stop behind a link stays: %s',
  async rest => {
    editor = await startEditor(`<vq-note><div>${link.replace('b<', 'b|<')}${rest}</div></vq-note>`);
    selectMarked(editor);
    // Stop and blank arrive as one insertion. In the first case that blank ends the line until "x"
    // follows.
    for (const text of ['. ', 'x']) await cdp().send('Input.insertText', { text });
    expect(editor.field.textContent).toBe(`b. x${rest}`);
  },
);

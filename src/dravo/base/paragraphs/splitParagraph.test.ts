/*
 * Runs an editor in a real browser and checks what breaking a line at the caret does to lists,
 * tasks, quotes, table cells and embedded files. Each test starts an editor on its own markup,
 * focuses the field, sets the caret by a piece of text, and then sends keys or a command. The
 * outcome is read from the live field or from the saved content, and the editor is cleaned up
 * last.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

test('a blank at the start of the new line outlives what is written before it', async () => {
  const editor = await startEditor('<vq-note><ul><li><div>one two</div></li></ul></vq-note>');
  editor.field.focus();
  placeCaret(editor, 'one');
  await userEvent.keyboard('{Enter}x');
  const items = [...editor.field.querySelectorAll('li')].map(({ textContent }) => textContent);
  // A no-break space counts as a blank here, so the test fails when the blank is lost, not when
  // its kind changes.
  expect(items.map(text => text?.replaceAll('\u00a0', ' '))).toEqual(['one', 'x two']);
  editor.cleanup();
});

test.each([
  '<div><div>onetwo</div><div>three</div></div>',
  '<blockquote>onetwo<div>three</div></blockquote>',
])('Enter in a block within an item leaves all words in their order: %s', async content => {
  const editor = await startEditor(`<vq-note><ul><li>${content}</li></ul></vq-note>`);
  editor.field.focus();
  placeCaret(editor, 'one');
  await userEvent.keyboard('{Enter}');
  // The joined text shows lost or reordered words only; how many blocks the split leaves is not
  // checked.
  expect(editor.field.textContent).toBe('onetwothree');
  editor.cleanup();
});

test.each([
  ['an item', '<ul><li><div>TEXT</div></li></ul>'],
  ['a task', '<div><vq-todo />TEXT</div>'],
])('Enter behind the inline code of the newer editor leads into the new line of %s', async (_, content) => {
  const text = '<code style="-vq-code: true">one</code> two';
  const editor = await startEditor(`<vq-note>${content.replace('TEXT', text)}</vq-note>`);
  editor.field.focus();
  placeCaret(editor, 'one');
  await userEvent.keyboard('{Enter}x');
  const written = Array.from(editor.field.querySelectorAll('div'), ({ textContent }) => textContent);
  // Matching the whole list of divs also rules out an extra wrapper or an empty line.
  expect(written.map(words => words.replaceAll('\u00a0', ' '))).toEqual(['one', 'x two']);
  editor.cleanup();
});

test.each(['Enter', 'insertparagraph', 'resources'])(
  '%s in a cell that holds its text directly breaks no row',
  async how => {
    const resources = { aa: { hash: 'aa', mime: 'image/png', url: 'corvantacid:aa' } };
    const editor = await startEditor(
      '<vq-note><table><tr><td><a href="https://a.b/">one</a></td><td>two</td></tr></table></vq-note>',
      { rte: { resources } },
    );
    editor.field.focus();
    placeCaret(editor, 'one');
    // Only the key press takes the path through keyboard handling; the other two call the command
    // directly.
    if (how === 'Enter') await userEvent.keyboard('{Enter}');
    else
      editor.execCommand(
        how,
        how === 'resources' ? [{ action: 'insert', hash: 'aa', mime: 'image/png' }] : undefined,
      );
    // The first cell ends with two child elements, while the second still holds bare text and so
    // counts 0. A cell that was itself split would add a third entry.
    expect([...editor.field.querySelectorAll('td')].map(cell => cell.children.length)).toEqual([2, 0]);
    editor.cleanup();
  },
);

test('an embedded file that is left alone in its line stays', async () => {
  const resources = { bb: { hash: 'bb', mime: 'application/pdf', url: 'corvantacid:bb' } };
  const editor = await startEditor(
    '<vq-note><ul><li><div><vq-media hash="bb" type="application/pdf" />x</div></li></ul></vq-note>',
    { env: { client: 'mac' }, rte: { resources } },
  );
  editor.field.focus();
  placeCaret(editor, 'x');
  // Backspace removes the x, so the old line has no text when Enter splits it, and only the
  // embedded file keeps it from being emptied.
  await userEvent.keyboard('{Backspace}{Enter}');
  expect(savedContent(editor)).toMatch(/<li><div><vq-media .*<\/li><li>/);
  editor.cleanup();
});

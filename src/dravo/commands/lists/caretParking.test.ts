/*
 * Drives a real editor with a faked iPhone user agent to check what an Enter inside a list leaves
 * behind. The first test counts the input events that reach the field and reads the resulting
 * items; the second walks back through undo and compares saved contents. Both start from the same
 * note, and the editor must be started after the user agent is mocked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => {
  editor?.cleanup();
  vi.restoreAllMocks();
});

test('the keyboard of iOS sees each Enter in a list, and the note none of that', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (iPhone)');
  editor = await startEditor('<vq-note><ul><li><div>one two</div></li></ul><div>end</div></vq-note>');
  editor.field.focus();
  // The caret splits "one two". The first Enter leaves "two" in a new item, x goes before it, two
  // more Enters part off "x" and an empty item, and y lands before "two": four items from three
  // Enters.
  placeCaret(editor, 'one ');
  const inputs: string[] = [];
  editor.field.addEventListener('input', event => inputs.push((event as InputEvent).inputType));
  await userEvent.keyboard('{Enter}x{Enter}{Enter}y');
  expect(inputs.filter(type => type === 'insertParagraph')).toHaveLength(3);
  expect([...editor.field.querySelectorAll('li')].map(item => item.textContent?.trim())).toEqual([
    'one',
    'x',
    '',
    'ytwo',
  ]);
  expect(savedContent(editor)).toMatch(/<\/ul><div>end<\/div>$/);
  expect(editor.field.querySelector('mobile-cursor-parking')).toBeNull();
});

test('what iOS needs for an Enter in a list never comes back by undo', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (iPhone)');
  editor = await startEditor('<vq-note><ul><li><div>one two</div></li></ul><div>end</div></vq-note>');
  editor.field.focus();
  placeCaret(editor, 'one ');
  const seen = [savedContent(editor)];
  await userEvent.keyboard('{Enter}');
  seen.push(savedContent(editor));
  await userEvent.keyboard('x');
  editor.execCommand('undo');
  // The first undo takes back only the x, so typing and Enter are separate steps here.
  expect(savedContent(editor)).toBe(seen[1]);
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(seen[0]);
  await userEvent.keyboard('y');
  expect(savedContent(editor)).toBe(seen[0].replace('one ', 'one y'));
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(seen[0]);
});

/*
 * Sends keydown events through writesText: letters, also with Control and Alt held together, and
 * input method keys count as writing, while a shortcut, a blank and an arrow don't.
 */
import { expect, test } from 'vitest';
import { writesText } from './writesText';

test.each<[string, KeyboardEventInit, boolean]>([
  ['a letter', { key: 'a' }, true],
  ['a letter that a Polish keyboard types with AltGr', { key: 'ą', ctrlKey: true, altKey: true }, true],
  ['what an input method takes', { key: 'Process', keyCode: 229 }, true],
  ['a shortcut', { key: 'b', ctrlKey: true }, false],
  ['the blank that presses a button', { key: ' ' }, false],
  ['an arrow', { key: 'ArrowDown' }, false],
])('%s', (_, key, isWriting) => {
  expect(writesText(new KeyboardEvent('keydown', key))).toBe(isWriting);
});

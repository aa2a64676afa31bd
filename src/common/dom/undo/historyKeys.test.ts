import { expect, test } from 'vitest';
import { historyKey } from './historyKeys';

test.each([
  ['z', 90, false, 'undo'],
  ['Z', 90, true, 'redo'],
  ['я', 90, false, 'undo'],
  ['Я', 90, true, 'redo'],
  // A French keyboard has it where others have the "z".
  ['w', 87, false, undefined],
  ['é', 50, false, undefined],
])('Control and "%s" (%i, Shift: %s): %s', (key, keyCode, shiftKey, expected) => {
  const event = new KeyboardEvent('keydown', { key, keyCode, shiftKey, ctrlKey: true });
  expect(historyKey(event)).toBe(expected);
});

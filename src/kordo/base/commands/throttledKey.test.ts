/*
 * Types through a real key map to show that the throttle goes by time and by whether the note or
 * caret has changed.
 */
import { splitBlock } from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openNote, p, shape } from '../testing/noteView';
import { pressedAt, throttledKey } from './throttledKey';

test('a key that bounces acts once, one between two letters always', async () => {
  const view = openNote([], [p('|')], [keymap({ Enter: throttledKey(splitBlock) })]);
  await userEvent.keyboard('a{Enter}b{Enter}c');
  expect(shape(view)).toBe('p(a) p(b) p(c|)');
  const press = () =>
    view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, bubbles: true }));
  // Typing c changed the note, so the first press runs; the second finds nothing changed.
  press();
  press();
  expect(shape(view)).toBe('p(a) p(b) p(c) p(|)');
  // Only the time differs here: 200 ms on is past the limit of 100.
  pressedAt(performance.now() + 200, press);
  expect(shape(view)).toBe('p(a) p(b) p(c) p() p(|)');
});

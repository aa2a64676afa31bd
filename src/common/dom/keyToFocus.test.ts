/*
 * Sends a key to the first of two fields while a listener on the document moves the focus to the
 * second, and records which field's own listener hears it.
 */
import { expect, test } from 'vitest';
import { keyToFocus } from './keyToFocus';

test.each([
  ['goes on in', false],
  ['was for the field that it has closed, and not for', true],
])('a key %s the field to which it has led', (_, isAnswered) => {
  const fields = [1, 2].map(() => document.body.appendChild(document.createElement('input')));
  const pressed: number[] = [];
  for (const [i, field] of fields.entries()) field.addEventListener('keydown', () => pressed.push(i));
  const lead = (event: KeyboardEvent) => {
    if (isAnswered) event.preventDefault();
    fields[1].focus();
    keyToFocus(event);
  };
  fields[0].focus();
  // Capturing on the document comes before the first field's listener, so that one can still be
  // stopped.
  document.addEventListener('keydown', lead, { capture: true, once: true });
  fields[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'z', bubbles: true, cancelable: true }));
  expect(pressed).toEqual([isAnswered ? 0 : 1]);
  for (const field of fields) field.remove();
});

/*
 * Builds an element for each row, sends it a dragover and a drop that carry a file or a link, and
 * reads from both whether the default was prevented.
 */
import { expect, test } from 'vitest';
import { refuseStrayDrops } from './refuseStrayDrops';

refuseStrayDrops();

const file = new File([''], 'a.txt');

test.each([
  ['a file on the page', '<p></p>', file, true],
  ['a link on the page', '<p></p>', 'https://a.test/', true],
  ['a link in a text', '<p contenteditable></p>', 'https://a.test/', false],
  ['a link in a field', '<input/>', 'https://a.test/', false],
  ['a file in a field', '<input/>', file, true],
])('whether the browser is kept from opening it: %s', (_, markup, dropped, isRefused) => {
  document.body.innerHTML = markup;
  const dataTransfer = new DataTransfer();
  if (typeof dropped === 'string') dataTransfer.setData('text/uri-list', dropped);
  else dataTransfer.items.add(dropped);
  for (const type of ['dragover', 'drop']) {
    const event = new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true });
    // `dispatchEvent` answers false once a listener has prevented the default, hence the negation.
    // Without bubbling the event would not reach the document.
    expect(document.body.firstChild!.dispatchEvent(event)).toBe(!isRefused);
  }
});

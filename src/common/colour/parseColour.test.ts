/*
 * Checks that colours come out the same after two different ones parsed before them.
 */
import { expect, test } from 'vitest';
import { parseColour } from './parseColour';

test.each([
  ['a colour that this browser paints', 'rebeccapurple', { r: 102, g: 51, b: 153, a: 1 }],
  ['that of links, as other pages write it', '-webkit-link', { r: 0, g: 0, b: 238, a: 1 }],
  ['none that only an element can have', 'env(link, red)', null],
  ['none that an element takes over', 'inherit', null],
])('reads %s, whatever came before', (_, text, colour) => {
  for (const before of ['#010203', 'rgb(9 9 9)']) {
    parseColour(before);
    // The trailing space gives the second round its own key in the cache, so the text is read
    // again.
    expect(parseColour(`${text}${before === '#010203' ? '' : ' '}`)).toEqual(colour);
  }
});

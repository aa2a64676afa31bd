/*
 * Checks that only a whole known name is decoded: "&notit;" stays, although "&not" begins it.
 */
import { expect, test } from 'vitest';
import { decodeHTMLStrict } from './namedCharacters';

test.each([
  ['&copy;', '©'],
  ['&quot;', '"'],
  ['&NotEqualTilde;', '\u2242\u0338'],
  ['&notit;', '&notit;'],
  ['&nothing;', '&nothing;'],
  ['&#12a;', '&#12a;'],
])('%s is read as %s', (reference, text) => {
  expect(decodeHTMLStrict(reference)).toBe(text);
});

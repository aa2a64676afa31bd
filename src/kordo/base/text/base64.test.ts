/*
 * Checks the stored base64 form, the letters of column heads and the recognition of data
 * addresses, mostly through tables of inputs and expected results.
 */
import { describe, expect, it } from 'vitest';
import { columnLetters } from '../../tables/smart/columnLetters';
import { decodeBase64Text, encodeBase64Text, isDataUrl } from './base64';

describe('text codecs', () => {
  it('restores text whose base64 has both special characters', () => {
    // The tildes encode to fn5+ and the question marks to Pz8/, so both special characters occur.
    const text = '~~~???>>>公式 \\frac{1}{2}';
    const stored = encodeBase64Text(text);
    expect(stored).toMatch(/_.*\/|\/.*_/);
    expect(stored).not.toContain('+');
    expect(decodeBase64Text(stored)).toBe(text);
  });

  // Letters repeat instead of counting on: 27 gives BB, not AB.
  it.each([
    [0, 'A'],
    [25, 'Z'],
    [26, 'AA'],
    [27, 'BB'],
    [52, 'AAA'],
  ])('heads column %i with %s', (index, letters) => expect(columnLetters(index)).toBe(letters));

  it.each([
    ['data:image/png;base64,iVBORw0KGgo=', true],
    [' data:text/plain;charset=utf-8,hello%20there ', true],
    ['data:,', true],
    ['https://example.com/data:,x', false],
    ['', false],
  ])('tells whether %j is a data address', (text, expected) => expect(isDataUrl(text)).toBe(expected));
});

/*
 * Draws 100 identifiers and checks that each text decodes to its bytes and that none comes twice.
 */
import { expect, test } from 'vitest';
import { base64ToBytes } from '../text/base64';
import { randomBase64UrlIdWithBytes } from './ids';

test('an identifier is the text of its bytes, and of version 4', () => {
  const found = new Set<string>();
  for (let i = 0; i < 100; i++) {
    const { bin, str } = randomBase64UrlIdWithBytes();
    expect(str).toMatch(/^[\w-]{22}$/);
    expect(base64ToBytes(str)).toEqual(bin);
    // The upper four bits of byte 6 hold the version, the upper two of byte 8 the variant, binary
    // 10.
    expect([bin[6] >> 4, bin[8] >> 6]).toEqual([4, 2]);
    found.add(str);
  }
  expect(found.size).toBe(100);
});

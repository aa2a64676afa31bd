/*
 * Checks that decodeTextFile finds the encoding from the bytes alone.
 */
import { expect, test } from 'vitest';
import { decodeTextFile } from './decodeTextFile';

// Rows without a third value expect the default text. The cut one has one unreadable letter beside
// four good ones: 1 * 3 isn't above 4, so it stays UTF-8.
test.each<[string, number[], string?]>([
  ['UTF-8', [0xe4, 0xbd, 0xa0, 0xe5, 0xa5, 0xbd]],
  ['UTF-8 with its mark', [0xef, 0xbb, 0xbf, 0xe4, 0xbd, 0xa0, 0xe5, 0xa5, 0xbd]],
  ['UTF-8 that was cut amid a letter', [...new TextEncoder().encode('你好你好'), 0xe5], '你好你好\ufffd'],
  ['GB 18030', [0xc4, 0xe3, 0xba, 0xc3]],
  ['UTF-16', [0xff, 0xfe, 0x60, 0x4f, 0x7d, 0x59]],
  ['UTF-16, the other way round', [0xfe, 0xff, 0x4f, 0x60, 0x59, 0x7d]],
])('a text file in %s reads as it was written', (_encoding, bytes, text = '你好') => {
  expect(decodeTextFile(Uint8Array.from(bytes).buffer)).toBe(text);
});

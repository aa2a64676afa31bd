/*
 * Checks encryption and decryption of texts against fixed samples, and the two current ciphers
 * against each other. Stored samples of both formats go through decryptText, which picks the
 * format by the record's tag. RC2 and the check of the old format are also tried alone, so that a
 * failure there can be told from one in the surrounding format. The last test damages a record
 * byte by byte and looks at what is logged.
 */
import { expect, test, vi } from 'vitest';
import { getLogger } from '../../../common/log/loggers';
import { base64ToBytes, bytesToBase64 } from '../../base/text/base64';
import { legacyCheck } from './legacyText';
import * as libraryCipher from './libraryCipher';
import * as nativeCipher from './nativeCipher';
import { decryptRc2 } from './rc2';
import { decryptText, encryptText } from './textCipher';

const phrase = 'correct horse 密码';

/** Made with other programs' implementations of the same algorithms. */
const stored = {
  current:
    'VlFDMAABAgMEBQYHCAkKCwwNDg8QERITFBUWFxgZGhscHR4fICEiIyQlJicoKSorLC0uL/LUaQFle0JIx6VLFcb8+AEbBPxxHJGF+FqgDFGnJ/mdhTOG7zeEtlEM2zA2L577v9wCfWusP43ikdhDeJ845jA=',
  empty:
    'VlFDMAMEBQYHCAkKCwwNDg8QERIoKSorLC0uLzAxMjM0NTY3UFFSU1RVVldYWVpbXF1eX9Qn28VOC+XaBQIzp5YF1ade8aN8EJIQp7K8zmCWMrqpwqyku2C60Cs6daRZqzsXYg==',
  old: '9W4wMvK0HwaYQ4Wq0GZa6w==',
  oldUnicode: 'Gwq7prmxdS15ADaQfrYYNUgCdgdGVJD1wILhqyJ987Y=',
};

test.each([
  [phrase, stored.current, 'Grüße, 世界 🌍'],
  ['', stored.empty, ''],
  ['secret', stored.old, '123456789'],
  ['пароль 密码', stored.oldUnicode, 'Zeile eins\n第二行 ✓'],
])('unlocks what is stored (%#)', async (passphrase, data, text) => {
  expect(await decryptText(passphrase, data)).toBe(text);
});

test('RC2 as its standard has it', () => {
  const bytes = (hex: string) => Uint8Array.from(hex.match(/../g) ?? [], byte => Number.parseInt(byte, 16));
  const key = '88bca90e90875a7f0f79c384627bafb2';
  // The same key with 64 and with 128 effective bits: only the mask and the downward pass of the
  // key expansion differ, and both cipher texts must decrypt to eight zero bytes.
  expect(decryptRc2(bytes(key), 64, bytes('1a807d272bbe5db1'))).toEqual(new Uint8Array(8));
  expect(decryptRc2(bytes(key), 128, bytes('2269552ab0f85ca6'))).toEqual(new Uint8Array(8));
});

test('the check of old texts', () => {
  // The CRC-32 of these digits is CBF43926; its complement is 340BC6D9, of which the first four
  // digits count.
  expect(legacyCheck(new TextEncoder().encode('123456789'))).toBe('340B');
});

test('each text is locked anew, and both ciphers read what the other wrote', async () => {
  const first = await encryptText(phrase, 'a 世');
  // The salts and the vector are drawn afresh for each call, so equal input gives different
  // output.
  expect(await encryptText(phrase, 'a 世')).not.toBe(first);
  const text = new TextEncoder().encode('a 世');
  expect(await libraryCipher.decrypt(phrase, base64ToBytes(first))).toEqual(text);
  const written = await libraryCipher.encrypt(phrase, text);
  expect(await nativeCipher.decrypt(phrase, written)).toEqual(text);
  // Empty text is still padded to one block of 16 bytes: 4 + 48 + 16 + 32 make 100 bytes, which
  // are 136 characters in base64.
  expect(await encryptText(phrase, '')).toHaveLength(136);
});

test('a wrong pass phrase or a damaged text gives nothing, and logs nothing of either', async () => {
  const log = vi.spyOn(getLogger('crypt'), 'error').mockImplementation(() => {});
  expect(await decryptText('wrong', stored.current)).toBeNull();
  expect(await decryptText('wrong', stored.old)).toBeNull();
  const { length } = base64ToBytes(stored.current);
  // One byte from each signed or signing part: key salt, MAC salt, vector, cipher text (which
  // starts at 52) and the end of the MAC. The tag is left out, since a change there would send the
  // text to the old format.
  for (const at of [4, 20, 36, 60, length - 1]) {
    const bytes = base64ToBytes(stored.current);
    bytes[at] ^= 1;
    expect(await decryptText(phrase, bytesToBase64(bytes))).toBeNull();
  }
  // Flattening the calls compares each logged argument, so a pass phrase or text passed along with
  // the message would show up too.
  expect(new Set(log.mock.calls.flat())).toEqual(new Set(['Invalid checksum.']));
  await expect(decryptText(phrase, '%%%')).rejects.toThrow();
});

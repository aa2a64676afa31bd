import { md5 } from '@noble/hashes/legacy.js';
import { base64ToBytes } from '../../base/text/base64';
import { decryptRc2 } from './rc2';

function crc32(bytes: Uint8Array): number {
  let crc = 0xffffffff;
  for (const byte of bytes) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
  }
  return ~crc >>> 0;
}

/** How a text of the old format shows that the pass phrase fits: it begins with this. */
export function legacyCheck(content: Uint8Array): string {
  return (~crc32(content) >>> 0).toString(16).slice(0, 4).toUpperCase();
}

/** Reads encrypted text of the old format; null when the pass phrase doesn't fit. */
export function decryptLegacyText(passphrase: string, data: string): string | null {
  const key = md5(new TextEncoder().encode(passphrase));
  const bytes = decryptRc2(key, 64, base64ToBytes(data));
  const content = bytes.subarray(4);
  if (String.fromCharCode(...bytes.subarray(0, 4)) !== legacyCheck(content)) return null;
  let end = content.length;
  while (end > 0 && content[end - 1] === 0) end--;
  return new TextDecoder('utf-8', { fatal: true }).decode(content.subarray(0, end));
}

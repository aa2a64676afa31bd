import { bytesToBase64 } from '../text/base64';

function randomUuidBytes(): Uint8Array {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  return bytes;
}

/** A random version-4 identifier: its 16 bytes, and its 22 characters of letters, digits, "-", "_". */
export function randomBase64UrlIdWithBytes(): { bin: Uint8Array; str: string } {
  const bin = randomUuidBytes();
  const str = bytesToBase64(bin).slice(0, 22).replaceAll('+', '-').replaceAll('/', '_');
  return { bin, str };
}

export function randomBase64UrlId(): string {
  return randomBase64UrlIdWithBytes().str;
}

import { bytesToBase64 } from '../text/base64';

/** Each block of a long note takes an identifier, and one call costs as much as another, however much it fetches. */
const supply = new Uint8Array(4096);
let used = supply.length;

function randomUuidBytes(): Uint8Array {
  if (used === supply.length) {
    crypto.getRandomValues(supply);
    used = 0;
  }
  const bytes = supply.slice(used, used + 16);
  used += 16;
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

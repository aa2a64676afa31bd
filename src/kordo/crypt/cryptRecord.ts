/** The bytes of an encrypted text: tag, two salts, vector, cipher text and a MAC over all that. */
const tag = Uint8Array.from('VQC0', char => char.charCodeAt(0));
const saltLength = 16;
const macLength = 32;
/**
 * 4 + 3 * 16 = 52 bytes before the cipher text; the vector is as long as a salt, which is also the
 * block size of AES.
 */
const headLength = tag.length + 3 * saltLength;

/**
 * Not stored in the record: with another number, existing texts could no longer be unlocked.
 */
export const iterations = 50_000;

type Bytes = Uint8Array<ArrayBuffer>;

export interface CryptRecord {
  keySalt: Bytes;
  macSalt: Bytes;
  vector: Bytes;
  cipher: Bytes;
}

export function join(...parts: readonly Uint8Array[]): Bytes {
  const bytes = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytes;
}

/**
 * Bytes that are missing compare as undefined, so input shorter than the tag gives false.
 */
export const isCryptRecord = (bytes: Uint8Array): boolean =>
  tag.every((byte, index) => bytes[index] === byte);

/** What the MAC covers. */
export const signedPart = ({ keySalt, macSalt, vector, cipher }: CryptRecord): Bytes =>
  join(tag, keySalt, macSalt, vector, cipher);

export function splitRecord(bytes: Bytes): CryptRecord & { signed: Bytes; mac: Bytes } {
  const part = (index: number) =>
    bytes.slice(tag.length + index * saltLength, tag.length + (index + 1) * saltLength);
  // 100 bytes give cipher text from 52 to 68 and the MAC from 68 on. With 20 bytes the end is held
  // at 0: signed part and cipher text are empty, all 20 bytes count as MAC, and the check over
  // them fails.
  const end = Math.max(bytes.length - macLength, 0);
  return {
    keySalt: part(0),
    macSalt: part(1),
    vector: part(2),
    cipher: bytes.slice(headLength, Math.max(end, headLength)),
    signed: bytes.slice(0, end),
    mac: bytes.slice(end),
  };
}

export const randomSalt = (): Bytes => crypto.getRandomValues(new Uint8Array(saltLength));

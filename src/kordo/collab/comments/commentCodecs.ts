/** How the fields of threads and comments stand in the comment document. */

const utf8 = new TextEncoder();
const fromUtf8 = new TextDecoder('utf-8', { ignoreBOM: true });

export type Stored = Uint8Array | undefined;

export function encodeUuid(guid: string): Uint8Array {
  const pairs = guid.replaceAll('-', '').match(/../g) ?? [];
  return Uint8Array.from(pairs, pair => Number.parseInt(pair, 16));
}

export function decodeUuid(bytes: Stored): string {
  if (!isStored(bytes)) return '';
  const hex = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('');
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

/** Fields come as others wrote them: one that can't be read counts as absent. */
export const isStored = (value: Stored): value is Uint8Array =>
  value instanceof Uint8Array && value.length > 0;

export const encodeText = (text: string): Uint8Array => utf8.encode(text);
export const decodeText = (bytes: Stored): string => (isStored(bytes) ? fromUtf8.decode(bytes) : '');

export function encodeQuote(type: string, text: string): Uint8Array {
  const name = encodeText(type);
  return Uint8Array.from([name.length, ...name, ...encodeText(text)]);
}

export function decodeQuote(bytes: Stored): { type: string; text: string } {
  if (!isStored(bytes)) return { type: '', text: '' };
  const [length] = bytes;
  return {
    type: decodeText(bytes.subarray(1, 1 + length)),
    text: decodeText(bytes.subarray(1 + length)),
  };
}

/** One anchor part: its length, and the bytes of a relative position. */
export const encodePart = (position: Uint8Array): number[] => [position.length, ...position];

/** The anchor parts of a range, stored as bytes or as a list of numbers. */
export function splitRange(range: Uint8Array | readonly number[] | undefined): Uint8Array[] {
  const bytes = Uint8Array.from(range ?? []);
  const parts: Uint8Array[] = [];
  for (let at = 0; at < bytes.length; at += 1 + bytes[at])
    parts.push(bytes.slice(at + 1, at + 1 + bytes[at]));
  return parts;
}

import { createDecoder, readVarUint } from 'lib0/decoding';
import { createEncoder, toUint8Array, writeVarUint } from 'lib0/encoding';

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

export function encodeI32(value: number | null): Uint8Array {
  const encoder = createEncoder();
  const number = value ?? 0;
  // Older clients read and write a negative number as its low seven bits.
  writeVarUint(encoder, number < 0 ? number & 127 : Math.trunc(number) || 0);
  return toUint8Array(encoder);
}

/** Fields come as others wrote them: one that can't be read counts as absent. */
const isStored = (value: Stored): value is Uint8Array => value instanceof Uint8Array && value.length > 0;

export function decodeI32(bytes: Stored): number {
  try {
    return isStored(bytes) ? readVarUint(createDecoder(bytes)) : Number.NaN;
  } catch {
    return Number.NaN;
  }
}

/** Eight bytes, the least significant first. */
export function encodeI64(value: number): Uint8Array {
  const bytes = new Uint8Array(8);
  new DataView(bytes.buffer).setBigUint64(0, BigInt(Math.max(0, Math.trunc(value) || 0)), true);
  return bytes;
}

export const decodeI64 = (bytes: Stored): number =>
  isStored(bytes) ? bytes.reduceRight((sum, byte) => sum * 256 + byte, 0) : Number.NaN;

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

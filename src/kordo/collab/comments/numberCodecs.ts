/*
 * Turns numbers into the bytes that comment records store, and back; what isn't stored or can't be
 * read comes back as NaN.
 */
import { createDecoder, readVarUint } from 'lib0/decoding';
import { createEncoder, toUint8Array, writeVarUint } from 'lib0/encoding';
import { isStored, type Stored } from './commentCodecs';

export function encodeI32(value: number | null): Uint8Array {
  const encoder = createEncoder();
  // Null and NaN are written as 0, and -1 as 127, which decodeI32 gives back as 127.
  const number = value ?? 0;
  // Older clients read and write a negative number as its low seven bits.
  writeVarUint(encoder, number < 0 ? number & 127 : Math.trunc(number) || 0);
  return toUint8Array(encoder);
}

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

/**
 * Goes from the last byte to the first: 258 is stored as 2, 1, 0…, and read as 1 * 256 + 2.
 */
export const decodeI64 = (bytes: Stored): number =>
  isStored(bytes) ? bytes.reduceRight((sum, byte) => sum * 256 + byte, 0) : Number.NaN;

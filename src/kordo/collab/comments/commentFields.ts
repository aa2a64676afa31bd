/*
 * Maps the fields of thread and comment records to their keys in shared maps, and reads and writes
 * them there. The number writers decode what is stored first, so repeating a value makes no new
 * entry in the document.
 */
import type { Map as SharedMap } from 'yjs';
import type { Stored } from './commentCodecs';
import { decodeI32, decodeI64, encodeI32, encodeI64 } from './numberCodecs';

/** Fields stand under the decimal text of their index. */
export const threadFields = {
  guid: { index: 0, type: 'uuid' },
  range: { index: 1, type: 'binary' },
  resolver: { index: 2, type: 'i32' },
  quote: { index: 3, type: 'binary' },
  createTimestamp: { index: 4, type: 'i64' },
  updateTimestamp: { index: 5, type: 'i64' },
  status: { index: 6, type: 'i32' },
  auditStatus: { index: 7, type: 'i32' },
} as const;

/**
 * The indexes are the keys in stored records, so renumbering one makes existing data unreadable.
 * The two tables differ: 5 is status here and updateTimestamp in threads.
 */
export const commentFields = {
  guid: { index: 0, type: 'uuid' },
  author: { index: 1, type: 'i32' },
  createTimestamp: { index: 2, type: 'i64' },
  updateTimestamp: { index: 3, type: 'i64' },
  status: { index: 5, type: 'i32' },
  text: { index: 6, type: 'binary' },
  auditStatus: { index: 7, type: 'i32' },
  v: { index: 8, type: 'i32' },
} as const;

interface Field {
  index: number;
}

export type FieldMap = SharedMap<unknown>;

/** Fields come as others wrote them: what is no string of bytes counts as absent. */
export function readField(map: FieldMap, { index }: Field): Stored {
  const value = map.get(String(index));
  return value instanceof Uint8Array ? value : undefined;
}

/** A range may be a list of numbers too. */
export function readRange(map: FieldMap): Uint8Array | number[] | undefined {
  const value = map.get(String(threadFields.range.index));
  // An empty list passes as a range; a list with a fraction or text in it falls through to
  // readField and counts as absent.
  return Array.isArray(value) && value.every(Number.isInteger) ? value : readField(map, threadFields.range);
}

/**
 * True for a value of any kind, even one that readField takes for absent.
 */
export const hasField = (map: FieldMap, { index }: Field): boolean => map.has(String(index));
export const storeField = (map: FieldMap, { index }: Field, value: unknown): unknown =>
  map.set(String(index), value);

export const fieldName = (fields: Record<string, Field>, key: string): string | undefined =>
  Object.keys(fields).find(name => String(fields[name].index) === key);

/** Writes a number unless it stands there already; an absent one changes nothing. */
export function writeI32(map: FieldMap, field: Field, value: number | null | undefined): void {
  if (value === undefined) return;
  const stored = readField(map, field);
  // Null compares as 0, so clearing a resolver that is 0 writes nothing; an absent field is
  // written even with 0.
  if (!stored || decodeI32(stored) !== (value ?? 0)) storeField(map, field, encodeI32(value));
}

export function writeI64(map: FieldMap, field: Field, value: number | undefined): void {
  if (value === undefined) return;
  const stored = readField(map, field);
  // A 0 fills an absent field but doesn't replace a stored time.
  if (!stored || (value && decodeI64(stored) !== value)) storeField(map, field, encodeI64(value));
}

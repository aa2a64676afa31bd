/*
 * Gives strings, lists and typed arrays their newer lookups, and adds `Object.hasOwn` and
 * `structuredClone`, each through `fillIn`, which leaves existing members alone.
 */
import { fillIn } from './fillIn';

function at(this: ArrayLike<unknown>, index: number): unknown {
  // An index that is missing or not a number counts as 0. In a list of five, -1.5 becomes -1 and
  // then 4.
  const whole = Math.trunc(index) || 0;
  return this[whole < 0 ? this.length + whole : whole];
}

type Test = (item: unknown, index: number, list: ArrayLike<unknown>) => unknown;

function findLastIndex(this: ArrayLike<unknown>, test: Test): number {
  let index = this.length - 1;
  while (index >= 0 && !test(this[index], index, this)) index--;
  return index;
}

function findLast(this: ArrayLike<unknown>, test: Test): unknown {
  return this[findLastIndex.call(this, test)];
}

fillIn(String.prototype, { at });
// The second is the prototype that all typed arrays share.
for (const lists of [Array.prototype, Object.getPrototypeOf(Uint8Array.prototype)])
  fillIn(lists, { at, findLast, findLastIndex });

/**
 * Called from here, it also works on records without a prototype.
 */
const { hasOwnProperty: isOwn } = Object.prototype;
fillIn(Object, { hasOwn: (object: object, key: PropertyKey) => isOwn.call(object, key) });

/** For records, lists, dates, maps, sets and bytes, which is all that we clone. */
function clone(value: unknown, copies = new Map<unknown, unknown>()): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (copies.has(value)) return copies.get(value);
  if (value instanceof Date) return new Date(value.getTime());
  if (value instanceof ArrayBuffer) return value.slice(0);
  const copyOf = (part: unknown) => clone(part, copies);
  if (value instanceof Set) return new Set([...value].map(copyOf));
  if (value instanceof Map) return new Map([...value].map(([key, part]) => [copyOf(key), copyOf(part)]));
  const copy = Array.isArray(value) ? [] : {};
  // Entered before its parts are copied: a record that contains itself then finds this copy
  // instead of descending for ever, and one that appears twice stays one.
  copies.set(value, copy);
  // Defined, not assigned: a key may be "__proto__".
  for (const [key, part] of Object.entries(value))
    Object.defineProperty(copy, key, {
      value: copyOf(part),
      writable: true,
      enumerable: true,
      configurable: true,
    });
  return copy;
}

fillIn(globalThis, { structuredClone: (value: unknown) => clone(value) });

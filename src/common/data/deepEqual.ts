/**
 * Compares two values by walking them together: lists entry by entry, dates by their time,
 * patterns by their text, and other objects by their own enumerable keys.
 */
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** Whether two values have the same structure. NaN equals nothing. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) || Array.isArray(b))
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((element, i) => deepEqual(element, b[i]))
    );
  if (!isObject(a) || !isObject(b)) return false;
  const isDate = a instanceof Date;
  const isPattern = a instanceof RegExp;
  if (isDate !== b instanceof Date || isPattern !== b instanceof RegExp) return false;
  // Two invalid dates differ, as both times are NaN.
  if (isDate) return a.getTime() === (b as unknown as Date).getTime();
  if (isPattern) return String(a) === String(b);
  const keys = Object.keys(a);
  // With equal counts, finding each key of one in the other is enough; hasOwn tells { x: undefined
  // } from { y: undefined }.
  return (
    keys.length === Object.keys(b).length &&
    keys.every(key => Object.hasOwn(b, key) && deepEqual(a[key], b[key]))
  );
}

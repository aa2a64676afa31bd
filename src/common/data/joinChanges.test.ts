/*
 * Makes two random changes to copies of one random record, and compares their join with the first
 * copy after the second's real changes are made to it.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { joinChanges } from './joinChanges';

/**
 * The objects here have no key but "a", and the lists of one length are equal. So even where
 * joinChanges goes into such a value, the second's version comes out whole.
 */
const value = fc.constantFrom<unknown>(0, 1, '', 'a', null, false, [], ['a', 1], { a: 1 }, { a: null }, {});
/**
 * No path leads through another, so a change can't replace an object that a later path needs.
 */
const fields = ['a', 'b.x', 'b.y', 'b.z.x', 'c.0', 'c.1.x', 'c.1.y'];
/** New values by field, and which go. */
const changes = fc.dictionary(fc.constantFrom(...fields), fc.oneof(value, fc.constant(undefined)));

function change(record: object, changed: object): object {
  const next = structuredClone(record);
  for (const [path, value] of Object.entries(changed)) {
    const names = path.split('.');
    const last = names.pop()!;
    const owner = names.reduce((part: any, name) => part[name], next);
    // A list entry becomes null instead of going, which keeps the list at two entries, to be
    // joined one by one.
    if (value === undefined && !Array.isArray(owner)) delete owner[last];
    else owner[last] = structuredClone(value ?? null);
  }
  return next;
}

test('two who change one record keep what each has changed; of one field, the second has the say', () =>
  fc.assert(
    fc.property(changes, changes, changes, (stored, one, other) => {
      const before = change({ b: { z: {} }, c: ['', {}] }, stored);
      const [first, second] = [change(before, one), change(before, other)];
      const kept = structuredClone([before, first, second]);
      // Who leaves a field as it was hasn't changed it.
      const changed = Object.entries(other).filter(([path]) => {
        const read = (from: object) =>
          JSON.stringify(path.split('.').reduce((part: any, name) => part[name], from));
        return read(before) !== read(second);
      });
      const joined = joinChanges(before, first, second);
      expect(joined).toStrictEqual(change(first, Object.fromEntries(changed)));
      expect([before, first, second]).toStrictEqual(kept);
    }),
    { numRuns: 1000 },
  ));

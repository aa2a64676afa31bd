import { deepEqual } from './deepEqual';
import { isRecord } from './isRecord';

/**
 * What two have made of one value without knowing of each other. Records are joined field by field, and lists of the
 * same length entry by entry. Where both have changed the same thing, the second counts.
 */
export function joinChanges(before: unknown, first: unknown, second: unknown): unknown {
  if (deepEqual(second, before)) return first;
  if (deepEqual(first, before)) return second;
  const all = [before, first, second];
  if (all.every(isRecord)) {
    const [old, one, other] = all;
    const names = new Set(all.flatMap(value => Object.keys(value)));
    const fields = [...names].map(name => [name, joinChanges(old[name], one[name], other[name])]);
    return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
  }
  if (all.every(Array.isArray) && all.every(({ length }) => length === all[0].length))
    return all[0].map((value, i) => joinChanges(value, all[1][i], all[2][i]));
  return second;
}

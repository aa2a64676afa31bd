/** Sections hold records, and those hold values; what lies deeper is the host's own data. */
const levels = 3;

/** A host's null says that it has no value: in the copy, the default holds there as for one left out. */
export function withoutNulls<Value>(value: Value, depth = levels): Value {
  if (!depth || typeof value !== 'object' || value === null || Array.isArray(value)) return value;
  const given = Object.entries(value).filter(([, member]) => member !== null);
  return Object.fromEntries(given.map(([name, member]) => [name, withoutNulls(member, depth - 1)])) as Value;
}

/** A number of 32 bits that says which numbers these are. */
export function numberOf(numbers: ArrayLike<number>, start = 0x811c9dc5): number {
  let hash = start;
  // There can be a million of them, for which an iterator takes too long.
  for (let i = 0; i < numbers.length; i++) hash = Math.imul(hash ^ numbers[i], 0x01000193);
  return hash >>> 0;
}

/** The guid that every page gives to what this text names. */
export function guidOf(name: string): string {
  const bytes = new TextEncoder().encode(name);
  const digits = [1, 2, 3, 4].map(start => numberOf(bytes, start).toString(16).padStart(8, '0')).join('');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

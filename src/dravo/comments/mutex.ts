const held = new Set<unknown>();

/** Runs the function, unless it would run within another of the same key. */
export function run(key: string | object, guarded: () => void): void {
  if (!key || typeof key === 'function') throw new Error('Missing key as a mutex lock.');
  if (held.has(key)) return;
  held.add(key);
  try {
    guarded();
  } finally {
    held.delete(key);
  }
}

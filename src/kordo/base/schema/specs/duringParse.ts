/**
 * Remembers what a function found for an element while one piece of markup is read: several rules ask
 * about the same element. Forgets everything as soon as the page goes on.
 */
export function duringParse<K extends object, V>(find: (key: K) => V): (key: K) => V {
  let known: Map<K, V> | undefined;
  return key => {
    if (!known) {
      known = new Map();
      queueMicrotask(() => {
        known = undefined;
      });
    }
    let value = known.get(key);
    if (value === undefined) {
      value = find(key);
      known.set(key, value);
    }
    return value;
  };
}

/*
 * Checks the order in which the pool hands items out, and that an item returned twice is stored
 * once.
 */
import { expect, test } from 'vitest';
import { ObjectPool } from './ObjectPool';

class Item {
  calls: string[];
  constructor(readonly first: string) {
    this.calls = [`new ${first}`];
  }
  reuse(text: string) {
    this.calls.push(`reuse ${text}`);
  }
  recycle() {
    this.calls.push('recycle');
  }
}

test('the pool gives back what was returned last, once', () => {
  const pool = new ObjectPool(Item, 'Items');
  const one = pool.get('a');
  const two = pool.get('b');
  pool.recycle(one);
  pool.recycle(two);
  pool.recycle(two);
  expect(pool.pool.size()).toBe(2);
  expect(pool.get('c')).toBe(two);
  // A single 'recycle' shows that the second return was ignored before it reached the item.
  expect(two.calls).toEqual(['new b', 'recycle', 'reuse c']);
  expect(pool.get('d')).toBe(one);
  // With both idle items taken, the pool constructs a new one.
  expect(pool.get('e').calls).toEqual(['new e']);
});

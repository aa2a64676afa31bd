/*
 * Plays swipes into the inertia on a faked clock and sums the horizontal pixels it hands back, to
 * pin how far a glide goes and when there must be none.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SwipeInertia } from './SwipeInertia';

let travelled: number;
let inertia: SwipeInertia;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] });
  travelled = 0;
  inertia = new SwipeInertia(dx => {
    travelled += dx;
  });
});
afterEach(() => vi.useRealTimers());

/** Pans by so many pixels a frame, then rests before the finger lifts. */
function swipe(speed: number, rest = 0, scale = () => 1) {
  inertia.begin();
  for (let i = 0; i < 10; i++) {
    inertia.record({ x: i * speed, y: 0, k: scale() });
    vi.advanceTimersByTime(16);
  }
  vi.advanceTimersByTime(rest);
  inertia.release();
}

// The oldest sample still counted at release is 64 ms old and the newest lies 48 px further on:
// 0.75 px/ms, so about 12 px in the first frame and 228 in all.
test('a swipe glides on at its own speed and comes to rest', () => {
  swipe(16);
  vi.advanceTimersByTime(16);
  expect(travelled).toBeGreaterThan(8);
  expect(travelled).toBeLessThan(17);
  vi.advanceTimersByTime(3000);
  const rest = travelled;
  expect(rest).toBeGreaterThan(200);
  expect(rest).toBeLessThan(340);
  vi.advanceTimersByTime(1000);
  expect(travelled).toBe(rest);
});

test('a touch stops it; a finger that rested, or pinched, throws nothing', () => {
  swipe(16);
  vi.advanceTimersByTime(32);
  inertia.stop();
  const stopped = travelled;
  vi.advanceTimersByTime(1000);
  expect(travelled).toBe(stopped);

  swipe(16, 200);
  let k = 1;
  // A new scale makes `record` drop the earlier samples, and the one left gives no speed.
  swipe(16, 0, () => {
    k += 0.1;
    return k;
  });
  vi.advanceTimersByTime(1000);
  expect(travelled).toBe(stopped);
});

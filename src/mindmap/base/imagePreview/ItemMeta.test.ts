/*
 * Checks the zoom and drag behaviour of `ItemMeta` in a stubbed window of 1160 by 860. `open`
 * builds an item with an updater that does nothing, so the tests read `current` and the returned
 * booleans. Timers are fake, and a test advances them itself before it reads a state that settles
 * later.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ItemMeta } from './ItemMeta';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function open(naturalWidth: number, naturalHeight: number): ItemMeta {
  vi.useFakeTimers();
  vi.stubGlobal('innerWidth', 1160);
  vi.stubGlobal('innerHeight', 860);
  const bounds = { width: 400, height: 300 };
  return new ItemMeta({ url: 'u', filename: '', naturalWidth, naturalHeight, bounds }, () => {});
}
const rounded = (value: number) => Math.round(value * 10000) / 10000;

test.each([
  [100, 100, 1],
  [2000, 1600, 0.5],
  [4000, 800, 0.25],
])('a picture of %i by %i opens at scale %f', (width, height, scale) => {
  expect(open(width, height).current).toEqual({ scale, center: { x: 0, y: 0 } });
});

test('steps stop at the own size, and end at the limits', () => {
  // Fit is 0.5, so the minimum is 0.25 and a step below own size is (1 - 0.25) / 4 = 0.1875. From
  // 0.875 that would give 1.0625, which is cut to 1.
  const meta = open(2000, 1600);
  const click = (direction: number) => {
    const steps: number[] = [];
    while (meta.clickScale(direction)) {
      vi.advanceTimersByTime(10);
      steps.push(rounded(meta.current.scale));
    }
    return steps;
  };
  expect(click(1)).toEqual([0.6875, 0.875, 1, 1.25, 1.5, 1.75, 2]);
  expect(click(-1)).toEqual([1.75, 1.5, 1.25, 1, 0.8125, 0.625, 0.4375, 0.25]);
});

test('a picture that was dragged out of the window comes back', () => {
  const meta = open(2000, 1600);
  // Without `startDragging`, a move is refused.
  expect(meta.drag(1, 1)).toBe(false);
  meta.startDragging(0, 0);
  meta.drag(900, -900);
  expect(meta.current.center).toEqual({ x: 900, y: -900 });
  meta.stopDragging();
  vi.advanceTimersByTime(10);
  expect(meta.current.center).toEqual({ x: 0, y: 0 });
  expect(meta.animating).toBe(true);
  vi.advanceTimersByTime(ItemMeta.AnimationSafetyInterval);
  expect(meta.animating).toBe(false);
});

test('the wheel zooms within the limits', () => {
  const meta = open(2000, 1600);
  expect(meta.deltaScale(-100)).toBe(true);
  expect(rounded(meta.current.scale)).toBe(0.6);
  // The first big turn is cut to 0.25; at that limit the next changes nothing and returns false.
  expect([meta.deltaScale(5000), meta.current.scale]).toEqual([true, 0.25]);
  expect(meta.deltaScale(100)).toBe(false);
});

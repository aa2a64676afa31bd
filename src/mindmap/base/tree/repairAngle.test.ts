/*
 * Pins the limits of a pulled width and the height that follows from it; the last row divides 0 by
 * 0, and that NaN falls back to a square.
 */
import { expect, test } from 'vitest';
import { repairAngle } from './repairAngle';

test.each([
  ['no wider than the outline allows', 500, 1000, 500, { width: 400, height: 200 }],
  ['no narrower than can be grasped', 10, 1000, 500, { width: 72, height: 36 }],
  ['a small picture keeps its size', 10, 50, 50, { width: 50, height: 50 }],
  ['a picture without a size is square', 100, 0, 0, { width: 100, height: 100 }],
])('%s', (_, width, naturalWidth, naturalHeight, expected) => {
  expect(repairAngle(width, naturalWidth, naturalHeight)).toEqual(expected);
});

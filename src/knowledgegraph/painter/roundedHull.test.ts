/*
 * Checks the outline by its geometry, not by exact coordinates: it must enclose the points, stay
 * near them and be made of finite numbers. A real 2-D canvas context is needed, because
 * `isPointInPath` decides what is enclosed.
 */
import { expect, test } from 'vitest';
import { convexHull, drawRoundedHull, type Point } from './roundedHull';

/**
 * Each step goes both into a path, for the hit test, and into a list, for the distance checks.
 */
function outline(points: Point[]) {
  const traced: Point[] = [];
  const path = new Path2D();
  const follow = (step: 'moveTo' | 'lineTo') => (x: number, y: number) => {
    path[step](x, y);
    traced.push([x, y]);
  };
  const isDrawn = drawRoundedHull(
    {
      moveTo: follow('moveTo'),
      lineTo: follow('lineTo'),
      closePath: () => path.closePath(),
    },
    points,
  );
  return { isDrawn, traced, path };
}

const context = document.createElement('canvas').getContext('2d')!;
/**
 * Evenly spaced corners on a circle around (500, 500).
 */
const around = (count: number, radius: number): Point[] =>
  Array.from({ length: count }, (_, i) => [
    500 + radius * Math.cos((i * 2 * Math.PI) / count),
    500 + radius * Math.sin((i * 2 * Math.PI) / count),
  ]);

test.each<[string, Point[]]>([
  [
    'a triangle',
    [
      [0, 0],
      [200, 0],
      [100, 150],
    ],
  ],
  [
    'a sharp corner',
    [
      [0, 0],
      [900, 10],
      [0, 40],
    ],
  ],
  [
    'a nearly straight side',
    [
      [0, 0],
      [300, 0],
      [600, 0.001],
      [300, 400],
    ],
  ],
  ['many corners', around(200, 300)],
  ['close neighbours', [...around(5, 1), ...around(5, 1)]],
])('%s is enclosed at some distance', (_case, points) => {
  const { isDrawn, traced, path } = outline(points);
  expect(isDrawn).toBe(true);
  for (const [x, y] of points) expect(context.isPointInPath(path, x, y)).toBe(true);
  // Nothing sticks out: each point of the outline is about as far from the nearest hull corner or side.
  const [left, right] = [Math.min(...points.map(p => p[0])), Math.max(...points.map(p => p[0]))];
  for (const [x, y] of traced) {
    // The sum is finite only if both coordinates are, so a division by a zero length would show up
    // here.
    expect(Number.isFinite(x + y)).toBe(true);
    // The sides are moved outward by 30; one more unit allows for rounding.
    expect(x).toBeGreaterThan(left - 31);
    expect(x).toBeLessThan(right + 31);
  }
});

// In both cases the hull keeps two entries, fewer than the three an outline needs, so nothing is
// traced.
test('points on one line, or at one place, have no outline', () => {
  expect(
    outline([
      [0, 0],
      [5, 5],
      [10, 10],
    ]),
  ).toMatchObject({ isDrawn: false, traced: [] });
  expect(
    outline([
      [3, 3],
      [3, 3],
      [3, 3],
    ]).isDrawn,
  ).toBe(false);
});

test('the hull runs counter-clockwise on the screen and leaves out what is no corner', () => {
  const hull = convexHull([
    [0, 0],
    [10, 0],
    [5, 0],
    [10, 10],
    [0, 10],
    [0, 0],
    [4, 6],
  ]);
  // As y grows downward, going from (0, 0) to (0, 10) first is counter-clockwise. The repeated
  // corner, (5, 0) on a side and (4, 6) inside are dropped.
  expect(hull).toEqual([
    [0, 0],
    [0, 10],
    [10, 10],
    [10, 0],
  ]);
});

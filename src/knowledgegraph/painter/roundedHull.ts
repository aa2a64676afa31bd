export type Point = [number, number];

/** What an outline is drawn with; the scene's vector graphics and a 2-D context's path both fit. */
export interface Outline {
  moveTo(x: number, y: number): unknown;
  lineTo(x: number, y: number): unknown;
  closePath(): unknown;
}

const outwardOffset = 30;
const cornerRadius = 90;
/** An arc is drawn in steps of this angle: finer ones can't be told apart, and cost every frame. */
const arcStep = 0.2;

const cross = ([ox, oy]: Point, [ax, ay]: Point, [bx, by]: Point) =>
  (ax - ox) * (by - oy) - (ay - oy) * (bx - ox);

/** The corners of the points' convex hull, counter-clockwise as seen on the screen. */
export function convexHull(points: readonly Point[]): Point[] {
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1]);
  const chain = (ordered: Point[]) => {
    const corners: Point[] = [];
    for (const point of ordered) {
      while (corners.length > 1 && cross(corners.at(-2)!, corners.at(-1)!, point) >= 0) corners.pop();
      corners.push(point);
    }
    return corners.slice(0, -1);
  };
  return [...chain(sorted), ...chain(sorted.reverse())];
}

/** The hull's sides, each moved outward: two points a side. */
function movedSides(hull: readonly Point[]): Point[] {
  return hull.flatMap(([x, y], i): Point[] => {
    const [px, py] = hull.at(i - 1)!;
    const length = Math.hypot(x - px, y - py);
    const nx = ((y - py) / length) * -outwardOffset;
    const ny = ((x - px) / length) * outwardOffset;
    return [
      [px + nx, py + ny],
      [x + nx, y + ny],
    ];
  });
}

/**
 * Traces a soft outline around the points, at some distance. Says whether there was one: points
 * on one line have none.
 */
export function drawRoundedHull(outline: Outline, points: readonly Point[]): boolean {
  const hull = convexHull(points);
  if (hull.length < 3) return false;
  // Where the hull hardly turns, two sides end at one place: a corner without sides has no direction.
  const corners = movedSides(hull).filter(
    ([x, y], i, all) => Math.hypot(x - all.at(i - 1)![0], y - all.at(i - 1)![1]) > 0.01,
  );
  corners.forEach(([x, y], i) => {
    const [ax, ay] = corners.at(i - 1)!;
    const [bx, by] = corners[(i + 1) % corners.length];
    const lengthA = Math.hypot(ax - x, ay - y);
    const lengthB = Math.hypot(bx - x, by - y);
    const a = [(ax - x) / lengthA, (ay - y) / lengthA];
    const b = [(bx - x) / lengthB, (by - y) / lengthB];
    const sine = a[0] * b[1] - a[1] * b[0];
    const cosine = a[0] * b[0] + a[1] * b[1];
    let turn = Math.asin(Math.max(-1, Math.min(1, sine)));
    let sign = 1;
    let counterClockwise = false;
    if (cosine < 0) {
      if (turn < 0) turn = Math.PI + turn;
      else {
        turn = Math.PI - turn;
        sign = -1;
        counterClockwise = true;
      }
    } else if (turn > 0) {
      sign = -1;
      counterClockwise = true;
    }
    const half = turn / 2;
    // Short sides take a smaller radius, so that neighbouring arcs never overlap.
    const shortest = Math.min(lengthA, lengthB) / 2;
    let tangent = Math.abs((cornerRadius * Math.cos(half)) / Math.sin(half));
    let radius = cornerRadius;
    if (tangent > shortest) {
      tangent = shortest;
      radius = Math.abs((tangent * Math.sin(half)) / Math.cos(half));
    }
    const centreX = x + b[0] * tangent - b[1] * radius * sign;
    const centreY = y + b[1] * tangent + b[0] * radius * sign;
    const from = Math.atan2(a[1], a[0]) + (sign * Math.PI) / 2;
    const to = Math.atan2(b[1], b[0]) - (sign * Math.PI) / 2;
    const full = Math.PI * 2;
    let sweep = (((to - from) % full) + full) % full;
    if (counterClockwise && sweep > 0) sweep -= full;
    // A corner turns by half a circle at most: more is a straight one, seen through rounding.
    if (Math.abs(sweep) > Math.PI + 0.01) sweep = 0;
    const steps = Math.ceil(Math.abs(sweep) / arcStep);
    for (let step = 0; step <= steps; step++) {
      const angle = from + (steps && (sweep * step) / steps);
      const px = centreX + radius * Math.cos(angle);
      const py = centreY + radius * Math.sin(angle);
      if (i === 0 && step === 0) outline.moveTo(px, py);
      else outline.lineTo(px, py);
    }
  });
  outline.closePath();
  return true;
}

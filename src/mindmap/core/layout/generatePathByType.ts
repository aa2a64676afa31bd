/*
 * Builds the SVG path between a parent and its child: angular, angular with one round corner, or a
 * curve for any other type. Layout coordinates are first turned into screen points, and everything
 * after that works on the screen.
 */
import { NODE_PATH_TYPE, PATH_PADDING, TREE_DIRECTION } from '../layoutConstants';

type Point = readonly [number, number];
const radius = 15;

const through = (...points: Point[]) => `M${points.map(point => point.join(',')).join('L')}`;

/** A line from `start` over `corner` to `end`, whose corner is round as far as there is room. */
function aroundCorner(start: Point, corner: Point, end: Point): string {
  const distance = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1]);
  const [before, after] = [distance(start, corner), distance(corner, end)];
  const r = Math.min(radius, before, after);
  // Too short for an arc. Leaving here also keeps `towards` from dividing by a length of 0 when
  // two points coincide.
  if (r < 1) return `L${corner.join(',')}L${end.join(',')}`;
  const towards = (to: Point, length: number): Point => [
    corner[0] + ((to[0] - corner[0]) * r) / length,
    corner[1] + ((to[1] - corner[1]) * r) / length,
  ];
  // The cross product of both legs: positive is a clockwise turn on the screen, which SVG's sweep
  // flag writes as 1. From 40,0 over 40,50 to 100,50 it is -3000, so the flag is 0.
  const turn = (corner[0] - start[0]) * (end[1] - corner[1]) - (corner[1] - start[1]) * (end[0] - corner[0]);
  const arc = `A${r},${r} 0 0 ${turn > 0 ? 1 : 0} ${towards(end, after).join(',')}`;
  return `L${towards(start, before).join(',')}${arc}L${end.join(',')}`;
}

export interface LinkPoints {
  /** Layout coordinates: `x` runs across the growth, except in the organisation layout. */
  source: { x: number; y: number };
  target: { x: number; y: number };
  direction?: string;
}

/** The line between a parent and its child. */
export function generatePathByType(pathType: string | undefined, { source, target, direction }: LinkPoints) {
  const isVertical = direction === TREE_DIRECTION.ORGANIZATION;
  const onScreen = ({ x, y }: { x: number; y: number }): Point => (isVertical ? [x, y] : [y, x]);
  const [start, end] = [onScreen(source), onScreen(target)];

  if (pathType === NODE_PATH_TYPE.RIGHT_ANGLE || pathType === NODE_PATH_TYPE.FILLET) {
    let bend: Point = start;
    let corner: Point;
    if (isVertical) {
      bend = [start[0], start[1] + 2 * PATH_PADDING];
      corner = [end[0], bend[1]];
    } else {
      // The dendriform 0 is a real value: `??` below keeps it, where `||` would replace it with
      // the padding.
      const leg = { [TREE_DIRECTION.LEFT]: -PATH_PADDING, [TREE_DIRECTION.DENDRIFORM]: 0 }[direction ?? ''];
      bend = [start[0] + (leg ?? PATH_PADDING), start[1]];
      corner = [bend[0], end[1]];
    }
    if (pathType === NODE_PATH_TYPE.RIGHT_ANGLE) return through(start, bend, corner, end);
    return through(start, bend) + aroundCorner(bend, corner, end);
  }
  // Both control points lie halfway along the growth, so the curve leaves and arrives in that
  // direction.
  const [middleX, middleY] = [(start[0] + end[0]) / 2, (start[1] + end[1]) / 2];
  return isVertical
    ? `M${start.join(',')}C${start[0]},${middleY} ${end[0]},${middleY} ${end.join(',')}`
    : `M${start.join(',')}C${middleX},${start[1]} ${middleX},${end[1]} ${end.join(',')}`;
}

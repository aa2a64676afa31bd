import { createBodies } from './bodies';
import { placeAround } from './placeAround';
import { placeLinked } from './placeLinked';

export interface PlacementInput {
  /** Half the width that each node needs for its dot and title. */
  halfWidths: Float64Array;
  /** Pairs of nodes, one pair a link. */
  links: Int32Array;
  /** Each node's group. */
  groups: Int32Array;
  /** The screen's. */
  width: number;
  height: number;
}

export interface Placement {
  x: Float64Array;
  y: Float64Array;
}

/**
 * Places the nodes around (0, 0): the linked ones in the middle, the others around them. Yields its
 * progress from 0 to 1 at every step.
 */
export function* placeNodes(input: PlacementInput): Generator<number, Placement> {
  const { halfWidths, groups, width, height } = input;
  const aspect = width > 0 && height > 0 ? width / height : 1;
  const count = halfWidths.length;
  // A dot with one line of text below.
  const halfHeight = 27;
  // A few notes have the screen to themselves.
  const linkLength = count < 60 ? 130 : 90;
  const stretch = Math.sqrt(Math.min(Math.max(aspect, 0.5), 2));

  const links: number[] = [];
  for (let l = 0; l < input.links.length; l += 2)
    if (input.links[l] !== input.links[l + 1]) links.push(input.links[l], input.links[l + 1]);
  const isLinked = new Set(links);
  const linked: number[] = [];
  const alone: number[] = [];
  const numbers = new Int32Array(count);
  for (let i = 0; i < count; i++) {
    if (isLinked.has(i)) numbers[i] = linked.push(i) - 1;
    else alone.push(i);
  }

  const x = new Float64Array(count);
  const y = new Float64Array(count);
  let middle = createBodies(0);
  if (linked.length > 0) {
    middle = yield* placeLinked({
      halfWidths: Float64Array.from(linked, i => halfWidths[i]),
      halfHeight,
      links: links.map(i => numbers[i]),
      groups: Int32Array.from(linked, i => groups[i]),
      linkLength,
      stretch,
      // A little smaller than full size, and off its edges.
      room: width * height * 1.1,
    });
    for (const values of [middle.x, middle.y]) {
      const least = values.reduce((one, other) => Math.min(one, other));
      const most = values.reduce((one, other) => Math.max(one, other));
      for (let i = 0; i < values.length; i++) values[i] -= (least + most) / 2;
    }
    linked.forEach((node, i) => {
      x[node] = middle.x[i];
      y[node] = middle.y[i];
    });
  }
  if (alone.length > 0) {
    const widths = Float64Array.from(alone, i => halfWidths[i]);
    const seats = placeAround(middle, widths, halfHeight, stretch);
    alone.forEach((node, i) => {
      [x[node], y[node]] = seats[i];
    });
  }
  yield 1;
  return { x, y };
}

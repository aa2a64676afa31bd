import { applySprings } from './applySprings';
import { type Bodies, createBodies } from './bodies';
import { createRepulsion } from './createRepulsion';
import { createSeparation } from './createSeparation';
import { placeGroups } from './placeGroups';

export interface LinkedNodes {
  halfWidths: Float64Array;
  halfHeight: number;
  /** Pairs of nodes. */
  links: number[];
  groups: Int32Array;
  linkLength: number;
  /** Above 1 for a wide area, below 1 for a high one. */
  stretch: number;
  /** What the screen has for them: width times height. */
  room: number;
}

/**
 * Places linked nodes close to each other and each group within a disc of its own, with no title over
 * another.
 */
export function* placeLinked(input: LinkedNodes): Generator<number, Bodies> {
  const { halfWidths, halfHeight, links, linkLength, stretch } = input;
  const rounds = 100;
  const count = halfWidths.length;
  const nodes = createBodies(count);
  const { x, y, vx, vy } = nodes;

  // Groups are numbered anew, the largest first: it starts in the middle.
  const areas = new Map<number, number>();
  for (let i = 0; i < count; i++) {
    const area = areas.get(input.groups[i]) ?? 0;
    areas.set(input.groups[i], area + halfWidths[i] * halfHeight * 4);
  }
  const order = [...areas.keys()].sort((a, b) => areas.get(b)! - areas.get(a)!);
  const numbers = new Map(order.map((group, g) => [group, g]));
  const groups = input.groups.map(group => numbers.get(group)!);
  const groupCount = order.length;
  const isOneGroup = groupCount === 1;
  const radius = Float64Array.from(order, group => Math.sqrt((areas.get(group)! * 2) / Math.PI) + 10);
  const joined = new Set<number>();
  for (let l = 0; l < links.length; l += 2) {
    const a = groups[links[l]];
    const b = groups[links[l + 1]];
    if (a !== b) joined.add(Math.min(a, b) * groupCount + Math.max(a, b));
  }
  const pairs = [...joined].flatMap(pair => [Math.floor(pair / groupCount), pair % groupCount]);
  const placing = placeGroups({ radius, pairs, stretch });
  let step = placing.next();
  for (; !step.done; step = placing.next()) yield step.value * 0.1;
  const discs = step.value;

  // Spread over their disc at first.
  const sizes = new Float64Array(groupCount);
  for (const g of groups) sizes[g]++;
  const seated = new Float64Array(groupCount);
  for (let i = 0; i < count; i++) {
    const g = groups[i];
    const angle = seated[g] * Math.PI * (3 - Math.sqrt(5));
    const distance = radius[g] * Math.sqrt((seated[g] + 0.5) / sizes[g]);
    x[i] = discs.x[g] + distance * Math.cos(angle);
    y[i] = discs.y[g] + distance * Math.sin(angle);
    seated[g]++;
  }
  const keepInside = () => {
    if (isOneGroup) return;
    for (let i = 0; i < count; i++) {
      const g = groups[i];
      const dx = x[i] - discs.x[g];
      const dy = y[i] - discs.y[g];
      const distance = Math.sqrt(dx * dx + dy * dy);
      if (distance <= radius[g]) continue;
      x[i] = discs.x[g] + (dx / distance) * radius[g];
      y[i] = discs.y[g] + (dy / distance) * radius[g];
    }
  };

  const weights = new Float64Array(count);
  for (const i of links) weights[i]++;
  // Around a note with many links there must be room for all of them.
  const length = (a: number, b: number) =>
    linkLength * (isOneGroup ? 1 : 0.45 + 0.55 * Math.sqrt(Math.max(weights[a], weights[b])));
  // The limit keeps a link across the whole graph from tearing its notes out of their group.
  const springs = { ends: links, weights, length, limit: linkLength, pushes: isOneGroup };
  const repulsion = linkLength * linkLength * (isOneGroup ? 0.04 : 0.08);
  // Just what spreads the notes evenly over their disc: less, and they gather at its rim. A single
  // group has no rim, needs little to stay on the screen, and may take the screen's shape.
  const cohesion = radius.map((size, g) => (isOneGroup ? 0.03 : (repulsion * sizes[g]) / (size * size)));
  const shape = isOneGroup ? stretch : 1;
  const driftX = new Float64Array(groupCount);
  const driftY = new Float64Array(groupCount);
  const repel = createRepulsion(nodes);
  const separate = createSeparation(nodes, halfWidths, halfHeight);
  for (let round = 0; round < rounds; round++) {
    const heat = 0.7 * 0.96 ** round;
    applySprings(nodes, springs, heat);
    repel(heat * repulsion);
    driftX.fill(0);
    driftY.fill(0);
    for (let i = 0; i < count; i++) {
      const g = groups[i];
      vx[i] -= ((x[i] - discs.x[g]) / shape) * heat * cohesion[g];
      vy[i] -= (y[i] - discs.y[g]) * shape * heat * cohesion[g];
      driftX[g] += vx[i] / sizes[g];
      driftY[g] += vy[i] / sizes[g];
    }
    // What moves a group as a whole would only press its notes against the rim.
    for (let i = 0; i < count; i++) {
      vx[i] = (vx[i] - driftX[groups[i]]) * 0.6;
      vy[i] = (vy[i] - driftY[groups[i]]) * 0.6;
      x[i] += vx[i];
      y[i] += vy[i];
    }
    keepInside();
    separate();
    yield 0.1 + (round / rounds) * 0.8;
  }

  // Where many titles still cover each other the whole picture grows, a little at a time.
  for (let round = 1; round < 300; round++) {
    const overlaps = separate();
    if (overlaps === 0) break;
    const growth = round % 10 > 0 ? 1 : overlaps > count / 50 ? 1.03 : 1.01;
    for (const values of [x, y, discs.x, discs.y, radius])
      for (let i = 0; i < values.length; i++) values[i] *= growth;
    keepInside();
    yield 0.9 + round / 3000;
  }
  if (count <= fewNotes) fillArea(nodes, input, separate);
  return nodes;
}

/** So many notes are to be read at once: they take the shape of the screen, and no more room than it has. */
const fewNotes = 40;

function fillArea(
  { x, y }: Bodies,
  { halfWidths, halfHeight, stretch, room }: LinkedNodes,
  separate: () => number,
): void {
  const settle = () => {
    for (let i = 0; i < 60; i++) if (separate() === 0) return true;
    return false;
  };
  for (let round = 0; round < 20; round++) {
    const before = [x.slice(), y.slice()];
    const width = extent(x, i => halfWidths[i]);
    const height = extent(y, () => halfHeight);
    const squeeze = (Math.sqrt(width / height) / stretch) ** 0.6;
    const shrink = width * height > room ? 0.95 : 1;
    if (shrink === 1 && Math.abs(squeeze - 1) < 0.03) break;
    for (let i = 0; i < x.length; i++) {
      x[i] *= shrink / squeeze;
      y[i] *= shrink * squeeze;
    }
    if (settle()) continue;
    x.set(before[0]);
    y.set(before[1]);
    break;
  }
}

/** From the outermost edge to the other. */
function extent(places: Float64Array, half: (i: number) => number): number {
  let least = Number.POSITIVE_INFINITY;
  let most = Number.NEGATIVE_INFINITY;
  places.forEach((place, i) => {
    least = Math.min(least, place - half(i));
    most = Math.max(most, place + half(i));
  });
  return most - least;
}

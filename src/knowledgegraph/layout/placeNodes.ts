import type { createRepulsion } from './createRepulsion';
import type { createSeparation } from './createSeparation';

export interface PlacementInput {
  /** Half the width that each node needs for its dot and title. */
  halfWidths: Float64Array;
  /** Pairs of node numbers, one pair a link. */
  links: Int32Array;
  /** Each node's group, from 0 up without gaps. */
  groups: Int32Array;
  /** Width divided by height of the area to fill. */
  aspect: number;
}

export interface Placement {
  x: Float64Array;
  y: Float64Array;
}

export interface PlacementTools {
  createRepulsion: typeof createRepulsion;
  createSeparation: typeof createSeparation;
}

/**
 * Places the nodes around (0, 0): groups side by side, linked nodes close, no title over another.
 * Yields its progress from 0 to 1 at every step.
 *
 * The layout worker gets this function as source text: it must use nothing from outside itself.
 */
export function* placeNodes(input: PlacementInput, tools: PlacementTools): Generator<number, Placement> {
  const { halfWidths, links, groups, aspect } = input;
  const count = halfWidths.length;
  const halfHeight = 27;
  // A few notes have the screen to themselves.
  const linkLength = count < 60 ? 130 : 90;
  /** Between the areas that two groups are shown as. */
  const groupGap = 80;
  const goldenAngle = Math.PI * (3 - Math.sqrt(5));
  // Distances count less along the longer side of the area, so the graph fills it as an ellipse.
  const stretch = Math.sqrt(Math.min(Math.max(aspect, 0.5), 2));

  const x = new Float64Array(count);
  const y = new Float64Array(count);
  const degrees = new Float64Array(count);
  for (let l = 0; l < links.length; l += 2) {
    if (links[l] === links[l + 1]) continue;
    degrees[links[l]]++;
    degrees[links[l + 1]]++;
  }

  /**
   * Pulls the ends of each spring together where it is too long, and apart where it is too short and
   * `pushes`. The busier end moves less.
   */
  const applySprings = (
    springs: ArrayLike<number>,
    weights: Float64Array,
    length: (a: number, b: number) => number,
    strongest: number,
    pushes: boolean,
    heat: number,
    px: Float64Array,
    py: Float64Array,
    vx: Float64Array,
    vy: Float64Array,
  ) => {
    for (let s = 0; s < springs.length; s += 2) {
      const a = springs[s];
      const b = springs[s + 1];
      const dx = px[b] + vx[b] - px[a] - vx[a] || 1e-3;
      const dy = py[b] + vy[b] - py[a] - vy[a] || 1e-3;
      const distance = Math.sqrt(dx * dx + dy * dy);
      const excess = distance - length(a, b);
      if (excess <= 0 && !pushes) continue;
      // A link across the whole graph must not tear its notes out of their group.
      const pull = (Math.min(excess, strongest) / distance) * (heat / Math.min(weights[a], weights[b]));
      const share = weights[a] / (weights[a] + weights[b]);
      vx[b] -= dx * pull * share;
      vy[b] -= dy * pull * share;
      vx[a] += dx * pull * (1 - share);
      vy[a] += dy * pull * (1 - share);
    }
  };

  const linked: number[] = [];
  const alone: number[] = [];
  const place = new Int32Array(count);
  for (let i = 0; i < count; i++) {
    if (degrees[i] === 0) alone.push(i);
    else place[i] = linked.push(i) - 1;
  }
  const bodies = linked.length;
  const lx = new Float64Array(bodies);
  const ly = new Float64Array(bodies);

  if (bodies > 0) {
    const widths = Float64Array.from(linked, i => halfWidths[i]);
    const weights = Float64Array.from(linked, i => degrees[i]);
    const springs: number[] = [];
    for (let l = 0; l < links.length; l += 2)
      if (links[l] !== links[l + 1]) springs.push(place[links[l]], place[links[l + 1]]);

    // Groups are numbered anew, the largest first: it starts in the middle.
    const areas = new Map<number, number>();
    for (const i of linked)
      areas.set(groups[i], (areas.get(groups[i]) ?? 0) + halfWidths[i] * halfHeight * 4);
    const order = [...areas.keys()].sort((a, b) => areas.get(b)! - areas.get(a)!);
    const number = new Map(order.map((group, g) => [group, g]));
    const group = Int32Array.from(linked, i => number.get(groups[i])!);
    const groupCount = order.length;
    const radius = Float64Array.from(order, g => Math.sqrt(areas.get(g)! / Math.PI / 0.5) + 10);
    const groupX = new Float64Array(groupCount);
    const groupY = new Float64Array(groupCount);

    // First the groups, each as one disc.
    let covered = 0;
    for (let g = 0; g < groupCount; g++) {
      const distance = 1.3 * Math.sqrt(covered);
      groupX[g] = distance * stretch * Math.cos(g * goldenAngle);
      groupY[g] = (distance / stretch) * Math.sin(g * goldenAngle);
      covered += (radius[g] + groupGap / 2) ** 2;
    }
    const pairs = new Set<number>();
    for (let s = 0; s < springs.length; s += 2) {
      const a = group[springs[s]];
      const b = group[springs[s + 1]];
      if (a !== b) pairs.add(Math.min(a, b) * groupCount + Math.max(a, b));
    }
    const groupSprings = [...pairs].flatMap(pair => [Math.floor(pair / groupCount), pair % groupCount]);
    const groupWeights = new Float64Array(groupCount).fill(1);
    for (const g of groupSprings) groupWeights[g]++;
    const vx = new Float64Array(groupCount);
    const vy = new Float64Array(groupCount);
    const byLeft = Array.from(order, (_, g) => g);
    const separateGroups = () => {
      let overlaps = 0;
      byLeft.sort((a, b) => groupX[a] - radius[a] - groupX[b] + radius[b]);
      for (let i = 0; i < groupCount; i++) {
        const a = byLeft[i];
        const right = groupX[a] + radius[a] + groupGap;
        for (let j = i + 1; j < groupCount; j++) {
          const b = byLeft[j];
          if (groupX[b] - radius[b] > right) break;
          const dx = groupX[b] - groupX[a] || 1e-3;
          const dy = groupY[b] - groupY[a] || 1e-3;
          const distance = Math.sqrt(dx * dx + dy * dy);
          const overlap = radius[a] + radius[b] + groupGap - distance;
          if (overlap <= 0.5) continue;
          overlaps++;
          // A large disc yields less than a small one.
          const share = radius[a] ** 2 / (radius[a] ** 2 + radius[b] ** 2);
          const shift = (overlap / distance) * 0.8;
          groupX[b] += dx * shift * share;
          groupY[b] += dy * shift * share;
          groupX[a] -= dx * shift * (1 - share);
          groupY[a] -= dy * shift * (1 - share);
        }
      }
      return overlaps;
    };
    if (groupCount > 1) {
      const rounds = 120;
      for (let round = 0; round < rounds; round++) {
        const heat = 1 - round / rounds;
        applySprings(
          groupSprings,
          groupWeights,
          (a, b) => radius[a] + radius[b] + groupGap,
          Infinity,
          false,
          heat * 0.3,
          groupX,
          groupY,
          vx,
          vy,
        );
        for (let g = 0; g < groupCount; g++) {
          vx[g] = (vx[g] - (groupX[g] / stretch) * heat * 0.2) * 0.6;
          vy[g] = (vy[g] - groupY[g] * stretch * heat * 0.2) * 0.6;
          groupX[g] += vx[g];
          groupY[g] += vy[g];
        }
        separateGroups();
        yield (round / rounds) * 0.1;
      }
      for (let round = 0; round < 200 && separateGroups() > 0; round++) yield 0.1;
    }

    // Then the notes, each within its group's disc.
    const seated = new Float64Array(groupCount);
    const sizes = new Float64Array(groupCount);
    for (const g of group) sizes[g]++;
    for (let i = 0; i < bodies; i++) {
      const g = group[i];
      const distance = radius[g] * Math.sqrt((seated[g] + 0.5) / sizes[g]);
      lx[i] = groupX[g] + distance * Math.cos(seated[g] * goldenAngle);
      ly[i] = groupY[g] + distance * Math.sin(seated[g] * goldenAngle);
      seated[g]++;
    }
    const separate = tools.createSeparation(bodies, lx, ly, widths, halfHeight);
    const keepInside = () => {
      if (groupCount === 1) return;
      for (let i = 0; i < bodies; i++) {
        const g = group[i];
        const dx = lx[i] - groupX[g];
        const dy = ly[i] - groupY[g];
        const distance = Math.sqrt(dx * dx + dy * dy);
        if (distance <= radius[g]) continue;
        lx[i] = groupX[g] + (dx / distance) * radius[g];
        ly[i] = groupY[g] + (dy / distance) * radius[g];
      }
    };
    const velocityX = new Float64Array(bodies);
    const velocityY = new Float64Array(bodies);
    const repel = tools.createRepulsion(bodies, lx, ly, new Float64Array(bodies).fill(1));
    const isOneGroup = groupCount === 1;
    // Around a note with many links there must be room for all of them.
    const lengthOf = (a: number, b: number) =>
      linkLength * (isOneGroup ? 1 : 0.45 + 0.55 * Math.sqrt(Math.max(weights[a], weights[b])));
    const repulsion = linkLength * linkLength * (isOneGroup ? 0.04 : 0.08);
    // Just what spreads the notes evenly over their disc: less, and they gather at its rim. A single
    // group has no rim, and needs little to stay on the screen.
    const cohesion = radius.map((size, g) => (isOneGroup ? 0.03 : (repulsion * sizes[g]) / (size * size)));
    // A single group may take the shape of the area.
    const [narrow, flat] = isOneGroup ? [1 / stretch, stretch] : [1, 1];
    const driftX = new Float64Array(groupCount);
    const driftY = new Float64Array(groupCount);
    const rounds = 100;
    let heat = 0.7;
    for (let round = 0; round < rounds; round++) {
      heat *= 0.96;
      applySprings(
        springs,
        weights,
        lengthOf,
        linkLength,
        groupCount === 1,
        heat,
        lx,
        ly,
        velocityX,
        velocityY,
      );
      repel(velocityX, velocityY, heat * repulsion);
      // What moves a group as a whole would only press its notes against the rim of their disc.
      driftX.fill(0);
      driftY.fill(0);
      for (let i = 0; i < bodies; i++) {
        const g = group[i];
        velocityX[i] -= (lx[i] - groupX[g]) * narrow * heat * cohesion[g];
        velocityY[i] -= (ly[i] - groupY[g]) * flat * heat * cohesion[g];
        driftX[g] += velocityX[i] / sizes[g];
        driftY[g] += velocityY[i] / sizes[g];
      }
      for (let i = 0; i < bodies; i++) {
        velocityX[i] = (velocityX[i] - driftX[group[i]]) * 0.6;
        velocityY[i] = (velocityY[i] - driftY[group[i]]) * 0.6;
        lx[i] += velocityX[i];
        ly[i] += velocityY[i];
      }
      keepInside();
      separate();
      yield 0.1 + (round / rounds) * 0.8;
    }
    // Where many titles still cover each other the whole picture grows, a little at a time.
    for (let round = 1; round < 300; round++) {
      const overlaps = separate();
      if (overlaps === 0) break;
      const growth = round % 10 > 0 ? 1 : overlaps > bodies / 50 ? 1.03 : 1.01;
      for (const values of [lx, ly, groupX, groupY, radius])
        for (let i = 0; i < values.length; i++) values[i] *= growth;
      keepInside();
      yield 0.9 + round / 3000;
    }
    const middle = (values: Float64Array) => {
      let least = Infinity;
      let most = -Infinity;
      for (const value of values) {
        least = Math.min(least, value);
        most = Math.max(most, value);
      }
      return (least + most) / 2;
    };
    const middleX = middle(lx);
    const middleY = middle(ly);
    for (let i = 0; i < bodies; i++) {
      lx[i] -= middleX;
      ly[i] -= middleY;
      x[linked[i]] = lx[i];
      y[linked[i]] = ly[i];
    }
  }

  // The notes without links stand in rows around the others.
  if (alone.length > 0) {
    const half = (values: Float64Array) =>
      values.reduce((most, value) => Math.max(most, Math.abs(value)), linkLength);
    const a = bodies > 0 ? half(lx) : stretch;
    const b = bodies > 0 ? half(ly) : 1 / stretch;
    // 1 on the ellipse with the half axes a and b.
    const reach = (px: number, py: number) => Math.hypot(px / a, py / b);
    const widest = alone.reduce((most, i) => Math.max(most, halfWidths[i]), 0);
    const seatWidth = 2 * Math.min(widest, 70) + 8;
    const seatHeight = halfHeight * 2 + 14;
    let taken = 0;
    for (let i = 0; i < bodies; i++) taken = Math.max(taken, reach(lx[i], ly[i]));
    if (bodies > 0) taken += (seatWidth + halfHeight) / Math.min(a, b);
    const room = (alone.length * seatWidth * seatHeight * 1.2) / (Math.PI * a * b);
    const edge = Math.sqrt(taken * taken + room) + seatWidth / Math.min(a, b);
    const seats: { x: number; y: number; reach: number }[] = [];
    const rows = Math.ceil((edge * b) / seatHeight);
    const columns = Math.ceil((edge * a) / seatWidth);
    for (let row = -rows; row <= rows; row++) {
      for (let column = -columns; column <= columns; column++) {
        const px = (column + (row & 1) / 2) * seatWidth;
        const py = row * seatHeight;
        const distance = reach(px, py);
        if (distance >= taken) seats.push({ x: px, y: py, reach: distance });
      }
    }
    seats.sort((one, other) => one.reach - other.reach);
    for (let i = 0; i < alone.length; i++) {
      x[alone[i]] = seats[i].x;
      y[alone[i]] = seats[i].y;
    }
  }
  yield 1;
  return { x, y };
}

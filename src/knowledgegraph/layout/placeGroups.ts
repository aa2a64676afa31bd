import { applySprings } from './applySprings';
import { type Bodies, createBodies } from './bodies';

export interface Discs {
  /** The largest first. */
  radius: Float64Array;
  /** Pairs of discs that links join. */
  pairs: number[];
  /** Above 1 for a wide area, below 1 for a high one. */
  stretch: number;
}

/**
 * Places discs side by side around (0, 0), those that are joined close to each other.
 */
export function* placeGroups({ radius, pairs, stretch }: Discs): Generator<number, Bodies> {
  const gap = 80;
  const rounds = 120;
  const count = radius.length;
  const discs = createBodies(count);
  const { x, y, vx, vy } = discs;

  // Along a spiral at first, with room for what came before.
  let covered = 0;
  for (let g = 0; g < count; g++) {
    const angle = g * Math.PI * (3 - Math.sqrt(5));
    x[g] = 1.3 * Math.sqrt(covered) * stretch * Math.cos(angle);
    y[g] = ((1.3 * Math.sqrt(covered)) / stretch) * Math.sin(angle);
    covered += (radius[g] + gap / 2) ** 2;
  }
  if (count === 1) return discs;

  const byLeft = Array.from(radius, (_, g) => g);
  const separate = () => {
    let overlaps = 0;
    byLeft.sort((a, b) => x[a] - radius[a] - x[b] + radius[b]);
    for (let i = 0; i < count; i++) {
      const a = byLeft[i];
      const right = x[a] + radius[a] + gap;
      for (let j = i + 1; j < count; j++) {
        const b = byLeft[j];
        if (x[b] - radius[b] > right) break;
        const dx = x[b] - x[a] || 1e-3;
        const dy = y[b] - y[a] || 1e-3;
        const distance = Math.sqrt(dx * dx + dy * dy);
        const overlap = radius[a] + radius[b] + gap - distance;
        if (overlap <= 0.5) continue;
        overlaps++;
        // A large disc yields less than a small one.
        const share = radius[a] ** 2 / (radius[a] ** 2 + radius[b] ** 2);
        const shift = (overlap / distance) * 0.8;
        x[b] += dx * shift * share;
        y[b] += dy * shift * share;
        x[a] -= dx * shift * (1 - share);
        y[a] -= dy * shift * (1 - share);
      }
    }
    return overlaps;
  };

  const weights = new Float64Array(count).fill(1);
  for (const g of pairs) weights[g]++;
  const length = (a: number, b: number) => radius[a] + radius[b] + gap;
  const springs = { ends: pairs, weights, length, limit: Number.POSITIVE_INFINITY, pushes: false };
  for (let round = 0; round < rounds; round++) {
    const heat = 1 - round / rounds;
    applySprings(discs, springs, heat * 0.3);
    for (let g = 0; g < count; g++) {
      vx[g] = (vx[g] - (x[g] / stretch) * heat * 0.2) * 0.6;
      vy[g] = (vy[g] - y[g] * stretch * heat * 0.2) * 0.6;
      x[g] += vx[g];
      y[g] += vy[g];
    }
    separate();
    yield round / rounds;
  }
  for (let round = 0; round < 200 && separate() > 0; round++) yield 1;
  return discs;
}

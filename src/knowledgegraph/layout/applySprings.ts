import type { Bodies } from './bodies';

export interface Springs {
  /** Pairs of bodies. */
  ends: ArrayLike<number>;
  /** How many springs each body has: the busier end of a spring moves less. */
  weights: Float64Array;
  length: (a: number, b: number) => number;
  /** A spring that is longer by more than this pulls no harder. */
  limit: number;
  /** Springs that are too short push. */
  pushes: boolean;
}

/**
 * Changes the bodies' speeds as the springs between them ask for.
 */
export function applySprings({ x, y, vx, vy }: Bodies, springs: Springs, heat: number): void {
  const { ends, weights, length, limit, pushes } = springs;
  for (let s = 0; s < ends.length; s += 2) {
    const a = ends[s];
    const b = ends[s + 1];
    const dx = x[b] + vx[b] - x[a] - vx[a] || 1e-3;
    const dy = y[b] + vy[b] - y[a] - vy[a] || 1e-3;
    const distance = Math.sqrt(dx * dx + dy * dy);
    const excess = distance - length(a, b);
    if (excess <= 0 && !pushes) continue;
    const pull = (Math.min(excess, limit) / distance) * (heat / Math.min(weights[a], weights[b]));
    const share = weights[a] / (weights[a] + weights[b]);
    vx[b] -= dx * pull * share;
    vy[b] -= dy * pull * share;
    vx[a] += dx * pull * (1 - share);
    vy[a] += dy * pull * (1 - share);
  }
}

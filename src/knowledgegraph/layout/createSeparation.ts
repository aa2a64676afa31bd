/*
 * Sorts boxes into a grid and compares each with those entered before it in the nine cells around,
 * so a pair is met once. Places change during the pass, which can cause new overlaps: callers
 * repeat it until it returns 0.
 */
import type { Bodies } from './bodies';

/**
 * Pushes apart what overlaps, along the way that is shorter; says how many did.
 */
export function createSeparation(
  { x, y }: Bodies,
  halfWidth: Float64Array,
  halfHeight: number,
): () => number {
  const bodies = x.length;
  let cellWidth = 1;
  // No box is wider than a cell, so boxes that overlap are at most one column apart.
  for (let i = 0; i < bodies; i++) cellWidth = Math.max(cellWidth, halfWidth[i] * 2);
  const cellHeight = halfHeight * 2;
  // The boxes have room to spare; closing the last gap would take forever.
  const tolerance = 3;
  const next = new Int32Array(bodies);
  return () => {
    const first = new Map<number, number>();
    let overlaps = 0;
    const rows = 1 << 20;
    for (let i = 0; i < bodies; i++) {
      const column = Math.floor(x[i] / cellWidth);
      const row = Math.floor(y[i] / cellHeight);
      for (let c = column - 1; c <= column + 1; c++) {
        for (let r = row - 1; r <= row + 1; r++) {
          let other = first.get(c * rows + r) ?? -1;
          while (other >= 0) {
            const dx = x[i] - x[other];
            const dy = y[i] - y[other];
            const overlapX = halfWidth[i] + halfWidth[other] - Math.abs(dx);
            const overlapY = cellHeight - Math.abs(dy);
            if (overlapX > 0 && overlapY > 0) {
              if (Math.min(overlapX, overlapY) > tolerance) overlaps++;
              if (overlapX < overlapY) {
                // Both move 35% of the overlap: of 10, 3 remain, which the tolerance no longer
                // counts.
                const shift = (dx < 0 ? -overlapX : overlapX) * 0.35;
                x[i] += shift;
                x[other] -= shift;
              } else {
                const shift = (dy < 0 ? -overlapY : overlapY) * 0.35;
                y[i] += shift;
                y[other] -= shift;
              }
            }
            other = next[other];
          }
        }
      }
      const key = column * rows + row;
      // Bodies of one cell form a chain, the latest first, ended by -1.
      next[i] = first.get(key) ?? -1;
      first.set(key, i);
    }
    return overlaps;
  };
}

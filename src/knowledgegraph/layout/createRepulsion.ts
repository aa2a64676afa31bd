/*
 * Sums an inverse-distance push for each body by walking a quadtree instead of comparing all
 * pairs. Each call of the returned function builds the tree anew from the current places, then
 * changes only the speeds, so the tree stays true until the last body is done. The arrays are made
 * once for a fixed number of bodies and reused by later calls.
 */
import type { Bodies } from './bodies';

/**
 * The push that every body gives every other, far ones taken together: O(n log n). The tree's cells
 * are rows of these arrays; a child is 0 for none, a cell's number, or minus a body's number less one.
 */
export function createRepulsion({ x, y, vx, vy }: Bodies): (strength: number) => void {
  const bodies = x.length;
  const capacity = bodies * 4 + 64;
  const children = new Int32Array(capacity * 4);
  const cellMass = new Float64Array(capacity);
  const cellX = new Float64Array(capacity);
  const cellY = new Float64Array(capacity);
  const cellSize = new Float64Array(capacity);
  const stack = new Int32Array(1024);
  const precision = 1.1;

  const build = () => {
    let left = Infinity;
    let top = Infinity;
    let right = -Infinity;
    let bottom = -Infinity;
    for (let i = 0; i < bodies; i++) {
      left = Math.min(left, x[i]);
      right = Math.max(right, x[i]);
      top = Math.min(top, y[i]);
      bottom = Math.max(bottom, y[i]);
    }
    // At least 1, so that bodies all at one place still get a cell with a size.
    const rootSize = Math.max(right - left, bottom - top, 1) * 1.001;
    let cells = 0;
    const newCell = (size: number) => {
      // The rows still hold the last call's tree, so a new cell must be emptied first.
      children.fill(0, cells * 4, cells * 4 + 4);
      cellMass[cells] = 0;
      cellX[cells] = 0;
      cellY[cells] = 0;
      cellSize[cells] = size;
      return cells++;
    };
    // cellX and cellY hold sums until the end of build, where dividing by the mass makes them
    // centres.
    const add = (cell: number, i: number) => {
      cellMass[cell] += 1;
      cellX[cell] += x[i];
      cellY[cell] += y[i];
    };
    newCell(rootSize);
    for (let i = 0; i < bodies; i++) {
      let cell = 0;
      let half = rootSize / 2;
      let originX = left;
      let originY = top;
      for (;;) {
        add(cell, i);
        const isRight = x[i] >= originX + half;
        const isLower = y[i] >= originY + half;
        if (isRight) originX += half;
        if (isLower) originY += half;
        const slot = cell * 4 + (isRight ? 1 : 0) + (isLower ? 2 : 0);
        const child = children[slot];
        if (child === 0) {
          // Body 0 becomes -1 and body 4 becomes -5, because 0 already means an empty slot.
          children[slot] = -i - 1;
          break;
        }
        half /= 2;
        if (child > 0) {
          cell = child;
          continue;
        }
        // Bodies at nearly one place stay together: the cell's mass counts them all.
        if (half < 1e-3 || cells >= capacity) break;
        // The quarter is taken by one body: a new cell replaces it, and the loop goes on inside
        // with body i. The cells above have counted the other body already.
        const other = -child - 1;
        cell = newCell(half * 2);
        children[slot] = cell;
        const otherSlot = (x[other] >= originX + half ? 1 : 0) + (y[other] >= originY + half ? 2 : 0);
        add(cell, other);
        children[cell * 4 + otherSlot] = child;
      }
    }
    for (let cell = 0; cell < cells; cell++) {
      cellX[cell] /= cellMass[cell];
      cellY[cell] /= cellMass[cell];
    }
  };

  return strength => {
    build();
    for (let i = 0; i < bodies; i++) {
      let depth = 0;
      let pushX = 0;
      let pushY = 0;
      stack[depth++] = 0;
      while (depth > 0) {
        const cell = stack[--depth];
        const dx = x[i] - cellX[cell];
        const dy = y[i] - cellY[cell];
        const distance2 = dx * dx + dy * dy;
        // A cell of size 100 counts as one body from a distance of about 95.4 on. A distance of
        // zero never passes, so the division below is sound.
        if (cellSize[cell] * cellSize[cell] < distance2 * precision) {
          const push = cellMass[cell] / distance2;
          pushX += dx * push;
          pushY += dy * push;
          continue;
        }
        for (let slot = cell * 4; slot < cell * 4 + 4; slot++) {
          const child = children[slot];
          if (child > 0) stack[depth++] = child;
          else if (child < 0 && child !== -i - 1) {
            const other = -child - 1;
            const ox = x[i] - x[other];
            const oy = y[i] - y[other];
            // Nearer than 10 the push fades instead of exploding: 20 apart gives 20 / 400 = 0.05,
            // and so does 5 / 100.
            const push = 1 / Math.max(ox * ox + oy * oy, 100);
            pushX += ox * push;
            pushY += oy * push;
          }
        }
      }
      vx[i] += pushX * strength;
      vy[i] += pushY * strength;
    }
  };
}

/*
 * Checks the layout from two sides. The first tests run placeNodes to its end on the page's own
 * thread and measure the places it returns. The last two send orders through one shared
 * LayoutWorker, so they also cover the messages, the dropping of old answers and the new start
 * after a failure. A canvas, Path2D and real workers are needed.
 */
import { afterAll, expect, test } from 'vitest';
import type { GraphNode } from '../base/graphTypes';
import { convexHull } from '../painter/roundedHull';
import { LayoutWorker } from './LayoutWorker';
import { placeNodes } from './placeNodes';

function place(count: number, links: number[], groupOf: (i: number) => number) {
  // Half widths repeat as 30, 42, 54, 66, 78, so that neighbours differ in size.
  const halfWidths = Float64Array.from({ length: count }, (_, i) => 30 + (i % 5) * 12);
  const groups = Int32Array.from({ length: count }, (_, i) => groupOf(i));
  const run = placeNodes({ halfWidths, links: Int32Array.from(links), groups, width: 400, height: 800 });
  const progress: number[] = [];
  // The generator is stepped by hand because a for...of loop would drop its return value, which
  // holds the places.
  for (;;) {
    const step = run.next();
    if (step.done) return { ...step.value, halfWidths, progress };
    progress.push(step.value);
  }
}

/** Pairs of nodes whose titles cover each other. */
function overlaps({ x, y, halfWidths }: ReturnType<typeof place>): number {
  // Only 90% of the width counts: half widths of 30 and 42 overlap when the centres are less than
  // 64.8 apart sideways and less than 48 in height.
  let count = 0;
  for (let i = 0; i < x.length; i++)
    for (let j = 0; j < i; j++)
      if (Math.abs(x[i] - x[j]) < (halfWidths[i] + halfWidths[j]) * 0.9 && Math.abs(y[i] - y[j]) < 48)
        count++;
  return count;
}

test('groups stand apart, titles can be read, notes without links stay outside', () => {
  // Ten groups of twenty in rings, joined in a chain; fifty notes alone.
  const links: number[] = [];
  // The last note of each ring links back to its first: 19 to 0, 39 to 20.
  for (let i = 0; i < 200; i++) links.push(i, i % 20 === 19 ? i - 19 : i + 1);
  for (let g = 0; g < 9; g++) links.push(g * 20, g * 20 + 20);
  // Notes 200 to 249 all fall into group 10, which has no links.
  const placed = place(250, links, i => Math.min(Math.floor(i / 20), 10));
  const { x, y, progress } = placed;

  expect(overlaps(placed)).toBe(0);
  // Progress may not fall, apart from rounding, nor pass 1. The first value is compared with 0.
  expect(progress.every((value, i) => value >= (progress[i - 1] ?? 0) - 1e-9 && value <= 1)).toBe(true);
  const context = document.createElement('canvas').getContext('2d')!;
  // No note of another group, nor a lone one, may lie within the hull around a group's centres.
  // isPointInPath closes the open outline by itself.
  for (let g = 0; g < 10; g++) {
    const area = new Path2D();
    for (const [px, py] of convexHull(Array.from({ length: 20 }, (_, i) => [x[g * 20 + i], y[g * 20 + i]])))
      area.lineTo(px, py);
    for (let i = 0; i < 250; i++)
      if (Math.floor(i / 20) !== g) expect(context.isPointInPath(area, x[i], y[i])).toBe(false);
  }
  // A lone note must lie farther out sideways than every linked one, or more than 100 above or
  // below the middle.
  const reach = Math.max(...Array.from({ length: 200 }, (_, i) => Math.abs(x[i])));
  for (let i = 200; i < 250; i++) expect(Math.abs(x[i]) > reach || Math.abs(y[i]) > 100).toBe(true);
});

test('a few notes take the shape of the screen, and no more room than it has', () => {
  // Five groups of six, joined in a chain.
  const links = Array.from({ length: 29 }, (_, i) => [i, i + 1]).flat();
  const placed = place(30, links, i => Math.floor(i / 6));
  const extent = (values: Float64Array) => Math.max(...values) - Math.min(...values);
  expect(overlaps(placed)).toBe(0);
  // A phone of 400 by 800 shows them large enough to be read.
  expect(extent(placed.x) * 0.8).toBeLessThan(400);
  // At a scale of 0.8 the centres may spread over less than 1000 in height, and less than 500 in
  // width above.
  expect(extent(placed.y) * 0.8).toBeLessThan(800);
});

// The last case makes a star: the pairs are 0-1, 0-2 and so on up to 0-299.
test.each([
  ['nothing', 0, []],
  ['one note', 1, []],
  ['a link to itself only', 1, [0, 0]],
  ['doubled links', 2, [0, 1, 0, 1, 1, 0]],
  ['notes alone', 500, []],
  ['everything linked with one note', 300, Array.from({ length: 598 }, (_, i) => (i % 2 ? (i + 1) / 2 : 0))],
])('places %s', (_case, count, links) => {
  const placed = place(count, links, () => 0);
  // A division by a zero distance would show up here as NaN.
  expect([...placed.x, ...placed.y].every(Number.isFinite)).toBe(true);
  expect(overlaps(placed)).toBe(0);
});

const worker = new LayoutWorker();
afterAll(() => worker.stop());

const notes = (count: number, prefix: string): GraphNode[] =>
  Array.from({ length: count }, (_, i) => ({ nodeGuid: `${prefix}${i}`, nodeTitle: `Note ${i}` }));

test('the layout thread answers only for the layout that was asked for last', async () => {
  const answers: string[] = [];
  const edges = notes(3000, 'old').map((_, i) => ({
    sourceNodeGuid: `old${i}`,
    destinationNodeGuid: `old${(i * 7) % 3000}`,
  }));
  const area = { width: 400, height: 800 };
  worker.start(
    { nodes: notes(3000, 'old'), edges, ...area },
    { tick: () => answers.push('old'), complete: () => answers.push('old'), fail: () => answers.push('old') },
  );
  worker.stop();
  const { nodes, links } = await new Promise<any>((resolve, fail) => {
    worker.start(
      {
        nodes: notes(3, 'new'),
        edges: [{ sourceNodeGuid: 'new0', destinationNodeGuid: 'new2', edgeType: '1' }],
        ...area,
      },
      { tick: () => {}, complete: (nodes, links) => resolve({ nodes, links }), fail },
    );
  });
  // By now the new layout is complete, so an old answer let through before it would be in the
  // list.
  expect(answers).toEqual([]);
  expect(nodes.map((node: GraphNode) => node.nodeGuid)).toEqual(['new0', 'new1', 'new2']);
  expect(links[0]).toMatchObject({ edgeType: '1' });
  // The edge must point to the very object in nodes, not to an equal one: cloning both in one
  // message keeps that identity.
  expect(links[0].source).toBe(nodes[0]);
  expect(links[0].target).toBe(nodes[2]);
  expect(Number.isFinite(nodes[1].x + nodes[1].y)).toBe(true);
});

test('a layout that breaks says so, and the next one is made', async () => {
  const lay = (nodes: unknown[]) =>
    new Promise((complete, fail) =>
      worker.start(
        { nodes: nodes as GraphNode[], edges: [], width: 400, height: 800 },
        { tick() {}, complete, fail },
      ),
    );
  // Reading a field of null throws inside the thread, which reaches fail through the worker's
  // onerror. That thread is ended, so the next order must start another.
  await expect(lay([null])).rejects.toThrow('The layout failed');
  expect(await lay(notes(2, 'next'))).toHaveLength(2);
});

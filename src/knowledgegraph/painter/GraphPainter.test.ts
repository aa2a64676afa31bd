import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GraphType, type GraphViewSettings } from '../base/graphTypes';
import { createGraphStore } from '../store/globalStore';
import { fullGraphSlice } from '../store/pageSlice';
import type { DrawnEdge, DrawnGraph, DrawnNode } from './drawnGraph';
import { GraphPainter } from './GraphPainter';
import { hitTest } from './PointerEvents';
import type { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';
import { selectTheme } from './theme';

const host = globalThis as any;
let element: HTMLElement;
let painters: GraphPainter[];
let sent: { name: string; info: any }[];

beforeEach(() => {
  // Only these are faked; promises and the other clocks run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  element = document.createElement('div');
  element.style.cssText = 'position:fixed;left:0;top:0;width:400px;height:400px';
  document.body.append(element);
  painters = [];
  sent = [];
  // The painter writes the selected node's place to the global store, so a fresh one keeps tests
  // apart.
  globalThis.globalStore = createGraphStore(fullGraphSlice);
  host.corvantaClient = {
    // The host gets its details as JSON text; they are parsed here so that tests can compare
    // objects.
    postNotification: (name: string, info: string) => sent.push({ name, info: JSON.parse(info) }),
  };
});
afterEach(() => {
  // The painters go while the timers are still faked, so that they clear their timers with the
  // same functions that set them.
  for (const painter of painters) painter.destroy();
  vi.useRealTimers();
  element.remove();
  delete host.corvantaClient;
});

/** Nodes by name and place; "A>B" is a link, "A~B" a recommended one. */
function graph(
  places: Record<string, [number, number]>,
  links = '',
  community?: (i: number) => number,
): DrawnGraph {
  const nodes = Object.entries(places).map(
    ([id, [x, y]], i): DrawnNode => ({
      id,
      nodeGuid: id,
      nodeTitle: `Note ${id}`,
      nodeInternalUrl: `corvanta:///${id}`,
      x,
      y,
      community: community?.(i),
    }),
  );
  const node = (id: string) => nodes.find(candidate => candidate.id === id)!;
  // Without links the split yields one empty string, which the filter drops. Names in links must
  // be one letter long, because a link is read by its characters: "A~B" gives A, ~ and B.
  const edges = links
    .split(' ')
    .filter(Boolean)
    .map(
      (link): DrawnEdge => ({
        sourceNodeGuid: link[0],
        destinationNodeGuid: link[2],
        edgeType: link[1] === '>' ? '0' : '1',
        source: node(link[0]),
        target: node(link[2]),
      }),
    );
  return { nodes, edges };
}

/**
 * The default type puts labels on communities even without isAuthorized in the settings.
 */
function paint(
  data: DrawnGraph,
  settings: GraphViewSettings = {},
  type: GraphType = GraphType.MobileKnowledge,
) {
  const painter = new GraphPainter({
    type,
    node: element,
    width: 400,
    height: 400,
    colorGenerator: () => '#336699',
    theme: selectTheme('LIGHT'),
  });
  painters.push(painter);
  // paint puts the layers on the stage and sets the data; update then brings the settings, builds
  // the areas and draws.
  painter.paint(data);
  painter.update(data, settings);
  return painter;
}

/** Moves the view and lets the pass over what is on the screen run. */
async function look(painter: GraphPainter, x: number, y: number, k: number) {
  // The prompt tick gives nodes their sprites at once, past the throttle, and the links follow in
  // a timer. Five milliseconds let that timer run but stay below the 50 after which a view
  // settles.
  painter.zoom({ x, y, k });
  painter.tick(true);
  await vi.advanceTimersByTimeAsync(5);
}

const node = (data: DrawnGraph, id: string) => data.nodes.find(candidate => candidate.id === id)!;

/**
 * With a different end point the same three events make a swipe.
 */
function tap(painter: GraphPainter, x: number, y: number, to: [number, number] = [x, y]) {
  const at = (type: string, clientX: number, clientY: number) =>
    painter.view.dispatchEvent(
      new PointerEvent(type, { clientX, clientY, pointerId: 1, isPrimary: true, pointerType: 'touch' }),
    );
  at('pointerdown', x, y);
  at('pointermove', ...to);
  at('pointerup', ...to);
}

test('sprites stand for what is on the screen only', async () => {
  // A lies inside. B sits exactly on the left edge, which counts as outside. C and D are beyond
  // the right edge, but A>C still shows because one of its ends does.
  const data = graph({ A: [200, 200], B: [0, 200], C: [900, 200], D: [950, 200] }, 'A>C C>D');
  const painter = paint(data);
  await look(painter, 0, 0, 1);
  expect(data.nodes.map(({ gfx }) => Boolean(gfx))).toEqual([true, false, false, false]);
  expect(data.edges.map(({ rect }) => Boolean(rect))).toEqual([true, false]);

  const first = node(data, 'A').gfx;
  // Moved by 700 to the left, C stands at 200 and D at 250, while A and B are outside.
  await look(painter, -700, 0, 1);
  expect(data.nodes.map(({ gfx }) => Boolean(gfx))).toEqual([false, false, true, true]);
  // A's sprite went back to the pool before the new nodes asked for theirs, so one of them wears
  // it now.
  expect([node(data, 'C').gfx, node(data, 'D').gfx]).toContain(first);
  expect(painter.nodeLayer.children).toHaveLength(2);
});

/**
 * Groups go by remainder: 200 nodes in 4 groups make 50 each, well above the three that an area
 * needs.
 */
const ring = (count: number, groups: number) =>
  graph(
    Object.fromEntries(Array.from({ length: count }, (_, i) => [`n${i}`, [150 + (i % 10) * 9, 150 + i]])),
    '',
    i => i % groups,
  );

// The rows sit on both sides of the limits: 199 or 200 nodes, 3 or 4 communities, scale 0.5 or
// 0.51.
test.each([
  ['a small graph from afar', 199, 3, 0.5, {}, { areas: true, nodes: true }],
  ['two hundred notes from afar', 200, 3, 0.5, {}, { areas: true, nodes: false }],
  ['four communities from afar', 50, 4, 0.5, {}, { areas: true, nodes: false }],
  ['any graph from near', 200, 4, 0.51, {}, { areas: false, nodes: true }],
  ['a search', 200, 4, 0.1, { keywords: 'Note' }, { areas: false, nodes: true }],
])('what shows of %s', async (_case, count, groups, scale, settings, shown) => {
  const painter = paint(ring(count, groups), settings);
  // Before the opening zoom it is at its full size.
  expect([painter.communities.areaLayer.visible, painter.edgeLayer.visible]).toEqual([false, true]);
  await look(painter, 0, 0, scale);
  expect({ areas: painter.communities.areaLayer.visible, nodes: painter.nodeLayer.visible }).toEqual(shown);
  expect(painter.communities.communityCount).toBe(groups);
});

test('the links of one note show from afar too', async () => {
  const data = graph({ A: [200, 200], B: [300, 300] }, 'A>B');
  // A sprite learns whether it is the current note when it is handed out, so this is set before
  // painting.
  data.currentNodeGuid = 'A';
  const painter = paint(data, {}, GraphType.MobileBidi);
  await look(painter, 0, 0, 0.3);
  expect(painter.communities.areaLayer.visible).toBe(false);
  expect(painter.edgeLayer.children).toHaveLength(1);
  expect(data.nodes.map(({ gfx }) => gfx!.node.alwaysHighlight)).toEqual([true, false]);
});

test('a tap picks the nearest node and tells the host; a swipe and a title pick nothing', async () => {
  const data = graph({ A: [200, 200], B: [226, 200], C: [300, 300] }, 'A>B B~C');
  const painter = paint(data);
  // At this scale A stands at (160, 160), B at (180.8, 160) and C at (240, 240) on the screen.
  await look(painter, 0, 0, 0.8);
  tap(painter, 160, 160, [220, 160]);
  // 25 pixels below A's centre lies its title, not its dot.
  expect(hitTest(painter, painter.selection, { x: 160, y: 185 }, true)).toBeNull();
  expect(sent).toEqual([]);

  // The point is about 14 pixels from A and 10 from B, so B wins.
  tap(painter, 173, 166);
  expect(sent).toEqual([
    { name: 'showLinkInfo', info: { href: 'corvanta:///B', type: 'internalLink' } },
    {
      name: 'analytics',
      info: { category: 'bidi', action: 'graph_view', label: 'show_note_info', segments: { note_id: 'B' } },
    },
  ]);
  expect(globalStore.getState().common).toMatchObject({
    clickedNodeGuid: 'B',
    nodeInternalUrl: 'corvanta:///B',
    positionInfo: { x: 226 * 0.8, y: 160 },
  });
  await vi.advanceTimersByTimeAsync(5);
  // Three nodes and two links are lifted above the shade.
  expect(painter.selection.highlightLayer.children).toHaveLength(5);
  expect(data.nodes.map(({ gfx }) => gfx!.status)).toEqual(['highlight', 'active', 'highlight']);

  // A lifted neighbour answers nothing; the shade beside it ends the selection.
  tap(painter, 160, 160);
  expect(painter.selection.nodeClicked).toBe(node(data, 'B').gfx);
  // The selected note itself is selected anew, and the host hears of it again.
  expect(sent.splice(0)).toHaveLength(2);
  tap(painter, 181, 160);
  await vi.advanceTimersByTimeAsync(5);
  expect(painter.selection.nodeClicked).toBe(node(data, 'B').gfx);
  expect(painter.selection.shadeLayer.visible).toBe(true);
  expect(sent.map(({ name }) => name)).toEqual(['showLinkInfo', 'analytics']);
  tap(painter, 30, 30);
  expect(painter.selection.nodeClicked).toBeNull();
  expect(painter.selection.shadeLayer.visible).toBe(false);
  expect(painter.selection.highlightLayer.children).toHaveLength(0);
  expect(data.nodes.map(({ gfx }) => gfx!.status)).toEqual(['general', 'general', 'general']);
});

test('a selected node keeps its sprite when it leaves the screen', async () => {
  const data = graph({ A: [200, 200], B: [1200, 200], C: [1250, 250] }, 'A>B');
  const painter = paint(data);
  await look(painter, 0, 0, 1);
  tap(painter, 200, 200);
  const selected = painter.selection.nodeClicked;
  await look(painter, -1000, 0, 1);
  expect(node(data, 'A').gfx).toBe(selected);
  expect(node(data, 'B').gfx!.status).toBe('highlight');
  expect(node(data, 'C').gfx!.status).toBe('general');
  // A is now at 200 - 1000 = -800: the stored place follows the view even off the screen.
  expect(globalStore.getState().common.positionInfo).toEqual({ x: -800, y: 200 });
});

test('a recommended link offers either direction, and becomes a link that stays as it was made', async () => {
  const data = graph({ A: [100, 200], B: [300, 200] }, 'A~B');
  const painter = paint(data);
  await look(painter, 0, 0, 1);
  // Eight pixels beside the line still pick the link.
  tap(painter, 200, 208);
  const edge = painter.selection.edgeClicked as RecommendEdgeSprite;
  expect(edge).toBe(data.edges[0].rect);
  tap(painter, 200, 200);
  expect(painter.selection.edgeClicked).toBe(edge);
  // The link's middle is at 200. The button left of it stands for the direction towards A, so B
  // becomes the source.
  tap(painter, 175, 200);
  expect(sent[0]).toEqual({
    name: 'showAddBiDiLink',
    info: {
      sourceNodeGuid: 'B',
      sourceNodeInnerUrl: 'corvanta:///B',
      sourceNodeTitle: 'Note B',
      destinationNodeGuid: 'A',
      destinationNodeInnerUrl: 'corvanta:///A',
      destinationNodeTitle: 'Note A',
    },
  });
  expect(painter.selection.edgeClicked).toBeNull();

  // The accepted link runs from B to A, against the order in which the data named the pair.
  painter.updateEdge([{ sourceNodeGuid: 'B', destinationNodeGuid: 'A', edgeType: 0 }]);
  const pointsAt = () => data.edges[0].rect!.target.id;
  expect(painter.edgeLayer.children).toEqual([data.edges[0].rect]);
  expect(pointsAt()).toBe('A');
  // Going away and back gives up the link's sprite and makes a new one, so the direction has to
  // come from the data.
  await look(painter, 5000, 0, 1);
  await look(painter, 0, 0, 1);
  expect(pointsAt()).toBe('A');
});

test('another theme recolours the drawing where it stands', async () => {
  const data = graph({ A: [200, 200], B: [250, 260] }, 'A>B');
  const painter = paint(data);
  await look(painter, 0, 0, 1);
  tap(painter, 200, 200);
  const selected = painter.selection.nodeClicked;
  // The painter is handed no new theme: the object it already holds has changed. Later tests
  // select the light one again in paint.
  selectTheme('DARK');
  painter.updateTheme();
  expect(painter.selection.nodeClicked).toBe(selected);
  expect(selected!.tTitle!.style.fill).toBe('#dddddd');
  expect(painter.transform).toEqual({ x: 0, y: 0, k: 1 });
});

test('titles: cut at first, whole when renamed, and never markup', async () => {
  const data = graph({ A: [200, 200], B: [100, 100], C: [300, 300] });
  node(data, 'A').nodeTitle = '<b>bold</b> & more text';
  node(data, 'B').nodeTitle = null;
  node(data, 'C').nodeTitle = 'x'.repeat(1000);
  const painter = paint(data);
  await look(painter, 0, 0, 1);
  const shown = () => data.nodes.map(({ gfx }) => gfx!.tTitle!.text);
  // A long title keeps 19 characters and an ellipsis. A missing one shows as empty text.
  expect(shown()).toEqual(['<b>bold</b> & more …', '', `${'x'.repeat(19)}…`]);
  painter.updateTitles({ A: 'a'.repeat(30), B: '' });
  expect(shown()[0]).toBe('a'.repeat(30));
  expect(shown()[1]).toBe('');
});

test('what a search hides comes back when it ends', async () => {
  const data = graph({ A: [200, 200], B: [100, 100] }, 'A>B');
  const painter = paint(data, { keywords: 'Note' }, GraphType.Knowledge);
  await look(painter, 0, 0, 1);
  const shown = () => [...data.nodes.map(({ gfx }) => gfx!.visible), data.edges[0].rect!.visible];
  // B and the link are absent from the narrower data, yet their sprites stay with them, only
  // hidden, so the wider data can show them again.
  painter.update({ nodes: [data.nodes[0]], edges: [] }, { keywords: 'Note A' });
  expect(shown()).toEqual([true, false, false]);
  painter.update(data, { keywords: 'Note' });
  expect(shown()).toEqual([true, true, true]);
});

test('a destroyed painter leaves the others their events', async () => {
  const gone = paint(graph({ A: [200, 200] }));
  const data = graph({ B: [200, 200] });
  const painter = paint(data);
  // This starts timers of 50 and 200 milliseconds, which are still waiting when the painter is
  // destroyed.
  gone.zoom({ x: 1, y: 1, k: 1 });
  gone.destroy();
  // Without this the clean-up would destroy the same painter twice.
  painters.shift();
  await look(painter, 0, 0, 1);
  tap(painter, 200, 200);
  expect(sent.map(({ name }) => name)).toEqual(['showLinkInfo', 'analytics']);
  // No timer of it is left to fail.
  await vi.advanceTimersByTimeAsync(1000);
});

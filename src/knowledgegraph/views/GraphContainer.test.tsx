/*
 * Runs the whole graph view in a real browser, from React props down to the painter, with a fresh
 * store and root for each test. A spy on `GraphRender.prototype.draw` leads to the painter, whose
 * data, transform and selection are then compared with what the user did. Drawing takes its time,
 * so the tests poll for a result or a host notification before they go on.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { leftBehind, watchPage } from '../../common/testing/watchPage';
import { GraphType } from '../base/graphTypes';
import { GraphRender } from '../render/GraphRender';
import { createGraphStore } from '../store/globalStore';
import { fullGraphSlice } from '../store/pageSlice';
import { GraphContainer, type GraphContainerProps } from './GraphContainer';

const held = watchPage();
const host = globalThis as any;
let element: HTMLElement;
let root: Root;
let sent: string[];

beforeEach(() => {
  sent = [];
  // Keeps just the names of the notifications, which the tests wait for or look up.
  host.corvantaClient = { postNotification: (name: string) => sent.push(name) };
  // Has to be in place before anything renders, because the painter reaches the store through this
  // global.
  globalThis.globalStore = createGraphStore(fullGraphSlice);
  element = document.createElement('div');
  element.style.cssText = 'position:fixed;inset:0;width:600px;height:400px';
  document.body.append(element);
  root = createRoot(element);
});
afterEach(() => {
  root.unmount();
  element.remove();
  delete host.corvantaClient;
  vi.restoreAllMocks();
});

/**
 * Each call makes new objects; a test that changes only the other props keeps one result and
 * passes it again.
 */
const data = () => ({
  nodes: ['red', 'reed', 'blue'].map(nodeGuid => ({ nodeGuid, nodeTitle: nodeGuid })),
  edges: [
    { sourceNodeGuid: 'red', destinationNodeGuid: 'reed', edgeType: '0' },
    { sourceNodeGuid: 'red', destinationNodeGuid: 'blue', edgeType: '1' },
  ],
  isSetupKnowledgeGraph: true,
});

/** The full graph in a desktop window, with the settings that such a window has. */
function show(props: Partial<GraphContainerProps>) {
  root.render(
    <GraphContainer
      type={GraphType.Knowledge}
      darkmode={false}
      enableBiDirectionLink
      enableRecommend
      data={null}
      {...props}
    />,
  );
}

test('a desktop window searches, zooms by its slider, and shows recommended links or not', async () => {
  const draw = vi.spyOn(GraphRender.prototype, 'draw');
  const graph = data();
  // The spy records the `this` of each call, so this is the painter of the latest drawing.
  const painter = () => (draw.mock.contexts.at(-1) as GraphRender).getPainter()!;
  const onGraphChange = vi.fn();
  show({ data: graph, onGraphChange });
  await expect.poll(() => sent).toContain('firstRenderFinish');
  await expect.poll(() => onGraphChange.mock.lastCall).toEqual([true]);
  expect(painter().data!.nodes).toHaveLength(3);
  expect(painter().data!.edges).toHaveLength(2);

  const slider = element.querySelector<HTMLInputElement>('input[type=range]')!;
  const before = painter().transform!.k;
  const shown = Number(slider.value);
  await userEvent.click(element.querySelector('button')!);
  await expect.poll(() => painter().transform!.k).not.toBe(before);
  // The button's zoom must also come back to the slider, so both the scale and the slider's value
  // have to change.
  await expect.poll(() => Number(slider.value)).not.toBe(shown);

  show({ data: graph, keywords: 're' });
  // "re" is in "red" and "reed" but not in "blue"; "green" is in none, so a text appears instead.
  await expect.poll(() => painter().data!.nodes.map(node => node.nodeGuid)).toEqual(['red', 'reed']);
  show({ data: graph, keywords: 'green' });
  await expect.poll(() => element.querySelector('p')).not.toBeNull();

  show({ data: graph, enableRecommend: false });
  await expect.poll(() => draw).toHaveBeenCalledTimes(2);
  // One of the two links is a recommended one, and it must be gone from what the second drawing
  // gets.
  expect(draw.mock.lastCall![0].edges).toHaveLength(1);
});

test('the keyboard moves, zooms, selects and lets go', async () => {
  const draw = vi.spyOn(GraphRender.prototype, 'draw');
  show({ data: data(), type: GraphType.MobileBidi });
  const canvas = () => element.querySelector('canvas')!;
  // The canvas may not exist at first, and a hidden element can't take the focus that the keys
  // need.
  await expect.poll(() => canvas() && getComputedStyle(canvas()).visibility).toBe('visible');
  const painter = (draw.mock.contexts[0] as GraphRender).getPainter()!;
  canvas().focus();
  const { x, k } = painter.transform!;
  await userEvent.keyboard('{ArrowLeft}');
  // `pressKey` divides its 80 pixels by the scale and the zoom multiplies by it again: at 0.8 that
  // is 100 units, then 80 pixels on the screen, whatever the scale.
  expect(painter.transform!.x).toBeCloseTo(x + 80);
  await userEvent.keyboard('+');
  expect(painter.transform!.k).toBeCloseTo(k * 1.25);
  await userEvent.keyboard('{Enter}');
  expect(painter.selection.nodeClicked).not.toBeNull();
  expect(sent).toContain('showLinkInfo');
  await userEvent.keyboard('{Escape}');
  expect(painter.selection.nodeClicked).toBeNull();
});

test.each([
  ['is drawn', false],
  ['is still on its way', true],
])('a graph that %s when it is closed leaves nothing behind', async (_, isEarly) => {
  // The graph is opened and closed inside the callback, so that its whole life is watched.
  // `afterEach` unmounts the same root again, which does nothing.
  const left = await leftBehind(held, async () => {
    sent = [];
    root = createRoot(element);
    show({ data: data() });
    // The early case closes the graph as soon as React has put something on the page, without
    // waiting for the first rendering to finish.
    if (isEarly) await expect.poll(() => element.childElementCount).toBeGreaterThan(0);
    else {
      await expect.poll(() => sent).toContain('firstRenderFinish');
      element.querySelector('canvas')!.focus();
      // Moving the view and pressing Enter first means that closing also has to clean up after
      // use.
      await userEvent.keyboard('{ArrowLeft}{Enter}');
    }
    root.unmount();
  });
  expect(left).toEqual([]);
});

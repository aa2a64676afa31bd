import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GraphData } from '../data/graphTypes';
import { fullGraphCommands, type GraphCommandObject, twoWayLinkCommands } from '../host/commands';
import { log } from '../host/log';
import { GraphRender } from '../render/GraphRender';
import { createGraphStore } from '../store/globalStore';
import { fullGraphSlice, twoWayLinkSlice } from '../store/pageSlice';
import { FullGraphPage } from './FullGraphPage';
import { GraphErrorBoundary } from './GraphErrorBoundary';
import { TwoWayLinkPage } from './TwoWayLinkPage';

const host = globalThis as any;
let element: HTMLElement;
let root: Root;
let vq: GraphCommandObject;
let sent: string[];

beforeEach(() => {
  sent = [];
  host.corvantaClient = {
    postNotification: (name: string, info: string) => {
      const { category, action, label, href } = JSON.parse(info);
      sent.push([name, category, action, label, href].filter(Boolean).join(' '));
    },
  };
  element = document.createElement('div');
  element.style.cssText = 'position:fixed;inset:0;width:400px;height:600px';
  document.body.append(element);
});
afterEach(() => {
  root.unmount();
  element.remove();
  delete host.corvantaClient;
  vi.restoreAllMocks();
});

async function open(Page: typeof FullGraphPage | typeof TwoWayLinkPage) {
  const isFull = Page === FullGraphPage;
  globalThis.globalStore = createGraphStore(isFull ? fullGraphSlice : twoWayLinkSlice);
  vq = (isFull ? fullGraphCommands : twoWayLinkCommands)(globalStore);
  root = createRoot(element);
  await act(() =>
    root.render(
      <Provider store={globalStore}>
        <GraphErrorBoundary>
          <Page />
        </GraphErrorBoundary>
      </Provider>,
    ),
  );
}
/** Does it, and lets the views follow. */
async function act(run: () => void) {
  run();
  await new Promise(resolve => setTimeout(resolve, 30));
}
const run = (name: string, payload?: unknown) => act(() => vq.execCommand(name, payload));
const graph = (count: number, prefix = 'n'): GraphData => ({
  nodes: Array.from({ length: count }, (_, i) => ({ nodeGuid: `${prefix}${i}`, nodeTitle: `${prefix}${i}` })),
  edges: [],
});
const english = { graphConfig: { locale: 'en-US', darkmode: false } };
const text = () => element.textContent;
const isVisible = () => {
  const canvas = element.querySelector('#canvas_wrapper canvas');
  return canvas !== null && getComputedStyle(canvas).visibility === 'visible';
};
const untilVisible = () => vi.waitFor(() => expect(isVisible()).toBe(true), { timeout: 8000 });

test('full graph: loading before setup and while the notes are missing', async () => {
  await open(FullGraphPage);
  expect(text()).toBe('正在整理笔记0%');
  await run('setupKnowledgeGraph', { edges: [], ...english });
  expect(text()).toBe('Arranging your notes0%');
});

test('full graph: an empty list of notes shows what to do', async () => {
  await open(FullGraphPage);
  await run('setupKnowledgeGraph', { ...graph(0), ...english, graphType: 'bidi' });
  expect(text()).toContain('No linked notes yet.');
  await act(() => element.querySelector('button')!.click());
  expect(sent).toEqual([
    'analytics bidi graph_view show_empty_state',
    'analytics bidi graph_view notelink_view',
    'analytics bidi graph_view click_explore',
    expect.stringMatching(/^openLink .*\/hc\/articles\/knowledge2\/$/),
  ]);
});

test('full graph: notes without their links are a failure that says so', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(log, 'error').mockImplementation(() => {});
  await open(FullGraphPage);
  const graphConfig = { locale: 'en', darkmode: true };
  await run('setupKnowledgeGraph', { nodes: [], graphConfig, graphType: 'knowledgeAtlas' });
  expect(text()).toContain('The graph could not be drawn.');
  expect(document.documentElement.dataset.theme).toBe('dark');
  await act(() => element.querySelector('button')!.click());
  expect(new Set(sent)).toEqual(
    new Set([
      'analytics bidi error error_data_parse',
      'analytics knowledge_atlas graph_view render_failed',
      'analytics knowledge_atlas graph_view render_failed_retry',
      'ready',
    ]),
  );
  expect(text()).toContain('The graph could not be drawn.');
});

test('full graph: what comes during a drawing is drawn after it, of new data only the last', async () => {
  const draw = vi.spyOn(GraphRender.prototype, 'draw');
  const updateTitles = vi.spyOn(GraphRender.prototype, 'updateTitles');
  await open(FullGraphPage);
  await run('setupKnowledgeGraph', { ...graph(3, 'first'), ...english });
  await run('updateKnowledgeGraph', graph(3, 'second'));
  await run('updateKnowledgeGraph', graph(3, 'third'));
  await run('setNodeTitles', { third0: 'renamed' });
  await vi.waitFor(() => expect(updateTitles).toHaveBeenCalled(), { timeout: 8000 });
  await untilVisible();
  expect(draw.mock.calls.map(([data]) => data.nodes![0].nodeGuid)).toEqual(['first0', 'third0']);
  expect(globalStore.getState().page.graphData!.nodes![0].nodeTitle).toBe('renamed');
});

test('full graph: dark mode keeps the drawing', async () => {
  await open(FullGraphPage);
  await run('setupKnowledgeGraph', { ...graph(3), ...english });
  await untilVisible();
  const canvas = element.querySelector('canvas');
  await run('changeMode', { darkmode: true });
  expect(isVisible()).toBe(true);
  expect(element.querySelector('canvas')).toBe(canvas);
  expect(document.documentElement.dataset.theme).toBe('dark');
});

test('two-way links: blank before setup, a hint while the note is alone', async () => {
  await open(TwoWayLinkPage);
  expect(text()).toBe('');
  expect(sent).toEqual(['analytics bidi_note notelink_view show_empty_state']);
  await run('setupBiDirectionalLink', { ...graph(1), currentNodeGuid: 'n0', ...english });
  expect(text()).toContain('No other note is linked with this one yet.');
  await untilVisible();
  await run('updateBiDirectionalLink', graph(2));
  expect(text()).not.toContain('No other note');
});

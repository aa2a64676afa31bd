/*
 * Runs both pages the way the host does and checks what the user and the host get. A test calls
 * open, which makes a new store, the commands for it and the mounted page; run then sends
 * commands, and the helpers read the text and the canvas. Messages to the host end up in sent, in
 * their order. The renderer is spied on but not replaced, so drawings really take place and have
 * to be waited for.
 */
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GraphData } from '../base/graphTypes';
import { log } from '../base/log';
import { fullGraphCommands, type GraphCommandObject, twoWayLinkCommands } from '../host/commands';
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
      // Fields that are absent drop out: a message with none of these is recorded by its name
      // alone, as 'ready' is.
      sent.push([name, category, action, label, href].filter(Boolean).join(' '));
    },
  };
  element = document.createElement('div');
  // A fixed size gives the canvas the same area in every test.
  element.style.cssText = 'position:fixed;inset:0;width:400px;height:600px';
  document.body.append(element);
});
afterEach(() => {
  root.unmount();
  element.remove();
  delete host.corvantaClient;
  // Takes the spies off GraphRender's prototype, so that no drawing is counted in the next test.
  vi.restoreAllMocks();
});

function open(Page: typeof FullGraphPage | typeof TwoWayLinkPage) {
  const isFull = Page === FullGraphPage;
  // Set before rendering, because the error boundary reads the store through this global.
  globalThis.globalStore = createGraphStore(isFull ? fullGraphSlice : twoWayLinkSlice);
  vq = (isFull ? fullGraphCommands : twoWayLinkCommands)(globalStore);
  root = createRoot(element);
  // Renders at once, so a test can read the page in the line after open.
  flushSync(() =>
    root.render(
      <Provider store={globalStore}>
        <GraphErrorBoundary>
          <Page />
        </GraphErrorBoundary>
      </Provider>,
    ),
  );
}
const run = (name: string, payload?: unknown) => vq.execCommand(name, payload);
/**
 * The titles equal the guids, which makes a renamed note easy to tell. The edges are there even
 * for 0 notes, since notes without edges are a failure.
 */
const graph = (count: number, prefix = 'n'): GraphData => ({
  nodes: Array.from({ length: count }, (_, i) => ({ nodeGuid: `${prefix}${i}`, nodeTitle: `${prefix}${i}` })),
  edges: [],
});
const english = { graphConfig: { locale: 'en-US', darkmode: false } };
const text = () => element.textContent;
const isVisible = () => {
  // GraphContainer keeps the canvas in the page but hidden while a drawing is under way, so
  // finding the element is not enough.
  const canvas = element.querySelector('#canvas_wrapper canvas');
  return canvas !== null && getComputedStyle(canvas).visibility === 'visible';
};
const untilVisible = () => expect.poll(isVisible).toBe(true);

test('full graph: loading before setup and while the notes are missing', () => {
  open(FullGraphPage);
  // No locale has come yet, and the text is Chinese. The line break adds nothing to textContent,
  // so 0% follows directly.
  expect(text()).toBe('正在整理笔记0%');
  run('setupKnowledgeGraph', { edges: [], ...english });
  expect(text()).toBe('Arranging your notes0%');
});

test('full graph: an empty list of notes shows what to do', () => {
  open(FullGraphPage);
  run('setupKnowledgeGraph', { ...graph(0), ...english, graphType: 'bidi' });
  expect(text()).toContain('No linked notes yet.');
  element.querySelector('button')!.click();
  // The click adds the last two entries, the event before the link.
  expect(sent).toEqual([
    'analytics bidi graph_view show_empty_state',
    'analytics bidi graph_view notelink_view',
    'analytics bidi graph_view click_explore',
    expect.stringMatching(/^openLink .*\/hc\/articles\/knowledge2\/$/),
  ]);
});

test('full graph: notes without their links are a failure that says so', async () => {
  // The failure is meant to happen; this keeps its reports out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(log, 'error').mockImplementation(() => {});
  open(FullGraphPage);
  const graphConfig = { locale: 'en', darkmode: true };
  run('setupKnowledgeGraph', { nodes: [], graphConfig, graphType: 'knowledgeAtlas' });
  expect(text()).toContain('The graph could not be drawn.');
  // The look is set outside the part that fails, so the error view is dark too.
  expect(document.documentElement.dataset.theme).toBe('dark');
  element.querySelector('button')!.click();
  // React tries a failed rendering again, yet the parse error is there once, because parseOnce
  // throws the error it has kept.
  expect(sent).toEqual([
    'analytics bidi error error_data_parse',
    'analytics knowledge_atlas graph_view render_failed',
    'analytics knowledge_atlas graph_view render_failed_retry',
    'ready',
  ]);
  // Asking for data changes nothing yet; the error view goes with the new record below.
  expect(text()).toContain('The graph could not be drawn.');
  run('setupKnowledgeGraph', graph(2));
  await untilVisible();
  expect(text()).toBe('');
});

test('full graph: what comes during a drawing is drawn after it, of new data only the last', async () => {
  const draw = vi.spyOn(GraphRender.prototype, 'draw');
  const updateTitles = vi.spyOn(GraphRender.prototype, 'updateTitles');
  open(FullGraphPage);
  run('setupKnowledgeGraph', { ...graph(3, 'first'), ...english });
  run('updateKnowledgeGraph', graph(3, 'second'));
  run('updateKnowledgeGraph', graph(3, 'third'));
  run('setNodeTitles', { third0: 'renamed' });
  // Waited for first, because a visible canvas alone could still be that of the first drawing.
  await expect.poll(() => updateTitles).toHaveBeenCalled();
  await untilVisible();
  // The second record is replaced by the third while it waits, so it never reaches draw.
  expect(draw.mock.calls.map(([data]) => data.nodes![0].nodeGuid)).toEqual(['first0', 'third0']);
  expect(globalStore.getState().page.graphData!.nodes![0].nodeTitle).toBe('renamed');
});

/**
 * Each call builds new objects, so a repeated record differs by reference and is recognised as the
 * same by its content.
 */
const linked = (): GraphData => ({
  ...graph(3),
  edges: ['n1', 'n2'].map(destinationNodeGuid => ({
    sourceNodeGuid: 'n0',
    destinationNodeGuid,
    edgeType: '1',
  })),
});

/** The titles and the types of the links that the last drawing shows. */
function watchDrawings() {
  const draw = vi.spyOn(GraphRender.prototype, 'draw');
  return () => {
    // Undefined while hidden, so polling goes on until a drawing is done. Three notes and two
    // links then read 'n0,n1,n2,1,1', titles before types.
    const data = isVisible() ? (draw.mock.contexts.at(-1) as GraphRender).getPainter()?.data : undefined;
    return (
      data && [...data.nodes.map(node => node.nodeTitle), ...data.edges.map(edge => edge.edgeType)].join()
    );
  };
}

test('full graph: every command counts, in its order', async () => {
  const shown = watchDrawings();
  open(FullGraphPage);
  run('setupKnowledgeGraph', linked());
  // The record that follows empties the list of waiting changes, and this title with it.
  run('setNodeTitles', { n0: 'overtaken' });
  run('updateKnowledgeGraph', linked());
  await expect.poll(shown).toBe('n0,n1,n2,1,1');

  run('setNodeTitles', { n0: 'first' });
  run('setNodeTitles', { n1: 'second' });
  for (const edge of linked().edges!)
    run('updateKnowledgeGraphEdges', { edges: [{ ...edge, edgeType: '0' }] });
  // Read without polling: once a graph is ready, titles and link types are changed in the existing
  // drawing. Each link came in a command of its own, and both must have arrived.
  expect(shown()).toBe('first,second,n2,0,0');

  // A canvas view that is mounted anew takes over nothing from the one before.
  run('updateKnowledgeGraph', { edges: [] });
  run('updateKnowledgeGraph', linked());
  // The earlier titles and types were written to a record that is no longer in use.
  await expect.poll(shown).toBe('n0,n1,n2,1,1');
});

test('full graph: dark mode and the same notes again keep the drawing', async () => {
  open(FullGraphPage);
  run('setupKnowledgeGraph', { ...linked(), ...english });
  run('updateKnowledgeGraph', linked());
  await untilVisible();
  const canvas = element.querySelector('canvas');
  run('setNodeTitles', { n0: 'renamed' });
  // This record repeats what the page shows by now, the new title included. With the old title it
  // would count as news and be drawn again.
  const { nodes, ...more } = linked();
  run('updateKnowledgeGraph', {
    ...more,
    nodes: [{ ...nodes![0], nodeTitle: 'renamed' }, ...nodes!.slice(1)],
  });
  run('changeMode', { darkmode: true });
  expect(isVisible()).toBe(true);
  // A new drawing would empty the container, so the same element proves that there was none.
  expect(element.querySelector('canvas')).toBe(canvas);
  expect(document.documentElement.dataset.theme).toBe('dark');
});

test('two-way links: blank before setup, a hint while the note is alone', async () => {
  open(TwoWayLinkPage);
  expect(text()).toBe('');
  expect(sent).toEqual(['analytics bidi_note notelink_view show_empty_state']);
  run('setupBiDirectionalLink', { ...graph(1), currentNodeGuid: 'n0', ...english });
  expect(text()).toContain('No other note is linked with this one yet.');
  // One note is still drawn, beneath the hint.
  await untilVisible();
  // Two notes are enough to remove the hint, even though this record has no edges.
  run('updateBiDirectionalLink', graph(2));
  expect(text()).not.toContain('No other note');
});

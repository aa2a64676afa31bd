/**
 * The knowledge graph beside the bare layout library: how long graphs with three links a note take
 * to stand, and what a frame costs while they are panned and zoomed. DIST names the built folder.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';

const dist = path.resolve(process.env.DIST ?? 'dist');
const page = pathToFileURL(path.join(dist, 'knowledgegraph/index.html')).href;
const resolve = createRequire(import.meta.url).resolve;
/**
 * The order matters: the browser build of d3-force takes the other three from the global d3 when
 * it runs, so they have to be loaded before it.
 */
const libraries = ['d3-dispatch', 'd3-quadtree', 'd3-timer', 'd3-force'].map(name => {
  // The entry file lies in the package's dist or src folder; cutting that off gives the package's
  // root, from which the minified build is read.
  const folder = path.dirname(resolve(name)).replace(/(dist|src)$/, '');
  return readFileSync(path.join(folder, 'dist', `${name}.min.js`), 'utf8');
});

/**
 * Builds the same graph for the same count, because the random numbers start from a fixed state.
 * That lets the page and the bare layout work on equal graphs, and runs be compared.
 */
function graph(count) {
  let state = 7;
  const random = () => {
    // The product stays below 2 ** 53, so the arithmetic is exact. The state never reaches 0 or
    // the modulus, so the result lies strictly between 0 and 1 and, times count, rounds down to a
    // valid index.
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
  const guid = i => `note-${i}`;
  // Edges 0 to 2 start at note 0, edges 3 to 5 at note 1, and so on: three for each note. The ends
  // are drawn at random, so a note may link to itself or to the same note twice.
  return {
    nodes: Array.from({ length: count }, (_, i) => ({
      nodeGuid: guid(i),
      nodeTitle: `Note number ${i}`,
      nodeInternalUrl: `corvanta:///view/${guid(i)}`,
      tags: [{ tagTitle: `Tag ${i % 12}` }],
    })),
    edges: Array.from({ length: count * 3 }, (_, i) => ({
      sourceNodeGuid: guid(Math.floor(i / 3)),
      destinationNodeGuid: guid(Math.floor(random() * count)),
      edgeType: '0',
    })),
  };
}

const setup = data =>
  new Promise(done => {
    const started = performance.now();
    window.VQ.execCommand('setupKnowledgeGraph', data);
    // Checks once a frame. The canvas turning visible is taken as the sign that the graph stands,
    // so the result is exact to about a frame.
    const look = () => {
      const canvas = document.querySelector('#canvas_wrapper canvas');
      if (canvas && getComputedStyle(canvas).visibility === 'visible') done(performance.now() - started);
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });

const bareLayout = ({ nodes, edges }) => {
  const started = performance.now();
  const { forceCenter, forceLink, forceManyBody, forceSimulation } = window.d3;
  const links = edges.map(edge => ({ source: edge.sourceNodeGuid, target: edge.destinationNodeGuid }));
  // Stopping the simulation keeps its timer from running, and tick then does 300 steps in one go,
  // about as many as the default cooling takes. The time is thus pure calculation, without
  // drawing.
  forceSimulation(nodes)
    .force(
      'link',
      forceLink(links).id(node => node.nodeGuid),
    )
    .force('charge', forceManyBody())
    .force('center', forceCenter())
    .stop()
    .tick(300);
  return performance.now() - started;
};

/** Milliseconds a frame while the mouse drags the view, or while its wheel zooms it. */
const frames = ({ kind, count }) =>
  new Promise(done => {
    const canvas = document.querySelector('#canvas_wrapper canvas');
    const at = { view: window, bubbles: true, clientX: 200, clientY: 400 };
    const times = [];
    let last = performance.now();
    // The press goes to the canvas, while the moves and the release go to the window, where a drag
    // is followed even outside the canvas.
    if (kind === 'pan') canvas.dispatchEvent(new MouseEvent('mousedown', at));
    const step = () => {
      const now = performance.now();
      times.push(now - last);
      last = now;
      // With a count of 120 this ends at the 121st time. The first five are dropped as warm-up,
      // and the mean is taken over the other 116.
      if (times.length > count) {
        if (kind === 'pan') window.dispatchEvent(new MouseEvent('mouseup', at));
        return done(times.slice(5).reduce((sum, time) => sum + time, 0) / (times.length - 5));
      }
      // Turns round every 20 frames, so the view swings to and fro and the graph doesn't drift out
      // of sight or run into the limit of the zoom.
      const way = times.length % 40 < 20 ? 1 : -1;
      if (kind === 'pan') {
        at.clientX += way * 6;
        window.dispatchEvent(new MouseEvent('mousemove', at));
      } else canvas.dispatchEvent(new WheelEvent('wheel', { ...at, deltaY: way * 10, cancelable: true }));
      requestAnimationFrame(step);
    };
    requestAnimationFrame(step);
  });

const browser = await chromium.launch(launchOptions('--disable-frame-rate-limit', '--disable-gpu-vsync'));
const rows = {};
for (const count of [100, 500, 1000, 5000]) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
  const tab = await context.newPage();
  await tab.goto(page);
  const data = graph(count);
  const stands = await tab.evaluate(setup, data);
  // Gives movement and drawing that go on after the canvas has appeared time to end before frames
  // are measured.
  await tab.waitForTimeout(2000);
  const row = { 'stands (ms)': stands };
  // The order counts: 'near' zooms in and nothing zooms back out, so the whole graph has to be
  // measured first.
  for (const where of ['whole', 'near']) {
    if (where === 'near') {
      await tab.mouse.move(195, 420);
      // Turns the wheel until the scale that d3-zoom keeps on the canvas is above 0.7. A larger
      // graph starts out smaller and needs more turns; 30 is the most it gets.
      for (let i = 0; i < 30; i++) {
        const { k } = await tab.evaluate(() => document.querySelector('#canvas_wrapper canvas').__zoom);
        if (k > 0.7) break;
        await tab.mouse.wheel(0, -100);
      }
      await tab.waitForTimeout(1000);
    }
    for (const kind of ['pan', 'zoom']) {
      row[`${kind} ${where} (ms)`] = await tab.evaluate(frames, { kind, count: 120 });
      await tab.waitForTimeout(500);
    }
  }
  // The libraries come in only after the page's own figures are taken, so they can't affect them.
  for (const library of libraries) await tab.addScriptTag({ content: library });
  row['bare layout (ms)'] = await tab.evaluate(bareLayout, graph(count));
  row.ratio = row['stands (ms)'] / row['bare layout (ms)'];
  // Rounds to two decimals; the bars below are checked against these rounded values.
  rows[count] = Object.fromEntries(
    Object.entries(row).map(([name, value]) => [name, Number(value.toFixed(2))]),
  );
  await context.close();
}
await browser.close();
console.table(rows);

const failures = [];
// The bars look rows up by count, so 500 and 5000 have to stay in the list of sizes above.
if (rows[5000].ratio > 1.5) failures.push('5,000 notes take more than 1.5 times the bare layout');
// Covers the four pan and zoom figures: a frame of 4 ms at 500 notes allows up to 8 ms at 5,000.
for (const name of Object.keys(rows[500]).filter(key => /^(pan|zoom)/.test(key)))
  if (rows[5000][name] > rows[500][name] * 2)
    failures.push(`${name}: a frame at 5,000 notes costs more than twice one at 500`);
console.log(failures.join('\n') || 'all bars are reached');
// Setting the exit code, and not exiting at once, lets the output be written in full while a
// missed bar still fails the run.
process.exitCode = failures.length ? 1 : 0;

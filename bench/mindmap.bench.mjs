/**
 * Mind maps beside what the browser itself takes to show as many texts and lines: how long a map takes
 * to open, a node to come, a branch to fold, and a key press in a node's text. DIST names the built folder.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';

const address = pathToFileURL(path.resolve(process.env.DIST ?? 'dist', 'mindmap/index.html')).href;

/** Five children to a node. */
function tree(count) {
  // A flat list first, so that the loop below can find a parent by its index. The root has the id
  // 1.
  const nodes = Array.from({ length: count }, (_, i) => ({
    id: String(i + 1),
    name: `Node ${i}`,
    html: `<p style='margin: 0;'>Node <strong>${i}</strong></p>`,
    children: [],
  }));
  for (const [i, node] of nodes.entries()) {
    if (i === 0) continue;
    // Nodes 1 to 5 get parent 0, nodes 6 to 10 get parent 1, and so on. A parent comes before its
    // children in the list.
    const parent = nodes[Math.floor((i - 1) / 5)];
    // The id and not the node itself: a reference back to the parent would make a cycle, which
    // JSON.stringify refuses.
    node.parent = parent.id;
    parent.children.push(node);
  }
  // Escaping "<" keeps the markup inside the JSON as text, so the browser doesn't build elements
  // from it within the hidden element.
  return `<vq-note><center style="display:none;">${JSON.stringify(nodes[0]).replaceAll('<', '&lt;')}</center></vq-note>`;
}

/**
 * Runs inside a blank page, so it can use only its argument and the page's globals, nothing from
 * this module.
 */
const bare = count =>
  new Promise(done => {
    const started = performance.now();
    const part = name => document.createElementNS('http://www.w3.org/2000/svg', name);
    const svg = part('svg');
    for (let i = 0; i < count; i++) {
      const [box, line, text] = [part('foreignObject'), part('path'), document.createElement('div')];
      text.innerHTML = `<p>Node <strong>${i}</strong></p>`;
      for (const [name, value] of Object.entries({ x: 0, y: i * 40, width: 100, height: 40 }))
        box.setAttribute(name, value);
      line.setAttribute('d', `M0,0C50,0 50,${i * 40} 100,${i * 40}`);
      box.append(text);
      svg.append(line, box);
    }
    document.body.append(svg);
    // The frame callback runs just before the browser paints and the timeout it sets runs
    // afterwards, so the time takes in layout and drawing.
    requestAnimationFrame(() => setTimeout(() => done(performance.now() - started)));
  });

/** Until the change is drawn and on the screen. */
const measure = ([kind, vqml]) =>
  new Promise(done => {
    const started = performance.now();
    const { VQ } = window;
    // These are functions, so that building the table runs none of them; only the one picked by
    // kind is called, once the listener stands.
    const call = {
      open: () => VQ.setup({ rte: { vqml, platform: 'zentova', locale: 'en' } }),
      add: () => VQ.execCommand('addchildnode'),
      fold: () => VQ.execCommand('togglechildren'),
    }[kind];
    const awaited = kind === 'open' ? 'contentLoaded' : 'contentChanged';
    // The listener is set anew for each measurement and before the call, so that an event sent at
    // once isn't missed. Later events of the same name change nothing, as a promise settles only
    // once.
    window.noteEditor = {
      handlePageEvent(name) {
        if (name === awaited)
          requestAnimationFrame(() => setTimeout(() => done(performance.now() - started)));
      },
    };
    call();
  });

/**
 * Sorts the given array in place; of three rounds it takes index 1.
 */
const middle = times => times.sort((a, b) => a - b)[Math.floor(times.length / 2)];

const browser = await chromium.launch(launchOptions());
const rows = {};
for (const count of [100, 1000, 5000]) {
  const times = { open: [], add: [], fold: [], key: [], bare: [] };
  for (let round = 0; round < 3; round++) {
    // A fresh page for each round, so that no round begins with the nodes or the folded branch of
    // the one before.
    const page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
    await page.goto('about:blank');
    times.bare.push(await page.evaluate(bare, count));
    await page.goto(address);
    times.open.push(await page.evaluate(measure, ['open', tree(count)]));
    // The root has to be the selected node before the command adds a child to it.
    await page.click('.node--1 .node__content-text');
    times.add.push(await page.evaluate(measure, ['add']));
    // The letters must go into the new node's text, so typing waits until the editor has the
    // focus.
    await page.waitForFunction(() => document.activeElement?.id === 'qz-editor-core');
    const started = performance.now();
    await page.keyboard.type('twenty letters here.');
    // The typed text has exactly twenty characters; another text needs another divisor.
    times.key.push((performance.now() - started) / 20);
    await page.keyboard.press('Enter');
    await page.click('.node--1 .node__content-text');
    times.fold.push(await page.evaluate(measure, ['fold']));
    await page.close();
  }
  rows[`${count} nodes`] = Object.fromEntries(
    Object.entries(times).map(([name, values]) => [`${name} ms`, Math.round(middle(values) * 10) / 10]),
  );
}
await browser.close();
console.table(rows);

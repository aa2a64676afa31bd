/** A block of 5,000 lines of code: opening, scrolling and typing, beside the bare code editor. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';
import { buildBarePage } from './buildBarePage.mjs';

const dist = path.resolve(process.env.DIST ?? 'dist');
const lines = Number(process.env.LINES ?? 5000);
/**
 * Each line has keywords, a type, numbers and a comment, so the highlighter has tokens to mark in
 * all of them.
 */
const code = Array.from(
  { length: lines },
  (_, i) => `export const part${i} = (value: number) => value + ${i}; // some words`,
).join('\n');

/**
 * Runs in the page and can't see this module's variables, so the code comes in as an argument.
 * Building the block as an element lets outerHTML escape the quotes of the JSON and the arrows in
 * the code.
 */
const openNote = async text => {
  const meta = JSON.stringify({
    title: '',
    lang: 'TypeScript',
    theme: 'default',
    showLine: true,
    lineWrap: false,
  });
  const block = document.createElement('div');
  block.setAttribute('style', `--vq-codeblock:true; --vq-blockId:b; --vq-meta:${meta};`);
  block.textContent = text;
  window.VQ.initializeKordo({ rte: { locale: 'en' }, env: { client: 'web' }, user: { userID: '1' } });
  window.VQ.setup({
    guid: 'n',
    title: 'N',
    vqml: `<vq-note><div>a</div>${block.outerHTML}</vq-note>`,
    editable: true,
  });
};

/** Runs in the page: what a writer waits for. */
function prepare() {
  // Animation callbacks run before the frame is laid out and drawn. A message posted from one is
  // handled as a later task, so the time it resolves with includes that work.
  window.painted = () =>
    new Promise(resolve => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now());
        port2.postMessage(null);
      });
    });
  window.keyTimes = [];
  // Listens on the window while capturing, ahead of handlers further down, so the time starts
  // before an editor does its work for the key.
  window.addEventListener(
    'keydown',
    () => {
      const started = performance.now();
      window.painted().then(now => window.keyTimes.push(now - started));
    },
    true,
  );
}

/**
 * Takes the value at a rank, without interpolating: of 120 values, 0.5 gives index 59 and 0.95
 * gives index 113.
 */
const quantile = (values, part) => [...values].sort((a, b) => a - b)[Math.floor((values.length - 1) * part)];

async function measure(browser, address, open) {
  const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  // Has to come before goto, since init scripts run only in documents loaded after they are added.
  await page.addInitScript(prepare);
  await page.goto(address);
  const started = Date.now();
  await page.evaluate(open, code);
  // Highlighted words are spans within a line, so the opening lasts until colours are there, not
  // just plain text.
  await page.waitForFunction(() => document.querySelector('.cm-line span'));
  const opening = Date.now() - started;
  await page.waitForTimeout(2000);
  // Each step scrolls by 150 pixels and waits for the frame, so a time covers everything from one
  // drawn frame to the next.
  const frames = await page.evaluate(async () => {
    const times = [];
    let last = await window.painted();
    for (let i = 0; i < 120; i++) {
      window.scrollBy(0, 150);
      const now = await window.painted();
      times.push(now - last);
      last = now;
    }
    return times;
  });
  // Puts the cursor into the lines that scrolling has brought into view, so typing happens inside
  // the document and not at its start.
  await page.mouse.click(400, 400);
  for (let i = 0; i < 60; i++) {
    await page.keyboard.press('x');
    await page.evaluate(() => window.painted());
  }
  // The first ten presses are left out as warm-up, which leaves 50 of the 60.
  const keys = (await page.evaluate(() => window.keyTimes)).slice(10);
  await page.close();
  const row = {
    opening,
    frame: quantile(frames, 0.5),
    frame95: quantile(frames, 0.95),
    key: quantile(keys, 0.5),
    key95: quantile(keys, 0.95),
  };
  return Object.fromEntries(Object.entries(row).map(([name, value]) => [name, Math.round(value * 10) / 10]));
}

const folder = mkdtempSync(path.join(tmpdir(), 'bench-'));
// Frames come as fast as they are drawn, so that nothing is rounded up to the screen's rhythm.
const browser = await chromium.launch(launchOptions('--disable-frame-rate-limit', '--disable-gpu-vsync'));
try {
  const bare = await buildBarePage(folder, './bench/bare/codeEditor.ts', '');
  const note = pathToFileURL(path.join(dist, 'kordo-web.html')).href;
  const rows = {};
  for (let round = 1; round <= Number(process.env.ROUNDS ?? 2); round++) {
    rows[`code block ${round}`] = await measure(browser, note, openNote);
    // The bare script has put its own open in place of the browser's window.open, so this call
    // mounts the editor; evaluate waits for its promise.
    rows[`bare editor ${round}`] = await measure(browser, bare, text => window.open(text));
  }
  console.table(rows);
} finally {
  await browser.close();
  rmSync(folder, { recursive: true, force: true });
}

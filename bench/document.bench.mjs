/**
 * Opening, typing in, saving and holding a note, beside the bare editing framework with the same text.
 * DIST names the built folder, BLOCKS the sizes, ROUNDS how often each is measured.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';
import { buildBarePage } from './buildBarePage.mjs';

const dist = path.resolve(process.env.DIST ?? 'dist');
/**
 * '100,1000' becomes [100, 1000]. Sizes have to be even, because measure uses half of one as an
 * index.
 */
const sizes = (process.env.BLOCKS ?? '100,1000,10000').split(',').map(Number);
const presses = 15;

/** Paragraphs, with headings, lists and links among them. */
function blockOf(i) {
  // Of 20 blocks in a row, one is a heading (3), two are lists (7 and 17) and two end in a link (5
  // and 15). Each has its own 'Line' number, which timeOpening searches for, and exactly one bold
  // word, by which measure finds a block.
  const text = `Line ${i}: some <b>bold</b> words, a café and enough text to fill the line of a note.`;
  if (i % 20 === 3) return `<h2>${text}</h2>`;
  if (i % 10 === 7) return `<ul><li><div>${text}</div></li><li><div>A second item</div></li></ul>`;
  return `<div>${text}${i % 10 === 5 ? ' <a href="https://a.example/">A link</a>' : ''}</div>`;
}

const linesOf = blocks => Array.from({ length: blocks }, (_, i) => blockOf(i)).join('');

/** Helpers that both pages get before their own scripts. */
function prepare() {
  // Resolves after the next frame is drawn: the message is posted before the drawing and handled
  // as a task after it.
  const painted = () =>
    new Promise(resolve => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now());
        port2.postMessage(null);
      });
    });
  window.painted = painted;
  /** Runs an opening; tells when the first text and when the last was on the screen. */
  window.timeOpening = async (open, note, lastLine) => {
    const started = performance.now();
    open();
    let first;
    for (;;) {
      const now = await painted();
      if (!first && document.querySelector(note)?.textContent.includes('Line 0:')) first = now - started;
      if (document.querySelector(note)?.textContent.includes(lastLine)) return { first, all: now - started };
    }
  };
  window.idle = () => new Promise(resolve => requestIdleCallback(resolve));
}

const quantile = (values, part) => [...values].sort((a, b) => a - b)[Math.floor((values.length - 1) * part)];

async function measure(page, { open, save, note, blocks }) {
  const session = await page.context().newCDPSession(page);
  // Collects garbage before reading, so that the figure in MB stands for what is still held and
  // not for leftovers of the opening.
  const heap = async () => {
    await session.send('HeapProfiler.collectGarbage');
    await session.send('HeapProfiler.collectGarbage');
    const { usedSize } = await session.send('Runtime.getHeapUsage');
    return usedSize / 2 ** 20;
  };
  const before = await heap();
  const opening = await page.evaluate(open, { html: linesOf(blocks), lastLine: `Line ${blocks - 1}:` });
  const memory = (await heap()) - before;

  // Nobody changes a note, and no host saves it, in its first second.
  await page.waitForTimeout(1000);
  // Saves before any key is pressed; the same save after the typing gives the figure to compare it
  // with.
  const saving = await page.evaluate(save);
  // Twenty idle periods let work that was put off during opening and saving finish, so that it
  // isn't charged to the keys.
  await page.evaluate(async () => {
    for (let i = 0; i < 20; i++) await window.idle();
  });
  // With one bold word in each block, the index of the word is the number of the block: of 1,000
  // blocks this takes block 500, so typing happens amid the text.
  const middle = await page.evaluateHandle(
    ([field, at]) => document.querySelectorAll(`${field} b`)[at],
    [note, blocks / 2],
  );
  // Of a far block only the box is laid out.
  await middle.evaluate(word => {
    // Goes up to the direct child of the editable element, the outermost box of the block, and
    // scrolls it to 300 pixels below the top. The word inside can be clicked once the block is in
    // view.
    const block = word.closest('[contenteditable] > *');
    window.scrollBy(0, block.getBoundingClientRect().top - 300);
  });
  await middle.click();
  // With thread ticks the metrics count the time the thread is really working, so the pauses
  // between the presses below add nothing.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    // The metric is in seconds; the factor makes it milliseconds.
    return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
  };
  /** The page's processor time for one press, with all that follows it, at a person's pace. */
  const costOf = async key => {
    let started;
    // The three presses below zero warm up and come before the clock is read. 18 presses are made,
    // and the cost is shared among the 15 that count.
    for (let i = -3; i < presses; i++) {
      if (i === 0) started = await worked();
      await page.keyboard.press(key);
      await page.evaluate(() => window.painted());
      await page.waitForTimeout(120);
    }
    // Work that is delayed until after typing still falls within the measured span.
    await page.waitForTimeout(400);
    return ((await worked()) - started) / presses;
  };
  // The awaits in the list run one after another, as they must: the three share one page, one
  // cursor and one processor clock.
  const [key, enter, arrow] = [await costOf('x'), await costOf('Enter'), await costOf('ArrowDown')];
  const again = await page.evaluate(save);
  return {
    first: opening.first,
    all: opening.all,
    key,
    enter,
    arrow,
    saving,
    again,
    memory,
  };
}

const ours = {
  note: '#vq-note',
  // This function is sent to the page as source, so it can use only its argument and what the page
  // has on window.
  open: ({ html, lastLine }) =>
    window.timeOpening(
      () =>
        window.VQ.setup({
          guid: 'bench',
          title: 'Bench',
          vqml: `<vq-note>${html}</vq-note>`,
          editable: true,
        }),
      '#vq-note',
      lastLine,
    ),
  // Timed inside the page, and the content isn't returned, so carrying it over to Node doesn't
  // count.
  save: () => {
    const started = performance.now();
    window.VQ.queryCommandValue('content');
    return performance.now() - started;
  },
};

/**
 * Has the same three members as ours, so measure runs the same steps on both pages.
 */
const bare = {
  note: '#note',
  open: ({ html, lastLine }) => window.timeOpening(() => window.bare.open(html), '#note', lastLine),
  save: () => {
    const started = performance.now();
    window.bare.save();
    return performance.now() - started;
  },
};

const folder = mkdtempSync(path.join(tmpdir(), 'bare-'));
// Frames come as fast as they are drawn, so that a key press isn't rounded up to the screen's rhythm.
const browser = await chromium.launch(
  launchOptions('--disable-frame-rate-limit', '--disable-gpu-vsync', '--enable-precise-memory-info'),
);
try {
  const bareAddress = await buildBarePage(
    folder,
    './bench/bare/editor.ts',
    '<div id="note" style="white-space: pre-wrap; max-width: 760px"></div>',
  );
  const ourAddress = pathToFileURL(path.join(dist, 'kordo-web.html')).href;
  const columns = [
    ['first', 'first text', 'ms'],
    ['all', 'opened', 'ms'],
    ['key', 'a letter', 'ms'],
    ['enter', 'Enter', 'ms'],
    ['arrow', 'an arrow key', 'ms'],
    ['saving', 'saving', 'ms'],
    ['again', 'saving after keys', 'ms'],
    ['memory', 'memory', 'MB'],
  ];
  for (const blocks of sizes) {
    const rounds = [];
    for (let round = 0; round < Number(process.env.ROUNDS ?? 3); round++) {
      const row = {};
      // Both editors are measured within each round, so a machine that slows down over the run
      // affects both. Each gets a new page, and so a heap without the note before it.
      for (const [name, target, address] of [
        ['ours', ours, ourAddress],
        ['bare', bare, bareAddress],
      ]) {
        const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
        await page.addInitScript(prepare);
        await page.goto(address);
        // Only the app's page has this interface; the bare editor is there as soon as its script
        // has run.
        if (target === ours)
          await page.evaluate(() =>
            window.VQ.initializeKordo({
              rte: { active: true, locale: 'en' },
              env: { client: 'web' },
              user: {},
            }),
          );
        // An app has the page ready before a note is opened.
        await page.waitForTimeout(300);
        row[name] = await measure(page, { ...target, blocks });
        await page.close();
      }
      rounds.push(row);
    }
    console.log(
      `\n${blocks} blocks`.padEnd(26),
      'editor'.padStart(9),
      'bare'.padStart(9),
      'ratio'.padStart(7),
    );
    for (const [key, title, unit] of columns) {
      // Takes the median over the rounds for each figure: index 1 of three sorted values, and with
      // two rounds the lower one.
      const [left, right] = ['ours', 'bare'].map(name =>
        quantile(
          rounds.map(row => row[name][key]),
          0.5,
        ),
      );
      const figure = value => `${value.toFixed(1)} ${unit}`.padStart(9);
      // The ratio is the editor's figure over the bare one's: 30 ms beside 20 ms gives 1.50, and
      // above 1 the editor costs more.
      console.log(title.padEnd(25), figure(left), figure(right), (left / right).toFixed(2).padStart(7));
    }
  }
} finally {
  await browser.close();
  rmSync(folder, { recursive: true });
}

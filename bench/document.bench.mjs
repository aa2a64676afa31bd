/**
 * Opening, typing in, saving and holding a note, beside the bare editing framework with the same text.
 * DIST names the built folder, BLOCKS the sizes.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { createRsbuild } from '@rsbuild/core';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';

const dist = path.resolve(process.env.DIST ?? 'dist');
const sizes = (process.env.BLOCKS ?? '100,1000,10000').split(',').map(Number);
const keys = 60;
const enters = 12;

const linesOf = blocks =>
  Array.from(
    { length: blocks },
    (_, i) =>
      `<div>Line ${i}: some <b>bold</b> words, a café and enough text to fill the line of a note.</div>`,
  ).join('');

async function buildBarePage(folder) {
  const template = path.join(folder, 'template.html');
  writeFileSync(
    template,
    '<!doctype html><body><div id="note" style="white-space: pre-wrap; max-width: 760px"></div>',
  );
  const rsbuild = await createRsbuild({
    cwd: path.resolve(import.meta.dirname, '..'),
    loadEnv: false,
    rsbuildConfig: {
      mode: 'production',
      logLevel: 'error',
      source: { entry: { bare: './bench/bare/editor.ts' } },
      html: { template },
      output: { distPath: { root: path.join(folder, 'dist') }, assetPrefix: 'auto' },
      performance: { printFileSize: false },
    },
  });
  await rsbuild.build();
  return pathToFileURL(path.join(folder, 'dist', 'bare.html')).href;
}

/** Helpers that both pages get before their own scripts. */
function prepare() {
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
  window.keyTimes = [];
  window.addEventListener(
    'keydown',
    () => {
      const started = performance.now();
      painted().then(now => window.keyTimes.push(now - started));
    },
    true,
  );
}

const quantile = (values, part) => [...values].sort((a, b) => a - b)[Math.floor((values.length - 1) * part)];

async function measure(page, { open, save, note, blocks }) {
  const session = await page.context().newCDPSession(page);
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
  const saving = await page.evaluate(save);
  const middle = page.locator(`${note} b`).nth(Math.min(3, blocks - 1));
  await middle.click();
  // As a person types: the next key comes when the last one shows.
  for (let i = 0; i < 10 + keys; i++) {
    await page.keyboard.press('x');
    await page.evaluate(() => window.painted());
  }
  // A second Enter within a tenth of a second counts as a slip.
  for (let i = 0; i < enters; i++) {
    await page.waitForTimeout(110);
    await page.keyboard.press('Enter');
    await page.evaluate(() => window.painted());
  }
  const pressed = await page.evaluate(() => window.keyTimes);
  const times = pressed.slice(10, 10 + keys);
  const again = await page.evaluate(save);
  return {
    first: opening.first,
    all: opening.all,
    key: quantile(times, 0.5),
    key95: quantile(times, 0.95),
    enter: quantile(pressed.slice(-enters), 0.5),
    saving,
    again,
    memory,
  };
}

const ours = {
  note: '#vq-note',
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
  save: () => {
    const started = performance.now();
    window.VQ.queryCommandValue('content');
    return performance.now() - started;
  },
};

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
  const bareAddress = await buildBarePage(folder);
  const ourAddress = pathToFileURL(path.join(dist, 'kordo-web.html')).href;
  const columns = [
    ['first', 'first text', 'ms'],
    ['all', 'opened', 'ms'],
    ['key', 'key press', 'ms'],
    ['key95', 'key press, 95th', 'ms'],
    ['enter', 'Enter', 'ms'],
    ['saving', 'saving', 'ms'],
    ['again', 'saving after keys', 'ms'],
    ['memory', 'memory', 'MB'],
  ];
  for (const blocks of sizes) {
    const rounds = [];
    for (let round = 0; round < 3; round++) {
      const row = {};
      for (const [name, target, address] of [
        ['ours', ours, ourAddress],
        ['bare', bare, bareAddress],
      ]) {
        const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
        await page.addInitScript(prepare);
        await page.goto(address);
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
      const [left, right] = ['ours', 'bare'].map(name =>
        quantile(
          rounds.map(row => row[name][key]),
          0.5,
        ),
      );
      const figure = value => `${value.toFixed(1)} ${unit}`.padStart(9);
      console.log(title.padEnd(25), figure(left), figure(right), (left / right).toFixed(2).padStart(7));
    }
  }
} finally {
  await browser.close();
  rmSync(folder, { recursive: true });
}

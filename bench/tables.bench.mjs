/**
 * Long tables: opening, and a key press in a cell and in a line beside the table, beside the framework's own
 * tables. DIST names the built folder, ROWS the sizes.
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
 * "10,100" becomes [10, 100]. A size below 4 has no "row 3 cell 2", the cell that the typing is
 * measured in.
 */
const sizes = (process.env.ROWS ?? '10,100,1000').split(',').map(Number);
const columns = 5;
const keys = 40;

const heads = Array.from({ length: columns }, (_, i) => ({
  style: {},
  text: `Column${i + 1}`,
  cellStyle: {},
  countType: 'count',
}));
/**
 * The JSON goes into a style attribute in double quotes, so its own quotes are written as entities
 * or they would end the attribute.
 */
const smart = `--vq-headInfos:${JSON.stringify(heads).replaceAll('"', '&quot;')};--vq-type:smarttable;`;

/**
 * Rows and cells count from 0. The lines "before" and "after" are found by their exact text when
 * measuring, so no cell may hold just that word.
 */
function noteOf(rows, style) {
  const cells = row =>
    Array.from({ length: columns }, (_, i) => `<td><div>row ${row} cell ${i}</div></td>`).join('');
  const body = Array.from({ length: rows }, (_, row) => `<tr>${cells(row)}</tr>`).join('');
  const widths = '<col style="width: 130px;"/>'.repeat(columns);
  return `<div>before</div><table style="${style}"><colgroup>${widths}</colgroup><tbody>${body}</tbody></table><div>after</div>`;
}

/** Runs in the page. */
function prepare() {
  // Resolves with the time after the next frame: the frame callback posts a message, and the
  // message is handled as a task of its own once that frame's work is done.
  window.painted = () =>
    new Promise(resolve => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now());
        port2.postMessage(null);
      });
    });
  window.keyTimes = [];
  // Listening on the window in the capture phase starts the clock before handlers further down the
  // page see the key.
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
 * Works on a copy, so the caller's order stays. For 35 values and a part of 0.5 the index is 17,
 * the middle one.
 */
const quantile = (values, part) => [...values].sort((a, b) => a - b)[Math.floor((values.length - 1) * part)];

async function measure(browser, address, open, html) {
  const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  // Has to come before the page is opened, as the script is run when a document is created.
  await page.addInitScript(prepare);
  await page.goto(address);
  // The optional call lets the same steps serve a page that has no VQ.
  await page.evaluate(() =>
    window.VQ?.initializeKordo({ rte: { locale: 'en' }, env: { client: 'web' }, user: {} }),
  );
  // An app has the page ready before a note is opened.
  await page.waitForTimeout(300);
  const started = Date.now();
  await page.evaluate(open, html);
  // The line after the table is the last of the note, so once it is attached the rows above it are
  // there too. The paint that follows is counted as well.
  await page.getByText('after', { exact: true }).waitFor({ state: 'attached' });
  await page.evaluate(() => window.painted());
  const opened = Date.now() - started;
  // Gives work that goes on after opening time to end, so that it doesn't fall into the first key
  // presses.
  await page.waitForTimeout(1000);
  const typeAt = async text => {
    await page.getByText(text, { exact: true }).click();
    await page.evaluate(() => {
      window.keyTimes = [];
    });
    // Each press waits for its frame; otherwise several presses could share one and their times
    // would overlap.
    for (let i = 0; i < keys; i++) {
      await page.keyboard.press('x');
      await page.evaluate(() => window.painted());
    }
    // Of the 40 times the first five are dropped as warm-up, and the median of the other 35 is
    // returned.
    return quantile((await page.evaluate(() => window.keyTimes)).slice(5), 0.5);
  };
  const result = { opened, cell: await typeAt('row 3 cell 2'), line: await typeAt('before') };
  await page.close();
  return result;
}

const openNote = html =>
  window.VQ.setup({ guid: 'n', title: 'N', vqml: `<vq-note>${html}</vq-note>`, editable: true });

const folder = mkdtempSync(path.join(tmpdir(), 'bare-tables-'));
/**
 * With the frame limit and vertical sync on, a press would wait for the display's next frame and
 * short times would be rounded up to it.
 */
const browser = await chromium.launch(launchOptions('--disable-frame-rate-limit', '--disable-gpu-vsync'));
try {
  const bare = await buildBarePage(
    folder,
    './bench/bare/tableEditor.ts',
    '<style>td { border: 1px solid } td, th { vertical-align: top }</style><div id="note" style="white-space: pre-wrap"></div>',
  );
  const ours = pathToFileURL(path.join(dist, 'kordo-web.html')).href;
  // Name, address, the function that opens a note, and the table's style. The two last kinds
  // differ only in that style.
  const kinds = [
    ['bare', bare, html => window.openBare(html), ''],
    ['table', ours, openNote, ''],
    ['smart table', ours, openNote, smart],
  ];
  for (const rows of sizes) {
    console.log(
      `\n${rows} rows of ${columns}`.padEnd(22),
      'opened'.padStart(9),
      'key in cell'.padStart(13),
      'key beside'.padStart(12),
    );
    const rounds = [];
    // The kinds take turns within each round, so that a machine growing slower or faster touches
    // them alike.
    for (let round = 0; round < 3; round++)
      for (const [name, address, open, style] of kinds)
        rounds.push({ name, ...(await measure(browser, address, open, noteOf(rows, style))) });
    for (const [name] of kinds) {
      const own = rounds.filter(round => round.name === name);
      const middle = part =>
        `${quantile(
          own.map(round => round[part]),
          0.5,
        ).toFixed(1)} ms`;
      console.log(
        name.padEnd(21),
        middle('opened').padStart(9),
        middle('cell').padStart(13),
        middle('line').padStart(12),
      );
    }
  }
} finally {
  // The browser goes first, since its pages were loaded from the folder. Both steps run even when
  // a measurement throws.
  await browser.close();
  rmSync(folder, { recursive: true, force: true });
}

/**
 * What the toolbar asks after each move of the caret beside the key press itself, and search beside one
 * regular expression over the note's plain text. DIST names the built folder.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';

const dist = path.resolve(process.env.DIST ?? 'dist');
const address = pathToFileURL(path.join(dist, 'kordo-web.html')).href;

const noteOf = blocks => {
  const lines = Array.from(
    { length: blocks },
    (_, i) => `<div>Line ${i}: some <b>bold</b> words, a café and enough text to fill the line.</div>`,
  );
  return `<vq-note>${lines.join('')}</vq-note>`;
};

const start = vqml => {
  window.VQ.initializeKordo({
    rte: { active: true, locale: 'en', showNoteHeader: false },
    env: { client: 'mac' },
    user: {},
  });
  window.VQ.setup({ guid: 'bench', title: 'Bench', vqml, editable: true });
};

/** The middle of several runs, in milliseconds. */
const measure = () => {
  // One sample is the average of ten calls, which lifts short runs above the clock's resolution.
  // Of nine sorted samples, 9 >> 1 picks index 4, the median, so a single slow run doesn't shift
  // the result.
  const middle = (run, times) => {
    const taken = Array.from({ length: times }, () => {
      const started = performance.now();
      for (let i = 0; i < 10; i++) run();
      return (performance.now() - started) / 10;
    });
    return taken.sort((a, b) => a - b)[times >> 1];
  };
  const editor = window.VQ.getEditor();
  const { doc } = editor.view.state;
  const text = doc.textContent;
  const plain = () => {
    let count = 0;
    for (const _match of text.matchAll(/number|line 77/gi)) count++;
    return count;
  };
  // Gives back a function, so that the timer starts before the query and not while its options are
  // being put together.
  const search = options => () =>
    editor.queryCommandValue('search', { value: 'line 77', limit: 1, excludeMatches: true, ...options });
  return {
    round: middle(() => editor.styleState.compute(), 9),
    regex: middle(plain, 9),
    search: middle(search(), 9),
    noteSearch: middle(search({ noteSearchMatching: true }), 9),
  };
};

const browser = await chromium.launch(launchOptions());
console.log('blocks   key press   toolbar   share   regex   search   ratio   note search   ratio');
for (const blocks of [100, 1000, 10_000]) {
  const page = await browser.newPage();
  await page.goto(address);
  await page.evaluate(start, noteOf(blocks));
  // A click in the tenth block sets the caret there, so that the presses below type into the note.
  await page.locator('vq-note > *').nth(9).click();
  await page.waitForTimeout(300);
  const client = await page.context().newCDPSession(page);
  await client.send('Performance.enable');
  // TaskDuration is a running total in seconds since the metrics were enabled. Only the difference
  // of two readings means anything, here in milliseconds.
  const busy = async () => {
    const { metrics } = await client.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
  };
  const before = await busy();
  for (let i = 0; i < 50; i++) await page.keyboard.press('x');
  const key = (await busy()) - before;
  const { round, regex, search, noteSearch } = await page.evaluate(measure);
  const ms = value => value.toFixed(2);
  // The share sets one toolbar round against one key press: 1 ms beside 4 ms prints 25.0 %. Both
  // search ratios divide by the regular expression's time.
  const row = [
    blocks,
    ms(key / 50),
    ms(round),
    `${((round / (key / 50)) * 100).toFixed(1)} %`,
    ms(regex),
    ms(search),
    ms(search / regex),
    ms(noteSearch),
    ms(noteSearch / regex),
  ];
  // The widths follow the heading printed above the loop; a change to one needs the same change to
  // the other.
  console.log(row.map((cell, i) => String(cell).padStart([6, 11, 9, 7, 7, 8, 7, 13, 7][i])).join(' '));
  await page.close();
}
await browser.close();

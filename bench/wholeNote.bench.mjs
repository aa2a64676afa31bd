/**
 * Commands over a whole note, in both editors: four times the blocks may cost at most six times as much.
 * Processor time, with what follows the command. DIST names the built folder, BLOCKS the smaller size,
 * ONLY is a pattern of the rows to measure.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';

const dist = path.resolve(process.env.DIST ?? 'dist');
const few = Number(process.env.BLOCKS ?? 1000);
/**
 * Tested against the printed label, so "kordo: indent" picks one row and "^dravo" one editor.
 */
const only = new RegExp(process.env.ONLY ?? '');
/**
 * Each line has "tea" once, so that "replace all" has as many hits as there are blocks.
 */
const linesOf = blocks => Array.from({ length: blocks }, (_, i) => `Line ${i} with some tea in it`);
const markupOf = lines => lines.map(line => `<div>${line}</div>`).join('');

const exec = (page, ...call) => page.evaluate(args => window.VQ.execCommand(...args), call);
/**
 * The arguments are kept until run is called, with the page of that measurement.
 */
const command = (...call) => ({ run: page => exec(page, ...call) });
/**
 * Here the note starts with only the small markup in "into"; the size under test lies in the
 * pasted lines instead.
 */
const paste = (into, type, write) => ({
  into,
  run: (page, lines) => exec(page, 'paste', { values: [{ type, value: write(lines) }] }),
});

const both = {
  'bulleted list': command('insertunorderedlist'),
  'numbered list': command('insertorderedlist'),
  indent: command('indent'),
  'paste of markup': paste('<div>x</div>', 'text/html', markupOf),
  'paste into a list': paste('<ul><li><div>x</div></li></ul>', 'text/plain', lines => lines.join('\n')),
};

const editors = {
  kordo: {
    start(vqml) {
      window.VQ.initializeKordo({ rte: { locale: 'en' }, env: { client: 'win' }, user: {} });
      window.VQ.setup({ guid: 'bench', title: 'Bench', vqml, editable: true });
    },
    cases: {
      ...both,
      headings: command('heading', 'h2'),
      'to-dos': command('inserttodolist'),
      'replace all': command('replace', { keyword: 'tea', target: 'coffee' }),
    },
  },
  dravo: {
    // With void the page function returns undefined, so nothing of what setup gives back has to be
    // carried out of the page.
    start: vqml =>
      void window.VQ.setup({ note: {}, rte: { vqml, locale: 'en' }, env: { client: 'win' }, user: {} }),
    cases: {
      ...both,
      'to-dos': command('inserttodo'),
      bold: command('bold'),
      'bold off': { prepare: page => exec(page, 'bold'), ...command('bold') },
      italic: command('italic'),
      underline: command('underline'),
      strikethrough: command('strikethrough'),
      subscript: command('subscript'),
      superscript: command('superscript'),
      font: command('fontname', 'Georgia'),
      'font size': command('fontsize', 20),
      colour: command('forecolor', '#ff0000'),
      centred: command('justifycenter'),
      highlight: command('highlight'),
      'plain text': command('plaintext'),
      'replace all': {
        // Opens the search and fills in the new word before the clock starts, so that the case
        // measures the replacing alone.
        async prepare(page) {
          await exec(page, 'search', { search: 'tea' });
          await page.locator('vq-search input:not([type=checkbox])').last().fill('coffee');
        },
        // A timeout of 0 lifts the limit on the click, which can take long on a large note.
        run: page =>
          page
            .locator('vq-search')
            .getByText(/replace all/i)
            .click({ timeout: 0 }),
      },
    },
  },
};

/**
 * Gives the cost of one case in milliseconds on a page of its own. The order matters: select,
 * prepare, save the content, let the page rest, and only then read the clock.
 */
async function measure(editor, { into, prepare, run }, blocks) {
  const lines = linesOf(blocks);
  const page = await browser.newPage();
  await page.goto(pathToFileURL(path.join(dist, `${editor}-win.html`)).href);
  await page.waitForTimeout(300);
  await page.evaluate(editors[editor].start, `<vq-note>${into ?? markupOf(lines)}</vq-note>`);
  // The space after the 0 belongs to the pattern: it names the first line. The "x" is the text of
  // the small notes that are pasted into.
  await page
    .locator('vq-note')
    .getByText(/^(x|Line 0 )/)
    .click();
  // A paste needs the caret behind the "x"; the other commands need the whole note selected.
  await (into ? page.keyboard.press('End') : exec(page, 'selectall'));
  await prepare?.(page);
  const saved = () => page.evaluate(() => window.VQ.queryCommandValue('content'));
  // Read after the preparation, so that "bold off" is compared with the bold note and not with the
  // plain one.
  const before = await saved();
  await page.waitForTimeout(1000);
  const session = await page.context().newCDPSession(page);
  // Counts the thread's processor time, so that the waiting below doesn't add to the cost.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
  };
  const started = await worked();
  await run(page, lines);
  // The second of waiting lets work put off by the command fall inside the measured span.
  await page.waitForTimeout(1000);
  const cost = (await worked()) - started;
  const hasActed = (await saved()) !== before;
  await page.close();
  // A command that left the content as it was has measured nothing, so its row shows NaN instead
  // of a flattering number.
  return hasActed ? cost : Number.NaN;
}

const browser = await chromium.launch(launchOptions());
const print = (name, ...cells) =>
  console.log(name.padEnd(26), ...cells.map(cell => String(cell).padStart(12)));
print('', `${few} blocks`, `${4 * few} blocks`, 'ratio');
for (const [editor, { cases }] of Object.entries(editors))
  for (const [name, work] of Object.entries(cases)) {
    if (!only.test(`${editor}: ${name}`)) continue;
    // One after the other, so that the two don't compete for the processor. 50 ms and 200 ms give
    // a ratio of 4.0, linear growth; quadratic growth would come near 16.
    const [small, large] = [await measure(editor, work, few), await measure(editor, work, 4 * few)];
    print(
      `${editor}: ${name}`,
      `${small.toFixed(0)} ms`,
      `${large.toFixed(0)} ms`,
      (large / small).toFixed(1),
    );
  }
await browser.close();

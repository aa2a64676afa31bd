/**
 * How well the clipper finds the article: clips every page of a folder and compares the words of the
 * clip with those of the expected article.
 *
 *   SAMPLES=FOLDER npm run bench clipper
 *   node bench/clipper.bench.mjs FOLDER [--only NAME] [--width 1280] [--out FOLDER]
 *
 * FOLDER holds a folder for each page, with `source.html` and `expected.html`. No request leaves the
 * machine. `--out` keeps the clips. DIST names the built folder.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';
import { asHtml, clipPage } from './clipPage.mjs';

/**
 * No server is asked for this address: the route in main answers it from the page's source file.
 */
const site = 'http://pages.test';
/**
 * Tags that may stand inside a word. They are removed without a gap, so '<b>T</b>wice' stays one
 * word, while two neighbouring table cells become two.
 */
const inline = new Set(
  'a abbr b bdi cite code em font i mark s small span strong sub sup time u var wbr'.split(' '),
);

/** Words as readers count them; languages without blanks by the character. */
export function wordsOf(html) {
  // The order of the steps matters: script and style contents go while their tags still mark them,
  // and entities are decoded last, so that an escaped '&lt;b&gt;' in the text isn't removed as a
  // tag.
  const text = html
    .replace(/<!--[\s\S]*?-->|<(script|style|noscript|template)\b[\s\S]*?<\/\1>/gi, ' ')
    .replace(/<\/?([a-z][a-z0-9]*)[^>]*>/gi, (_, name) => (inline.has(name.toLowerCase()) ? '' : ' '))
    .replace(/&(?:#(\d+)|#x([0-9a-f]+)|([a-z]+));/gi, (_, decimal, hex, name) => {
      if (decimal || hex) return String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hex, 16));
      // A soft hyphen becomes nothing, since it stands within a word; a name that isn't listed
      // becomes a blank and so ends the word before it.
      return (
        { amp: '&', apos: "'", nbsp: ' ', lt: '<', gt: '>', quot: '"', shy: '' }[name.toLowerCase()] ?? ' '
      );
    });
  // The single-character choice comes first because these characters are letters too and would
  // otherwise be matched in runs: 'Tide 海辺' gives 'tide', '海' and '辺'. Text without a word gives
  // null, hence the empty list.
  return (
    text.toLowerCase().match(/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]|[\p{L}\p{N}]+/gu) ?? []
  );
}

/**
 * Compares two lists as bags: order plays no part, but repeats do. Expected 'a a b' and found 'a b
 * b' share one a and one b, so precision, recall and F1 are each 2/3.
 */
export function compareWords(expected, found) {
  const left = new Map();
  for (const word of expected) left.set(word, (left.get(word) ?? 0) + 1);
  let shared = 0;
  for (const word of found) {
    const count = left.get(word) ?? 0;
    if (count > 0) {
      shared++;
      left.set(word, count - 1);
    }
  }
  // An empty side would divide by zero. Nothing found counts as precision 0, nothing expected as
  // recall 1, and F1 is 0 whenever no word is shared.
  const precision = found.length ? shared / found.length : 0;
  const recall = expected.length ? shared / expected.length : 1;
  return { precision, recall, f1: shared ? (2 * precision * recall) / (precision + recall) : 0 };
}

const median = values => {
  // Sorts a copy, so the caller's order stays. An even count gives the mean of the middle two:
  // 0.2, 0.4, 0.8 and 0.9 give 0.6.
  const sorted = [...values].sort((a, b) => a - b);
  const middle = sorted.length >> 1;
  return sorted.length % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) / 2;
};

async function main() {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      only: { type: 'string' },
      width: { type: 'string', default: '1280' },
      out: { type: 'string' },
    },
  });
  const folder = positionals[0] ?? process.env.SAMPLES;
  if (!folder) {
    console.log('Nothing to clip: SAMPLES names the folder that holds the pages.');
    return;
  }
  const scripts = path.resolve(process.env.DIST ?? 'dist', 'clipper');
  const names = readdirSync(folder)
    .filter(name => existsSync(path.join(folder, name, 'source.html')))
    .filter(name => !values.only || name === values.only);
  const browser = await chromium.launch(launchOptions());
  const rows = [];
  for (const name of names) {
    const context = await browser.newContext({ viewport: { width: Number(values.width), height: 900 } });
    const page = await context.newPage();
    const source = readFileSync(path.join(folder, name, 'source.html'));
    // Only the page's own address is answered. The styles, pictures and scripts it asks for are
    // aborted, so the result doesn't depend on the network.
    await context.route('**/*', route =>
      route.request().url() === `${site}/${name}/`
        ? route.fulfill({ body: source, contentType: 'text/html; charset=utf-8' })
        : route.abort(),
    );
    let clip;
    try {
      await page.goto(`${site}/${name}/`, { waitUntil: 'load', timeout: 20_000 });
      clip = await clipPage(page, { scripts });
    } catch (error) {
      // A page that fails still gets a row: without markup it has no words, scores 0 and is
      // counted as empty at the end.
      clip = { markup: null, error: String(error) };
    }
    const expected = wordsOf(readFileSync(path.join(folder, name, 'expected.html'), 'utf8'));
    // The clip is spread last and brings its error and the time of the choice into the row, which
    // the printed line reads.
    rows.push({ name, ...compareWords(expected, wordsOf(clip.markup ?? '')), ...clip });
    if (values.out && clip.markup) {
      mkdirSync(values.out, { recursive: true });
      const style = '<!doctype html><meta charset="utf-8"><body>';
      writeFileSync(path.join(values.out, `${name}.html`), style + asHtml(clip.markup));
    }
    const row = rows.at(-1);
    const figures = [row.precision, row.recall, row.f1].map(value => value.toFixed(3)).join('  ');
    const note = row.error ? `  ${row.error.split('\n')[0]}` : '';
    console.log(`${name.padEnd(32)} ${figures}  ${Math.round(row.choice ?? 0)} ms${note}`);
    await context.close();
  }
  await browser.close();
  console.log(`\n${'page'.padEnd(32)} precision  recall  F1`);
  for (const key of ['precision', 'recall', 'f1']) {
    console.log(`median ${key.padEnd(10)} ${median(rows.map(row => row[key])).toFixed(3)}`);
  }
  console.log(`pages ${rows.length}, empty ${rows.filter(row => row.f1 === 0).length}`);
}

// Runs only when this module is the script that was started, so that importing the word functions
// launches no browser. Going through URL escapes blanks in the path as import.meta.url does.
if (process.argv[1] && import.meta.url === new URL(`file://${path.resolve(process.argv[1])}`).href)
  await main();

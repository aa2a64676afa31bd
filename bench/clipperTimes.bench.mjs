/** How long the clipper takes on pages that are large, or made to be slow. DIST names the built folder. */
import path from 'node:path';
import { chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';
import { clipPage } from './clipPage.mjs';

const paragraph = '<p>Twice a day the sea leaves the harbour, and twice it returns to the boats.</p>';
/**
 * A data URL, so the pictures load without a request.
 */
const picture = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

/**
 * Each body repeats one construct many times over, so that a step whose cost grows faster than its
 * input shows up. The last one is a style value of 400,000 characters in which no bracket is
 * closed.
 */
const pages = {
  '5,000 paragraphs': paragraph.repeat(5000),
  '5,000 numbered paragraphs': `<style>p{counter-increment:n} p::before{content:counter(n)}</style>${paragraph.repeat(5000)}`,
  '1,000 pictures with a size': `<p><img src="${picture}" width="1" height="1"></p>`.repeat(1000),
  '1,000 pictures without': `<p><img src="${picture}"></p>`.repeat(1000),
  '20,000 line breaks in a row': `${paragraph}${'<br>'.repeat(20_000)}${paragraph}`,
  'a style of 100,000 open brackets': `${paragraph}<p style="top:${'url('.repeat(100_000)}">x</p>`,
};

const scripts = path.resolve(process.env.DIST ?? 'dist', 'clipper');
const browser = await chromium.launch(launchOptions());
console.log(`${'page'.padEnd(36)} choice ms    clip ms`);
for (const [name, body] of Object.entries(pages)) {
  const page = await browser.newPage();
  await page.setContent(`<!doctype html><title>Tides</title><body><div>${body}</div>`);
  // The clock starts once the content is set, so loading the page isn't counted.
  const started = performance.now();
  const { choice, error = '' } = await clipPage(page, { scripts });
  // The second figure is the rest of the call: opening the session, evaluating the scripts and, if
  // an article was chosen, serializing it. A call of 100 ms with a choice of 40 shows 40 and 60.
  const times = [choice, performance.now() - started - choice].map(time => time.toFixed(0).padStart(10));
  console.log(name.padEnd(35), ...times, error);
  await page.close();
}
await browser.close();

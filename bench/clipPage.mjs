/** Clips pages as the app does: evaluates the built scripts in a loaded page and answers their requests. */
import { readFileSync } from 'node:fs';
import path from 'node:path';

const order = [
  'platform',
  'queryLibLuzenta',
  'makeQueryLibAvailableForLuzenta',
  'GlobalUtils',
  'PageInfo',
  'detect',
  'next',
  'html_serializer',
  'init',
];

/**
 * @param {import('playwright').Page} page a page that has loaded
 * @param {{ scripts: string, wholePage?: boolean, timeout?: number, imageSites?: string[],
 *   getResource?: (href: string) => string | undefined | Promise<string | undefined> }} options
 *   `scripts`: the folder of the built clipper scripts
 * @returns {Promise<{ article: boolean, markup: string | null, error?: string, path?: string, choice: number }>}
 */
export async function clipPage(page, options) {
  const { scripts, wholePage = false, timeout = 60_000, imageSites = [], getResource } = options;
  await page
    .exposeFunction('clipHostFetch', async href => (await getResource?.(href)) ?? null)
    .catch(() => {});
  await page.evaluate(sites => {
    window.clipReport = new Promise(resolve => {
      window.PageClipInterface = {
        getImageSites: () => JSON.stringify(sites),
        articleReady: url => resolve({ article: true, url }),
        clipFailed: () => resolve({ article: false }),
        getResource: href => {
          window.clipHostFetch(href).then(responseText => {
            window.Browser.handleResourceResponse({ href, responseText: responseText ?? '' });
          });
        },
      };
    });
  }, imageSites);
  for (const name of order) await page.evaluate(readFileSync(path.join(scripts, `${name}.js`), 'utf8'));

  const started = performance.now();
  const expired = new Promise((_, reject) =>
    setTimeout(() => reject(new Error('the clip did not end')), timeout),
  );
  expired.catch(() => {});
  const report = await Promise.race([page.evaluate(() => window.clipReport), expired]);
  const choice = performance.now() - started;
  if (!report.article && !wholePage) return { article: false, markup: null, choice };
  const clip = page.evaluate(
    whole =>
      new Promise(resolve => {
        const serializer = new window.HtmlSerializer();
        serializer.clipArticle(
          serializer,
          (markup, error) => resolve({ markup, error: error && String(error?.stack ?? error) }),
          whole,
        );
      }),
    wholePage,
  );
  return { article: true, choice, ...(await Promise.race([clip, expired])) };
}

/** Clip markup as a browser reads it: without the end tags that HTML has no use for. */
export const asHtml = markup => markup.replace(/<\/(?:br|hr|img|col|area)>/g, '');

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

/** The host's object in the page. It speaks plain texts and uses nothing that a page can replace. */
const hostObject = sites => `window.PageClipInterface = {
  getImageSites: () => ${JSON.stringify(JSON.stringify(sites))},
  articleReady: url => clipHost('ready ' + url),
  clipFailed: () => clipHost('failed'),
  getResource: href => clipHost('fetch ' + href),
};`;

const clipCall = wholePage => `new Promise(resolve => {
  const serializer = new HtmlSerializer();
  const done = (markup, error) => resolve(error ? 'error ' + error : 'markup' + markup);
  serializer.clipArticle(serializer, done, ${wholePage});
})`;

/**
 * @typedef {object} Clip
 * @property {boolean} article whether the page's article was chosen
 * @property {string | null} markup
 * @property {string} [error]
 * @property {number} choice how long the choice took, in milliseconds
 */

/**
 * @param {import('playwright').Page} page a page that has loaded
 * @param {{ scripts: string, wholePage?: boolean, timeout?: number, imageSites?: string[],
 *   getResource?: (href: string) => string | undefined | Promise<string | undefined> }} options
 *   `scripts`: the folder of the built clipper scripts
 * @returns {Promise<Clip>}
 */
export async function clipPage(page, options) {
  const { scripts, wholePage = false, timeout = 60_000, imageSites = [], getResource } = options;
  const session = await page.context().newCDPSession(page);
  let expire;
  const expired = new Promise((_, reject) => {
    expire = setTimeout(() => reject(new Error('the clip did not end')), timeout);
  });
  const evaluate = async expression => {
    const call = session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
    const { result, exceptionDetails } = await Promise.race([call, expired]);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  };

  const report = new Promise(resolve => {
    session.on('Runtime.bindingCalled', async ({ name, payload }) => {
      if (name !== 'clipHost') return;
      if (payload.startsWith('ready ')) resolve(true);
      else if (payload === 'failed') resolve(false);
      else {
        const href = payload.slice('fetch '.length);
        const answer = JSON.stringify({ href, responseText: (await getResource?.(href)) ?? '' });
        await evaluate(`Browser.handleResourceResponse(${answer})`).catch(() => {});
      }
    });
  });

  try {
    await session.send('Runtime.enable');
    await session.send('Runtime.addBinding', { name: 'clipHost' });
    await evaluate(hostObject(imageSites));
    for (const name of order) await evaluate(readFileSync(path.join(scripts, `${name}.js`), 'utf8'));
    const started = performance.now();
    const article = await Promise.race([report, expired]);
    const choice = performance.now() - started;
    if (!article && !wholePage) return { article, markup: null, choice };
    const answer = await evaluate(clipCall(wholePage));
    return answer.startsWith('markup')
      ? { article, markup: answer.slice('markup'.length), choice }
      : { article, markup: null, error: answer.slice('error '.length), choice };
  } finally {
    clearTimeout(expire);
    await session.detach().catch(() => {});
  }
}

/** Clip markup as a browser reads it: without the end tags that HTML has no use for. */
export const asHtml = markup => markup.replace(/<\/(?:br|hr|img|col|area)>/g, '');

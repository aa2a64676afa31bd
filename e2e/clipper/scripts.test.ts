/*
 * Runs the built clipper scripts in real pages and checks the markup and answers they give. Each
 * test describes a small web in a record of addresses and bodies, which open() serves from memory
 * while every other request fails. Most then call clipPage, where getResource plays the host that
 * can fetch style sheets the page itself can't read; others evaluate a single script as text. The
 * page's own sheets and the host's answers often differ in colour, so the colour in the clip tells
 * which one was used.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { clipPage } from '../../bench/clipPage.mjs';
import { launch } from '../browser.ts';

const scripts = path.resolve(process.env.DIST ?? 'dist', 'clipper');
/**
 * The name may have a folder in it, as in "qzdomclipper/QZUtility". The text is read at each call,
 * and evaluated in the page or filled in first.
 */
const script = (name: string) => readFileSync(path.join(scripts, `${name}.js`), 'utf8');

const sentence = 'Twice a day the sea leaves the harbour, and twice it returns to the boats that wait. ';
/**
 * A heading and eight paragraphs of five sentences each: enough running text to stand out as the
 * article beside the menu.
 */
const story = (text = sentence) => `<h1>How the tides work</h1>${`<p>${text.repeat(5)}</p>`.repeat(8)}`;
/**
 * Twenty links without prose. "Ferry" occurs only here, so its absence from a clip shows that the
 * menu was left out.
 */
const menu = `<ul>${'<li><a href="/x">Ferry times</a></li>'.repeat(20)}</ul>`;

let browser: Browser;
let context: BrowserContext;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());
// Closes the context that open() stored last, so a test that opens two has to close the first
// itself.
afterEach(() => context.close());

/** Opens the first of the pages; requests for anything else fail. */
async function open(pages: Record<string, string>): Promise<Page> {
  context = await browser.newContext();
  const page = await context.newPage();
  await context.route('**/*', route => {
    const { pathname, host } = new URL(route.request().url());
    const body = pages[host === 'paper.test' ? pathname : `${host}${pathname}`];
    // Compared with undefined because an empty body is a valid answer for a sheet.
    if (body === undefined) return route.abort();
    return route.fulfill({ body, contentType: pathname.endsWith('.css') ? 'text/css' : 'text/html' });
  });
  // The first key is the page to visit, so the order of the record matters.
  await page.goto(`http://paper.test${Object.keys(pages)[0]}`);
  return page;
}

test('the article comes with the styles that only the host can read', async () => {
  const page = await open({
    '/news': `<!doctype html><title>How the tides work</title><link rel="stylesheet" href="http://cdn.test/t/a.css">
      <body>${menu}<div id="story">${story()}</div><div>${menu}</div>`,
    'cdn.test/t/a.css': 'p{color:red}',
  });
  const asked: string[] = [];
  // The view looks for what a fetched sheet imports beside the page, and is slow to find that it isn't there.
  await page.route('**/more/b.css', () => {});
  const clip = await clipPage(page, {
    scripts,
    // The host's sheet is blue where the page's own is red. Its first import names no host and
    // must not be asked for; the second leads to the other answer.
    getResource: href => {
      asked.push(href);
      return href.endsWith('a.css')
        ? '@import "//"; @import "more/b.css"; p{color:blue;background:url(paper.png)}'
        : 'b{top:0}';
    },
  });
  // "more/b.css" is resolved against the sheet that imports it, not against the page: /t/a.css
  // makes it /t/more/b.css.
  expect(asked).toEqual(['http://cdn.test/t/a.css', 'http://cdn.test/t/more/b.css']);
  // The picture's address is made absolute the same way, since the style leaves its sheet and a
  // relative address would lose its base.
  expect(clip.markup).toContain('<p style="color:blue;background:url(http://cdn.test/t/paper.png);">Twice');
  expect(clip.markup).not.toContain('Ferry');
  // The style elements put in for the fetched sheets must be gone from the page after the clip.
  expect(await page.locator('style[data-corvanta-originating-url]').count()).toBe(0);
});

test('a page whose policy allows no style elements keeps its looks', async () => {
  // The policy allows styles from cdn.test only, so a style element added to the page would have
  // no effect. The blue of the host's answer has to reach the clip by another way.
  const page = await open({
    '/news': `<!doctype html><title>How the tides work</title>
      <meta http-equiv="Content-Security-Policy" content="style-src http://cdn.test; script-src 'none'">
      <link rel="stylesheet" href="http://cdn.test/a.css"><body><div>${story()}</div>`,
    'cdn.test/a.css': 'p{color:red}',
  });
  const clip = await clipPage(page, { scripts, getResource: () => 'p{color:blue}' });
  expect(clip.markup).toContain('<p style="color:blue;">Twice');
});

test('a page that comes in place of a style sheet has no say in the clip', async () => {
  const page = await open({
    '/news': `<!doctype html><link rel="stylesheet" href="http://cdn.test/a.css">
      <link rel="stylesheet" href="http://cdn.test/old.css"><body>${story()}`,
    'cdn.test/a.css': 'p{color:red}',
    'cdn.test/old.css': 'p{color:blue}',
  });
  // A sign-in page served instead of the sheet. The comment in front means that looking at the
  // first characters for a doctype isn't enough, and its own style would hide every paragraph.
  const signIn = '<!-- 1 -->\n<!doctype html><style>body{top:0} p{display:none}</style>';
  // The second answer also starts with "<!--" but is a real sheet: CSS skips these marks at the
  // top level, so the blue rule counts.
  const getResource = (href: string) => (href.endsWith('a.css') ? signIn : '<!-- p{color:blue} -->');
  const { markup } = await clipPage(page, { scripts, getResource });
  expect(markup).toContain('<p style="color:blue;">Twice');
});

test('a fetched sheet applies only where the page applies it', async () => {
  const hides = 'p{display:none}';
  // Every sheet that hides the paragraph is out of force: for narrow windows, for print, or an
  // alternate that nobody chose. Only /own.css applies, and the red alternate must stay out too.
  const page = await open({
    '/news': `<!doctype html><link rel="stylesheet" href="http://cdn.test/a.css" media="screen and (max-width:500px)">
      <link rel="alternate stylesheet" title="Plain" href="http://cdn.test/b.css">
      <link rel="alternate stylesheet" title="Red" href="/red.css">
      <style>@import "/print.css" print; @import "/own.css";</style>
      <style media="screen and (max-width:500px)">@import "/narrow.css" screen;</style><body><p>x</p>`,
    'cdn.test/a.css': hides,
    'cdn.test/b.css': hides,
    '/print.css': hides,
    '/narrow.css': hides,
    '/red.css': 'p{color:red}',
    '/own.css': 'p{top:0px}',
  });
  // The fetch of a sheet that the page can read itself fails.
  const getResource = (href: string) => (href.endsWith('own.css') ? '' : hides);
  const { markup } = await clipPage(page, { scripts, getResource, wholePage: true });
  // Had a single one of the other sheets been applied, the paragraph would be missing or have a
  // colour.
  expect(markup).toContain('<p style="top:0px;">x</p>');
});

test('imported sheets keep their order and their layers, whichever the host answers first', async () => {
  // /b.css comes after /a.css, so blue must win. The rule in the layer has the stronger selector,
  // #x, yet must lose to the unlayered p{top:2px}.
  const sheets: Record<string, string> = {
    '/a.css': 'p{color:red}',
    '/b.css': 'p{color:blue}',
    '/low.css': '#x{top:1px}',
  };
  const page = await open({
    '/news': `<!doctype html><style>@import "/a.css"; @import "/b.css"; @import "/low.css" layer(low); p{top:2px}</style>
      <body><p id="x">x</p>`,
    ...sheets,
  });
  // Holds back the answer for a.css until the element for b.css is in the page, which forces the
  // wrong order of arrival. The imports must therefore be asked for side by side, or this would
  // wait in vain.
  const getResource = async (href: string) => {
    if (href.endsWith('a.css'))
      await page.locator('[data-corvanta-originating-url$="b.css"]').waitFor({ state: 'attached' });
    return sheets[new URL(href).pathname];
  };
  const { markup } = await clipPage(page, { scripts, getResource, wholePage: true });
  expect(markup).toContain('<p style="color:blue;top:2px;">x</p>');
});

test('the frames of an article stay empty', async () => {
  // The frame is of the same host and could be read, so only the clipper's own rule keeps its text
  // out.
  const page = await open({
    '/news': `<!doctype html><body><div>${story()}<iframe src="/chart" width="300" height="200"></iframe></div>`,
    '/chart': '<p>High tide at six</p>',
  });
  const { markup } = await clipPage(page, { scripts });
  expect(markup).toContain('Twice a day');
  expect(markup).not.toContain('High tide');
});

test('of a page of frames the biggest is clipped, with its own styles', async () => {
  // The menu is 100 pixels wide and the story takes the rest. The outer page's p{top:0} must not
  // reach the paragraphs, as each frame has its own styles.
  const page = await open({
    '/news':
      '<style>p{top:0}</style><frameset cols="100,*"><frame src="/menu"><frame src="/story"></frameset>',
    '/menu': menu,
    '/story': `<link rel="stylesheet" href="http://cdn.test/a.css">${story()}`,
    'cdn.test/a.css': 'p{color:blue}',
  });
  const { markup } = await clipPage(page, { scripts, getResource: () => 'p{color:blue}' });
  expect(markup).toContain('<p style="color:blue;">Twice');
  expect(markup).not.toContain('Ferry');
});

test('frames within frames are searched, and a text that can’t be read fails the clip', async () => {
  // A narrow menu beside a wide frame, so that the given address is the biggest one.
  const frames = (address: string) =>
    `<frameset cols="100,*"><frame src="/menu"><frame src="${address}"></frameset>`;
  // Spread in after "/news" below, because open() visits the first key.
  const pages = { '/menu': menu, '/story': story(), 'other.test/story': story() };
  const nested = await open({ '/news': frames('/inner'), '/inner': frames('/story'), ...pages });
  expect((await clipPage(nested, { scripts })).markup).toContain('Twice');
  // The next open() replaces the shared context, and the cleanup would then close only the second.
  await context.close();
  // The biggest frame is now of another origin and can't be read. The clip has to say so and not
  // fall back to the menu, which can be read.
  const foreign = await open({ '/news': frames('http://other.test/story'), ...pages });
  expect(await clipPage(foreign, { scripts })).toMatchObject({ article: false });
});

/**
 * The first text completes the name of the test, the second is the body. Each body also holds the
 * story, so that the same expectations fit all of them.
 */
const hostile: [what: string, body: string][] = [
  [
    'has its own things of the clipper’s names',
    `${story()}<script>var Browser = {}; function Node() {}</script>`,
  ],
  [
    'has replaced what the language has',
    `${story()}<style>@supports (top:0){p{top:0}}</style><script>function Map() {} function Set() {} function WeakMap() {}
      var CSS = {}, Reflect = {}, URL = '/'; Array.from = list => [].slice.call(list)</script>`,
  ],
  [
    'names its elements like the clipper’s properties',
    `<form><input name="childNodes"><input name="parentNode"><input name="nodeName"><input name="attributes">
      <input name="getAttribute"><input name="style">${story()}</form><img name="body"><img name="createElement">
      <i id="Browser"></i><i id="corvantaPageInfo"></i><i id="queryLibLuzenta"></i><i id="SAFARI"></i>`,
  ],
  [
    'brings scripts along',
    story(
      `${sentence}<a href="java&#10;script:x()">a</a><a href="data:text/html,x">b</a><img src="x" onerror="void 0">
      <svg><a href="javascript:x()"><text>c</text></a></svg><q cite="javascript:x()">d</q>
      <b style="background:url(javascript:x())">e</b><iframe srcdoc="<script>void 0</script>"></iframe>
      <video poster="javascript:x()"></video><div corvanta_attachment_url="javascript:x()">f</div>`,
    ),
  ],
  [
    'nests deeper than scripts may call',
    `${story()}<div hidden></div><script>
      let inner = document.createElement('div');
      for (let i = 0; i < 10000; i++) { const outer = document.createElement('div'); outer.append(inner); inner = outer }
      document.querySelector('[hidden]').append(inner)</script>`,
  ],
];

test.each(hostile)('a page that %s is clipped all the same', async (_, body) => {
  const page = await open({
    '/news': `<!doctype html><title>How the tides work</title><body><div>${body}</div>`,
  });
  const { article, markup } = await clipPage(page, { scripts });
  expect(article).toBe(true);
  expect(markup).toContain('Twice a day the sea leaves the harbour');
  // Looks for script elements, for attributes such as onerror= and for script addresses, in
  // whatever case they are written.
  expect(markup).not.toMatch(/<script|\son\w+=|(?:java|vb)script:/i);
});

test('an old page, whose libraries have their own nodes and lists, is clipped with the title above its text', async () => {
  // The heading and the text lie in separate boxes, so the title is lost if only the box with the
  // paragraphs is taken. The page also replaces Node and Array.prototype.reduce.
  const page = await open({
    '/news': `<!doctype html><title>Ebb - Harbour Paper</title><body>${menu}<div><div><h1>Ebb</h1></div><div>${`<p>${sentence.repeat(5)}</p>`.repeat(8)}</div></div>
      <script>function Node() {} Array.prototype.reduce = function () { return this }</script>`,
  });
  const { markup } = await clipPage(page, { scripts });
  // Evaluated one after the other, so that a later script finds what the earlier ones have set up.
  for (const name of ['QZClipperBridge', 'QZUtility', 'QZDOMClipper'])
    await page.evaluate(script(`qzdomclipper/${name}`));
  const { content } = await page.evaluate(() => (window as any).extension.clipArticle());
  // Both clippers have to pass. The dot doesn't match a line break, so heading and text must stand
  // on one line.
  for (const clip of [markup, content]) expect(clip).toMatch(/<h1>Ebb<.*Twice/);
});

test('a page that locks the clipper out fails the clip', async () => {
  // A property defined this way can be neither written nor defined anew, so the clipper can't put
  // its own Browser there. It has to report failure instead of throwing.
  const page = await open({
    '/news': `<body><p>x</p><script>Object.defineProperty(window, 'Browser', { value: 1 })</script>`,
  });
  expect(await clipPage(page, { scripts })).toMatchObject({ article: false, markup: null });
});

test('the further pages of an article are found one after the other', async () => {
  // Each part has words of its own, "Part two" and "sun" for the second, so that parts can be told
  // apart and none looks like a repeat. Part three links to tides-4, which open() doesn't serve,
  // and there the search ends.
  const part = (number: number) =>
    `<!doctype html><title>How the tides work</title><body onload="parent.ran = true">${story(
      `Part ${['one', 'two', 'three'][number - 1]} of the tale is about ${'moon sun wind'.split(' ')[number - 1]} and more. `.repeat(
        3,
      ),
    )}<a href="/news/tides-${number + 1}">Next</a><script>parent.ran = true</script>`;
  const page = await open({
    '/news/tides-1': part(1),
    '/news/tides-2': part(2),
    '/news/tides-3': part(3),
  });
  // Called for its effect: it brings corvantaPageInfo into the page, which the steps below ask.
  await clipPage(page, { scripts });
  // The first page is its own parent, so its script has already set ran. It is put back to false
  // before the further pages are judged by it.
  await page.evaluate(() => Object.assign(window, { ran: false, found: [] }));
  await page.waitForFunction(() => (window as any).corvantaPageInfo.getAdditionalPages().length === 2);
  const texts = await page.evaluate(
    () => new Promise<string[]>(resolve => (window as any).corvantaPageInfo.getCleanArticle(resolve)),
  );
  expect(texts.map(text => /Part (\w+)/.exec(text)?.[1])).toEqual(['one', 'two', 'three']);
  // The heading is the same on all the pages and is wanted only once, with the first.
  expect(texts[1]).not.toContain('How the tides work');
  // Still false, so neither the scripts nor the onload of the further pages have run.
  expect(await page.evaluate(() => (window as any).ran)).toBe(false);
  // They lie in frames out of sight, of which a clip of the whole page has nothing.
  expect((await clipPage(page, { scripts, wholePage: true })).markup).not.toContain('-100px');
});

test('a further page has its own letters, pictures and links, and all that a window has room for', async () => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400"/>';
  const page = await open({
    '/tides/first.html': `<!doctype html><meta charset="gbk"><title>How the tides work</title><body><div>${story()}
      <a href="second/part.html">2</a></div>`,
  });
  // A route of the page goes before those of its context, so these answers come instead of the
  // refusal in open().
  await page.route('**/second/*', route => {
    const isPicture = route.request().url().endsWith('.svg');
    // The .wide paragraph disappears if the further page is laid out in a window of 500 pixels or
    // less, which shows whether its frame is as roomy as a real window.
    const text = `<!doctype html><meta charset="gbk"><style>img{max-width:100%} @media (max-width:500px){.wide{display:none}}</style>
      ${story('The second part of the tale is about ships and their captains. ')}<p>@@ is the tide.</p><img src="sea.svg">
      <p class="wide">The harbour has had its own table of tides for years.</p><a href="third-part.html">3</a>`;
    // "Tide", as old Chinese pages write it. The answer doesn't say how the page is encoded.
    const body = isPicture ? drawing : Buffer.from(text.replace('@@', '\xb3\xb1\xcf\xab'), 'latin1');
    return route.fulfill({ body, contentType: isPicture ? 'image/svg+xml' : 'text/html' });
  });
  // Waited for from before the clip, so that an early request isn't missed. The link stands on the
  // second page, so it must be resolved against /tides/second/.
  const third = page.waitForRequest('**/tides/second/third-part.html');
  await clipPage(page, { scripts });
  await third;
  const [, text] = await page.evaluate(
    () => new Promise<string[]>(resolve => (window as any).corvantaPageInfo.getCleanArticle(resolve)),
  );
  // The four bytes put in for @@ are two characters in GBK; read in another encoding they would
  // come out as something else.
  expect(text).toContain('潮汐 is the tide.');
  expect(text).toContain('<img src="sea.svg" />');
  expect(text).toContain('own table of tides');
  // The text keeps the address as written, while the element's src is resolved. It must start from
  // the second page's folder and not from the first page's.
  const address = await page.evaluate(
    () => (window as any).corvantaPageInfo.getAdditionalPages()[0].querySelector('img').src,
  );
  expect(address).toBe('http://paper.test/tides/second/sea.svg');
});

test('the host lists and replaces the style sheets that the page can’t read', async () => {
  const page = await open({
    '/news': `<head><link rel="stylesheet" href="http://cdn.test/a.css"><link rel="stylesheet" href="/own.css">
      <link rel="stylesheet" media="print" href="http://cdn.test/print.css">
      <style>@import "/x.css"; @import "/y.css?a(b)"; p{top:0}</style></head><p>x</p>`,
    'cdn.test/a.css': 'p{color:red}',
    'cdn.test/print.css': 'p{color:red}',
    '/own.css': 'p{color:red}',
    '/x.css': '',
    '/y.css': '',
  });
  // /own.css isn't listed because the page can read it, nor is the sheet for print. Imports are
  // listed as they are written, not as full addresses.
  expect(await page.evaluate(script('findRemoteSheets'))).toEqual([
    'http://cdn.test/a.css',
    '/x.css',
    '/y.css?a(b)',
  ]);
  const replace = (url: string, content: string) => {
    // The text goes between quotes that are already in the script. stringify escapes quotes and
    // line breaks, and slice takes off the outer pair: p{color:"$&"} becomes p{color:\"$&\"}.
    const literal = (text: string) => JSON.stringify(text).slice(1, -1);
    // Functions as replacements, since "$&" in a plain string would be taken as the matched text.
    const code = script('replaceRemoteStyleSheet')
      .replace('@arg1', () => literal(url))
      .replace('@arg2', () => literal(content));
    return page.evaluate(code);
  };
  await replace('http://cdn.test/a.css', 'p{color:"$&"}');
  await replace('/y.css?a(b)', 'i{top:0}');
  await replace('/unknown.css', 'b{top:0}');
  const styles = await page.locator('style').evaluateAll(all => all.map(style => style.textContent));
  // The link gives way to a style element in its place, the import is replaced within its sheet,
  // and a sheet that the page doesn't know is added at the end.
  expect(styles).toEqual(['p{color:"$&"}', '@import "/x.css"; i{top:0} p{top:0}', 'b{top:0}']);
});

test.each([
  ['has come', 'src="//a.test/large.png"'],
  ['waits for the reader', 'src="data:image/gif;base64,R0lGOD" data-src="https://a.test/large.png"'],
])('the card of a clip shows the first large picture of the page, which %s', async (_, source) => {
  // The first picture is only 9 by 9 and is passed over. The second has exactly the size asked
  // for, 252 by 189, so the limits are inclusive.
  const page = await open({
    '/news': `<meta property="og:title" content="Tides"><img src="//a.test/small.png" width="9" height="9">
      <img ${source} width="252" height="189"><video src="film.mp4"></video><video></video>`,
  });
  // The bridge must be there before its init is called, and init before QZUtility, or nobody would
  // be listening for the notice.
  await page.evaluate(script('qzdomclipper/QZClipperBridge'));
  // The promise is kept on the window and not returned: evaluate would wait for it, and it settles
  // only after the next script.
  await page.evaluate(() => {
    const ready = new Promise(resolve => (window as any).QZPageBridge.init({ notifyFunc: resolve }));
    Object.assign(window, { ready });
  });
  await page.evaluate(script('qzdomclipper/QZUtility'));
  expect(await page.evaluate(() => (window as any).ready)).toEqual({
    clipNotification: { type: 'docReady' },
  });
  // $1 and $2 stand for the least width and height, and are filled in before the script is
  // evaluated.
  const find = script('qzdomclipper/FindCoverVideoSources').replace('$1', '252').replace('$2', '189');
  // The second video has no source and isn't listed. The picture's "//a.test/…" is completed with
  // https, although the page itself came over http.
  expect(await page.evaluate(find)).toEqual({
    title: 'Tides',
    videoSources: ['film.mp4'],
    coverSrc: 'https://a.test/large.png',
  });
});

test('inside a frame the serializer asks the parent window for style sheets', async () => {
  const page = await open({
    '/news': '<iframe src="/frame"></iframe>',
    '/frame': '<link rel="stylesheet" href="http://cdn.test/a.css"><body><p>x</p>',
    'cdn.test/a.css': 'p{color:red}',
  });
  // Plays the outer window's part: answers requests for a sheet, and sends the text back to the
  // frame that asked, with the href it asked for.
  await page.evaluate(() =>
    window.addEventListener('message', ({ data, source }) => {
      if (data.name !== 'main_getTextResource') return;
      const answer = { name: 'content_textResource', href: data.href, responseText: 'p{color:blue}' };
      (source as Window).postMessage(answer, '*');
    }),
  );
  // The first entry is the main frame, the second the iframe.
  const frame = page.frames()[1];
  await frame.evaluate(script('html_serializer'));
  const markup = await frame.evaluate(
    () =>
      new Promise(resolve =>
        new (window as any).HtmlSerializer().serialize(document.querySelector('p'), null, true, resolve),
      ),
  );
  // Blue comes only from the parent's answer; the sheet that the frame loaded itself is red.
  expect(markup).toContain('<p style="color:blue;">x</p>');
});

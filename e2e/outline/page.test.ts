/*
 * Drives the built mind map page in a Playwright browser through the commands a host sends, and
 * checks what the page shows, what it reports back and what it would save. One browser serves the
 * tests, while each test opens pages of its own, which are closed after it. OutlinePage.open
 * starts with a note already set up; OutlinePage.load leaves the first setup to the test. Because
 * the page reports asynchronously, tests wait with told for a message before they check that
 * something did not happen.
 */
import path from 'node:path';
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser';
import { closePages, type HostWindow, node, OutlinePage, payloadOf, root, vqmlOf } from './outlinePage';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterEach(() => closePages(browser));
afterAll(() => browser.close());

/**
 * The name fills the test title and the options go to open or payloadOf. With "as const" the pairs
 * stay tuples, so the two arguments keep separate types.
 */
const modes = [
  ['outline', { outlineModeEnabled: true }],
  ['mindmap', { outlineModeEnabled: false }],
] as const;

test.each(modes)('a note that is only looked at as %s has not changed', async (_, mode) => {
  // The child under _children makes "a" a folded node. Together with treeDirection it gives a view
  // something it could rewrite on opening, which would then count as a change.
  const tree = { ...root(node('a', { _children: [node('a1')] }), node('b')), treeDirection: 'both' };
  const outline = await OutlinePage.open(browser, tree, 'mac', {}, mode);
  await outline.exec('darkmode', 'true');
  // Without this wait the two negative checks below could pass before the page had done its work.
  await outline.told('exportOrShareEnabled');
  expect(await outline.hasChanges()).toBe(false);
  expect(await outline.names()).not.toContain('contentChanged');
});

// None of these holds a usable tree: no center element, an empty object, JSON that breaks off, and
// a number that parses but is no node.
test.each([
  '<vq-note><div>precious</div></vq-note>',
  '<div>precious</div><center>{}</center>',
  '<center>{"id":</center>',
  '<center>7</center>',
])('nothing is saved over %s, least of all the note before', async markup => {
  // A good note comes first, so that its tree would be there to be returned by mistake. After the
  // refused setup, content must be undefined and not "first".
  const outline = await OutlinePage.open(browser, root(node('first')));
  expect(await outline.host((VQ, payload) => VQ.setup(payload), payloadOf(markup))).toBe(0);
  expect([await outline.query('content'), await outline.hasChanges()]).toEqual([undefined, false]);
  expect((await outline.page.locator('body').innerText()).split(/\n+/)).toEqual([
    "This note can't be opened as a mind map.",
    'It has been left as it is.',
  ]);
  // An empty note body is not refused like the markup above: it opens, takes the alert away and
  // counts as unchanged.
  await outline.setup('<vq-note><div><br/></div></vq-note>');
  expect(await outline.page.getByRole('alert').count()).toBe(0);
  expect(await outline.hasChanges()).toBe(false);
});

test.each(modes)('what the host says before the %s is there holds for it', async (_, mode) => {
  const outline = await OutlinePage.load(browser);
  // The three calls share one synchronous callback, so no other task of the page runs between
  // them. Content must replace "old" with "new" without counting as an edit, and the toolbar must
  // stay away until content.active is true.
  await outline.host(
    (VQ, { payload, content }) => {
      VQ.setup(payload);
      VQ.execCommand('content', JSON.stringify({ content }));
      VQ.execCommand('content.active', false);
    },
    { payload: payloadOf(root(node('old')), 'mac', {}, mode), content: vqmlOf(root(node('new'))) },
  );
  await outline.told('contentLoaded');
  expect([await outline.hasChanges(), await outline.shape()]).toEqual([false, 'Root(new)']);
  const tools = outline.page.locator('#outline-toolbar, #mindmap__zentova-toolbar');
  expect(await tools.count()).toBe(0);
  await outline.exec('content.active', true);
  await tools.waitFor();
});

test('a device that sleeps while the outline is on its way shows it when it wakes', async () => {
  const page = await browser.newPage();
  // The clock must be in place before the page loads, so that its scripts set their timers on it.
  await page.clock.install();
  const onTheirWay: (() => Promise<void>)[] = [];
  let isSlow = false;
  await page.route('http://pages.test/**', async route => {
    const { pathname } = new URL(route.request().url());
    const send = () => route.fulfill({ path: path.join(process.env.DIST ?? 'dist', pathname) });
    if (isSlow) onTheirWay.push(send);
    else await send();
  });
  await page.goto('http://pages.test/mindmap/index.html');
  // Set only after goto, so the page itself loads normally and just the requests that setup causes
  // are held back.
  isSlow = true;
  await page.evaluate(payload => (window as unknown as HostWindow).VQ.setup(payload), payloadOf(root()));
  await expect.poll(() => onTheirWay.length).toBeGreaterThan(0);
  // A timeout set for the pending load would run out here, with at least one request still held.
  // The flag is lowered before the answers go out, so that follow-up requests are served at once.
  await page.clock.fastForward('08:00:00');
  isSlow = false;
  await Promise.all(onTheirWay.map(send => send()));
  await page.locator('.outline__root').waitFor();
});

test('two switches in one turn are one, and a save in between holds what was typed', async () => {
  const outline = await OutlinePage.open(browser, root(node('a')));
  await outline.write('a', '"!"');
  await outline.forget();
  const between = await outline.host(async VQ => {
    VQ.execCommand('switchmode', 'mindmap');
    VQ.execCommand('switchmode', { mode: 'mindmap' });
    // Lets one task pass after both forms of the command, so that content is read after the switch
    // was asked for but without waiting for its editorMode message.
    await new Promise(resolve => setTimeout(resolve));
    return VQ.queryCommandValue('content');
  });
  await outline.told('editorMode');
  expect(between).toContain('a!');
  expect((await outline.names()).filter(name => /mode/i.test(name))).toEqual(['modeChanged', 'editorMode']);
});

test.each(modes)(
  'a view that is left during a search or a snapshot leaves no lock (%s)',
  async (mode, options) => {
    const other = mode === 'outline' ? 'mindmap' : 'outline';
    for (const lock of ['find', 'snapshotStart']) {
      const editor = await OutlinePage.open(browser, root(node('tea')), 'mac', {}, options);
      const isEditable = async () => JSON.parse((await editor.query('stats'))!).isEditable;
      await editor.exec(lock, lock === 'find' ? '["tea"]' : { title: '' });
      // The lock must be seen before the switch; otherwise the last check would hold even if
      // nothing had ever been locked.
      await expect.poll(isEditable, { timeout: 10_000 }).toBe(false);
      await editor.switchTo(other);
      expect(await isEditable(), lock).toBe(true);
    }
  },
);

test('map and outline count the same nodes', async () => {
  const outline = await OutlinePage.open(browser, root(node('a', { _children: [node('a1')] }), node('b')));
  // The outline is open at first, so the count is read in the outline and then in the map. The
  // nodes a, a1 and b make 3: the folded one counts, the root does not.
  for (const mode of ['mindmap', 'outline'] as const) {
    await outline.page.getByText('Nodes: 3', { exact: true }).waitFor();
    await outline.switchTo(mode);
  }
});

test('an outline begins at its top, right after another one and after its map', async () => {
  const rows = root(...Array.from({ length: 60 }, (_, i) => node(`row ${i}`)));
  const outline = await OutlinePage.open(browser, rows);
  const { page } = outline;
  await page.evaluate(() => window.scrollTo(0, 900));
  expect(await page.evaluate(() => scrollY)).toBe(900);
  await outline.setup(rows);
  expect(await page.evaluate(() => scrollY)).toBe(0);
  await outline.switchTo('mindmap');
  // Its central topic stands in the middle.
  expect(await page.evaluate(() => scrollY)).toBeGreaterThan(0);
  await outline.switchTo('outline');
  expect(await page.evaluate(() => scrollY)).toBe(0);
});

test('the theme holds through every switch', async () => {
  const outline = await OutlinePage.open(browser, root(node('a')), 'mac', {}, { outlineModeEnabled: false });
  const background = () => outline.page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  await outline.switchTo('outline');
  // Set once, in the outline. The map and the next outline get no command of their own and must
  // still be dark.
  await outline.exec('darkmode', 'true');
  expect(await background()).toBe('rgb(51, 51, 51)');
  await outline.switchTo('mindmap');
  expect(await outline.page.locator('html').getAttribute('data-theme')).toBe('dark');
  await outline.switchTo('outline');
  expect(await background()).toBe('rgb(51, 51, 51)');
  await outline.exec('darkmode', 'false');
  expect(await background()).toBe('rgb(255, 255, 255)');
});

test('images keep their addresses through new content and a switch; each must have one for an export', async () => {
  const address = (hash: string) => `data:image/png;${hash}`;
  const withImages = (...hashes: string[]) =>
    root(...hashes.map(hash => node(hash, { relatedImage: { hash } })));
  const resources = { resources: [{ hash: 'one', url: address('one') }] };
  const outline = await OutlinePage.open(browser, withImages('early'), 'mac', resources);
  await outline.exec('setResourcesBaseUrlList', [{ hash: 'early', baseUrl: address('early') }]);
  await outline.told('exportOrShareEnabled');

  // A second can now pass on the page's timers without real waiting. "two" has no address during
  // it, since resources names only "one", so an export must not be announced.
  await outline.page.clock.install();
  await outline.setup(withImages('two'), 'mac', resources);
  await outline.page.clock.runFor(1000);
  expect(await outline.names()).not.toContain('exportOrShareEnabled');
  await outline.exec('setResourcesBaseUrlList', [{ hash: 'two', baseUrl: address('two') }]);
  await outline.told('exportOrShareEnabled');
  // "one" is known from setup and "two" from the later command; both must outlive this content and
  // two switches.
  await outline.exec('content', JSON.stringify({ content: vqmlOf(withImages('one', 'two')) }));
  await outline.switchTo('mindmap');
  await outline.switchTo('outline');
  const sources = await outline.page
    .locator('img[data-hash]')
    .evaluateAll(all => all.map(image => image.getAttribute('src')));
  expect(sources).toEqual([address('one'), address('two')]);
});

test('an address that runs reaches the host in no way', async () => {
  // URL parsing drops the leading space and the tab, so a browser reads a javascript: address here
  // although the text does not begin with one.
  const relatedUrl = { type: 'link', url: ' java\tscript:alert(1)' };
  const outline = await OutlinePage.open(browser, root(node('a', { relatedUrl })));
  await outline.write('a');
  expect(await outline.page.locator('.outline__link').count()).toBe(0);
  expect(await outline.query('createlink')).toBeUndefined();
  expect(JSON.stringify(await outline.sent())).not.toContain('script');
  // Shows that messages do arrive, so the check before it was not made on an empty list.
  expect(await outline.sent()).toContainEqual([
    'mindMappingAnalytics',
    { action: 'show_outline', label: '', category: '', dimensions: {} },
  ]);
});

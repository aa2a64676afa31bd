/*
 * Runs the editor page in a real browser and checks how it starts: what it reports to the host,
 * how it answers good and bad payloads, and where its later scripts come from. One browser serves
 * the tests here, and each opens its own page in it. A page has to be initialized before a note is
 * set up in it; the note's content is then read back.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

test('the page starts from its file, tells the app, and takes a note', async () => {
  const editor = await EditorPage.open(browser);
  expect(await editor.notifications('onWebViewLoaded')).toHaveLength(1);
  expect(await editor.initialize()).toBe(true);
  expect(await editor.notifications('editorMode')).toEqual([{ mode: 'semantic', version: '1.0' }]);

  await editor.setup('<vq-note><div>Hello <b>world</b></div></vq-note>');
  await editor.page.locator('#vq-note b').click();
  await editor.page.keyboard.press('End');
  await editor.page.keyboard.type('!');
  expect(await editor.content()).toContain('Hello <b>world!</b>');
});

test('a piece that is fetched on first use comes from the file, too', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const pieces: string[] = [];
  // The listener has to stand before initialize, as requests made earlier are not reported to it.
  editor.page.on('request', request => pieces.push(request.url()));
  await editor.initialize({ components: { counter: true } });
  await editor.setup('<vq-note><div>Hello</div></vq-note>');
  await editor.page.getByText(/^5 /).waitFor();
  expect(pieces.filter(piece => /^file:.*\/async\/.*\.js$/.test(piece))).not.toEqual([]);
});

test('a payload that is no payload leaves the page ready for the next', async () => {
  const editor = await EditorPage.open(browser);
  // Cut-off JSON and empty parts both answer false, and the good payload goes to the same page.
  expect(await editor.call('initializeKordo', '{"rte":')).toBe(false);
  expect(await editor.call('initializeKordo', { rte: {}, env: {} })).toBe(false);
  expect(await editor.initialize()).toBe(true);
  await editor.setup('<vq-note><div>Still here</div></vq-note>');
  expect(await editor.content()).toContain('Still here');
});

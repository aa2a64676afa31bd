/*
 * Runs the built outline script by itself, in a page that holds its container and whatever markup
 * a test puts around it. open builds that page and returns ways to find a row's text, read the
 * current tree and list the messages heard so far. Tests then act through the keyboard, the
 * pointer or the global outline object, and compare the tree in the short notation of shape, in
 * which a folded child stands in brackets.
 */
import path from 'node:path';
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { MindMapNode } from '../../src/mindmap/base/tree/treeRecord';
import { composeWord, launch } from '../browser';
import { androidAgent, closePages, node, root, shape } from './outlinePage';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterEach(() => closePages(browser));
afterAll(() => browser.close());

/** The built script in a page that has nothing else. */
async function open(data: MindMapNode, width = 1000, around = '', userAgent?: string) {
  const page = await browser.newPage({ viewport: { width, height: 600 }, userAgent });
  // Each request gets the same small document, so the localhost address needs no server.
  await page.route('**/*', route =>
    route.fulfill({
      contentType: 'text/html',
      body: `<!doctype html>${around}<div id="tree__container"></div>`,
    }),
  );
  await page.goto('http://localhost/');
  await page.addScriptTag({ path: path.resolve(process.env.DIST ?? 'dist', 'mindmap/outline.js') });
  // Passed as a string because Outline exists only in the page. The subscriptions follow the
  // constructor, so heard does not hold what was sent during construction.
  await page.evaluate(`{
    window.heard = [];
    window.outline = new Outline({ data: ${JSON.stringify(data)} });
    for (const name of ['nodeClicked', 'toolbarStatus', 'mindMappingAnalytics'])
      outline.subscribe(name, info => heard.push([name, info]));
  }`);
  const text = (id: string) => page.locator(`[id="${id}"] > .outline__item .outline__node-content`);
  await text('1').waitFor();
  return {
    page,
    text,
    tree: () => page.evaluate<MindMapNode>('outline.getData()'),
    heard: async (name: string) =>
      (await page.evaluate<[string, unknown][]>('heard'))
        .filter(([each]) => each === name)
        .map(([, info]) => info),
  };
}

test('names are plain words, held as their markup', async () => {
  // The html field disagrees with the plain name. It must neither show as bold nor be left in the
  // saved tree.
  const stale = node('c', { html: '<p><strong>c</strong></p>' });
  const { page, text, tree } = await open(
    root(node('a', { name: 'a &amp; &lt;b&gt;' }), node('b', { name: '<br>' }), stale),
  );
  expect([await text('a').textContent(), await text('b').textContent()]).toEqual(['a & <b>', '']);
  await text('c').click();
  for (const key of ['Control+a', 'Control+b']) await page.keyboard.press(key);
  expect(await page.locator('strong, [name="SelectedMenuContainer"]').count()).toBe(0);
  // Control+a had selected the whole name; typing over that selection would have replaced "c". The
  // line break typed next begins a new node, "d".
  await page.keyboard.press('Escape');
  await page.keyboard.type('<i>\nd');
  expect(shape(await tree())).toBe('Root(a &amp; &lt;b&gt; <br> c&lt;i&gt; d)');
  expect(JSON.stringify(await tree())).not.toContain('html');
});

test('its page hears of each node that is edited, in its own forms', async () => {
  const { page, text, tree, heard } = await open(root(node('a'), node('b')));
  await text('a').click();
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await text('a').click({ button: 'right' });
  // Enter adds the third child, whose id is made at run time and so is read from the tree. With
  // the root, a and b it brings the amount to 4.
  expect(await heard('nodeClicked')).toEqual(['a', 'b', (await tree()).children![2].id, 'a']);
  expect(
    await page.evaluate('[outline.nodeIncludeLink(), nodeAmount, outline.getRightClickState()]'),
  ).toEqual([false, 4, '{"type":"childNode","status":"edit"}']);
  expect(await heard('mindMappingAnalytics')).toContainEqual({ action: 'node_statistics', label: '4' });
  expect(JSON.stringify(await heard('toolbarStatus'))).not.toMatch(/RichText|Icon|Image/);
  await expect
    .poll(() => page.evaluate('sessionStorage.img'), { timeout: 10_000 })
    .toMatch(/^data:image\/png/);
});

test('the keys cut and paste, and delete no folded node', async () => {
  const { page, text, tree } = await open(root(node('a', { _children: [node('a1')] }), node('b')));
  await text('a').click();
  // After the cut, "a" is empty, and Backspace would remove an empty row; this one stays because
  // it holds the folded a1. The paste then lands behind "b", giving "ba".
  for (const key of ['Control+a', 'Control+x', 'Backspace', 'ArrowDown', 'Control+v'])
    await page.keyboard.press(key);
  await expect.poll(async () => shape(await tree())).toBe('Root([a1] ba)');
});

test('tools without room open under the pointer; a link stands behind its text', async () => {
  const { page, text, tree } = await open(
    root(node('a', { relatedUrl: { type: 'note', url: 'u' } }), node('b')),
    600,
  );
  await text('b').click();
  await page.keyboard.type('!');
  await page.getByText('»').hover();
  await page.click('.outline__more-tools [data-id="delete"]');
  expect(shape(await tree())).toBe('Root(a)');
  // One undo brings the row back with the typed "!", so the deletion is a step apart from the
  // typing.
  await page.click('[data-id="undo"]');
  expect(shape(await tree())).toBe('Root(a b!)');

  const badge = page.getByLabel('note link');
  expect((await badge.boundingBox())!.x).toBeGreaterThan((await text('a').boundingBox())!.x);
  await badge.hover();
  await page.getByText('Delete').click();
  expect((await tree()).children![0]).not.toHaveProperty('relatedUrl');
});

test('who turns from a field of the page to a row writes there', async () => {
  const { page, text, tree } = await open(root(node('a'), node('b')), 1000, '<input id="title">');
  // "a" comes twice in a row, so the second time the click must take the focus back for a row that
  // was already the last one edited.
  for (const id of ['b', 'a', 'a']) {
    await page.fill('#title', 'Title');
    await text(id).click();
    await page.keyboard.type('!');
  }
  expect([await page.inputValue('#title'), shape(await tree())]).toEqual(['Title', 'Root(a!! b!)']);
});

test('on a busy Android phone, whoever holds Backspace keeps the text behind the caret', async () => {
  const { page, text, tree } = await open(root(node('a'), node('b', { name: 'bc' })), 390, '', androidAgent);
  await page.evaluate(() => {
    const { setTimeout } = window;
    // Delays each timer by a further 60 ms, so that key repeats overtake work the outline has put
    // off.
    window.setTimeout = ((run: TimerHandler, delay = 0) => setTimeout(run, delay + 60)) as typeof setTimeout;
  });
  const keyboard = await page.context().newCDPSession(page);
  // Code 229 is what Android keyboards commonly report, so the key cannot be recognised as
  // Backspace; the deletion arrives through the command.
  const key = { windowsVirtualKeyCode: 229, key: 'Unidentified' };
  const holdBackspace = async () => {
    // Nine deletions are more than the one or two letters there are. The surplus must stop before
    // "bc".
    for (let i = 0; i < 9; i++)
      await keyboard.send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        ...key,
        commands: ['deleteBackward'],
      });
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  };
  await text('a').click();
  await holdBackspace();
  for (const word of ['w', 'wo']) await composeWord(keyboard, word);
  await keyboard.send('Input.insertText', { text: 'wo' });
  await holdBackspace();
  await expect.poll(async () => shape(await tree())).toBe('Root(bc)');
});

test.each([
  ['a desktop', undefined],
  ['Android', androidAgent],
])('on %s, what the page around it pastes comes behind the word that is being composed', async (_, agent) => {
  const { page, text, tree } = await open(root(node('a', { name: '' })), 390, '', agent);
  await text('a').click();
  const keyboard = await page.context().newCDPSession(page);
  // The composition is left open, so the paste arrives in the middle of it: "s" has to follow
  // "word" without breaking it up.
  for (const word of ['w', 'word']) await composeWord(keyboard, word);
  await page.evaluate("outline.handlePaste('<p>s</p>')");
  await expect.poll(async () => shape(await tree())).toBe('Root(words)');
});

/*
 * Checks the outline's layout and styling on the rendered page, by measured boxes and computed
 * styles. One browser serves the whole run, while each test opens pages of its own through
 * OutlinePage and the hook after it closes them. Positions are in CSS pixels and depend on the
 * viewport, so some tests shrink it before measuring.
 */
import type { Browser, Locator } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser';
import { closePages, node, OutlinePage, root } from './outlinePage';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterEach(() => closePages(browser));
afterAll(() => browser.close());

/**
 * An element that is not visible has a null box, so reading a side of the result throws and fails
 * the test.
 */
const box = async (element: Locator) => (await element.boundingBox())!;

test.each(['android', 'mac'])('each level stands 40 pixels further in on %s', async platform => {
  const outline = await OutlinePage.open(browser, root(node('a', { children: [node('a1')] })), platform);
  const lefts = await Promise.all(['1', 'a', 'a1'].map(async id => (await box(outline.row(id))).x));
  // Measured from the root's row, so the page's own margin does not count: lefts of 60, 100 and
  // 140 would give 0, 40 and 80.
  expect(lefts.map(left => left - lefts[0])).toEqual([0, 40, 80]);
});

test('in full screen the outline moves to 40 pixels from the edge, and back', async () => {
  const { page } = await OutlinePage.open(browser, root(), 'mac');
  const left = async () => (await box(page.locator('.outline__app'))).x;
  await page.evaluate(() => document.documentElement.requestFullscreen());
  // Polled, since the layout may still be settling when the full-screen request resolves.
  await expect.poll(left).toBe(40);
  await page.evaluate(() => document.exitFullscreen());
  await expect.poll(left).toBe(60);
});

test("a format in the node's menu says its name under the pointer", async () => {
  const outline = await OutlinePage.open(browser, root(node('a')));
  await outline.write('a');
  await outline.page.click('.outline__node-menu-entrance');
  const bold = outline.page.getByRole('button', { name: '加粗' });
  const bubble = () => bold.evaluate(button => getComputedStyle(button, '::after').content);
  // A pseudo-element that is not generated has the computed content "none", so this proves the
  // bubble is absent before the hover.
  expect(await bubble()).toBe('none');
  await bold.hover();
  expect(await bubble()).toContain('加粗');
});

test("the toolbar's popover closes after its action, and opens again", async () => {
  const outline = await OutlinePage.open(browser, root(node('a')));
  const insertLink = outline.page.locator('.outline__insertion').first();
  await outline.write('a');
  for (let round = 0; round < 2; round++) {
    // Without this, the second round's wait would be met at once by the notification left from the
    // first.
    await outline.forget();
    await outline.page.click('#outline-toolbar #link');
    await insertLink.click();
    await outline.told('editRelatedUrl');
    await insertLink.waitFor({ state: 'hidden' });
  }
});

test("near the window's edge a link's card ends with its row", async () => {
  const link = node('c', { relatedUrl: { type: 'link', url: 'https://example.com/a/long/address' } });
  const tree = root(node('a', { children: [node('b', { children: [link] })] }));
  const outline = await OutlinePage.open(browser, tree);
  await outline.page.setViewportSize({ width: 440, height: 600 });
  await outline.row('c', '.outline__link').hover();
  const card = await box(outline.row('c', '.outline__link-card'));
  const row = await box(outline.row('c'));
  // With 0 digits the two right edges may differ by less than half a pixel, which absorbs
  // fractional layout.
  expect(card.x + card.width).toBeCloseTo(row.x + row.width, 0);
});

test('a deep level keeps room for its text on a phone', async () => {
  let tree = node('deepest');
  // Builds from the inside out: n0 holds the deepest node and n11 ends up under the root. The
  // deepest is thus 13 levels in, and at 40 pixels each it would start 520 pixels in, past the
  // phone's 390.
  for (let level = 0; level < 12; level++) tree = node(`n${level}`, { children: [tree] });
  const outline = await OutlinePage.open(browser, root(tree), 'android');
  expect((await box(outline.row('deepest', '.outline__text'))).width).toBeGreaterThan(80);
});

test("the colours of the node's menu stay in a narrow window", async () => {
  const outline = await OutlinePage.open(browser, root(node('a')));
  await outline.page.setViewportSize({ width: 560, height: 480 });
  await outline.write('a');
  await outline.page.click('.outline__node-menu-entrance');
  await outline.page.getByText('文字颜色').click();
  const { x, width } = await box(outline.page.locator('.outline__node-colours'));
  expect(x + width).toBeLessThanOrEqual(560);
});

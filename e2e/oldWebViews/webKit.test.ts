/** WebKit tells of edits in ways of its own. The page gets here what it was seen to get there. */
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { DravoShellPage, lines, note } from '../dravo/dravoShellPage.ts';
import { EditorPage } from '../kordo/editorPage.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

function actAsWebKit(): void {
  Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' });
  const run = document.execCommand.bind(document);
  document.execCommand = (name, ...rest) => {
    const inputType = name === 'bold' ? 'formatBold' : name;
    const event = new InputEvent('beforeinput', { inputType, bubbles: true, cancelable: true });
    return document.activeElement!.dispatchEvent(event) && run(name, ...rest);
  };
}

/** Nothing follows from the event but what the page does. True: it has kept the browser from acting. */
const announce = (page: Page, inputType: string, data: string | null = null) =>
  page.evaluate(
    ([value, text]) => {
      const event = new InputEvent('beforeinput', { data: text, bubbles: true, cancelable: true });
      // The constructor drops the types that only WebKit knows.
      return !document.activeElement!.dispatchEvent(Object.defineProperty(event, 'inputType', { value }));
    },
    [inputType, data],
  );

const words = (saved = '') => saved.replace(/<b>/g, '!').match(/(?<=>)[^<]+/g);

test.each<[string, (page: Page) => Promise<unknown>, string[]]>([
  ['the key for bold', page => page.keyboard.press('Control+b'), ['!one', '!two']],
  ['text without a key', page => announce(page, 'insertText', 'X'), ['one', 'X']],
  ['the start of a composition', page => announce(page, 'deleteByComposition'), ['one', 'two']],
])("%s in Dravo's selected cells", async (_, act, expected) => {
  const dravo = await DravoShellPage.open(browser, { before: actAsWebKit });
  await dravo.show(`<table><tr><td>${lines('one')}</td><td>${lines('two')}</td></tr></table>`);
  await dravo.page.getByText('one').click();
  await dravo.page.getByText('two').click({ modifiers: ['Shift'] });
  await expect.poll(() => dravo.page.locator('td.selected').count()).toBe(2);
  await act(dravo.page);
  expect(words(await dravo.saved())).toEqual(expected);
});

test('a composition over two lines begins in one, which the editors have joined themselves', async () => {
  const content = `<h1>one</h1>${lines('two')}`;
  const dravo = await DravoShellPage.open(browser);
  await dravo.show(content);
  const kordo = await EditorPage.open(browser);
  await kordo.initialize();
  await kordo.setup(note(content));
  for (const [page, saved] of [
    [dravo.page, () => dravo.saved()],
    [kordo.page, async () => (await kordo.content()).replace(/^.*?<vq-note/s, '')],
  ] as const) {
    await page.getByText('two').click();
    for (const key of ['End', 'ArrowLeft', 'ArrowLeft']) await page.keyboard.press(key);
    await page.getByText('one').click({ modifiers: ['Shift'] });
    await expect.poll(() => announce(page, 'deleteByComposition')).toBe(true);
    expect(words(await saved())).toEqual(['onewo']);
  }
});

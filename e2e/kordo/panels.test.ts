/** Whatever opens in a long, scrolled note opens in the window, and the page stays where one reads. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { formula } from './kordoBlocks.ts';

const lines = (from: number) =>
  Array.from({ length: 60 }, (_, i) => `<div>line ${from + i} of a long note</div>`).join('');
const code = `<div style="--vq-codeblock:true;"><div>let code</div></div>`;
/**
 * Sixty lines on either side of "here" let the page scroll both ways, so a panel that opened at
 * the note's start or end would show up as a jump.
 */
const note = `<vq-note>${lines(0)}<div>here</div>${code}${formula('x^2')}${lines(60)}</vq-note>`;

const browser = await launch();
let editor: EditorPage;
let page: Page;
/**
 * Dialogs can lie over one another; the last one in the document is taken as the one just opened.
 */
const panel = () => page.locator('[role="dialog"]').last();

beforeAll(async () => {
  editor = await EditorPage.open(browser, 'win');
  page = editor.page;
  await editor.initialize();
});
afterAll(() => browser.close());

const press = (selector: string) => page.locator(selector).first().click();
const openers: Record<string, () => Promise<unknown>> = {
  'the blocks to insert, by "/"': () => page.keyboard.type('/'),
  'the blocks to insert, by the toolbar': () => page.getByRole('button', { name: 'Insert block' }).click(),
  'a new link': () => editor.call('execCommand', 'createlink'),
  'a web bookmark': () => editor.call('execCommand', 'bookmark'),
  'a new formula': () => editor.call('execCommand', 'mathblock'),
  'a formula that is there': () => press('vq-mathblock .katex'),
  'a text to encrypt': async () => {
    // Encrypting needs a selected text. The caret is at the line's end by now, so this selects
    // "here".
    await page.keyboard.press('Shift+Home');
    await editor.call('execCommand', 'crypt');
  },
  'the languages of code': async () => {
    await page.getByText('let code').hover();
    await page.locator('.cm-tools [aria-haspopup="dialog"]').first().click();
  },
  'a video': () => editor.call('execCommand', 'onlinevideo'),
  'a date': () => editor.call('execCommand', 'date'),
};

test.each(Object.keys(openers))('%s', async name => {
  await editor.setup(note, { editable: true });
  await page.getByText('here', { exact: true }).click();
  await page.keyboard.press('End');
  const scrolled = () => page.evaluate(() => document.documentElement.scrollTop);
  const before = await scrolled();
  // Without a scrolled page the comparison further down would hold for a panel that jumps to the
  // top as well.
  expect(before).toBeGreaterThan(500);
  await openers[name]();
  await panel().waitFor();
  // The box is measured once the panel has become fully opaque, not while it still fades in.
  await page.waitForFunction(() => {
    const open = [...document.querySelectorAll('[role="dialog"]')].pop()!;
    return getComputedStyle(open).opacity === '1';
  });
  const box = (await panel().boundingBox())!;
  expect(Math.abs((await scrolled()) - before)).toBeLessThan(5);
  expect(box.y).toBeGreaterThan(0);
  expect(box.y + box.height).toBeLessThan(801);
});

test.each([
  ['the form of a link', '<a href="http://a.test/">a page</a>', 'a page', 'Edit'],
  [
    'the calendar of a date',
    '<span style="--vq-timestamp: 1700000016148; --vq-type: date;">2023-11-14</span>',
    'Nov 14,2023',
    '',
  ],
])('at the lower end of the window, %s leaves in sight what it is about', async (_, markup, text, next) => {
  await editor.setup(`<vq-note>${lines(0)}<div>${markup}</div>${lines(60)}</vq-note>`, { editable: true });
  const subject = page.getByText(text, { exact: true });
  const place = () => subject.evaluate(element => element.getBoundingClientRect().bottom);
  await expect
    .poll(async () => {
      // Scrolls by what is left: a lower edge at 1500 moves the page by 720. It is polled because
      // heights can change as lines come into view, so one scroll may miss the mark.
      await page.evaluate(by => scrollBy(0, by), (await place()) - 780);
      return Math.abs((await place()) - 780);
    })
    .toBeLessThan(2);
  await subject.click();
  // A link needs a further press on "Edit" before its form opens; the date's empty entry skips
  // that, as the click itself opens the calendar.
  if (next) await page.getByRole('button', { name: next, exact: true }).click();
  await panel().locator('input').first().waitFor();
  await expect.poll(() => panel().evaluate(open => getComputedStyle(open).opacity)).toBe('1');
  expect(Math.abs((await place()) - 780)).toBeLessThan(5);
  const [{ y, height }, box] = [(await panel().boundingBox())!, (await subject.boundingBox())!];
  // The panel's lower edge may reach the subject's upper edge, give or take a pixel. Only a panel
  // placed above the subject passes.
  expect(y + height).toBeLessThan(box.y + 1);
});

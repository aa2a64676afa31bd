import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launch } from '../kordo/editorPage';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await launch();
  page = await browser.newPage({ viewport: { width: 420, height: 800 } });
  await page.addInitScript(() => {
    Object.assign(window, { noteEditor: { onWebViewLoaded() {}, handlePageEvent() {} } });
  });
  await page.goto(pathToFileURL(path.resolve(process.env.DIST ?? 'dist', 'dravo-android.html')).href);
});
afterAll(() => browser?.close());

const call = (operation: string, ...args: unknown[]) =>
  page.evaluate(([name, values]) => (window as any).VQ[name](...values), [operation, args] as const);
const saved = async () => JSON.parse(await call('queryCommandValue', 'content')).value;
const setup = (contentClass: string, content: string) =>
  call('setup', {
    note: { title: 'Note', guid: 'n1', contentClass },
    rte: { vqml: `<vq-note>${content}</vq-note>`, locale: 'en' },
    preferredEditor: 'dravo',
    enabledApps: ['wj'],
    lockDefaultApp: true,
    defaultApp: 'wj',
  });

test('a contact card is edited in its fields, and a note after it as a note', async () => {
  const company = '<div style="-corvanta-editable:field;x-corvanta:contact-org;">';
  await setup('corvanta.contact.1', `<h1>Ann</h1>${company}Old</div>`);
  await page.getByTitle('Add Company').click();
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('Old');
  await page.keyboard.type('Bakery & Co');
  await page.keyboard.press('Enter');
  expect(await saved()).toContain(`<vq-note><h1>Ann</h1>${company}Bakery &amp; Co</div></vq-note>`);

  await setup('', '<div>plain</div>');
  await page.locator('vq-note').getByText('plain').waitFor();
  expect(await page.getByText('Bakery').count()).toBe(0);
  expect(await saved()).toContain('<vq-note><div>plain</div></vq-note>');
});

import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { DravoShellPage, note } from './dravoShellPage.ts';

let browser: Browser;
let dravo: DravoShellPage;

beforeAll(async () => {
  browser = await launch();
  dravo = await DravoShellPage.open(browser, { viewport: { width: 420, height: 800 } });
});
afterAll(() => browser?.close());

const setup = (contentClass: string, content: string) =>
  dravo.call('setup', {
    note: { title: 'Note', guid: 'n1', contentClass },
    rte: { vqml: note(content), locale: 'en' },
    preferredEditor: 'dravo',
    enabledApps: ['wj'],
    lockDefaultApp: true,
    defaultApp: 'wj',
  });

test('a contact card is edited in its fields, and a note after it as a note', async () => {
  const { page } = dravo;
  const company = '<div style="-corvanta-editable:field;x-corvanta:contact-org;">';
  await setup('corvanta.contact.1', `<h1>Ann</h1>${company}Old</div>`);
  await page.getByTitle('Add Company').click();
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('Old');
  await page.keyboard.type('Bakery & Co');
  await page.keyboard.press('Enter');
  expect(await dravo.saved()).toBe(`<h1>Ann</h1>${company}Bakery &amp; Co</div>`);

  await setup('', '<div>plain</div>');
  await page.locator('vq-note').getByText('plain').waitFor();
  expect(await page.getByText('Bakery').count()).toBe(0);
  expect(await dravo.saved()).toBe('<div>plain</div>');
});

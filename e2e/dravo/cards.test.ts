/*
 * Edits contact cards in the shell page with real keys and compares the saved note with the
 * expected markup. Browser and page are opened once and shared, and `setup` replaces the note on
 * that page. So what a test leaves behind must disappear with the next `setup`, which the first
 * test checks when it goes from a card to a plain note.
 */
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
// If the launch fails, this hook still runs with `browser` unset.
afterAll(() => browser?.close());

/**
 * `contentClass` decides how the note is edited: the contact class gives a card with fields, the
 * empty one a plain note.
 */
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
  // Typing has to wait until the old value is selected, or it would not replace it.
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('Old');
  await page.keyboard.type('Bakery & Sons');
  // Takes away the last word, `Sons`, and leaves `Bakery & ` for `Co` to complete. The Enter after
  // that must add no line to the value.
  await page.keyboard.press('Control+Backspace');
  await page.keyboard.type('Co');
  await page.keyboard.press('Enter');
  expect(await dravo.saved()).toBe(`<h1>Ann</h1>${company}Bakery &amp; Co</div>`);

  await setup('', '<div>plain</div>');
  await page.locator('vq-note').getByText('plain').waitFor();
  expect(await page.getByText('Bakery').count()).toBe(0);
  expect(await dravo.saved()).toBe('<div>plain</div>');
});

test('the Tab key goes from each value of a card to the next, forth and back', async () => {
  const { page } = dravo;
  const card = (...[company, phone, mail, remark]: string[]) =>
    `<div style="-corvanta-editable:field;x-corvanta:contact-org;">${company}</div>` +
    `<div style="-corvanta-editable:phone;x-corvanta:phone;"><span style="x-corvanta:value">${phone}</span></div>` +
    `<div style="-corvanta-editable:email;x-corvanta:email;"><span style="x-corvanta:value">${mail}</span></div>` +
    `<div style="-corvanta-editable:textarea;x-corvanta:note-body;"><div>${remark}</div></div>`;
  await setup('corvanta.contact.1', card('Old', '123', 'a@b.c', 'friend'));
  await page.getByTitle('Add Company').click();
  for (const [key, text] of [
    ['Tab', '456'],
    ['Tab', 'd@e.f'],
    ['Tab', 'colleague'],
    ['Shift+Tab', 'g@h.i'],
    ['Shift+Tab', '789'],
  ]) {
    await page.keyboard.press(key);
    // Must select the value of the current field alone; otherwise the text typed next would wipe
    // out its neighbours.
    await page.keyboard.press('Control+a');
    await page.keyboard.type(text);
  }
  expect(await dravo.saved()).toBe(card('Old', '789', '<a href="mailto:g@h.i">g@h.i</a>', 'colleague'));
});

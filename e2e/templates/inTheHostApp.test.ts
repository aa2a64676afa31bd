/*
 * Runs the whole host app with a real browser and takes templates through it, from a saved note to
 * the applied copy and from the list to a preview and back. One app and one browser serve both
 * tests, and each test closes its own context or tab. Controls and dialogs are found in the outer
 * page, the editor and the gallery in its iframe, and a preview in a frame inside that one.
 */
import { readFileSync } from 'node:fs';
import { afterAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { startHostApp } from '../hostApp.ts';

/**
 * Awaited at the top level, so both are running before a test is registered.
 */
const [app, browser] = [await startHostApp(), await launch()];
afterAll(async () => {
  await browser.close();
  app.stop();
});

test('an own template is renamed and shared, and outlives its note with its pictures', async () => {
  const picture = readFileSync('host/samples/resources/4ae50241a9283d84effd18ff2af53db6');
  const hash = await app.notes.addResource(picture);
  const mime = 'image/png';
  // The type is encoded because its slash would otherwise stand bare in the query: "image%2Fpng".
  const url = `/resources/${hash}?type=${encodeURIComponent(mime)}`;
  const { guid } = await app.notes.create({
    title: 'Journey',
    vqml: `<vq-note><div>Pack</div><div><vq-media type="${mime}" hash="${hash}"/></div></vq-note>`,
    resources: { [hash]: { hash, mime, filename: 'hills.png', filesize: picture.length, url } },
  });
  const context = await browser.newContext({ viewport: { width: 1500, height: 900 } });
  // The test reads the shared address from the clipboard further down, which needs the permission.
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const tab = await context.newPage();
  const page = tab.frameLocator('iframe');
  const dialog = tab.getByRole('dialog');
  await tab.goto(`${app.address}#${guid}`);
  await page.locator('vq-note').getByText('Pack').waitFor();
  await tab.getByRole('button', { name: 'Save as template' }).click();
  await dialog.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => tab.locator('.bridge').innerText()).toContain('success_template_converted');
  // The template is there: nothing is left to cancel.
  await expect.poll(() => dialog.getByRole('button').allInnerTexts()).toEqual(['Close', 'Undo']);
  // The note goes before its template is used, so what follows can't lean on the note.
  await app.notes.remove(guid);

  await tab.getByRole('combobox', { name: 'Program' }).selectOption('templates');
  await page.getByRole('tab', { name: 'My templates' }).click();
  // Locators are looked up at each use, so the same helper finds the entry under its old title
  // and, after renaming, under the new one.
  const item = (title: string) => page.getByRole('listitem').filter({ hasText: title });
  const choose = async (title: string, entry: string) => {
    await item(title).getByRole('button', { name: 'More Options' }).click();
    await dialog.getByRole('button', { name: entry }).click();
  };
  await choose('Journey', 'Rename');
  await dialog.getByRole('textbox').fill('Camping');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await choose('Camping', 'Share');
  await dialog.getByText('has been copied').waitFor();
  const address = await tab.evaluate(() => navigator.clipboard.readText());
  // Asked for outside the tab, so the address itself has to deliver the text.
  expect(await (await context.request.get(address)).text()).toContain('Pack');
  await dialog.getByRole('button', { name: 'Close' }).click();
  await choose('Camping', 'Apply');
  const shown = page.locator('vq-note img').first();
  // The natural width stays 0 until a picture has really loaded, so a broken image fails here
  // although its element exists.
  await expect.poll(() => shown.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
  await context.close();
});

test('on a phone “Back” leads from a template to the list that it was chosen in', async () => {
  const tab = await browser.newPage();
  await tab.goto(app.address);
  await tab.getByRole('combobox', { name: 'Program' }).selectOption('templates');
  await tab.getByRole('combobox', { name: 'Size' }).selectOption('phone');
  const page = tab.frameLocator('iframe');
  const template = page.getByRole('button', { name: /Memo/ });
  const preview = page.frameLocator('iframe').getByRole('heading', { name: 'Proposal' });
  await page.getByRole('button', { name: 'More' }).first().click();
  await template.click();
  await preview.waitFor();
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  // No "More" is pressed this time: the click succeeds only if "Back" led to the opened list
  // rather than to the start.
  await template.click();
  await preview.waitFor();
  await tab.close();
});

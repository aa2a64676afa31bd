/*
 * Answers the requests of the embedding example from files on disk instead of a server, writes in
 * the note inside its iframe, and expects to find the text again after a reload.
 */
import { afterAll, expect, test } from 'vitest';
import { launch } from './browser.ts';

const browser = await launch();
afterAll(() => browser.close());

test('the example of the guide opens a note, takes an edit and saves it', async () => {
  const page = await browser.newPage();
  await page.route('http://localhost/**', route => {
    const { pathname } = new URL(route.request().url());
    return route.fulfill({
      path: pathname === '/' ? 'docs/embedding-example.html' : (process.env.DIST ?? 'dist') + pathname,
    });
  });
  await page.goto('http://localhost/');
  const note = page.frameLocator('iframe').locator('vq-note');
  await note.getByText('Hello').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' world');
  // The reload has to wait for the save, or it would bring back the old text.
  await expect.poll(() => page.evaluate(() => localStorage.note)).toContain('Hello world');
  await page.reload();
  await note.getByText('Hello world').waitFor();
});

/** What an editor owes its host, in any order of calls and keys. `SEEDS=7,8` runs other rows. */
import { afterAll, describe, expect, test } from 'vitest';
import { builtPage, launch } from '../browser.ts';
import { Row } from './Row.ts';
import { Dravo, Kordo } from './textEditors.ts';
import { MindMap, Outline } from './treeEditors.ts';

/**
 * "7,8" becomes the numbers 7 and 8, and each of them is a test for each editor.
 */
const seeds = (process.env.SEEDS ?? '1,2,3,4,5,6').split(',').map(Number);
const browser = await launch();
afterAll(() => browser.close());

describe.each(Object.entries({ Kordo, Dravo, MindMap, Outline }))('%s', (_, Adapter) => {
  test('keeps its words from a browser that translates pages', async () => {
    const page = await browser.newPage();
    // This adapter is made only to learn the name of the built page, and the editor is never
    // started.
    await page.goto(builtPage(new Adapter(page, false).file));
    expect(await page.evaluate(() => document.documentElement.translate)).toBe(false);
    await page.close();
  });

  test.each(seeds)('keeps its promises in row %i', { timeout: 120_000 }, async seed => {
    // Odd seeds run as a phone with touch and a narrow window, even ones as a desktop. The default
    // seeds give three of each.
    const isPhone = seed % 2 === 1;
    const viewport = isPhone ? { width: 420, height: 800 } : { width: 1200, height: 800 };
    const page = await browser.newPage({ viewport, hasTouch: isPhone });
    // Well below the limit of the test, so a step that hangs fails by itself and the row can still
    // be reported.
    page.setDefaultTimeout(10_000);
    await page.addInitScript(() => {
      const told: string[] = [];
      const handlePageEvent = (name: string) => told.push(name);
      Object.assign(window, { told, noteEditor: { onWebViewLoaded() {}, handlePageEvent } });
    });
    const editor = new Adapter(page, isPhone);
    const row = new Row(editor, seed);
    try {
      await page.goto(builtPage(editor.file));
      await editor.start();
      await row.run(25);
    } catch (error) {
      // The seed and the steps so far are enough to repeat the row with `SEEDS`.
      (error as Error).message += `\nSeed ${seed}, after: ${row.done.join('; ')}`;
      throw error;
    } finally {
      await page.close();
    }
  });
});

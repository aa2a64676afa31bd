/** Who opens or closes a form, a menu or a field and types at once writes where that leads, however busy the page is. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';
import { media, resources, showNote } from './kordoMedia.ts';

const browser = await launch();
/**
 * All tests share this page, so each begins by putting in a note of its own.
 */
let editor: EditorPage;
let page: Page;

beforeAll(async () => {
  editor = await EditorPage.open(browser, 'win', { viewport: { width: 1400, height: 900 } });
  page = editor.page;
  await editor.initialize();
});
afterAll(() => browser.close());

/** What is done and the letter behind it both wait for the page, so that no timer comes between them. */
async function typeBehind(...acts: (() => Promise<void>)[]): Promise<void> {
  // The wait begins before the script runs, or its message could be missed.
  const isBusy = page.waitForEvent('console');
  const work = page.evaluate(() => {
    // The message goes out before the loop and tells that the page's thread is now taken.
    console.log('busy');
    // The loop holds the thread for 200 ms. Neither timers nor key events are handled meanwhile,
    // so the input piles up behind it.
    for (const end = performance.now() + 200; performance.now() < end; );
  });
  await isBusy;
  // The acts and the "x" are sent in this order without waiting for one another. Awaiting an act
  // first would let the page finish it, and its timers, before the letter came.
  await Promise.all([work, ...acts.map(act => act()), page.keyboard.press('x')]);
}

const heads = JSON.stringify([{ text: 'A', style: {}, cellStyle: {} }]).replaceAll('"', '&quot;');
const table = `<table style="--vq-headInfos:${heads};--vq-type:smarttable;"><tbody><tr><td><p>cell</p></td></tr></tbody></table>`;
/**
 * Three places to return to: the tests expect "teax", "cellx" or "codex", depending on where the
 * caret was before.
 */
const note = `<vq-note><div>tea</div>${table}${codeBlock('code')}</vq-note>`;

/**
 * The space before `:focus` matters: it asks for a focused element inside the place, not the place
 * itself.
 */
const focused = (place: string) => page.locator(`${place} :focus`).waitFor();
const inText = () => page.getByText('tea', { exact: true }).click();
/**
 * The text is clicked first so that the caret has a place to come back to, and the focus is
 * awaited so that the closing key finds the dialog.
 */
const run = (command: string) => async () => {
  await inText();
  await editor.call('execCommand', command);
  await focused('[role=dialog]');
};
const rename = async () => {
  await page.getByText('cell').click();
  await page.locator('[data-column="0"]').dblclick();
  await focused('[role=dialog]');
};
const retype = (type: string) => async () => {
  await page.getByText('cell').click();
  await page.locator('[data-column="0"]').getByRole('button').click();
  await page.getByRole('combobox', { name: 'Column Datatype' }).click();
  await page.getByRole('option', { name: type }).click();
};

test.each<[what: string, key: string, open: () => Promise<unknown>, written: string]>([
  ['the name of a column', 'Escape', rename, 'cellx'],
  ['the name of a column', 'Enter', rename, 'cellx'],
  ['the type of a column', 'Escape', retype('Number'), 'cellx'],
  [
    'whether a column may lose its text',
    'Escape',
    async () => {
      // The click on "tea" comes after the new type was chosen and brings up the question. Even
      // so, the letter is expected in the cell, not in "tea".
      await retype('People')();
      await inText();
      await page.locator('dialog').waitFor();
    },
    'cellx',
  ],
  ['the address of a link', 'Escape', run('createlink'), 'teax'],
  ['a formula', 'Escape', run('mathblock'), 'teax'],
  [
    'a pass phrase',
    'Enter',
    async () => {
      // The word is selected so that the command has text to enclose; the "x" must then stand
      // right behind the closing tag.
      await page.getByText('tea', { exact: true }).dblclick();
      await editor.call('execCommand', 'crypt');
      await focused('[role=dialog]');
      for (const field of await page.locator('[type=password]').all()) await field.fill('secret');
    },
    '</vq-crypt>x<',
  ],
  [
    'a search',
    'Escape',
    async () => {
      await inText();
      await page.locator('[data-cmd=searchAndReplace]').click();
      await focused('search');
    },
    'teax',
  ],
  [
    'the language of code',
    'Escape',
    async () => {
      await page.getByText('code', { exact: true }).click();
      await page.locator('.cm-tools [aria-haspopup=dialog]').first().click();
      await focused('[role=dialog]');
    },
    'codex',
  ],
])('after %s, closed by %s', async (_, key, open, written) => {
  await editor.setup(note, { editable: true });
  // Opening is done at leisure; only the closing key and the letter meet the busy page.
  await open();
  await typeBehind(() => page.keyboard.press(key));
  await expect.poll(() => editor.content()).toContain(written);
});

test('the name of a file has the letter that comes right behind the press on “Rename”', async () => {
  await showNote(editor, media('pdf'));
  await page.getByText('After').click();
  await page.locator('.resource-title').hover();
  // The mouse is brought over the button beforehand, since hovering and `click` wait for answers
  // from the page, which it can't give while busy. Bare presses and releases need no such check.
  await page.getByRole('button', { name: 'Rename', exact: true }).hover();
  await typeBehind(
    () => page.mouse.down(),
    () => page.mouse.up(),
  );
  await expect.poll(() => page.locator('.file-block input').inputValue()).toBe('ax');
});

test('a letter replaces the picture that was pressed just before, also in a note that had lost the focus', async () => {
  await editor.setup(`<vq-note><div>tea</div>${media('picture')}</vq-note>`, {
    editable: true,
    resources: [resources.picture],
  });
  await page.locator('#vq-note img').click();
  // Blurring leaves the mouse where the click put it, so the next press hits the picture again.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await typeBehind(
    () => page.mouse.down(),
    () => page.mouse.up(),
  );
  // The "x" stands in a line of its own where the picture was, and "tea" is untouched.
  await expect.poll(() => editor.content()).toMatch(/>tea<\/div><div[^>]*>x<\/div>/);
});

test('the letter behind a Backspace at the note’s start goes into the title, as the next ones do', async () => {
  await editor.setup('<vq-note><div>tea</div></vq-note>', { editable: true, title: 'Note' });
  await inText();
  // At the very start Backspace has no letter before it to delete, so "tea" stays whole while
  // "Note" becomes "Notex".
  await page.keyboard.press('Home');
  await typeBehind(() => page.keyboard.press('Backspace'));
  await expect.poll(() => page.locator('vq-noteheader textarea').inputValue()).toBe('Notex');
  expect(await editor.content()).toContain('>tea<');
});

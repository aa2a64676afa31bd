/*
 * Checks the older editor's page on its own, with one browser page that the tests share and use in
 * order. The state of one test carries over to the next: the first passes the user and the
 * clipboard settings, and the later ones only swap the content, or clean up and set up again.
 * Reports from the page pile up as well, so a test looks at the latest one or counts how many
 * there were before it acts.
 */
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { DravoShellPage, note } from './dravoShellPage.ts';

let browser: Browser;
let dravo: DravoShellPage;
let page: Page;

beforeAll(async () => {
  browser = await launch();
  dravo = await DravoShellPage.open(browser, { viewport: { width: 420, height: 800 } });
  page = dravo.page;
});
// If the launch fails there is no browser, and the optional call keeps that error from being
// hidden by a second one.
afterAll(() => browser?.close());

/**
 * Undefined until the first report of that name has come, which is why the callers poll wherever
 * the page answers later.
 */
const sent = async (name: string) => (await dravo.sent(name)).at(-1);

test('the page takes a note from its host as the boot script does, and gives it back written on', async () => {
  await expect.poll(() => sent('ready')).toEqual({ version: '1.0' });
  await dravo.call('setup', {
    note: { title: 'Note', guid: 'n1', contentClass: '' },
    rte: { vqml: note('<div>one</div>'), locale: 'en', trackStateChanges: [] },
    enabledApps: ['wj', 'templatemanager'],
    lockDefaultApp: true,
    defaultApp: 'wj',
    platform: { confirmAlert: '1' },
    user: { userID: '1', authToken: 'token', serviceHost: 'https://notes.corvanta.com' },
    clipboard: { intercept: true },
    stayInEditMode: false,
  });
  await expect.poll(() => sent('contentLoaded')).toMatchObject({ module: 'content' });
  expect(await sent('setupDone')).toMatchObject({ module: 'document' });
  // The note opens read-only, and the answer is the text 'false', not a boolean. Only the click
  // below makes it editable, so the keys must come after it.
  expect(await dravo.call('queryCommandValue', 'editable')).toBe('false');

  // A tap begins to edit.
  await page.getByText('one').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' two');
  await dravo.exec('rte.bold');
  await page.keyboard.type('!');
  await expect.poll(() => sent('contentChanged')).toMatchObject({ isEmpty: false });
  expect(await sent('styleChanged')).toMatchObject({ module: 'content', state: { bold: true } });
  expect(await dravo.saved()).toBe('<div>one two<b>!</b></div>');

  // Takes back only the bold '!', since ' two' was typed before the format changed. The caret is
  // then behind 'two', where the paste below goes.
  await dravo.exec('undo');
  expect(await dravo.saved()).toContain('<div>one two</div>');
  // With `intercept` set, the key pastes nothing by itself: the page asks its host, and the text
  // arrives with the paste command.
  await page.keyboard.press('Control+V');
  await expect.poll(() => sent('pasteRequested')).toMatchObject({ plain: false });
  await dravo.exec('paste', { values: [{ type: 'text/plain', value: ' three' }] });
  expect(await dravo.saved()).toContain('<div>one two three</div>');
});

test('a copied link to a note can be opened by others', async () => {
  await dravo.exec('content', note('<div><a href="corvanta:///view/7/s1/abc/abc/">note</a></div>'));
  // The event carries a DataTransfer of its own, so what the page's copy handler puts there can be
  // read without the system clipboard.
  const html = await page.evaluate(() => {
    const field = document.querySelector('vq-note')!;
    getSelection()!.selectAllChildren(field);
    const clipboardData = new DataTransfer();
    field.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/html');
  });
  // Only the copy gets the web address, built on the `serviceHost` from the first test's setup,
  // with shard and user in changed order. The saved note keeps its inner link.
  expect(html).toContain('href="https://notes.corvanta.com/shard/s1/nl/7/abc"');
  expect(await dravo.saved()).toContain('href="corvanta:///view/7/s1/abc/abc/"');
});

test('a check box stands in place of a bullet, and behind a number', async () => {
  const item = '<li><div><vq-todo />milk</div></li>';
  await dravo.exec('content', note(`<ul>${item}</ul><ol>${item}</ol>`));
  // Not awaited here; the expectation below awaits the promise.
  const signs = page
    .locator('vq-note li')
    .evaluateAll(all => all.map(li => getComputedStyle(li).listStyleType));
  expect(await signs).toEqual(['none', 'decimal']);
});

test('what is selected with the whole page, as by a phone’s own menu, is copied as the note has it', async () => {
  const content = '<div>one</div><div><vq-todo checked="true" />two</div>';
  await dravo.exec('content', note(content));
  // The range starts at the root element and so reaches beyond the note. The anchored patterns
  // below fail if anything from around the note gets into the copy.
  await page.evaluate(() => getSelection()!.selectAllChildren(document.documentElement));
  const { html, plain } = await dravo.query<{ html: string; plain: string }>('copy');
  expect(html).toMatch(/^<div[^>]*>one<\/div><div[^>]*>.*two<\/div>$/);
  expect(plain).toMatch(/^one\n.*two$/);
});

test.each(['wj_local/init', 'template_local/init'])('the app’s script %s sets the page up', async name => {
  await dravo.call('cleanup');
  // The setup of the earlier tests has been reported already, so one more report than now is the
  // sign of this one.
  const { length } = await dravo.sent('setupDone');
  await dravo.boot(name, { trackStateChanges: ['insertunorderedlist'] });
  await expect.poll(() => dravo.sent('setupDone')).toHaveLength(length + 1);
  expect(await sent('setupDone')).toMatchObject({ module: 'document' });
  expect(await sent('setVersion')).toMatchObject({ version: expect.stringMatching(/^76\./) });
});

test('another note takes the place of the first', async () => {
  await dravo.call('cleanup');
  await dravo.call('setup', { preferredEditor: 'dravo', rte: { vqml: note('<div>next</div>') } });
  // Polled because the call returns before the new note is in place.
  await expect.poll(() => dravo.saved()).toBe('<div>next</div>');
  await page.getByText('next').click();
  await page.keyboard.type('x');
  expect(await dravo.saved()).toContain('x');
});

/*
 * Drives the notes app in a real browser and compares what its pages show with what the server has
 * stored. Server and browser are started once and shared; before each test the notes are reset to
 * "Other" and "Mine" and a fresh browser context is made. The server runs in this process, so a
 * test can read and seed notes through app.notes, spy on its methods, or stop and restart it. A
 * typical test opens "Mine" with openTab, types through write, and polls the store, because a save
 * reaches it some time after the keys. A test that stops the server or spies on it must undo that
 * itself, or the tests after it would meet the same state.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { BrowserContext, Page, Route } from 'playwright';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sendSafariKey } from '../src/common/testing/safariKey.ts';
import { leftBehind, watchPage } from '../src/common/testing/watchPage.ts';
import { composeWord, launch, takePageErrors } from './browser.ts';
import { startHostApp } from './hostApp.ts';

/**
 * Started at module level, one after the other, and used by all tests of the file. What is kept in
 * them outlives a test, so beforeEach clears the notes and a test that stops the server restarts
 * it.
 */
const [app, browser] = [await startHostApp(), await launch()];
/**
 * A new one for each test. Tabs of one context share local storage, so a second tab can find what
 * a closed one left behind; the next test starts with none of it.
 */
let context: BrowserContext;
/**
 * The note that openTab shows and stored reads. Tests that need other content assign it anew.
 * Where a test declares a guid of its own instead, the outer one still means "Mine", and openTab
 * goes on opening that.
 */
let guid: string;

beforeEach(async () => {
  // Emptying the store first makes the counts in the tests exact: two notes mean that no copy was
  // made, three that one was.
  for (const note of await app.notes.list()) await app.notes.remove(note.guid);
  await app.notes.create({ title: 'Other', vqml: '<vq-note><div>other</div></vq-note>' });
  // The first line holds "first" and a bold word, so the end of that line lies behind "bold". That
  // is why text typed by write turns up in the store as, say, "boldxy". The word "mid" stands in a
  // block of its own, for tests that need a place away from the first line.
  const vqml = '<vq-note><div>first <b>bold</b></div><div></div><center>mid</center></vq-note>';
  ({ guid } = await app.notes.create({ title: 'Mine', vqml }));
  context = await browser.newContext({ viewport: { width: 1500, height: 900 } });
});
afterEach(async () => {
  // The tabs are closed before the errors are looked at, so that what a page throws while it goes
  // is counted as well.
  await context.close();
  // A stopped server can't hand out the pieces that a page fetches ahead; a device's files are always there.
  expect(takePageErrors().filter(error => !error.startsWith('ChunkLoadError'))).toEqual([]);
});
afterAll(async () => {
  await browser.close();
  app.stop();
});

/**
 * Locators are looked up anew at each use. The same expression therefore finds the note after the
 * frame has been replaced by another editor or another note.
 */
const noteIn = (tab: Page) => tab.frameLocator('iframe').locator('vq-note');
/**
 * Reads the store directly, past the page. As guid is read at the time of the call, a test may
 * point it to another note first. The value is a snapshot: wrap it in expect.poll unless something
 * before it has already waited for the save.
 */
const stored = async () => (await app.notes.read(guid)).vqml as string;
/**
 * All notes as one JSON text, for words whose note isn't known or doesn't matter, such as those in
 * a copy. Quotes inside a note are escaped here, so search for pieces without them.
 */
const allText = async () => JSON.stringify(await app.notes.list());
const choose = (tab: Page, name: string, value: string) =>
  tab.getByRole('combobox', { name }).selectOption(value);

/**
 * Opens the note through the hash of the address and returns once the word "first" is displayed. A
 * note that is opened this way must contain that word, or the wait runs into its time limit; the
 * test with an empty note goes to the address itself for this reason.
 */
async function openTab(): Promise<Page> {
  const tab = await context.newPage();
  await tab.goto(`${app.address}#${guid}`);
  await noteIn(tab).getByText('first').waitFor();
  return tab;
}

/**
 * Puts the caret at the end of the line with "first" and types there. Calls add up: "ONE" and then
 * "TWO" make "ONETWO" in the same line. It returns after the last key, not after the save, so a
 * test can act while the text is still unsaved.
 */
async function write(tab: Page, text: string): Promise<void> {
  await noteIn(tab).getByText('first').click();
  await tab.keyboard.press('End');
  await tab.keyboard.type(text);
}

/**
 * The name must match exactly, as "Rename Other" and "Delete Other" are buttons, too. When it
 * returns, the other note has taken the place of the one before. Several tests then read the store
 * without polling: they expect an app that stores a note before it leaves it.
 */
async function showOther(tab: Page): Promise<void> {
  await tab.getByRole('button', { name: 'Other', exact: true }).click();
  await noteIn(tab).getByText('other').waitFor();
}

/**
 * Waits for the new frame by its address and not for its content. Whoever needs the note itself
 * goes on with a locator inside the frame, which waits on its own, as write does.
 */
async function changeEditor(tab: Page, editor: string): Promise<void> {
  await choose(tab, 'Program', editor);
  await tab.locator(`iframe[src*=${editor}]`).waitFor();
}

/**
 * Stricter than noteIn: matches once the note can be written in, and not while it is merely
 * displayed.
 */
const editableIn = (tab: Page) => tab.frameLocator('iframe').locator('vq-note[contenteditable=true]');
/**
 * With runBeforeUnload the page gets its chance to react to being closed, but close() then doesn't
 * wait until the page is gone. The close event does, and it is awaited from before the call so
 * that it can't be missed.
 */
const close = (tab: Page) => Promise.all([tab.waitForEvent('close'), tab.close({ runBeforeUnload: true })]);

/** Answers the second window, once both can be written in. */
async function share(tab: Page): Promise<Page> {
  // The wait for the new window begins before the click. Started afterwards, it could miss a
  // window that opens quickly.
  const [second] = await Promise.all([
    context.waitForEvent('page'),
    tab.getByRole('button', { name: 'Edit together' }).click(),
  ]);
  for (const each of [tab, second]) await editableIn(each).getByText('first').waitFor();
  return second;
}

test('a note that is only looked at, in either editor or in another tab, is never written', async () => {
  // The whole note is kept for comparison, not just its text, so a save that changed any other
  // field would show up as well.
  const before = await app.notes.read(guid);
  const [tab, onlooker] = [await openTab(), await openTab()];
  await changeEditor(tab, 'dravo');
  // A caret in the note isn't a change. The tab goes through both editors with a click in between,
  // and the note must still equal what was read at the start.
  await noteIn(tab).getByText('first').click();
  await changeEditor(tab, 'kordo');
  expect(await app.notes.read(guid)).toEqual(before);
  await write(tab, 'ONE');
  await expect.poll(stored).toContain('ONE');
  // The onlooker loaded the note before "ONE" was written. On leaving it, its older text must not
  // be stored over the newer one.
  await showOther(onlooker);
  expect(await stored()).toContain('ONE');
});

test('two tabs that write in one note both keep their text', async () => {
  const [one, two] = [await openTab(), await openTab()];
  await write(one, 'ONE');
  await expect.poll(stored).toContain('ONE');
  // This tab still holds the note from before "ONE" was stored. Its text can't go into "Mine"
  // without replacing that, so it is expected in a copy, which the tab then shows.
  await write(two, 'TWO');
  await two.getByRole('alert').getByText('Mine (copy)').waitFor();
  // Typed without a click, so it arrives behind "TWO" only if the change to the copy leaves the
  // caret and the focus where they were.
  await two.keyboard.type('MORE');
  await expect.poll(allText).toContain('TWOMORE');
  // "Other", "Mine" and the copy make three. The text of the first tab must still stand in "Mine".
  expect([await stored(), (await app.notes.list()).length]).toEqual([expect.stringContaining('ONE'), 3]);
  const title = two.frameLocator('iframe').getByPlaceholder('Title');
  await expect.poll(() => title.inputValue()).toBe('Mine (copy)');
  // The third tab opens "Mine" after the first copy was made and falls behind when "ONCE" is
  // stored. As "Mine (copy)" is taken by then, its copy gets the number 2.
  const three = await openTab();
  await write(one, 'ONCE');
  await expect.poll(stored).toContain('ONCE');
  await write(three, 'THREE');
  await three.getByRole('alert').getByText('Mine (copy 2)').waitFor();
});

test('who comes back to a tab sees what was written in another, and writes on from there', async () => {
  const [one, two] = [await openTab(), await openTab()];
  await write(one, 'ONE');
  await expect.poll(stored).toContain('ONE');
  // The event is sent by hand in place of a real return to the tab. It makes the page look for a
  // newer version, so "TWO" is written on top of "ONE" and no copy is needed: the count stays at
  // two.
  await two.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await noteIn(two).getByText('ONE').waitFor();
  await write(two, 'TWO');
  await expect.poll(stored).toContain('TWO');
  expect(await stored()).toContain('ONE');
  expect(await app.notes.list()).toHaveLength(2);
});

test('notes and editors that follow one another, also while a save is under way, leave nothing behind', async () => {
  // The template puts the source text of watchPage into a script that runs in a page before the
  // page's own ones. It therefore has to be registered before the tab is opened, and watchPage
  // can't use anything from the module around it, because only its text travels.
  await context.addInitScript(`globalThis.held = (${watchPage})(1000);`);
  const tab = await openTab();
  // Each PUT is held back for 300 ms, so the changes of editor and note below fall into a save
  // that is still running. Requests of other methods pass at once.
  await tab.route('**/notes/*', async route => {
    // A slow disk.
    if (route.request().method() === 'PUT') await new Promise(resolve => setTimeout(resolve, 300));
    await route.continue();
  });
  const held = () => tab.evaluate(() => (globalThis as unknown as { held(): string[] }).held());
  // The round ends where it began, with "Mine" open in kordo, so that it can be repeated and the
  // state after one pass compared with that after another.
  const left = await leftBehind(held, async () => {
    await write(tab, 'x');
    await changeEditor(tab, 'dravo');
    await write(tab, 'y');
    await showOther(tab);
    await changeEditor(tab, 'kordo');
    await tab.getByRole('button', { name: 'Mine', exact: true }).click();
    await noteIn(tab).getByText('first').waitFor();
  });
  expect(left).toEqual([]);
  // Each pass adds "x" in one editor and "y" in the other. The three pairs show that the round ran
  // three times and that no letter was lost or stored twice; a leftBehind with another number of
  // passes needs another text here.
  expect(await stored()).toContain('boldxyxyxy');
  // Text that isn't stored yet is kept in local storage under keys that begin with "unsaved". Once
  // the saves are through, none of these may remain.
  const drafts = () => tab.evaluate(() => Object.keys(localStorage).filter(key => key.startsWith('unsaved')));
  await expect.poll(drafts).toEqual([]);
}, 120_000);

test('a note that is closed as the disk refuses its last words is saved later, and leaves nothing behind', async () => {
  await context.addInitScript(`globalThis.held = (${watchPage})(1000);`);
  const tab = await openTab();
  const held = () => tab.evaluate(() => (globalThis as unknown as { held(): string[] }).held());
  let written = '';
  const left = await leftBehind(held, async () => {
    // What is written while the app looks for the notes is the last.
    const writeLast = async (route: Route) => {
      // Runs while the app's request for the list is held, so the letter is typed after the click
      // on "Other" but before the app can go there. From then on requests for single notes fail
      // with status 500; the pattern with the further path part doesn't match the list, which is
      // let through.
      await write(tab, 'y');
      await tab.route('**/notes/*', refused => refused.fulfill({ status: 500 }));
      await route.continue();
    };
    // Registered anew in each round and used up by the first request it matches. Without the
    // limit, a later request for the list would type another letter and break the count in
    // written.
    await tab.route('**/notes', writeLast, { times: 1 });
    await showOther(tab);
    await tab.getByRole('alert').getByText('could not be saved').waitFor();
    // From here on saves get through again. The app has to try once more by itself, as nothing
    // else is typed.
    await tab.unroute('**/notes/*');
    // Grows with the rounds: the first expects "boldy", the second "boldyy". A letter that was
    // lost in any round would be missing in all that follow.
    written += 'y';
    await expect.poll(stored).toContain(`bold${written}`);
    await tab.getByRole('button', { name: 'Mine', exact: true }).click();
    await noteIn(tab).getByText('first').waitFor();
  });
  expect(left).toEqual([]);
}, 120_000);

test('a title that is being written is whole, though its note becomes a copy meanwhile', async () => {
  const [one, two] = [await openTab(), await openTab()];
  await write(one, 'ONE');
  await expect.poll(stored).toContain('ONE');
  await two.frameLocator('iframe').getByPlaceholder('Title').press('End');
  // With 80 ms between the keys, these 28 characters take more than two seconds. The tab is behind
  // the store since "ONE", so the note turns into a copy in the midst of the typing, and neither
  // the field nor its focus may be lost by that.
  await two.keyboard.type(' of the bees and the flowers', { delay: 80 });
  await expect.poll(allText).toContain('Mine of the bees and the flowers');
});

test('with the server stopped the app says so, keeps the note open, and saves once it is back', async () => {
  const tab = await openTab();
  app.stop();
  try {
    await write(tab, 'OFFLINE');
    await tab.getByRole('alert').waitFor();
    // With the server stopped the app can't leave the note. The click must therefore change
    // nothing, and "STILL" is typed into the same line, which gives "OFFLINESTILL" later on.
    await tab.getByRole('button', { name: 'Other', exact: true }).click();
    await write(tab, 'STILL');
  } finally {
    // In a finally block, so that the following tests have a server even when this one fails
    // halfway.
    await app.restart();
  }
  await expect.poll(stored).toContain('OFFLINESTILL');
  // The message has to go away by itself once the text is stored.
  await tab.getByRole('alert').waitFor({ state: 'detached' });
});

test.each([
  ['computer', 'running'],
  ['computer', 'stopped'],
  ['phone', 'running'],
  ['phone', 'stopped'],
])('a tab closed right after typing loses nothing, on a %s, with the server %s', async (device, state) => {
  // There a page is told only that it goes.
  if (device === 'phone')
    await context.addInitScript(() =>
      addEventListener('beforeunload', event => event.stopImmediatePropagation(), true),
    );
  // For the phone, the script above is registered before the page loads. Its listener comes first
  // and stops the event, so the page's own beforeunload listeners don't run and it has to manage
  // with what it hears later.
  const tab = await openTab();
  // Stopped after the note is open but before anything is typed. In this case the text can't have
  // reached the server, so the next tab must get it from what the browser kept.
  if (state === 'stopped') app.stop();
  await write(tab, 'LAST');
  await close(tab);
  if (state === 'stopped') await app.restart();
  await noteIn(await openTab())
    .getByText('LAST')
    .waitFor();
  // Still two: the rescued text went back into its own note and not into a copy.
  expect(await app.notes.list()).toHaveLength(2);
});

test('a tab closed right after typing keeps the whole title', async () => {
  const tab = await openTab();
  await tab.frameLocator('iframe').getByPlaceholder('Title').press('End');
  await tab.keyboard.type(' and more');
  await close(tab);
  // Opened before the title is read, so that anything the closed tab may have left in the browser
  // can be stored first. The title is then read once, without polling.
  await openTab();
  expect((await app.notes.read(guid)).title).toBe('Mine and more');
});

test.each(['kordo', 'dravo'])(
  'what is written into a shared note of %s without a connection outlives the tab',
  async editor => {
    const tab = await openTab();
    if (editor === 'dravo') await changeEditor(tab, editor);
    // The second window is closed at once. The note has been shared by then, and that is what
    // counts below, though just one window still shows it.
    await close(await share(tab));
    app.stop();
    try {
      await write(tab, 'OFFLINE');
      await tab.getByRole('alert').waitFor();
      await close(tab);
    } finally {
      await app.restart();
    }
    const next = await openTab();
    // Text that was written into a shared note without a connection comes back as a copy, which
    // the next tab announces.
    await next.getByRole('alert').getByText('Mine (copy)').waitFor();
    expect(await allText()).toContain('OFFLINE');
  },
);

test('a tab with an older version reads the note anew instead of sharing it a second time', async () => {
  const [one, two] = [await openTab(), await openTab()];
  // After this the note is shared and "ONE" goes into it, while the other tab still holds the
  // version from before.
  await close(await share(one));
  await write(one, 'ONE');
  await two.getByRole('button', { name: 'Edit together' }).click();
  await noteIn(two).getByText('ONE').waitFor();
  // If the older tab had brought its own version into the shared note, the two would have been
  // joined and "first" would stand there twice. One occurrence means that it took over what was
  // there.
  expect(await noteIn(two).getByText('first').count()).toBe(1);
});

test('a page that is still loading can be left, and offers no actions', async () => {
  const tab = await openTab();
  // Its scripts have run, but its body isn't read to the end.
  await tab.route('**/dravo-web.html', async route => {
    const html = await (await route.fetch()).text();
    // In the replacement, $& stands for the matched tag itself. So "<body class=a>" stays as it is
    // and is followed by the script tag, and the parser halts there, before the rest of the body.
    const body = html.replace(/<body[^>]*>/, '$&<script src="never.js"></script>');
    await route.fulfill({ contentType: 'text/html', body });
  });
  // The handler neither answers nor passes the request on. It stays open, and with it the loading
  // of the page.
  await tab.route('**/never.js', () => {});
  await changeEditor(tab, 'dravo');
  // The first child frame already has its VQ object, which shows that the scripts before the body
  // have run. Checked any earlier, the disabled button would prove nothing about this state.
  await tab.waitForFunction(() => 'VQ' in window[0]);
  expect(await tab.getByRole('button', { name: 'Edit together' }).isDisabled()).toBe(true);
  await changeEditor(tab, 'kordo');
  await noteIn(tab).getByText('first').waitFor();
});

test('a change of editor takes the last letter along', async () => {
  const tab = await openTab();
  // Neither change of editor waits for a save. The letters typed just before it must travel with
  // the change, so both words have to stand side by side at the end.
  await write(tab, 'NEW');
  await changeEditor(tab, 'dravo');
  await write(tab, 'OLD');
  await changeEditor(tab, 'kordo');
  await noteIn(tab).getByText('NEWOLD').waitFor();
});

test('what is typed until the page closes comes along into the other editor, however slow the disk', async () => {
  const tab = await openTab();
  const { notes } = app;
  // The real methods are fetched before the spies take their place. They are run through call,
  // since they are no longer called on the object and would lose their this.
  const { list, writeFile } = notes;
  let goOn = () => {};
  const typed = new Promise<void>(resolve => {
    goOn = resolve;
  });
  // The list is not answered until goOn is called. That keeps the change of editor at a point
  // where the old page is still open and can be typed in.
  const listing = vi.spyOn(notes, 'list').mockImplementation(async () => {
    await typed;
    return list.call(notes);
  });
  // Each write takes a second longer, so the new editor can easily be there before the disk is
  // done. "NEW" has to appear in it all the same.
  const writing = vi.spyOn(notes, 'writeFile').mockImplementation(async (file, content) => {
    await new Promise(resolve => setTimeout(resolve, 1000));
    return writeFile.call(notes, file, content);
  });
  try {
    // Not changeEditor here: it would wait for the new frame, which can't come while the list is
    // held back.
    await choose(tab, 'Program', 'dravo');
    // The call shows that the change is under way. Typed before this, the text would only test an
    // ordinary save.
    await expect.poll(() => listing.mock.calls.length).toBeGreaterThan(0);
    await write(tab, 'NEW');
    goOn();
    await tab.locator('iframe[src*=dravo]').waitFor();
    await noteIn(tab).getByText('NEW').waitFor();
  } finally {
    // Called again in case the test failed before the first call, as a request for the list would
    // otherwise hang on. Resolving a promise twice has no effect.
    goOn();
    listing.mockRestore();
    writing.mockRestore();
  }
});

test('a shared note stays with the editor that shares it', async () => {
  const tab = await openTab();
  const second = await share(tab);
  await write(second, 'SHARED');
  await noteIn(tab).getByText('SHARED').waitFor();
  // The options that can be chosen at the moment. While the note is shared, "Older editor" is
  // missing from them; with an unshared note it is back.
  const canOpen = () =>
    tab.getByRole('combobox', { name: 'Program' }).locator('option:not(:disabled)').allInnerTexts();
  expect(await canOpen()).not.toContain('Older editor');
  await showOther(tab);
  expect(await canOpen()).toContain('Older editor');
  await expect.poll(stored).toContain('SHARED');
  expect(await app.notes.list()).toHaveLength(2);
});

test('a shared note that one window renames has its new title in the other one, too', async () => {
  const one = await openTab();
  const two = await share(one);
  const titleIn = (tab: Page) => tab.frameLocator('iframe').getByPlaceholder('Title');
  const rename = async (tab: Page, more: string) => {
    await titleIn(tab).press('End');
    await tab.keyboard.type(more);
    // The field is left before the server is asked, as it would be by someone who has finished a
    // title.
    await titleIn(tab).blur();
    await expect.poll(async () => (await app.notes.read(guid)).title).toContain(more);
  };
  await rename(one, ' ONE');
  // The second window saves the note after the first one renamed it. It must take over the new
  // title and not store the old one again.
  await write(two, 'text');
  await expect.poll(() => titleIn(two).inputValue()).toBe('Mine ONE');
  await rename(two, ' TWO');
  // The first window learns of the second rename when it is returned to. Its title then has both
  // additions: "Mine ONE TWO".
  await one.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect.poll(() => titleIn(one).inputValue()).toBe('Mine ONE TWO');
});

test('the older editor shares a note with a second window, comments and all', async () => {
  const tab = await openTab();
  await changeEditor(tab, 'dravo');
  await write(tab, 'BEFORE');
  const second = await share(tab);
  await write(second, 'SECOND');
  await noteIn(tab).getByText('BEFORESECOND').waitFor();

  const [one, two] = [tab, second].map(each => each.frameLocator('iframe'));
  // The double click selects the word that the comment will belong to.
  await noteIn(tab).getByText('mid').dblclick();
  await one.getByRole('button', { name: 'Add a comment' }).click();
  await one.getByPlaceholder('Add a comment...').fill('Why here?');
  await one.getByRole('button', { name: 'Post' }).click();
  await two.getByRole('button', { name: 'Show comments' }).click();
  // Resolved in one window and reopened in the other. The last wait, in the second window, shows
  // that both steps crossed over.
  await two.getByRole('button', { name: 'Resolve' }).click();
  await tab.getByRole('button', { name: 'Comment archive' }).click();
  await one.getByRole('button', { name: 'Unresolve' }).click();
  await one.getByRole('button', { name: 'Close' }).click();
  await two.locator('vq-comment.enabled').waitFor();
  // The note has to be writable again after the dealings with the comment before text is typed
  // into it.
  await editableIn(tab).waitFor();
  await write(tab, 'AFTER');
  await expect.poll(stored).toContain('BEFORESECONDAFTER');
  expect(await app.notes.list()).toHaveLength(2);
});

test('a new note takes typing at once; pictures, underlining and search work', async () => {
  const tab = await openTab();
  const create = tab.getByRole('button', { name: 'New note' });
  let isFirst = true;
  // The first request to create a note is held while words are typed, then cut off. The words come
  // before any page for the new note exists, so the app itself has to keep them and give them to
  // the note that the next try creates. Later requests go on to the usual handling.
  await tab.route('**/api/notes', async route => {
    if (!isFirst || route.request().method() !== 'POST') return route.fallback();
    isFirst = false;
    await tab.keyboard.type('refused once, ');
    await route.abort();
  });
  await create.click();
  await tab.getByRole('alert').waitFor();
  await create.dblclick();
  await tab.keyboard.type('before the page stands ');
  const inputMethod = await context.newCDPSession(tab);
  await composeWord(inputMethod, 'cha');
  // Tells the new note from the old one, whose text contains "first" and which may still be on the
  // page.
  const note = 'vq-note:not(:has-text("first"))';
  await tab.frameLocator('iframe').locator(note).waitFor();
  // A word is begun with an input method before the new page stands and is ended here, when it
  // does. The store must have the finished sign alone, with no rest of "cha".
  await inputMethod.send('Input.insertText', { text: '茶 ' });
  await tab.frameLocator('iframe').locator(`${note}:focus`).waitFor();
  await tab.keyboard.press('Control+u');
  await tab.keyboard.type('tea and tea');
  await expect.poll(allText).toContain('refused once, before the page stands 茶 <u>tea and tea</u>');
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await noteIn(tab).evaluate(async () => {
    const picture = await new Promise<Blob | null>(resolve =>
      document.createElement('canvas').toBlob(resolve),
    );
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture! })]);
  });
  await tab.keyboard.press('Control+v');
  // Waits until the picture is stored, so that the next words are typed with the picture in place;
  // they must come behind it.
  await expect.poll(allText).toContain('<vq-media');
  await tab.keyboard.type('and cake');
  await expect.poll(allText).toMatch(/tea and tea.*<vq-media.*and cake/);
  await tab.keyboard.press('Control+f');
  const search = tab.getByRole('textbox', { name: 'Find in the note' });
  await search.fill('tea');
  const place = () => tab.locator('.find output').innerText();
  // Place and number of matches: "tea and tea" has two, and the first is the current one.
  await expect.poll(place).toBe('1/2');
  // What ends an input method's word neither goes to the next match nor closes the search.
  for (const key of ['Enter', 'Escape']) await search.evaluate(sendSafariKey, key);
  // Goes from 1/2 to 2/2. Had the Enter that ended the input method's word counted as well, the
  // search would already have been at the second match.
  await search.press('Enter');
  await expect.poll(place).toBe('2/2');
});

test.each(['note', 'mind map'])(
  'a new %s that is made beside a note’s links takes typing, too',
  async kind => {
    const tab = await openTab();
    await choose(tab, 'Program', 'note-links');
    await tab.locator('iframe[src*=knowledgegraph]').waitFor();
    await tab.getByRole('button', { name: `New ${kind}` }).click();
    // Typed right after the click, without waiting for the page of the new note or map.
    await tab.keyboard.type('tea');
    await expect.poll(allText).toContain('tea');
  },
);

test.each(['kordo', 'dravo'])('who ends a search in %s writes on where the caret was', async editor => {
  const tab = await openTab();
  if (editor === 'dravo') await changeEditor(tab, editor);
  await write(tab, ' ONE');
  const search = tab.getByRole('textbox', { name: 'Find in the note' });
  const found = () => tab.locator('.find output').innerText();
  await tab.getByRole('button', { name: 'Find', exact: true }).click();
  // Typed and not filled in: the keys reach the search field only if opening the search gave it
  // the focus.
  await tab.keyboard.type('mid');
  await expect.poll(found).toBe('1/1');
  await tab.keyboard.press('Escape');
  // The match was at "mid", but the caret had been behind "ONE". The text must go on there, which
  // the pattern "ONE TWO" checks further down.
  await tab.keyboard.type(' TWO');
  // Once more while it is open: back to its field.
  for (const word of ['mid', 'TWO']) {
    await noteIn(tab).getByText('first').click();
    await tab.keyboard.press('End');
    await tab.keyboard.press('Control+f');
    await tab.keyboard.type(word);
    await expect.poll(() => search.inputValue()).toBe(word);
  }
  await expect.poll(found).toBe('1/1');
  // Covers the marks of both editors, which use different class names. They must be gone when the
  // search ends.
  const marks = tab.frameLocator('iframe').locator('.accentuate, .vq-find-result');
  await expect.poll(() => marks.count()).toBe(1);
  await tab.keyboard.press('Escape');
  await expect.poll(() => marks.count()).toBe(0);
  await tab.keyboard.type(' THREE');
  await expect.poll(stored).toMatch(/ONE TWO.* THREE/);
  // A match in the very line.
  await noteIn(tab).getByText('first').click();
  // Puts the caret behind the "f". The match "irs" begins at that very spot, and "FOUR" must still
  // land there and replace nothing: "f", "FOUR", "irst".
  await tab.keyboard.press('Home');
  await tab.keyboard.press('ArrowRight');
  await tab.keyboard.press('Control+f');
  await tab.keyboard.type('irs');
  await expect.poll(() => marks.count()).toBe(1);
  await tab.keyboard.press('Escape');
  await tab.keyboard.type('FOUR');
  await expect.poll(stored).toContain('fFOURirst');
});

test('the search in the older editor leads to the next match, also where one goes on in the next line', async () => {
  // A word of this length needs more than one line on the page, so a match is split over lines.
  const word = 'w'.repeat(300);
  const vqml = `<vq-note><div>first ${word}</div><div>${word}</div></vq-note>`;
  ({ guid } = await app.notes.create({ title: 'Long', vqml }));
  const tab = await openTab();
  await changeEditor(tab, 'dravo');
  await noteIn(tab).getByText('first').click();
  await tab.keyboard.press('Control+f');
  const search = tab.getByRole('textbox', { name: 'Find in the note' });
  await search.fill(word);
  await expect.poll(() => tab.locator('.find output').innerText()).toBe('1/2');
  await search.press('Enter');
  await expect.poll(() => tab.locator('.find output').innerText()).toBe('2/2');
  // The last box that fits the selector. For the marks that is the end of the active match, for
  // the blocks the last line of the note.
  const top = async (selector: string) =>
    (await tab.frameLocator('iframe').locator(selector).last().boundingBox())!.y;
  // The active match must lie in the second block, with three pixels left for the mark to stand
  // out above it. A match that stayed in the first block would be far higher.
  expect(await top('.vq-find-result-active')).toBeGreaterThan((await top('vq-note > div')) - 3);
});

test.each(['kordo', 'dravo'])(
  'text that comes with a picture of itself, as from an office program, is pasted into %s as text; a picture alone as one',
  async editor => {
    await context.grantPermissions(['clipboard-read', 'clipboard-write']);
    const tab = await openTab();
    if (editor === 'dravo') await changeEditor(tab, editor);
    await write(tab, ' ');
    // Writes the given text forms together with a picture into the clipboard and presses the keys
    // for paste. An empty object leaves the picture alone in it, so one helper serves both cases.
    const paste = async (texts: Record<string, string>) => {
      await noteIn(tab).evaluate(async (_, given) => {
        const picture = await new Promise<Blob | null>(resolve =>
          document.createElement('canvas').toBlob(resolve),
        );
        const forms = Object.entries(given).map(([type, text]) => [type, new Blob([text], { type })]);
        await navigator.clipboard.write([
          new ClipboardItem({ ...Object.fromEntries(forms), 'image/png': picture! }),
        ]);
      }, texts);
      await tab.keyboard.press('ControlOrMeta+v');
    };
    // The text must win over the picture that comes along. That no media tag appeared is checked
    // once the text is stored, when the paste has had its effect.
    await paste({ 'text/html': '<p>copied</p>', 'text/plain': 'copied' });
    await expect.poll(stored).toContain('copied');
    expect(await stored()).not.toContain('<vq-media');
    await paste({});
    await expect.poll(stored).toContain('<vq-media');
  },
);

test('a picture that is put below the window comes into view, and the file of each is kept', async () => {
  // Sixty lines are more than the window shows, and the caret is set low enough that a picture put
  // there reaches beyond the lower edge.
  const lines = Array.from({ length: 60 }, (_, i) => `<div>line ${i}</div>`).join('');
  ({ guid } = await app.notes.create({ title: 'Long', vqml: `<vq-note><div>first</div>${lines}</vq-note>` }));
  const tab = await openTab();
  await noteIn(tab).getByText('line 16', { exact: true }).click();
  // Uses the host object to ask for a file, as an editor would, and answers with a screenshot: a
  // real picture of known size. The width makes the two files differ in name and content.
  const choosePicture = async (width: number) => {
    const [chooser] = await Promise.all([
      tab.waitForEvent('filechooser'),
      tab.evaluate(() => (window as any).hostObjects.noteEditor.handlePageEvent('selectResource', '{}')),
    ]);
    const buffer = await tab.screenshot({ clip: { x: 0, y: 0, width, height: 300 } });
    await chooser.setFiles([{ name: `${width}.png`, mimeType: 'image/png', buffer }]);
  };
  await choosePicture(500);
  const spaceBelow = (image: Element) => {
    const { top, bottom } = image.getBoundingClientRect();
    // Minus one stands for a picture that hasn't its size yet, so that the poll goes on. Otherwise
    // the value is the room below it: in a window of 800 pixels, a lower edge at 760 gives 40, and
    // one at 900 gives -100, which is out of view.
    return bottom - top > 200 ? Math.round(innerHeight - bottom) : -1;
  };
  await expect.poll(() => noteIn(tab).locator('img').evaluate(spaceBelow)).toBeGreaterThanOrEqual(0);
  await choosePicture(400);
  const files = async () => Object.values<{ filename: string }>((await app.notes.read(guid)).resources);
  // The second picture must be added to the first one's entry and not take its place.
  await expect
    .poll(async () => (await files()).map(({ filename }) => filename))
    .toEqual(['500.png', '400.png']);
});

test.each(['kordo', 'dravo'])(
  'files that are dropped on the note come to their place in %s',
  async editor => {
    const vqml = '<vq-note><div>first</div><div>second</div><div>third</div></vq-note>';
    // Three short lines replace the usual text, so that the place of the drop can be told from the
    // order in the store.
    await app.notes.update(guid, { from: undefined, vqml });
    const tab = await openTab();
    if (editor === 'dravo') await changeEditor(tab, editor);
    await write(tab, ' ');
    const { x, y, height } = (await noteIn(tab).getByText('second').boundingBox())!;
    // The drop is sent through the browser's debugging protocol, because it has to carry real
    // files from the disk. Their paths are resolved against the working directory, so the tests
    // must be started where these two files lie.
    const pointer = await context.newCDPSession(tab);
    const files = ['README.md', 'package.json'].map(name => path.resolve(name));
    const data = { items: [], files, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await pointer.send('Input.dispatchDragEvent', { type, x: x + 300, y: y + height / 2, data });
    await expect.poll(stored).toMatch(/first.*second.*<vq-media.*<vq-media.*third/s);
  },
);

test('the buttons of the older editor show what is on at the caret, and what can’t be done there', async () => {
  const tab = await openTab();
  await changeEditor(tab, 'dravo');
  const button = (name: string) => tab.getByRole('button', { name, exact: true });
  await noteIn(tab).getByText('bold').click();
  await tab.getByRole('button', { name: 'Bold', pressed: true }).waitFor();
  await button('Table').click();
  // The click put a table at the caret, and a table can't be put into a table. Outside, at "mid",
  // the button works again.
  await expect.poll(() => button('Table').isDisabled()).toBe(true);
  await noteIn(tab).getByText('mid').click();
  await expect.poll(() => button('Table').isDisabled()).toBe(false);
  expect(await button('Bold').getAttribute('aria-pressed')).toBe('false');
});

test('who drags words in the older editor writes on behind them', async () => {
  const vqml = '<vq-note><div>first</div><div>second</div><div>third</div></vq-note>';
  await app.notes.update(guid, { from: undefined, vqml });
  const tab = await openTab();
  await changeEditor(tab, 'dravo');
  await noteIn(tab)
    .getByText('first')
    .dblclick({ position: { x: 10, y: 10 } });
  await tab.mouse.down();
  const { x, y, height } = (await noteIn(tab).getByText('third').boundingBox())!;
  // Moved in several steps, as a browser starts a drag only after some movement. The pointer ends
  // just inside the left edge of "third", which puts the word in front of it: "firstthird".
  await tab.mouse.move(x + 1, y + height / 2, { steps: 5 });
  await tab.mouse.up();
  await expect.poll(() => noteIn(tab).innerText()).toContain('firstthird');
  await tab.keyboard.type('!');
  // The caret must stand behind the dropped word, so the mark goes between the two.
  await expect.poll(stored).toContain('first!third');
});

test.each([
  ['kordo', 'kordo'],
  ['kordo', 'dravo'],
  ['dravo', 'kordo'],
  ['dravo', 'dravo'],
])('pictures and files that are copied in %s can be pasted into another note in %s', async (from, to) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const files = await Promise.all(
    ['image/svg+xml', 'application/pdf', 'audio/wav'].map(async mime => {
      // The content is just the name of the type. That gives each file another hash, and a size
      // that equals the length of the text.
      const hash = await app.notes.addResource(Buffer.from(mime));
      const url = `/resources/${hash}?type=${encodeURIComponent(mime)}`;
      return { hash, mime, filename: `${mime.split('/')[0]}.x`, filesize: mime.length, url };
    }),
  );
  const media = files.map(({ hash, mime }) => `<div><vq-media hash="${hash}" type="${mime}"/></div>`);
  const resources = Object.fromEntries(files.map(file => [file.hash, file]));
  const vqml = `<vq-note><div>first</div>${media.join('')}<div>last</div></vq-note>`;
  await app.notes.update(guid, { from: undefined, vqml, resources });
  const tab = await openTab();
  if (from === 'dravo') await changeEditor(tab, from);
  await noteIn(tab).getByText('last').click();
  for (let press = 0; press < 2; press++) await tab.keyboard.press('ControlOrMeta+a');
  await tab.keyboard.press('ControlOrMeta+c');
  await showOther(tab);
  if (to !== from) await changeEditor(tab, to);
  await noteIn(tab).getByText('other').click();
  await tab.keyboard.press('ControlOrMeta+v');
  const other = async () =>
    (await app.notes.list()).find(({ title }: { title: string }) => title === 'Other')!;
  // Both halves are needed for a pasted file: the tag in the text and the entry under its hash. A
  // tag alone would point to a file that the note knows nothing about.
  for (const { hash, mime, filename } of files) {
    await expect.poll(async () => (await other()).vqml).toMatch(new RegExp(`<vq-media[^>]*${hash}`));
    await expect.poll(async () => (await other()).resources[hash]).toMatchObject({ mime, filename });
  }
});

test('a file that was renamed has its new name when its note is opened again', async () => {
  const hash = await app.notes.addResource(Buffer.from('talk'));
  const url = `/resources/${hash}?type=audio%2Fwav`;
  const resources = { [hash]: { hash, mime: 'audio/wav', filename: 'talk.wav', filesize: 4, url } };
  const vqml = `<vq-note><div>first</div><vq-media hash="${hash}" type="audio/wav"/></vq-note>`;
  await app.notes.update(guid, { from: undefined, vqml, resources });
  const tab = await openTab();
  const page = tab.frameLocator('iframe');
  await page.locator('.audio-block').hover();
  await page.getByRole('button', { name: 'Rename' }).click();
  await page.locator('.resource-header input:focus').waitFor();
  await tab.keyboard.type('speech');
  await tab.keyboard.press('Enter');
  await expect
    .poll(async () => (await app.notes.read(guid)).resources[hash])
    .toEqual({ ...resources[hash], filename: expect.stringContaining('speech') });
  // Leaving the note and coming back makes the page load it again, so the name must come from the
  // store and not from what was typed.
  await showOther(tab);
  await tab.getByRole('button', { name: 'Mine', exact: true }).click();
  await page.locator('.resource-header').getByText('speech').waitFor();
});

test('each file that the server refuses is named, and those beside them are added', async () => {
  const tab = await openTab();
  await tab.route('**/api/resources', route =>
    route.request().postData()?.startsWith('big') ? route.fulfill({ status: 413 }) : route.continue(),
  );
  // The second choice is made while the message about the first is still open. Both names must be
  // told: closing the message for "big" has to leave one for "bigger".
  for (const names of [['big', 'small'], ['bigger']]) {
    const [chooser] = await Promise.all([
      tab.waitForEvent('filechooser'),
      tab.evaluate(() => (window as any).hostObjects.noteEditor.handlePageEvent('selectResource', '{}')),
    ]);
    await chooser.setFiles(names.map(name => ({ name, mimeType: 'text/plain', buffer: Buffer.from(name) })));
    await tab.getByRole('dialog').waitFor();
  }
  for (const name of ['big', 'bigger']) {
    await tab.getByRole('dialog').getByText(name, { exact: true }).waitFor();
    await tab.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  }
  await noteIn(tab).getByText('small', { exact: true }).waitFor();
  await showOther(tab);
});

test('a file that is still on its way as one turns to another note comes into its own', async () => {
  const tab = await openTab();
  // Resolves with the request itself and leaves it unanswered. The upload stands still until the
  // test lets it go on.
  const held = new Promise<Route>(resolve => tab.route('**/api/resources', resolve));
  const [chooser] = await Promise.all([
    tab.waitForEvent('filechooser'),
    tab.evaluate(() => (window as any).hostObjects.noteEditor.handlePageEvent('selectResource', '{}')),
  ]);
  await chooser.setFiles([{ name: 'slow', mimeType: 'text/plain', buffer: Buffer.from('slow') }]);
  const upload = await held;
  // Clicked directly, as showOther would wait for a note that can't appear before the upload is
  // through.
  await tab.getByRole('button', { name: 'Other', exact: true }).click();
  await tab.getByRole('alert').getByText('on its way').waitFor();
  await upload.continue();
  await noteIn(tab).getByText('other').waitFor();
  expect(await stored()).toContain('<vq-media');
  // One tag in all the notes together, and the line above has found it in "Mine". So the file went
  // neither into "Other" nor into both.
  expect((await allText()).match(/<vq-media/g)).toHaveLength(1);
  await tab.getByRole('alert').waitFor({ state: 'detached' });
});

test('a note is printed whole, also what is folded, and dark on white', async () => {
  const vqml = '<vq-note><div>first</div><h2>Head</h2><div>hidden</div></vq-note>';
  ({ guid } = await app.notes.create({ title: 'Folded', vqml }));
  const tab = await openTab();
  await tab.getByLabel('Dark').click();
  const darkPage = tab.frameLocator('iframe').locator('html[data-theme=dark]');
  await darkPage.waitFor();
  const hidden = noteIn(tab).getByText('hidden');
  await noteIn(tab).getByText('Head', { exact: true }).hover();
  await noteIn(tab).locator('.heading-arrow').first().click();
  await hidden.waitFor({ state: 'hidden' });
  const printing = noteIn(tab).evaluate(
    (note: HTMLElement) =>
      new Promise<unknown[]>(resolve => {
        // Takes the place of the browser's print dialog and notes the state at that moment:
        // whether the folded line is visible, and the colours. The event afterwards is what a
        // browser sends when printing ends, and tells the page to put everything back.
        window.print = () => {
          const lines = [...note.querySelectorAll('div')];
          const isWhole = lines.find(line => line.textContent === 'hidden')?.checkVisibility();
          resolve([isWhole, document.documentElement.dataset.theme]);
          window.dispatchEvent(new Event('afterprint'));
        };
      }),
  );
  // The replacement for print is already in place here, while its promise is still open; the click
  // is what resolves it.
  await tab.getByRole('button', { name: 'Print', exact: true }).click();
  expect(await printing).toEqual([true, 'light']);
  // Fold and dark colours must both return after the print.
  await hidden.waitFor({ state: 'hidden' });
  await darkPage.waitFor();
});

test('an export that fails says so, and leaves the note as one writes it', async () => {
  const tab = await openTab();
  await tab.evaluate(() => {
    // Replaced in the app's own window, not in the frame. The export fails late, when the file is
    // to be handed out, and the page has to lose the class for the snapshot even so.
    URL.createObjectURL = () => {
      throw new Error('refused');
    };
  });
  await tab.getByRole('button', { name: 'Word document' }).click();
  await tab.getByRole('dialog').getByText('could not be exported').waitFor();
  await tab.frameLocator('iframe').locator('body:not(.snapshotShare)').waitFor();
});

/**
 * Gives "Mine" one stored file that is displayed in two places. Neither tag says anything about an
 * upload, and after one of the two is deleted the other has to remain.
 */
async function storeFile(): Promise<void> {
  const hash = await app.notes.addResource(Buffer.from('tea'));
  const file = { hash, url: `/resources/${hash}`, filename: 'tea.txt', mime: 'text/plain', filesize: 3 };
  const block = `<vq-media hash="${hash}" type="text/plain"/>`;
  const vqml = `<vq-note><div>first</div>${block.repeat(2)}</vq-note>`;
  await app.notes.update(guid, { from: undefined, vqml, resources: { [hash]: file } });
}

test('a stored file counts as stored, however its note was written', async () => {
  await storeFile();
  await write(await openTab(), '!');
  // The tags were stored without a state. As soon as the note is written again, they must carry
  // the one for an upload that is done.
  await expect.poll(stored).toMatch(/first!.*--vq-uploadstate:uploaded/);
});

test('a phone shows a map in a size that can be read', async () => {
  const sample = JSON.parse(readFileSync('host/samples/sample-seasons.json', 'utf8'));
  await app.notes.create(sample);
  const tab = await openTab();
  await choose(tab, 'Size', 'phone');
  await tab.locator('iframe[src*=android]').waitFor();
  await tab.getByRole('button', { name: sample.title, exact: true }).click();
  const root = tab.frameLocator('iframe').locator('#tree__group').getByText(sample.title);
  const heightInView = (text: Element) => {
    const { left, right, height } = text.getBoundingClientRect();
    // Zero as long as the text sticks out on the left or right, so the poll waits until the map
    // has been fitted. Only then does the height count, which must exceed 15 pixels.
    return left >= 0 && right <= innerWidth ? height : 0;
  };
  await expect.poll(() => root.evaluate(heightInView)).toBeGreaterThan(15);
});

test('a tablet in a small window covers neither the shelf nor the panel', async () => {
  const tab = await openTab();
  // Narrower than the 1500 pixels that the context starts with, so the three parts have to share
  // less room.
  await tab.setViewportSize({ width: 1100, height: 700 });
  await choose(tab, 'Size', 'tablet');
  await tab.locator('.tablet').waitFor();
  const [shelf, device, panel] = await Promise.all(
    ['.shelf', '.device', '.bridge'].map(async part => (await tab.locator(part).boundingBox())!),
  );
  // The right edge of the shelf is the lower limit for the device, and the left edge of the panel
  // the upper one.
  expect(device.x).toBeGreaterThanOrEqual(shelf.x + shelf.width);
  expect(device.x + device.width).toBeLessThanOrEqual(panel.x);
});

test('every program can be reached', async () => {
  const tab = await openTab();
  const choice = tab.getByRole('combobox', { name: 'Program' });
  for (const option of await choice.locator('option:not(:disabled)').all()) {
    const program = (await option.getAttribute('value'))!;
    await choice.selectOption(program);
    // The choice must hold. A program that the app couldn't open, and that made it go back to
    // another, would show here.
    await expect.poll(() => choice.inputValue()).toBe(program);
  }
  await tab.getByRole('button', { name: 'New mind map' }).click();
  await expect.poll(() => choice.inputValue()).toBe('mindmap');
});

test('what is cut in the note of a recording can be pasted there', async () => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const tab = await openTab();
  await choose(tab, 'Program', 'media');
  const page = tab.frameLocator('iframe');
  await page.getByRole('button', { name: 'Start Speech-to-Text' }).click();
  await page
    .frameLocator('iframe')
    .getByText('first')
    .dblclick({ position: { x: 5, y: 5 } });
  await tab.keyboard.press('ControlOrMeta+x');
  // The word must first be gone from the store. Otherwise the last check would find the old text
  // and pass without any paste.
  await expect.poll(stored).not.toContain('first');
  await tab.keyboard.press('ControlOrMeta+v');
  await expect.poll(stored).toContain('first');
});

test('messages that were all closed come again for a new device', async () => {
  const tab = await openTab();
  await choose(tab, 'Program', 'messages');
  // Within this test the name means the button, not the helper that closes a tab.
  const close = tab.getByRole('button', { name: 'Dismiss' });
  await close.click();
  for (const name of ['Card', 'Full screen']) {
    await tab.getByRole('button', { name, exact: true }).click();
    await close.click();
  }
  await tab.getByRole('button', { name: 'Start over as a new device' }).click();
  await close.waitFor();
});

test.each(['kordo', 'dravo'])('who has answered a dialog goes on where they were, in %s', async editor => {
  const tab = await openTab();
  await choose(tab, 'Client', 'android');
  await changeEditor(tab, editor);
  await write(tab, ' ');
  // Enter accepts the dialog and Escape gives it up. In both cases the next words are typed
  // without a click, so the focus has to return to the note by itself.
  for (const [key, text] of [
    ['Enter', ' ONE'],
    ['Escape', ' TWO'],
  ]) {
    await tab.getByRole('button', { name: 'Link', exact: true }).click();
    await tab.getByRole('dialog').getByRole('textbox').fill('https://a.example/');
    await tab.keyboard.press(key);
    await tab.getByRole('dialog').waitFor({ state: 'detached' });
    await tab.keyboard.type(text);
  }
  // A link must stand before the words, and nothing between the two additions. A link from the
  // dialog that was given up would separate them.
  await expect.poll(stored).toMatch(/a\.example.* ONE TWO/);
  const rename = tab.getByRole('button', { name: 'Rename Mine' });
  await rename.press('Enter');
  await tab.keyboard.press('Enter');
  // The dialog was opened from this button by keyboard, so the focus belongs back on it.
  await expect.poll(() => rename.evaluate(button => button === document.activeElement)).toBe(true);
});

test('what a phone offers for an empty note opens', async () => {
  ({ guid } = await app.notes.create({ title: '', vqml: '<vq-note></vq-note>' }));
  // openTab can't be used, because it waits for "first" and this note is empty.
  const tab = await context.newPage();
  await tab.goto(`${app.address}#${guid}`);
  await choose(tab, 'Size', 'phone');
  const offer = (name: string) => tab.frameLocator('iframe').getByRole('button', { name, exact: true });
  for (const name of ['Upload File', 'Audio Recording', 'Add Video'])
    await Promise.all([tab.waitForEvent('filechooser'), offer(name).click()]);
  for (const name of ['Ask AI to write', 'More', 'Apply Templates']) {
    await offer(name).click();
    await tab.getByRole('dialog').getByText('Cancel').click();
  }
});

test('a link that is tapped on a phone is opened, changed and removed', async () => {
  const vqml = '<vq-note><div>to <a href="https://a.example/">first</a></div></vq-note>';
  ({ guid } = await app.notes.create({ title: 'Link', vqml }));
  const tab = await openTab();
  await choose(tab, 'Size', 'phone');
  await tab.locator('iframe[src*=android]').waitFor();
  const pick = async (entry: string) => {
    await noteIn(tab).getByText('first').click();
    await tab.getByRole('dialog').getByText(entry, { exact: true }).click();
  };
  // "Open" must lead to a new page. It is closed before the next step, which goes on in the tab.
  const [page] = await Promise.all([context.waitForEvent('page'), pick('Open')]);
  await page.close();
  await pick('Edit');
  await tab.getByRole('dialog').getByRole('textbox').fill('https://b.example/');
  await tab.keyboard.press('Enter');
  await expect.poll(stored).toContain('<a href="https://b.example/"');
  await pick('Remove');
  // The link goes and its words stay. The pattern has no tag between them, so a remaining one
  // would fail it.
  await expect.poll(stored).toMatch(/to first/);
});

test('the menu of a file on a phone deletes and opens it', async () => {
  await storeFile();
  const tab = await openTab();
  await choose(tab, 'Size', 'phone');
  await tab.locator('iframe[src*=android]').waitFor();
  const pick = async (entry: string) => {
    await noteIn(tab).locator('[data-attachment-menu=true]').last().click();
    await tab.getByRole('dialog').getByText(entry).click();
  };
  await write(tab, '!');
  await pick('Delete');
  // One tag is left of the two, and the line that was written before the menu was used is
  // untouched.
  await expect.poll(stored).toMatch(/first!<\/div><vq-media[^>]*><\/vq-note>/);
  // What a browser doesn't show is saved.
  await Promise.all([context.waitForEvent('page'), pick('Open')]);
});

test('the bar of a phone leads to a link and to the AI', async () => {
  const tab = await openTab();
  await choose(tab, 'Client', 'android');
  await tab.locator('iframe[src*=android]').waitFor();
  for (const [button, answer] of [
    ['Link', 'https://a.example/'],
    ['Write with AI', 'About tea'],
  ]) {
    // Puts the caret into the note before each dialog, so that the answer has a place to go to.
    await write(tab, ' ');
    await tab.getByRole('button', { name: button, exact: true }).click();
    await tab.getByRole('dialog').getByRole('textbox').fill(answer);
    await tab.keyboard.press('Enter');
    await expect.poll(stored).toContain(answer);
  }
});

/** The others ask for something first. */
const tools = /^(?!Undo|Redo|Write with AI|Picture|File|Link)/;

test.each(['kordo', 'dravo'])(
  'each tool of a phone’s bar does as recorded in %s, and Undo takes it back',
  async editor => {
    const tab = await openTab();
    await choose(tab, 'Client', 'android');
    await choose(tab, 'Program', editor);
    await tab.locator(`iframe[src*="${editor}-android"]`).waitFor();
    await editableIn(tab).getByText('first').waitFor();
    // Asks the editor for its content and not the server. The effect of a button can thus be read
    // right after it was pressed, without waiting for a save.
    const saved = () =>
      noteIn(tab).evaluate(() => JSON.parse((window as any).VQ.queryCommandValue('content')).value as string);
    const bar = tab.getByRole('toolbar', { name: 'Formatting' });
    const press = (name: string) => bar.getByRole('button', { name, exact: true }).click();
    const lines: string[] = [];
    // The list is taken once, before any tool is used. Undo is left out of it by the pattern, as
    // it is pressed after each tool that had an effect.
    for (const button of await bar.getByRole('button', { name: tools }).all()) {
      const name = (await button.getAttribute('aria-label'))!;
      // Selects the word anew, since a tool or its undoing may have moved the selection.
      await noteIn(tab)
        .getByText('first')
        .dblclick({ position: { x: 10, y: 8 } });
      const before = await saved();
      await press(name);
      const after = await saved();
      lines.push(`${name}: ${after}\n`);
      // Such a tool is recorded but not undone: Undo would take back something from before it.
      if (after === before) continue;
      await press('Undo');
      await expect.poll(saved, { message: `${name}, undone` }).toBe(before);
    }
    // Takes out what is generated and would differ from run to run. A style of
    // "--vq-id:ab12;color:red" becomes "color:red", so the record contains just what a tool does.
    const steady = lines
      .join('')
      .replace(/<!DOCTYPE[^>]*>|(?:--vq-(?:blockId|cellId|rowId|colId|id):|other-props:)[^;"]*;?/gi, '');
    await expect(steady).toMatchFileSnapshot(`hostApp.tools.${editor}.txt`);
  },
);

test('the open page goes on as it is when another note is renamed or deleted, or the colours change', async () => {
  const tab = await openTab();
  await write(tab, 'NEW');
  await tab.getByLabel('Dark').click();
  await tab.frameLocator('iframe').locator('html[data-theme=dark]').waitFor();
  await tab.getByRole('button', { name: 'Other', exact: true }).hover();
  await tab.getByRole('button', { name: 'Rename Other' }).click();
  await tab.getByRole('dialog').getByRole('textbox').fill('Another');
  await tab.keyboard.press('Enter');
  await tab.getByRole('button', { name: 'Another', exact: true }).hover();
  await tab.getByRole('button', { name: 'Delete Another' }).click();
  await tab.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(async () => (await app.notes.list()).length).toBe(1);
  // Undo still knows "NEW", though another note was renamed and deleted and the colours changed in
  // the meantime. A page that had been loaded again would have lost its history, and the word
  // would stay.
  await noteIn(tab).press('Control+z');
  await noteIn(tab).getByText('NEW').waitFor({ state: 'detached' });
});

test('the graph shows notes as they are on the shelf now', async () => {
  const tab = await openTab();
  await choose(tab, 'Program', 'graph');
  // Reads what the app passed to the graph from the panel where its calls are listed. The quotes
  // in the checks make sure that a whole title is meant.
  const shown = tab.locator('.bridge li', { hasText: 'setupKnowledgeGraph' }).first().locator('pre');
  await expect.poll(() => shown.textContent()).toContain('"Other"');
  await tab.getByRole('button', { name: 'Other', exact: true }).hover();
  await tab.getByRole('button', { name: 'Rename Other' }).click();
  await tab.getByRole('dialog').getByRole('textbox').fill('Another');
  await tab.keyboard.press('Enter');
  await expect.poll(() => shown.textContent()).toContain('"Another"');
  await tab.getByRole('button', { name: 'Another', exact: true }).hover();
  await tab.getByRole('button', { name: 'Delete Another' }).click();
  await tab.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => shown.textContent()).not.toContain('"Another"');
});

test('who presses the keys for a cut twice can still paste what was cut', async () => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const tab = await openTab();
  const clipboard = () => tab.evaluate(() => navigator.clipboard.readText());
  await noteIn(tab).getByText('bold').dblclick();
  await tab.keyboard.press('Control+x');
  // The first cut must have reached the clipboard before the second is pressed, or the last check
  // couldn't tell which of them wrote it.
  await expect.poll(clipboard).toBe('bold');
  // Nothing is selected any more. A cut of nothing must leave the clipboard alone.
  await tab.keyboard.press('Control+x');
  // By the time that this has been stored, the clipboard would have been written, too.
  await tab.keyboard.type('!');
  await expect.poll(stored).toContain('!');
  expect(await clipboard()).toBe('bold');
});

test('a node that is copied into another mind map has its picture there, too', async () => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const hash = await app.notes.addResource(Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>'));
  const url = `/resources/${hash}?type=image%2Fsvg%2Bxml`;
  const resources = { [hash]: { hash, mime: 'image/svg+xml', filename: 'a.svg', filesize: 1, url } };
  // Stores a map with one branch, named after the title so that each map's node can be found by
  // its text. Without a picture, the field is left out of the JSON and the note gets no resources.
  const map = (title: string, relatedImage?: object) => {
    const tree = {
      id: '1',
      name: title,
      children: [{ id: '2', name: `in ${title}`, children: [], relatedImage }],
    };
    const vqml = `<vq-note><center>${JSON.stringify(tree)}</center></vq-note>`;
    return app.notes.create({ title, contentClass: 'MINDMAP', vqml, ...(relatedImage && { resources }) });
  };
  const { guid: copy } = await map('B');
  await map('A', { hash, width: 40, height: 20 });
  const tab = await openTab();
  const press = async (title: string) => {
    // Opens the map and clicks its branch, so that copying and pasting apply to that node.
    await tab.getByRole('button', { name: title, exact: true }).click();
    await tab.frameLocator('iframe').getByText(`in ${title}`).click();
  };
  await press('A');
  await tab.keyboard.press('Control+c');
  await press('B');
  await tab.keyboard.press('Control+v');
  // The map that is pasted into had no files before. It now needs the file's entry as well as the
  // hash in its tree.
  await expect
    .poll(() => app.notes.read(copy))
    .toMatchObject({ resources, vqml: expect.stringContaining(hash) });
});

test('a cut of words on a card, or with only a caret in a row, leaves the node where it is', async () => {
  const relatedUrl = { type: 'link', url: 'https://example.com', title: 'words' };
  const branch = { id: '2', name: 'in A', relatedUrl, children: [{ id: '3', name: 'leaf' }] };
  const tree = JSON.stringify({ id: '1', name: 'A', children: [branch] });
  const vqml = `<vq-note><center>${tree}</center></vq-note>`;
  await app.notes.create({ title: 'A', contentClass: 'MINDMAP', vqml });
  const tab = await openTab();
  await tab.getByRole('button', { name: 'A', exact: true }).click();
  const page = tab.frameLocator('iframe');
  // Presses the keys for a cut and returns the map's content from the editor. As "leaf" hangs
  // below the branch, its presence shows that the branch wasn't taken out.
  const cut = async () => {
    await tab.keyboard.press('Control+x');
    return page.locator('body').evaluate(() => (window as any).VQ.queryCommandValue('content') as string);
  };
  await page.getByText('in A').click();
  await page.locator('.node__link-icon').hover();
  // Selects a word on the card of the link. The cut belongs to that word, although the node
  // beneath is still the chosen one.
  await page.locator('#mindmap__modal-content').dblclick();
  expect(await cut()).toContain('leaf');

  await tab.getByRole('button', { name: 'Map or outline' }).click();
  await page.locator('[id="2"] > .outline__item .outline__text').click();
  await page.locator('.outline__link').hover();
  // The button takes the focus, and leaves with the link.
  await page.locator('.outline__link-card button').last().click();
  expect(await cut()).toContain('leaf');
});

test('the text of a node that is cut whole can be pasted back', async () => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const tree = JSON.stringify({ id: '1', name: 'A', children: [{ id: '2', name: 'words' }] });
  const vqml = `<vq-note><center>${tree}</center></vq-note>`;
  // This guid belongs to the test alone. openTab still opens "Mine", and the map is reached from
  // the shelf.
  const { guid } = await app.notes.create({ title: 'A', contentClass: 'MINDMAP', vqml });
  const tab = await openTab();
  await tab.getByRole('button', { name: 'A', exact: true }).click();
  await tab.frameLocator('iframe').getByText('words').dblclick();
  await tab.frameLocator('iframe').locator('[contenteditable]:focus').waitFor();
  // Select all, cut, paste and one more character. The quotes in the check make it the node's
  // whole text: neither lost, nor doubled, nor moved to another node.
  for (const key of ['Control+a', 'Control+x', 'Control+v', '!']) await tab.keyboard.press(key);
  await expect.poll(async () => (await app.notes.read(guid)).vqml).toContain('"words!"');
});

test.each([
  ['that is called like its root takes over the root’s new text', 'Rome', 'Naples'],
  ['keeps another title that it was given', 'Given', 'Given'],
])('a mind map %s', async (_, title, later) => {
  const tree = JSON.stringify({ id: '1', name: 'Rome', children: [{ id: '2', name: 'words' }] });
  const vqml = `<vq-note><center>${tree}</center></vq-note>`;
  const { guid } = await app.notes.create({ title, contentClass: 'MINDMAP', vqml });
  const tab = await openTab();
  const map = () => app.notes.read(guid);
  // Replaces the whole text of one node. Going to the other note at the end makes the app store
  // the map, so the checks can read it at once.
  const writeIn = async (node: string, text: string) => {
    await tab.getByRole('button', { name: title, exact: true }).click();
    await tab.frameLocator('iframe').getByText(node).dblclick();
    await tab.frameLocator('iframe').locator('[contenteditable]:focus').waitFor();
    await tab.keyboard.press('Control+a');
    await tab.keyboard.type(text);
    await showOther(tab);
  };
  // A change below the root leaves the title alone in both cases.
  await writeIn('words', 'hotel');
  expect(await map()).toMatchObject({ title, vqml: expect.stringContaining('"hotel"') });
  // With the title "Rome" the map is still called like its root and becomes "Naples" with it. With
  // "Given" the root changes and the title stays.
  await writeIn('Rome', 'Naples');
  expect(await map()).toMatchObject({ title: later, vqml: expect.stringContaining('"Naples"') });
});

test('a new mind map that is named before its first text keeps the name', async () => {
  const tab = await openTab();
  await tab.getByRole('button', { name: 'New mind map' }).click();
  const root = tab.frameLocator('iframe').locator('.node__content-text').first();
  await root.waitFor();
  await tab.getByRole('button', { name: 'Rename Mind map' }).press('Enter');
  await tab.getByRole('dialog').getByRole('textbox').fill('Travel');
  await tab.keyboard.press('Enter');
  // The new name must be on the shelf before the root is written in. The root's text would
  // otherwise be free to become the title.
  await tab.getByRole('button', { name: 'Travel', exact: true }).waitFor();
  await root.click();
  await tab.keyboard.type('Rome');
  await showOther(tab);
  const { guid } = (await app.notes.list()).find(({ title }: { title: string }) => title === 'Travel');
  expect((await app.notes.read(guid)).vqml).toContain('"Rome"');
});

test('a new mind map takes typing at once, and keeps each picture that is put into it', async () => {
  const tab = await openTab();
  await tab.getByRole('button', { name: 'New mind map' }).dblclick();
  await tab.keyboard.type('Green ');
  // The first word is typed while the app's own page has the focus, the second once it has passed
  // to the frame. The title "Green Tea" shows that both ended up in the root, in order.
  await expect.poll(() => tab.evaluate(() => document.activeElement?.tagName)).toBe('IFRAME');
  await tab.keyboard.type('Tea');
  await tab.keyboard.press('Enter');
  await tab.getByRole('button', { name: 'Green Tea', exact: true }).waitFor();
  // The two notes from the setup were made without a content class, so this leaves the maps.
  const maps = async () =>
    (await app.notes.list()).filter(({ contentClass }: { contentClass: string }) => contentClass);
  const pictures = async () => {
    const vqml = (await app.notes.read((await maps())[0].guid)).vqml as string;
    // Splitting gives one piece more than there are occurrences: two pictures make three pieces.
    return vqml.split('"relatedImage"').length - 1;
  };
  for (const count of [1, 2]) {
    await tab.keyboard.press('Tab');
    await tab.keyboard.press('Escape');
    const [chooser] = await Promise.all([
      tab.waitForEvent('filechooser'),
      tab.evaluate(() => (window as any).hostObjects.noteEditor.handlePageEvent('insertImage', '{}')),
    ]);
    const buffer = await tab.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } });
    const drawing = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="80" height="40"/>');
    // The second file is a drawing, so the test covers a picture made of pixels and one made of
    // shapes.
    await chooser.setFiles([
      count === 1
        ? { name: '1.png', mimeType: 'image/png', buffer }
        : { name: '2.svg', mimeType: 'image/svg+xml', buffer: drawing },
    ]);
    // The next node would get this picture if it came first.
    await expect.poll(pictures).toBe(count);
  }
  // The double click on the button must have made a single map.
  expect(await maps()).toHaveLength(1);
  expect(Object.keys((await maps())[0].resources)).toHaveLength(2);
  const page = tab.frameLocator('iframe');
  await tab.getByRole('button', { name: 'Map or outline' }).click();
  await page.locator('.outline__image').first().click();
  await page.locator('.outline__image-handle--delete').waitFor();
  // The clipboard takes no picture: the row stays.
  await tab.keyboard.press('Control+x');
  await page.locator('.outline__image').last().click();
  await expect.poll(() => page.locator('.outline__image').count()).toBe(2);
  await expect.poll(pictures).toBe(2);
  await page.locator('.outline__image-handle--delete').click();
  // Deleting asks first. After the answer one of the two pictures is left in the stored tree.
  await tab.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(pictures).toBe(1);
});

test('a note that can not be written stays open, says why, and is there after a new start', async () => {
  const tab = await openTab();
  const writeFile = vi
    .spyOn(app.notes, 'writeFile')
    .mockRejectedValue(Object.assign(new Error(), { code: 'EROFS' }));
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  try {
    await write(tab, 'LATE');
    await tab.getByRole('alert').getByText('the notes folder can’t be written').waitFor();
    // The same array keeps growing with each attempt, so its length can be watched after it was
    // taken out here.
    const { calls } = writeFile.mock;
    const tried = calls.length;
    await tab.getByRole('button', { name: 'Other', exact: true }).click();
    // More than one further attempt is required, since one of them may have been due without the
    // click. With one attempt so far, the wait ends at the third.
    await expect.poll(() => calls.length).toBeGreaterThan(tried + 1);
    expect(await noteIn(tab).innerText()).toContain('LATE');
    // With unsaved text the page asks before it is left. The question has to be accepted, or the
    // reload couldn't go on.
    tab.once('dialog', dialog => dialog.accept());
    await tab.reload();
    await tab.getByRole('alert').getByText('What you last wrote in “Mine” isn’t saved yet').waitFor();
    await noteIn(tab).getByText('first').waitFor();
    // The text that waits must not appear as a note of its own: the shelf has the two that exist.
    expect(await tab.locator('.shelf li').count()).toBe(2);
  } finally {
    writeFile.mockRestore();
    errors.mockRestore();
  }
  // With the real method back, the waiting text must return to its note without anything being
  // typed. The count below shows that no copy was needed.
  await noteIn(tab).getByText('LATE').waitFor();
  expect(await app.notes.list()).toHaveLength(2);
});

test.each(['New note', 'Delete'])('%s says why it fails, and the open note can be written on', async name => {
  const tab = await openTab();
  const refusal = Object.assign(new Error(), { code: 'EACCES' });
  // Both methods fail in both cases, so the same setup serves the test for a new note and the one
  // for deleting.
  const spies = (['create', 'remove'] as const).map(each =>
    vi.spyOn(app.notes, each).mockRejectedValue(refusal),
  );
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  try {
    await tab.getByRole('button', { name: name === 'Delete' ? 'Delete Mine' : name }).click();
    // Deleting has to be confirmed in a second step; the exact name tells that button from "Delete
    // Mine" and "Delete Other".
    if (name === 'Delete') await tab.getByRole('button', { name, exact: true }).click();
    await tab.getByRole('alert').getByText('That didn’t work: the notes folder can’t be written').waitFor();
  } finally {
    for (const spy of [...spies, errors]) spy.mockRestore();
  }
  await write(tab, 'ON');
  await expect.poll(stored).toContain('ON');
});

test.each(['aborted', 'missing'])('a page that is %s at first is fetched again', async state => {
  let count = 0;
  // Set on the context, as openTab makes the tab itself and the first request would be gone before
  // a route on the tab could be added.
  await context.route('**/pages/kordo-*.html', route => {
    // The count is zero at the first request, which is refused, and greater at the later ones,
    // which pass.
    if (count++) return route.continue();
    return state === 'aborted' ? route.abort() : route.fulfill({ status: 404 });
  });
  await write(await openTab(), 'THERE');
  await expect.poll(stored).toContain('THERE');
});

test('an empty folder says so', async () => {
  // Removes the two notes from the setup again. The address is then opened without a hash, as
  // there is no note to name.
  for (const note of await app.notes.list()) await app.notes.remove(note.guid);
  const tab = await context.newPage();
  await tab.goto(app.address);
  await tab.getByText('No notes yet').waitFor();
  await tab.getByRole('button', { name: 'Write the first one' }).click();
  await editableIn(tab).waitFor();
});

/** What one writes beside the note's text: in its title, in forms, names and comments. */
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';
import { media, resources } from './kordoMedia.ts';

/**
 * One browser and one page serve nearly every test below, each of which sets up its note anew on
 * that page. So what a test leaves open or written may meet the next one, which is why several end
 * with Escape.
 */
const browser = await launch();
let editor: EditorPage;
let page: Page;

/**
 * The words “link”, “code” and “tea” each stand once as a whole text, so that an exact text search
 * finds one place for each. “tea” comes last, below the code and the file.
 */
const note = `<vq-note><div>a <a href="https://a.test/">link</a> here</div>${codeBlock('code')}${media('pdf')}<div>tea</div></vq-note>`;

beforeAll(async () => {
  editor = await EditorPage.open(browser, 'win', {
    viewport: { width: 1400, height: 800 },
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  page = editor.page;
  // The route must stand before `initialize`, for it catches only sockets that are opened after
  // it. Its handler does nothing, so the page gets an open connection on which no server answers.
  await page.routeWebSocket(/rooms/, () => {});
  await editor.initialize({ realtime: { url: 'ws://127.0.0.1:1/rooms' } });
});
afterAll(() => browser.close());

/**
 * `option` is spread last and so wins over the defaults: `{ editable: false }` gives a note that
 * can only be read.
 */
const open = async (option = {}) => {
  await editor.setup(note, { editable: true, resources: Object.values(resources), ...option });
  // It moves the text below it when it is drawn.
  await page.getByText('a.pdf').waitFor();
};
const run = (name: string, value?: unknown) => editor.call('execCommand', name, value);
const dialog = () => page.getByRole('dialog');
const inDialog = () => dialog().getByRole('textbox').last();

async function ask(command: string, value?: unknown): Promise<Locator> {
  // The pattern is open at its end because a test may have written behind the word. After “note”
  // was typed there the line reads “teanote”, which an exact search for “tea” would miss.
  await page.getByText(/^tea/).click();
  await run(command, value);
  return inDialog();
}

async function search(): Promise<Locator> {
  await page.locator('[data-cmd=searchAndReplace]').click();
  return page.getByRole('search').getByRole('textbox').first();
}

/**
 * Builds on `search`, since the button is in the search bar. With the second field shown, the
 * first text box holds what is searched and the last one what replaces it. `exact` keeps out
 * buttons whose names merely contain the word.
 */
async function replacement(): Promise<Locator> {
  await search();
  await page.getByRole('search').getByRole('button', { name: 'Replace', exact: true }).click();
  return page.getByRole('search').getByRole('textbox').last();
}

test.each(['createlink', 'mathblock', 'bookmark', 'onlinevideo', 'baidumap'])(
  'Tab stays in a form: %s',
  async command => {
    await open();
    const field = await ask(command);
    // A dispatched event has no default action in the browser, so a button that has the focus
    // afterwards was given it by the page's own key handler.
    await field.fill('x');
    // Safari would pass over the buttons to the note's title.
    await field.dispatchEvent('keydown', { key: 'Tab' });
    expect(await dialog().locator('button:focus').count()).toBe(1);
    // Fifty real presses go round the form's few fields and buttons many times. Had one of them
    // led out, the focus would not be found in the dialog at the end.
    for (let i = 0; i < 50; i++) await page.keyboard.press('Tab');
    expect(await dialog().locator(':focus').count()).toBe(1);
    // With the form closed, the typed character shows where the caret has returned to: behind the
    // word that was clicked in `ask`.
    await page.keyboard.press('Escape');
    await page.keyboard.type('!');
    expect(await editor.content()).toContain('tea!');
  },
);

// The first value completes the test's name. The second is code that is put behind
// `navigator.clipboard.`, and where it is empty the page's own `writeText` stays.
test.each([
  ['', ''],
  [', also where the page may not use the clipboard by itself', 'writeText = () => Promise.reject()'],
])('after “Copy” in a link’s panel one writes on in the text%s', async (_, refuse) => {
  await open();
  await page.getByText('link', { exact: true }).click();
  await page.keyboard.press('ArrowLeft');
  // A known other text goes in first, or the poll below could be content with an address that the
  // case before has left in the clipboard.
  await page.evaluate(`navigator.clipboard.writeText('before')`);
  // Without `void` the assignment would yield the function itself, and Playwright calls a function
  // that an evaluated string results in.
  if (refuse) await page.evaluate(`void (navigator.clipboard.${refuse})`);
  await dialog().getByRole('button', { name: 'Copy' }).click();
  await expect.poll(() => page.evaluate('navigator.clipboard.readText()')).toBe('https://a.test/');
  // The refusing function is an own property that hides the browser's method. Deleting it uncovers
  // the method again for the tests that follow on this page; where nothing was put in, it does
  // nothing.
  await page.evaluate('void delete navigator.clipboard.writeText');
  await page.keyboard.type('!');
  // The tags are taken out first, and the pattern takes the mark at any place in the word: “a
  // lin!k here” passes, “a link here!” does not.
  expect((await editor.content()).replace(/<[^>]*>/g, '')).toMatch(/a \w*!\w* here/);
});

/**
 * The exclamation mark must follow the closing tag at once, so it is neither part of the link nor
 * written in place of the word.
 */
const linked = /<a [^>]*b\.test[^>]*>tea<\/a>!</;
// Each way is a function because the table is built before `beforeAll` has run, when `page` and
// `editor` are still unset.
test.each<[what: string, give: () => Promise<unknown>, RegExp]>([
  [
    'an address in the form',
    async () => {
      await run('createlink');
      await inDialog().fill('https://b.test/');
      await page.keyboard.press('Enter');
    },
    linked,
  ],
  ['an address in the app', () => run('createlink', 'https://b.test/'), linked],
  ['other words in the app', () => run('replace', { keyword: 'tea', target: 'milk' }), />milk!</],
])('who gives selected words %s writes on behind them', async (_, give, expected) => {
  await open();
  await page.getByText('tea', { exact: true }).dblclick();
  await give();
  await page.keyboard.type('!');
  const content = await editor.content();
  // The second argument is the message of a failure: the last 400 characters of the note, where
  // the word stands.
  expect(content, content.slice(-400)).toMatch(expected);
});

test.each<[string, () => Promise<Locator>]>([
  ['a link', () => ask('createlink')],
  ['a formula', () => ask('mathblock')],
  ['a search', search],
])('what the host pastes goes into the field for %s while one writes there', async (_, openField) => {
  await open();
  const field = await openField();
  await field.fill('te');
  // The host's command carries no target, so the focus decides. “te” and the pasted “a” and the
  // typed “!” make “tea!” in the field, while the word in the note stays as it was.
  await run('paste', { values: [{ type: 'text/plain', value: 'a' }] });
  await page.keyboard.type('!');
  expect(await field.inputValue()).toBe('tea!');
  expect(await editor.content()).toContain('>tea<');
  await page.keyboard.press('Escape');
});

test('no form to write with opens in a note that can only be read', async () => {
  await open({ editable: false });
  await page.getByText('tea', { exact: true }).dblclick();
  // The word is selected beforehand, so a refusal is not for want of a selection. The command's
  // answer comes as a string, hence 'false' in quotes.
  for (const command of ['createlink', 'crypt', 'mathblock', 'bookmark', 'onlinevideo', 'baidumap'])
    expect(await run(command), command).toBe('false');
});

test('a comment that can’t be made is not written over the selected words', async () => {
  // A page of its own, on which the socket route from `beforeAll` does not hold, as that was set
  // for the shared page alone. It is closed at the end, while the browser stays for the other
  // tests.
  const alone = await EditorPage.open(browser, 'win', { viewport: { width: 1400, height: 800 } });
  await alone.initialize({ realtime: { url: 'ws://127.0.0.1:1/rooms' } });
  await alone.setup('<vq-note><div>tea</div></vq-note>', {
    editable: true,
    realtime: { convertToRTE: true },
  });
  await alone.page.getByText('tea', { exact: true }).dblclick();
  await alone.call('execCommand', 'triggerThreadEditor', {});
  await alone.page.getByRole('complementary').waitFor();
  await alone.page.keyboard.type('!');
  // The selected word must survive: “tea!” shows that the key went behind it, where “!” alone
  // would mean that it was written over.
  expect(await alone.content()).toContain('>tea!<');
  await alone.page.close();
});

test.each<[string, () => Promise<Locator>, () => Locator]>([
  ['other symbols for a formula', () => ask('mathblock'), () => page.getByRole('tab', { name: 'Operators' })],
  ['a web page that is none', () => ask('bookmark'), () => dialog().getByRole('button', { name: 'Create' })],
  ['the next match', search, () => page.getByRole('search').getByRole('button', { name: 'Next' })],
  ['upper case', search, () => page.getByRole('search').getByRole('button', { name: 'Match case' })],
])('after a press for %s one writes on in the field', async (_, openField, button) => {
  await open();
  const field = await openField();
  await field.fill('te');
  // A click on a button normally takes the focus from the field. “te” and then “a” make “tea” only
  // if the field has it again, with the caret at the end.
  await button().click();
  await page.keyboard.type('a');
  expect(await field.inputValue()).toBe('tea');
  await page.keyboard.press('Escape');
});

/**
 * The ways to a field, by the words that go into the test names. Each expects a note that `open`
 * has set up and returns the field, which the tests then click themselves.
 */
const fields: Record<string, () => Promise<Locator>> = {
  'the title': async () => page.locator('vq-noteheader textarea'),
  'what is searched': search,
  'what replaces it': replacement,
  'a formula': () => ask('mathblock'),
  'a link’s address': () => ask('createlink'),
  'the name of code': async () => {
    // The double click puts an input in the place of the name, with the same class. So the tag is
    // part of the second selector.
    await page.locator('.cm-title').dblclick();
    return page.locator('input.cm-title');
  },
  'the name of a file': async () => {
    await page.getByText('a.pdf').click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Rename' }).click();
    return page.getByRole('textbox', { name: 'Rename' });
  },
  'a comment': async () => {
    // Comments need a note that is set up with `realtime`, so this one is opened afresh. That
    // drops what the test has written before, and “note” is typed once more for the undo test to
    // look for at its end.
    await open({ realtime: { convertToRTE: true } });
    await page.getByText('tea', { exact: true }).click();
    await page.keyboard.type('note');
    await page.getByText(/^tea/).dblclick();
    await run('triggerThreadEditor', {});
    return page.locator('.__commentEditor__');
  },
};

test.each(Object.keys(fields))(
  'undo and redo work in %s, by the app and by keys, and never in the note',
  async name => {
    await open();
    await page.getByText('tea', { exact: true }).click();
    await page.keyboard.type('note');
    const field = await fields[name]();
    await field.click();
    // Some fields are not empty at first, the title for one. So the test returns to what was there
    // and not to an empty string.
    const before = await field.inputValue();
    const text = async () => (await editor.content()).replace(/<[^>]*>/g, '');
    // Selecting everything between the two words makes them two steps: “one” takes the place of
    // the old value, “two” that of “one”.
    await page.keyboard.press('Control+a');
    await page.keyboard.type('one');
    await page.keyboard.press('Control+a');
    await page.keyboard.type('two');
    const seen = async (step: () => Promise<unknown>) => {
      await step();
      return field.inputValue();
    };
    // Each round starts from “two” and ends there again, so the app's commands and the keys can be
    // held to the same two values.
    for (const [undo, redo] of [
      [() => run('undo'), () => run('redo')],
      [() => page.keyboard.press('Control+z'), () => page.keyboard.press('Control+y')],
    ]) {
      expect(await seen(undo)).toBe('one');
      expect(await seen(redo)).toBe('two');
    }
    // Ten steps back are far more than the field has. The surplus must end at its first value and
    // not go on into the note, where “note” was written just before.
    for (let i = 0; i < 5; i++) await run('undo');
    for (let i = 0; i < 5; i++) await page.keyboard.press('Control+z');
    expect(await field.inputValue()).toBe(before);
    expect(await text()).toContain('note');
  },
);

/** A driven page keeps the focus unless it is told to do as a person's. */
async function leaveWindowForAWhile(meanwhile?: () => Promise<unknown>): Promise<void> {
  const driver = await page.context().newCDPSession(page);
  await driver.send('Emulation.setFocusEmulationEnabled', { enabled: false });
  const { windowId } = await driver.send('Browser.getWindowForTarget');
  // Minimized first, then normal. `meanwhile` runs at the start of the second round, when the
  // first has already seen the page lose the focus and the window is not yet restored.
  for (const windowState of ['minimized', 'normal'] as const) {
    if (windowState === 'normal') await meanwhile?.();
    await driver.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    if (windowState === 'normal') await page.bringToFront();
    await expect.poll(() => page.evaluate('document.hasFocus()')).toBe(windowState === 'normal');
  }
}

test.each(Object.keys(fields))(
  'who leaves the window while writing in %s comes back and writes on',
  async name => {
    await open();
    const field = await fields[name]();
    await field.click();
    // The caret goes behind what the field already holds, so that the value can be checked at its
    // end: “onetwo” with nothing between or after.
    await page.keyboard.press('End');
    await page.keyboard.type('one');
    await leaveWindowForAWhile();
    await page.keyboard.type('two');
    // Should the field have vanished, reading it would wait for it; the short limit makes that
    // fail soon.
    expect(await field.inputValue({ timeout: 2000 })).toMatch(/onetwo$/);
    await field.fill('');
  },
);

test('the app confirms a memo while another of its windows has the focus', async () => {
  await editor.setup(`<vq-note>${media('audio', [{ time: 10, text: 'memo' }])}</vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  await page.locator('.audio-marks').getByRole('button', { name: 'Edit' }).click();
  await page.keyboard.type('s');
  await leaveWindowForAWhile(() => run('confirmaudiomark'));
  // A search by text does not look at what a text field holds. So “memos” is found only once the
  // memo, “memo” and the typed “s”, is shown as text.
  await page.getByText('memos').waitFor({ timeout: 2000 });
});

test('who listens while writing a memo writes on in it, and takes another by “Edit”', async () => {
  const marks = [10, 20].map(time => ({ time, text: `at ${time}` }));
  await editor.setup(`<vq-note>${media('audio', marks)}</vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  const press = (name: string, row = page.locator('.audio-block')) =>
    row.getByRole('button', { name, exact: true }).click();
  // The one that is written stands above the other.
  const rows = page.locator('.audio-marks li');
  await press('Edit', rows.filter({ hasText: 'at 20' }));
  // One pixel from the left edge sets the caret before the first letter. So “b” gives “bat 20”,
  // and “c”, typed after the three presses on the player, gives “bcat 20” if the caret has not
  // moved.
  await page.getByRole('textbox', { name: 'Mark' }).click({ position: { x: 1, y: 8 } });
  await page.keyboard.type('b');
  for (const name of ['Play', 'Back 15 seconds', 'Pause']) await press(name);
  await page.keyboard.type('c');
  await press('Edit', rows.filter({ hasText: 'at 10' }));
  await page.keyboard.type('a');
  // The memos are stored in the note's markup in URI encoding, so it is decoded before they are
  // looked for. For the other memo the caret may start at either end: “aat 10” and “at 10a” both
  // pass.
  const memos = async () => decodeURIComponent(await editor.content()).match(/"text":"[^"]*"/g);
  expect(await memos()).toEqual([expect.stringMatching(/"(aat 10|at 10a)"/), '"text":"bcat 20"']);
});

test('a mark that one has made by mistake goes by the same button', async () => {
  await editor.setup(`<vq-note>${media('audio')}</vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  await page.getByRole('button', { name: 'Mark', exact: true }).click();
  await page.locator('.audio-marks input:focus').waitFor();
  // A press that follows at once is the same.
  await page.waitForTimeout(1000);
  await page.getByRole('button', { name: 'Unmark' }).click();
  await page.locator('.audio-marks').waitFor({ state: 'detached', timeout: 2000 });
});

/**
 * The body is the active element when nothing in the page has the focus. The lock tests use this
 * both ways: to see that the focus is gone and that it has come back.
 */
const isNowhere = () => page.evaluate('document.activeElement === document.body');

/**
 * Locks the note, runs `meanwhile` under the lock and unlocks. It does not wait for the focus to
 * return, since in some tests it must not; who expects it polls for it.
 */
async function lockForAWhile(meanwhile?: () => Promise<unknown>): Promise<void> {
  await run('active', false);
  // A shorter lock takes the focus from nobody.
  await expect.poll(isNowhere).toBe(true);
  await meanwhile?.();
  await run('active', true);
}

test.each(['the text', 'code', 'the title', 'the name of a file'])(
  'who writes in %s goes on there when the note, which was locked for a while, can be written in again',
  async name => {
    await open();
    // “the text” and “code” have no entry in `fields`, so there is no field for them. The place is
    // then clicked in the note itself, and the content is read instead of a field's value.
    const field = await fields[name]?.();
    await (field ?? page.getByText(name === 'code' ? name : 'tea', { exact: true })).click();
    await page.keyboard.press('End');
    await page.keyboard.type('one');
    await lockForAWhile();
    await expect.poll(isNowhere).toBe(false);
    await page.keyboard.type('two');
    expect(field ? await field.inputValue() : await editor.content()).toContain('onetwo');
  },
);

test.each([
  ['tea', 'code'],
  ['code', 'tea'],
])('who writes in “%s” and presses “%s” while the note is locked writes on there', async (from, to) => {
  await open();
  await page.locator('.cm-line').first().waitFor();
  await page.getByText(from, { exact: true }).click();
  // The press falls while nothing can be written. After the unlocking the caret must be in the
  // line that was pressed and not in the one left before: “codeon” or “teaon”.
  await lockForAWhile(() => page.getByText(to, { exact: true }).click());
  await page.keyboard.press('End');
  await page.keyboard.type('on');
  await expect.poll(() => editor.content()).toContain(`>${to}on`);
});

test('who turns elsewhere while the note is locked is not led back', async () => {
  await open();
  const [text, title] = [page.getByText('tea', { exact: true }), page.locator('vq-noteheader textarea')];
  await text.click();
  // Twice the focus is lost by the lock and something else is pressed: first the heading around
  // the title, then the text after the title. The mark typed afterwards must reach neither the
  // title nor the text.
  await lockForAWhile(() => page.locator('vq-noteheader h1').click());
  await page.keyboard.type('!');
  await title.click();
  await lockForAWhile(() => text.click());
  await page.keyboard.type('!');
  expect([await title.inputValue(), await editor.content()]).toEqual([
    'Note',
    expect.stringContaining('>tea<'),
  ]);
});

test.each(['text', 'code'])(
  'who reads on from %s with the space bar while the note is locked scrolls on, and writes nothing',
  async name => {
    const lines = '<div>a line</div>'.repeat(200);
    await editor.setup(`<vq-note><div>text</div>${codeBlock('code')}${lines}</vq-note>`, { editable: true });
    const line = page.getByText(name, { exact: true });
    await line.scrollIntoViewIfNeeded();
    await page.locator('.cm-line').first().waitFor();
    // The double click selects the word, so a space that reached the editor would write over it
    // and change the content.
    await line.dblclick();
    const before = await editor.content();
    // Counted in window heights: the wheel's 700 pixels in a window of 800 are about 0.88, well
    // over the 0.6 that is waited for.
    const scrolled = () => page.evaluate(() => window.scrollY / window.innerHeight);
    await lockForAWhile(async () => {
      await line.click();
      await page.mouse.wheel(0, 700);
      await expect.poll(scrolled).toBeGreaterThan(0.6);
    });
    const place = await scrolled();
    await page.keyboard.press('Space');
    await expect.poll(scrolled).toBeGreaterThan(place);
    expect(await editor.content()).toBe(before);
  },
);

test('a symbol that takes the place of a part of a formula is taken back', async () => {
  await open();
  const field = await ask('mathblock');
  await field.fill('a+b');
  await page.keyboard.press('Control+a');
  // The symbol goes in place of the selected “a+b”. One undo must bring back the whole, so the
  // change has to be in the field's own history.
  await dialog().getByRole('tabpanel').getByRole('button').first().click();
  expect(await field.inputValue()).not.toContain('a+b');
  await page.keyboard.press('Control+z');
  expect(await field.inputValue()).toBe('a+b');
});

test('a formula is still there when one comes back from a press beside its dialog, unless one has given it up', async () => {
  await open();
  await (await ask('mathblock')).fill('a+');
  // `ask` clicks into the text first, which is the press beside the dialog, and then gives the
  // command again. Escape is what gives a formula up, and the next form is empty.
  const field = await ask('mathblock');
  expect(await field.inputValue()).toBe('a+');
  await field.press('Escape');
  expect(await (await ask('mathblock')).inputValue()).toBe('');
  await page.keyboard.press('Escape');
});

test('a comment that takes the place of the outline is written in its field, not over the text', async () => {
  await open({ realtime: { convertToRTE: true } });
  await run('tablecontent', true);
  const outline = page.locator('.__tableContentNavBarCloseBtn__');
  await outline.waitFor();
  await page.getByText('tea', { exact: true }).dblclick();
  await run('triggerThreadEditor', {});
  // Typing must wait until the outline is gone: only then has the comment taken its place, and a
  // focus lost in the exchange would show.
  await outline.waitFor({ state: 'detached' });
  await page.keyboard.type('why');
  expect(await page.locator('.__commentEditor__').inputValue()).toBe('why');
});

test('who goes on from the title to the text takes back what was done there', async () => {
  await open();
  const title = page.locator('vq-noteheader textarea');
  await title.click();
  await page.keyboard.type('My ');
  const named = await title.inputValue();
  await page.getByText('tea').click();
  // Enter is the last step in the text, so undo must take back that and leave “My ” in the title.
  // The mark then shows that the caret is still in the text.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+z');
  await page.keyboard.type('!');
  expect(await title.inputValue()).toBe(named);
  expect(await editor.content()).toMatch(/>[^<]*![^<]*</);
});

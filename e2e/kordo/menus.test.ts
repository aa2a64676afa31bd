/*
 * Drives the editor's menus, panels, outline and search in a real page through Playwright, and
 * checks what the note holds afterwards. One browser is launched before the tests and shared by
 * them, while a test opens its own page, initializes the editor and loads a note into it. Most
 * tests then use a menu and type "!": the place where that character turns up in the saved content
 * shows where caret and focus went, or whether a selection was left to be overwritten. Menus open
 * and close asynchronously, so helpers and tests poll or wait for a role to appear or detach
 * before the next key is pressed.
 */
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { EditorPage, launch } from './editorPage.ts';
import { callout, codeBlock } from './kordoBlocks.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
// Closing the browser also closes its pages, which is why the tests can leave theirs open.
afterAll(() => browser.close());

/**
 * Several tests count positions in this note. A block's opening and closing take one each, so
 * "First line" fills 1 to 11, the list opens at 12, the text "item" starts at 15, the second item
 * opens at 21 and the "Last" block at 30. Changing the text shifts those numbers.
 */
const note =
  '<vq-note><div>First line</div><ul><li><div>item</div></li><li><div>next</div></li></ul><div>Last</div></vq-note>';

/**
 * The order matters: the editor is initialized first and gets its note afterwards. The English
 * locale is needed because the tests find entries and buttons by their English names. Tests that
 * need another locale, touch or plain defaults repeat these steps themselves.
 */
async function open(client = 'web'): Promise<EditorPage> {
  const editor = await EditorPage.open(browser, client);
  await editor.initialize({ rte: { locale: 'en' } });
  await editor.setup(note);
  return editor;
}

/**
 * A locator is looked up anew on every use, so this can be polled while the list is being
 * filtered.
 */
const rows = (page: Page) => page.getByRole('listbox').getByRole('option');

test('"/" looks for a block and inserts it', async () => {
  const editor = await open();
  const { page } = editor;
  await page.getByText('Last').click();
  await page.keyboard.press('End');
  // The space sets the slash off from "Last". The letters behind it narrow the list to a single
  // entry.
  await page.keyboard.type(' /quo');
  await expect.poll(() => rows(page).allInnerTexts()).toEqual(['Quote']);
  // Three presses take away "quo" but leave the slash, so the list must come back in full instead
  // of closing.
  for (const _ of 'quo') await page.keyboard.press('Backspace');
  await expect.poll(() => rows(page).count()).toBeGreaterThan(9);
  // One step down moves from the first entry to the one that makes a heading of level 1, as the
  // check for h1 below shows.
  await page.keyboard.press('ArrowDown');
  // Somebody else writes above meanwhile.
  await page.evaluate(
    '{ const { view } = VQ.getEditor(); view.dispatch(view.state.tr.insertText("New ", 1)); }',
  );
  // The four characters "New " have moved the slash since the menu opened. The range to be removed
  // has to move along, or Enter would cut out the wrong characters.
  await page.keyboard.press('Enter');
  await expect.poll(() => page.getByRole('listbox').count()).toBe(0);
  // The slash must be gone from the heading; the space typed before it may stay or not.
  expect(await editor.content()).toMatch(/<h1[^>]*>Last ?<\/h1>/);

  // Now the other way out: on a fresh line Escape closes the list, and the slash stays as plain
  // text.
  await page.keyboard.press('Enter');
  await page.keyboard.type('/');
  await rows(page).first().waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.getByRole('listbox').count()).toBe(0);
  expect(await editor.content()).toContain('>/</');
});

test('a slash that nobody means as a question leaves Enter to the text', async () => {
  const editor = await open();
  const { page } = editor;
  await page.getByText('Last').click();
  await page.keyboard.press('End');
  // The first text goes on with a space after the slash, the second with letters that fit no
  // entry. In both cases the list has to be gone before Enter, which must then break the line.
  for (const text of [' and / or', ' /whatever']) {
    await page.keyboard.type(text, { delay: 20 });
    await expect.poll(() => page.getByRole('listbox').count()).toBe(0);
    await page.keyboard.press('Enter');
  }
  // With tags turned into bars, the two texts have to stand in different blocks: at least one bar
  // lies between "or" and "/whatever". The blank in front of the second slash is optional.
  expect((await editor.content()).replace(/<[^>]+>/g, '|')).toMatch(/Last and \/ or\|+ ?\/whatever\|/);
});

test('a list writes "/" as any other character', async () => {
  const { page } = await open();
  await page.getByText('item').click();
  await page.keyboard.type('/');
  // The flag in the store is read once, without polling, since nothing is expected to appear that
  // one could wait for.
  expect(await page.evaluate('VQ.getStoreState().insertMenu.show')).toBe(false);
});

/**
 * Gives one "tag:text" for an opening tag directly followed by text, so '<li><div>item</div></li>'
 * yields "div:item" and the outer li yields nothing. Empty blocks are skipped, and so is text that
 * follows a closing tag, for instance the rest of a line after a bold word.
 */
const linesOf = async (editor: EditorPage) =>
  [...(await editor.content()).matchAll(/<(\w+)[^>]*>([^<\n]+)</g)].map(([, tag, text]) => `${tag}:${text}`);

// The text is typed in front of a dot, so the dot shows where a line was split. In "5 km/h" the
// slash is glued to a word: the list shows, yet Enter just breaks the line. After ArrowDown an
// entry counts as chosen, and "Plan/h" becomes a heading without "/h". With a space before the
// slash, as in "Plan /h2", Enter takes the entry at once.
test.each([
  ['5 km/h', ['Enter'], ['div:5 km/h', 'div:!.']],
  ['in docs/', ['Enter'], ['div:in docs/', 'div:!.']],
  ['Plan/h', ['ArrowDown', 'Enter'], ['h1:Plan!.']],
  ['Plan /h2', ['Enter'], ['h2:Plan !.']],
  ['Plan /', ['End', 'Enter'], ['div:Plan /.', 'div:!']],
])('"%s" and %j lose nothing that was meant as text', async (text, keys, expected) => {
  const editor = await open();
  const { page } = editor;
  await editor.setup('<vq-note><div>.</div></vq-note>');
  // Position 1 is inside the first block, before the dot.
  await editor.call('execCommand', 'selection', { anchor: 1, head: 1, focus: true });
  await page.keyboard.type(text);
  // The list appears in all five cases, so the difference in outcome comes from the keys and not
  // from a list that stayed away.
  await rows(page).first().waitFor();
  for (const key of keys) {
    await page.keyboard.press(key);
    // End moves the caret behind the dot and away from the slash, which closes the list. Enter has
    // to wait for that, as it is meant to start a new line here.
    if (key === 'End') await page.getByRole('listbox').waitFor({ state: 'detached' });
  }
  await page.keyboard.type('!');
  expect(await linesOf(editor)).toEqual(expected);
  // The cases of this table close their page at once instead of leaving it to the end of the run.
  await page.close();
});

test('the menu of blocks waits for the end of a word that an input method spells', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize({ rte: { locale: 'zh-CN' } });
  await editor.setup('<vq-note><div>计划 </div></vq-note>');
  await page.getByText('计划').click();
  await page.keyboard.press('End');
  await page.keyboard.type('/');
  await rows(page).first().waitFor();
  // The unfinished spellings are sent through a DevTools session, which Playwright offers for
  // Chromium; plain key presses would not produce a composition.
  const keyboard = await page.context().newCDPSession(page);
  for (const spelled of ['b', 'biao', "biao'ti"]) await composeWord(keyboard, spelled);
  // This ends the composition with the finished word. The list has to filter by these two
  // characters and not by the Latin letters spelled before, which would match none of the three
  // headings expected next.
  await keyboard.send('Input.insertText', { text: '标题' });
  await expect.poll(() => rows(page).allInnerTexts()).toEqual(['一级标题', '二级标题', '三级标题']);
  await page.keyboard.press('Enter');
  await page.keyboard.type('!');
  // The slash and the composed word are gone, the space before them is kept, and the caret stands
  // behind it.
  expect(await linesOf(editor)).toEqual(['h1:计划 !']);
});

/**
 * Hovers over the text until its handle shows, and returns the handle's locator. A single hover
 * may come before the page reacts to the pointer, so the whole movement is repeated.
 */
async function showHandle(page: Page, text: string, of: string) {
  const handle = page.locator(of);
  await expect
    .poll(async () => {
      // Without leaving first, a second hover would put the pointer where it already is, and the
      // page would see no new movement onto the text.
      await page.mouse.move(300, 500);
      await page.getByText(text).hover();
      return handle.isVisible();
    })
    .toBe(true);
  return handle;
}

/**
 * Resolves once the menu is visible, so callers can press keys or entries right away. List items
 * have a handle of their own and need its selector passed in.
 */
async function openBlockMenu(page: Page, text: string, of = '.block-drag-handle'): Promise<void> {
  await (await showHandle(page, text, of)).click();
  await page.getByRole('menu').waitFor();
}

test('a double click on an entry of a menu selects no word that stands below it', async () => {
  const editor = await open();
  const { page } = editor;
  // The same entry is reached from the slash, which opens a listbox, and from toolbar buttons. The
  // search for the entry below therefore accepts either role.
  const menus: [entry: string, open: () => Promise<void>][] = [
    ['Heading 3', () => page.keyboard.type('/')],
    ['Heading 3', () => page.getByRole('button', { name: 'Text style' }).click()],
    ['Divider', () => page.getByRole('button', { name: 'Insert block' }).click()],
  ];
  // A line is one long word of 36 letters with its number and a dot. The lines fill the space
  // under the menus, so a second press lands on a word, and the numbers tell which line was hurt.
  const lines = Array.from({ length: 15 }, (_, i) => `${'word'.repeat(9)}${i}.`);
  for (const [name, openMenu] of menus) {
    await editor.setup(`<vq-note><div>.</div>${lines.map(line => `<div>${line}</div>`).join('')}</vq-note>`);
    await editor.call('execCommand', 'selection', { anchor: 1, head: 1, focus: true });
    await openMenu();
    const entry = page.getByRole('listbox').or(page.getByRole('menu')).getByText(name, { exact: true });
    await entry.click();
    // The first press must have closed the menu, so that the second one falls on what lay beneath.
    await entry.waitFor({ state: 'detached' });
    // The count of 2 makes the browser take this press as the second half of a double click, which
    // selects a word in plain text. The "!" typed next would then replace that word.
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    await page.keyboard.type('!');
    const saved = await editor.content();
    expect(saved).toContain('!');
    // Collects the lines that no longer stand whole in their block; an empty list means that none
    // was touched.
    expect(lines.filter(line => !saved.includes(`>${line}<`))).toEqual([]);
  }
});

test('a double click on an entry of a menu presses no button of the toolbar that it covers', async () => {
  const editor = await open();
  const { page } = editor;
  await page.setViewportSize({ width: 1400, height: 900 });
  const style = '--vq-type:smarttable;';
  await editor.setup(
    `<vq-note><div>top</div><table style="${style}"><tbody><tr><td><p>cell</p></td></tr></tbody></table></vq-note>`,
  );
  await page.getByText('cell').dblclick();
  await page.getByRole('button', { name: 'More', exact: true }).first().click();
  const menu = page.getByRole('menu');
  await menu.waitFor();
  const tool = page.locator('#topmenu-container').getByRole('button', { name: 'Inline code' });
  // The open menu lies over this button. Clicking the locator would wait for the button to be
  // uncovered, so the test takes its coordinates and presses the mouse there.
  const { x, y } = (await tool.boundingBox())!;
  // The first press hits the menu's entry, and the second, sent after the menu has gone, falls on
  // the toolbar button at the same point. If that one counted, the typed "!" would come out as
  // inline code.
  await page.mouse.click(x + 9, y + 9);
  await menu.waitFor({ state: 'detached' });
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.keyboard.type('!');
  expect(await editor.content()).not.toContain('<code');
});

test('who comes back from another window by a double click on a word has it selected', async () => {
  const editor = await open();
  const { page } = editor;
  await editor.setup('<vq-note><div>first</div><div>second</div></vq-note>');
  await page.getByText('first').dblclick();
  await page.getByRole('button', { name: 'Bold', exact: true }).first().click();
  // A blur event on the window stands in for the change to another program. The double click that
  // follows belongs to no earlier press in this window and must select its word as usual.
  await page.evaluate(() => dispatchEvent(new Event('blur')));
  const { x, y } = (await page.getByText('second').boundingBox())!;
  await page.mouse.move(x + 9, y + 9);
  // A Mac keeps the first press for bringing the window to the front.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.keyboard.type('word');
  // "word" has to fill its block alone: had the double click selected nothing, letters of "second"
  // would still be there.
  expect(await editor.content()).toMatch(/first.*>word</);
});

test('the block menu stays with its block while others write above it', async () => {
  const editor = await open();
  const { page } = editor;
  await openBlockMenu(page, 'Last');
  await page.evaluate(() => {
    const { view } = (window as any).VQ.getEditor();
    view.dispatch(view.state.tr.insertText('Somebody wrote a good deal before: ', 1));
  });
  // The 35 inserted characters push the "Last" block from position 30 to 65, and 30 now lies
  // inside the first line. A menu that kept the old number would delete the wrong block.
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  expect(await linesOf(editor)).toEqual([
    'div:Somebody wrote a good deal before: First line',
    'div:item',
    'div:next',
  ]);
});

test('a copied line stays when others write above it while one scrolls by touch, and writes on', async () => {
  const editor = await EditorPage.open(browser, 'win', { hasTouch: true });
  const { page } = editor;
  await editor.initialize();
  await editor.setup(note);
  await openBlockMenu(page, 'Last');
  await page.getByRole('menuitem', { name: 'Copy' }).click();
  await page.getByRole('menu').waitFor({ state: 'detached' });
  const { x, y } = (await page.getByText('First line').boundingBox())!;
  // Playwright's own touchscreen offers taps, so the drag of 70 pixels is sent as raw touch
  // events.
  const touch = await page.context().newCDPSession(page);
  const at = (top: number) => [{ x: x + 30, y: top }];
  await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(y + 10) });
  await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(y + 80) });
  // The end of a touch is sent with an empty list of points, as no finger is left on the screen.
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.evaluate(
    '{ const { view } = VQ.getEditor(); view.dispatch(view.state.tr.insertText("Somebody", 1)); }',
  );
  // Neither the scrolling nor the change above may leave the copied line to be overwritten: "!"
  // has to follow "Last".
  await page.keyboard.type('!');
  expect((await linesOf(editor)).at(-1)).toBe('div:Last!');
});

test('the handle of an item opens the menu of that one, whatever others write above while it is pressed', async () => {
  const editor = await open();
  const { page } = editor;
  // Press and release are separate here, unlike in openBlockMenu, so that the other writer's
  // change falls between them.
  await (await showHandle(page, 'next', '.list-drag-handle')).hover();
  await page.mouse.down();
  // As long as the item above.
  await page.evaluate(
    '{ const { view } = VQ.getEditor(); view.dispatch(view.state.tr.insertText("Somebody", 1)); }',
  );
  await page.mouse.up();
  // The first item takes 8 positions, four letters and the edges of li and div, just as many as
  // "Somebody". So "item" now starts at 21, where "next" was when the mouse went down, and a
  // remembered number would delete the wrong one.
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  expect(await linesOf(editor)).toEqual(['div:SomebodyFirst line', 'div:item', 'div:Last']);
});

// Three entries and two keys leave the menu in different ways, and the outcome is the same for
// them: the text stays and the caret stands at its end. "Numbered list" fits in too, because
// linesOf reports the innermost div and not the list around it.
test.each(['Copy', 'Normal', 'Numbered list', 'Escape', 'Tab'])(
  'what is typed after "%s" in the menu of a block goes on in it',
  async entry => {
    const editor = await open();
    const { page } = editor;
    const before = await linesOf(editor);
    await openBlockMenu(page, 'Last');
    if (/^(?:Escape|Tab)$/.test(entry)) await page.keyboard.press(entry);
    else await page.getByRole('menu').getByText(entry, { exact: true }).click();
    await page.keyboard.type('!');
    expect(await linesOf(editor)).toEqual([...before.slice(0, -1), `${before.at(-1)}!`]);
  },
);

test.each(['Copy', 'Escape'])('after "%s" in the menu of a list item its text stays', async entry => {
  const editor = await open();
  const { page } = editor;
  await openBlockMenu(page, 'item', '.list-drag-handle');
  const menu = page.getByRole('menu');
  if (entry === 'Escape') await page.keyboard.press(entry);
  else await menu.getByText(entry, { exact: true }).click();
  // The menu must be gone before typing, or the key could still go to it.
  await menu.waitFor({ state: 'detached' });
  await page.keyboard.type('!');
  expect(await linesOf(editor)).toEqual(['div:First line', 'div:item!', 'div:next', 'div:Last']);
});

test.each([
  ['mathblock', { type: 'insert', latex: 'x' }],
  ['bookmark', { type: 'insert', url: 'https://one.example/', title: 'One' }],
])('a line that was copied by its menu outlasts a new %s', async (command, value) => {
  const editor = await open();
  const { page } = editor;
  await openBlockMenu(page, 'Last');
  await page.getByRole('menu').getByText('Copy', { exact: true }).click();
  await page.getByRole('menu').waitFor({ state: 'detached' });
  // If the copied line were left selected as a whole, the new block would take its place. The
  // pattern below wants "Last" first and the styled block after it.
  await editor.call('execCommand', command, value);
  expect(await editor.content()).toMatch(/>Last<.*--vq-/);
});

/**
 * The date has text on both sides, so the tests can tell whether the caret ended up before it,
 * behind it or elsewhere.
 */
async function openDate() {
  const editor = await open();
  const date = '<span style="--vq-timestamp:1700000000000;--vq-type:date;">2023-11-14</span>';
  await editor.setup(`<vq-note><div>On ${date} we</div></vq-note>`);
  return editor;
}

test('a date whose calendar was only looked at stays, and stays in sight in an enlarged note', async () => {
  const editor = await openDate();
  const { page } = editor;
  await editor.call('execCommand', 'zoomscale', 2);
  const date = page.locator('vq-date');
  // Zooming takes effect with a delay. The position of the calendar is worth measuring once the
  // date has really grown.
  await expect.poll(async () => (await date.boundingBox())!.height).toBeGreaterThan(40);
  await date.click();
  const calendar = page.getByRole('dialog');
  await calendar.waitFor();
  const [{ y, height }, { y: top }] = [(await date.boundingBox())!, (await calendar.boundingBox())!];
  // The calendar must open below the date and not over it. Rounding down allows for a fraction of
  // a pixel.
  expect(top).toBeGreaterThanOrEqual(Math.floor(y + height));
  await page.keyboard.press('Escape');
  await calendar.waitFor({ state: 'detached' });
  await page.keyboard.type('!');
  // The day is unchanged, and the caret stands directly behind the date.
  expect(await editor.content()).toMatch(/On <span[^>]*>2023-11-14<.span>! we/);
});

// Clicking a day marks it, and what comes next takes it. Enter is used up by that and leaves no
// line break, a letter is also written behind the date, and a press at the left edge of "On" puts
// the caret there, so "!" comes before it.
test.each<[string, (page: Page) => Promise<unknown>, RegExp]>([
  ['Enter', page => page.keyboard.press('Enter'), /On <span[^>]*>2023-11-15<.span>! we/],
  ['the next letter', page => page.keyboard.type('x'), /On <span[^>]*>2023-11-15<.span>x! we/],
  [
    'a press on the text',
    page => page.getByText('On').click({ position: { x: 1, y: 5 } }),
    /!On <span[^>]*>2023-11-15</,
  ],
])(
  '%s takes the day that one has clicked in the calendar of a date while writing',
  async (_, take, expected) => {
    const editor = await openDate();
    const { page } = editor;
    await page.getByText('we').click();
    await page.locator('vq-date').click();
    await page.getByRole('dialog').getByRole('button', { name: '15', exact: true }).click();
    await take(page);
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await page.keyboard.type('!');
    expect(await editor.content()).toMatch(expected);
  },
);

test('no menu stays to change a note that has become read-only', async () => {
  const editor = await open();
  const { page } = editor;
  const run = (name: string, value?: unknown) => editor.call('execCommand', name, value);
  const panel = page.getByRole('dialog');
  // One round for the slash list, five for the panels opened by commands and one for the block
  // menu. The slash is typed over the three selected letters "Fir".
  const openers = [
    () => page.keyboard.type(' /'),
    ...['crypt', 'onlinevideo', 'baidumap', 'bookmark', 'date'].map(name => () => run(name)),
    () => openBlockMenu(page, 'Last'),
  ];
  for (const openPanel of openers) {
    // The round before has left the note read-only, so this one starts with a fresh note.
    await editor.setup(note);
    await run('selection', { anchor: 1, head: 4, focus: true });
    await openPanel();
    await panel.waitFor();
    // Taking away the right to edit must close the panel by itself; no key or press follows.
    await run('active', false);
    await panel.waitFor({ state: 'detached' });
  }
});

test.each([
  ['said', '.block-drag-handle', '<blockquote><div>said</div></blockquote>', 'said!'],
  ['item', '.list-drag-handle', '<ul><li>item</li><ul><li>below it</li></ul></ul>', 'item!|below it'],
])('"%s", whose menu was open when the note was locked for a moment, stays', async (...row) => {
  const [text, handle, block, expected] = row;
  const editor = await open();
  const { page } = editor;
  await editor.setup(`<vq-note>${block}</vq-note>`);
  await openBlockMenu(page, text, handle);
  // Lock and unlock come from one script with no wait between them. The menu still has to close,
  // although the note can be edited again by the time anybody looks.
  await page.evaluate(`for (const active of [false, true]) VQ.execCommand('active', active)`);
  await page.getByRole('menu').waitFor({ state: 'detached' });
  await editor.call('execCommand', 'focus');
  await page.keyboard.type('!');
  // Runs of tags and line breaks become one bar, and slice drops the outer two: "|item!|below it|"
  // is compared as "item!|below it".
  expect((await editor.content()).replace(/(<[^>]*>|\s*\n\s*)+/g, '|').slice(1, -1)).toBe(expected);
});

test('an item with items below it becomes code by its menu, and one writes on in that', async () => {
  const editor = await open();
  const { page } = editor;
  await editor.setup(
    '<vq-note><ul><li>first</li><li>item</li><ul><li>below it</li></ul><li>next</li></ul></vq-note>',
  );
  await openBlockMenu(page, 'item', '.list-drag-handle');
  await page.getByRole('menuitemradio', { name: 'Code' }).click();
  // Code has its own editor inside the note. Typing before the focus has moved there would send
  // "!" to some other place.
  await expect.poll(() => page.evaluate(`!!document.activeElement.closest('.cm-editor')`)).toBe(true);
  await page.keyboard.type('!');
  // Both texts belong to one code block now, and the caret was put at the end of the first line,
  // not at the end of the code.
  await expect.poll(() => editor.content()).toMatch(/codeblock:true.*>item!<.*>below it</);
});

/**
 * An encrypted piece of text within a line. It serves as content that code cannot take up, and
 * later as something with a panel of its own.
 */
const lock = '<vq-crypt hint="h" cipher="AES" length="128">U2VjcmV0</vq-crypt>';

test.each([
  ['code', codeBlock('said')],
  ['a line that code can’t hold', `<div>said ${lock}</div>`],
])('one writes on in %s, which its menu was to make code', async (_, block) => {
  const editor = await open();
  const { page } = editor;
  await editor.setup(`<vq-note><div>top</div>${block}<div>end</div></vq-note>`);
  await openBlockMenu(page, 'said');
  await page.getByRole('menuitemradio', { name: 'Code' }).click();
  await page.keyboard.type('!');
  // Tags, blanks and the cipher text are dropped, so both cases come down to the same string. What
  // is compared is the place of "!" behind "said", not the kind of block.
  const text = async () => (await editor.content()).replace(/<[^>]*>|\s|U2VjcmV0/g, '');
  await expect.poll(text).toBe('topsaid!end');
});

test.each([
  ['First line', '.block-drag-handle', /<h2[^>]*>First line<\/h2>/],
  ['item', '.list-drag-handle', /<h2[^>]*>item<\/h2>/],
])('the handle beside "%s" turns the block into another', async (text, handle, expected) => {
  const editor = await open();
  const { page } = editor;
  await expect
    .poll(async () => {
      await page.getByText(text).hover();
      await page.mouse.move(300, 300);
      await page.getByText(text).hover();
      return page.locator(handle).isVisible();
    })
    .toBe(true);
  // The short delay keeps the button down for 30 ms, as a hand would, between press and release.
  await page.locator(handle).click({ delay: 30 });
  await page.getByRole('menuitemradio', { name: 'Heading 2' }).click();
  expect(await editor.content()).toMatch(expected);
  expect(await page.getByRole('menu').count()).toBe(0);
});

test.each([
  ['Last', '.block-drag-handle', 'Numbered list'],
  ['next', '.list-drag-handle', 'Numbered list'],
  ['next', '.list-drag-handle', 'Delete'],
])('who undoes what the menu of "%s" did writes on behind its text', async (text, handle, entry) => {
  const editor = await open();
  const { page } = editor;
  await openBlockMenu(page, text, handle);
  await page.getByRole('menu').getByText(entry, { exact: true }).click();
  await page.getByRole('menu').waitFor({ state: 'detached' });
  // Undo runs after the menu has closed, so the caret it leaves is the one that the typing meets.
  await editor.call('execCommand', 'undo');
  await page.keyboard.type('!');
  expect(await editor.content()).toContain(`>${text}!<`);
});

// Undo has to bring back the selection together with the text. From 1 to 6 it covers "First", so
// "!" leaves "! line"; from 1 to 17 it ends after "it" in the first item, which leaves "!em".
test.each([
  ['a word', 6, '! line'],
  ['two lines', 17, '!em'],
])('who selects %s, has the toolbar make a list and undoes it keeps the rest of the line', async (...row) => {
  const [, head, expected] = row;
  const editor = await open();
  const { page } = editor;
  await editor.call('execCommand', 'selection', { anchor: 1, head, focus: true });
  await page.getByRole('button', { name: 'Text style' }).click();
  await page.getByRole('menuitemradio', { name: 'Numbered list' }).click();
  // The list must be there before undo is called, otherwise there would be nothing of it to take
  // back.
  await expect.poll(() => editor.content()).toContain('<ol>');
  await editor.call('execCommand', 'undo');
  await page.keyboard.type('!');
  expect(await editor.content()).toContain(`>${expected}<`);
});

test.each(['ul', 'todolist'])('a line made a %s goes on where the caret was', async blockType => {
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize();
  await editor.setup('<vq-note><div>one two</div></vq-note>');
  // Position 4 is behind the three letters of "one". The conversion names its block by position 0
  // and must leave the caret alone.
  await editor.call('execCommand', 'selection', { anchor: 4, head: 4, focus: true });
  expect(await editor.call('execCommand', 'convertblock', { pos: 0, blockType })).toBe('true');
  await editor.page.keyboard.type('!');
  expect(await editor.content()).toContain('one! two');
});

test('a word selected by the mouse gets the bar of formats', async () => {
  const { page } = await open();
  await page.getByText('Last').dblclick();
  // A second toolbar appears for the selection and comes last in the page, after the fixed one
  // that is still counted at the end.
  const bold = page.getByRole('toolbar').last().getByRole('button', { name: 'Bold' });
  await bold.click();
  await expect.poll(() => page.locator('#vq-note strong, #vq-note b').innerText()).toBe('Last');
  await page.getByText('First line').click();
  await expect.poll(() => page.getByRole('toolbar').count()).toBe(1);
});

test('the bar of formats goes when one goes on in code, over which it stood', async () => {
  const editor = await open();
  const { page } = editor;
  await editor.setup(`<vq-note>${codeBlock('code')}<div>text</div></vq-note>`);
  const bar = page.locator('[class*=formatBar]');
  await page.locator('#vq-note').getByText('text', { exact: true }).dblclick();
  await bar.waitFor();
  // The press goes to the corner of the first code line. A click aims at the middle by default,
  // where the bar may cover it.
  await page
    .locator('.cm-line')
    .first()
    .click({ position: { x: 1, y: 1 } });
  await bar.waitFor({ state: 'detached' });
});

test('the pointer reaches a cell’s colours, though it crosses other entries on its way', async () => {
  const editor = await open();
  const { page } = editor;
  const style = '--vq-type:smarttable;';
  await editor.setup(
    `<vq-note><table style="${style}"><tbody><tr><td><p>cell</p></td></tr></tbody></table></vq-note>`,
  );
  await page.getByText('cell').click();
  await page.getByRole('button', { name: 'Edit cell' }).click();
  await page.getByRole('menuitem', { name: 'Cell Background' }).click();
  const colour = page.getByRole('menu').getByLabel('#0081c2');
  const { x, y } = (await colour.boundingBox())!;
  const entry = (await page.getByRole('menuitem', { name: 'Cell Background' }).boundingBox())!;
  // Goes level with the colour first, still above the menu, and then sideways to it. The steps
  // produce moves in between, so the entries on the way really see the pointer, and the open
  // submenu must not give way to them.
  await page.mouse.move(entry.x + 50, y + 9, { steps: 9 });
  await page.mouse.move(x + 9, y + 9, { steps: 9 });
  await page.mouse.click(x + 9, y + 9);
  expect(await editor.content()).toContain('background-color:#0081c2');
});

test('in a narrow window a submenu stays inside, over its menu', async () => {
  const editor = await open();
  const { page } = editor;
  await page.setViewportSize({ width: 420, height: 600 });
  await editor.setup(`<vq-note>${codeBlock('code')}</vq-note>`);
  await page.locator('.code-block').hover();
  await page.locator('.cm-tools button').last().click();
  await page.getByRole('menuitem', { name: 'Theme' }).hover();
  const themes = page.getByRole('dialog', { name: 'Theme' });
  // The box is null while the submenu isn't visible; the check then fails and is tried again. A
  // submenu pushed out to the left would have a negative x.
  await expect.poll(async () => (await themes.boundingBox())?.x).toBeGreaterThan(0);
});

test('the outline follows the note, and leads to its headings', async () => {
  const editor = await open();
  const { page } = editor;
  // Forty lines put enough distance between the headings that following a link means real
  // scrolling.
  const text = '<div>text</div>'.repeat(40);
  await editor.setup(`<vq-note><h1>One</h1>${text}<h2>Two</h2>${text}<h1>Three</h1></vq-note>`);
  await editor.call('execCommand', 'tablecontent', true);
  const headings = page.getByRole('navigation').getByRole('button');
  const current = page.getByRole('navigation').locator('[aria-current]');
  await expect.poll(() => headings.allInnerTexts()).toEqual(['One', 'Two', 'Three']);
  await headings.nth(1).click();
  await expect
    .poll(() =>
      page
        .locator('#vq-note h2')
        .boundingBox()
        .then(box => box?.y),
    )
    .toBeLessThan(200);
  // Following the outline also puts the caret at the end of the heading, and the outline takes up
  // the changed text.
  await page.keyboard.type('!');
  await expect.poll(() => current.allInnerTexts()).toEqual(['Two!']);
  await page.mouse.move(300, 300);
  await expect
    .poll(async () => {
      // At the top a turn upwards scrolls nothing. The small turn down before it makes sure that
      // every attempt scrolls, so the outline gets another chance to update.
      await page.mouse.wheel(0, 5);
      await page.mouse.wheel(0, -9000);
      return current.allInnerTexts();
    })
    .toEqual(['One']);
  await editor.call('execCommand', 'tablecontent', false);
  await expect.poll(() => headings.count()).toBe(0);
});

test('on a Mac the search still hears keys after a press on its buttons, and gives the next letter to the note', async () => {
  const editor = await open('mac');
  const { page } = editor;
  await editor.setup('<vq-note><div>tea, tea, tea</div></vq-note>');
  await page.setViewportSize({ width: 1400, height: 800 });
  await page.getByText('tea, tea').click();
  await page.locator('[data-cmd=searchAndReplace]').click();
  const dialog = page.getByRole('search');
  const count = dialog.locator('output');
  await dialog.getByRole('textbox').fill('tea');
  await expect.poll(() => count.innerText()).toBe('1/3');
  await dialog.getByRole('button', { name: 'Next' }).click();
  await expect.poll(() => count.innerText()).toBe('2/3');
  // The press on "Next" may have moved the focus from the field. Enter must still reach the search
  // and go from 2 to 3.
  await page.keyboard.press('Enter');
  await expect.poll(() => count.innerText()).toBe('3/3');
  await page.keyboard.press('Escape');
  await expect.poll(() => dialog.count()).toBe(0);
  await page.keyboard.type('!');
  expect(await editor.content()).toContain('!');
});

test('search and replace goes from match to match, and is undone at once', async () => {
  const editor = await open();
  const { page } = editor;
  await editor.setup(
    '<vq-note><div>Tea, <b>tea</b></div><pre>tea</pre><ul><li><div>teapot</div></li></ul></vq-note>',
  );
  await page.setViewportSize({ width: 1400, height: 800 });
  await page.locator('[data-cmd=searchAndReplace]').click();
  const dialog = page.getByRole('search');
  const count = dialog.locator('output');
  await dialog.getByRole('textbox').fill('tea');
  // Upper and lower case count alike, and bold text, preformatted text and a part of a word are
  // searched too: that makes four.
  await expect.poll(() => count.innerText()).toBe('1/4');
  // Going back from the first match wraps to the last, and the Enter below wraps forward to the
  // first again.
  await page.keyboard.press('Shift+Enter');
  await expect.poll(() => count.innerText()).toBe('4/4');
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Replace' }).click();
  await dialog.getByRole('textbox').last().fill('a tea');
  await page.keyboard.press('Enter');
  // The new text contains "tea" itself, so there are still four matches. The search must move on
  // behind the replacement instead of finding it again.
  await expect.poll(() => count.innerText()).toBe('2/4');
  await dialog.getByRole('button', { name: 'Replace all' }).click();
  const text = async () => (await editor.content()).replace(/<[^>]+>|\s/g, '');
  // The first line was already "a tea" and becomes "a a tea"; the other three get one "a". Blanks
  // are left out of the comparison.
  await expect.poll(text).toBe('aatea,ateaateaateapot');
  await dialog.getByRole('textbox').last().fill('milk');
  await dialog.getByRole('button', { name: 'Replace all' }).click();
  await expect.poll(text).toBe('aamilk,amilkamilkamilkpot');
  // A pass does its step by key, takes it back with the opposite key and repeats it by the toolbar
  // button. It therefore ends where the next one begins: undo at "tea", redo at "milk". Replacing
  // four matches counts as one step.
  for (const [command, key, now] of [
    ['undo', 'Control+z', 'aatea,ateaateaateapot'],
    ['redo', 'Control+Shift+z', 'aamilk,amilkamilkamilkpot'],
  ]) {
    await page.keyboard.press(key);
    await expect.poll(text).toBe(now);
    await page.keyboard.press(key === 'Control+z' ? 'Control+Shift+z' : 'Control+z');
    await page.locator(`[data-cmd=${command}]`).click();
    await expect.poll(text).toBe(now);
  }
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('.search-match').count()).toBe(0);
  // With the search closed, the first undo takes back "milk" and the second the earlier "Replace
  // all", which leaves the single replacement made by Enter.
  for (const before of ['aatea,ateaateaateapot', 'atea,teateateapot']) {
    await page.keyboard.press('Control+z');
    await expect.poll(text).toBe(before);
  }
});

test.each<[what: string, close: (page: Page) => Promise<unknown>]>([
  [
    'writes in the note, and closes the search by its button',
    page => page.getByRole('search').getByRole('button', { name: 'Close' }).click(),
  ],
  [
    'deletes a match by hand, and goes back to close the search',
    async page => {
      // Four presses remove the "!" and then "tea", so the match that was current no longer exists
      // when the search is closed.
      for (let i = 0; i < 4; i++) await page.keyboard.press('Backspace');
      await page.getByRole('search').getByRole('textbox').click();
      await page.keyboard.press('Escape');
    },
  ],
])('who %s writes on there, and not over another match', async (_, close) => {
  const editor = await open();
  const { page } = editor;
  await editor.setup('<vq-note><div>first tea</div><div>second tea</div><div>third tea</div></vq-note>');
  await page.setViewportSize({ width: 1400, height: 800 });
  const line = page.getByText('second');
  await line.click();
  // The search starts from the caret. At the head of the second line the first match it meets is
  // number 2 of 3.
  await page.keyboard.press('Home');
  await page.locator('[data-cmd=searchAndReplace]').click();
  await page.keyboard.type('tea');
  await expect.poll(() => page.getByRole('search').locator('output').innerText()).toBe('2/3');
  await line.click();
  await page.keyboard.press('End');
  await page.keyboard.type('!');
  await close(page);
  await expect.poll(() => page.getByRole('search').count()).toBe(0);
  await page.keyboard.type('?');
  // Had closing the search selected a match, "?" would have replaced a "tea" in the first or third
  // line.
  expect(await editor.content()).toMatch(/>first tea<.*>second.*\?<.*>third tea</);
});

test.each(['Replace', 'Replace all'])(
  'after “%s” of a selected word one writes on behind the new one',
  async name => {
    const editor = await open();
    const { page } = editor;
    await editor.setup('<vq-note><div>some tea here</div></vq-note>');
    await page.setViewportSize({ width: 1400, height: 800 });
    // The press has to hit "tea" in the middle of the line. The selected word becomes the search
    // text, which the count of 1/1 confirms before anything is replaced.
    await page.getByText('some tea here').dblclick({ position: { x: 45, y: 8 } });
    await page.locator('[data-cmd=searchAndReplace]').click();
    const dialog = page.getByRole('search');
    await expect.poll(() => dialog.locator('output').innerText()).toBe('1/1');
    await dialog.getByRole('button', { name: 'Replace', exact: true }).click();
    await dialog.getByRole('textbox').last().fill('milk');
    // The name "Replace" was already used to bring up the second field, so the last button of that
    // name is taken for the replacing itself.
    await dialog.getByRole('button', { name, exact: true }).last().click();
    await page.keyboard.press('Escape');
    await page.keyboard.type('!');
    expect(await editor.content()).toContain('some milk! here');
  },
);

const date = '<span style="--vq-timestamp:1700000000000;--vq-type:date;">2023-11-14</span>';
const video = '<a href="https://videos.test/" style="--vq-type:onlinevideo;">video</a>';
const hoverMenu = (page: Page) => page.locator('[vq-hover-menu] button');

// The actions open something and leave it without changing the text. After any of them "!" must
// land in the note and nothing else may differ.
test.each<[what: string, block: string, act: (page: Page) => Promise<unknown>]>([
  ['the count of characters', '', page => page.getByRole('button', { name: /character/ }).click()],
  ['the book’s cover', '', page => page.locator('.book-cover-button').click()],
  [
    'a callout’s colour, which stays',
    callout('<div>box</div>'),
    async page => {
      await page.getByText('box').hover();
      await hoverMenu(page).first().click();
      // Presses the colour that is already set, so the callout keeps it.
      await hoverMenu(page).and(page.locator('[aria-pressed=true]')).click();
    },
  ],
  [
    'a day that one doesn’t take',
    `<div>on ${date}</div>`,
    async page => {
      await page.locator('vq-date').click();
      await page.getByRole('dialog').getByRole('button', { name: '15', exact: true }).click();
      // Escape drops the day that was clicked, unlike Enter or a letter in the calendar tests
      // above.
      await page.keyboard.press('Escape');
    },
  ],
  [
    'the copied address of a video',
    video,
    async page => {
      await page.evaluate("addEventListener('copy', () => { window.isCopied = true; })");
      const link = hoverMenu(page).nth(1);
      // The hover menu may miss the first movement. An attempt waits up to a second, ignores the
      // timeout and reports whether the link is there.
      const isOffered = async () => {
        await page.mouse.move(5, 5);
        await page.locator('.service-card-title').hover();
        await link.waitFor({ timeout: 1000 }).catch(() => {});
        return link.isVisible();
      };
      await expect.poll(isOffered).toBe(true);
      await link.click();
      await page.waitForFunction('window.isCopied');
      // A field placed directly in the body has to be gone before typing, as it could hold the
      // focus.
      await page.locator('body > input').waitFor({ state: 'detached' });
    },
  ],
  [
    'what can be done with a locked text',
    `<div>a ${lock}</div>`,
    async page => {
      const arrow = page.locator('.svgarrowblock');
      await arrow.click();
      await page.getByRole('dialog').waitFor();
      await arrow.click();
    },
  ],
])('after a look at %s one writes on in the note', async (_, block, act) => {
  const editor = await open();
  const { page } = editor;
  const bookCover = { title: 'A book' };
  // One note serves all the cases, so the cover and, just below, the counter are there even for
  // those that don't use them.
  await editor.setup(`<vq-note><div>top</div>${block}<div>end</div></vq-note>`, { guid: 'n2', bookCover });
  await editor.call('execCommand', 'displayCounter', true);
  // Drops what comes before the note and then the tags, but keeps the opening tag of the encrypted
  // text, so a change to its attributes would show up.
  const written = async () => (await editor.content()).replace(/^.*?<vq-note|<(?!vq-crypt)[^>]*>/g, '');
  const before = await written();
  await page.getByText('top').click();
  await act(page);
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  await page.keyboard.type('!');
  // Without the one "!" the text must equal what was there before. The check after it proves that
  // the key was not lost.
  await expect.poll(async () => (await written()).replace('!', '')).toBe(before);
  expect(await written()).toContain('!');
});

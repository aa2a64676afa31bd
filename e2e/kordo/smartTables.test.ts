/*
 * Drives the note editor's tables in a real browser, one page to a test, and compares what the
 * editor would save with what a user should have got. Tables are built as VQML strings whose
 * records sit in custom style properties, then handed to the editor, worked on by mouse, keys,
 * touch or app commands, and read back as plain texts, types, heads and widths. The browser is
 * shared, while the editor and page variables are set anew by each test before any helper is
 * called, since the helpers look them up at the moment of the call. Some tests go through the
 * common opening helper; those that need another time zone, touch or files set both variables
 * themselves. Several cases run on both desktop and phone clients, where the same value is edited
 * in a popup or in a bottom sheet.
 */
import { fileURLToPath } from 'node:url';
import type { Browser, Locator, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { builtPage, composeWord } from '../browser.ts';
import { androidPhone, EditorPage, launch } from './editorPage.ts';
import { media, openClient, resources, showNote } from './kordoMedia.ts';

let browser: Browser;
/**
 * Set by the test itself, and read late by the helpers below. A test that forgets to set it would
 * save from the page of the test before, which is closed by then.
 */
let editor: EditorPage;
let page: Page;
beforeAll(async () => {
  browser = await launch();
});
// Closes whatever page the test has put in the shared variable, so a test that makes its page
// without the opening helper must still assign it here.
afterEach(() => page.close());
afterAll(() => browser.close());

/**
 * The records go into a double-quoted style attribute, so their own quotes have to be escaped:
 * {"a":1} becomes {&quot;a&quot;:1}, which the HTML parser turns back. A bare quote would end the
 * attribute early.
 */
const json = (value: unknown) => JSON.stringify(value).replaceAll('"', '&quot;');
/**
 * The default stands in for a left-out argument alone. An explicit null stays null, which the test
 * of senseless records relies on.
 */
const type = (name: string, data: object | null = {}) => ({ type: name, data });
const text = type('text');
const titled = (text: string) => ({ style: {}, text, cellStyle: {}, countType: 'count' });

/** A table whose columns have the types; each row is its cells' texts, with blanks between them. */
function smart(types: object[], rows: string[], heads: unknown[] = types.map((_, i) => titled(`H${i}`))) {
  // The index picks the column's type, so a row must not have more texts than there are types: for
  // a surplus one JSON.stringify returns undefined and the escaping throws.
  const cell = (words: string, i: number) =>
    `<td style="--vq-typeInfo:${json(types[i])};"><p>${words}</p></td>`;
  // Splitting at single blanks makes two blanks in a row an empty cell: 'a  1' is three cells, the
  // middle one empty, and '' is one empty cell. A text can therefore hold no blank itself, though
  // it may hold markup such as <br/>.
  const body = rows.map(row => `<tr>${row.split(' ').map(cell).join('')}</tr>`).join('');
  // Tests that look at widths reckon from these 130px, and one replaces them by a wider figure.
  const cols = '<col style="width: 130px;"/>'.repeat(types.length);
  return `<table style="--vq-headInfos:${json(heads)};--vq-type:smarttable;"><colgroup>${cols}</colgroup><tbody>${body}</tbody></table>`;
}

/**
 * An empty string for the table gives a note of paragraphs only. The page variable has to be set
 * before anything else runs, as the locators below are made from it.
 */
async function open(table: string, client = 'win', editable = true): Promise<void> {
  editor = await EditorPage.open(browser, client);
  // The parentheses are needed: a statement that begins with a brace would be read as a block, not
  // as an assignment to the outer variable.
  ({ page } = editor);
  await editor.initialize();
  // The many paragraphs below the table let the page scroll far enough to carry the table out of
  // sight. Those above give tests a place outside the table to click, and paragraphs to delete.
  const note = `<vq-note>${'<p>Before</p>'.repeat(4)}${table}${'<p>After</p>'.repeat(80)}</vq-note>`;
  await editor.setup(note, { editable });
}

/** The table as the host would save it. */
async function saved() {
  // The editor's content is fetched first, then parsed in the page, because Node has no DOMParser.
  // What comes back describes the saved markup and not the live view, so a value that is merely
  // drawn doesn't count.
  return page.evaluate(
    vqml => {
      // Only the first table is read. A note without one makes the next steps throw rather than
      // return something empty.
      const table = new DOMParser().parseFromString(vqml, 'text/html').querySelector('table')!;
      // A missing property reads as an empty string, which JSON.parse would refuse. It becomes
      // null instead, so a test can see that a record isn't there.
      const read = ({ style }: HTMLElement, name: string) =>
        JSON.parse(style.getPropertyValue(`--vq-${name}`) || 'null');
      const rows = Array.from(table.tBodies[0].rows, row => Array.from(row.cells));
      // Types are taken from the first row alone. Texts join cells by a blank and rows by ' / ',
      // so the rows a, b and an empty pair read 'a b /  ', and empty cells show up as blanks that
      // count in the expected strings.
      return {
        heads: read(table, 'headInfos'),
        types: rows[0].map(cell => read(cell, 'typeInfo')),
        texts: rows.map(row => row.map(cell => cell.textContent).join(' ')).join(' / '),
        widths: Array.from(table.querySelectorAll('col'), ({ style }) => style.width).join(' '),
      };
    },
    await editor.content(),
  );
}
/**
 * Each call makes the editor give out its content again. Some tests use that on purpose, to have a
 * save happen while a popup is still open.
 */
const texts = async () => (await saved()).texts;
const heads = async () => (await saved()).heads;

const head = (column: number) => page.locator(`[data-column="${column}"]`);
/**
 * Counts through all rows from 0: in a table of two columns, 2 is the first cell of the second
 * row. Merged cells count once, which shifts the numbers behind them.
 */
const cell = (index: number) => page.locator('vq-note td').nth(index);
/**
 * The exact match keeps a name such as '7' from also finding '17' or '27'.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const pressOutside = () => page.mouse.click(900, 40);

/**
 * The column's number serves as the cell's too, which holds because the first row has one cell per
 * column in the tables this is used on.
 */
async function openType(column: number): Promise<void> {
  await cell(column).click();
  await head(column).getByRole('button').click();
}

test('records that make no sense keep no note from opening or being saved, and lay nothing over it', async () => {
  // A style that would cover the whole window and fetch a picture if it were applied as it stands.
  // It is used both for a head and for its column's cells.
  const cover = { position: 'fixed', inset: 0, minHeight: '100vh', background: 'url(https://example.com/x)' };
  const types = [
    type('number', null),
    type('number', { decimal: '-1' }),
    type('degree', null),
    type('singleSelect', { options: [null] }),
  ];
  // One damaged record per column: none at all, a text that is an object with a style that is a
  // string, the covering style, and a bare number. The third has a readable title, which shows
  // that the good part of a bad record survives.
  const records = [null, { text: {}, style: 'red' }, { text: 'Third', style: cover, cellStyle: cover }, 7];
  await open(smart(types, ['1 2 3 '], records));
  await expect.poll(() => head(2).innerText()).toContain('Third');
  // The usual height, in spite of the 100vh that the record asks for.
  expect((await head(2).boundingBox())!.height).toBe(30);
  expect(await head(2).evaluate(element => element.outerHTML)).not.toMatch(/url\(|fixed/);
  expect(await texts()).toBe('1 2 3 ');
});

test('the type popup saves what is typed at a press outside, and nothing at Escape or when it scrolls away', async () => {
  await open(smart([text, type('progressBar', { min: 0, max: 100 })], ['a 5']));
  // Two ways to leave without saving. Both choose Number for column 0 first, and the single check
  // at the end then has to find it still a text column.
  const leavings = [() => page.keyboard.press('Escape'), () => page.evaluate(() => scrollBy(0, 900))];
  for (const leave of leavings) {
    await openType(0);
    await page.getByRole('combobox', { name: 'Column Datatype' }).click();
    await page.getByRole('option', { name: 'Number' }).click();
    await leave();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
  // The last way of leaving has scrolled the page by 900, so the table must be brought back before
  // it can be clicked.
  await page.evaluate(() => scrollTo(0, 0));
  // This time the column is selected by its head and not by a cell, so the popup is also opened
  // from a selected column.
  await head(1).click({ position: { x: 40, y: 15 } });
  await head(1).getByRole('button').click();
  await page.getByRole('spinbutton', { name: 'Max' }).fill('200');
  // The wheel over the popup doesn't scroll the note, which would close it with nothing saved.
  await page.getByRole('dialog').hover();
  await page.mouse.wheel(0, 200);
  await page.waitForTimeout(300);
  await pressOutside();
  // Shows both halves: the press outside has stored 200, and the two abandoned changes have left
  // the first column's type alone.
  expect((await saved()).types).toMatchObject([text, { data: { max: 200 } }]);
});

test('Tab and Enter in the type popup leave the cells behind it alone', async () => {
  await open(smart([text, text], ['a b']));
  await openType(0);
  await page.getByRole('dialog').waitFor();
  // Tab and Enter must stay with the popup; in the table Tab would move on and Enter would split
  // the paragraph. Two Escapes are sent because the first may only close a list that Enter has
  // opened. After that End and x write in the first cell, giving 'ax'.
  for (const key of ['Tab', 'Enter', 'Escape', 'Escape', 'End', 'x']) await page.keyboard.press(key);
  expect(await texts()).toBe('ax b');
});

test('a list of the type popup is walked by keys, and Escape closes only the list', async () => {
  await open(smart([text], ['1']));
  await openType(0);
  const list = page.getByRole('listbox');
  await page.getByRole('combobox').press('ArrowDown');
  expect((await list.boundingBox())!.height).toBeLessThanOrEqual(247);
  await page.keyboard.press('Escape');
  await list.waitFor({ state: 'detached' });
  // With the list closed by Escape, Enter opens it again, the arrow moves to the next type and
  // Enter takes it. The focus must have returned to the box for that.
  for (const key of ['Enter', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  // This box is found only if the popup outlived the Escape and the type is now a number. Its list
  // is left open, so the press outside has to save even then.
  await page.getByRole('combobox', { name: 'Decimal Places' }).click();
  await pressOutside();
  expect((await saved()).types).toMatchObject([{ type: 'number' }]);
});

test('a date is picked, typing over its column leaves it alone, and degrees get the room they need', async () => {
  const date = type('date', { dateFormat: 'YYYY/M/D', showTime: false });
  await open(smart([text, date, type('degree', { maxDegree: 10 })], ['a  1']));
  await cell(1).click();
  // Every month has a 15th, so the test works on whatever day it runs.
  await button('15').click();
  await button('OK').click();
  // Worked out inside the page, so that the year and month come from the same clock and time zone
  // that the date picker uses. Months count from 0 there, hence the 1.
  const day = await page.evaluate(`new Date().getFullYear() + '/' + (new Date().getMonth() + 1) + '/15'`);
  await expect.poll(texts).toBe(`a ${day} 1`);
  await head(1).click({ position: { x: 40, y: 15 } });
  await page.keyboard.type('hello');
  expect(await texts()).toBe(`a ${day} 1`);
  // With Shift the selection grows from the date column to the text column before it. The typed
  // word must reach the text cell and still spare the date.
  await head(0).click({ position: { x: 40, y: 15 }, modifiers: ['Shift'] });
  await page.keyboard.type('hello');
  expect(await texts()).toBe(`hello ${day} 1`);
  // A rating of up to ten doesn't fit in 130px, so its column has been widened to 260px while the
  // others keep their width. The widening may come after the drawing, hence the poll.
  await expect.poll(async () => (await saved()).widths).toBe('130px 130px 260px');
});

test('a press on a date or number is one on that cell, and with Shift selects all from there', async () => {
  await open(smart([type('date'), text, type('number')], ['today a 1', 'soon b 2', 'late c 3']));
  const press = (index: number, modifiers?: ['Shift']) =>
    cell(index).click({ position: { x: 20, y: 20 }, modifiers });
  // Waits until the popup is gone and the editor has the focus again before it sends Delete. Sent
  // sooner, the key could go to the closing popup and the test would prove nothing about the
  // selection.
  const closeAndDelete = async (opened: Locator) => {
    await opened.waitFor();
    await page.keyboard.press('Escape');
    await opened.waitFor({ state: 'detached' });
    await page.locator('.ProseMirror:focus').waitFor();
    await page.keyboard.press('Delete');
  };
  // Cell 3 is the date of the second row. Deleting after its picker was closed must empty this
  // cell alone, so 'soon b 2' becomes ' b 2'.
  await press(3);
  await closeAndDelete(button('OK'));
  await expect.poll(texts).toBe('today a 1 /  b 2 / late c 3');
  await press(2);
  // From cell 2 to cell 5 is the number column in rows one and two. Both numbers go, while the 3
  // of the last row, outside the range, remains.
  await press(5, ['Shift']);
  await closeAndDelete(page.getByRole('menu'));
  await expect.poll(texts).toBe('today a  /  b  / late c 3');
});

test.each(['date', 'member', 'singleSelect'])(
  'the picker of a %s opens wherever its cell is pressed, though the cell isn’t drawn yet',
  async name => {
    // The note is opened without a table first, so that the editor is running before the observer
    // is disabled and before any cell of the table exists.
    await open('');
    // From here on nothing new is watched, so the cells of the next note are never told that they
    // have come into sight. That stands for a press that is quicker than the drawing.
    await page.evaluate('IntersectionObserver.prototype.observe = () => {}');
    // Three lines in the first cell make the row tall. The second cell can then be pressed 70px
    // down, well below the place of its one empty line.
    const table = smart([text, type(name)], ['a<br/>b<br/>c ']);
    await editor.setup(`<vq-note>${table}</vq-note>`, { editable: true });
    await cell(1).click({ position: { x: 60, y: 70 } });
    // Typed without waiting for the picker. The letter must not land in the cell behind it, which
    // the texts at the end show.
    await page.keyboard.type('x');
    await page.getByRole('dialog').locator(':focus').waitFor();
    expect(await texts()).toBe('abc ');
  },
);

test('a rating and a slider are set by keys, and Tab leads from them to the next cell', async () => {
  await open(smart([text, type('degree'), type('progressBar'), text], ['a 2 20 b']));
  // The keys below act on the drawn controls, so they must be there first.
  await page.locator('[role=radio]').first().waitFor();
  await cell(0).click();
  // From the first cell Tab reaches the rating, Enter goes into it and the arrow makes 2 into 3.
  // Enter and Tab lead on to the slider, where the arrow makes 20 into 21. The last Tab selects
  // the next cell's text, so x replaces b instead of joining it.
  for (const key of ['Tab', 'Enter', 'ArrowRight', 'Enter', 'Tab', 'Enter', 'ArrowRight', 'Tab', 'x'])
    await page.keyboard.press(key);
  await expect.poll(texts).toBe('a 3 21 x');
  await page.locator('input[type=range]').click();
  await page.keyboard.press('Tab');
  await page.keyboard.press('y');
  // A click lands in the middle of the slider, so the exact number isn't fixed here; it just must
  // no longer be 21. That y took the place of x shows that Tab also leads on after a click.
  await expect.poll(texts).toMatch(/^a 3 (?!21)\d+ y$/);
});

test('who has only read a note, and presses a slider where it stands, pastes nothing at the note’s start', async () => {
  await open(smart([text, type('progressBar')], ['a 50']));
  // The first thing done in the note is this press, so there has been no caret in any text. The
  // click hits the slider's middle, where its 50 already stands, so the value stays the same.
  await page.locator('td input').click();
  await editor.call('execCommand', 'paste', { type: 'plain', value: 'pasted' });
  // Text pasted at a caret that was never placed would come right before the first paragraph's
  // word.
  expect(await editor.content()).not.toContain('pastedBefore');
  expect(await texts()).toBe('a 50');
});

test('on a tablet without the phones’ sheets a finger moves the slider of a cell', async () => {
  editor = await EditorPage.open(browser, 'web', { hasTouch: true, isMobile: true });
  ({ page } = editor);
  await editor.initialize();
  await showNote(editor, smart([type('progressBar')], ['5']));
  await page.locator('td input').tap();
  // A tap hits the middle of the slider, so 5 has to jump to something from 40 to 59. An exact
  // figure would depend on the drawn width.
  await expect.poll(texts).toMatch(/^[45]\d$/);
});

test('the right button opens the menu of a cell also over its box, slider and rating', async () => {
  await open(smart([type('checkBox'), type('progressBar'), type('degree')], [' 5 1']));
  // Each control would take a press for itself. The right button must reach the table's menu
  // instead, and the final check shows that none of the three values has changed.
  for (const control of ['vq-todo', 'input[type=range]', '[role=radio]']) {
    await page.locator(`vq-note td ${control}`).first().click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Delete Selected Row(s)' }).waitFor();
    await page.keyboard.press('Escape');
    await page.getByRole('menu').waitFor({ state: 'detached' });
  }
  expect(await texts()).toBe(' 5 1');
});

test('on a Mac, who opens the menu of a column or row by Ctrl, and closes it, writes on where he was', async () => {
  editor = await EditorPage.open(browser, 'mac');
  ({ page } = editor);
  // The platform is read from the navigator, so it has to be replaced before the page's scripts
  // run. An init script acts from the next load on, which is why the page is reloaded before the
  // editor is initialized.
  await page.addInitScript(`Object.defineProperty(navigator, 'platform', { get: () => 'MacIntel' })`);
  await page.reload();
  await editor.initialize();
  await editor.setup(`<vq-note>${smart([text, text], ['a b', 'c d'])}</vq-note>`, { editable: true });
  await cell(0).click();
  // Neither handle belongs to the cell with the caret: one is the second column's, the other the
  // second row's. Both times x must still be written behind the a of the first cell, which gives
  // 'axx'.
  for (const handle of [head(1), button('Edit row 2')]) {
    // As a Mac's browser tells of it.
    for (const type of ['mousedown', 'contextmenu', 'mouseup'])
      await handle.dispatchEvent(type, { ctrlKey: true });
    await page.getByRole('menu').waitFor();
    await page.keyboard.press('Escape');
    await page.keyboard.type('x');
  }
  expect(await texts()).toBe('axx b / c d');
});

test.each([
  ['Delete', '  /  '],
  ['x', '  /  x'],
])('who selects cells by a drag and presses %s means them, though their menu has come', async (key, left) => {
  await open(smart([text, text], ['a b', 'c d']));
  await cell(0).hover();
  await page.mouse.down();
  await cell(3).hover();
  await page.mouse.up();
  // The menu has taken the focus, so the key is first received there. It must close the menu and
  // act on the cells.
  await page.getByRole('menu').locator(':focus').waitFor();
  await page.keyboard.press(key);
  await page.getByRole('menu').waitFor({ state: 'detached' });
  expect(await texts()).toBe(left);
});

test('a cell that came without its box has one to tick when a note that was opened to be read may be written in', async () => {
  await open(smart([text, type('checkBox')], ['a ']), 'win', false);
  await cell(1).click();
  await editor.call('execCommand', 'active', true);
  await page.locator('vq-note td vq-todo').click();
  expect(await editor.content()).toContain('checked="true"');
});

test('from a pressed box on, cells are pasted into cells, and words are not', async () => {
  await open(smart([type('checkBox'), text], [' a', ' b', ' c']));
  await page.locator('vq-note td vq-todo').nth(2).waitFor();
  // Cell 2 is the box of the second row. The table's empty first cell falls on the box and its x
  // replaces b. The paragraph of the second round has no cell to go to and must change nothing, so
  // the same texts are expected after both rounds.
  for (const value of ['<table><tr><td></td><td>x</td></tr></table>', '<p>word</p>']) {
    await cell(2).click({ position: { x: 90, y: 15 } });
    await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value }] });
    expect(await texts()).toBe(' a /  x /  c');
  }
});

test.each(['date', 'member', 'singleSelect'])(
  'Tab stays in the picker of a %s, and after Escape leads to the next cell',
  async name => {
    await open(smart([type(name), text], [' a']));
    await cell(0).click();
    await page.getByRole('dialog').locator(':focus').waitFor();
    await page.keyboard.type('Anna');
    // Far more Tabs than the picker has stops would carry the focus out if it weren't kept in.
    // After Escape a single Tab selects the next cell, so x replaces a, and the name typed before
    // leaves no trace.
    for (const key of [...Array(48).fill('Tab'), 'Escape', 'Tab', 'x']) await page.keyboard.press(key);
    expect(await texts()).toBe(' x');
  },
);

test.each(['member', 'singleSelect'])(
  'what was typed in the picker of a %s is taken by a press on the next cell, and when one scrolls on; who only looks changes nothing',
  async name => {
    await open(smart([type(name), text], [' a', 'words b']));
    // Four rounds, each ending with an x in cell 1, so 'a' grows to 'axxxx'. The first sets Anna,
    // the second types only a part of that name and must not spoil it, and the last two open the
    // cell with 'words' without typing and must leave it.
    for (const [index, typed] of [
      [0, 'Anna'],
      [0, 'an'],
      [2, ''],
      [2, ''],
    ] as const) {
      await cell(index).click();
      await page.getByRole('dialog').locator(':focus').waitFor();
      await page.keyboard.type(typed);
      await cell(1).click();
      await page.keyboard.type('x');
    }
    expect(await texts()).toBe('Anna axxxx / words b');
    await cell(0).click();
    await page.getByRole('dialog').locator(':focus').waitFor();
    // The field is emptied by typing over its selection, so that Bert replaces the earlier entry.
    await page.keyboard.press('Control+a');
    await page.keyboard.type('Bert');
    // Scrolling closes the picker as well, and here it takes over what was typed, unlike the
    // column's type popup, which drops it.
    await page.evaluate(() => scrollBy(0, 100));
    await expect.poll(texts).toContain('Bert');
  },
);

test('a column’s new type asks nothing in a note that is locked or left', async () => {
  await open(smart([text], ['word']));
  const popup = page.getByRole('dialog');
  // 'word' can't be kept by a checkbox, so confirming this type would bring up a question. Locking
  // the note or opening another one must close the popup without asking, since there is nothing
  // left that could be changed.
  for (const leave of [
    () => editor.call('execCommand', 'active', false),
    () => editor.setup('<vq-note><div>next</div></vq-note>', { guid: 'next' }),
  ]) {
    // The first round leaves the note locked, so it is made editable again at the start of each.
    await editor.call('execCommand', 'active', true);
    await openType(0);
    await page.getByRole('combobox', { name: 'Column Datatype' }).click();
    await page.getByRole('option', { name: 'Checkbox' }).click();
    await leave();
    await popup.waitFor({ state: 'detached' });
    expect(await page.locator('.confirm-dialog').count()).toBe(0);
  }
});

test('the arrow keys lead to an option that was looked for, and from day to day', async () => {
  const options = ['Red', 'Rose'].map(title => ({ title, color: '#000000', backgroundColor: '#ffffff' }));
  const date = type('date', { dateFormat: 'YYYY/M/D', showTime: false });
  await open(smart([type('singleSelect', { options }), date], [' 2026/4/14']));
  await cell(0).click();
  await page.getByRole('dialog').locator(':focus').waitFor();
  await page.keyboard.type('R');
  // R fits both options, so the second arrow lands on Rose. Enter chooses it and Escape closes the
  // picker.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter', 'Escape']) await page.keyboard.press(key);
  await cell(1).click();
  await button('15').focus();
  // From the 15th, right leads to the 16th, down a week on to the 23rd and up back to the 16th.
  // The first Enter picks that day and the second confirms it.
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowUp', 'Enter', 'Enter']) await page.keyboard.press(key);
  await expect.poll(texts).toBe('Rose 2026/4/16');
});

test('a picker that Enter opens stays, though its cell has yet to come into sight', async () => {
  // Ten columns of 130px are wider than the view, so the last one is out of sight when the test
  // begins.
  await open(smart([...Array(9).fill(text), type('singleSelect', { options: [] })], ['a b c d e f g h i ']));
  await cell(0).click();
  for (let i = 0; i < 9; i++) await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  // Typed at once, while the table may still be scrolling towards the cell. The scrolling must not
  // close the picker.
  await page.keyboard.type('new');
  // True when the table is scrolled to its right end, with two pixels allowed for rounding. Only
  // then is the rest of the word typed; 'newer' in one piece shows that the picker was open
  // throughout.
  const isThere = `(({ scrollLeft, clientWidth, scrollWidth }) => scrollLeft + clientWidth > scrollWidth - 2)(document.querySelector('vq-smarttable .container'))`;
  await expect.poll(() => page.evaluate(isThere)).toBe(true);
  await page.keyboard.type('er');
  await page.keyboard.press('Enter');
  await expect.poll(texts).toBe('a b c d e f g h i newer');
});

test('a head is renamed and styled in its editor, Escape drops the change, and one writes on where one was', async () => {
  // No records for the heads at all, so renaming and styling have to create them, including one
  // for the column that wasn't opened.
  await open(smart([text, text], ['a b'], []));
  const title = page.getByRole('textbox', { name: 'Rename' });
  await cell(0).click();
  await head(1).dblclick();
  await page.keyboard.press('Escape');
  await title.waitFor({ state: 'detached' });
  await page.keyboard.type('x');
  expect(await texts()).toBe('ax b');
  await head(1).dblclick();
  await title.fill('Price');
  const panel = page.getByRole('dialog', { name: 'Rename' });
  await panel.getByRole('button', { name: 'Bold' }).click();
  await panel.getByRole('button', { name: 'Font', exact: true }).click();
  expect(await page.locator('.smartTableFontnameMenu').textContent()).toMatch(/^FontsDefaultsans-serif/);
  await page.getByRole('menuitemcheckbox', { name: 'Courier New' }).click();
  await page.getByLabel('Apply Format To All').check();
  await pressOutside();
  const style = { fontWeight: '800', fontFamily: 'Courier New' };
  // The format goes to both columns but the title stays with the one that was edited: the first
  // head gets the style with an empty text.
  expect(await heads()).toMatchObject([
    { text: '', style },
    { text: 'Price', style },
  ]);
  await cell(0).click();
  await head(1).click({ button: 'right', position: { x: 30, y: 15 } });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  // There is room for 100 letters, and half an emoji is none.
  await title.fill(`${'x'.repeat(99)}😀`);
  // The emoji takes two units of a JavaScript string, so 99 letters and the emoji make 101.
  // Cutting at 100 would leave half a pair, which is dropped as well.
  expect((await heads())[1].text).toBe('x'.repeat(99));
  await title.fill('Never');
  // The host saves while it is being written.
  expect((await heads())[1].text).toBe('Never');
  await page.keyboard.press('Escape');
  await title.waitFor({ state: 'detached' });
  // The two saves in between have given out unfinished titles. Escape must return to the title
  // from before the editor was opened, not to the one that was saved last.
  expect((await heads())[1].text).toBe('Price');
  await page.keyboard.type('x');
  expect(await texts()).toBe('axx b');
});

test('a format for all heads that is dropped again after the host has saved is given to none', async () => {
  await open(smart([text, text], ['a b']));
  const all = page.getByLabel('Apply Format To All');
  // Escape drops everything; clearing the tick takes back only the sharing. In both cases the save
  // has already carried the bold style to the other column, and it must be gone from there
  // afterwards.
  for (const drop of [() => page.keyboard.press('Escape'), () => all.uncheck()]) {
    await cell(0).click();
    await head(0).dblclick();
    await page.getByRole('dialog', { name: 'Rename' }).getByRole('button', { name: 'Bold' }).click();
    await all.check();
    // The host saves.
    await heads();
    await drop();
    await pressOutside();
    await all.waitFor({ state: 'detached' });
    // Looks at the second column alone. With the tick cleared, the first may rightly keep its own
    // bold style.
    expect((await heads())[1].style).toEqual({});
  }
});

test('an option that is being added to a column is in a save, goes at Escape, and stays when the note is locked', async () => {
  await open(smart([type('singleSelect', { options: [] })], ['', '']));
  // Reads the titles from the record in the column's first cell.
  const options = async () => (await saved()).types[0].data.options.map(({ title }: any) => title);
  const add = async () => {
    await openType(0);
    await page.getByRole('dialog').getByRole('textbox').click();
    await page.keyboard.type('gre');
    // The option has not been confirmed yet, but a save made at this moment must already contain
    // it.
    expect(await options()).toEqual(['gre']);
  };
  await add();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await options()).toEqual([]);
  await add();
  await page.keyboard.type('en');
  // Locking the note closes the popup but isn't a cancel, so the whole word 'green' has to remain
  // as an option. Escape before it has taken the same option away again.
  await editor.call('execCommand', 'active', false);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await options()).toEqual(['green']);
});

test('heads, row handles and statistics have their menus', async () => {
  await open(smart([text, type('number')], ['a 1', 'b 2', 'c 4']));
  await head(0).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Title Background' }).click();
  await page.getByLabel('Apply Format To All').check();
  await page.getByRole('menuitemradio', { name: '#0081c2' }).click();
  // White letters come with the dark blue background although only the background was chosen. Both
  // heads get them because the format was applied to all.
  const painted = { style: { color: '#FFFFFF' }, cellStyle: { background: '#0081c2' } };
  expect(await heads()).toMatchObject([painted, painted]);
  await button('Edit row 2').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete Selected Row(s)' }).click();
  expect(await texts()).toBe('a 1 / c 4');
  const logged: string[] = [];
  // Listens from here on, so that the check at the end covers the time in which the figures are
  // worked out and shown.
  page.on('console', message => logged.push(message.text()));
  await page.getByRole('button', { name: /Statistics/ }).click();
  // The second row was deleted before, so two numbers are left to count and their sum is 1 + 4 =
  // 5.
  await page.getByRole('button', { name: /Count:\s+2/ }).click();
  await page.getByRole('menuitemcheckbox', { name: /Sum:\s+5/ }).click();
  expect((await heads())[1].countType).toBe('sum');
  expect(logged.join('\n'), 'the figures are nobody else’s').not.toMatch(/Sum/);
});

test('on a phone a type that would clear cells asks first, and can be undone', async () => {
  await open(smart([text, text], ['a b', 'c d']), 'android');
  // The order matters: Cancel must leave the table whole, so that the second round begins with the
  // same cells. Confirm then empties the first column in both rows.
  for (const [answer, left] of [
    ['Cancel', 'a b / c d'],
    ['Confirm', ' b /  d'],
  ]) {
    await openType(0);
    await page.getByRole('combobox', { name: 'Column Datatype' }).click();
    await page.getByRole('option', { name: 'Checkbox' }).click();
    await button('OK').click();
    await page.locator('dialog').getByRole('button', { name: answer }).click();
    await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
    expect(await texts()).toBe(left);
  }
  await editor.call('execCommand', 'undo');
  // A single undo brings back both cleared cells, so the change of type and the clearing count as
  // one step.
  expect(await texts()).toBe('a b / c d');
});

test('on a phone a picker that is confirmed without a choice leaves the cell as it is', async () => {
  // Neither text is known to its picker as an option given in the records: the list of the second
  // column is empty. Confirming must not take that for an empty choice.
  await open(smart([type('member'), type('singleSelect', { options: [] })], ['Ann red']), 'android');
  for (const index of [0, 1]) {
    await cell(index).click();
    await button('OK').click();
    await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  }
  expect(await texts()).toBe('Ann red');
});

test('on a phone a pick goes to the tapped cell alone, beside what others have put there meanwhile', async () => {
  const options = ['red', 'blue'].map(title => ({ title, color: '', backgroundColor: '' }));
  await open(smart([type('multipleSelect', { options })], ['', '', '', '']), 'android');
  // Taps the second cell and picks an option, then alters the document through the editor's view
  // while the sheet is open, as an edit from elsewhere would. The argument is source text run in
  // the page, where it can use the transaction, the schema and the start and end of each row.
  const pickDuring = async (change: string) => {
    await cell(1).click();
    await page.getByRole('option', { name: 'red' }).click();
    await page.evaluate(`{
      const { view } = VQ.getEditor();
      const { tr, doc, schema } = view.state;
      const rows = [];
      doc.descendants((node, pos) => {
        if (node.type.name === 'tr') rows.push([pos, pos + node.nodeSize]);
      });
      view.dispatch(${change});
    }`);
  };
  const isClosed = () => page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  // The row of the tapped cell goes away, so the sheet must close by itself. Three empty rows are
  // left, and red must not have slipped into the one that moved up.
  await pickDuring('tr.delete(...rows[1])');
  await isClosed();
  expect(await texts()).toBe(' /  / ');
  // A row's position lies before it: one step enters the row, two the cell and three its
  // paragraph. So blue is put where the pick will also go, and confirming must add red beside it.
  await pickDuring("tr.insert(rows[1][0] + 3, schema.nodes.capsuletext.create({ title: 'blue' }))");
  await button('OK').click();
  await isClosed();
  expect(await texts()).toBe(' / bluered / ');
});

test('on a phone heads and buttons open their sheets, and a finger makes a column wider', async () => {
  await open(smart([text, text], ['a b']), 'android');
  // Both clicks come from a single call in the page, so no delay between browser and test can part
  // them and they count as a double tap. On a phone the renaming is left to the app, which is told
  // the column and its present title.
  await head(1).evaluate((element: HTMLElement) => {
    element.click();
    element.click();
  });
  expect(await editor.notifications('editTableColumnTitle')).toMatchObject([
    { column: 1, currentName: 'H1' },
  ]);
  await head(0).click({ position: { x: 40, y: 15 } });
  await page.getByRole('dialog', { name: 'Edit column"H0"' }).getByText('Insert Row Below').click();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  expect(await texts()).toBe('a b /  ');

  await cell(0).click();
  const { x, y } = (await page.locator('[class*=columnGrip]').boundingBox())!;
  const touches = await page.context().newCDPSession(page);
  // Touch events are sent through the DevTools protocol since a finger has to be dragged here, not
  // just tapped. The last entry has no distance, so touchEnd goes out with no points, as it must
  // once the finger is lifted.
  for (const [type, by] of [['touchStart', 0], ['touchMove', 30], ['touchMove', 60], ['touchEnd']] as const) {
    const touchPoints = by === undefined ? [] : [{ x: x + 12 + by, y: y + 60 }];
    await touches.send('Input.dispatchTouchEvent', { type, touchPoints });
  }
  // The finger moved by 60 in all, so 130px becomes 190px. Evening out shares the sum: 190 + 130 =
  // 320, which is 160px for each.
  await expect.poll(async () => (await saved()).widths).toBe('190px 130px');
  await button('More').click();
  await page.getByText('Distribute Col Evenly').click();
  expect((await saved()).widths).toBe('160px 160px');
});

test('on a phone a figure is chosen by its value, also in a note that was read-only at first', async () => {
  editor = await EditorPage.open(browser, 'android');
  ({ page } = editor);
  await editor.initialize();
  // Puts the flag for shown statistics before the table's own type. The colon in the searched text
  // keeps it from matching the typeInfo property of a cell.
  const table = smart([type('number')], ['1', '4']).replace('--vq-type:', '--vq-showCount:true;--vq-type:');
  await editor.setup(`<vq-note><p>Before</p>${table}</vq-note>`, { editable: false });
  const figure = page.getByRole('button', { name: /Count:\s+2/ });
  // The figure is visible to a reader but can't be changed until the note is made editable, and
  // then without the note being loaded anew.
  expect(await figure.isDisabled()).toBe(true);
  await editor.call('execCommand', 'active', true);
  await expect.poll(() => figure.isEnabled()).toBe(true);
  await figure.click();
  await page.getByRole('button', { name: /Sum:\s+5/ }).click();
  expect((await heads())[0].countType).toBe('sum');
});

test('no key makes a second line where no text is written, nor over a whole column', async () => {
  await open(smart([type('number'), type('createTime')], ['1 ', '2 ']));
  for (const column of [0, 1]) {
    await cell(column).click();
    for (const key of ['Shift+Enter', 'Control+Enter']) await page.keyboard.press(key);
    await head(column).click({ position: { x: 30, y: 15 } });
    // Waits until both cells of the column are selected, as Enter is meant for the selection and
    // not for the cell that was clicked before.
    await page.locator('.selectedCell').nth(1).waitFor();
    await page.keyboard.press('Enter');
  }
  // Two rows of two cells, so four paragraphs means one per cell. Any line added by one of the
  // keys would raise the count.
  expect(await page.locator('vq-note td .contentDOM > *').count()).toBe(4);
});

test('Tab behind a merged cell makes a row with the types of the columns', async () => {
  const table = smart([text, text, type('number')], ['a b 1']);
  // The merged cell covers both text columns, so this row has two cells for three columns. A new
  // row that copied its cells one by one would get the wrong number of cells.
  const last = `<tr><td colspan="2"><p>c</p></td><td style="--vq-typeInfo:${json(type('number'))};"><p>2</p></td></tr>`;
  await open(table.replace('</tbody>', `${last}</tbody>`));
  // Three cells in the first row and two in the second make 4 the very last, from which Tab has to
  // add a row.
  await cell(4).click();
  await page.keyboard.press('Tab');
  const added = page.locator('vq-note tr').nth(2).locator('td');
  await expect
    .poll(() => added.evaluateAll(cells => cells.map(({ classList }) => classList[0])))
    .toEqual(['text', 'text', 'number']);
});

test('in a frame the question covers the page around it', async () => {
  // Made without the editor helper, because the editor sits in a frame here. The shared editor
  // variable still belongs to an earlier test, so the helpers that save can't be used.
  page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  // Frames from files have no origin in common with their parent.
  await page.route('http://localhost/**', route => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/')
      return route.fulfill({
        contentType: 'text/html',
        body: '<iframe src="kordo-framed.html" width="800" height="700"></iframe>',
      });
    // Any other path is served from the folder of the built page: '/kordo-framed.html' is resolved
    // as './kordo-framed.html' beside it. This gives page and frame the same origin.
    return route.fulfill({ path: fileURLToPath(new URL(`.${pathname}`, builtPage('kordo-framed'))) });
  });
  await page.goto('http://localhost/');
  // The first frame is the page itself, the second the iframe.
  const frame = page.frames()[1];
  await frame.evaluate(
    async vqml => {
      const commands = () => Reflect.get(window, 'VQ');
      await commands().initializeKordo({
        rte: { locale: 'en' },
        env: { client: 'web' },
        user: { userID: '1' },
      });
      await commands().setup({
        guid: 'n1',
        title: 'Note',
        contentClass: '',
        source: '',
        vqml,
        editable: true,
      });
    },
    `<vq-note><p>Before</p>${smart([text], ['word'])}</vq-note>`,
  );
  await frame.locator('td').click();
  await frame.locator('[data-column] button').click();
  await frame.getByRole('combobox', { name: 'Column Datatype' }).click();
  await frame.getByRole('option', { name: 'Date', exact: true }).click();
  await frame.getByText('Before').click();
  // Looked for in the outer page: a locator of the page doesn't see into frames, so finding the
  // dialog here proves that it was put there. Closing it answers no, and the word stays.
  await page.locator('dialog').getByRole('button', { name: '×' }).click();
  await page.locator('dialog').waitFor({ state: 'detached' });
  expect(await frame.locator('td').innerText()).toContain('word');
});

test.each(['win', 'android'])(
  'on %s what is open for a part of a table closes with it, and nothing else does',
  async client => {
    const types = [
      type('member'),
      type('singleSelect', { options: [{ title: 'one' }] }),
      type('date', { dateFormat: 'YYYY/M/D' }),
    ];
    await open(smart([...types, text], ['   ', '   ']), client);
    // Deletes the first node of the given kind through the editor's view, as a change from outside
    // would. The walk goes on after the deletion, so the check for a changed document is what
    // limits it to one node.
    const deleteFirst = (name: string) =>
      page.evaluate(`{
        const { view } = VQ.getEditor();
        const { tr, doc } = view.state;
        doc.descendants((node, pos) => {
          if (node.type.name === '${name}' && !tr.docChanged) tr.delete(pos, pos + node.nodeSize);
        });
        view.dispatch(tr);
      }`);
    const dialog = page.locator('[role="dialog"]');
    const pickers = types.map((_type, column) => ({ part: 'tr', open: () => cell(column).click() }));
    // The three pickers belong to a cell, so deleting its row must close them. The type popup
    // belongs to the column and is tried with the whole table.
    for (const { part, open } of [...pickers, { part: 'smarttable', open: () => openType(3) }]) {
      await open();
      await dialog.waitFor();
      // The first paragraph is one above the table, so the popup must stay, although every
      // position behind it shifts. The note has four of them, enough for the four rounds.
      await deleteFirst('p');
      await expect.poll(() => dialog.count()).toBe(1);
      await deleteFirst(part);
      await dialog.waitFor({ state: 'detached' });
      // Brings the deleted row or table back, so the next round finds its cells in the same
      // places.
      await editor.call('execCommand', 'undo');
    }
  },
);

test('the day on which summer time begins at midnight is a date like any other', async () => {
  editor = await EditorPage.open(browser, 'win', { timezoneId: 'Africa/Cairo' });
  ({ page } = editor);
  await editor.initialize();
  // Months count from 0, so this is 23 April at 09:00 UTC, which is 11:00 in Cairo before the
  // clocks change. In the night that follows, midnight is skipped.
  const cellValue = Date.UTC(2026, 3, 23, 9);
  const date = smart([type('date', { dateFormat: 'YYYY/M/D', showTime: false })], ['2026/4/23']);
  // The replacement repeats the matched opening of the cell and puts the stored time first in its
  // style.
  await editor.setup(`<vq-note>${date.replace('<td style="', `$&--vq-cellValue:${cellValue};`)}</vq-note>`);
  await page.evaluate(`{
    const { view } = VQ.getEditor();
    const { tr, doc } = view.state;
    doc.descendants((node, pos) => {
      if (node.isText) tr.insertText('4', pos + 8, pos + 9);
    });
    view.dispatch(tr);
  }`);
  // The stored time must follow the text. On the 24th Cairo is three hours ahead, so 09:00 UTC is
  // noon there, a time that exists on that day, which midnight doesn't.
  await expect.poll(() => editor.content()).toContain(String(Date.UTC(2026, 3, 24, 9)));
  await cell(0).click();
  const day = page.locator('[role=dialog] td').getByText('25', { exact: true });
  await day.click();
  await expect.poll(() => day.getAttribute('aria-pressed')).toBe('true');
});

test('the day that is picked is the one that a cell says, also a shorter one late in the evening', async () => {
  editor = await EditorPage.open(browser, 'win', { timezoneId: 'Europe/Berlin' });
  ({ page } = editor);
  await editor.initialize();
  // 27 March at 22:30 UTC is 23:30 in Berlin. The clocks go forward on the 29th, which therefore
  // has 23 hours: counting 48 hours on from here would end at 00:30 on the 30th.
  const cellValue = Date.UTC(2026, 2, 27, 22, 30);
  const date = smart([type('date', { dateFormat: 'YYYY/M/D', showTime: false })], ['2026/3/27']);
  await editor.setup(`<vq-note>${date.replace('<td style="', `$&--vq-cellValue:${cellValue};`)}</vq-note>`);
  await cell(0).click();
  const picker = page.getByRole('dialog');
  // Confirmed as it is, it is no change.
  const before = await editor.content();
  await picker.getByRole('button', { name: 'OK' }).click();
  await picker.waitFor({ state: 'detached' });
  expect(await editor.content()).toBe(before);
  await cell(0).click();
  await picker.locator('td').getByText('29', { exact: true }).click();
  await picker.getByRole('button', { name: 'OK' }).click();
  // Waits for any day but the 27th, then checks which one it is. A wrong day thus fails at once
  // with the saved content shown, and not by a timeout.
  await expect.poll(() => editor.content()).toMatch(/>2026\/3\/(?!27)/);
  expect(await editor.content()).toContain('>2026/3/29<');
});

test.each(['win', 'android'])(
  'a day that is picked in the evening is the same for colleagues further east (%s)',
  async client => {
    editor = await EditorPage.open(browser, client, { timezoneId: 'America/Los_Angeles' });
    ({ page } = editor);
    // 05:00 UTC on 6 January is 21:00 on the 5th in Los Angeles, so the two calendars already
    // differ. The clock has to be set before the editor starts.
    await page.clock.install({ time: Date.UTC(2026, 0, 6, 5) });
    await editor.initialize();
    await editor.setup(`<vq-note>${smart([type('date', { showTime: false })], [''])}</vq-note>`);
    await cell(0).click();
    await page.getByRole('button', { name: '7', exact: true }).first().click();
    await page.getByRole('button', { name: 'OK' }).click();
    // The 7th is stored as 20:00 UTC, which is noon in Los Angeles and not the evening hour of the
    // clock. At 21:00 the time would be 05:00 UTC on the 8th, and further east the cell would show
    // the wrong day.
    await expect.poll(() => editor.content()).toContain(`${Date.UTC(2026, 0, 7, 20)}`);
  },
);

test.each(['picture', 'pdf'] as const)(
  'keys after a press on a cell’s file (%s) mean that file',
  async file => {
    editor = await openClient(browser, 'web');
    ({ page } = editor);
    // The text FILE only marks the place; its paragraph is exchanged for the markup of the file.
    const table = smart([text, type('attachment')], ['one FILE']).replace('<p>FILE</p>', media(file));
    await showNote(editor, table);
    const before = await editor.content();
    const pressFile = () => page.locator('td.attachment .resource-title, td.attachment img').click();
    await page.getByText('Before').click();
    // One comes back to the page, as from the app's list of notes.
    await page.evaluate(() => (document.activeElement as HTMLElement).blur());
    await pressFile();
    // A letter has no text to go to in a column of files. It must neither replace the selected
    // file nor end up where the caret was before.
    await page.keyboard.type('x');
    expect(await editor.content()).toBe(before);
    // The second time one comes from writing in the neighbouring cell. Backspace has to mean the
    // file that was pressed, not a letter of that cell.
    await page.getByText('one').click();
    await pressFile();
    await page.keyboard.press('Backspace');
    await expect.poll(() => editor.content()).not.toContain('vq-media');
  },
);

test('a word that a phone composes over a cell’s file, where nobody can write, leaves the file', async () => {
  editor = await openClient(browser, 'android');
  ({ page } = editor);
  await showNote(
    editor,
    smart([text, type('attachment')], ['one FILE']).replace('<p>FILE</p>', media('pdf')),
  );
  const before = await editor.content();
  await page.locator('td.attachment .resource-title').click();
  await editor.call('execCommand', 'focus');
  const keyboard = await page.context().newCDPSession(page);
  // Key code 229 is what a browser reports while an input method handles the key. The editor
  // learns nothing of the letter from the key itself, so it can't stop it there and has to cope
  // with the composition.
  const key = { windowsVirtualKeyCode: 229, key: 'Unidentified' };
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await composeWord(keyboard, 'x');
  await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  expect(await editor.content()).toBe(before);
  // The file must still be the selected thing after the composition, or Backspace wouldn't remove
  // it.
  await page.keyboard.press('Backspace');
  expect(await editor.content()).not.toContain('vq-media');
});

test.each(['progressBar', 'checkBox'])(
  'who has set a cell (%s) on a phone, and taps back to the same place, writes there',
  async kind => {
    editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone, hasTouch: true });
    ({ page } = editor);
    await editor.initialize();
    await showNote(editor, smart([text, type(kind)], ['one ']));
    await page.getByText('one').tap();
    await page.locator('td').last().tap();
    // The slider opens a sheet that needs confirming, while the box is set by the tap itself and
    // has nothing to close.
    if (kind === 'progressBar') {
      await page.locator('.bottom-sheet').getByRole('slider').tap();
      await page.getByRole('button', { name: 'OK' }).tap();
      await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
    }
    await page.getByText('one').tap();
    // The framework shows its own selection a moment after the note has the focus.
    await page.waitForTimeout(100);
    const keyboard = await page.context().newCDPSession(page);
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 });
    await composeWord(keyboard, 'x');
    // The second tap hits the very place where the caret was before, so the browser may see no
    // change of selection. The word must still be written behind 'one' and not in the cell that
    // was set.
    expect(await texts()).toContain('onex');
  },
);

test('a right click on a cell’s file brings up the file’s menu alone, and who deletes it there writes on in the cell', async () => {
  editor = await openClient(browser, 'win');
  ({ page } = editor);
  // Here the file is added behind the paragraph instead of replacing it, so the cell keeps a text
  // to write in once the file is gone.
  await showNote(editor, smart([text, text], ['one two']).replace('<p>one</p>', `$&${media('pdf')}`));
  await page.locator('td .file-block').click({ button: 'right' });
  await page.getByText('Delete', { exact: true }).click();
  expect(await editor.content()).not.toContain('vq-media');
  // The table has a menu of its own for the right button. None may be left after the file's menu
  // was used.
  await expect.poll(() => page.locator('[role=menu]').count()).toBe(0);
  await page.keyboard.type('x');
  expect(await texts()).toBe('onex two');
});

test.each([
  ['win', 'away', '.placeholder-download', /Delete Table/],
  ['win', 'audio', '.resource-header > svg', /Transcriptions/],
  ['mac', 'audio', '.resource-header > svg', /Transcriptions/],
] as const)(
  '%s: a right click on a cell’s file (%s) brings up one menu',
  async (client, file, place, entry) => {
    editor = await openClient(browser, client);
    ({ page } = editor);
    await showNote(editor, smart([text, text], ['one two']).replace('<p>one</p>', media(file)));
    await page.locator('td').locator(place).click({ button: 'right' });
    // Compares the whole list of menus, so a second one beside the right one fails too.
    await expect
      .poll(() => page.locator('[role=menu]').allInnerTexts())
      .toEqual([expect.stringMatching(entry)]);
  },
);

test('who has renamed a cell’s file writes on in that cell, or nowhere where only files go', async () => {
  editor = await openClient(browser, 'web');
  ({ page } = editor);
  for (const [column, expected] of [
    [text, 'x two'],
    [type('attachment'), ' two'],
  ] as const) {
    const table = smart([column, text], ['one two']).replaceAll('130px', '300px');
    await showNote(editor, table.replace('<p>one</p>', media('pdf')));
    await page.locator('td .resource-title').click();
    await page.getByLabel('Rename').first().click();
    await page.keyboard.type('new');
    await page.keyboard.press('Enter');
    await page.keyboard.type('x');
    expect(await texts()).toBe(expected);
    expect(await editor.content()).toContain('vq-media');
  }
});

test('on a phone, after the menu of a column, a tap into one of its cells puts the caret there', async () => {
  editor = await openClient(browser, 'android');
  ({ page } = editor);
  await showNote(editor, smart([text, text], ['ab c', 'de f']));
  await cell(0).tap();
  await head(0).tap({ position: { x: 20, y: 15 } });
  await button('Cancel').tap();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  // A tap in the middle of the cell puts the caret behind 'de', so x gives 'dex'. If the column
  // were still selected, the letter would go elsewhere.
  await cell(2).tap();
  await page.keyboard.press('x');
  await expect.poll(texts).toBe('ab c / dex f');
});

test('on a phone with a real keyboard, Enter opens the sheet of a cell’s value, each time', async () => {
  editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone, hasTouch: true });
  ({ page } = editor);
  await editor.initialize();
  const options = ['old', 'new'].map(title => ({ title }));
  // The middle cell is empty and is reached by Tab from the first.
  await showNote(editor, smart([text, type('singleSelect', { options }), text], ['a  b']));
  await cell(0).tap();
  await page.keyboard.press('Tab');
  // The second round starts without another tap: once the sheet is closed, Enter has to find the
  // same cell selected again. 'new' then replaces 'old', as the column holds a single choice.
  for (const title of ['old', 'new']) {
    await page.keyboard.press('Enter');
    await page.getByRole('option', { name: title }).tap();
    // The choice outlasts one more.
    await page.keyboard.press('Enter');
    await button('OK').tap();
    await expect.poll(texts).toBe(`a ${title} b`);
  }
});

test('on a phone with a real keyboard, Backspace takes out the file that was tapped in a column of files', async () => {
  editor = await openClient(browser, 'android');
  ({ page } = editor);
  await showNote(editor, smart([type('attachment'), text], ['one two']).replace('<p>one</p>', media('pdf')));
  await page.getByText('Before').tap();
  await page.locator('td .resource-title').tap();
  await page.keyboard.press('Backspace');
  await expect.poll(() => editor.content()).not.toContain('vq-media');
});

test('a file arrives where it is dropped in a column of files, also on the button, and the next one at the caret', async () => {
  editor = await openClient(browser, 'web');
  ({ page } = editor);
  await showNote(editor, media('pdf') + smart([text, type('attachment')], ['one ']));
  const file = (await page.locator('.resource-title').boundingBox())!;
  // Hides the helper of the same name for the rest of this test; here it is the place of the add
  // button.
  const button = (await page.locator('.attachment-add').boundingBox())!;
  await page.mouse.move(file.x + 10, file.y + 8);
  await page.mouse.down();
  // A short first move starts the drag, and the many small steps after it give the page the move
  // events it follows.
  await page.mouse.move(file.x + 20, file.y + 18, { steps: 5 });
  await page.mouse.move(button.x + 10, button.y + 10, { steps: 10 });
  await page.mouse.up();
  await page.locator('td.attachment .resource-title').waitFor();
  await page.getByText('After').click();
  await editor.call('execCommand', 'resources', { action: 'insert', ...resources.audio });
  // The part after the closing tag is what stands below the table. The second file must go there,
  // to the caret, and not follow the first one into the cell.
  expect((await editor.content()).split('</table>')[1]).toContain('vq-media');
});

test('what one writes or puts into the note after a file came into a cell goes into no other cell', async () => {
  editor = await openClient(browser, 'web');
  ({ page } = editor);
  const run = (...command: unknown[]) => editor.call('execCommand', ...command);
  await showNote(editor, smart([text, type('attachment'), text], ['one  two']));
  await cell(1).click();
  await run('resources', { action: 'insert', ...resources.pdf });
  await page.locator('td.attachment .resource-title').click();
  // With the first file pressed, the second joins it in the same cell, which accounts for the two
  // files counted in the table below.
  await run('resources', { action: 'insert', ...resources.audio });
  await page.keyboard.type('x');
  await run('paste', { type: 'plain', value: 'x' });
  await run('bookmark', { type: 'insert', url: 'https://a.test/' });
  // Neither the typed x nor the pasted one has reached any cell, including the text cells on both
  // sides.
  expect(await texts()).toBe('one  two');
  const [table, below] = (await editor.content()).split('</table>');
  expect(table.match(/<vq-media/g)).toHaveLength(2);
  expect(below).toContain('https://a.test/');
});

test('on a phone a file comes into the cell that was tapped, though a value was picked in another before', async () => {
  editor = await openClient(browser, 'android');
  ({ page } = editor);
  await showNote(editor, smart([type('date', { dateFormat: 'YYYY/M/D' }), type('attachment')], [' ']));
  await cell(0).tap();
  await button('OK').tap();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  // The date cell was the last one whose value was set, and the app's command names no place. The
  // file must go by this tap.
  await cell(1).tap({ position: { x: 20, y: 8 } });
  await editor.call('execCommand', 'resources', { action: 'insert', ...resources.pdf });
  await page.locator('td.attachment .resource-title').waitFor();
});

test('a list for a whole row takes its text alone: ticks and choices stay as they are', async () => {
  const options = [{ title: 'red', color: '', backgroundColor: '' }];
  await open(smart([text, type('checkBox'), type('singleSelect', { options })], ['a  ']));
  await page.locator('td vq-todo').click();
  await cell(0).click();
  await button('Edit row 1').click();
  const made = async () =>
    (await editor.content()).match(/<table.*<\/table>/s)![0].match(/<(?:li|vq-todo)\b|checked="true"/g);
  const box = ['<vq-todo', 'checked="true"'];
  for (const [command, left] of [
    ['insertunorderedlist', ['<li', ...box]],
    ['insertunorderedlist', box],
    ['inserttodo', ['<vq-todo', ...box]],
  ] as const) {
    await editor.call('execCommand', command);
    expect(await made()).toEqual(left);
  }
  await cell(2).click();
  // In a cell of choices there is no text to turn into a list or to put a date in, so the commands
  // report that they can't be used.
  for (const command of ['inserttodolist', 'inserttodo', 'date'])
    expect(await editor.call('execCommand', command)).toBe('false');
});

test('who ticks a box or sets a value while words or a row are selected, and writes on, keeps them', async () => {
  const task = '<ul style="--vq-todo:true;"><li>item</li></ul>';
  await open(`${task}${smart([text, type('checkBox'), type('degree')], ['one  2', 'two  2'])}`);
  const selectRow = async () => {
    await cell(0).click();
    await button('Edit row 1').click();
  };
  const selectWord = () => page.getByText('Before').first().dblclick();
  const note = () => page.locator('vq-note').textContent();
  // A task's box outside the table, a box in a cell and a rating in a cell, each tried with a
  // whole row and with a single word selected. Left selected, the row or word would be replaced by
  // the next letter.
  for (const control of ['.list-left-part', 'td vq-todo', 'td [role=radio]'])
    for (const [select, kept] of [
      [selectRow, 'one'],
      [selectWord, 'Before'],
    ] as const) {
      await select();
      await page.locator(control).first().click();
      await page.keyboard.type('x');
      // The letter comes behind the kept text. Backspace then removes just that letter, so the
      // next round starts from the same note.
      expect(await note(), control).toContain(`${kept}x`);
      await page.keyboard.press('Backspace');
    }
  await selectWord();
  await page.locator('.list-left-part').click();
  expect(await page.evaluate(() => String(getSelection())), 'one sees where the next key goes').toBe('');
  // The protection must end here: after the app has selected all, a letter does replace the whole
  // note.
  await editor.call('execCommand', 'selectall');
  await page.keyboard.type('x');
  expect(await note(), 'all that the app selects then is meant').toBe('x');
});

test('a number in a dark cell is white, as its text is', async () => {
  await open(smart([type('number')], ['12']));
  await cell(0).click();
  await editor.call('execCommand', 'smarttablecellcolor', '#3f3f3f');
  // The number is drawn in a layer of its own over the cell's text, so its colour has to be
  // checked there. The browser reports computed colours in rgb form.
  const colour = () => page.locator('td .viewContainer').evaluate(layer => getComputedStyle(layer).color);
  await expect.poll(colour).toBe('rgb(255, 255, 255)');
});

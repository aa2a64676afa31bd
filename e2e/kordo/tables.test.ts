/*
 * Drives the built editor by mouse, keys, touch and commands, and checks what becomes of tables:
 * which cells are selected, where dragged cells, rows and columns land, and what the note keeps.
 * Many tests run once for a plain table and once for a smart one, which differ in the style that
 * the note gives them. A test opens a page in the shared browser, sets a note, measures cells,
 * makes its gestures at those points, and then reads the table as one string or the saved markup.
 * Positions are often measured once and used after a change, so they hold only while columns and
 * rows keep their sizes.
 */
import type { Browser, Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { androidPhone, EditorPage, launch } from './editorPage.ts';
import { codeBlock, formula } from './kordoBlocks.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

/**
 * Three heads for the three columns of the note below. The test that drags columns finds these
 * letters again to see that the heads went along.
 */
const heads = ['A', 'B', 'C'].map(text => ({ style: {}, text, cellStyle: {}, countType: 'count' }));
/**
 * The JSON stands inside a style attribute in double quotes, so its own quotes are escaped; the
 * first bare one would end the attribute.
 */
const smart = `--vq-headInfos:${JSON.stringify(heads).replaceAll('"', '&quot;')};--vq-type:smarttable;`;
/**
 * Two rows of three cells, with a different letter in each, so that a cell can be found by its
 * text and its way followed. Later numbers rest on the width of 130: 195 at a zoom of 1.5, and 190
 * once a border is pulled by 60.
 */
const vqml = (style: string) =>
  `<vq-note><p>Before</p><table style="${style}"><colgroup>${'<col style="width: 130px;"/>'.repeat(3)}</colgroup><tbody>` +
  '<tr><td><p>a</p></td><td><p>b</p></td><td><p>c</p></td></tr><tr><td><p>d</p></td><td><p>e</p></td><td><p>f</p></td></tr>' +
  '</tbody></table><p>After</p></vq-note>';

/**
 * The first entry is the element that the table becomes, the second the style that asks for it.
 * The empty style of the plain table is falsy, which one test below uses to tell the two apart.
 */
const kinds = [
  ['vq-table', ''],
  ['vq-smarttable', smart],
] as const;

async function open(style: string): Promise<EditorPage> {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  await editor.setup(vqml(style), { editable: true });
  return editor;
}

/**
 * Writes rows with a slash between them and cells with a space. Empty cells leave their spaces: a
 * first row whose first two cells are empty reads as two spaces and c. Rows of a table within a
 * cell are listed as well, after the outer row, whose text already contains theirs.
 */
const cells = (page: Page) =>
  page.evaluate(() =>
    Array.from(document.querySelectorAll('vq-note tr'), row =>
      Array.from((row as HTMLTableRowElement).cells, cell => (cell.textContent ?? '').trim()).join(' '),
    ).join(' / '),
  );

/**
 * The text may be any part of the cell's, in either case, so a also finds ad, and a cell is found
 * by the text of a table inside it. Where several match, callers have to choose one, since an
 * action on more than one element throws.
 */
const cell = (page: Page, text: string) => page.locator('td', { hasText: text });

/**
 * The box is measured in the window, as the mouse needs it, and doesn't follow later scrolling. An
 * element that isn't shown has no box, and the destructuring throws.
 */
async function centre(locator: Locator) {
  const { x, y, width, height } = (await locator.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2, left: x, top: y, right: x + width, bottom: y + height };
}

async function drag(page: Page, from: { x: number; y: number }, to: { x: number; y: number }): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  // The pointer first goes a short way and then the rest in twelve steps, so the page sees a drag
  // begin and pass over what lies between, not one jump to the end.
  await page.mouse.move(from.x + 8, from.y + 3, { steps: 4 });
  await page.mouse.move(to.x, to.y, { steps: 12 });
  await page.mouse.up();
}

/**
 * A point on the first letter of a cell. In a column of 130 the centre lies 65 from the left, well
 * beside a single letter; 13 is on it. Selected cells are taken hold of here when they are to be
 * moved.
 */
const letterIn = ({ left, y }: { left: number; y: number }) => ({ x: left + 13, y });

/**
 * The handles come when the pointer is over the table. Drags of a column then start 7 above its
 * first cell, those of a row 7 to its left.
 */
async function showHandles(page: Page): Promise<void> {
  await cell(page, 'a').hover();
  await page.getByRole('button', { name: 'Edit row 1' }).waitFor();
}

test.each(kinds)('%s: a block of cells is dragged to a later row', async (tag, style) => {
  const { page } = await open(style);
  const [a, b, e] = await Promise.all(['a', 'b', 'e'].map(text => centre(cell(page, text))));
  await drag(page, a, b);
  // In a smart table a selection made by the mouse brings up a menu. It is awaited before Escape,
  // which would otherwise come too early to close it; the cells stay selected.
  if (tag === 'vq-smarttable') {
    await page.getByRole('menu').waitFor();
    await page.keyboard.press('Escape');
  }
  // By the text of the cell where the selection ends, then by that of the other.
  await drag(page, letterIn(b), e);
  // The block was taken by its second cell, yet a lands in the cell under the pointer and b to its
  // right, in place of e and f. The cells that they came from stay behind empty.
  await expect.poll(() => cells(page)).toBe('  c / d a b');
  // This drag makes no new selection: the cells that have just moved are still selected where they
  // landed, and both go back together.
  await drag(page, letterIn(e), a);
  await expect.poll(() => cells(page)).toBe('a b c / d  ');
  // Given up halfway, it replaces nothing either.
  const c = await centre(cell(page, 'c'));
  await drag(page, c, b);
  if (tag === 'vq-smarttable') {
    await page.getByRole('menu').waitFor();
    await page.keyboard.press('Escape');
  }
  await page.mouse.move(c.x, c.y);
  await page.mouse.down();
  await page.mouse.move(e.x, e.y, { steps: 12 });
  // Escape comes while the button is still down, so the release that follows must not drop the
  // cells.
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await page.keyboard.type('x');
  // The x joins the text of b, where the last selection ended. Had the two cells still been there
  // to be replaced, b and c would have lost their letters.
  expect(await cells(page)).toBe('a bx c / d  ');
  await page.close();
});

test.each(kinds)(
  '%s: a hand that slips on a cell of a selected column moves nothing',
  async (_tag, style) => {
    const { page } = await open(style);
    await showHandles(page);
    const a = await centre(cell(page, 'a'));
    // A click on the handle above the first row selects the whole column, here the two cells a and
    // d.
    await page.mouse.click(a.x, a.top - 7);
    await expect.poll(() => page.locator('.selectedCell').count()).toBe(2);
    const letter = letterIn(await centre(cell(page, 'd')));
    // The pointer gets 8 away at most and ends 6 from where it began, all inside the cell d.
    await drag(page, letter, { x: letter.x + 6, y: letter.y });
    await page.keyboard.type('x');
    // On which side of the letter the caret comes depends on how wide it is drawn, so both are
    // accepted. What counts is that d is still there and a is untouched.
    await expect.poll(() => cells(page)).toMatch(/^a b c \/ (dx|xd) e f$/);
    await page.close();
  },
);

test.each(kinds)('%s: presses on a row that the window cuts off mean its text', async (tag, style) => {
  const row = (i: number) => `<tr><td><p>one${i}</p></td><td><p>two</p></td></tr>`;
  const table = `<table style="${style}"><tbody>${Array.from({ length: 40 }, (_, i) => row(i)).join('')}</tbody></table>`;
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  // The clock is replaced before the editor starts, so the timers that it sets from then on follow
  // the test's clock.
  await page.clock.install();
  await editor.initialize();
  await editor.setup(`<vq-note>${table}</vq-note>`, { editable: true });
  const cutOff = async (text: string) => {
    const pressed = page.locator(`${tag} td`, { hasText: text });
    // Scrolls until the top of the cell is 25 above the lower edge of the window. The box is
    // measured afterwards, so a press at y + 20 is still 5 inside the window, in a row whose lower
    // part can't be seen.
    await pressed.evaluate(element => scrollBy(0, element.getBoundingClientRect().top + 25 - innerHeight));
    return (await pressed.boundingBox())!;
  };
  const { x, y } = await cutOff('one20');
  await page.mouse.move(x + 60, y + 20);
  await page.mouse.down();
  // No hand is quite still.
  await page.mouse.move(x + 61, y + 20);
  await page.mouse.up();
  await page.keyboard.type('!');
  // The match at index 20 is the row one20, as the rows count from 0. The mark has to be in the
  // pressed row, and the next line sees that its neighbour got nothing.
  expect((await cells(page)).match(/one\d+\S*/g)![20]).toBe('one20!');
  expect(await cells(page)).toContain('one21 two');
  // Passes on nothing but the distance, so a smooth scroll that the editor asks for becomes one at
  // once. With the clock paused, nothing is left halfway.
  await page.evaluate('document.scrollingElement.scrollBy = ({ top }) => scrollBy(0, top)');
  // However busy the machine is, a third of a second lies between the presses for the page.
  await page.clock.pauseAt(Date.now() + 60_000);
  const next = await cutOff('one30');
  // Nor does the page move for a press shortly before.
  for (const y of [next.y - 100, next.y + 14]) {
    await page.clock.runFor(300);
    await page.mouse.click(next.x + 20, y);
  }
  await page.clock.runFor(300);
  // The second press of a double click, at the same place as the last one. It selects the word
  // one30, which the question mark then replaces, while the rows around it stay as they are.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.clock.resume();
  await page.keyboard.type('?');
  expect(await cells(page)).toContain('one29 two / ? two / one31 two');
  await page.close();
});

test.each(kinds)('%s: who presses in a cell and scrolls on at once stays there', async (_tag, style) => {
  const editor = await open('');
  const { page } = editor;
  await page.clock.install();
  // Eighty paragraphs below the table make the page long enough to be scrolled by 900.
  const long = vqml(style).replace('<p>After</p>', '<p>After</p>'.repeat(80));
  await editor.setup(long, { guid: 'long', editable: true });
  await cell(page, 'a').click();
  // The wheel turns right after the click, while whatever the click has put off is still to come.
  await page.mouse.wheel(0, 900);
  const scrolled = () => page.evaluate(() => scrollY);
  await expect.poll(scrolled).toBe(900);
  await page.evaluate('document.scrollingElement.scrollBy = ({ top }) => scrollBy(0, top)');
  // Lets two seconds of the page's timers run. One that brought the caret back into sight would
  // move the page away from 900, and with the replacement above it would do so at once.
  await page.clock.runFor(2000);
  expect(await scrolled()).toBe(900);
  await page.close();
});

test.each(kinds)('%s: whoever goes up by keys sees the caret below the toolbar', async (tag, style) => {
  const rows = '<tr><td><p>one</p></td><td><p>two</p></td></tr>'.repeat(20);
  // The window is only 400 high, less than the twenty rows need, so going up has to scroll the
  // page.
  const editor = await EditorPage.open(browser, 'web', { viewport: { width: 1000, height: 400 } });
  const { page } = editor;
  await editor.initialize({ topMenuEnabled: true });
  await editor.setup(`<vq-note><table style="${style}"><tbody>${rows}</tbody></table></vq-note>`, {
    editable: true,
  });
  const toolbar = (await page.getByRole('toolbar').first().boundingBox())!;
  await page.locator(`${tag} td`).last().click();
  // The caret starts in the last cell. The arrow goes up within its column, and Shift with Tab
  // goes back cell by cell, two to a row. The check runs after each key, so a caret that is hidden
  // for one step is noticed too.
  for (const key of [...Array(11).fill('ArrowUp'), ...Array(6).fill('Shift+Tab')]) {
    await page.keyboard.press(key);
    const top = await page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().top);
    expect(top).toBeGreaterThanOrEqual(toolbar.y + toolbar.height);
  }
  await page.close();
});

test.each(kinds)('%s: Ctrl and a click pick a cell, and open the link in it', async (_tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  // The link takes the place of a, so that one cell offers both: a word that opens something, and
  // empty room beside it.
  const linked = vqml(style).replace('<p>a</p>', '<p><a href="https://a.test/">link</a></p>');
  await editor.setup(linked, { guid: 'linked' });
  await page.getByText('link', { exact: true }).click({ modifiers: ['Control'] });
  await expect.poll(() => editor.notifications('openLink')).toMatchObject([{ href: 'https://a.test/' }]);
  // The click on the link was used up by opening it: no cell is picked.
  expect(await page.locator('.selectedCell').count()).toBe(0);
  await cell(page, 'b').click({ modifiers: ['Control'] });
  await expect.poll(() => page.locator('.selectedCell').count()).toBe(1);
  // Also where its cell is selected.
  await cell(page, 'link').click({ modifiers: ['Control'], position: { x: 100, y: 20 } });
  // At 100 from the left the click is beside the word, so it picks the cell, in addition to b.
  await expect.poll(() => page.locator('.selectedCell').count()).toBe(2);
  await page.getByText('link', { exact: true }).click({ modifiers: ['Control'] });
  // Notifications add up over the test, so two means that the last click opened the link once
  // more, although its cell was selected.
  await expect.poll(() => editor.notifications('openLink')).toHaveLength(2);
  await page.close();
});

test.each<[what: string, command: string, value: unknown]>([
  ['a link', 'createlink', 'https://a.test/'],
  ['a web page’s card', 'bookmark', { type: 'insert', url: 'https://a.test/' }],
  ['a picture', 'resources', { action: 'insert', hash: 'y', mime: 'image/png' }],
])(
  'selected cells keep their text when they are given %s, and when one writes on',
  async (_, name, value) => {
    const editor = await open('');
    const { page } = editor;
    // From a to e is a block of two by two: a, b, d and e.
    await drag(page, await centre(cell(page, 'a')), await centre(cell(page, 'e')));
    expect(await page.locator('.selectedCell').count()).toBe(4);
    await editor.call('execCommand', name, value);
    await page.keyboard.type('!');
    // At once: a column that grows has its cells drawn anew.
    const texts = await page.locator('vq-note').evaluate(element => {
      return Array.from(element.querySelectorAll('td'), ({ textContent }) => textContent.trim());
    });
    // The first letters of all six cells are compared, not the whole texts: what was inserted and
    // typed may follow a letter, but it may not replace one.
    expect(texts.map(text => text[0])).toEqual([...'abcdef']);
    expect(texts.join()).toContain('!');
    await page.close();
  },
);

test.each(kinds)(
  '%s: at any zoom a row has its handle beside it, and a column goes where it is dropped',
  async (_tag, style) => {
    const editor = await open(style);
    const { page } = editor;
    await editor.call('execCommand', 'zoomscale', 1.5);
    // The width of 130 times 1.5. Waiting for it makes sure that the positions below are measured
    // in the zoomed table.
    await expect.poll(async () => (await cell(page, 'a').boundingBox())!.width).toBe(195);
    await showHandles(page);
    const handle = page.getByRole('button', { name: 'Edit row 2' });
    // How far the middle of the handle is from the middle of its row. A handle placed without
    // regard to the zoom would be off by much more than 3.
    const beside = async () => Math.abs((await centre(handle)).y - (await centre(cell(page, 'd'))).y);
    await expect.poll(beside).toBeLessThan(3);
    const [a, c] = [await centre(cell(page, 'a')), await centre(cell(page, 'c'))];
    // The column is let go in the left part of c, so it lands before c. In a later test it is let
    // go near the right edge of c and lands after it.
    await drag(page, { x: a.x, y: a.top - 7 }, { x: c.left + 20, y: c.y });
    await expect.poll(() => cells(page)).toBe('b a c / e d f');
    await page.close();
  },
);

test('in a note that is shown smaller, whoever goes on by Tab in a wide table sees the whole cell', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize();
  const row = Array.from({ length: 24 }, (_, i) => `<td><p>${i}</p></td>`).join('');
  await editor.setup(`<vq-note><table><tbody><tr>${row}</tr></tbody></table></vq-note>`, { editable: true });
  await editor.call('execCommand', 'zoomscale', 0.5);
  const all = page.locator('vq-note td');
  // At half size a column of 130 is 65 wide, so the 24 columns take 1560 and reach far to the
  // right.
  await expect.poll(async () => (await all.first().boundingBox())!.width).toBe(65);
  await all.first().click();
  // Eighteen steps lead from the cell at index 0 to the one at index 18, which is measured below.
  for (let i = 0; i < 18; i++) await page.keyboard.press('Tab');
  const hidden = async () => {
    const [table, shown] = await Promise.all([
      centre(page.locator('vq-table .container')),
      centre(all.nth(18)),
    ]);
    // The part of the cell beyond the right edge of the box that scrolls. Zero or less means that
    // its whole width is in sight on that side.
    return shown.right - table.right;
  };
  await expect.poll(hidden).toBeLessThanOrEqual(0);
  await page.close();
});

test('cells that only a menu has selected don’t go along when others are selected by the mouse', async () => {
  const { page } = await open(smart);
  const [a, b, e] = await Promise.all(['a', 'b', 'e'].map(text => centre(cell(page, text))));
  // The menu is opened once on the cell and once on the handle of its column, since both select
  // something of their own.
  for (const menuAt of [a, { x: a.x, y: a.top - 7 }]) {
    await page.mouse.click(menuAt.x, menuAt.y, { button: 'right' });
    await page.getByRole('menu').waitFor();
    await page.keyboard.press('Escape');
    await page.getByRole('menu').waitFor({ state: 'detached' });
    // Begins on the letter of a cell that the menu has selected, which is where a drag would move
    // cells selected by the mouse. Here it must begin a new selection: the texts stay, and four
    // cells are selected.
    await drag(page, letterIn(a), e);
    expect(await cells(page)).toBe('a b c / d e f');
    expect(await page.locator('.selectedCell').count()).toBe(4);
    // Closes the menu of this selection, and the click gives the selection up, so the second round
    // starts like the first.
    await page.keyboard.press('Escape');
    await page.mouse.click(b.x, b.y);
  }
  await page.close();
});

test.each(kinds)('%s: a column that is dragged out is a table as wide as it was', async (_tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  await showHandles(page);
  const c = await centre(cell(page, 'c'));
  const after = await centre(page.getByText('After'));
  await drag(page, { x: c.x, y: c.top - 7 }, { x: after.right - 20, y: after.y });
  // The old table keeps two columns, and c and f follow as a table of their own, one below the
  // other.
  await expect.poll(() => cells(page)).toBe('a b / d e / c / f');
  // Two columns of 130 are left in the old table and one is in the new, so the three widths are
  // those of the start.
  expect((await editor.content()).match(/<col style="width: 130px;"/g)).toHaveLength(3);
  await page.close();
});

test('white takes the colour from a cell, whose text can be read in dark mode before and after', async () => {
  const editor = await open('');
  const { page } = editor;
  await editor.call('execCommand', 'darkmode', true);
  await cell(page, 'a').click();
  for (const colour of ['#ffe697', '#ffffff']) {
    await page.getByRole('button', { name: 'Edit cell' }).click();
    await page.getByRole('menuitemradio', { name: colour }).last().click();
    // White is saved as no colour at all: the second round has to remove what the first has put
    // in, instead of writing white over it.
    expect((await editor.content()).includes('background-color')).toBe(colour !== '#ffffff');
    // The class marks a cell with a pale ground, whose text has to be dark even in dark mode. It
    // must go along with the colour.
    expect(await page.locator('td.on-light-ground').count()).toBe(colour === '#ffffff' ? 0 : 1);
  }
  await page.close();
});

/** Each text of the note whose letters are about as bright as what is behind them. */
const unreadable = (page: Page) =>
  page.evaluate(() => {
    // Weighs red, green and blue by how bright they look, on a scale from 0 to 255. A colour
    // written with three numbers has no alpha and counts as opaque.
    const brightness = (colour: string) => {
      const [r, g, b, alpha = 1] = colour.match(/[\d.]+/g)!.map(Number);
      return { value: 0.299 * r + 0.587 * g + 0.114 * b, alpha };
    };
    // Goes up through the parents until a ground is opaque and mixes in each that isn't. White at
    // 0.1 over a ground of 73 gives 25.5 + 65.7, about 91. Some ancestor has to be opaque, or the
    // walk runs out of parents and throws.
    const behind = (element: Element): number => {
      const { value, alpha } = brightness(getComputedStyle(element).backgroundColor);
      return alpha === 1 ? value : alpha * value + (1 - alpha) * behind(element.parentElement!);
    };
    // Letters and ground less than 90 apart count as unreadable.
    return Array.from(document.querySelectorAll('vq-note :is(.p-content, .heading-content)'))
      .filter(line => Math.abs(brightness(getComputedStyle(line).color).value - behind(line)) < 90)
      .map(line => line.textContent);
  });

test('the words of mails and clipped tables can be read on each ground, in dark mode, too', async () => {
  const editor = await open('');
  const { page } = editor;
  // A title, a text and a heading, all beginning with the same words, so a line that fails tells
  // which ground it stood on.
  const row = (words: string, style = '') =>
    `<tr style="${style}"><th>${words} title</th><td>${words}<h2>${words} heading</h2></td></tr>`;
  const white = 'color: #ffffff;';
  await editor.setup(
    `<vq-note><table>${row('plain')}${row('pale row', 'background-color: #f2f2f2;')}${row('dark row', `background-color: #234f8e; ${white}`)}
    <tr><td style="background-color: #ffe697;"><h2>pale cell</h2></td><td style="background-color: #3f3f3f;"><h2>dark cell</h2></td></tr>
    </table><table style="background-color: #ffffff;">${row('pale table')}</table>
    <table style="background-color: #222222; ${white}">${row('dark table')}</table>
    <table><tr><td style="background-color: #222222;"><table style="background-color: #ffffff;">${row('amid dark')}</table></td></tr></table>
    <div style="color: #333333;"><table>${row('amid grey words', `background-color: #234f8e; ${white}`)}</table></div>
    <div style="background-color: #234f8e; ${white}"><table>${row('dark page')}</table>
    <table style="background-color: rgba(255, 255, 255, 0.1);">${row('tinted')}</table></div></vq-note>`,
  );
  // The same note is looked at in both modes without being set again, so the change of mode itself
  // has to bring the colours up to date.
  for (const isDark of [false, true]) {
    await editor.call('execCommand', 'darkmode', isDark);
    expect(await unreadable(page)).toEqual([]);
  }
  await page.close();
});

test('who selects a row of titles sees it', async () => {
  const editor = await open('');
  const { page } = editor;
  await editor.setup(
    '<vq-note><table><tr><th>Month</th><th>Sum</th></tr><tr><td>a</td><td>b</td></tr></table></vq-note>',
  );
  const [month, sum] = await Promise.all(
    ['Month', 'Sum'].map(title => centre(page.locator('th', { hasText: title }))),
  );
  await drag(page, letterIn(month), sum);
  // This is a promise, awaited below. Comparing with two entries also makes sure that exactly both
  // titles are selected.
  const looks = page
    .locator('th.selectedCell')
    .evaluateAll(titles => titles.map(title => getComputedStyle(title).backgroundImage));
  expect(await looks).toEqual([expect.stringContaining('gradient'), expect.stringContaining('gradient')]);
  await page.close();
});

test.each(kinds)('%s: what one writes in a dark cell can be read, also highlighted', async (tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  const command = tag === 'vq-table' ? 'tablecellcolor' : 'smarttablecellcolor';
  // The first cell keeps its letter and is written on; the second is emptied before it gets its
  // colour, so there is no text whose colour the typed one could take over.
  for (const [name, words] of [
    ['a', 'added'],
    ['f', 'first'],
  ]) {
    const colour = () => page.getByText(words).evaluate(element => getComputedStyle(element).color);
    await cell(page, name).click();
    if (words === 'first') await page.keyboard.press('Backspace');
    await editor.call('execCommand', command, '#0081c2');
    await page.keyboard.type(words);
    await expect.poll(colour).toBe('rgb(255, 255, 255)');
    // One step back for each letter, so just the typed word is selected for the highlight.
    for (const _ of words) await page.keyboard.press('Shift+ArrowLeft');
    await editor.call('execCommand', 'highlight', '#FFF199');
    // On the pale highlight white letters would be lost, so the word has to turn dark, though its
    // cell still has the dark ground.
    await expect.poll(colour).toBe('rgb(51, 51, 51)');
  }
  await page.close();
});

test.each(kinds)('%s: columns and rows keep their text when they are dragged', async (tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  await showHandles(page);
  const a = await centre(cell(page, 'a'));
  const c = await centre(cell(page, 'c'));
  const f = await centre(cell(page, 'f'));
  // Let go 5 before the right edge of c, the column lands behind it. As all columns are equally
  // wide, a, c and f still name the right places after the move.
  await drag(page, { x: a.x, y: a.top - 7 }, { x: c.right - 5, y: c.y });
  await expect.poll(() => cells(page)).toBe('b c a / e f d');
  // The handle is now that of the row b c a, and 3 above the lower edge of the last row means
  // below it.
  await drag(page, { x: a.left - 7, y: a.y }, { x: f.x, y: f.bottom - 3 });
  await expect.poll(() => cells(page)).toBe('e f d / b c a');
  if (tag === 'vq-smarttable')
    expect(await page.locator('[data-column]').allInnerTexts()).toEqual([
      expect.stringContaining('B'),
      expect.stringContaining('C'),
      expect.stringContaining('A'),
    ]);
  await page.keyboard.type('xyz');
  // The typed letters join b, the first cell of the row that was moved. Nothing that was dragged
  // is replaced by them.
  await expect.poll(() => cells(page)).toBe('e f d / bxyz c a');
  // The first undo takes back the typing, the second the move of the row; the move of the column
  // stays.
  for (let steps = 0; steps < 2; steps++) await editor.call('execCommand', 'undo');
  await page.keyboard.type('z');
  expect(await cells(page)).toBe('bz c a / e f d');
  // One that is let go where it came from is no more to be replaced than one that has moved.
  await drag(page, { x: a.x, y: a.top - 7 }, { x: a.x + 20, y: f.y });
  await page.keyboard.type('y');
  expect(await cells(page)).toBe('bzy c a / e f d');
  await page.close();
});

test.each(kinds)('%s: a title over all columns is dragged as a row, also over text', async (_tag, style) => {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  const title = '<tr><td colspan="3"><p>top</p></td></tr>';
  await editor.setup(vqml(style).replace('<tbody>', `<tbody>${title}`), { editable: true });
  const { page } = editor;
  await showHandles(page);
  const top = await centre(cell(page, 'top'));
  const e = await centre(cell(page, 'e'));
  // The title spans three columns but has one handle at its left. The end of the drag is on the
  // letter e, slightly below the middle of the row, so the title goes under it.
  await drag(page, { x: top.left - 7, y: top.y }, { x: e.left + 13, y: e.y + 4 });
  await expect.poll(() => cells(page)).toBe('a b c / d e f / top');
  await page.close();
});

test.each(kinds)('%s: it is dragged by its corner, and never over another table', async (tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  // The same table again, with every letter made an x, so that the second table can't be mistaken
  // for the first.
  const other = vqml(style)
    .match(/<table.*table>/)![0]
    .replace(/<p>\w</g, '<p>x<');
  await editor.setup(vqml(style).replace('</vq-note>', `${other}</vq-note>`), {
    guid: 'two',
    editable: true,
  });
  // Both tables have such a button; the cell a tells which one is meant.
  const corner = page.locator(tag, { has: cell(page, 'a') }).getByRole('button', { name: 'Edit table' });
  // Another button may bring up a menu, and then one writes on.
  await cell(page, 'a').hover();
  await corner.click({ button: 'right' });
  expect(await page.locator('.selectedCell').count()).toBe(0);
  const dragTo = async (target: Locator, below = 0) => {
    // The button is shown while the pointer is over its table, so that comes before it is
    // measured.
    await cell(page, 'a').hover();
    const { x, y } = await centre(target);
    await drag(page, await centre(corner), { x, y: y + below });
  };
  await dragTo(cell(page, 'x').first());
  expect(await cells(page)).toBe('a b c / d e f / x x x / x x x');
  // Slightly below the middle of the paragraph means after it, so the first table goes between
  // After and the second one.
  await dragTo(page.getByText('After'), 3);
  const text = async () => (await editor.content()).replace(/<[^>]*>/g, '');
  // The tags are taken out, and the titles ABC of a smart table may or may not stand before its
  // cells.
  await expect.poll(text).toMatch(/^BeforeAfter(ABC)?abc/);
  await page.keyboard.type('z');
  // The z may stand after a or be absent from here; the letters a to f have to be left, so the
  // table that was dragged isn't replaced.
  expect(await text()).toMatch(/^BeforeAfter(ABC)?az?bcdef/);
  await page.close();
});

test.each(kinds)('%s: a border makes its column wider, and the note is saved so', async (_tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  const { right, y } = await centre(cell(page, 'a'));
  await page.mouse.move(right - 2, y);
  await page.mouse.down();
  // From 2 inside the border to 58 beyond it is 60, which makes 190 of 130.
  await page.mouse.move(right + 58, y, { steps: 6 });
  await page.mouse.up();
  await expect.poll(() => editor.content()).toContain('width: 190px');
  await page.close();
});

test.each(kinds)('%s: a click at a border between cells is one in the pressed cell', async (_tag, style) => {
  const { page } = await open(style);
  const { x, bottom } = await centre(cell(page, 'a'));
  // The press is 2 above the border and the release 2 below it. Without care that is a drag into
  // the cell d, which would select both cells.
  await page.mouse.move(x, bottom - 2);
  await page.mouse.down();
  // No hand is quite still.
  await page.mouse.move(x, bottom + 2);
  await page.mouse.up();
  await page.keyboard.type('x');
  await expect.poll(() => cells(page)).toMatch(/(ax|xa) b c \/ d e f$/);
  const b = await centre(cell(page, 'b'));
  for (const x of [b.left + 3, b.right - 3]) {
    // The caret is sent away to f each time, so each y shows where the click after it has put the
    // caret.
    await cell(page, 'f').click();
    // Both points are so near a border that it could be dragged from there. The first click puts
    // the y before the letter and the second puts it after, which gives yby.
    await page.mouse.click(x, b.y);
    await page.keyboard.type('y');
  }
  await expect.poll(() => cells(page)).toMatch(/ yby c \/ d e f$/);
  const e = await centre(cell(page, 'e'));
  await page.keyboard.down('Shift');
  await page.mouse.click(e.right - 3, e.y);
  await page.keyboard.up('Shift');
  // The caret was in b, so a click with Shift near the border of e selects b and e instead of
  // taking hold of the border.
  await expect.poll(() => page.locator('td.selectedCell').count()).toBe(2);
  await page.close();
});

test('code in a cell that is drawn anew goes on where the caret was', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(vqml('').replace('<p>e</p>', codeBlock('code')), { editable: true });
  await page.locator('.cm-line').first().click();
  await page.locator('.cm-focused').waitFor();
  await page.keyboard.press('End');
  // The command has the cell drawn again while the code in it has the focus. The x, and after the
  // menu the y, have to follow the caret to the new element.
  await editor.call('execCommand', 'tableverticalalign', 'middle');
  await page.keyboard.type('x');
  await page.getByRole('button', { name: 'Edit cell' }).click();
  await page.getByRole('menuitem', { name: 'Set To Note Width' }).click();
  await page.keyboard.type('y');
  expect(await editor.content()).toContain('>codexy');
  await page.close();
});

test('a long formula has room in its column', async () => {
  const editor = await open('');
  const long = formula(Array(20).fill('x').join('+'));
  const note = vqml('').replace('<p>a</p>', `<p>a</p>${long}`);
  await editor.setup(note, { guid: 'formula', editable: true });
  // While the formula is wider than its box the poll gets false, which is not above 400, so it
  // asks again. Once it fits, the width itself comes back.
  await expect
    .poll(() =>
      editor.page
        .locator('vq-mathblock')
        .evaluate(box => box.clientWidth >= box.scrollWidth && box.clientWidth),
    )
    .toBeGreaterThan(400);
  await editor.page.close();
});

test('words and cells are dragged into the head of a table, whose columns stay as wide as they are', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize();
  const columns = [300, 130].map(width => `<col style="width: ${width}px;"/>`).join('');
  // The first row has title cells and goes into the head, the others go into the body. Its texts
  // get a 2 in the second column: head and head2, word and word2.
  const [head, ...rows] = ['head', 'word', 'X', 'Y'].map((text, i) => {
    const tag = i ? 'td' : 'th';
    return `<tr><${tag}><p>${text}</p></${tag}><${tag}><p>${text}2</p></${tag}></tr>`;
  });
  await editor.setup(
    `<vq-note><table><colgroup>${columns}</colgroup><thead>${head}</thead><tbody>${rows.join('')}</tbody></table></vq-note>`,
    { editable: true },
  );
  // A search for head also finds head2, which comes later in the row, so the first match is the
  // wanted cell.
  const own = (text: string) =>
    centre(page.locator('vq-table :is(td, th)').filter({ hasText: text }).first());
  const [first, second, word, x, y] = await Promise.all(['head', 'head2', 'word', 'X', 'Y'].map(own));
  const letter = { x: word.left + 20, y: word.y };
  await page.mouse.dblclick(letter.x, letter.y);
  // The double click has selected the word. It is let go to the right of head, so it is added
  // behind that text.
  await drag(page, letter, { x: first.left + 80, y: first.y });
  await expect.poll(() => cells(page)).toBe('headword head2 /  word2 / X X2 / Y Y2');
  await drag(page, x, y);
  await drag(page, letterIn(x), second);
  // X and Y, one below the other in the body, land in the second column: X in the head, Y in the
  // row beneath it. The first two cells of that column lose head2 and word2.
  await expect.poll(() => cells(page)).toBe('headword X /  Y /  X2 /  Y2');
  // Neither the longer text nor the moved cells may change the widths that are saved.
  expect((await editor.content()).match(/(?<=<col style="width: )\d+/g)).toEqual(['300', '130']);
  await page.close();
});

test('a border that came under the resting pointer can be dragged', async () => {
  const editor = await open('');
  await cell(editor.page, 'b').hover();
  const { right, y } = await centre(cell(editor.page, 'a'));
  // Playwright's mouse presses where it last moved to, so it can't press elsewhere without a move.
  // These events are sent directly: a press at the border with no move before it, and a release 60
  // further on with none between.
  const session = await editor.page.context().newCDPSession(editor.page);
  const press = { y, button: 'left', clickCount: 1 } as const;
  await session.send('Input.dispatchMouseEvent', { ...press, type: 'mousePressed', x: right - 2 });
  await session.send('Input.dispatchMouseEvent', { ...press, type: 'mouseReleased', x: right + 58 });
  await expect.poll(() => editor.content()).toContain('width: 190px');
  await editor.page.close();
});

/** A table in a cell of another. */
function nested(style: string, beside = 'a'): string {
  // Takes the table out of a plain note, whichever kind the outer one is, and makes all its
  // letters x. A test that looks for x therefore finds the inner table, or the cell around it.
  const inner = vqml('')
    .match(/<table.*table>/)![0]
    .replace(/<p>\w</g, '<p>x<');
  // Its column is wide enough for it from the start.
  return vqml(style).replace('130px', '430px').replace(`<p>${beside}</p>`, `<p>${beside}</p>${inner}`);
}

test.each(kinds)('%s: the mouse selects cells of a table in its cell, and no others', async (tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  await editor.setup(nested(style), { guid: 'nested', editable: true });
  const inner = (index: number) => centre(page.locator('td td').nth(index));
  // A click into d gives up the selection of the step before; otherwise a drag from a selected
  // cell would move cells.
  const draw = async (from: { x: number; y: number }, to: { x: number; y: number }) => {
    await cell(page, 'd').click();
    await drag(page, from, to);
  };
  await draw(await inner(0), await inner(4));
  await expect.poll(() => page.locator('td td.selectedCell').count()).toBe(4);
  // The count over all cells is the same as that of the inner ones, so no outer cell is selected
  // along with them.
  expect(await page.locator('.selectedCell').count()).toBe(4);
  if (tag === 'vq-smarttable') await page.getByRole('menu').waitFor();
  await page.keyboard.press('Escape');
  const text = await centre(page.getByText('a', { exact: true }));
  const before = await cells(page);
  await drag(page, letterIn(await inner(0)), text);
  // Below the text a is the edge of the inner table, and still the outer cell.
  await drag(page, letterIn(await inner(0)), { x: text.x, y: text.bottom + 7 });
  // They don't take the place of the cell that they are in, but go to others of their table.
  expect(await cells(page)).toBe(before);
  await drag(page, letterIn(await inner(0)), await inner(1));
  // The block of two by two moves one column to the right, so the first column is left empty.
  // Since all letters are x, this is all that can be seen of the move.
  await expect.poll(() => page.locator('td td').allTextContents()).toEqual(['', 'x', 'x', '', 'x', 'x']);
  // From the text beside it a table is selected whole, and nothing of the cells around both.
  await draw({ x: text.left + 1, y: text.y }, await inner(4));
  await page.keyboard.press('Backspace');
  // One Backspace removes the text a and the table beside it, and the outer cells stay, the first
  // of them empty.
  await expect.poll(() => cells(page)).toBe(' b c / d e f');
  await page.close();
});

test.each(kinds)('%s: rows of a table in its cell are dragged by their handles', async (_tag, style) => {
  const editor = await open(style);
  const { page } = editor;
  // Between two columns, whose border can be dragged as well.
  await editor.setup(nested(style, 'b').replace('430px', '130px'), { guid: 'nested', editable: true });
  const inner = page.locator('td td');
  await inner.first().click();
  // Marks the first cell of the row that will be moved, since all the inner cells hold the same
  // letter.
  await page.keyboard.type('y');
  await page.locator('td').getByRole('button', { name: 'Edit row 1' }).waitFor();
  const { left, y } = await centre(inner.first());
  // Straight down, beside the table.
  await drag(page, { x: left - 7, y }, { x: left - 7, y: (await centre(inner.last())).bottom - 3 });
  await page.keyboard.type('z');
  // The row with the mark is now the second, and the z follows the y: the caret has moved along
  // with its row.
  expect((await inner.allInnerTexts()).map(text => text.trim())).toEqual(['x', 'x', 'x', 'xyz', 'x', 'x']);
  await page.close();
});

test('a press in a table within a smart one is no press on the outer cell, whose menu could delete all', async () => {
  const editor = await open(smart);
  const { page } = editor;
  await editor.setup(nested(smart), { guid: 'nested', editable: true });
  // Outer cells come before those inside them, so the last match is the last cell of the inner
  // table.
  await cell(page, 'x').last().click();
  await page.keyboard.type('yz');
  await cell(page, 'xyz').last().click({ button: 'right' });
  expect(await page.locator('.selectedCell').count()).toBe(0);
  await cell(page, 'e').last().click({ button: 'right' });
  // The same click on an outer cell does select it, which shows that the 0 above is due to the
  // inner table.
  expect(await page.locator('.selectedCell').count()).toBe(1);
  await page.close();
});

test('who presses in a cell and lets go of the mouse in another window selects no cells on coming back', async () => {
  const { page } = await open('');
  const [a, e] = [await centre(cell(page, 'a')), await centre(cell(page, 'e'))];
  await page.mouse.move(a.x, a.y);
  await page.mouse.down();
  // The page doesn't hear of it.
  await page.evaluate(() =>
    window.addEventListener('mouseup', event => event.stopImmediatePropagation(), {
      capture: true,
      once: true,
    }),
  );
  await page.mouse.up();
  // The button is up by now, and these moves tell the page so. They must not go on with the
  // selection that the press has begun.
  await page.mouse.move(e.x, e.y, { steps: 8 });
  await page.keyboard.type('x');
  // Wherever the x went, without it all six letters have to be there.
  expect((await cells(page)).replace('x', '')).toBe('a b c / d e f');
  await page.close();
});

test('cells are selected by the mouse, merged by the menu, and written in', async () => {
  const { page } = await open('');
  const [a, e] = [await centre(cell(page, 'a')), await centre(cell(page, 'e'))];
  await page.mouse.move(a.x, a.y);
  await page.mouse.down();
  await page.mouse.move(e.x, e.y, { steps: 8 });
  await page.mouse.up();
  expect(await page.locator('.selectedCell').count()).toBe(4);
  await page.mouse.click(a.x, a.y, { button: 'right' });
  // Waits for the next frame, so that a selection which the right click gave up would be gone
  // before it is counted.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await page.locator('.selectedCell').count()).toBe(4);
  await page.getByRole('button', { name: 'Edit cell' }).click();
  await page.getByRole('menuitem', { name: 'Merge Cells', exact: true }).click();
  // Four of the six cells become one, which leaves three.
  await expect.poll(() => page.locator('td').count()).toBe(3);
  await cell(page, 'f').click();
  await page.keyboard.press('End');
  await page.keyboard.type('ine');
  // The merged cell covers both rows but belongs to the first, so the second has only the cell
  // that was f.
  expect(await cells(page)).toBe('abde c / fine');
  await page.close();
});

test.each(kinds)(
  '%s: from a selected word, an arrow key leads to its end, or to the cell above or below',
  async (_tag, style) => {
    const { page } = await open(style);
    // The rounds build on each other in one note: z after b, z before e, then from c down to the
    // start of f, and from d up to the start of a.
    for (const [text, key] of [
      ['b', 'ArrowRight'],
      ['e', 'ArrowLeft'],
      ['c', 'ArrowDown'],
      ['d', 'ArrowUp'],
    ]) {
      const { x, y } = letterIn(await centre(cell(page, text)));
      await page.mouse.dblclick(x, y);
      // The key may come only when the word is selected; before that it would just move the caret.
      await expect.poll(() => page.evaluate(() => String(getSelection()).trim())).toBe(text);
      await page.keyboard.press(key);
      await page.keyboard.type('z');
      // For a moment the selected word's toolbar still covers the row above.
      await page.locator('[role=toolbar]:not(#topmenu-container)').waitFor({ state: 'detached' });
    }
    expect(await cells(page)).toContain('za bz c / d ze zf');
    await page.close();
  },
);

// Makes four cases: both kinds of table, each with text from the keyboard and from an input
// method.
test.each(kinds.flatMap(([tag, style]) => ['typed', 'composed'].map(how => [tag, how, style] as const)))(
  '%s: what is %s over selected cells is undone at once',
  async (tag, how, style) => {
    const { page } = await open(style);
    await drag(page, await centre(cell(page, 'a')), await centre(cell(page, 'e')));
    if (tag === 'vq-smarttable') {
      await page.getByRole('menu').waitFor();
      await page.keyboard.press('Escape');
    }
    if (how === 'typed') await page.keyboard.type('xy');
    else {
      const session = await page.context().newCDPSession(page);
      await composeWord(session, 'x');
      // The composition is still open here. Its letter stands in e, where the selection ended, and
      // the other three cells are empty.
      await expect.poll(() => cells(page)).toBe('  c /  x f');
      await session.send('Input.insertText', { text: 'xy' });
    }
    await expect.poll(() => cells(page)).toBe('  c /  xy f');
    // A single undo has to bring back the four cells and take away the whole text, though these
    // were several changes.
    await page.keyboard.press('Control+z');
    await expect.poll(() => cells(page)).toBe('a b c / d e f');
    await page.close();
  },
);

test.each(kinds)('%s: on a phone a tap into a selected cell puts the caret there', async (tag, style) => {
  const phone = { userAgent: androidPhone, hasTouch: true, isMobile: true };
  const editor = await EditorPage.open(browser, 'android', phone);
  await editor.initialize();
  await editor.setup(vqml(style), { editable: true });
  const { page } = editor;
  await cell(page, 'a').tap();
  // On a phone the selection is made by a key here: from a down to d, two cells.
  await page.keyboard.press('Shift+ArrowDown');
  await expect.poll(() => page.locator('.selectedCell').count()).toBe(2);
  // The tap is near the letter d, inside the selection. It has to give the selection up and place
  // the caret, not keep both cells.
  await cell(page, 'd').tap({ position: { x: 13, y: 18 } });
  await expect.poll(() => page.locator('.selectedCell').count()).toBe(0);
  await page.keyboard.type('x');
  await expect.poll(() => cells(page)).toMatch(/^a b c \/ (dx|xd) e f$/);
  if (tag === 'vq-smarttable') {
    await page.getByRole('button', { name: 'Column Datatype' }).tap();
    await page.getByRole('dialog').waitFor();
  }
  await page.close();
});

test.each(kinds)(
  '%s: after a command, selected cells are still those for keys and commands',
  async (tag, style) => {
    const editor = await open(style);
    const { page } = editor;
    const run = (...command: unknown[]) => editor.call('execCommand', ...command);
    const row = tag === 'vq-table' ? 'inserttablerow' : 'insertsmarttablerow';
    await drag(page, await centre(cell(page, 'a')), await centre(cell(page, 'e')));
    if (tag === 'vq-smarttable') {
      await page.getByRole('menu').waitFor();
      await page.keyboard.press('Escape');
    }
    // Both rows are put above the same selected cells, which move down by one each time and stay
    // selected.
    await run(row, 'before');
    await run(row, 'before');
    await page.keyboard.press('Control+b');
    expect((await editor.content()).match(/<b>.*?<\/b>/g)).toEqual([...'abde'].map(text => `<b>${text}</b>`));
    const whole = await cells(page);
    for (const way of ['copy', 'cut']) {
      // The command answers with JSON in which the copied markup stands under html.
      const { html } = JSON.parse(await run(way, {}));
      await run('paste', { values: [{ type: 'text/html', value: html }] });
      // Pasted over the same cells, the block has to give the same table. After cutting, this also
      // shows that the emptied cells were still selected.
      expect(await cells(page), way).toBe(whole);
      // Puts in a row and takes it back, so that the next round begins after a command and an
      // undo, with the selection still in use.
      await run(row, 'before');
      await run('undo');
    }
    expect(whole).toBe('   /    / a b c / d e f');
    await page.close();
  },
);

test.each(kinds)('%s: on a phone, a cell whose menu was open keeps its text', async (_tag, style) => {
  const phone = { userAgent: androidPhone, hasTouch: true, isMobile: true };
  const editor = await EditorPage.open(browser, 'android', phone);
  await editor.initialize();
  await editor.setup(vqml(style), { editable: true });
  const { page } = editor;
  const { x, y } = await centre(cell(page, 'b'));
  await page.clock.install();
  for (const [key, expected] of [
    ['x', /^a (bx|xb) c /],
    ['Backspace', /^a [bx] c /],
  ] as const) {
    // However late the second tap comes on a busy machine, no time has passed for the page.
    await page.clock.pauseAt(Date.now() + 60_000 * (key.length + 1));
    for (let taps = 0; taps < 2; taps++) await page.touchscreen.tap(x, y);
    await page.clock.resume();
    await expect.poll(() => page.locator('.selectedCell').count()).toBe(1);
    // The smart table's style is not empty, and its sheet is closed by a button.
    if (style) await page.getByRole('button', { name: 'Cancel' }).tap();
    await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
    await page.keyboard.press(key);
    // The x is added to b. Backspace then takes one of the two letters, so one is left; had the
    // cell still been selected, both would be gone.
    await expect.poll(() => cells(page)).toMatch(expected);
    // The browser counts the next taps by its own clock: at once they would go with these.
    await new Promise(resolve => setTimeout(resolve, 600));
  }
  await page.close();
});

test.each(kinds)('%s: three clicks into a cell’s selected text select it again', async (_tag, style) => {
  const { page } = await open(style);
  await cell(page, 'a').click();
  // Tab leads to b and selects its text, so the three clicks fall on a selection that is already
  // there.
  await page.keyboard.press('Tab');
  const { x, y } = letterIn(await centre(cell(page, 'b')));
  await page.mouse.click(x, y, { clickCount: 3, delay: 30 });
  await page.keyboard.type('z');
  // The z replaces b, so the third click has left the text selected and not just a caret in it.
  expect(await cells(page)).toBe('a z c / d e f');
  await page.close();
});

test('a column whose menu was opened and closed keeps its text', async () => {
  const { page } = await open(smart);
  await cell(page, 'e').click();
  await page.locator('[data-column="1"]').click({ button: 'right', position: { x: 30, y: 15 } });
  await page.getByRole('menu').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('menu').waitFor({ state: 'detached' });
  await page.keyboard.type('x');
  expect(await cells(page)).toMatch(/^a b c \/ d (ex|xe) f$/);
  await page.close();
});

// In each case the caret is behind e when the menu of its column is opened. Backspace therefore
// takes the e and Delete finds nothing to remove. With a new column on the left, the caret moves
// on with its cell.
test.each([
  ['x', '', 'a b c / d ex f'],
  ['x', 'Insert Column Left', 'a  b c / d  ex f'],
  ['x', 'Insert Row Above', '   / a b c / d ex f'],
  ['Backspace', '', 'a b c / d  f'],
  ['Delete', '', 'a b c / d e f'],
  ['Delete', 'Insert Column Left', 'a  b c / d  e f'],
  ['ArrowUp x', '', 'a xb c / d e f'],
  ['Control+a x', '', 'a b c / d x f'],
])('the keys “%s” after a column’s menu (%s) begin where one was', async (keys, item, expected) => {
  const { page } = await open(smart);
  await cell(page, 'e').click();
  await page.locator('[data-column="1"]').click({ button: 'right', position: { x: 30, y: 15 } });
  // A chosen item closes the menu by itself; without one it is closed by Escape.
  if (item) await page.getByRole('menuitem', { name: item }).click();
  else {
    await page.getByRole('menu').waitFor();
    await page.keyboard.press('Escape');
  }
  await page.getByRole('menu').waitFor({ state: 'detached' });
  for (const key of keys.split(' ')) await page.keyboard.press(key);
  await expect.poll(() => cells(page)).toBe(expected);
  await page.close();
});

test('cells go over the column whose menu was opened and closed, and text to where one was', async () => {
  const editor = await open(smart);
  const { page } = editor;
  const openMenu = async () => {
    // The caret is in the third column, while the menu belongs to the second, so it can be told
    // which of the two a command uses.
    await cell(page, 'f').click();
    await page.locator('[data-column="1"]').click({ button: 'right', position: { x: 30, y: 15 } });
    await page.getByRole('menu').waitFor();
    await page.keyboard.press('Escape');
    await page.getByRole('menu').waitFor({ state: 'detached' });
  };
  const paste = (type: string, value: string) =>
    editor.call('execCommand', 'paste', { values: [{ type, value }] });
  await openMenu();
  await paste('text/plain', 'x');
  // Plain text goes to the caret in f, not over the column.
  expect(await cells(page)).toBe('a b c / d e fx');
  await openMenu();
  await editor.call('execCommand', 'resources', { action: 'insert', mime: 'image/png', url: 'data:,' });
  expect(await cell(page, 'fx').locator('img, vq-media, vq-img').count()).toBeGreaterThan(0);
  await editor.call('execCommand', 'undo');
  // Selects a and d, the first column, to be copied as a block of cells.
  await drag(page, await centre(cell(page, 'a')), await centre(cell(page, 'd')));
  await page.getByRole('menu').waitFor();
  await page.keyboard.press('Escape');
  const { html } = JSON.parse(await editor.call('execCommand', 'copy', {}));
  await openMenu();
  await paste('text/html', html);
  // This time it is cells that are pasted, and they replace b and e of the column whose menu was
  // opened, while fx keeps its text.
  expect(await cells(page)).toBe('a a c / d d fx');
  await page.close();
});

test.each(kinds)(
  '%s: a merged cell is copied as one value, and with its rows as it is',
  async (tag, style) => {
    const editor = await open(style);
    const { page } = editor;
    const select = async (from: string, to: string) => {
      await drag(page, await centre(cell(page, from)), await centre(cell(page, to)));
      if (tag === 'vq-smarttable') {
        await page.getByRole('menu').waitFor();
        await page.keyboard.press('Escape');
      }
    };
    const copy = async () => JSON.parse(await editor.call('execCommand', 'copy', {})).html;
    const paste = (value: string) =>
      editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value }] });
    await select('a', 'd');
    await editor.call('execCommand', tag === 'vq-table' ? 'mergecells' : 'mergesmarttablecells', true);
    // Only the merged cell is selected here, so this copy holds one value; it is used further
    // down.
    const merged = await copy();
    // Selects the whole table. Copied and pasted over itself, it has to keep the cell that covers
    // two rows.
    await select('f', 'ad');
    await paste(await copy());
    expect(await cells(page)).toBe('ad b c / e f');
    await cell(page, 'b').click();
    await paste(merged);
    // The single value goes into the text at the caret: b becomes bad, and no cell is replaced or
    // added.
    expect(await cells(page)).toBe('ad bad c / e f');
    await page.close();
  },
);

test('a column of a smart table gets a type, and its cells their pickers', async () => {
  const { page } = await open(smart);
  const head = page.locator('[data-column="1"]');
  await head.click({ position: { x: 30, y: 15 } });
  await head.getByRole('button').click();
  await page.getByRole('combobox', { name: 'Column Datatype' }).click();
  await page.getByRole('option', { name: 'Single Option' }).click();
  await page.getByPlaceholder('Enter to add options.').fill('Red');
  await page.keyboard.press('Enter');
  // A press beside the open form.
  await page.mouse.click(20, 700);
  // Its words would be lost.
  await page.getByRole('button', { name: 'Confirm' }).click();
  // The words b and e are no options of the new type, so the column is empty afterwards.
  await expect.poll(() => cells(page)).toBe('a  c / d  f');
  // The press beside the form has left the writer where he was.
  await page.keyboard.type('x');
  // The typed x must not have gone into a paragraph around the table.
  expect(await page.locator('vq-note > .p').allInnerTexts()).toEqual(['Before', 'After']);
  await page.locator('td.singleSelect').first().click();
  await page.getByRole('option', { name: 'Red' }).click();
  await expect.poll(() => cells(page)).toBe('a Red c / d  f');
  await page.close();
});

test.each(kinds)(
  '%s: what a merged cell holds goes along with its first column, once',
  async (_tag, style) => {
    const editor = await EditorPage.open(browser, 'web');
    await editor.initialize();
    // A row between the two others, whose first cell covers the first two columns. Moving the
    // first column has to take it apart.
    const crossed = '<tr><td colspan="2"><p>crossing</p></td><td><p>x</p></td></tr>';
    await editor.setup(vqml(style).replace('<tr><td><p>d', `${crossed}<tr><td><p>d`), { editable: true });
    const { page } = editor;
    await showHandles(page);
    const a = await centre(page.locator('td').first());
    const f = await centre(cell(page, 'f'));
    await drag(page, { x: a.x, y: a.top - 7 }, { x: f.right - 10, y: f.y });
    // The text crossing goes to the end with its first column, and an empty cell stays in the
    // place of the second. It must not be in both.
    await expect.poll(() => cells(page)).toBe('b c a /  x crossing / e f d');
    await page.close();
  },
);

test('a table in the middle shows its right border, in the colour that it is given, also when it is opened again', async () => {
  const editor = await open('');
  const { page } = editor;
  await page.locator('td').first().click();
  await page.evaluate(`VQ.execCommand('tablealign', 'center')`);
  // Both are promises and are measured at the same time, so they belong to the same layout.
  const [table, box] = ['table', '.container'].map(part => centre(page.locator(`vq-table ${part}`)));
  // The box may not end before the table, or it would cut off the border; a fraction of a pixel is
  // allowed.
  expect((await box).right).toBeGreaterThanOrEqual(Math.floor((await table).right));
  await page.evaluate(`VQ.execCommand('tablebordercolor', 'rgb(255, 0, 0)')`);
  const colour = () =>
    page
      .locator('td')
      .last()
      .evaluate(cell => getComputedStyle(cell).borderRightColor);
  expect(await colour()).toBe('rgb(255, 0, 0)');
  // The saved note is opened under another guid, so the colour has to come from its markup and not
  // from what is on the page.
  await editor.setup(await editor.content(), { guid: 'again', editable: true });
  expect(await colour()).toBe('rgb(255, 0, 0)');
  await page.close();
});

test('near the edge of a wide table a click stays one, and a column’s border is where the pointer is', async () => {
  const editor = await open('');
  const { page } = editor;
  const row = '<td><p>two words</p></td>'.repeat(12);
  const cols = '<col style="width: 130px;"/>'.repeat(12);
  const wide = `<vq-note><table><colgroup>${cols}</colgroup><tbody><tr>${row}</tr></tbody></table></vq-note>`;
  await editor.setup(wide, { guid: 'wide', editable: true });
  const table = page.locator('vq-table .container');
  const scrolled = () => table.evaluate(({ scrollLeft }) => scrollLeft);
  const { left, right, y } = await centre(table);
  // The third column ends near the left edge.
  await table.evaluate(element => element.scrollTo(370, 0));
  for (const x of [left + 19, right - 20]) {
    await page.mouse.move(x, y);
    await page.mouse.down();
    // No hand is quite still.
    await page.mouse.move(x + 1, y);
    // Eight frames give the table time to scroll by itself, as it might during a drag near its
    // edge.
    for (let frame = 0; frame < 8; frame++) await page.evaluate(() => new Promise(requestAnimationFrame));
    // After the release a cell that is cut off comes into sight.
    expect(await scrolled()).toBe(370);
    await page.mouse.up();
  }
  // The press at the left took hold of the border and moved by 1, which makes 131 of 130.
  await expect.poll(() => editor.content()).toContain('width: 131px');
  await page.close();
});

/*
 * Checks how tables behave under mouse, touch, keys, input methods and host commands: selecting,
 * writing, merging, moving, resizing and undoing. A single page is opened for the whole file, so
 * each test begins by setting up its own note, usually the three by three table that open() builds
 * from the letters a to i. Tests then act through real input or run(), and grid() boils the saved
 * markup down to a short string, so that text in a wrong cell shows at once. Whatever a test
 * changes on the page itself, such as zoom or print mode, has to be put back.
 */
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { composeWord, launch } from '../browser.ts';
import { DravoShellPage } from './dravoShellPage.ts';

let browser: Browser;
let dravo: DravoShellPage;
let page: Page;

beforeAll(async () => {
  browser = await launch();
  dravo = await DravoShellPage.open(browser, { viewport: { width: 900, height: 700 } });
  page = dravo.page;
});
// If the launch itself failed there is no browser to close, and the optional call keeps that first
// error from being buried under a second.
afterAll(() => browser?.close());

/**
 * Reads dravo when it is called, not when it is defined, since the variable is filled in
 * beforeAll.
 */
const run = (command: string, value?: unknown) => dravo.exec(command, value);
/**
 * Returns the whole note, so the result can be handed back to open() as vqml to test a save
 * followed by a reload.
 */
const saved = async () => (await dravo.query<{ value: string }>('content')).value;

/** The saved table, as "ab/cd" for two rows; "-" is an empty cell and "*" a file. */
const grid = async (markup?: string) =>
  [...(markup ?? (await saved())).matchAll(/<tr.*?<\/tr>/g)]
    .map(([row]) =>
      [...row.matchAll(/<td.*?<\/td>/g)]
        .map(
          ([cell]) =>
            cell
              .replace(/<vq-media/g, '*<')
              .replace(/<(?:b|span style="font-weight: bold;")>/g, '!')
              .replace(/<[^>]*>/g, '') || '-',
        )
        .join(''),
    )
    .join('/');

async function open({ width = 120, rte = {}, client = 'web' } = {}): Promise<void> {
  const rows = ['abc', 'def', 'ghi'].map(
    row => `<tr>${[...row].map(text => `<td><div>${text}</div></td>`).join('')}</tr>`,
  );
  const cols = `<col style="width: ${width}px;"/>`.repeat(3);
  const table = `<table><colgroup>${cols}</colgroup><tbody>${rows.join('')}</tbody></table>`;
  // The page keeps its record of messages across tests, so the wait below is for one more
  // contentLoaded than there were before.
  const loaded = (await dravo.sent('contentLoaded')).length;
  // Parks the pointer away from the table; left where the last test had it, it could hover over
  // the new one and bring up handles.
  await page.mouse.move(850, 650);
  await dravo.call('cleanup');
  // The caller's rte is spread last, so a test can replace the vqml or any other setting made
  // here.
  await dravo.call('setup', {
    env: { client },
    note: { guid: 'n1' },
    rte: {
      vqml: `<vq-note><div>above</div><div>more</div>${table}<div>below</div></vq-note>`,
      locale: 'en',
      ...rte,
    },
  });
  await expect.poll(() => dravo.sent('contentLoaded')).toHaveLength(loaded + 1);
}

/**
 * Matches any cell that contains the text, so a letter must occur in one cell only, or actions on
 * the locator fail as ambiguous.
 */
const cell = (text: string) => page.locator('td', { hasText: text });
const box = async (selector: string | ReturnType<typeof cell>) =>
  (await (typeof selector === 'string' ? page.locator(selector) : selector).boundingBox())!;
const middle = async (selector: Parameters<typeof box>[0]): Promise<[number, number]> => {
  const { x, y, width, height } = await box(selector);
  return [x + width / 2, y + height / 2];
};
/**
 * Joins the texts in document order: "abde" stands for the block of two by two cells at the top
 * left.
 */
const selected = async () => (await page.locator('td.selected').allTextContents()).join('');

/**
 * Moves in small steps, since a jump straight to the goal would skip the moves over the cells
 * between.
 */
async function drag(from: [number, number], ...path: [number, number][]): Promise<void> {
  await page.mouse.move(...from);
  await page.mouse.down();
  for (const point of path) await page.mouse.move(...point, { steps: 8 });
  await page.mouse.up();
}

/**
 * The button appears once the page has taken in which cell is active; acting earlier could meet
 * the cell before.
 */
async function clickInto(text: string): Promise<void> {
  await cell(text).click();
  await page.locator('.vq-cell-btn').waitFor();
}

/**
 * All four ways must end with the same block, abde. The mouse goes as far as i first and comes
 * back to e, so the selection also has to shrink from nine cells to four.
 */
const ways: Record<string, () => Promise<void>> = {
  'the mouse': async () => drag(await middle(cell('a')), await middle(cell('i')), await middle(cell('e'))),
  'Shift and a click': async () => {
    await clickInto('a');
    await cell('e').click({ modifiers: ['Shift'] });
  },
  // The browser's range stays where the finger left it, over a cell that is not selected.
  'a finger': async () => {
    await clickInto('a');
    // Only the start of a touch is simulated; the selection is then set by script from a, the
    // first text, to e, the fifth, as a finger's drag would. The touchcancel at the end finishes
    // the touch without a tap.
    await cell('a').dispatchEvent('touchstart', { changedTouches: [{ identifier: 0 }] });
    await page.evaluate(() => {
      const texts = [...document.querySelectorAll('td div')].map(line => line.firstChild!);
      getSelection()!.setBaseAndExtent(texts[0], 0, texts[4], 1);
    });
    await expect.poll(selected).toBe('abde');
    await cell('a').dispatchEvent('touchcancel');
  },
  keys: async () => {
    await clickInto('a');
    await page.keyboard.press('Shift+ArrowRight');
    // Waits between the two keys, so that the second one extends a selection already known to the
    // page.
    await expect.poll(selected).toBe('ab');
    await page.keyboard.press('Shift+ArrowDown');
  },
};

/**
 * Starts a composition with 'n' and then commits another text in its place, as an input method
 * does when the user picks a character.
 */
async function compose(text: string): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await composeWord(session, 'n');
  await session.send('Input.insertText', { text });
  await session.detach();
}

/**
 * insertText fires an input event but no key events, so the page can't prepare the cells on a
 * keydown.
 */
async function commit(...texts: string[]): Promise<void> {
  for (const text of texts) await page.keyboard.insertText(text);
}

describe.each(Object.keys(ways))('with cells selected by %s', way => {
  const select = async () => {
    await open();
    await ways[way]();
    await expect.poll(selected).toBe('abde');
  };

  // Typed text replaces the content of e, where the selection ended, and leaves a, b and d alone.
  // Deleting and bold apply to all four cells, while a paste or a file goes into a, the first.
  test.each<[string, () => Promise<unknown>, string]>([
    ['a key', () => page.keyboard.type('XY'), 'abc/dXYf/ghi'],
    ['text without a key', () => commit('X', 'Y'), 'abc/dXYf/ghi'],
    ['an input method', () => compose('你'), 'abc/d你f/ghi'],
    ['Backspace', () => page.keyboard.press('Backspace'), '--c/--f/ghi'],
    ['Ctrl+Backspace', () => page.keyboard.press('Control+Backspace'), '--c/--f/ghi'],
    ['Ctrl+B', () => page.keyboard.press('Control+b'), '!a!bc/!d!ef/ghi'],
    ['forwarddelete', () => run('forwarddelete'), '--c/--f/ghi'],
    ['a paste', () => run('paste', { type: 'plain', value: 'X' }), 'Xbc/def/ghi'],
    [
      'a file',
      () => run('resources', { action: 'insert', hash: 'a1', mime: 'application/zip' }),
      '*bc/def/ghi',
    ],
  ])('%s touches no other cell, and is undone at once', async (_, act, expected) => {
    await select();
    await act();
    expect(await grid()).toBe(expected);
    await run('undo');
    // Cases that write text get a second undo before the table is compared; all others must be
    // whole again after one.
    if (expected.includes('X') || expected.includes('你')) await run('undo');
    expect(await grid()).toBe('abc/def/ghi');
  });

  test('a cut hands them over as a table', async () => {
    await select();
    // The cut answers with markup of its own, which grid() reads in place of the note: just the
    // four cells, in two rows.
    expect(await grid((await dravo.query<{ html: string }>('cut')).html)).toBe('ab/de');
    expect(await grid()).toBe('--c/--f/ghi');
  });
});

test('an input method writes into a selected cell, however much text is behind the table', async () => {
  // The length of the selected cell's text varies, since the place where the input method writes
  // must not depend on it. The text is passed to expect as well, so a failure names its length.
  for (const text of ['1', '12', '123', '1234', '12345']) {
    await dravo.show(
      `<table><tr><td><div>a</div></td><td><div>${text}</div></td></tr></table><div><br/></div>`,
    );
    await cell('a').click();
    await cell(text).click({ modifiers: ['Shift'] });
    await expect.poll(selected).toBe(`a${text}`);
    await compose('你');
    await page.keyboard.type('X');
    expect(await grid(), text).toBe('a你X');
  }
});

test('the keys that cut need no help of the host with selected cells', async () => {
  await open();
  await ways['Shift and a click']();
  // Not awaited here, because the promise settles only with the cut that comes later. The listener
  // has to be in place before the key is pressed, and it reads the clipboard data on the document,
  // after handlers further down have filled it.
  const copied = page.evaluate(
    () =>
      new Promise<string>(resolve =>
        document.addEventListener('cut', event => resolve(event.clipboardData!.getData('text/html'))),
      ),
  );
  await expect.poll(selected).toBe('abde');
  await page.keyboard.press('Control+x');
  expect(await grid(await copied)).toBe('ab/de');
  expect(await grid()).toBe('--c/--f/ghi');
});

test.each(['insertparagraph', 'createlink'])(
  '%s puts nothing beside a table whose cells are selected',
  async name => {
    await open();
    await ways['Shift and a click']();
    await run(name, name === 'createlink' ? 'https://a.example' : undefined);
    // The table must follow 'more' directly and be followed directly by 'below', with no second
    // table in the match. A new line or link on either side would break the pattern.
    expect(await saved()).toMatch(/more<\/div><table(?:(?!<table).)*<\/table><div>below/);
  },
);

test.each([' ', '\n', 'X ', 'X\n'])(
  "a phone's keyboard writes %j into a selected cell, and goes on there",
  async text => {
    await open({ client: 'android' });
    await ways['Shift and a click']();
    await commit(text);
    // The caret may be put back a moment later, so the test waits until it stands in some cell
    // before it writes on.
    await expect
      .poll(() => page.evaluate(() => getSelection()!.anchorNode!.parentElement!.closest('td') !== null))
      .toBe(true);
    await commit('Y');
    // Whitespace is dropped, so the check is about place: for 'X ' the row must read dXYf, for a
    // bare space dYf.
    expect((await grid()).replace(/\s/g, '')).toBe(`abc/d${text.trim()}Yf/ghi`);
  },
);

test('who ticks a box while cells are selected writes on in their table', async () => {
  await open();
  // Takes the saved form of the standard note and puts a tick box in front of 'below', outside the
  // table.
  await open({ rte: { vqml: (await saved()).replace('below', '<vq-todo checked="false"/>below') } });
  await ways['the mouse']();
  await page.locator('.vq-todo').click();
  // The click on the box ended the selection of cells, so X is added behind the text of e and
  // doesn't replace it.
  await page.keyboard.type('X');
  expect(await grid()).toBe('abc/deXf/ghi');
});

test('no cell stays selected in a note that becomes read-only', async () => {
  await open();
  await ways['Shift and a click']();
  await run('active', false);
  expect(await selected()).toBe('');
});

test('an empty cell keeps the colour for its text through a save', async () => {
  await open();
  await clickInto('a');
  await page.keyboard.press('Backspace');
  // The cell is empty, so there is no text to carry a colour. After saving and loading, text typed
  // on this dark fill has to come out white, which means the colour was kept with the cell.
  await run('tablecellcolor', '#1f3a93');
  await open({ rte: { vqml: await saved() } });
  await page.locator('td').first().click();
  await page.keyboard.type('X');
  expect(await page.getByText('X').evaluate(text => getComputedStyle(text).color)).toBe('rgb(255, 255, 255)');
});

test('a new table takes the formats at the caret', async () => {
  await open({ rte: { vqml: '<vq-note><div><b>bold</b></div></vq-note>' } });
  await page.getByText('bold').click();
  // Only the number of rows is given. The expected grid has exactly two cells, and both must be
  // bold, also the one reached by Tab.
  await run('inserttable', { rows: 1 });
  await page.keyboard.type('X');
  await page.keyboard.press('Tab');
  await page.keyboard.type('Y');
  expect(await grid()).toBe('!X!Y');
});

test('a file without a type goes into the line of an empty note', async () => {
  await open({ rte: { vqml: '<vq-note></vq-note>' } });
  await run('resources', { action: 'insert', hash: 'a1' });
  expect(await saved()).toContain('<div><vq-media hash="a1" type="application/octet-stream" /></div>');
});

test('a row is selected by its handle and dragged to another place', async () => {
  await open();
  await cell('a').hover();
  const handle = page.locator('.rows .handle').first();
  await handle.click();
  await expect.poll(selected).toBe('abc');
  const last = await box(cell('g'));
  // Drops the row just above the bottom edge of the last one, so that it comes after g, h and i
  // and not before them.
  await drag(await middle(handle), [last.x + 20, last.y + last.height - 4]);
  expect(await grid()).toBe('def/ghi/abc');
  expect(await selected()).toBe('abc');
});

test('what the app pastes after several steps back and forth in one go comes where one wrote', async () => {
  await open();
  await clickInto('e');
  await cell('f').click({ modifiers: ['Shift'] });
  await page.keyboard.type('X');
  expect(await grid()).toBe('abc/deX/ghi');
  // All four commands run in one script, so no event or timer of the page comes between them. The
  // selection must be right at once when the paste asks for it, not after the page has caught up.
  await page.evaluate(`for (const step of ['undo', 'redo', 'undo']) VQ.execCommand(step);
    VQ.execCommand('paste', { type: 'plain', value: 'Y' });`);
  expect(await grid()).toBe('abc/deYf/ghi');
});

test('who merges cells, or drags a row, if only back to its place, and writes on keeps their text', async () => {
  await open();
  await clickInto('a');
  await cell('e').click({ modifiers: ['Shift'] });
  // There is nothing to take back, and no selection that would come with it.
  await run('undo');
  // The undo had nothing to do, but the key still goes behind the text of e, where a selection of
  // cells would have had it replaced.
  await page.keyboard.type('X');
  expect(await grid()).toBe('abc/deXf/ghi');

  await open();
  await clickInto('a');
  await cell('e').click({ modifiers: ['Shift'] });
  await run('mergecells');
  await page.keyboard.type('X');
  // Merging joins the four texts in one cell and the caret goes to their end, so the first row
  // reads abdeX, c and the second has only f left.
  expect(await grid()).toBe('abdeXc/f/ghi');
  for (let step = 0; step < 2; step++) await run('undo');
  // The cells are apart, and selected again.
  expect([await grid(), await selected()]).toEqual(['abc/def/ghi', 'abde']);
  expect(await page.evaluate("String(VQ.queryCommandEnabled('mergecells'))")).toBe('true');
  await run('mergecells');
  // After the merge there is a caret and no selection of cells: Backspace takes the last letter
  // and not the whole text.
  await page.keyboard.press('Backspace');
  expect(await grid()).toBe('abdc/f/ghi');
  await run('undo');
  // The cells are selected again as soon as the app goes on.
  await page.evaluate(`VQ.execCommand('undo'); VQ.execCommand('paste', { type: 'plain', value: 'Y' });`);
  expect(await grid()).toBe('aYbc/def/ghi');

  await open();
  await clickInto('a');
  await cell('b').click({ modifiers: ['Shift'] });
  await run('mergecells');
  await cell('c').click({ modifiers: ['Shift'] });
  // The selection holds the merged cell and c. Splitting gives the merged cell an empty neighbour
  // and keeps its text, and X goes behind c.
  await run('mergecells', false);
  await page.keyboard.type('X');
  expect(await grid()).toBe('ab-cX/def/ghi');

  await open();
  await cell('a').hover();
  const handle = page.locator('.rows .handle').first();
  await handle.click();
  await expect.poll(selected).toBe('abc');
  // The row is carried down to g and back to its own handle, so nothing moves. The key after that
  // must add to a and not overwrite the selected row.
  await drag(await middle(handle), await middle(cell('g')), await middle(handle));
  await page.keyboard.type('X');
  expect(await grid()).toBe('aXbc/def/ghi');
  await handle.click();
  // The new row comes in below, but the writing goes on in the old one, behind X.
  await run('inserttablerow', 'after');
  await page.keyboard.type('Y');
  expect(await grid()).toBe('aXYbc/---/def/ghi');
});

test('who gives selected cells another look and presses Delete empties them', async () => {
  await open();
  await ways['Shift and a click']();
  await page.locator('.vq-cell-btn').click();
  await page.getByText('Cell Alignment').click();
  await page.getByText('Align content to middle').click();
  // The menu was used last, yet the key has to reach the selected cells. After the undo they are
  // selected again, so Backspace empties them once more.
  await page.keyboard.press('Delete');
  expect(await grid()).toBe('--c/--f/ghi');
  await run('undo');
  await page.keyboard.press('Backspace');
  expect(await grid()).toBe('--c/--f/ghi');
});

test('a table is dragged by the button in its corner', async () => {
  await open();
  await cell('a').hover();
  await drag(await middle('.vq-table-btn'), await middle(page.getByText('above')));
  expect(await saved()).toMatch(/above<\/div><table.*<\/table><div>more/);
  expect(await grid()).toBe('abc/def/ghi');
  // One undo must be enough to bring the table back behind 'more', though a move both removes and
  // inserts it.
  expect(await run('undo')).toBe(true);
  expect(await saved()).toMatch(/more<\/div><table/);
});

test.each<[string, () => Promise<unknown>, string]>([
  ['a letter', () => page.keyboard.type('X'), 'X'],
  ['an input method', () => compose('你'), '你'],
])('%s takes the place of a selected table that can only be read', async (_, write, text) => {
  const foreign = '<table border="2" cellpadding="5"><tr><td>a</td><td>b</td></tr></table>';
  await dravo.show(`<div>above</div>${foreign}<div>below</div>`);
  // Gives the note the focus; the selection set by script below needs it for the keys to arrive.
  await page.getByText('below').click();
  await page.evaluate(() => {
    const table = document.querySelector('table')!;
    const range = document.createRange();
    // selectNode puts both ends of the range in the table's parent, before and after it, so the
    // table itself is selected and not the text of its cells.
    range.selectNode(table);
    getSelection()!.setBaseAndExtent(
      range.startContainer,
      range.startOffset,
      range.endContainer,
      range.endOffset,
    );
  });
  await write();
  expect(await dravo.saved()).toBe(`<div>above</div><div>${text}</div><div>below</div>`);
});

test('a picture that is dragged out of a cell leaves no press behind', async () => {
  // A data address lets the picture load without any network, so it has a real size to be grabbed
  // by.
  const url = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="60" height="50"/>')}`;
  const picture = '<vq-media hash="a1" type="image/png" width="60" />';
  await dravo.show(
    `<table><tr><td><div>a</div></td><td><div>${picture}</div></td></tr></table><div>below</div>`,
    { rte: { resources: { a1: { hash: 'a1', mime: 'image/png', state: 'loaded', url } } } },
  );
  await drag(await middle('td img'), await middle(page.getByText('below')));
  // The "*" of a file is gone from the second cell, so the picture did leave the table.
  expect(await grid()).toBe('a-');
  // Over the edge of a column a line shows, unless a button is held.
  const { x, y, width } = await box(cell('a'));
  // Moves without a button from inside the cell to its right edge. The line appears only if the
  // page knows that the drag has ended.
  for (const by of [20, width - 2]) await page.mouse.move(x + by, y + 10);
  await page.locator('vq-table.yline-visible').waitFor({ timeout: 5000 });
  await page.keyboard.type('X');
  expect(await grid()).toBe('a-');
});

// The number is where the press begins, measured from the bottom edge of the cell: -2 is just
// inside and 2 just below. The release is on the other side, so the pointer crosses the border by
// 4 pixels, yet the caret must stay where the press began.
test.each([
  ['a cell', 'the one below', 'a', -2, 'axbc/def/ghi'],
  ['a cell', 'the line below its table', 'h', -2, 'abc/def/ghxi'],
  ['the line below a table', 'its last row', 'h', 2, 'abc/def/ghi'],
])('a click in %s, at the border of %s, stays there', async (_, __, text, from, result) => {
  await open();
  const { x, y, width, height } = await box(cell(text));
  await page.mouse.move(x + width / 2, y + height + from);
  await page.mouse.down();
  // No hand is quite still.
  await page.mouse.move(x + width / 2, y + height - from);
  await page.mouse.up();
  await dravo.settle();
  expect(await selected()).toBe('');
  await page.keyboard.type('x');
  expect(await grid()).toBe(result);
});

test('a press on the line between two columns that moves nothing is no change', async () => {
  await open();
  // Counts the reports so far, as the page is shared with the tests before; a press that moves
  // nothing must add none.
  const told = (await dravo.sent('contentChanged')).length;
  const { x, y, width } = await box(cell('a'));
  for (const by of [3, 2]) await page.mouse.move(x + width - by, y + 20);
  await page.mouse.down();
  await page.mouse.up();
  // What waits to be told goes out before the note ends.
  await dravo.call('cleanup');
  await dravo.settle();
  expect(await dravo.sent('contentChanged')).toHaveLength(told);
});

test('a column that is being resized stands still once the host makes the note read-only', async () => {
  await open();
  const { x, y, width } = await box(cell('a'));
  // Two moves near the edge come before the press, so that the page has found the column line by
  // then.
  await page.mouse.move(x + width - 3, y + 20);
  await page.mouse.move(x + width - 2, y + 20);
  await page.mouse.down();
  await page.mouse.move(x + width + 28, y + 20, { steps: 3 });
  // The pointer has gone 30 pixels from the press, which makes 120 into 150. The 70 pixels that
  // follow come after the lock and must not count, so the width doesn't reach 220.
  await run('active', false);
  await page.mouse.move(x + width + 98, y + 20, { steps: 3 });
  await page.mouse.up();
  expect(await saved()).toContain('<col style="width: 150px;"');
});

test.each<[string, string, () => Promise<void>]>([
  [
    'resizing a column',
    'aqbc/def/ghi 150',
    async () => {
      const { x, y, width } = await box(cell('a'));
      await page.mouse.move(x + width - 3, y + 20);
      await page.mouse.move(x + width - 2, y + 20);
      await page.mouse.down();
      // Goes 10 pixels, rests for a second and goes on to 30. Despite the rest the whole resize
      // must be a single step, from 120 to 150.
      await page.mouse.move(x + width + 8, y + 20);
      // As long as the pause that ends a step of writing.
      await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 1000)));
      await page.mouse.move(x + width + 28, y + 20);
      await page.mouse.up();
    },
  ],
  [
    'adding a column by its mark',
    'aq-bc/d-ef/g-hi 120',
    async () => {
      const [x, y] = await middle(page.locator('.columns .insertions .insertion').first());
      await page.mouse.click(x, y);
    },
  ],
])('%s is one step to undo, apart from what is written just before and after it', async (_, done, act) => {
  await open();
  await clickInto('a');
  await page.keyboard.press('End');
  await page.keyboard.type('q');
  await act();
  await page.keyboard.type('x');
  // The three undos take back the x, then the act, then the q. Each entry pairs the grid with the
  // first column's width, so a step that swallowed its neighbour would show.
  const steps = [];
  for (let step = 0; step < 3; step++) {
    await run('undo');
    steps.push(`${await grid()} ${(await saved()).match(/<col style="width: (\d+)/)?.[1]}`);
  }
  expect(steps).toEqual([done, 'aqbc/def/ghi 120', 'abc/def/ghi 120']);
});

test('a selection that leaves the table takes it whole', async () => {
  await open();
  const above = await box(page.getByText('above'));
  // The drag first selects cells and then leaves by the top. From there on the table counts as one
  // object, and no single cell may stay marked.
  await drag(await middle(cell('e')), await middle(cell('a')), [above.x + 400, above.y + 10]);
  await page.locator('vq-table.selected').waitFor();
  expect(await selected()).toBe('');
});

/** Keys and presses that all wait for the page: no timer comes between them. */
async function atOnce(...steps: (string | [x: number, y: number][])[]): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const codes: Record<string, number> = { ArrowRight: 39, ArrowUp: 38, Tab: 9, a: 65, x: 88 };
  // Listens before the script starts, so the message can't be missed. Input is sent only once the
  // page reports that its loop is running.
  const isBusy = page.waitForEvent('console');
  const work = page.evaluate(() => {
    console.log('busy');
    // Blocks the page's thread for 200 milliseconds, so the input queues up and is handled back to
    // back afterwards.
    for (const end = performance.now() + 200; performance.now() < end; );
  });
  await isBusy;
  const sent = steps.flatMap<Promise<unknown>>(step => {
    if (typeof step === 'string') {
      // Reversed so that the key comes first: 'Shift+ArrowUp' gives ArrowUp and Shift, while a
      // bare 'x' leaves the modifier undefined and its value 0.
      const [key, modifier] = step.split('+').reverse();
      const modifiers = { Shift: 8, Control: 2 }[modifier] ?? 0;
      const text = key === 'x' ? key : undefined;
      const info = { key, modifiers, windowsVirtualKeyCode: codes[key] };
      // Only x carries text and so writes a letter; the other keys are sent raw and act as
      // commands or movements.
      return [
        session.send('Input.dispatchKeyEvent', { type: text ? 'keyDown' : 'rawKeyDown', text, ...info }),
        session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...info }),
      ];
    }
    const mouse = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', [x, y]: [number, number]) =>
      session.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', buttons: 1, clickCount: 1 });
    // The first point is pressed, the ones between and the last are moved to, and the last is
    // released. A step with one point is therefore a plain click.
    return [
      mouse('mousePressed', step[0]),
      ...step.slice(1).map(point => mouse('mouseMoved', point)),
      mouse('mouseReleased', step.at(-1)!),
    ];
  });
  await Promise.all([work, ...sent]);
  await session.detach();
}

// The last value is the expected grid, and an empty one means that no table may be left. Every
// case depends on the page knowing the current selection when the next key comes, without a pause
// to update it.
test.each<[string, () => Promise<Parameters<typeof atOnce>>, string]>([
  [
    'who selects cells, and then from above the table into it, replaces it whole',
    async () => [
      [await middle(cell('a')), await middle(cell('e'))],
      [await middle(page.getByText('more')), await middle(cell('b'))],
      'x',
    ],
    '',
  ],
  [
    'who selects cells, and then all, replaces all',
    async () => [[await middle(cell('a')), await middle(cell('e'))], 'Control+a', 'x'],
    '',
  ],
  [
    'Shift and an arrow from a cell at the top select that cell alone',
    async () => [[await middle(cell('a'))], 'Shift+ArrowUp', 'x'],
    'xbc/def/ghi',
  ],
  [
    'the key after an arrow that leads into the table knows its cell',
    async () => [[await middle(page.getByText('more'))], 'ArrowRight', 'Tab', 'x'],
    'axc/def/ghi',
  ],
])('on a busy page %s', async (_, steps, expected) => {
  await open();
  await atOnce(...(await steps()));
  const text = await saved();
  // Checked first, because a missing table would also be the result if the whole note had been
  // lost.
  expect(text).toContain('x');
  if (expected) expect(await grid(text)).toContain(expected);
  else expect(text).not.toContain('<table');
});

test.each([1, 1.5])(
  'at a zoom of %s a column follows the pointer, and the menu button its cell',
  async zoom => {
    await open();
    await run('zoomscale', zoom);
    await clickInto('b');
    const { x, y, width } = await box(cell('a'));
    await page.mouse.move(x + width - 3, y + 20);
    // The distance on the screen grows with the zoom, 60 or 90 pixels, but the stored width must
    // go from 120 to 180 either way.
    await drag([x + width - 2, y + 20], [x + width - 2 + 60 * zoom, y + 20]);
    expect(await saved()).toContain('<col style="width: 180px;"');
    // Both commands can shift or resize the table, so the button is measured afresh after each: it
    // has to keep 22 pixels, scaled by the zoom, from the cell's right edge.
    for (const command of ['tablealign', 'tablefitnote']) {
      await run(command, 'left');
      const [button, active] = [await box('.vq-cell-btn'), await box(cell('b'))];
      expect(Math.abs(active.x + active.width - button.x - 22 * zoom)).toBeLessThan(2);
    }
    // Zoom belongs to the shared page and would distort the measurements of later tests.
    await run('zoomscale', 1);
  },
);

test('a wide table of a read-only note scrolls by its bar, and shows no handles', async () => {
  // Three columns of 500 make 1500 pixels, more than the window's 900, so the table has to scroll.
  await open({ width: 500, rte: { active: false } });
  await cell('a').hover();
  const [x, y] = await middle('.scrollbar-thumb');
  await drag([x, y], [x + 100, y]);
  // The thumb travels a shorter way than the content it stands for, so 100 pixels of dragging must
  // scroll by more than 100.
  expect(await page.locator('vq-table .container').evaluate(({ scrollLeft }) => scrollLeft)).toBeGreaterThan(
    100,
  );
  expect(await page.locator('.handle').first().isVisible()).toBe(false);
});

test("a double click on an entry of a cell's menu selects no word that stands below it", async () => {
  // Long unbroken words in twenty lines make sure that there is text under the menu wherever its
  // last entry lies.
  const lines = Array.from({ length: 20 }, (_, i) => `<div>${'word'.repeat(20)}${i}.</div>`).join('');
  await open();
  await open({ rte: { vqml: (await saved()).replace('<div>below', `${lines}<div>below`) } });
  await clickInto('i');
  await page.locator('.vq-cell-btn').click();
  const entry = page.getByRole('menuitem').last();
  await entry.click();
  await entry.waitFor({ state: 'detached' });
  // The second press of the double click comes when the menu is gone and so falls on the text
  // beneath, where the browser would by default select a word.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await page.evaluate(() => String(getSelection()))).toBe('');
});

test('a wide smart table scrolls by itself, and leaves the text beside it in its place', async () => {
  const cells = '<td><div>a</div></td>'.repeat(20);
  const [many, few] = [cells, '<td><div>b</div></td>'.repeat(4)].map(
    row => `<table style="--vq-type:smarttable;"><tbody><tr>${row}</tr></tbody></table>`,
  );
  await open({ rte: { vqml: `<vq-note><div>above</div>${many}${few}</vq-note>`, active: false } });
  // Four narrow columns fit a phone.
  expect((await box(cell('b').last())).width).toBeLessThan(80);
  // Brings the last of the twenty columns into view. Only the table may scroll for it: the text
  // above keeps its place and the document stays as wide as the window.
  await cell('a').last().scrollIntoViewIfNeeded();
  expect((await box(cell('a').last())).x).toBeLessThan(900);
  // A word has room in each of its columns.
  expect((await box(cell('a').last())).width).toBeGreaterThan(100);
  expect((await box(page.getByText('above'))).x).toBeGreaterThan(0);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(900);
});

test('a table that is wider than the paper is printed whole', async () => {
  await open({ width: 400 });
  const last = async () => {
    const { x, width } = await box(cell('c'));
    return x + width;
  };
  // Three columns of 400 make 1200 pixels, so on the screen the table's right edge lies beyond the
  // window; in print the same edge has to come inside.
  expect(await last()).toBeGreaterThan(900);
  await page.emulateMedia({ media: 'print' });
  expect(await last()).toBeLessThan(900);
  // The page is shared, so it goes back to screen mode for the tests that follow.
  await page.emulateMedia({ media: 'screen' });
});

test('the host hears of a picture that is to be annotated', async () => {
  await open();
  expect(await run('annotate', { url: 'files/a.png' })).toBe(true);
  await expect.poll(() => dravo.sent('annotate')).toMatchObject([{ url: 'files/a.png' }]);
  // Telling the host must not take the note out of use: the caret can still be set and text typed.
  await clickInto('a');
  await page.keyboard.type('X');
  expect(await grid()).toBe('aXbc/def/ghi');
});

test('one writes in the text that a clipped page has beside a table', async () => {
  // The floated block sits inside a line of its own text, next to the table that follows; typing
  // behind 'three' has to end up in that inner line and be saved.
  const beside = '<div style="float:right;width:200px;"><div>one</div><div>two</div><div>three</div></div>';
  await dravo.show(`<div>${beside}text</div><table width="100%"><tr><td>a</td><td>b</td></tr></table>`);
  await dravo.typeAfter('three', '!');
  expect(await saved()).toContain('three!');
});

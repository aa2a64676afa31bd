/*
 * Edits notes as a user and as the host would, by keys, pointer, touch, composed words, clipboard
 * and commands, and compares the saved tree with what should have come out. `shape` prints that
 * tree on one line, with children in parentheses and folded ones in square brackets, and `saved`
 * gives the nodes where formats matter. A letter typed at the end of a test, often `!`, shows
 * where the caret really was. What the page finishes later is polled for. Tests that loop over
 * cases load one page and call `setup` for each, so a case starts from a tree of its own.
 */
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser';
import { composeWord } from '../browser.ts';
import { androidAgent, closePages, node, OutlinePage, payloadOf, root } from './outlinePage';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterEach(() => closePages(browser));
afterAll(() => browser.close());

/**
 * `name` is the plain text and `html` the same text with its formats, so a test can tell whether a
 * step has kept the words only or the formats too.
 */
const bold = node('a', { name: 'tea', html: '<p><strong>tea</strong></p>' });
const link = (url: string) => ({ relatedUrl: { type: 'link', url, title: '' } });

test('what is written, cut, pasted, undone and shown as a map is saved as the user sees it', async () => {
  const outline = await OutlinePage.open(browser, root(node('a')));
  // An entry in double quotes is text to type, the others are names of keys. Enter makes the next
  // row, Tab puts it below `green`, and Shift+Enter breaks the line inside `sencha`, which `shape`
  // prints as a space.
  await outline.write('a', 'Enter', '"green"', 'Enter', 'Tab', '"sencha"', 'Shift+Enter', '"cup"');
  expect(await outline.shape()).toBe('Root(a green(sencha cup))');
  await outline.switchTo('mindmap');
  await outline.switchTo('outline');
  // Cutting the whole text leaves a row without a name, hence the space right after the bracket in
  // `Root( greena`. The paste lands at the end of the next row.
  await outline.write('a', 'Control+a', 'Control+x', 'ArrowDown', 'Control+v');
  await expect.poll(() => outline.shape()).toBe('Root( greena(sencha cup))');
  // One step for the paste and one for the cut; the writing from before the map was shown must
  // survive both.
  await outline.exec('undo');
  await outline.exec('undo');
  expect(await outline.shape()).toBe('Root(a green(sencha cup))');
  // The rows on the page must agree with the saved tree after undo. `senchacup` has no space
  // because a line break adds no character to `textContent`.
  expect(await outline.page.locator('.outline__node-content').allTextContents()).toEqual([
    'Root',
    'a',
    'green',
    'senchacup',
  ]);
});

// The host may hand back the string it got from `copy` as it is, or only the markup out of it.
// Both have to restore the bold.
test.each([
  ['its JSON text', (copied: string) => copied],
  ['its markup alone', (copied: string) => ({ type: 'html', value: JSON.parse(copied).html })],
])('a text that the host cuts comes back with its formats from %s', async (_, asClipboard) => {
  const outline = await OutlinePage.open(browser, root(bold));
  await outline.write('a', 'Control+a');
  const copied = (await outline.query('copy'))!;
  await outline.exec('cut');
  expect(await outline.shape()).toBe('Root()');
  await outline.exec('paste', asClipboard(copied));
  // The paragraph may carry attributes, but the strong text has to fill it, without an empty run
  // beside it.
  expect((await outline.saved()).children![0].html).toMatch(/^<p[^>]*><strong>tea<\/strong><\/p>$/);
});

test.each(['web', 'zentova', 'ios', 'android'])(
  'the keys cut and paste with formats on %s',
  async platform => {
    const outline = await OutlinePage.open(browser, root(bold, node('b')), platform);
    // The second paste must continue behind the first. Two bold pieces side by side become one
    // run, `<strong>teatea</strong>`, and the `b` before them stays plain.
    await outline.write('a', 'Control+a', 'Control+x', 'ArrowDown', 'Control+v', 'Control+v');
    await expect.poll(() => outline.shape()).toBe('Root( bteatea)');
    expect((await outline.saved()).children![1].html).toContain('b<strong>teatea</strong>');
  },
);

// Chinese has no spaces between words, so the key needs a real word boundary: only 北京 goes from
// the end, and only 我们 from the start. The third case expects a single undo to bring the word
// back.
test.each([
  ['我们今天去北京', ['End', 'Control+Backspace'], '我们今天去'],
  ['我们今天去北京', ['Home', 'Control+Delete'], '今天去北京'],
  ['我们今天去北京', ['End', 'Control+Backspace', 'Control+z'], '我们今天去北京'],
])('a key that deletes a word of %s leaves the other words: %j', async (name, keys, text) => {
  const outline = await OutlinePage.open(browser, root(node('a', { name })), 'win');
  await outline.write('a', ...keys);
  await expect.poll(() => outline.shape()).toBe(`Root(${text})`);
});

test("a host that answers the browser's paste with its own pastes nothing twice", async () => {
  const outline = await OutlinePage.open(browser, root(node('a')));
  await outline.write('a', 'Control+a', 'Control+c', 'End');
  // The listener runs during the browser's own paste event, so the same clipboard text arrives by
  // two ways. One of them must win: `aa!` is right, and `aaa!` would mean that both were applied.
  await outline.host(VQ =>
    document.addEventListener('paste', () => VQ.execCommand('paste', { type: 'plain', value: 'a' })),
  );
  await outline.press('Control+Shift+v', '"!"');
  expect(await outline.shape()).toBe('Root(aa!)');
});

test('selected rows are copied whole', async () => {
  const outline = await OutlinePage.open(browser, root(node('a', { children: [node('a1')] }), node('b')));
  // The first Control+a takes the text of the row, the second goes on to the rows, up to the root.
  await outline.write('a', 'Control+a', 'Control+a');
  // Copying before the rows are marked as selected would take the text alone.
  await outline.page.locator('.outline__root.outline__node--selected').waitFor();
  await outline.press('Control+c');
  // The copied root comes in as an ordinary row with its branch, right after `a`, and not in the
  // place of the tree's own root.
  await outline.write('a', 'Control+v');
  await expect.poll(() => outline.shape()).toBe('Root(a(a1) Root(a(a1) b) b)');
});

test('rows that are cut by key come back whole, also in the map, and branches of a map do in the outline', async () => {
  // Formats and a remark do not show in `shape`, so they are compared separately each time the
  // rows have moved.
  const more = { html: '<p><strong>a</strong></p>', remark: { htmlContent: '<p>r</p>' } };
  const outline = await OutlinePage.open(
    browser,
    root(node('a', { ...more, children: [node('a1')] }), node('b'), node('c')),
  );
  await outline.selectRows('a', 'b');
  await outline.press('Control+x');
  expect(await outline.shape()).toBe('Root(c)');
  // An empty row gives way.
  await outline.write('c', 'Enter', 'Control+v');
  await expect.poll(() => outline.shape()).toBe('Root(c a(a1) b)');
  expect((await outline.saved()).children![1]).toMatchObject(more);
  // Each step back leaves one writing where the next one can be taken back, too.
  await outline.press('"!"', ...Array(4).fill('Control+z'));
  expect(await outline.shape()).toBe('Root(a(a1) b c)');

  await outline.selectRows('a', 'b');
  // The handle keeps hold of an object that lives in the page. The listener fills it when the cut
  // happens, and `jsonValue` copies it only then, so it must not be read before Control+x.
  const clipboard = await outline.page.evaluateHandle(() => {
    const cut: { html?: string; plain?: string } = {};
    document.addEventListener('cut', ({ clipboardData }) => {
      cut.html = clipboardData!.getData('text/html');
      cut.plain = clipboardData!.getData('text/plain');
    });
    return cut;
  });
  await outline.press('Control+x');
  const cut = await clipboard.jsonValue();
  await outline.switchTo('mindmap');
  // In the map the paste goes to the node that is selected, and the rows become its children.
  await outline.exec('navigateto', 'c');
  await outline.exec('paste', cut);
  expect(await outline.shape()).toBe('Root(c(a(a1) b))');

  // The id is read from the saved tree, so the test does not depend on whether the pasted row has
  // kept its old one.
  const [{ id }] = (await outline.saved()).children![0].children!;
  await outline.exec('navigateto', id);
  // The branch has to be copied before it is deleted, as the command works on the selected node.
  const branch = await outline.query('copy');
  await outline.exec('deletenode');
  await outline.switchTo('outline');
  await outline.write('c');
  // The same kind of paste that made children in the map makes a row after `c` in the outline.
  await outline.exec('paste', branch);
  expect(await outline.shape()).toBe('Root(c(b) a(a1))');
  expect((await outline.saved()).children![1]).toMatchObject(more);
});

/**
 * The children of a folded node are kept in `_children`, and `shape` prints them in square
 * brackets.
 */
const folded = { isFolded: true, _children: [node('hidden')] };

// At the start of a row Backspace joins it to the one above. A row with hidden children must not
// vanish that way, even when it is empty. In the other cases the `!` marks the seam: the name with
// angle brackets must come through as text, and the list must take the joined words into its item.
test.each([
  ['a folded node stays', [node('a'), node('b', folded)], ['Home', 'Backspace'], 'Root(a b[hidden])'],
  [
    'an empty folded node stays',
    [node('a'), node('b', folded)],
    ['Backspace', 'Backspace'],
    'Root(a [hidden])',
  ],
  [
    'a name is no markup',
    [node('a', { name: 'x<y and y>z' }), node('b')],
    ['Home', 'Backspace', '"!"'],
    'Root(x<y and y>z!b)',
  ],
  [
    'a list takes the text in',
    [node('a', { html: '<ul><li>a</li></ul>' }), node('b')],
    ['Home', 'Backspace', '"!"'],
    'Root(a!b)',
  ],
])('Backspace: %s', async (_, nodes, keys, expected) => {
  const outline = await OutlinePage.open(browser, root(...nodes));
  await outline.write('b', ...keys);
  expect(await outline.shape()).toBe(expected);
});

// One case joins `b` to `a`, the other empties `b` and then removes it. Both end without `b`, and
// its remark has to move to `a`.
test.each([[['Home', 'Backspace']], [['Backspace', 'Backspace']]])(
  'a remark outlasts its node by %j',
  async keys => {
    const remark = { htmlContent: '<p>mind this</p>' };
    const outline = await OutlinePage.open(browser, root(node('a'), node('b', { remark })));
    await outline.write('b', ...keys);
    // `toMatchObject` also compares the length of an array, so this proves that only one row is
    // left.
    expect((await outline.saved()).children).toMatchObject([{ id: 'a', remark }]);
  },
);

test('numbers as ids, and an id that the page has too, are ids like any other', async () => {
  // The ids 1 and 2 are numbers, while the page is asked for a row by the string `2`. The id
  // `undo` is also that of a toolbar button, so a lookup by id alone could find the wrong element.
  const outline = await OutlinePage.open(browser, {
    id: 1,
    name: 'Root',
    children: [{ id: 2, name: 'a' }, node('undo')],
  });
  // ArrowDown leads from the new row to the one called `undo`, and Tab then puts that one below
  // `new`.
  await outline.write('2', 'Enter', '"new"', 'ArrowDown', 'Tab');
  expect(await outline.shape()).toBe('Root(a new(undo))');
});

test.each([
  ['the host', (outline: OutlinePage) => outline.exec('deletenode')],
  [
    "the node's menu",
    async ({ page }: OutlinePage) => {
      await page.click('.outline__node-menu-entrance');
      await page.getByText('删除').click();
    },
  ],
])('a node that %s deletes comes back with what was typed', async (_, remove) => {
  const outline = await OutlinePage.open(browser, root(node('a'), node('b')));
  await outline.write('b', '"!"');
  await remove(outline);
  expect(await outline.shape()).toBe('Root(a)');
  // One undo brings the row back with its `!`. It must not take the typing back as well, nor
  // return the row as it was before the typing.
  await outline.exec('undo');
  expect(await outline.shape()).toBe('Root(a b!)');
});

test("the host's commands in one turn each find what the last has left", async () => {
  const outline = await OutlinePage.open(browser, root(node('a', { children: [node('a1')] }), node('b')));
  await outline.write('b', '"!"');
  // The three commands run without a pause in which the page could be drawn. The first indent puts
  // `b` beside `a1` and the second below it, which works only if the second sees the result of the
  // first. The paste must then still find the open text.
  await outline.host(VQ => {
    VQ.execCommand('increaseindent');
    VQ.execCommand('increaseindent');
    VQ.execCommand('paste', { type: 'plain', value: '?' });
  });
  await outline.press('"."');
  expect(await outline.shape()).toBe('Root(a(a1(b!?.)))');
});

test("the host's link commands follow the keys", async () => {
  const outline = await OutlinePage.open(
    browser,
    root(node('a', link('https://a.test')), node('b', link('https://b.test'))),
  );
  // No command names a node, so each has to act where the caret is by then: `unlink` on `b`, and
  // `createlink` on the row that Enter has just made.
  await outline.write('a', 'ArrowDown');
  await outline.exec('unlink');
  await outline.press('Enter');
  await outline.exec('createlink', link('https://c.test').relatedUrl);
  // `b` has lost its address and `a` has kept it, so neither command has touched a row that the
  // caret had left.
  const links = (await outline.saved()).children!.map(({ relatedUrl }) => relatedUrl?.url);
  expect(links).toEqual(['https://a.test', undefined, 'https://c.test']);
});

test('the finished mark leaves the caret where it is, and words dim nothing', async () => {
  const outline = await OutlinePage.open(browser, root(node('a'), node('b')));
  await outline.write('a');
  await outline.page.click('.outline__node-menu-entrance');
  await outline.page.getByLabel('完成').click();
  // The `z` shows that the caret is still in `a` after the menu was used. The next row gets words
  // that look like a style rule, and they have to stay mere text.
  await outline.press('"z"', 'ArrowDown', '" opacity: 0"', 'Escape');
  expect(await outline.shape()).toBe('Root(az b opacity: 0)');
  // The computed value counts here, as it shows whether the typed words had any effect: half for
  // the finished row, and full for the one that only speaks of opacity.
  const opacityOf = (id: string) =>
    outline.row(id, '.outline__text').evaluate(text => getComputedStyle(text).opacity);
  expect([await opacityOf('a'), await opacityOf('b')]).toEqual(['0.5', '1']);
});

test("the node's menu stays in the window, formats the whole text and keeps its recent colours in order", async () => {
  // With 19 rows the last one lies low in the window, where a menu that opens downwards would run
  // out of it.
  const outline = await OutlinePage.open(
    browser,
    root(...Array.from({ length: 19 }, (_, i) => node(`n${i}`))),
  );
  const { page } = outline;
  await outline.write('n18');
  await page.click('.outline__node-menu-entrance');
  await page.getByLabel('H1').click();
  await page.getByText('文字颜色').click();
  // Both panels are measured, since the colours open from the menu and could reach lower than the
  // menu does.
  for (const panel of ['.outline__node-menu', '.outline__node-colours']) {
    const { y, height } = (await page.locator(panel).boundingBox())!;
    expect(y + height).toBeLessThanOrEqual(700);
  }
  // A colour can stand in the panel twice, among the recent ones and in the palette, so the clicks
  // take the last match.
  const swatch = (colour: string) => page.locator(`.outline__node-colours [aria-label="${colour}"]`);
  // Two colours by turns, each chosen twice: the list of recent ones has to hold each once, with
  // the latest in front.
  for (const colour of ['#FF0000', '#000000', '#FF0000', '#000000']) await swatch(colour).last().click();
  const recent = page.locator('.outline__node-colours button:nth-child(-n+2)');
  // `nth-child` counts within each parent, so buttons of more than one group can match. The last
  // two matches are compared.
  expect((await recent.evaluateAll(all => all.map(button => button.ariaLabel))).slice(-2)).toEqual([
    '#000000',
    '#FF0000',
  ]);
  expect((await outline.saved()).children![18].html).toMatch(/^<h1.*color: #000000.*n18/);
});

test('the side toolbar acts on the node being written', async () => {
  const outline = await OutlinePage.open(browser, root(node('a'), node('b')));
  const { page } = outline;
  // The `!` is still in the open text when the toolbar is used. It has to be saved with the indent
  // and the icon, and stay when these two are undone.
  await outline.write('b', '"!"');
  await page.click('#indent--increase');
  await page.click('#face');
  await page.click('[data-id="flag3"]');
  expect((await outline.saved()).children![0].children).toMatchObject([{ name: 'b!', icons: ['flag3'] }]);
  await page.click('#link');
  await page.getByText('Image').click();
  // The toolbar only asks for the image here: the host is told, and nothing in the tree changes.
  await outline.told('insertImage');
  await page.click('#undo');
  await page.click('#undo');
  expect(await outline.shape()).toBe('Root(a b!)');
});

test('a search marks the node being written too, and leaves read-only to the host', async () => {
  const outline = await OutlinePage.open(browser, root(node('tea'), node('a'), node('steam')));
  await outline.write('a', '" tea"');
  await outline.exec('find', '["tea"]');
  // The three marks are in `tea`, in `a tea`, which is still being written, and inside `steam`.
  await expect.poll(() => outline.page.locator('.highlight').count(), { timeout: 10_000 }).toBe(3);
  await outline.exec('content.active', false);
  await outline.exec('destroyhighlightbar');
  // After `content.active` is false a click must not open the text, and hovering the root must not
  // bring up its folding icon. The next check looks for marks, open texts and icons together.
  await outline.row('a', '.outline__text').click();
  await outline.row('1').hover();
  expect(await outline.page.locator('.highlight, [contenteditable], .outline__folding-icon').count()).toBe(0);
});

test('nothing changes a read-only note, though a phone may fold it', async () => {
  // The note has something for each command to change: typed text for undo, a link for `unlink`,
  // and a branch for `deletenode`.
  const tree = root(node('a', { children: [node('a1')], ...link('https://a.test') }));
  const outline = await OutlinePage.open(browser, tree, 'android');
  await outline.write('a', '"!"');
  await outline.exec('content.active', false);
  // The result of this first call is dropped. What counts is the second one, which comes after the
  // commands and the folding.
  await outline.hasChanges();
  await outline.forget();
  for (const command of ['undo', 'unlink', 'deletenode']) await outline.exec(command);
  await outline.row('a', '.outline__folding-icon').tap();
  await outline.row('a1').waitFor({ state: 'detached' });
  // The folded row is gone from the page, yet `shape` prints `a1` in parentheses, not in square
  // brackets: the folding was not written into the note.
  expect([await outline.hasChanges(), await outline.shape()]).toEqual([false, 'Root(a!(a1))']);
  expect(await outline.names()).not.toContain('contentChanged');
});

test('on a phone only a tap on a text is the start of editing', async () => {
  // The page needs more rows than it can show, otherwise there would be nothing to scroll.
  const rows = Array.from({ length: 60 }, (_, i) => node(`n${i}`));
  const outline = await OutlinePage.open(
    browser,
    root(node('a', { children: [node('a1')] }), ...rows),
    'android',
  );
  const { page } = outline;
  await outline.forget();
  await outline.row('a', '.outline__folding-icon').tap();
  // Playwright's touchscreen only taps, so the swipe is sent over the DevTools protocol. A swipe
  // starts with a touch on some row, just as a tap does, and must not be taken for one.
  const touch = await page.context().newCDPSession(page);
  await touch.send('Input.synthesizeScrollGesture', {
    x: 150,
    y: 500,
    yDistance: -200,
    gestureSourceType: 'touch',
  });
  expect(await outline.names()).not.toContain('mindmapclick');
  expect(await outline.sent()).not.toContainEqual(['focusChanged', { focus: 1 }]);
  await outline.forget();
  await outline.row('n20', '.outline__text').tap();
  await outline.row('n20', '[contenteditable]:focus').waitFor();
  // `toEqual` holds the host's messages to this exact order, with no further message among them.
  expect(await outline.names()).toEqual([
    'focusChanged',
    'toolbarStatus',
    'mindmapclick',
    'mindMappingAnalytics',
  ]);
});

test('a press comes to its row, however busy the page, though the row was left only a moment ago', async () => {
  const outline = await OutlinePage.open(browser, root(node('a', { children: [node('b')] }), node('c')));
  await outline.write('b');
  // The places are measured while the page is still idle. `boundingBox` needs an answer from the
  // page, which would come only after the busy time.
  const places = [];
  for (const id of ['c', 'b']) places.push((await outline.row(id, '.outline__node-content').boundingBox())!);
  // The loop runs from a timer, so `evaluate` returns at once and the input below meets a page
  // that is blocked for 200 ms.
  await outline.page.evaluate(() => {
    setTimeout(() => {
      for (const end = performance.now() + 200; performance.now() < end; );
    });
  });
  const { mouse, keyboard } = outline.page;
  // Nothing is awaited one by one, so all presses and keys are sent while the page is blocked and
  // wait there in order: a press on `c`, one on `b`, then End and `!`. The second press must win
  // although `b` was open a moment before.
  await Promise.all([
    ...places.flatMap(({ x, y, height }) => [mouse.move(x + 3, y + height / 2), mouse.down(), mouse.up()]),
    ...['End', '!'].flatMap(key => [keyboard.down(key), keyboard.up(key)]),
  ]);
  await expect.poll(() => outline.shape()).toBe('Root(a(b!) c)');
});

test('on a phone a tap into a text that was just made bold puts the caret there', async () => {
  const outline = await OutlinePage.open(browser, root(node('a')), 'android');
  await outline.write('a', 'Control+a');
  // The format draws the text anew while all of it is selected. If the tap did not clear that
  // selection, the `x` would take the place of the `a`.
  await outline.exec('editnodemark', '{"format":"bold"}');
  await outline.row('a', '[contenteditable]').tap();
  await outline.press('"x"');
  expect(await outline.shape()).toBe('Root(ax)');
});

test('the pointer selects the nodes between its press and its place, and a key removes them', async () => {
  const outline = await OutlinePage.load(browser);
  // `way` names the row that is pressed and then those the pointer visits, `steps` is the number
  // of moves on each stretch, and one step stands for a fast hand. Only press and last place
  // count: `b e c` goes as far as `e` but removes `b` and `c`. Drawing up to the root removes `a`
  // to `c` and leaves the root. The last case starts with rows already selected by key, which the
  // press has to replace.
  for (const [way, steps, key, left, ...before] of [
    ['a c', 20, 'Backspace', 'Root(d e)'],
    ['a d', 1, 'Backspace', 'Root(e)'],
    ['b e c', 1, 'Delete', 'Root(a d e)'],
    ['c e b', 20, 'Backspace', 'Root(a d e)'],
    ['c 1', 20, 'Backspace', 'Root(d e)'],
    ['b c', 1, 'Delete', 'Root(a d e)', 'Control+a', 'Control+a'],
  ] as const) {
    await outline.setup(root(...[...'abcde'].map(id => node(id))));
    const [pressed, ...others] = way.split(' ');
    await outline.write(pressed, ...before);
    // There is no move before the press: it happens where `write` has left the pointer, in the
    // open row.
    await outline.page.mouse.down();
    for (const id of others) {
      const { x, y, height } = (await outline.row(id, '.outline__text').boundingBox())!;
      await outline.page.mouse.move(x + 40, y + height / 2, { steps });
    }
    await outline.page.mouse.up();
    await outline.press(key);
    expect(await outline.shape(), way).toBe(left);
  }
});

test('a press at the edge of the text that one writes, by a hand that is not quite still, leaves it open', async () => {
  const outline = await OutlinePage.open(browser, root(node('a', { children: [node('b')] }), node('c')));
  await outline.write('a');
  const { x, y } = (await outline.row('a', '.outline__node-content').boundingBox())!;
  const { mouse } = outline.page;
  // The press is 3 pixels inside the row and 1 below its upper edge, and the hand slips by a
  // single pixel. That must count neither as drawing a selection of rows nor as leaving the text.
  await mouse.move(x + 3, y + 1);
  await mouse.down();
  await mouse.move(x + 4, y + 1);
  await mouse.up();
  await outline.press('End', '"!"');
  expect(await outline.shape()).toBe('Root(a!(b) c)');
});

test('who selects a text by pointer, and draws on past the start of its row, selects no rows', async () => {
  const children = ['b', 'c', 'd'].map(id => node(id));
  const outline = await OutlinePage.open(browser, root(node('a', { children })));
  await outline.write('d');
  const { x, y, height } = (await outline.row('d', '.outline__node-content').boundingBox())!;
  const { mouse } = outline.page;
  // The press is well inside the text of `d`. From there the pointer goes left, past the start of
  // the row and then past the start of its parent, always at the same height, so no other row is
  // meant.
  await mouse.move(x + 60, y + height / 2);
  await mouse.down();
  // Beside the row, and then beside the one that holds it.
  for (const distance of [45, 85]) await mouse.move(x - distance, y + height / 2);
  await mouse.up();
  // Had rows been selected, End and the `!` would not reach the text of `d`.
  await outline.press('End', '"!"');
  expect(await outline.shape()).toBe('Root(a(b c d!))');
});

test('the caret stays between its letters while rows are split, joined, indented and pressed', async () => {
  const outline = await OutlinePage.load(browser);
  // A bold paragraph and a list make the text more than one run of letters, so a caret that is
  // restored by counting characters alone can easily miss. The name joins both lines with a space.
  const text = { name: 'b cd', html: '<p><strong>b</strong></p><ul><li>cd</li></ul>' };
  // This click lands in the row's content near its upper left corner, beside the letters, and must
  // not move the caret.
  const pressBeside = () => outline.row('b', '.outline__content').click({ position: { x: 9, y: 1 } });
  // Each act starts with the caret before `d`, and the `!` shows where it went. Enter takes the
  // caret to the new row, giving `b c` and `!d`. Joined to `a`, it stands at the seam. In the
  // fourth case `c` is selected before the row moves there and back, so the `!` has to replace it.
  for (const [act, expected] of [
    [() => outline.press('Enter'), 'Root(a b c !d)'],
    [() => outline.press('ControlOrMeta+Home', 'Backspace'), 'Root(a!b cd)'],
    [() => outline.press('Tab'), 'Root(a(b c!d))'],
    [() => outline.press('Shift+ArrowLeft', 'Tab', 'Shift+Tab'), 'Root(a b !d)'],
    [() => outline.exec('increaseindent'), 'Root(a(b c!d))'],
    [pressBeside, 'Root(a b c!d)'],
  ] as const) {
    await outline.setup(root(node('a'), node('b', text)));
    await outline.write('b', 'ArrowLeft');
    await act();
    await outline.press('"!"');
    expect(await outline.shape()).toBe(expected);
  }
});

test('after undo and redo the next letter comes where one was writing', async () => {
  const outline = await OutlinePage.load(browser);
  // Playwright presses Meta for `ControlOrMeta` on a Mac and Control elsewhere.
  const [undo, redo] = ['ControlOrMeta+z', 'ControlOrMeta+Shift+z'];
  // Undoing a split or an indent has to put the caret back before the `r`. Redoing the split leads
  // to the start of the new row, hence `fou !r`. In the last case two undos take back the word and
  // its row, and two redos return both with the caret behind `new`.
  for (const [keys, expected] of [
    [['ArrowLeft', 'Enter', undo], 'Root(one tw three fou!r)'],
    [['Home', 'Backspace', undo], 'Root(one tw !three four)'],
    [['ArrowLeft', 'Tab', undo], 'Root(one tw three fou!r)'],
    [['ArrowLeft', 'Enter', undo, redo], 'Root(one tw three fou !r)'],
    [['Enter', '"new"', undo, undo, redo, redo], 'Root(one tw three four new!)'],
  ] as const) {
    await outline.setup(root(node('a', { name: 'one tw' }), node('b', { name: 'three four' })));
    await outline.write('b', 'End', ...keys, '"!"');
    expect(await outline.shape(), keys.join()).toBe(expected);
  }
});

test('undo of a step from before one wrote leaves the caret where it is', async () => {
  const outline = await OutlinePage.open(
    browser,
    root(node('a', { children: [node('a1')] }), node('b', { name: 'two' })),
  );
  // The folding is the only step to undo, and it happened in another row before the writing began.
  // Undo unfolds `a`, and the caret must stay before the `o` of `two`.
  await outline.row('a', '.outline__folding-icon').click();
  await outline.write('b', 'End', 'ArrowLeft');
  await outline.exec('undo');
  await outline.press('"!"');
  expect(await outline.shape()).toBe('Root(a(a1) tw!o)');
});

test('a format that is switched on or off holds for the next letter, also in a row that moves first', async () => {
  const outline = await OutlinePage.open(browser, root(node('a'), node('b')));
  // Tab and Shift+Tab each come between switching the format and the next letter. The choice is
  // not in the text yet at that time, so it would be lost if moving the row opened its text
  // afresh.
  await outline.write('b', 'ControlOrMeta+b', 'Tab', '"x"', 'ControlOrMeta+b', 'Shift+Tab', '"y"');
  expect((await outline.saved()).children![1].html).toContain('b<strong>x</strong>y');
});

test('the keys redo the words of a row that they have undone together with the row', async () => {
  const outline = await OutlinePage.open(browser, root(node('a')));
  const [undo, redo] = ['ControlOrMeta+z', 'ControlOrMeta+Shift+z'];
  // The first undo takes the word back and the second the row that held it. Redo then has to find
  // the word again, although its row was gone in between.
  await outline.write('a', 'Enter', '"new"', undo, undo);
  expect(await outline.shape()).toBe('Root(a)');
  await outline.press(redo, redo);
  expect(await outline.shape()).toBe('Root(a new)');
});

test('a long text wraps within a phone, also after the map was shown', async () => {
  const tree = root(node('a', { name: 'many words '.repeat(30) }));
  // The note opens in the map, and the outline is shown only afterwards, so its width has to be
  // right for a view that was not there at the start.
  const outline = await OutlinePage.open(browser, tree, 'android', {}, { outlineModeEnabled: false });
  await outline.switchTo('outline');
  const { x, width } = (await outline.row('a', '.outline__text').boundingBox())!;
  expect(x + width).toBeLessThanOrEqual(390);
});

test.each([
  ['mac', undefined],
  ['android', androidAgent],
])(
  'on %s a word that is still being composed is told, saved and moved with its node',
  async (platform, agent) => {
    const outline = await OutlinePage.load(browser, platform, agent);
    await outline.setup(root(node('a'), node('b', { name: '' })), platform);
    await outline.write('b');
    const keyboard = await outline.page.context().newCDPSession(outline.page);
    // The word is composed in two stages and never committed, so everything that follows meets an
    // open composition.
    for (const text of ['w', 'word']) await composeWord(keyboard, text);
    await outline.told('contentChanged');
    expect(await outline.shape()).toBe('Root(a word)');
    // The row was empty before. Its placeholder has to go as soon as letters are composed, not
    // only once they are committed.
    expect(await outline.page.locator('[data-slate-placeholder]').isVisible()).toBe(false);
    // The host moves the row while the word is still open, and the word has to move along instead
    // of being dropped or written twice.
    await outline.exec('increaseindent');
    expect(await outline.shape()).toBe('Root(a(word))');
  },
);

test.each([
  ['ios', undefined],
  ['android', androidAgent],
])("on %s the host's commands keep a word that is being composed, in both views", async (platform, agent) => {
  const outline = await OutlinePage.load(browser, platform, agent);
  const keyboard = await outline.page.context().newCDPSession(outline.page);
  for (const outlineModeEnabled of [true, false])
    for (const [command, value, expected] of [
      ['editnodemark', '{"format":"bold"}', 'Root(word!)'],
      ['editnodeblock', '{"format":"h1","value":"h1"}', 'Root(word!)'],
      ['paste', '{"plain":"s"}', 'Root(words!)'],
    ]) {
      await outline.setup(root(node('a', { name: '' })), platform, {}, { outlineModeEnabled });
      // A click opens the text in the outline; in the map the node is selected and then opened by
      // two commands in one turn.
      if (outlineModeEnabled) await outline.write('a');
      else await outline.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'a')));
      await composeWord(keyboard, 'word');
      // The command arrives before the word is committed. A format must leave the word as it is,
      // and a paste must come behind it, which gives `words`.
      await outline.exec(command, value);
      // Android's keyboard goes on with the whole word.
      const text = agent && command !== 'paste' ? 'word!' : '!';
      if (agent) await composeWord(keyboard, text, 5);
      // `Input.insertText` ends an open composition with the given text. With Android's agent it
      // replaces the composed letters, so the whole word is sent again; elsewhere the `!` alone
      // follows.
      await keyboard.send('Input.insertText', { text });
      await expect.poll(() => outline.shape()).toBe(expected);
    }
});

test('on Android a caret that is put elsewhere while a word gets its format stays there', async () => {
  const editor = await OutlinePage.load(browser, 'android', androidAgent);
  await editor.setup(root(node('a')), 'android');
  await editor.write('a', 'End', '" one"');
  // The format applies to letters that are yet to come, so ` one` stays plain and `two` begins the
  // bold run.
  await editor.exec('editnodemark', '{"format":"bold"}');
  await editor.press('"two"');
  // The caret is put behind the first letter, stays there for 20 ms so that the page can notice
  // it, and then goes to the end. An editor that restores an earlier caret after the format would
  // write the `x` in the wrong place.
  await editor.page.evaluate(async () => {
    const field = document.activeElement!;
    document.getSelection()!.collapse(field.querySelector('[data-slate-string]')!.firstChild, 1);
    await new Promise(resolve => setTimeout(resolve, 20));
    document.getSelection()!.selectAllChildren(field);
    document.getSelection()!.collapseToEnd();
  });
  // The bold element on the page shows that the format has been carried out, so the `x` tests the
  // caret as it is after that.
  await editor.row('a', 'strong').waitFor();
  await editor.press('"x"');
  await expect.poll(async () => (await editor.saved()).children![0].name).toBe('a onetwox');
});

test('on a busy Android phone, words that are composed right after a key has moved the caret stand there', async () => {
  const outline = await OutlinePage.load(browser, 'android', androidAgent);
  const keyboard = await outline.page.context().newCDPSession(outline.page);
  for (const outlineModeEnabled of [true, false]) {
    await outline.setup(root(node('a', { name: 'ab' })), 'android', {}, { outlineModeEnabled });
    if (outlineModeEnabled) await outline.write('a');
    else await outline.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'a')));
    // Each timer now runs 60 ms later than asked. Steps that the editor puts off are still waiting
    // when the next word begins, as they would be on a slow device.
    await outline.page.evaluate(() => {
      const { setTimeout } = window;
      window.setTimeout = ((run: TimerHandler, delay = 0) =>
        setTimeout(run, delay + 60)) as typeof setTimeout;
    });
    // Starting from `ab`, the steps give `abcd`, `efabcd`, `efabcdgh` and `ijefabcdgh`. A word
    // composed before the moved caret was taken in would stand at the other end.
    for (const [key, word] of ['End cd', 'Home ef', 'End gh', 'Home ij'].map(step => step.split(' '))) {
      await outline.press(key);
      for (const text of [word[0], word]) await composeWord(keyboard, text);
      await keyboard.send('Input.insertText', { text: word });
    }
    expect((await outline.saved()).children![0].name).toBe('ijefabcdgh');
  }
});

test.each([
  [true, 'text/plain'],
  [true, 'text/html'],
  [false, 'text/plain'],
  [false, 'text/html'],
])(
  'on a busy Android phone a paste comes to the caret, and the next letters behind it (outline: %s, %s)',
  async (outlineModeEnabled, type) => {
    const outline = await OutlinePage.load(browser, 'android', androidAgent);
    // Without this permission the page may not write to the clipboard by script, and the editor
    // could not read from it either.
    await outline.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
    await outline.setup(root(node('a', { name: 'ab' })), 'android', {}, { outlineModeEnabled });
    await outline.page.evaluate(async kind => {
      // Markup is offered together with plain text, as a browser does when it copies. The other
      // case has the plain text alone.
      const texts = { 'text/plain': 'new', ...(kind === 'text/html' && { [kind]: '<b>new</b>' }) };
      await navigator.clipboard.write([new ClipboardItem(texts)]);
    }, type);
    if (outlineModeEnabled) await outline.write('a');
    else await outline.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'a')));
    // The page is kept busy for 200 ms from a timer, so that the keys below are all waiting before
    // the first of them is handled.
    await outline.page.evaluate(() => {
      setTimeout(() => {
        for (const end = performance.now() + 200; performance.now() < end; );
      });
    });
    const { keyboard } = outline.page;
    const press = (key: string) => [keyboard.down(key), keyboard.up(key)];
    // End, the paste and the letters are sent without a pause. Reading the clipboard can take
    // longer than handling a key, yet `new` must stand before `xyz`.
    await Promise.all([
      ...press('End'),
      ...[keyboard.down('Control'), ...press('v'), keyboard.up('Control')],
      ...['x', 'y', 'z'].flatMap(press),
    ]);
    await expect.poll(() => outline.shape()).toBe('Root(abnewxyz)');
  },
);

test('on Android a word that begins right behind a chosen format, or corrects the one before it, comes once', async () => {
  const outline = await OutlinePage.load(browser, 'android', androidAgent);
  const keyboard = await outline.page.context().newCDPSession(outline.page);
  // A range is sent only if `replacementEnd` is given and not 0. `replacementStart` may be 0, as
  // in the correction from 0 to 2.
  const compose = (text: string, replacementStart?: number, replacementEnd?: number) =>
    keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
      ...(replacementEnd && { replacementStart, replacementEnd }),
    });
  const insert = (text: string) => keyboard.send('Input.insertText', { text });
  // `ab` is plain and what follows is bold. In the third case the keyboard composes `abc` over the
  // existing `ab`; only the new `c` may get the format, so the outcome is `ab` and then a bold `c
  // wordy`. The first case also shortens `word` to `wor` on the way, and no stray letter may
  // remain.
  for (const outlineModeEnabled of [true, false])
    for (const [write, expected] of [
      [[() => insert(' '), () => compose('word'), () => compose('wor')], 'ab<strong> wordy</strong>'],
      [[() => compose('wor')], 'ab<strong>wordy</strong>'],
      [[() => compose('abc', 0, 2), () => insert('abc '), () => compose('w')], 'ab<strong>c wordy</strong>'],
    ] as const) {
      await outline.setup(root(node('a', { name: 'ab' })), 'android', {}, { outlineModeEnabled });
      if (outlineModeEnabled) await outline.write('a');
      else await outline.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'a')));
      await outline.press('End');
      // Without waiting for the page, as a keyboard that is swiped on.
      await outline.exec('editnodemark', '{"format":"bold"}');
      // `map` starts all steps at once, so the composition can begin before the page has carried
      // out the format.
      await Promise.all(write.map(step => step()));
      // The same text is composed twice, as keyboards repeat themselves. The second time must
      // change nothing.
      for (const text of ['wordy', 'wordy']) await compose(text);
      await insert('wordy');
      // Only the paragraph tags are taken off, so the check covers the text and exactly where the
      // bold begins.
      await expect
        .poll(async () => (await outline.saved()).children![0].html!.replace(/<.?p[^>]*>/g, ''))
        .toBe(expected);
    }

  // In the middle of a word that has begun.
  await outline.setup(root(node('a', { name: 'ab ' })), 'android');
  await outline.write('a', 'End');
  await compose('wor');
  await outline.exec('editnodemark', '{"format":"bold"}');
  // The keyboard sends the whole word again, though `wor` was there before the format was chosen.
  // Only the two new letters may become bold.
  await compose('wordy');
  await insert('wordy');
  await expect
    .poll(async () => (await outline.saved()).children![0].html!.replace(/<.?p[^>]*>/g, ''))
    .toBe('ab wor<strong>dy</strong>');

  // The caret is between `b` and `c`. The word is composed and committed and Enter is pressed in
  // one go, so the split must come behind the bold word and leave a plain `cd` for the next row.
  await outline.setup(root(node('a', { name: 'abcd' })), 'android');
  await outline.write('a', 'End', 'ArrowLeft', 'ArrowLeft');
  await outline.exec('editnodemark', '{"format":"bold"}');
  await Promise.all([compose('word'), insert('word'), outline.press('Enter')]);
  await expect
    .poll(async () => (await outline.saved()).children!.map(({ html }) => html!.replace(/<.?p[^>]*>/g, '')))
    .toEqual(['ab<strong>word</strong>', 'cd']);
});

// In the first case the caret arrives at the end of `cd`, where Delete finds nothing to take, and
// the `x` follows. In the second, Delete takes the `b`, one more step left leads before the `a`,
// and the `x` goes there. Any other order would give other letters.
test.each([
  [['Home', 'ArrowDown', 'Delete', 'x'], 'Root(ab cdx)'],
  [['End', 'ArrowLeft', 'Delete', 'ArrowLeft', 'x'], 'Root(xa cd)'],
])(
  'on Android the keys of a keyboard that come while the page is busy are taken in order: %j',
  async (keys, expected) => {
    const outline = await OutlinePage.load(browser, 'android', androidAgent);
    await outline.setup(root(node('a', { name: 'ab' }), node('c', { name: 'cd' })), 'android');
    await outline.write('a');
    // No press waits for the one before it, so later keys arrive while earlier ones are still
    // being handled.
    await Promise.all(keys.map(key => outline.page.keyboard.press(key)));
    await expect.poll(() => outline.shape()).toBe(expected);
  },
);

test('on Android a composed word takes the place of what is selected by then, and dictated words come once', async () => {
  const map = await OutlinePage.load(browser, 'android', androidAgent);
  const text = { name: 'one two', html: '<ul><li>one</li><li>two</li></ul>' };
  await map.setup(root(node('a', text)), 'android', {}, { outlineModeEnabled: false });
  const keyboard = await map.page.context().newCDPSession(map.page);
  // The text opens with all of it selected.
  await map.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'a')));
  // End drops that selection. A composition that still went by the old one would leave `x` alone
  // instead of `onetwox`.
  await map.press('End');
  const compose = async (...texts: string[]) => {
    for (const text of texts) await composeWord(keyboard, text);
    await keyboard.send('Input.insertText', { text: texts.at(-1)! });
  };
  await compose('x');
  await expect.poll(async () => (await map.shape()).replaceAll(' ', '')).toBe('Root(onetwox)');

  await map.exec('addchildnode');
  // Dictation replaces its first guess as a whole, with a new capital and more words. The guess
  // must be gone and the final text must stand once.
  await compose('hello', 'Hello, world');
  await expect.poll(async () => (await map.saved()).children![0].children![0].name).toBe('Hello, world');
});

test('on Android, a keyboard that names no keys breaks, deletes and corrects text like any other', async () => {
  const outline = await OutlinePage.load(browser, 'android', androidAgent);
  const keyboard = await outline.page.context().newCDPSession(outline.page);
  // Android's on-screen keyboards commonly send key code 229 without a name, so the editor cannot
  // tell Enter or Backspace by the key and has to go by the editing command that comes with it.
  const key = { windowsVirtualKeyCode: 229, key: 'Unidentified' };
  const press = (command: string) => async () => {
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: [command] });
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  };
  const enter = press('insertNewline');
  const insert = (text: string) => () => keyboard.send('Input.insertText', { text });
  const compose = () => composeWord(keyboard, 'wo');
  /** A suggestion chosen for the first word, once it has ended. */
  const correct = () =>
    outline.page.evaluate(() => {
      // The suggestion is told as a `beforeinput` event with its text in a `DataTransfer` and its
      // place in the target range. `dispatchEvent` returns true if nobody has prevented the event;
      // then the browser's own edit follows, as it would for a real keyboard.
      const word = document.activeElement!.querySelector('[data-slate-string]')!.firstChild!;
      const place = { startContainer: word, startOffset: 0, endContainer: word, endOffset: 3 };
      const dataTransfer = new DataTransfer();
      dataTransfer.setData('text/plain', 'The');
      const targetRanges = [new StaticRange(place)];
      const kind = { inputType: 'insertReplacementText', bubbles: true, cancelable: true };
      const event = new InputEvent('beforeinput', { ...kind, dataTransfer, targetRanges });
      document.getSelection()!.setBaseAndExtent(word, 0, word, 3);
      if (word.parentElement!.dispatchEvent(event)) document.execCommand('insertText', false, 'The');
    });
  const lines = '<p>one</p><p>two</p>';
  const list = '<ul><li>one</li></ul>';
  const mixed = '<p>six <em>seven</em></p>';
  // Each case has its markup, its steps, and the results in the outline and in the map, with `|`
  // between rows. Enter mostly parts the two: over a selected text the outline keeps the words and
  // opens a new row, while the map breaks the line in their place. A composed word replaces the
  // selection in both, and must be kept when Enter follows. A line break at the end of inserted
  // text adds no further paragraph, hence `y!`.
  for (const [html, keys, inOutline, inMap] of [
    ['<p>one</p>', ['Control+a', enter], '<p>one</p>|<p>!</p>', '<p><br></p><p>!</p>'],
    [lines, ['Control+a', enter], `${lines}|<p>!</p>`, '<p><br></p><p>!</p>'],
    [lines, ['Control+a', press('deleteWordBackward')], '<p>!</p>', '<p>!</p>'],
    ['<p></p>', [compose, enter], '<p>wo</p>|<p>!</p>', '<p>wo</p><p>!</p>'],
    ['<p>one</p>', ['Control+a', compose, enter], '<p>wo</p>|<p>!</p>', '<p>wo</p><p>!</p>'],
    [lines, ['Control+a', compose, enter], '<p>wo</p>|<p>!</p>', '<p>wo</p><p>!</p>'],
    ['<p>one</p>', ['Home', compose, enter], '<p>wo</p>|<p>!one</p>', '<p>wo</p><p>!one</p>'],
    [list, ['Home', press('deleteBackward')], '<p>!one</p>', '<p>!one</p>'],
    [list, ['End', enter, enter], `${list}|<p></p>|<p>!</p>`, `${list}<p><br></p><p>!</p>`],
    [mixed, ['End', 'Control+Shift+ArrowLeft', compose], '<p>six <em>!</em></p>', '<p>six <em>!</em></p>'],
    ['<p>one</p>', ['End', insert('x\ny\n')], '<p>onex</p><p>y!</p>', '<p>onex</p><p>y!</p>'],
    ['<p><em>teh</em></p>', ['End', correct], '<p><em>The!</em></p>', '<p><em>The!</em></p>'],
  ] as const)
    for (const [outlineModeEnabled, expected] of [
      [true, inOutline],
      [false, inMap],
    ] as const) {
      // The name is the markup without its tags, so that both fields of the node hold the same
      // letters.
      const name = html.replace(/<[^>]*>/g, '');
      await outline.setup(root(node('a', { name, html })), 'android', {}, { outlineModeEnabled });
      if (outlineModeEnabled) await outline.write('a');
      else await outline.host(VQ => ['navigateto', 'editnode'].map(command => VQ.execCommand(command, 'a')));
      for (const step of keys) await (typeof step === 'string' ? outline.press(step) : step());
      // If the last step has left a composition open, this text replaces it. That is why the case
      // with `six` ends in an emphasised `!` and without `wo`.
      await insert('!')();
      await expect
        .poll(async () =>
          (await outline.saved()).children!.map(row => row.html?.replace(/ style='[^']*'/g, '')).join('|'),
        )
        .toBe(expected);
    }
});

test('a Mac’s Control+A leads to the start of a row, and Control+K deletes all behind the caret', async () => {
  const outline = await OutlinePage.load(browser);
  const { page } = outline;
  // An init script takes effect only when a page loads, so the page is reloaded, and the note is
  // set up after that.
  await page.addInitScript(`Object.defineProperty(navigator, 'platform', { get: () => 'MacIntel' })`);
  await page.reload();
  await outline.setup(root(node('a', { name: 'one two' })));
  await outline.write('a', 'End');
  const keyboard = await page.context().newCDPSession(page);
  // Modifier 2 is Control in the DevTools protocol. The command tells the browser what a Mac does
  // with that key: it moves the caret to the start of the paragraph instead of selecting all.
  const key = { key: 'a', modifiers: 2, commands: ['moveToBeginningOfParagraph'] };
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await outline.press('"X"');
  // As Safari's engine tells of it.
  await page.evaluate(() => {
    // The event type alone speaks of deleting forward, which could mean one character. The target
    // range says how far: from the caret behind the `X` to the end of the text, so `one two` has
    // to go.
    const { anchorNode, anchorOffset } = getSelection()!;
    const rest = document.createRange();
    rest.setStart(anchorNode!, anchorOffset);
    rest.setEnd(anchorNode!, anchorNode!.nodeValue!.length);
    const kind = { inputType: 'deleteContentForward', bubbles: true, cancelable: true };
    anchorNode!.parentElement!.dispatchEvent(
      new InputEvent('beforeinput', { ...kind, targetRanges: [new StaticRange(rest)] }),
    );
  });
  await expect.poll(() => outline.shape()).toBe('Root(X)');
});

test.each([true, false])('what an extension corrects stays: outline %s', async outlineModeEnabled => {
  const outline = await OutlinePage.load(browser, 'web');
  await outline.setup(root(node('a', { name: 'teh cat' })), 'web', {}, { outlineModeEnabled });
  if (outlineModeEnabled) await outline.write('a');
  else await outline.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'a')));
  // A format that was chosen for the next letter parts the text on the page.
  await outline.press('End', '"s"', 'ArrowLeft', 'Control+b');
  await outline.page.evaluate(() => {
    // Selecting and inserting by script changes the page as an extension does, without any key.
    // The editor has to take the change over, and the `!` must follow the new words instead of the
    // place where the caret was before.
    const word = document.activeElement!.querySelector('[data-slate-string]')!.firstChild!;
    getSelection()!.setBaseAndExtent(word, 0, word, 3);
    document.execCommand('insertText', false, 'there, the');
  });
  await outline.press('"!"');
  await expect.poll(() => outline.shape()).toBe('Root(there, the! cats)');
});

test('a proofreader that corrects several words of a row at once meets each where it is by then', async () => {
  const outline = await OutlinePage.load(browser, 'mac');
  await outline.setup(root(node('a', { name: 'teh satt' })), 'mac');
  await outline.write('a', 'End');
  await outline.page.evaluate(() => {
    const row = document.activeElement!;
    // The second range counts on the first correction: in `there satt` the word `satt` lies from 6
    // to 10, while in `teh satt` it began at 4.
    for (const [start, end, data] of [
      [0, 3, 'there'],
      [6, 10, 'sat'],
    ] as const) {
      // The text is looked up again for each word, as the first correction may have put a new node
      // in its place. The end is held to the text's length, since the page may still show the
      // shorter text with its 8 characters.
      const text = row.querySelector('[data-slate-string]')!.firstChild as Text;
      const place = { startContainer: text, startOffset: start, endContainer: text };
      const targetRanges = [new StaticRange({ ...place, endOffset: Math.min(end, text.length) })];
      const kind = { inputType: 'insertReplacementText', bubbles: true, cancelable: true };
      text.parentElement!.dispatchEvent(new InputEvent('beforeinput', { ...kind, data, targetRanges }));
    }
  });
  await expect.poll(() => outline.shape()).toBe('Root(there sat)');
});

test.each([true, false])(
  'lines that an extension writes over words stand there: outline %s',
  async outlineModeEnabled => {
    const outline = await OutlinePage.load(browser, 'web');
    const text = { name: 'one two six', html: '<p>one <strong>two</strong> six</p>' };
    await outline.setup(root(node('a', text)), 'web', {}, { outlineModeEnabled });
    if (outlineModeEnabled) await outline.write('a');
    else await outline.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'a')));
    await outline.page.evaluate(() => {
      const texts = document.activeElement!.querySelectorAll('[data-slate-string]');
      // The selection runs from behind `on` to behind ` s`, across the bold word. Only `on` and
      // `ix` are left around the new lines.
      getSelection()!.setBaseAndExtent(texts[0].firstChild!, 2, texts[2].firstChild!, 2);
      document.execCommand('insertText', false, 'X\nY\n');
    });
    await outline.press('"!"');
    const html = async () => (await outline.saved()).children![0].html!.replace(/ style='[^']*'/g, '');
    // Here the final line break does part the text, because letters follow it: `ix` gets a
    // paragraph of its own, and the caret is at its start.
    await expect.poll(html).toBe('<p>onX</p><p>Y</p><p>!ix</p>');
    // One step takes back the `!` and one the inserted lines. The bold word has to return with its
    // markup.
    await outline.exec('undo');
    await outline.exec('undo');
    expect(await html()).toBe(text.html);
  },
);

test('an extension corrects word after word of one text, and leaves the line break between them', async () => {
  const outline = await OutlinePage.load(browser, 'web');
  await outline.setup(root(node('a', { name: 'teh adn brb', html: '<p>teh adn<br>brb</p>' })), 'web');
  await outline.write('a');
  // The line break counts as one character, so in `teh adn`, break, `brb` the words begin at 0, 4
  // and 8. The first two corrections keep the length, which leaves the later offsets valid.
  await outline.page.evaluate(() => {
    const text = document.activeElement!.querySelector('[data-slate-string]')!.firstChild!;
    const select = (from: number, to: number) => getSelection()!.setBaseAndExtent(text, from, text, to);
    select(4, 7);
    document.execCommand('insertText', false, 'and');
    select(0, 3);
    document.execCommand('insertText', false, 'the');
    select(8, 11);
    // Here the old word is deleted first and the new one inserted after it. The break directly
    // before it must not go with the word.
    document.execCommand('delete');
    document.execCommand('insertText', false, 'be back');
  });
  await outline.press('"!"');
  await expect.poll(() => outline.shape()).toBe('Root(the and be back!)');
});

// In the outline Tab indents the row, and the writing goes on behind `bwo`. In the map Tab adds a
// child, so the `!` lands in that child. The composed `wo` is kept in both.
test.each([
  [true, 'Root(a(bwo!))'],
  [false, 'Root(a bwo(!))'],
])('Tab does its work while a word is being composed (outline: %s)', async (outlineModeEnabled, expected) => {
  const outline = await OutlinePage.load(browser, 'android', androidAgent);
  await outline.setup(root(node('a'), node('b')), 'android', {}, { outlineModeEnabled });
  if (outlineModeEnabled) await outline.write('b');
  else await outline.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, 'b')));
  await outline.press('End');
  await composeWord(await outline.page.context().newCDPSession(outline.page), 'wo');
  await outline.press('Tab', '"!"');
  await expect.poll(() => outline.shape()).toBe(expected);
});

test('a press far from the word that is being composed opens the row that one presses', async () => {
  const outline = await OutlinePage.load(browser, 'android', androidAgent);
  // The dot closes each name, so that the pattern at the end cannot take `r0` or `r50` for the
  // beginning of a longer number.
  await outline.setup(root(...Array.from({ length: 60 }, (_, i) => node(`r${i}.`))), 'android');
  await outline.write('r0.');
  await composeWord(await outline.page.context().newCDPSession(outline.page), 'wo');
  const row = outline.row('r50.', '.outline__node-content');
  // The far row is brought into sight by script, without a touch, so that the tap is the first
  // press the page sees while the word is open.
  await row.evaluate(element => element.scrollIntoView({ block: 'center' }));
  await row.tap();
  await outline.row('r50.', '[contenteditable]:focus').waitFor();
  await outline.press('"!"');
  // The first row must have kept its unfinished word, and only the row that was tapped gets the
  // `!`.
  await expect.poll(() => outline.shape()).toMatch(/r0\.wo .* r50\.! /);
});

test('a press on the tools leaves the caret in the word that is being composed', async () => {
  const outline = await OutlinePage.open(browser, root(node('a')), 'mac');
  await outline.write('a');
  const keyboard = await outline.page.context().newCDPSession(outline.page);
  await composeWord(keyboard, 'wo');
  // The press must not end the composition. If it did, the next stage would be added to the first,
  // as `awoword`, instead of replacing it.
  await outline.page.click('.outline__bottom-bar');
  await composeWord(keyboard, 'word');
  await expect.poll(() => outline.shape()).toBe('Root(aword)');
});

test('a word that is being composed stays, and is written on, while the page is drawn anew by the host or a button', async () => {
  const outline = await OutlinePage.open(browser, root(node('a'), node('b')), 'mac');
  await outline.write('b');
  const keyboard = await outline.page.context().newCDPSession(outline.page);
  await composeWord(keyboard, 'word');
  // The colour change by the host, the menu and the indent each draw the page anew while `word` is
  // open. The `y` at the end must still join on to it.
  await outline.exec('darkmode', 'true');
  await outline.page.click('.outline__node-menu-entrance');
  expect(await outline.shape()).toBe('Root(a bword)');
  await outline.page.click('#indent--increase');
  await outline.press('"y"');
  expect(await outline.shape()).toBe('Root(a(bwordy))');
});

// In each case the word's place cannot be read off the saved text: an emptied row, a selection
// that the word replaces, or a format that no letter carries yet. The third case puts bold letters
// between `t` and `o`.
test.each([
  ['an emptied text', ['Control+a', 'Backspace'], '<p>we</p>'],
  ['the place of a selected text', ['Control+a'], '<p>we</p>'],
  ['a format chosen for it', ['ArrowLeft', 'Control+b'], '<p>t<strong>we</strong>o</p>'],
])(
  'a word composed in %s is written on there when somebody else moves its row',
  async (_, keys, expected) => {
    const outline = await OutlinePage.open(browser, root(node('a', { name: 'to' }), node('b')), 'mac');
    await outline.write('a', ...keys);
    const keyboard = await outline.page.context().newCDPSession(outline.page);
    await composeWord(keyboard, 'w');
    // The host's tree still has the old name `to`, and `a` now lies below `b`. The move has to be
    // taken over without losing the `w` that is being composed.
    const { vqml } = payloadOf(root(node('b', { children: [node('a', { name: 'to' })] })), 'mac').rte;
    await outline.exec('content', JSON.stringify({ content: vqml }));
    await outline.press('"e"');
    const [row] = (await outline.saved()).children![0].children!;
    expect(row.html?.replace(/ style='[^']*'/g, '')).toBe(expected);
  },
);

/**
 * A letter in a larger size makes the boxes within one line differ in height. An arrow that went
 * by these boxes could take the line for several lines and stop inside the row.
 */
const mixed = { name: 'cde', html: '<p>c<span style="font-size:36px">d</span>e</p>' };

// The first two cases must leave the row at once, up or down. In the other two, both ways end
// between `c` and `d`: Home and one step right, or End and three steps left.
test.each([
  [mixed, ['ArrowUp'], 'Root(a! cde z)'],
  [mixed, ['ArrowDown'], 'Root(a cde z!)'],
  [{ name: 'cdef' }, ['ArrowLeft', 'Home', 'ArrowRight'], 'Root(a c!def z)'],
  [{ name: 'cdef' }, ['Home', 'End', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft'], 'Root(a c!def z)'],
])('the arrows go on from where the caret is: %j %j', async (text, keys, expected) => {
  const outline = await OutlinePage.open(browser, root(node('a'), node('b', text), node('z')));
  await outline.write('b', ...keys, '"!"');
  expect(await outline.shape()).toBe(expected);
});

const threeItems = '<ol><li>one</li><li>two</li><li>three</li></ol>';

// The selections end where markup begins or ends: a whole list, one item of it, a line together
// with its break, or two letters inside a bold word. Cutting and pasting there must leave no empty
// item and no doubled tag.
test.each([
  ['outline', 'all of a list', threeItems, ['Control+a']],
  ['outline', 'one whole item', threeItems, ['ArrowUp', 'Home', 'Shift+End']],
  ['outline', 'whole lines', '<p>one</p><p>two</p><p>three</p>', ['ArrowUp', 'Home', 'Shift+ArrowDown']],
  ['mindmap', 'one whole item', threeItems, ['ArrowUp', 'Home', 'Shift+End']],
  [
    'mindmap',
    'part of a bold word',
    '<p>a <strong>bold</strong> word</p>',
    ['Home', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'Shift+ArrowRight', 'Shift+ArrowRight'],
  ],
])('in the %s %s comes back whole, cut by key and pasted by the host', async (view, _, html, keys) => {
  const outline = await OutlinePage.load(browser);
  await outline.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await outline.setup(root(node('a', { html })), 'mac', {}, { outlineModeEnabled: view === 'outline' });
  if (view === 'outline') await outline.write('a');
  else {
    // A double click opens the node's text in the map, and the keys have to wait until the editor
    // has the focus.
    await outline.page.dblclick('.node--a .node__content-text');
    await outline.page.waitForFunction(() => document.activeElement?.id === 'qz-editor-core');
  }
  // The margin that saving adds to the markup is taken off, so the rest can be compared with the
  // original letter by letter.
  const written = async () =>
    (await outline.saved()).children![0].html!.replaceAll(" style='margin: 0;'", '');
  // ArrowRight first drops a selection that opening the text may have made, so that the following
  // keys start from a plain caret.
  await outline.press('ArrowRight', ...keys);
  // At once, as fast fingers do.
  await outline.press('Control+x');
  // The cut has to be done before the clipboard is read; otherwise older content could be pasted.
  await expect.poll(written).not.toBe(html);
  const clipboard = await outline.page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    const text = async (type: string) => (await item.getType(type)).text();
    return { html: await text('text/html'), plain: await text('text/plain') };
  });
  // The host gets both forms that the cut has left, as an app would that reads the clipboard for
  // the page.
  await outline.exec('paste', clipboard);
  await expect.poll(written).toBe(html);
});

test('who holds an arrow key down in a long outline, on a device that is slower than the key, writes on there', async () => {
  const rows = Array.from({ length: 90 }, (_, i) => node(`n${i}`));
  const outline = await OutlinePage.open(browser, root(...rows));
  await outline.write('n0');
  const { keyboard } = outline.page;
  // Playwright treats a further `down` of a key that is held as a repeat, so this is one long
  // press with 90 repeats, sent faster than the page can follow.
  await Promise.all(rows.map(() => keyboard.down('ArrowDown')));
  await keyboard.up('ArrowDown');
  await outline.press('"!"');
  // How many rows the key has passed may differ with the speed of the machine, so only the arrival
  // of the letter in the tree is checked.
  expect(await outline.shape()).toContain('!');
});

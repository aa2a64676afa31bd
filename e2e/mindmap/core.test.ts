/*
 * Drives the built mind map page by keys, mouse and touch, and mostly judges the outcome by the
 * tree it would save. open() makes a new browser context for a test, loads a tree and leaves the
 * page in a variable that the helpers share, so it must run before any of them; afterEach closes
 * that context again. Commands and queries go through window.VQ, as a host's would. The saved tree
 * is reduced to one line by outline(), which makes moves and renames easy to compare.
 */
import type { Browser, Page, ViewportSize } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { MindMapNode } from '../../src/mindmap/base/tree/treeRecord';
import { builtPage, launch } from '../browser';

/**
 * The part of the page's window that these tests call. It serves only for casts, as the functions
 * given to evaluate run in the page. Query results arrive as JSON text.
 */
interface Host {
  VQ: {
    setup(payload: object): number;
    execCommand(name: string, value?: unknown): unknown;
    queryCommandValue(name: string): string;
  };
}

let browser: Browser;
let page: Page;
beforeAll(async () => {
  browser = await launch();
});
// The context goes along with the page, because open() makes one for each test and would leave it
// behind.
afterEach(() => page.context().close());
afterAll(() => browser.close());

/**
 * As a data URL the picture needs no network, which open() cuts off. It is drawn twice as wide as
 * high, like the 120 by 60 of its node.
 */
const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 1"><rect width="2" height="1" fill="teal"/></svg>')}`;
/**
 * A function, so that each caller gets a fresh tree. The tests count on the order and on what each
 * child carries: the first a link, the second a remark, the third an image.
 */
const tea = (): MindMapNode => ({
  id: '1',
  name: 'Tea',
  children: [
    {
      id: 'a',
      name: 'Green',
      relatedUrl: { type: 'link', url: 'https://tea.example/a/long/way/to/green/tea' },
    },
    { id: 'b', name: 'Black', remark: { htmlContent: '<p>strong</p>' } },
    { id: 'c', name: 'White', relatedImage: { hash: 'h', url: picture, width: 120, height: 60 } },
  ],
});

/**
 * Loads a tree on a page for the given platform and returns once the root is visible. Android and
 * iOS get touch and a 390 by 780 screen, others 1200 by 800; a viewport that is passed in replaces
 * the size but not the touch. The root must have the id '1', as that is the node waited for.
 */
async function open(platform: string, tree = tea(), viewport?: ViewportSize): Promise<void> {
  const isPhone = platform === 'android' || platform === 'ios';
  const context = await browser.newContext({
    viewport: viewport ?? (isPhone ? { width: 390, height: 780 } : { width: 1200, height: 800 }),
    hasTouch: isPhone,
    isMobile: isPhone,
  });
  // Keeps the tests off the network. The page itself must therefore come by another scheme than
  // http, or goto would fail.
  await context.route(/^https?:/, route => route.abort());
  page = await context.newPage();
  await page.goto(builtPage('mindmap/index'));
  // The tree travels as JSON text inside the markup. A remark holds tags of its own, so each
  // opening bracket is escaped, or the parser would take them for elements of the note.
  const vqml = `<vq-note><center>${JSON.stringify(tree).replaceAll('<', '&lt;')}</center></vq-note>`;
  await page.evaluate(rte => (window as unknown as Host).VQ.setup({ rte }), { vqml, locale: 'en', platform });
  await page.waitForSelector('.node--1');
}

/**
 * evaluate hands over a single argument, so name and value go as a pair.
 */
const command = (name: string, value?: unknown) =>
  page.evaluate(([name, value]) => (window as unknown as Host).VQ.execCommand(name, value), [
    name,
    value,
  ] as const);
const query = async (name: string) =>
  JSON.parse(await page.evaluate(name => (window as unknown as Host).VQ.queryCommandValue(name), name));
/**
 * The reverse of what open() does: the page parses the markup, as Node has no DOMParser, and
 * textContent undoes the escaping before the JSON is read.
 */
const saved = async (): Promise<MindMapNode> =>
  JSON.parse(
    await page.evaluate(
      value => new DOMParser().parseFromString(value, 'text/html').querySelector('center')!.textContent!,
      (await query('content')).value,
    ),
  );
/**
 * Writes a tree as names with their children in brackets, such as 'Tea(Green Black(Assam))'.
 * Children of a folded node are kept in _children and do not appear, so a folded branch reads like
 * a leaf.
 */
const outline = ({ name, children }: MindMapNode): string =>
  children?.length ? `${name}(${children.map(outline).join(' ')})` : `${name}`;
const text = (id: string) => page.locator(`.node--${id} .node__content-text`);
const boxOf = async (selector: string) => (await page.locator(selector).boundingBox())!;

test.each([3, 1000])('a fast typist builds a branch by keys alone, in a map of %i nodes', async count => {
  // The root and Green count too, so 1000 nodes means 998 others.
  const others = Array.from({ length: count - 2 }, (_, i) => ({ id: `n${i}`, name: `node ${i}` }));
  await open('zentova', { id: '1', name: 'Tea', children: [{ id: 'a', name: 'Green' }, ...others] });
  await command('navigateto', 'a');
  // Without waiting for the page, as fingers do.
  const keys = await page.context().newCDPSession(page);
  // Tab and Enter need their names and key codes spelt out. For a letter the code is that of its
  // capital, so 'e' is sent with 69.
  const codes: Record<string, [string, number]> = { '\t': ['Tab', 9], '\n': ['Enter', 13] };
  // All the events are sent without waiting for the answer to the one before. 'Hello' writes over
  // Green, a Tab starts a child, one Enter ends a text and a second adds a sibling. The two Tabs
  // after 'z' leave a node with its first name, New Node, and put 'deep' below it.
  await Promise.all(
    [...'Hello\tchild\tx\n\ny\n\nz\t\tdeep\n'].flatMap(letter => {
      const [key, windowsVirtualKeyCode] = codes[letter] ?? [letter, letter.toUpperCase().charCodeAt(0)];
      const press = { key, windowsVirtualKeyCode, modifiers: letter === 'H' ? 8 : 0 };
      return [
        keys.send('Input.dispatchKeyEvent', { ...press, type: 'keyDown', text: letter.replace('\n', '\r') }),
        keys.send('Input.dispatchKeyEvent', { ...press, type: 'keyUp' }),
      ];
    }),
  );
  expect(outline((await saved()).children![0])).toBe('Hello(child(x y z(New Node(deep))))');
});

test('a second Delete that has waited spares a node that has been opened since', async () => {
  await open('mac');
  await text('a').click({ position: { x: 20, y: 20 } });
  await page.clock.install();
  // From here on the page's timers stand still until runFor, so the second Delete is still waiting
  // when editnode opens the next node. Only Green may be gone after the two seconds.
  await page.clock.pauseAt(Date.now() + 60_000);
  for (const key of ['Delete', 'Delete']) await page.keyboard.press(key);
  await command('editnode');
  await page.clock.runFor(2000);
  expect(outline(await saved())).toBe('Tea(Black White)');
});

test('a node that is nudged, or flicked into its own branch, stays where it is', async () => {
  const branch = { id: 'b', name: 'Black', children: [{ id: 'own', name: 'Assam' }] };
  const [first, , last] = tea().children!;
  await open('mac', { id: '1', name: 'Tea', children: [first, branch, last] });
  const { x, y, width, height } = await boxOf('.node--b .node__content-text');
  const own = await boxOf('.node--own .node__content-text');
  // Each drag starts 4 pixels inside the right edge of Black. Three goals lie a few pixels away,
  // within the frame or just beyond it; the fourth is Black's own child, and a move there would
  // cut the branch off from the tree.
  for (const [toX, toY] of [
    [x + width - 12, y + 6],
    [x + width - 12, y + height - 6],
    [x + width + 6, y + height - 4],
    [own.x + 20, own.y + 20],
  ]) {
    await text('b').hover({ position: { x: width - 4, y: height / 2 } });
    await page.mouse.down();
    // Without steps the pointer gets there in a single event, as in a quick flick.
    await page.mouse.move(toX, toY);
    await page.mouse.up();
    expect(outline(await saved())).toBe('Tea(Green Black(Assam) White)');
  }
});

test('a large branch can be dragged to where the last one stands', async () => {
  // Eleven children make Green's branch tall, so the map changes a good deal once it is picked up.
  const children = Array.from({ length: 11 }, (_, i) => ({ id: `n${i}`, name: `${i}` }));
  await open('mac', {
    id: '1',
    name: 'Tea',
    children: [{ id: 'a', name: 'Green', children }, tea().children![1]],
  });
  const last = '.node--b .node__content-text';
  const { x, y } = await boxOf(last);
  await text('a').hover();
  await page.mouse.down();
  await page.mouse.move(x + 20, y + 20);
  // While Green is being dragged the last node moves up. The goal has to be measured after that,
  // as the first position is out of date.
  await expect.poll(async () => (await boxOf(last)).y).toBeLessThan(y);
  const now = await boxOf(last);
  await page.mouse.move(now.x + 20, now.y + 34, { steps: 9 });
  await page.mouse.up();
  expect((await saved()).children!.map(({ name }) => name)).toEqual(['Black', 'Green']);
});

// The steps are functions because the table is built before any page is open.
test.each([
  ['its picture was clicked', () => page.click('.node__image')],
  ['all on the page was selected', () => page.keyboard.press('Control+a')],
])('a node is dragged by its picture after %s', async (_, select) => {
  const [first, second, last] = tea().children!;
  // Has _children but no children, so it starts folded and its child stays out of the outline.
  const folded = { ...second, _children: [{ id: 'own', name: 'Assam' }] };
  await open('mac', { id: '1', name: 'Tea', children: [first, folded, last] });
  await select();
  await page.hover('.node--c .node__image-container');
  await page.mouse.down();
  const { x, y } = await boxOf('.node--a .node__content-text');
  // A drop near the upper edge of Green puts the node before it, hence White comes first.
  await page.mouse.move(x + 20, y + 4, { steps: 9 });
  await page.mouse.up();
  expect(outline(await saved())).toBe('Tea(White Green Black)');
});

test('a folded branch that a dragged node only passes stays folded, and undo folds the one that takes it in', async () => {
  const [first, second, last] = tea().children!;
  const folded = { ...second, _children: [{ id: 'own', name: 'Assam' }] };
  await open('mac', { id: '1', name: 'Tea', children: [first, folded, last] });
  // Drags White to just beyond the right edge of Black and waits until the folded child is drawn.
  // It returns with the mouse button still down, so the caller decides where the node is dropped.
  const dragIntoBlack = async () => {
    await text('c').hover({ position: { x: 20, y: 80 } });
    await page.mouse.down();
    const { x, y, width, height } = await boxOf('.node--b .node__content-text');
    await page.mouse.move(x + width + 6, y + height / 2, { steps: 9 });
    await page.waitForSelector('.node--own');
  };
  // Looks the node up by its id, since a drop changes the order of the children.
  const isFolded = async () => Boolean((await saved()).children!.find(({ id }) => id === 'b')!._children);

  await dragIntoBlack();
  const { x, y } = await boxOf('.node--a .node__content-text');
  // The drag goes on from the opened branch to the top of Green, so Black was only passed and must
  // be folded again.
  await page.mouse.move(x + 20, y + 4, { steps: 9 });
  await page.mouse.up();
  expect(outline(await saved())).toBe('Tea(White Green Black)');
  expect(await isFolded()).toBe(true);

  await dragIntoBlack();
  await page.mouse.up();
  expect(outline(await saved())).toBe('Tea(Green Black(Assam White))');
  // A single undo has to take back both the move and the opening of the branch.
  await command('undo');
  expect(await isFolded()).toBe(true);
});

test('undo and redo bring back a remark that was being written, and a place in a folded branch', async () => {
  await open('mac');
  await command('navigateto', 'a');
  await command('editnoderemark');
  await page.keyboard.type('mild');
  // The remark is still open here. What was typed must be stored before the node is cut, or undo
  // would bring Green back without it.
  await command('cutnode');
  await command('undo');
  expect((await saved()).children![0].remark?.htmlContent).toContain('mild');
  await command('addsiblingnode');
  // Undo removes the new sibling, then the root is selected and folded. Redo has to put the node
  // back although its place is hidden, and unfold the root, as the outline shows its children.
  for (const name of ['undo', 'navigateto', 'togglechildren', 'redo'])
    await command(name, name === 'navigateto' ? '1' : '');
  expect(outline(await saved())).toBe('Tea(Green New Node Black White)');
});

test('a text that stays open keeps the keys after a press on its frame or on a fold toggle', async () => {
  const branch = { id: 'b', name: 'Black', _children: [{ id: 'own', name: 'Assam' }] };
  await open('mac', { id: '1', name: 'Tea', children: [{ id: 'a', name: 'Green' }, branch] });
  await text('a').dblclick();
  await page.keyboard.press('End');
  // Presses the frame, not the letters, so the caret should stay at the end. This Backspace makes
  // 'Gree', and the one after the fold toggle makes 'Gre'.
  await page.click('#node__textarea', { position: { x: 4, y: 4 } });
  await page.keyboard.press('Backspace');
  await page.click('.node--b .node__circle');
  await page.keyboard.press('Backspace');
  expect(outline(await saved())).toBe('Tea(Gre Black(Assam))');
});

test('a remark is written and formatted, and a press beside it leaves its editor open', async () => {
  await open('mac');
  await command('navigateto', 'a');
  await command('editnoderemark');
  await page.locator('[role=dialog] [contenteditable]:focus').waitFor();
  // Lands beside the remark's editor. The words typed next show that it kept both its place and
  // the focus.
  await page.mouse.click(20, 20);
  await page.keyboard.type('one');
  // Starts a second paragraph, so the formats below have to reach two lines, not one.
  await page.keyboard.press('Control+Enter');
  await page.keyboard.type('two');
  await page.keyboard.press('Control+a');
  await page.click('#setAlignType');
  await page.click('[data-id="center"]');
  await page.click('#setColor');
  await page.click('[aria-label="#FF0000"]');
  // This press closes the colour choice and nothing more, as Done must still be there to click.
  await page.mouse.click(20, 20);
  await page.waitForSelector('[aria-label="#FF0000"]', { state: 'detached' });
  await page.click('text=Done');
  const line = (word: string) =>
    `<p style='margin: 0;text-align: center;'><span style='color: #FF0000'>${word}</span></p>`;
  expect((await saved()).children![0].remark).toEqual({ htmlContent: line('one') + line('two') });
});

test('a card stays while the pointer comes from another node and goes on to its button', async () => {
  await open('mac');
  await text('b').hover();
  await page.hover('.node__link-icon');
  const button = await boxOf('#mindmap__modal-cancel');
  // Many small moves take the pointer across the gap between icon and button as a hand would. A
  // single jump would skip the stretch in which the card could vanish.
  await page.mouse.move(button.x + 16, button.y + 16, { steps: 12 });
  await page.mouse.down();
  await page.mouse.up();
  expect((await saved()).children![0]).not.toHaveProperty('relatedUrl');
  await page.hover('.node__remark-icon');
  await page.waitForSelector('#mindmap__remarkModal');
  await page.mouse.move(600, 10, { steps: 4 });
  await page.waitForSelector('#mindmap__remarkModal', { state: 'detached' });
});

test.each([
  ['its parent', 'b'],
  ['its own branch', 'own'],
])(
  'a double click opens the text that it began on, though its first click brings the button that folds %s there',
  async (_, id) => {
    const own = { id: 'own', name: 'Assam', children: [{ id: 'x', name: 'x' }] };
    await open('mac', { id: '1', name: 'Tea', children: [{ id: 'b', name: 'Black', children: [own] }] });
    await text('b').dblclick();
    await page.keyboard.press('End');
    await page.keyboard.type(' leaves');
    // Taken while Black's longer name is still being written. The click on Assam ends that writing
    // and moves Assam to the right by more than 40 pixels, so the button's place is measured after
    // the move.
    const { x } = await boxOf('.node--own .node__content-text');
    await text('own').click();
    await expect.poll(async () => (await boxOf('.node--own .node__content-text')).x).toBeGreaterThan(x + 40);
    // How far the map moves depends on the letters.
    const button = await boxOf(`.node--${id} .node__circle`);
    await page.mouse.move(button.x + button.width / 2, button.y + button.height / 2);
    // The second half of the double click, sent as its own press with a count of 2. It falls on
    // the fold button, yet must open Assam's text and leave the branch unfolded, as the '!' and
    // the child in the outline show.
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    await page.keyboard.press('End');
    await page.keyboard.type('!');
    expect(outline(await saved())).toBe('Tea(Black leaves(Assam!(x)))');
  },
);

test('who leaves a text, and clicks the next once more than it takes to open it, writes on there', async () => {
  await open('mac');
  await text('a').dblclick();
  const { x, y, height } = await boxOf('.node--b .node__content-text');
  // The first click leaves Green's text, the second completes the double click that opens Black,
  // and the third falls into the text that is already open.
  await page.mouse.click(x + 12, y + height / 2, { clickCount: 3 });
  await page.keyboard.press('End');
  await page.keyboard.type('!');
  expect(outline(await saved())).toBe('Tea(Green Black! White)');
});

test('a double click on a button of a card, or beside the map, opens no text that lies below', async () => {
  // Twelve nodes with names of about fifty letters cover much of the page, so that texts lie below
  // the card. Each carries Green's link.
  const children = Array.from({ length: 12 }, (_, i) => ({
    ...tea().children![0],
    id: `n${i}`,
    name: `${'name'.repeat(12)}${i}`,
  }));
  await open('windows', { ...tea(), children });
  // The first click makes the button go away. Once it is gone, the second press hits whatever lay
  // beneath, with a count of 2, and still must not open a text.
  const doubleClick = async (selector: string) => {
    await page.click(selector);
    await page.waitForSelector(selector, { state: 'detached' });
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    expect(await page.locator('#node__textarea').isVisible()).toBe(false);
  };
  await page.hover('.node--n2 .node__link-icon');
  await doubleClick('#mindmap__modal-cancel');
  expect((await saved()).children![2]).not.toHaveProperty('relatedUrl');
  await page.click('#mindmap__zentova-toolbar-layout');
  await doubleClick('.toolbar__entries button:nth-child(3)');
});

test('a clicked image is copied and deleted alone, and resized by its handle', async () => {
  await open('mac');
  await page.click('.node__image');
  // With the picture clicked, a copy holds the picture alone and none of the node's markup.
  expect(await query('copy')).toMatchObject({ html: '', resources: [{ hash: 'h' }] });
  const { x, y } = await boxOf('#desktop_image-resize');
  await page.mouse.move(x + 10, y + 10);
  await page.mouse.down();
  // Pulls the handle 80 pixels to the right: the width grows from 120 to 200, and the height
  // follows from 60 to 100.
  await page.mouse.move(x + 90, y + 10);
  await page.mouse.up();
  await expect
    .poll(async () => (await saved()).children![2].relatedImage)
    .toMatchObject({ resizeWidth: 200, resizeHeight: 100 });
  await text('a').click({ position: { x: 20, y: 20 } });
  await page.keyboard.press('Control+a');
  // Selecting the whole page does not widen the copy, which still holds only the selected node.
  expect(await query('copy')).toMatchObject({ plain: 'Green' });
  // With several nodes selected, the host's command is for none of them.
  await text('b').click({ position: { x: 20, y: 20 }, modifiers: ['Meta'] });
  await command('unlink');
  expect((await saved()).children![0]).toHaveProperty('relatedUrl');
  await page.click('.node__image');
  // Takes away the picture and not its node, so three children remain.
  await page.keyboard.press('Delete');
  expect((await saved()).children).toHaveLength(3);
  expect((await saved()).children![2]).not.toHaveProperty('relatedImage');
});

test("the left bar's boxes change the layout and the icon, and undo takes both back", async () => {
  await open('mac');
  await command('navigateto', 'a');
  for (const item of ['layout', 'left', 'icon']) await page.click(`#mindmap__zentova-toolbar-${item}`);
  await page.click('.mindmap__icons button');
  expect(await saved()).toMatchObject({
    treeDirection: 'left',
    children: [{ icons: [expect.any(String)] }, {}, {}],
  });
  // Two clicks are two undos: the first takes back the icon, the second the layout.
  await page.click('#mindmap__zentova-toolbar-undo', { clickCount: 2 });
  expect(await saved()).toMatchObject({ treeDirection: 'right' });
  expect(await page.locator('.node__custom-icon').count()).toBe(0);

  await page.focus('#mindmap__zentova-toolbar-layout');
  // Enter opens the box and Escape closes it, which must leave the focus on the button for the
  // next Enter. ArrowUp then reaches the entry for left, and the last Enter picks it.
  for (const key of ['Enter', 'Escape', 'Enter', 'ArrowUp', 'Enter']) await page.keyboard.press(key);
  expect(await saved()).toMatchObject({ treeDirection: 'left', children: [{}, {}, {}] });
});

test('a phone that is turned has a canvas as wide as its screen, and the map in the middle', async () => {
  await open('ios');
  const size = () => page.locator('svg:has(.node--1)').evaluate(svg => svg.getBoundingClientRect().width);
  await page.setViewportSize({ width: 780, height: 390 });
  await expect.poll(size).toBeGreaterThanOrEqual(780);
  const { y, height } = await boxOf('.node--1');
  // The middle of the root may lie up to 20 pixels from the middle of the turned screen, which is
  // at 195.
  expect(Math.abs(y + height / 2 - 390 / 2)).toBeLessThan(20);
});

test('a map that a phone opens before its web view is shown has its root in the middle', async () => {
  const children = Array.from({ length: 12 }, (_, i) => ({ id: `n${i}`, name: `node ${i}` }));
  // A screen of one pixel stands in for a web view that is not shown yet, so the map is first laid
  // out with no useful size. The real size comes only afterwards.
  await open('android', { id: '1', name: 'Tea', children }, { width: 1, height: 1 });
  await page.setViewportSize({ width: 390, height: 780 });
  const offCentre = async () => {
    const { y, height } = await boxOf('.node--1');
    return Math.abs(y + height / 2 - 780 / 2);
  };
  await expect.poll(offCentre).toBeLessThan(20);
});

test('on a phone a long text stays on the screen, and a tap that makes no click ends the writing', async () => {
  await open('ios');
  await command('navigateto', 'b');
  await command('editnode');
  await page.keyboard.type('a text that is far too long for one line of a phone, and then some more');
  await expect
    .poll(async () => {
      const { x, width } = await boxOf('#node__textarea');
      // Both edges count, as a long text could run off the screen on either side.
      return x >= 0 && x + width <= 390;
    })
    .toBe(true);
  // Cancelling touchend keeps the browser from making a click of the tap, so the page has to end
  // the writing on touch alone. The listener must not be passive, or preventDefault would do
  // nothing.
  await page.evaluate(() =>
    addEventListener('touchend', event => event.preventDefault(), { passive: false }),
  );
  await page.touchscreen.tap(200, 40);
  await page.waitForSelector('#node__textarea', { state: 'hidden' });
  expect(await page.locator('.node--active').count()).toBe(0);
});

test('on a tablet with a keyboard, letters right after a tap write over the node that was tapped', async () => {
  await open('ios');
  // Green is selected first, so letters that come before the tap has taken effect would write over
  // the wrong node.
  await command('navigateto', 'a');
  await text('b').tap();
  await page.keyboard.type('Oolong');
  expect(outline(await saved())).toBe('Tea(Green Oolong White)');
});

test('on a phone a tapped image is framed until the next tap, and two fingers zoom', async () => {
  await open('android');
  await page.tap('.node__image');
  await page.waitForSelector('.mobile__selected');
  await page.touchscreen.tap(200, 40);
  expect(await page.locator('.mobile__selected, #mobile__preview-container').count()).toBe(0);
  const { width } = await boxOf('.node--1 .node__content-text');
  const fingers = await page.context().newCDPSession(page);
  // Two fingers on either side of x 195. Going from 50 to 90 pixels each spreads them from 100 to
  // 180 apart, and the map need only grow by more than a tenth.
  const touchPoints = (gap: number) => [-gap, gap].map((x, id) => ({ x: 195 + x, y: 100, id }));
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: touchPoints(50) });
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: touchPoints(90) });
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await expect
    .poll(async () => (await boxOf('.node--1 .node__content-text')).width)
    .toBeGreaterThan(width * 1.1);
});

test('who moves the map by a finger beyond its edge stays on the page', async () => {
  await open('ios', tea(), { width: 820, height: 1180 });
  const finger = await page.context().newCDPSession(page);
  // Sends one touch point for each x, so a touchEnd without any lifts the finger.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...xs: number[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: xs.map(x => ({ x, y: 900 })) });
  await touch('touchStart', 300);
  // Ten moves of 40 pixels, each about a frame apart, look to the browser like a steady swipe,
  // which it could take for going back a page.
  for (let x = 340; x <= 700; x += 40) {
    await touch('touchMove', x);
    await page.waitForTimeout(16);
  }
  await touch('touchEnd');
  // The browser leaves once its own animation has ended.
  await page.waitForTimeout(700);
  expect(page.url()).toBe(builtPage('mindmap/index'));
});

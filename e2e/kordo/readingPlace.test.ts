/** What the user looks at stays in view, and what the page leads to is where it says. */
import type { Page } from 'playwright';
import { afterAll, describe, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';
import { media, resources } from './kordoMedia.ts';
import { sharedRooms } from './sharedRooms.ts';

const table = `<table>${`<tr><td><div>${'many words '.repeat(3)}</div></td></tr>`.repeat(2)}</table>`;
/**
 * Builds a note whose blocks differ in kind and height by their number: 250 is a heading, 220 a
 * table, 257 a list, and 256 a line with four filling sentences, as 256 % 9 is 4. Tables carry no
 * line name, so tests must not look for numbers ending in 20. The point after the number keeps
 * "line25." from matching "line250.".
 */
function blockOf(i: number): string {
  const text = `line${i}. ${'Some words to fill it. '.repeat(i % 9)}`;
  if (i % 100 === 50) return `<h2>line${i}.</h2>`;
  if (i % 100 === 20) return table;
  return i % 10 === 7 ? `<ul><li><div>${text}</div></li><li><div>item</div></li></ul>` : `<div>${text}</div>`;
}
const bodyOf = (blocks: number) => Array.from({ length: blocks }, (_, i) => blockOf(i)).join('');
const noteOf = (blocks: number) => `<vq-note>${bodyOf(blocks)}</vq-note>`;

const browser = await launch();
afterAll(() => browser.close());

const phone = { viewport: { width: 390, height: 800 }, hasTouch: true, isMobile: true };

/** The page has done all that it put off: for some idle frames nothing has moved. */
const atRest = (page: Page) =>
  page.evaluate(async () => {
    let last = '';
    // Thirty quiet rounds in a row are needed; one change of scroll position or page height starts
    // the count again. The timeout lets a round end even if the page is never idle.
    for (let still = 0; still < 30; ) {
      await new Promise(requestAnimationFrame);
      await new Promise(resolve => requestIdleCallback(resolve, { timeout: 100 }));
      const now = `${scrollY} ${document.documentElement.scrollHeight}`;
      still = now === last ? still + 1 : 0;
      last = now;
    }
  });

/**
 * The distance from the window's top to the first outermost block with this text, negative when it
 * lies above the window. It throws when no block has the text, so a misspelt line fails at once.
 */
const topOf = (page: Page, text: string) =>
  page.evaluate(
    wanted =>
      [...document.querySelectorAll('vq-note > *')]
        .find(block => block.textContent!.includes(wanted))!
        .getBoundingClientRect().top,
    text,
  );

/**
 * Opens a note and returns when it has settled. The phone's window goes to all clients but "win".
 * The style comes before the note is set up, so the browser's own scroll anchoring does not help
 * with the first layout either.
 */
async function open(client: string, blocks: number, anchors = true) {
  const editor = await EditorPage.open(browser, client, client === 'win' ? {} : phone);
  // As in the web views that keep nothing in place by themselves.
  if (!anchors) await editor.page.addStyleTag({ content: '* { overflow-anchor: none }' });
  await editor.initialize();
  await editor.setup(noteOf(blocks), { editable: true });
  await atRest(editor.page);
  return editor;
}

async function scrollTo(page: Page, text: string, top: number) {
  // Moves by the difference: a line at 500 that should be at 100 scrolls the page 400 down. Blocks
  // that come into view may then change their height, hence the wait.
  await page.evaluate(by => scrollBy(0, by), (await topOf(page, text)) - top);
  await atRest(page);
}

test.each([
  ['win', 2400, true, 520, 800],
  ['win', 400, false, 520, 800],
  ['android', 2400, true, 800, 390],
  ['ios', 400, false, 800, 390],
])(
  '%s, %i blocks: the line at the top stays there in another window',
  async (client, blocks, anchors, width, height) => {
    const editor = await open(client, blocks, anchors);
    const { page } = editor;
    // 115 blocks before the end, line2285 or line285, an ordinary line with most of the note above
    // it. Wrong heights up there would add up and push it away.
    const line = `line${blocks - 115}.`;
    const top = client === 'win' ? 48 : 0;
    // Used after each change with the same expected place, so small shifts that add up over
    // several changes also fail.
    const stays = async () => {
      await atRest(page);
      expect(Math.abs((await topOf(page, line)) - top)).toBeLessThan(6);
    };
    await scrollTo(page, line, top);
    const before = page.viewportSize()!;
    await page.setViewportSize({ width, height });
    await stays();

    // Far blocks have their new heights too.
    const pageHeight = () => page.evaluate(() => document.documentElement.scrollHeight);
    const kept = await pageHeight();
    await page.evaluate(() => document.body.classList.add('screen-shot-mode'));
    expect(Math.abs((await pageHeight()) - kept)).toBeLessThan(10);
    await page.evaluate(() => document.body.classList.remove('screen-shot-mode'));

    // The way back must restore the place as well, and zooming then changes the heights once more
    // from there.
    await page.setViewportSize(before);
    await stays();
    await editor.call('execCommand', 'zoomscale', '1.5');
    await stays();
    // The browser is shared by the whole run, so each test closes the page it has opened.
    await page.close();
  },
);

test('the caret is still seen when the phone is turned', async () => {
  const { page } = await open('android', 300);
  await scrollTo(page, 'line205.', 700);
  // The tap falls into the line just scrolled to 700 and sets the caret there. In a window 300
  // high that place is out of sight unless the page follows the caret.
  await page.touchscreen.tap(100, 710);
  await atRest(page);
  await page.setViewportSize({ width: 800, height: 300 });
  await atRest(page);
  const caret = await page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().bottom);
  expect(caret).toBeGreaterThan(0);
  expect(caret).toBeLessThanOrEqual(300);
  await page.close();
});

test.each([
  ['', true],
  [' in Safari', false],
])('who scrolls up to long code with wrapped lines reads on in its place%s', async (_, anchors) => {
  const editor = await open('android', 1, anchors);
  const { page } = editor;
  const wraps = '--vq-meta:{&quot;lineWrap&quot;:true};';
  // Lines of 16 to 144 letters: on a narrow window some wrap and some do not, so the height cannot
  // be told from the number of lines.
  const long = Array.from({ length: 300 }, (_, i) => 'some long words '.repeat(1 + (i % 9)));
  // Puts the setting for wrapped lines behind the first "true;" of the markup, and leaves the rest
  // as the helper made it.
  const code = codeBlock(...long).replace('true;', `true;${wraps}`);
  await editor.setup(`<vq-note>${bodyOf(60)}${code}<div>below</div>${bodyOf(60)}</vq-note>`, { guid: 'n2' });
  await scrollTo(page, 'below', 4);
  // The code above the window has no editor yet. If it had, scrolling up would not change its
  // height and the test would show nothing.
  expect(await page.locator('.cm-editor').count()).toBe(0);
  await page.evaluate(() => scrollBy(0, -200));
  await page.locator('.cm-editor').waitFor();
  await atRest(page);
  // "below" stood at 4 and the page went up by 200, so it belongs at 204. The height of the code
  // is a guess until it is drawn, hence the wider margin of 50.
  expect(Math.abs((await topOf(page, 'below')) - 204)).toBeLessThan(50);
  await page.close();
});

/**
 * Sends raw touch events, as Playwright's touchscreen can only tap. The finger goes from 760 up to
 * 20, which moves the page down by far more than the 500 the test asks for. The end of a touch
 * must list no points, hence the call without heights.
 */
const byFinger = async (page: Page) => {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...heights: number[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints: heights.map(y => ({ x: 200, y })) });
  await touch('touchStart', 760);
  for (const y of [600, 400, 200, 20]) await touch('touchMove', y);
  await touch('touchEnd');
};

test.each([
  ['a finger', byFinger],
  ['a tablet’s mouse', (page: Page) => page.mouse.wheel(0, 800)],
])('who taps into the note and scrolls on at once by %s is not led back to the caret', async (_, scroll) => {
  const { page } = await open('android', 300);
  await page.touchscreen.tap(100, 100);
  // There is no wait after the tap: the page may still be bringing the caret into view, and that
  // must give way to the user's scrolling.
  await scroll(page);
  await atRest(page);
  expect(await page.evaluate(() => scrollY)).toBeGreaterThan(500);
  await page.close();
});

test.each(['win', 'ios'])('%s: who scrolls while the lines break anew gets there', async client => {
  const editor = await open(client, 200, client === 'win');
  const { page } = editor;
  // The script runs in one evaluation, so no trip between test and browser gives the page time to
  // finish its layout between zooming and scrolling.
  const inOneGo = async (script: string) => {
    await scrollTo(page, 'line35.', 100);
    await page.evaluate(script);
    await atRest(page);
  };
  const zoom = (to: number) => `VQ.execCommand('zoomscale', '${to}');`;
  // What is left to scroll; 0 at the very end of the page.
  const toEnd = () => page.evaluate(() => document.documentElement.scrollHeight - innerHeight - scrollY);

  await inOneGo(`${zoom(1.2)} VQ.execCommand('scrolleditortobottom')`);
  expect(await toEnd()).toBeLessThan(2);

  // A first zoom gets five frames to begin its work, then a second one and a jump to 300 come
  // together. What the first one still has to do must not undo the jump.
  await inOneGo(`(async () => {
    ${zoom(1.3)}
    for (let i = 0; i < 5; i++) await new Promise(requestAnimationFrame);
    ${zoom(1)} VQ.execCommand('setscrolltop', 300);
  })()`);
  expect(Math.abs((await page.evaluate(() => scrollY)) - 300)).toBeLessThan(60);

  // Sets the caret to the document's end by a transaction of its own. The selection class is
  // reached through the present selection, so nothing has to be imported into the page.
  await inOneGo(`${zoom(1.2)} const { view } = VQ.getEditor(), { tr, doc, selection } = view.state;
    view.focus();
    view.dispatch(tr.setSelection(selection.constructor.atEnd(doc)).scrollIntoView())`);
  await expect.poll(() => topOf(page, 'line199.')).toBeLessThan(800);
  await page.close();
});

test('the key for the note’s end shows a caret that is there already', async () => {
  const { page } = await open('win', 100);
  await page.getByText('line99.').click();
  await page.keyboard.press('Control+End');
  await scrollTo(page, 'line35.', 100);
  // The caret is already at the end, so this press changes no selection; the page has to scroll
  // all the same.
  await page.keyboard.press('Control+End');
  await expect.poll(() => topOf(page, 'line99.')).toBeLessThan(800);
  await page.close();
});

test.each(['0.9', '1', '1.1'])(
  'in a note at zoom %s the pointer and the outline find their lines',
  async zoom => {
    const editor = await open('win', 400);
    const { page } = editor;
    await editor.call('execCommand', 'zoomscale', zoom);
    await editor.call('execCommand', 'tablecontent', true);
    // Block 250 is a heading and therefore has an entry in the outline.
    await page.getByRole('button', { name: 'line250.' }).click();
    // The line below the heading ends there.
    await expect.poll(() => topOf(page, 'line250.')).toBeGreaterThan(80);
    await atRest(page);
    expect(await topOf(page, 'line250.')).toBeLessThan(120);
    await page.locator('aside').getByRole('button', { name: 'Close' }).click();
    // Typing without a click into the note shows that the entry has also put the caret at the end
    // of its heading.
    await page.keyboard.type(' Typed');
    await page.locator('h2', { hasText: 'line250. Typed' }).waitFor();

    await atRest(page);
    const before = await topOf(page, 'line250.');
    const { x, y } = (await page.getByText('line256.').boundingBox())!;
    await page.mouse.move(x + 2, y + 12);
    await page.mouse.down();
    // Rests with the button held down: if the page moved after the press, the drag would end over
    // another line.
    await atRest(page);
    await page.mouse.move(x + 60, y + 12, { steps: 5 });
    await page.mouse.up();
    // A selection that left line256 would bring in a space or other words, which the pattern does
    // not allow.
    expect(await page.evaluate('getSelection().toString()')).toMatch(/^line[\d.]*$/);
    // With 0 digits toBeCloseTo allows a difference of less than half a pixel, so the heading must
    // not have moved at all during the drag.
    expect(await topOf(page, 'line250.')).toBeCloseTo(before, 0);
    await page.close();
  },
);

test.each([['heading', 'h2'], ['inserttodo']])('%s shows the line that it changes', async (...command) => {
  const editor = await open('win', 100);
  const { page } = editor;
  await page.getByText('line3.').click();
  // Takes the caret's line far above the window, where its top is negative. The command must bring
  // it back down past 30.
  await scrollTo(page, 'line60.', 100);
  await editor.call('execCommand', ...command);
  await expect.poll(() => topOf(page, 'line3.')).toBeGreaterThan(30);
  await page.close();
});

test('a phone shows a picture before one scrolls up to it: the text below stays in its place', async () => {
  const editor = await open('android', 1);
  const { page } = editor;
  const lines = (name: string) => Array.from({ length: 60 }, (_, i) => `<div>${name}${i}.</div>`).join('');
  await editor.setup(`<vq-note>${lines('above')}${media('picture')}${lines('below')}</vq-note>`, {
    editable: true,
    resources: [resources.picture],
  });
  await atRest(page);
  await scrollTo(page, 'below9.', 100);
  const picture = () =>
    page.evaluate('document.querySelector("#vq-note img")?.getBoundingClientRect().height');
  // Until there is a picture the value is undefined and the poll goes on. The picture lies above
  // the window, so it has to be drawn without having been scrolled to.
  await expect.poll(picture).toBeGreaterThan(50);
  expect(await topOf(page, 'below9.')).toBeCloseTo(100, 0);
  await page.close();
});

test('a picture that the app brings late into a table leaves the row that one reads below it in its place', async () => {
  const editor = await open('android', 1);
  const { page } = editor;
  const rows = Array.from({ length: 60 }, (_, i) => {
    const content = i === 20 ? media('picture') : '';
    return `<tr><td><div>row${i}.</div>${content}</td></tr>`;
  });
  // The resource is known but has no address yet, so the cell starts without its picture and row30
  // is placed before it comes.
  const picture = { ...resources.picture, url: '', state: 'unloaded', metaexist: false };
  const table = `<table><col style="width: 120px;"/>${rows.join('')}</table>`;
  await editor.setup(`<vq-note>${table}</vq-note>`, { resources: [picture] });
  const row = page.getByText('row30.');
  await row.evaluate(line => line.scrollIntoView());
  await atRest(page);
  const before = await row.boundingBox();
  // Three times as high as wide, so even in a column of 120 pixels it becomes much higher than 200
  // and would push the lower rows far down if the page did not make up for it.
  const tall = '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="900"/>';
  const url = `data:image/svg+xml,${encodeURIComponent(tall)}`;
  await editor.call('execCommand', 'resources', { ...resources.picture, action: 'update', url });
  await expect
    .poll(async () => (await page.locator('#vq-note img').boundingBox())?.height)
    .toBeGreaterThan(200);
  expect((await row.boundingBox())!.y).toBeCloseTo(before!.y, 0);
  await page.close();
});

test('a table is as high before it is seen as after', async () => {
  const { page } = await open('win', 300);
  // The last table of 300 blocks is number 220, far below the window; its height is read before it
  // comes into view and again afterwards.
  const last = page.locator('vq-table').last();
  const { height } = (await last.boundingBox())!;
  await last.scrollIntoViewIfNeeded();
  await atRest(page);
  expect((await last.boundingBox())!.height).toBeCloseTo(height, 0);
  await page.close();
});

test.each([
  ['win', 140],
  ['android', 400],
])('%s: the outline leads to a far heading, though blocks grow on the way', async (client, offset) => {
  const editor = await open(client, 2400, false);
  const { page } = editor;
  await editor.call('execCommand', 'tablecontent', true);
  const entry = page.locator('aside nav, .outline-drawer').getByText('line2150.');
  await entry.scrollIntoViewIfNeeded();
  await atRest(page);
  // The first scroll event makes the first table 2000 pixels high, while the page is already on
  // its way. A target worked out once at the press would then be wrong by that much.
  await page.evaluate(() => {
    const grow = () => document.querySelector('vq-table')!.setAttribute('style', 'height: 2000px');
    addEventListener('scroll', grow, { once: true });
  });
  await entry.click();
  await atRest(page);
  const top = await topOf(page, 'line2150.');
  // The heading must end up in a band of 120 pixels: between 20 and 140 on "win", between 280 and
  // 400 on "android".
  expect(top).toBeGreaterThan(offset - 120);
  expect(top).toBeLessThan(offset);
  await page.close();
});

test.each([
  ['win', 30],
  ['win', 2400],
  ['android', 2400],
])(
  '%s, %i blocks: a search in one go with the start tells where the word will stay',
  async (client, blocks) => {
    const editor = await EditorPage.open(browser, client, client === 'win' ? {} : phone);
    const query = { value: `line${blocks - 5}.` };
    const note = {
      guid: 'n1',
      title: 'A title of several lines. '.repeat(5),
      vqml: noteOf(blocks),
      editable: true,
    };
    // The three calls run in one script, and the answer of the last is its result. The search is
    // thus asked before the page could draw anything, and must already allow for the title of
    // several lines above the note.
    const early = await editor.page.evaluate<string>(`
    VQ.initializeKordo({ rte: { locale: 'en' }, env: { client: '${client}' }, user: { userID: '1' } });
    VQ.setup(${JSON.stringify(note)});
    VQ.queryCommandValue('search', ${JSON.stringify(query)})`);
    await editor.page.locator('vq-noteheader textarea').waitFor();
    await atRest(editor.page);
    // Both answers are JSON text; compared is the first place of the first item, once as told at
    // the start and once after the page has settled.
    const [first, later] = [early, await editor.call('queryCommandValue', 'search', query)].map(
      answer => JSON.parse(answer).items[0][0],
    );
    expect(Math.abs(first.top - later.top)).toBeLessThan(3);
    expect(first.left).toBeCloseTo(later.left, 0);
    await editor.page.close();
  },
);

test('a snapshot begun with the start is ready only when the title row and the cards are drawn', async () => {
  const editor = await EditorPage.open(browser, 'win');
  const { page } = editor;
  // The page's timers now follow this clock, so a second can pass without real waiting.
  await page.clock.install();
  // The pieces that are fetched later are slow to come.
  const held = await page.evaluateHandle(() => {
    const scripts: Node[] = [];
    document.head.appendChild = node => {
      if (node instanceof HTMLScriptElement && node.src) scripts.push(node);
      else document.head.append(node);
      return node;
    };
    return scripts;
  });
  await editor.initialize();
  await editor.setup(noteOf(3));
  await editor.call('execCommand', 'snapshotStart', { title: 'Shared' });
  await page.clock.runFor(1000);
  // A second has passed by the page's clock and the scripts are still held, so a snapshot reported
  // by now would lack what they draw.
  expect(await editor.notifications('snapshotReady')).toEqual([]);
  await held.evaluate(scripts => {
    // Removes the replacement, which uncovers the browser's own method, and only then adds the
    // held scripts so that they load.
    Reflect.deleteProperty(document.head, 'appendChild');
    document.head.append(...scripts);
  });
  await expect.poll(() => editor.notifications('snapshotReady')).toMatchObject([{ success: true }]);
  expect(await page.locator('vq-noteheader').textContent()).toContain('Shared');
  await page.close();
});

test('a snapshot is as high as the note with pictures that were slow to come', async () => {
  const editor = await EditorPage.open(browser, 'ios', phone);
  const { page } = editor;
  const { url, ...picture } = resources.picture;
  // Takes the picture's body out of its data address, the part after the first comma, so that it
  // can be served from an ordinary one.
  const body = decodeURIComponent(url.replace(/^.*?,/, ''));
  await page.route('http://files.example/*', async route => {
    // The delay lets the snapshot begin while the picture's height is still unknown.
    await new Promise(resolve => setTimeout(resolve, 600));
    await route.fulfill({ contentType: picture.mime, body });
  });
  await editor.initialize();
  const lines = '<div>line</div>'.repeat(100);
  await editor.setup(`<vq-note>${lines}${media('picture')}</vq-note>`, {
    resources: [{ ...picture, url: 'http://files.example/a' }],
  });
  await editor.call('execCommand', 'snapshotStart', { title: 'Shared' });
  await expect.poll(() => editor.notifications('snapshotReady')).toHaveLength(1);
  const [{ height }] = await editor.notifications('snapshotReady');
  await atRest(page);
  const shown = await page.evaluate(() =>
    ['#vq-note', 'vq-noteheader'].map(name => document.querySelector(name)!.getBoundingClientRect().height),
  );
  // The reported height must be that of the note and its title row together, to within half a
  // pixel.
  expect(height).toBeCloseTo(shown[0] + shown[1], 0);
  await page.close();
});

test('who takes back an Enter in the title writes on at the note’s top', async () => {
  const editor = await open('win', 60);
  const { page } = editor;
  await page.locator('vq-noteheader textarea').click();
  await page.keyboard.press('Enter');
  await editor.call('execCommand', 'undo');
  await page.keyboard.type('!');
  // The "!" directly before "line0." shows two things: the line made by Enter is gone again, and
  // the caret is in the note and not in the title.
  expect(await editor.content()).toContain('>!line0.');
  expect(await page.evaluate('scrollY')).toBe(0);
  await page.close();
});

test('a note that the host opens right after another one begins at its top', async () => {
  const editor = await open('win', 90);
  const { page } = editor;
  // Both rounds start scrolled to 900 and hand over the same text. Under "n1" the place is kept;
  // the changed guid makes it another note, which begins at 0.
  for (const [guid, place] of [
    ['n1', 900],
    ['n2', 0],
  ] as const) {
    await page.evaluate(() => window.scrollTo(0, 900));
    await editor.setup(noteOf(95), { guid });
    await atRest(page);
    expect(await page.evaluate('scrollY')).toBe(place);
  }
  await page.close();
});

test('a long note that the host hands over again is read on where one was', async () => {
  const editor = await open('win', 1000);
  const { page } = editor;
  await scrollTo(page, 'line800.', 100);
  await editor.setup(noteOf(1000), { editable: true });
  await atRest(page);
  // The same note comes again, so the line one reads must be back within 3 pixels, although the
  // 800 blocks above it are laid out anew.
  expect(Math.abs((await topOf(page, 'line800.')) - 100)).toBeLessThan(3);
  await page.close();
});

test('the line that one reads stays when the note may be written in, and when it may no longer', async () => {
  const { page } = await open('win', 90);
  // The second is the note's end.
  for (const [line, place] of [
    ['line60.', 200],
    ['line89.', 0],
  ] as const) {
    await scrollTo(page, line, place);
    // The place is measured, not assumed: the last line cannot reach the window's top, as the page
    // ends before that.
    const top = await topOf(page, line);
    for (const active of [false, true]) {
      await page.evaluate(value => (window as any).VQ.execCommand('active', value), active);
      await atRest(page);
      expect(Math.abs((await topOf(page, line)) - top)).toBeLessThan(2);
    }
  }
  await page.close();
});

test('who taps into code that is read writes there once the app lets them', async () => {
  const editor = await EditorPage.open(browser, 'android', phone);
  await editor.initialize();
  await editor.setup(`<vq-note>${codeBlock('some code')}${table}</vq-note>`, { editable: false });
  await editor.page.locator('.cm-line').first().tap();
  // The order counts: the note is made writable first, then the caret is set where the tap was,
  // and the focus comes last. The tap itself happened while nobody could write, so its place has
  // to be remembered.
  await editor.call('execCommand', 'active', true);
  await editor.call('execCommand', 'setRangeInCurrMouse');
  await editor.call('execCommand', 'focus');
  await editor.page.locator('.cm-content:focus').waitFor();
  await editor.page.keyboard.type('!');
  await expect.poll(() => editor.content()).toContain('some code!');
  await editor.page.close();
});

describe('in a shared note', () => {
  const { share } = sharedRooms();

  test('the host leads to a collaborator’s caret in a far block, and it is seen there', async () => {
    const { pages } = await share(bodyOf(2100), 'web', 'android');
    const [reader, writer] = pages;
    // The writer gets the shared note over time; scrolling to a far line needs its blocks to be
    // there.
    await expect.poll(() => writer.page.locator('vq-note > *').count()).toBeGreaterThan(2000);
    await atRest(writer.page);
    await scrollTo(writer.page, 'line1505.', 300);
    await writer.page.getByText('line1505.').click();
    // A long text makes the line wrap, so that the caret stands some lines below its start and a
    // narrower window moves it.
    await writer.page.keyboard.insertText('more words '.repeat(30));
    const clientID = await writer.page.evaluate(
      'VQ.getStoreState().noteInformation.realtime.noteDoc.clientID',
    );
    // The reader must have the new words before it is asked for the caret behind them.
    await expect.poll(() => reader.content()).toContain('more words');
    await atRest(reader.page);
    await reader.call('execCommand', 'locateawarenesspos', { clientID });
    await atRest(reader.page);
    const label = reader.page.getByText('Writer 2');
    expect(Math.abs((await label.boundingBox())!.y - 200)).toBeLessThan(50);

    await reader.page.setViewportSize({ width: 600, height: 800 });
    await atRest(reader.page);
    // How far the label is from the line: above 0 when it stands more than 30 pixels over its top
    // or under its lower edge. For a line at 300 that is 100 high, a label at 280 gives -10 and
    // passes, one at 250 gives 20 and fails.
    const offLine = async () => {
      const line = (await reader.page.getByText('more words').boundingBox())!;
      const { y } = (await label.boundingBox())!;
      return Math.max(line.y - 30 - y, y - line.y - line.height);
    };
    await expect.poll(offLine).toBeLessThan(0);
  });
});

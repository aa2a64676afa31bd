/** What the host hears, and when nobody may write. */
import type { Browser, Route } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { DravoShellPage, lines, note } from './dravoShellPage.ts';

let browser: Browser;
/**
 * Set by `open`, or by a test itself where the page needs options; the hook below closes whichever
 * page it holds at the end.
 */
let host: DravoShellPage;

beforeAll(async () => {
  browser = await launch();
});
afterEach(() => host.page.close());
afterAll(() => browser.close());

/**
 * Doesn't return the page but leaves it in `host`, where `names`, the tests and the closing hook
 * look for it.
 */
const open = async (content: string, config = {}) => {
  host = await DravoShellPage.open(browser);
  await host.show(content, config);
};
/**
 * Reads the names in the order in which they were sent, which a list for a single name, as from
 * `host.sent`, can't show.
 */
const names = () =>
  host.page.evaluate(() => (window as unknown as { sent: { name: string }[] }).sent.map(({ name }) => name));

test.each(['setup', 'cleanup'])('a change right before a %s is told before it', async how => {
  await open(lines('one'));
  await host.typeAfter('one', '!');
  // Shows that the change is still untold here. Had it been told at once, the rest would prove
  // nothing about the setup or cleanup.
  expect(await host.sent('contentChanged')).toHaveLength(0);
  if (how === 'setup') await host.call('setup', { rte: { vqml: `<vq-note>${lines('two')}</vq-note>` } });
  else await host.call('cleanup');
  await host.settle();
  const told = await names();
  // Needed before the slice: without any `contentChanged`, `lastIndexOf` gives -1 and `slice(-1)`
  // keeps the last name, which may well be `cleanupDone`.
  expect(told).toContain('contentChanged');
  // Cuts at the last `contentChanged`, so a change told late fails: `cleanupDone, contentChanged`
  // leaves only `contentChanged`, while the other order leaves both.
  expect(told.slice(told.lastIndexOf('contentChanged'))).toContain('cleanupDone');
});

test.each(['!', 'Backspace'])('the host hears at the first key that it can be taken back: %s', async key => {
  await open(lines('one'), { rte: { trackStateChanges: ['undo', 'redo'] } });
  const can = async () => {
    // Until a first `styleChanged` has come this falls back to an empty state, so that the poll
    // goes on with two undefined values instead of throwing.
    const { undo, redo } = ((await host.sent('styleChanged')).at(-1)?.state ?? {}) as Record<string, boolean>;
    return { undo, redo };
  };
  await host.page.getByText('one').click();
  // Waits for the state before the key, or a notice that comes late from the click could be taken
  // for the answer to the key.
  await expect.poll(can).toEqual({ undo: false, redo: false });
  await host.page.keyboard.press(key);
  await expect.poll(can).toEqual({ undo: true, redo: false });
  await host.exec('undo');
  await expect.poll(can).toEqual({ undo: false, redo: true });
  // Writing after an undo starts a new branch: what could be redone is gone, and the new character
  // can be undone.
  await host.page.keyboard.type('?');
  await expect.poll(can).toEqual({ undo: true, redo: false });
});

test('the host hears what becomes of selected cells, and of the browser’s own shortcuts', async () => {
  const row = '<tr><td><div>one</div></td><td><div>two</div></td></tr>';
  await open(`<div>above</div><table>${row}</table>`, { rte: { trackStateChanges: ['undo', 'redo'] } });
  const { page } = host;
  // Lists what is on in a fixed order, so one comparison also covers what must be off: bold and
  // redo true with undo false gives `['bold', 'redo']`.
  const on = async () => {
    const state = ((await host.sent('styleChanged')).at(-1)?.state ?? {}) as Record<string, boolean>;
    return ['bold', 'undo', 'redo'].filter(name => state[name]);
  };
  await page.getByText('one').click();
  await page.getByText('two').click({ modifiers: ['Shift'] });
  // The format must not be sent until both cells are marked, or it would meet a selection that
  // isn't yet one of cells.
  await expect.poll(() => page.locator('td.selected').count()).toBe(2);
  await host.exec('bold');
  await expect.poll(on).toEqual(['bold', 'undo']);
  await host.exec('undo');
  await expect.poll(on).toEqual(['redo']);
  await page.getByText('above').click();
  // At a bare caret this only sets the format for what is typed next. The text stays as it was, so
  // the undone step can still be redone.
  await page.keyboard.press('Control+b');
  await expect.poll(on).toEqual(['bold', 'redo']);
  // Moving the caret drops the format that nothing was typed in.
  await page.keyboard.press('ArrowLeft');
  await expect.poll(on).toEqual(['redo']);
  await page.keyboard.press('Control+b');
  await expect.poll(on).toEqual(['bold', 'redo']);
  // Now the waiting bold gets a character, which is an edit: undo takes the place of redo.
  await page.keyboard.type('!');
  await expect.poll(on).toEqual(['bold', 'undo']);
});

test('the host hears that the caret has left a format, though a busy page heard of the press before it late', async () => {
  await open(lines('above', 'below'));
  const { page } = host;
  const isBold = async () =>
    ((await host.sent('styleChanged')).at(-1)?.state as Record<string, boolean> | undefined)?.bold;
  await page.getByText('below').click();
  await host.settle();
  // Measured beforehand, since a page in a busy loop can't answer.
  const { x, y } = (await page.getByText('above').boundingBox())!;
  const devtools = await page.context().newCDPSession(page);
  // Not awaited here: the promise settles only when the loop is over, and the input has to arrive
  // while it runs.
  const isBusy = page.evaluate(() => {
    console.log('busy');
    // Holds the page's only thread for 200 ms, so that what comes in meanwhile queues up.
    for (const start = performance.now(); performance.now() < start + 200; );
  });
  // The message proves that the script has begun to run; input sent earlier might still be handled
  // promptly.
  await page.waitForEvent('console');
  const mouse = { x: x + 200, y: y + 8, button: 'left', clickCount: 1 } as const;
  // In the DevTools protocol the modifier 2 is Control, so this is Control+b.
  const key = { key: 'b', code: 'KeyB', windowsVirtualKeyCode: 66, modifiers: 2 };
  // Sent without waiting for one another, since a reply to the mouse press may come only after the
  // loop, and the key would then no longer queue behind it. `commands` names the browser's own
  // editing command that goes with the key.
  await Promise.all([
    isBusy,
    devtools.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...mouse }),
    devtools.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...mouse }),
    devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: ['toggleBold'], ...key }),
    devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key }),
  ]);
  await expect.poll(isBold).toBe(true);
  await host.settle();
  await page.keyboard.press('ArrowLeft');
  await expect.poll(isBold).toBe(false);
});

test('while another app has the page nobody writes in the note, and the change is told again after that', async () => {
  await open(lines('one'));
  await host.typeAfter('one', '!');
  const dravo = 'VQ.registry.dravo';
  await host.page.evaluate(`${dravo}.deactivate()`);
  await host.page.keyboard.type('lost');
  // A click might bring the focus back where plain typing doesn't, so both ways are tried.
  await host.page.getByText('one!').click();
  await host.page.keyboard.type('lost');
  expect(await host.page.innerText('vq-note')).toBe('one!');
  // The one notice is for the `!`; neither attempt to write has added another.
  expect(await host.sent('contentChanged')).toHaveLength(1);
  await host.page.evaluate(`${dravo}.activate()`);
  // Nothing was written in between, so the second notice repeats the same change.
  await expect.poll(() => host.sent('contentChanged')).toHaveLength(2);
  await host.typeAfter('one!', '?');
  expect(await host.saved()).toBe(lines('one!?'));
});

test('the host’s menu gives a selection back, unless somebody writes on', async () => {
  await open(lines('one two'));
  const selected = () => host.page.evaluate(() => String(getSelection()));
  const select = async (time: number) => {
    // The place near the left edge lies on the first word; the middle of the line's box may lie
    // far behind the text.
    await host.page.getByText('one').dblclick({ position: { x: 4, y: 8 } });
    // Calls and looks within one script, so no timer of the page can run in between and the
    // selection is seen gone before it is given back.
    const left = await host.page.evaluate(
      value => {
        (window as any).VQ.execCommand('restoreSelection', value);
        return String(getSelection());
      },
      { time },
    );
    expect(left).toBe('');
  };
  await select(150);
  await expect.poll(selected).toContain('one');
  // Long enough for the key to come before the selection is due again. If it came back all the
  // same, the `y` would replace the first word instead of following the `x`.
  await select(2000);
  await host.page.keyboard.type('x');
  // Set later than the page's own, it fires later.
  await host.page.evaluate(() => new Promise(done => setTimeout(done, 2000)));
  await host.page.keyboard.type('y');
  // A double click may take the space behind the word along, which puts the `x` on either side of
  // it; the pattern allows for both.
  expect(await host.saved()).toMatch(/one ?xy ?two/);
});

test('the focus comes back to where it was when the note was left', async () => {
  await open(lines('one', 'two'), { rte: { stayInEditMode: false }, stayInEditMode: false });
  // Leaves an older place in the first line. Were that one restored, the `?` would turn up there
  // and not behind `two!`.
  await host.page.getByText('one').click();
  await host.typeAfter('two', '!');
  await host.exec('editable', false);
  await host.exec('focus');
  await host.page.keyboard.type('?');
  expect(await host.saved()).toBe(lines('one', 'two!?'));
});

const link = '<div><a href="https://a.example/">link</a></div>';

// The row for an active note leaves out `focusChanged`, and the check looks only at the names that
// a row lists.
test.each([
  ['link', { active: false }, { openLink: 1, actionDenied: 0, focusChanged: 0 }],
  ['link', { active: true }, { openLink: 1, actionDenied: 0 }],
  ['box', { active: false }, { openLink: 0, actionDenied: 1, focusChanged: 0 }],
  ['one', { active: false }, { openLink: 0, actionDenied: 1, focusChanged: 0 }],
])('a click on a %s in a note with %j', async (what, rte, expected) => {
  await open(`${lines('one')}${link}<div><vq-todo checked="false"/>task</div>`, { rte });
  await (what === 'box' ? host.page.locator('.vq-todo') : host.page.getByText(what)).click();
  // The zeros need this wait: a count taken at once would be zero even if a notice was on its way.
  await host.settle();
  const told = await names();
  // Starts from the expected names and not from those told, so that one that didn't come is
  // counted as 0 instead of missing.
  const counts = Object.keys(expected).map(name => [name, told.filter(each => each === name).length]);
  expect(Object.fromEntries(counts)).toEqual(expected);
  if (what !== 'link') expect(await host.sent('actionDenied')).toEqual([{ readOnly: true, version: '1.0' }]);
});

test('the line that one reads stays where it is through a zoom and a resized window', async () => {
  const words = 'some words of a line that is long enough to be broken '.repeat(4);
  await open(
    Array.from({ length: 600 }, (_, i) => lines(`${i} ${words.slice(0, 20 + ((i * 37) % 190))}`)).join(''),
  );
  const { page } = host;
  const topOf = (text: string) =>
    page.evaluate(wanted => {
      const line = [...document.querySelectorAll('vq-note > div')].find(({ textContent }) =>
        textContent!.startsWith(wanted),
      );
      return line!.getBoundingClientRect().top;
    }, text);
  await page.evaluate(() => document.querySelectorAll('vq-note > div')[360].scrollIntoView());
  await host.settle();
  // Scroll events go out with a frame, so waiting for one and then for a task lets their listeners
  // run before the place is measured.
  await page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));
  const [line, before] = ['360 ', await topOf('360 ')];
  // All three are compared with the place before the first, so small shifts that add up would be
  // noticed too.
  for (const zoom of ['+', '+', '-']) {
    await host.exec('zoomscale', zoom);
    expect(Math.abs((await topOf(line)) - before), zoom).toBeLessThan(8);
  }
  for (const width of [500, 1000]) {
    await page.setViewportSize({ width, height: 800 });
    // Polled, with more leeway than the zoom gets, because the page hears of its new size some
    // time after the call.
    await expect.poll(async () => Math.abs((await topOf(line)) - before)).toBeLessThan(30);
  }
});

test('a picture that comes late on a phone takes nobody back to it', async () => {
  host = await DravoShellPage.open(browser, { deviceScaleFactor: 2 });
  const { page } = host;
  await host.show(lines(...Array.from({ length: 100 }, (_, i) => `line ${i}`)));
  // The handler only hands over the route and doesn't answer it, so the picture stays on its way
  // until the test fulfils it.
  const asked = new Promise<Route>(resolve => page.route('http://pictures.example/**', resolve));
  await page.getByText('line 5', { exact: true }).click();
  const picture = { action: 'insert', hash: 'a'.repeat(32), mime: 'image/svg+xml' };
  await host.exec('resources', { ...picture, url: 'http://pictures.example/a.svg' });
  // The picture must have been asked for before the caret moves on, or it wouldn't be a late one.
  const request = await asked;
  await page.getByText('line 90').click();
  const body = '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>';
  await request.fulfill({ contentType: 'image/svg+xml', body });
  await page.locator('vq-note img[width]').waitFor({ state: 'attached' });
  await host.settle();
  const { y } = (await page.getByText('line 90').boundingBox())!;
  // True for a top between 0 and 800: at 5 the distance is 395, while a line scrolled away to -100
  // gives 500 and fails.
  expect(Math.abs(y - 400)).toBeLessThan(400);
});

test('a picture that the connection didn’t bring comes when that is back', async () => {
  await open('<div>a</div>');
  const { page } = host;
  const isGone = await page.route('http://pictures.example/**', route => route.abort());
  await host.exec('content', note('<div><img src="http://pictures.example/a.svg" />b</div>'));
  const width = () => page.locator('vq-note img').evaluate((image: HTMLImageElement) => image.naturalWidth);
  // `decode` settles once loading has ended, here by rejecting, which is swallowed. A width of 0
  // then means a failed picture and not one still loading.
  await page.locator('vq-note img').evaluate(image => (image as HTMLImageElement).decode().catch(() => {}));
  expect(await width()).toBe(0);
  // Takes only the aborting handler away, to make room for the one that answers.
  await isGone.dispose();
  const body = '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>';
  await page.route('http://pictures.example/**', route =>
    route.fulfill({ contentType: 'image/svg+xml', body }),
  );
  // It has to go offline first: the browser tells a page that the connection is back only when it
  // was gone.
  for (const isOffline of [true, false]) await page.context().setOffline(isOffline);
  await expect.poll(width).toBe(200);
  // Loading the picture again must not count as an edit of the note.
  expect(await host.query('changes')).toBe(false);
});

test('the buttons above a picture stay with it while a zoom moves it', async () => {
  const picture = 'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/%3E';
  const hash = 'a'.repeat(32);
  const vqml = `${lines('one', 'two')}<div><vq-media type="image/svg+xml" hash="${hash}"/></div>`;
  // Opened directly, since the helper `open` passes no page options on.
  host = await DravoShellPage.open(browser, {
    before: () => localStorage.setItem('featureflagsv2', '{"imagepopovermenu":true}'),
  });
  await host.show(vqml, { rte: { resources: { [hash]: { hash, mime: 'image/svg+xml', url: picture } } } });
  const image = host.page.locator('vq-note img').first();
  await image.click();
  const gap = async () => {
    const [buttons, box] = [await host.page.getByRole('toolbar').boundingBox(), await image.boundingBox()];
    // Measures from the lower edge of the buttons to the top of the picture: buttons at 258 with a
    // height of 40 and a picture at 300 give 2.
    return Math.abs(box!.y - buttons!.y - buttons!.height);
  };
  // Places are whole pixels, which a zoom seldom hits.
  await expect.poll(gap).toBeLessThan(5);
  await host.exec('zoomscale', 1.5);
  await expect.poll(gap).toBeLessThan(5);
});

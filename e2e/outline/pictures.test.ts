/*
 * Checks the pictures an outline gives away (the export, the host's snapshot and the one kept for
 * mindmapmodule) and the images inside its nodes, with their buttons, resize handle and viewer.
 * Pictures are judged by their pixels: exported runs an export and waits for its answer, and
 * inspect decodes the result in the page and counts colours. The shared browser may read the test
 * image from a temporary folder, because it is launched with a flag for file access. Tests about
 * images that may not be read launch a browser without that flag and close it themselves.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser';
import { closePages, type HostWindow, node, OutlinePage, root } from './outlinePage';

/**
 * At full size the image covers 200 × 100 = 20,000 red pixels. The limit of 19,000 in the tests
 * leaves a little room for blended edges.
 */
const red =
  '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"><path d="M0 0h200v100H0z" fill="red"/></svg>';
const folder = mkdtempSync(path.join(tmpdir(), 'outline-'));
const url = pathToFileURL(path.join(folder, 'red.svg')).href;
/**
 * The hash ties the node to the entry in resources that holds the address.
 */
const relatedImage = { hash: 'h', width: 200, height: 100 };
const withImage = root(node('a', { relatedImage }), node('b'));
const resources = { resources: [{ hash: 'h', url }], noteGuid: 'note' };
const rows = (count: number) => Array.from({ length: count }, (_, i) => node(`row${i}`));

let browser: Browser;
beforeAll(async () => {
  writeFileSync(new URL(url), red);
  // As in the app's web views.
  browser = await launch('--allow-file-access-from-files');
});
afterEach(() => closePages(browser));
afterAll(async () => {
  // Closed before the folder is removed, so that no page still uses the image in it.
  await browser.close();
  rmSync(folder, { recursive: true });
});

/** How many pixels of a picture are red, how many dark, and the last line that has dark ones. */
const inspect = (page: Page, picture: unknown) =>
  page.evaluate(async address => {
    const image = Object.assign(new Image(), { src: address });
    // Width and height are 0 until the image is loaded, and the canvas takes its size from them.
    await image.decode();
    const { width, height } = image;
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
    context.drawImage(image, 0, 0);
    const { data } = context.getImageData(0, 0, width, height);
    const found = { red: 0, dark: 0, lastLine: 0, height };
    for (let i = 0; i < data.length; i += 4)
      if (data[i] > 250 && data[i + 1] < 5) found.red++;
      else if (data[i] < 160) Object.assign(found, { dark: found.dark + 1, lastLine: i / 4 / width });
    return found;
  }, String(picture));

async function exported(outline: OutlinePage) {
  // Drops earlier messages, so that told cannot answer with the exportImageFinish of a previous
  // export.
  await outline.forget();
  await outline.exec('exportimage');
  return outline.told('exportImageFinish');
}

test('an export shows images and link badges, and no open menu', async () => {
  const outline = await OutlinePage.open(browser, withImage, 'mac', resources);
  const look = async () => inspect(outline.page, (await exported(outline)).result);
  const before = await look();
  expect(before.red).toBeGreaterThan(19_000);
  // Now a row is being edited and its menu is open. The export must still match the first one in
  // red pixels, dark pixels, last dark line and height.
  await outline.write('b');
  await outline.page.click('.outline__node-menu-entrance');
  await outline.page.getByText('文字颜色').click();
  expect(await look()).toEqual(before);
  // The badge belongs to the row being edited and must add more than 20 dark pixels.
  await outline.exec('createlink', { type: 'note', url: 'note' });
  expect((await look()).dark).toBeGreaterThan(before.dark + 20);
});

test.each(['outline', 'mindmap'])(
  'in the %s, an export that may not read an image says so, and holds one that a server lets it read',
  async view => {
    // The server reads this flag on each request, so the second export can succeed in the same
    // page, with the same address, once the header is sent.
    let isOpen = false;
    const server = createServer((_, answer) => {
      answer.setHeader('Content-Type', 'image/svg+xml');
      if (isOpen) answer.setHeader('Access-Control-Allow-Origin', '*');
      answer.end(red);
    }).listen(0, '127.0.0.1');
    // Port 0 lets the system pick a free port, which address() can tell only once the server
    // listens.
    await once(server, 'listening');
    const strict = await launch();
    try {
      const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/red.svg`;
      const outline = await OutlinePage.load(strict);
      await outline.setup(
        withImage,
        'mac',
        { resources: [{ hash: 'h', url: address }] },
        { outlineModeEnabled: view === 'outline' },
      );
      // The image is shown before the export starts. A browser displays an image from another
      // origin without the header but does not let a script read its pixels, so the failure below
      // is about reading, not loading.
      await outline.page.locator('img[data-hash]').evaluate((image: HTMLImageElement) => image.decode());
      expect(await exported(outline)).toEqual({ success: false, result: '' });
      isOpen = true;
      const { success, result } = await exported(outline);
      expect(success).toBe(true);
      expect((await inspect(outline.page, result)).red).toBeGreaterThan(19_000);
    } finally {
      server.close();
      await strict.close();
    }
  },
);

test('an export succeeds once the host has sent the base address of an image', async () => {
  const strict = await launch();
  try {
    const outline = await OutlinePage.open(strict, withImage, 'mac', resources);
    // This browser lacks the flag for file access, while a data: address carries the image in
    // itself and can be read without it.
    await outline.exec('setResourcesBaseUrlList', [
      { hash: 'h', baseUrl: `data:image/svg+xml,${encodeURIComponent(red)}` },
    ]);
    await outline.told('exportOrShareEnabled');
    expect((await exported(outline)).success).toBe(true);
  } finally {
    await strict.close();
  }
});

test('on a phone an image that is wider than its row keeps its proportions', async () => {
  // The image is on a nested node and 380 wide, more than its row offers on the phone. A height of
  // 190 makes the ratio 0.5, and the check allows a difference of less than 0.05.
  const wide = root(
    node('a', { children: [node('b', { relatedImage: { hash: 'h', width: 380, height: 190 } })] }),
  );
  const outline = await OutlinePage.open(browser, wide, 'android', resources);
  const { width, height } = (await outline.row('b', '.node__img-container').boundingBox())!;
  expect(width).toBeLessThan(370);
  expect(height / width).toBeCloseTo(0.5, 1);
});

test('a long outline is exported in full size, or not at all', async () => {
  const outline = await OutlinePage.open(browser, root(...rows(900)));
  const { success, result } = await exported(outline);
  // The width is read from the picture itself: one that was shrunk to fit 900 rows would succeed
  // and yet be too narrow to read.
  const width = await outline.page.evaluate(async address => {
    const image = Object.assign(new Image(), { src: address });
    await image.decode();
    return image.width;
  }, String(result));
  expect([success, width > 600]).toEqual([true, true]);
});

test('every outline has a picture, with what is being typed', async () => {
  // Neither the vertical tab nor half a surrogate pair is allowed in XML, and encodeURIComponent
  // throws on the latter. The outline must get its picture all the same.
  const outline = await OutlinePage.open(browser, root(node('a', { name: 'a\v\ud83d' })));
  const picture = async () => JSON.parse((await outline.query('mindmapmodule'))!).base64;
  await expect.poll(picture, { timeout: 10_000 }).toMatch(/^data:image\/png/);
  const { dark } = await inspect(outline.page, await picture());
  await outline.write('1', '"MMMMMM"');
  // The picture follows the typing with a delay, hence the polling. Six wide letters must add more
  // than 200 dark pixels.
  await expect
    .poll(async () => (await inspect(outline.page, await picture())).dark, { timeout: 10_000 })
    .toBeGreaterThan(dark + 200);
});

// A block is known either by module in the tree or by isMindmapInBrimLeaf in the host's options;
// with neither, nothing may be drawn.
test.each([
  [{ module: true }, {}, true],
  [{}, { isMindmapInBrimLeaf: true }, true],
  [{}, {}, false],
])('a pause in writing a long outline draws it if it is a block: %j %j', async (more, rte, isDrawn) => {
  const outline = await OutlinePage.open(browser, { ...root(...rows(200)), ...more }, 'mac', rte);
  const { page } = outline;
  await page.clock.install();
  await outline.write('1', '"!"');
  // The title serves as a signal that a picture was decoded. The original decode is still called,
  // so the drawing itself goes on as usual.
  await page.evaluate(() => {
    const { decode } = HTMLImageElement.prototype;
    HTMLImageElement.prototype.decode = function () {
      document.title = 'drawn';
      return decode.call(this);
    };
  });
  await page.clock.runFor(5000);
  expect((await page.title()) === 'drawn').toBe(isDrawn);
});

test("the host's snapshot, the kept picture and the export reach the last row", async () => {
  const outline = await OutlinePage.open(browser, { ...root(...rows(300)), module: true }, 'android');
  await outline.exec('snapshotStart', { title: 'Title' });
  expect(await outline.told('snapshotReady')).toEqual({ success: true });
  // Has to be taken between snapshotReady and snapshotFinish, while the page stands ready for the
  // host's capture.
  const capture = await outline.page.screenshot({ fullPage: true });
  await outline.exec('snapshotFinish');
  // The answer stays empty until a picture is kept, and the loop below reads that picture through
  // mindmapmodule.
  await expect.poll(() => outline.query('exportimage'), { timeout: 30_000 }).toBeTruthy();
  for (const picture of [
    `data:image/png;base64,${capture.toString('base64')}`,
    JSON.parse((await outline.query('mindmapmodule'))!).base64,
    (await exported(outline)).result,
  ]) {
    const { lastLine, height } = await inspect(outline.page, picture);
    // 300 rows in more than 9000 pixels come to over 30 a row. Dark pixels within 50 of the lower
    // edge show that the last row was not cut off.
    expect(height).toBeGreaterThan(9000);
    expect(height - lastLine).toBeLessThan(50);
  }
  await expect.poll(() => outline.page.locator('#outline__snapshot-title, .outline--drawn').count()).toBe(0);
});

test.each([150, 199])(
  "row %i of 200, which one reads, stays where it is after the host's snapshot",
  async i => {
    // Names this long wrap on a phone, which makes rows of several lines; a wrong guess of their
    // height would move the row being read.
    const long = rows(200).map(row => ({ ...row, name: 'a row of several lines '.repeat(12) }));
    const outline = await OutlinePage.open(browser, root(...long), 'android');
    const row = outline.page.locator(`.outline__node[id="${long[i].id}"]`);
    await row.evaluate(element => element.scrollIntoView({ block: 'center' }));
    const place = async () => Math.round((await row.boundingBox())!.y);
    const before = await place();
    for (const command of ['snapshotStart', 'snapshotFinish']) await outline.exec(command);
    // The position counts only after the class for drawing has gone, and may then differ by no
    // whole pixel.
    await outline.page.waitForSelector('.outline:not(.outline--drawn)');
    expect(await place()).toBe(before);
  },
);

test('a click on an image edits its node; there it is copied and resized', async () => {
  const outline = await OutlinePage.open(browser, withImage, 'zentova', resources);
  const { page } = outline;
  await outline.write('b');
  await page.click('.outline__image');
  expect(JSON.parse((await outline.query('currentstate'))!)).toEqual({ type: 'childNode', status: 'edit' });
  // A copied image has no text, so it travels as its hash along with the noteGuid that came with
  // the resources.
  expect(JSON.parse((await outline.query('copy'))!)).toEqual({
    html: '',
    plain: '',
    resources: [{ hash: 'h' }],
    noteGuid: 'note',
  });
  await page.hover('.outline__image-handle--resize');
  await page.mouse.down();
  // Dragged far to the right. The stored 400 by 200 keeps the 2 to 1 proportion of the 200 by 100
  // image.
  await page.mouse.move(1000, 400, { steps: 3 });
  await page.mouse.up();
  expect((await outline.saved()).children![0].relatedImage).toMatchObject({
    resizeWidth: 400,
    resizeHeight: 200,
  });
});

test('a phone has buttons for an image, and the web only edits its text', async () => {
  const phone = await OutlinePage.open(browser, withImage, 'ios', resources);
  await phone.page.tap('.outline__image');
  await phone.page.tap('#image__preview');
  expect(await phone.told('openLink')).toMatchObject({ href: url, hash: 'h' });
  await phone.page.tap('#image__delete');
  expect((await phone.saved()).children![0]).not.toHaveProperty('relatedImage');
  expect(await phone.names()).not.toContain('mindmapclick');

  const web = await OutlinePage.open(browser, withImage, 'web', resources);
  // Where the phone offers buttons, a double click on the web opens no dialog: the next key goes
  // into the text of the image's node.
  await web.page.dblclick('.outline__image');
  await web.press('"!"');
  expect([await web.shape(), await web.page.getByRole('dialog').count()]).toEqual(['Root(a! b)', 0]);
});

test('the viewer answers keys and clicks, holds the page still, and leaves with its note', async () => {
  const outline = await OutlinePage.open(
    browser,
    root(node('a', { relatedImage }), ...rows(60)),
    'mac',
    resources,
  );
  const { page } = outline;
  await page.dblclick('.outline__image');
  await page.getByText('100%').waitFor();
  await outline.press('ArrowUp');
  await page.getByText('125%').waitFor();
  // The picture comes from its place in the outline: a press beside it would close the viewer.
  await page.locator('.preview:not(.animating)').waitFor();
  await page.mouse.move(550, 350);
  await page.mouse.down();
  // Three pixels between press and release still make a click and not a drag, so the zoom goes
  // from 125% to 150%.
  await page.mouse.move(553, 350);
  await page.mouse.up();
  await page.getByText('150%').waitFor();
  await outline.press('ArrowDown');
  await page.getByText('125%').waitFor();
  // The sixty rows make the page long enough to scroll, so arrow keys that got past the viewer
  // would show in scrollY. The overflow must return to an empty string on closing.
  const stillness = () => page.evaluate(() => [document.body.style.overflow, scrollY]);
  expect(await stillness()).toEqual(['hidden', 0]);
  await outline.press('Space');
  expect([await page.getByRole('dialog').count(), await stillness()]).toEqual([0, ['', 0]]);
  await page.dblclick('.outline__image');
  await page.getByRole('dialog').waitFor();
  // The viewer is open again here, so cleanup has to close it and release the page without a key
  // press.
  await outline.host(VQ => VQ.cleanup());
  expect([await page.getByRole('dialog').count(), await stillness()]).toEqual([0, ['', 0]]);
});

test('a row can be pressed right after the outline was measured for its picture', async () => {
  const outline = await OutlinePage.open(browser, root(node('a'), node('b')));
  const { x, y, height } = (await outline.row('b', '.outline__node-content').boundingBox())!;
  // The command and the lookup run in one task, so whatever measuring leaves over the rows would
  // still be there. The point is 2 pixels inside the row's left edge, at half its height.
  const pressed = await outline.page.evaluate(
    ([left, top]) => {
      (window as unknown as HostWindow).VQ.execCommand('exportimage');
      return document.elementFromPoint(left, top)?.closest('.outline__node-content')?.textContent;
    },
    [x + 2, y + height / 2],
  );
  expect(pressed).toBe('b');
});

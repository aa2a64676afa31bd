/*
 * Tests what surrounds the text of a note, such as its prompt, zoom notice, counter, bars and
 * picture viewer, and how pictures behave within the text. One browser serves the whole run; a
 * test opens a page in it, shows a note and sends commands with exec, as the host would. It then
 * reads the page, the saved note or the messages that the page sent to the host. The page may go
 * on changing after a command has been answered, so many checks poll. For the viewer the test also
 * has to answer the request for full size, or it would wait in vain.
 */
import { afterAll, afterEach, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { DravoShellPage, lines } from './dravoShellPage.ts';

const browser = await launch();
const open = (options?: Parameters<typeof DravoShellPage.open>[1]) => DravoShellPage.open(browser, options);
// Closing the contexts here and not in the tests means that a test that fails midway leaves no
// page behind either.
afterEach(async () => {
  for (const context of browser.contexts()) await context.close();
});
afterAll(() => browser.close());

/**
 * A hidden element has no box. Zeros in its place let a poll go on until the element shows, where
 * reading a property of null would throw.
 */
const boxOf = async (dravo: DravoShellPage, selector: string) =>
  (await dravo.page.locator(selector).boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };

test.each(['web', 'android'])(
  'on %s the prompt of an empty note stands on its first line, wherever that goes',
  async client => {
    const dravo = await open();
    await dravo.show(lines(''), { env: { client } });
    const distance = () =>
      dravo.page.evaluate(() => {
        const text = document.createRange();
        // A missing prompt is replaced by the body, and a missing line by an empty rectangle, so
        // the poll gets a number to compare instead of an exception.
        text.selectNode(document.querySelector('.placeholder')?.firstChild ?? document.body);
        const [prompt, line] = [text, document.querySelector('vq-note br')].map(
          each => each?.getBoundingClientRect() ?? new DOMRect(),
        );
        return Math.hypot(prompt.left - line.left, prompt.top - line.top, prompt.height - line.height);
      });
    // The changes add up on one note, so the last round checks the prompt with margin, header and
    // zoom together.
    for (const [name, value] of [
      ['margin', { note: { top: 40, left: 50 } }],
      ['noteheader', { title: 'Title', visible: true }],
      ['zoomscale', 1.5],
    ] as const) {
      await dravo.exec(name, value);
      // Left, top and height count as one length: off by 1 in all three gives about 1.73 and
      // passes, while 2 in one of them fails.
      await expect.poll(distance).toBeLessThan(2);
    }
  },
);

test.each([
  [{}, 's_Templates', 'openTemplate'],
  [{ isBusiness: true, businessID: 3 }, 'team_templates', 'activateapp'],
])('the prompt leads the user %j to the templates', async (user, category, request) => {
  const dravo = await open();
  const env = { client: 'web', margin: { note: { left: 20 } } };
  await dravo.show('', { env, user, templates: { enabled: true }, lockDefaultApp: true });
  await dravo.page.getByRole('button', { name: 'Template' }).click();
  await expect.poll(() => dravo.sent(request)).toHaveLength(1);
  // Showing the button and pressing it are reported separately. Other records may stand among
  // these, as a match anywhere in the list will do.
  for (const action of ['show_qz_templates_entrance', 'click_qz_templates_entrance'])
    expect(await dravo.sent('analytics')).toContainEqual({ category, action, label: '', version: '1.0' });
});

test('a zoom is told for two seconds, and can be taken back', async () => {
  const dravo = await open();
  const { page } = dravo;
  await dravo.show(lines('one'));
  await page.clock.install({ time: 0 });
  // From here the page's clock stands still, so the notice can't run out while the test looks at
  // it; runFor is what lets time pass.
  await page.clock.pauseAt(60_000);
  const popover = page.locator('.vq-zoom-popover');
  // A scale of 1 changes nothing, so there is nothing to tell.
  await dravo.exec('zoomscale', 1);
  expect(await popover.count()).toBe(0);
  await dravo.exec('zoomscale', '+');
  await expect.poll(() => popover.textContent()).toBe('110%Zoom reset');
  await page.getByText('one', { exact: true }).click();
  // Pressing the notice must not take the focus from the text: the X typed after it still gets
  // into the note.
  await popover.getByText('110%').click();
  await page.keyboard.type('X');
  expect(await dravo.saved()).toContain('X');
  await popover.getByRole('button').click();
  // The mouse rests on the notice after pressing its button, and as long as it does, the two
  // seconds don't count. Five can pass and it is still there.
  await page.clock.runFor(5000);
  expect(await popover.textContent()).toBe('100%Zoom reset');
  expect((await dravo.sent('analytics')).slice(1)).toMatchObject([
    { category: 'note_zoom', action: 'command+-', label: 'accelerator' },
    { category: 'note_zoom', action: 'command0', label: 'reset_click' },
    { action: 'command+-' },
  ]);
  await page.mouse.move(0, 300);
  // Each poll moves the clock two seconds further, so it doesn't matter if the page notices late
  // that the mouse has left.
  await expect.poll(() => page.clock.runFor(2000).then(() => popover.count())).toBe(0);
});

test('the counter counts as soon as it is shown, and stays above the keyboard', async () => {
  const dravo = await open();
  await dravo.show(lines(...Array<string>(100).fill('one')));
  await dravo.exec('displayCounter', true);
  await dravo.exec('margin', { keyboardOffset: { height: 300 } });
  // A hundred lines of three letters make the 300 that the counter shows.
  const counter = 'vq-components button:has-text("300 ")';
  const pageHeight = () => dravo.page.evaluate('document.documentElement.scrollHeight');
  const height = await pageHeight();
  // The page can't scroll to 100,000 and stops at its end. Going there twice would reveal a page
  // that the counter makes longer, as the second scroll would get further.
  for (const top of [0, 100_000, 100_000]) {
    await dravo.page.evaluate(`scrollTo(0, ${top})`);
    await expect.poll(async () => (await boxOf(dravo, counter)).y).toBe(460);
  }
  expect(await pageHeight()).toBe(height);
});

test('the host takes the bar of search hits away, also in view mode', async () => {
  const dravo = await open();
  await dravo.show(lines('one one', 'one'), { stayInEditMode: false });
  await dravo.query('find', { value: 'one' });
  const marks = dravo.page.locator('.vq-highlight-bar i');
  // Three hits stand on two lines, and the bar shows two marks: hits on the same line share one.
  await expect.poll(() => marks.count()).toBe(2);
  // The answer is false although the marks go, so it can't serve as a sign of success.
  expect(await dravo.exec('destroyhighlightbar')).toBe(false);
  await expect.poll(() => marks.count()).toBe(0);
});

test('the navigation bar opens the note’s links, with the graph that the host last gave', async () => {
  const dravo = await open();
  const { page } = dravo;
  // This tiny page serves as the link view and keeps the last message it got, where the test can
  // read it.
  const biDiUrl = `data:text/html,<script>onmessage = ({ data }) => { window.last = data }</script>`;
  await dravo.show(lines('one'), { biDiEnabled: true, biDiUrl, client: 'mac' });
  // The graph comes before the view is opened, so it has to be kept and handed over then.
  await dravo.exec('graph', { type: 'setup', currentNodeGuid: 'g', nodes: [1], edges: [] });
  await page.getByRole('button', { name: 'Close' }).click();
  // The first frame is the page itself, the second the link view. A message sent before that has
  // loaded would find no listener.
  await page.frames()[1].waitForLoadState();
  await page.getByRole('button', { name: 'Note Link' }).click();
  expect(await page.locator('.vq-note-link').isVisible()).toBe(true);
  await expect
    .poll(() => page.frames()[1].evaluate('window.last'))
    .toMatchObject({ name: 'loadListAndGraph', info: { nodes: [1], client: 'mac' } });
  await dravo.show(lines('two'));
  expect(await page.locator('.vq-navbar, .vq-note-link').count()).toBe(0);
});

test('the viewer zooms, drags, turns and closes', async () => {
  const dravo = await open({ viewport: { width: 1280, height: 860 }, hasTouch: true });
  const { page } = dravo;
  // The pictures are drawings in the ratio 4 to 3, so their natural sizes are known: 4000 by 3000
  // and 100 by 75.
  const picture = (hash: string, width: number) => ({
    ...{ hash, mime: 'image/png', filename: `${hash}.png`, state: 'loaded' },
    url: `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${width * 0.75}"/>`)}`,
  });
  const media = (hash: string) => `<vq-media hash="${hash}" type="image/png" width="200" />`;
  await dravo.show(lines(media('a1'), media('b2')), {
    rte: { active: false, resources: { a1: picture('a1', 4000), b2: picture('b2', 100) } },
  });
  await page.locator('vq-note img').first().click();
  await dravo.exec('fullsize', { action: 'open', bounds: { top: 0, left: 0, width: 1280, height: 860 } });
  const shown = () => boxOf(dravo, 'img[data-item]');
  const bar = page.getByRole('dialog').locator('header');
  // A height of 740 out of 3000 is 24.67 percent. The bar says 24%, as it cuts the fraction off.
  await expect.poll(async () => Math.round((await shown()).height)).toBe(740);
  expect(await bar.textContent()).toBe('a1.png-24%+');
  await page.getByRole('button', { name: 'Zoom in' }).click();
  await expect.poll(() => bar.textContent()).toBe('a1.png-43%+');
  const session = await page.context().newCDPSession(page);
  // The fingers go from 100 to 200 pixels apart, which doubles the scale. 43 turns into 87 and not
  // 86 because of the fraction that the bar leaves out.
  const fingers = (apart: number) => [0, apart].map((x, id) => ({ id, x: 500 + x, y: 400 }));
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: fingers(100) });
  await session.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: fingers(200) });
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await expect.poll(() => bar.textContent()).toBe('a1.png-87%+');
  await page.mouse.move(300, 400);
  await page.mouse.wheel(0, -2000);
  // However far the wheel turns, the picture ends at its natural width of 4000.
  await expect.poll(async () => (await shown()).width).toBe(4000);
  // Two pulls of 1000 pixels to the right bring the left edge of the picture to the window's edge,
  // and it must stop there.
  for (let pull = 0; pull < 2; pull++) {
    await page.mouse.move(100, 400);
    await page.mouse.down();
    await page.mouse.move(1100, 400);
    await page.mouse.up();
  }
  await expect.poll(async () => (await shown()).x).toBe(0);
  await page.keyboard.press('ArrowRight');
  // The small picture is shown at its own size, not blown up to fill the window.
  await expect.poll(() => bar.textContent()).toBe('b2.png-100%+');
  await page.getByRole('button', { name: 'Close' }).click();
  await expect
    .poll(async () => (await dravo.sent('fullsize')).at(-1))
    .toMatchObject({ action: 'close', sender: 'preview' });

  // A host that goes on to the next note without an answer.
  await dravo.show(lines('next'));
  // The closing was asked for but not granted with a fullsize command, so showing the next note
  // has to clear the dialog and the fixed position.
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect(await page.locator('vq-note').evaluate(field => getComputedStyle(field).position)).not.toBe('fixed');
});

test('who resizes, aligns, views or gets back a picture and writes on keeps it', async () => {
  const dravo = await open();
  const { page } = dravo;
  const url = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>')}`;
  const image = page.locator('vq-note img');
  const key = () => page.keyboard.type('ab');
  // Pairs what is done to the picture with how one writes afterwards; without a second entry, the
  // letters are typed as keys.
  const uses: [use: () => Promise<unknown>, write?: () => Promise<unknown>][] = [
    [
      async () => {
        const { x, y } = await boxOf(dravo, '.vq-imageresizer-trigger');
        await page.mouse.move(x + 4, y + 4);
        await page.mouse.down();
        await page.mouse.move(x - 30, y - 20, { steps: 3 });
        await page.mouse.up();
      },
    ],
    [() => dravo.exec('justifycenter')],
    [
      async () => {
        await page.keyboard.press('Backspace');
        await dravo.exec('undo');
      },
    ],
    // What the app puts in, too, comes behind it.
    [
      () => dravo.exec('justifycenter'),
      async () => {
        await dravo.exec('inserttext', 'a');
        await page.keyboard.type('b');
      },
    ],
    // As keyboards on glass do it.
    [
      () => dravo.exec('justifycenter'),
      async () => {
        // insertText hands over the letters without key events, so the page can't rely on keydown
        // to move the caret off the picture.
        for (const letter of 'ab') await page.keyboard.insertText(letter);
      },
    ],
    [
      async () => {
        await image.click();
        await dravo.exec('fullsize', {
          action: 'open',
          bounds: { top: 0, left: 0, width: 900, height: 700 },
        });
        await page.getByRole('button', { name: 'Close' }).click();
        await expect.poll(() => dravo.sent('fullsize')).toHaveLength(2);
        await dravo.exec('fullsize', { action: 'close' });
        // The focus returns to the note after the host has answered the closing, and keys typed
        // before that would be lost to it.
        await expect.poll(() => page.evaluate('document.activeElement.nodeName')).toBe('VQ-NOTE');
      },
    ],
  ];
  for (const [use, write = key] of uses) {
    await dravo.show(lines('<vq-media hash="a1" type="image/png" width="200" />'), {
      rte: {
        imageConfig: { resize: true, preview: true },
        resources: { a1: { hash: 'a1', mime: 'image/png', state: 'loaded', url } },
      },
    });
    await image.click();
    await use();
    await write();
    // The letters must follow the picture directly at the end of its line. Its attributes are left
    // open, since resizing and aligning may change them.
    expect(await dravo.saved()).toMatch(/<vq-media [^>]*\/>ab<\/div>$/);
  }
});

test.each([
  ['between lines', '%s'],
  ['in a table', '<table>%s</table>'],
])(
  'a picture that the app brings late leaves the line that one reads below it in its place: %s',
  async (_, around) => {
    const dravo = await open();
    const { page } = dravo;
    // As in Safari.
    await page.addStyleTag({ content: '* { overflow-anchor: none }' });
    const hash = 'a'.repeat(32);
    const rows = Array.from({ length: 60 }, (_, i) => {
      const content = `<div>line ${i}.</div>${i === 20 ? `<div><vq-media hash="${hash}" type="image/png"/></div>` : ''}`;
      return around === '%s' ? content : `<tr><td>${content}</td></tr>`;
    });
    await dravo.show(around.replace('%s', rows.join('')));
    const line = page.getByText('line 30.');
    await line.evaluate(async element => {
      // The listener is in time although it is added after the call, because scroll events are
      // sent later, with a frame.
      element.scrollIntoView();
      await new Promise(resolve => addEventListener('scroll', resolve, { once: true }));
    });
    // What one writes moves the lines, too, and stays.
    await line.click();
    for (const key of ['Home', 'Enter', 'Enter', 'Enter']) await page.keyboard.press(key);
    // Where the page came to rest is noted in the frame after.
    await page.evaluate(async () => {
      for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame);
    });
    // Measured after the three new lines, so that the comparison covers the shift by the picture
    // alone.
    const before = await line.boundingBox();
    const tall = '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="700"/>';
    const url = `data:image/svg+xml,${encodeURIComponent(tall)}`;
    await dravo.exec('resources', { action: 'update', hash, url, state: 'loaded' });
    // Without this wait the next check could pass before the picture has taken up its room.
    await expect.poll(async () => (await boxOf(dravo, 'vq-note img')).height).toBeGreaterThan(500);
    // A precision of 0 allows less than half a pixel. The browser's own scroll anchoring is off,
    // so the page itself must make up for the added height.
    await expect.poll(async () => (await line.boundingBox())?.y).toBeCloseTo(before!.y, 0);
  },
);

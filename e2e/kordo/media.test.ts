/*
 * Checks how pictures, files, recordings, videos, cards and code in a note are shown and used, and
 * that keys pressed afterwards land where a writer expects. Each test opens an editor of its own
 * in the browser that beforeAll launches, and fills it by showNote or setup. What the editor tells
 * the app is read through notifications, and the app's commands and answers go in through call.
 * Notifications add up over a test, so a wanted length counts all of that name so far. A typed
 * letter or word then shows in the saved note where the caret was.
 */
import type { Browser, Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { card, codeBlock } from './kordoBlocks.ts';
import { media, openClient, resources, showNote, tapDone } from './kordoMedia.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

/**
 * At 2000 pixels the drawing is wider than the note, so it must be made smaller to fit.
 */
const drawing = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="2000" height="1000"><rect width="2000" height="1000"/></svg>',
)}`;

test.each(['android', 'web'])(
  'a wide picture is as wide as the note on %s, and fills the window',
  async client => {
    const editor = await EditorPage.open(browser, client);
    await editor.initialize({ rte: { imageConfig: { preview: true } } });
    const hash = 'ab'.repeat(16);
    await editor.setup(
      `<vq-note><div>Before</div><vq-media hash="${hash}" type="image/svg+xml"/></vq-note>`,
      {
        resources: [{ hash, url: drawing, mime: 'image/svg+xml', state: 'loaded', metaexist: true }],
      },
    );
    const picture = editor.page.locator('#vq-note img');
    await picture.waitFor();
    const column = await editor.page.locator('#vq-note .p').first().boundingBox();
    // A precision of -1 allows a difference of less than five pixels.
    await expect.poll(async () => (await picture.boundingBox())?.width).toBeCloseTo(column!.width, -1);

    await editor.call('execCommand', 'focus');
    await picture.click();
    // On a phone a press on a picture puts the keyboard away.
    await editor.call('execCommand', 'focus');
    await editor.page.keyboard.press('Space');
    // Space merely asks the app for the full size. The dialog appears when the app answers with
    // “open” and the bounds.
    expect(await editor.notifications('fullsize')).toMatchObject([{ action: 'open', sender: 'preview' }]);
    const bounds = { top: 0, left: 0, width: 1000, height: 800 };
    await editor.call('execCommand', 'fullsize', { action: 'open', bounds });
    await editor.page.locator('dialog img').waitFor();
    await editor.page.keyboard.press('Escape');
    // Escape, too, is just a request, the second notification; the dialog leaves the page after
    // the app's “close”.
    await expect.poll(() => editor.notifications('fullsize')).toHaveLength(2);
    await editor.call('execCommand', 'fullsize', { action: 'close' });
    await editor.page.locator('dialog').waitFor({ state: 'detached' });
    await editor.page.keyboard.type('x');
    // Had the picture's preview left the wrong thing selected, the x could have replaced the text.
    expect(await editor.content()).toContain('Before');
  },
);

/**
 * For each kind: what the server sends, the sign of a failed fetch and the sign of a good one. A
 * recording counts as loaded when its length is shown, 0:01:00 for the minute of silence.
 */
const fetched = {
  picture: {
    mime: 'image/svg+xml',
    body: decodeURIComponent(drawing.replace(/^.*?,/, '')),
    failed: '.vq-media-image__broken',
    shown: '.vq-media-image img',
  },
  recording: {
    mime: 'audio/wav',
    body: Buffer.from(resources.audio.url.replace(/^.*?,/, ''), 'base64'),
    failed: '.audio-error',
    shown: '.audio-times :text("0:01:00")',
  },
  text: { mime: 'text/plain', body: 'words', failed: '.file-text.failed', shown: '.file-text.done' },
};
test.each([
  ['picture', 'the connection is back'],
  ['picture', 'it is stored'],
  ['recording', 'the connection is back'],
  ['recording', 'it is stored'],
  ['text', 'the connection is back'],
] as const)('a %s that couldn’t be fetched comes when %s', async (kind, when) => {
  const editor = await openClient(browser, 'win');
  const { page } = editor;
  const { mime, body, failed, shown } = fetched[kind];
  const url = 'http://files.example/a';
  // A request with credentials needs its exact origin in the answer, where a star won't do; a page
  // with an opaque origin sends the word null.
  const headers = { 'access-control-allow-origin': 'null', 'access-control-allow-credentials': 'true' };
  let isThere = false;
  // The route reads isThere anew at each request, so setting it later turns the failing address
  // into a working one without another route.
  await page.route(url, route =>
    isThere ? route.fulfill({ contentType: mime, body, headers }) : route.abort(),
  );
  await showNote(editor, '');
  const file = { hash: 'a'.repeat(32), mime, url, viewAsAttachment: false };
  await editor.call('execCommand', 'resources', { ...file, action: 'insert' });
  // The failure has to be on display first, or the file might come at the first attempt.
  await page.locator(failed).waitFor();
  isThere = true;
  if (when === 'it is stored') {
    // News of a finished upload is the other reason to fetch again; the connection itself didn't
    // change here.
    const news = { ...file, action: 'update', uploadstate: 'uploaded' };
    await editor.call('execCommand', 'resources', news);
  } else for (const isOffline of [true, false]) await page.context().setOffline(isOffline);
  await page.locator(shown).waitFor();
});

test.each(['Enter', 'a press elsewhere', 'a save', 'the end of the note'])(
  "a picture's address stays while it is written, and is in the note after %s",
  async end => {
    const editor = await EditorPage.open(browser, 'mac');
    const { page } = editor;
    await editor.initialize();
    const hash = 'ab'.repeat(16);
    await editor.setup(
      `<vq-note><div>Before</div><vq-media hash="${hash}" type="image/svg+xml"/></vq-note>`,
      { resources: [{ hash, url: drawing, mime: 'image/svg+xml', state: 'loaded', metaexist: true }] },
    );
    await page.locator('#vq-note img').hover();
    await page.getByRole('button', { name: 'Link' }).first().hover();
    const field = page.locator('.image-link-menu input');
    await field.click();
    await page.keyboard.type('a.example');
    // The menu was opened by hovering. The pointer leaves it and time passes, and the field must
    // stay open with what was typed.
    await page.mouse.move(5, 700, { steps: 3 });
    await page.waitForTimeout(600);
    // The host saves meanwhile, and interrupts nobody.
    await editor.content();
    // Typing goes on after the save, so the address is whole just if the save took neither the
    // focus nor the text.
    await page.keyboard.type('/b');
    let saved = '';
    if (end === 'Enter') await page.keyboard.press('Enter');
    else if (end === 'a press elsewhere') {
      // The press elsewhere goes to the title, and the word typed there must not end up in the
      // note.
      await page.locator('vq-noteheader textarea').click();
      await page.keyboard.type('title');
      expect(await editor.content()).not.toContain('title');
    } else if (end === 'the end of the note') {
      await page.evaluate(() => {
        const host = window as any;
        const { handlePageEvent } = host.noteEditor;
        // The app's handler is wrapped so that the content is read at the moment the editor
        // reports a change. What cleanup writes at the last moment is caught that way, and the
        // handler still gets each event.
        host.noteEditor.handlePageEvent = (name: string, info: string) => {
          handlePageEvent(name, info);
          if (name === 'contentChanged') host.last = host.VQ.queryCommandValue('content');
        };
      });
      await editor.call('cleanup');
      saved = await page.evaluate(() => (window as any).last);
    }
    // Just the end of the note has filled this already. For “a save”, this second reading is the
    // save that is meant.
    saved ||= await editor.content();
    // The address is stored percent-encoded in the note, so it is decoded before the comparison.
    expect(decodeURIComponent(saved)).toContain('a.example/b');
  },
);

test.each([
  ['a file is named', 'Enter'],
  ['a file is named', 'Tab'],
  ['a file is named', 'Escape'],
  ['a memo is written', 'Enter'],
  ['a memo is written', 'Tab'],
  ['a memo is written', 'Escape'],
  ['code is folded', ''],
])('after %s, the next keys are in the text: %s', async (what, key) => {
  const editor = await openClient(browser, 'win');
  const { page } = editor;
  const code = '<div style="--vq-codeblock:true;"><div>code</div></div>';
  // A code block, a file and a recording with a memo stand between the two lines, so one note
  // serves all three actions.
  await showNote(editor, code + media('pdf') + media('audio', [{ time: 10, text: 'old' }]));
  if (what === 'code is folded') {
    await page.locator('.cm-content').click();
    await page.locator('.code-block [aria-expanded]').first().click();
  } else {
    await page.getByText('a.pdf').click();
    if (what === 'a file is named') {
      await page.getByRole('button', { name: 'Rename' }).first().click();
    } else await page.getByRole('button', { name: 'Edit', exact: true }).click();
    // A menu acts a moment after the press, sooner than any hand types.
    await page.locator(':is(input, textarea):focus').waitFor();
    await page.keyboard.type('words');
    // A save while the name or memo is being written must not end the writing.
    await editor.content();
    await page.keyboard.press(key);
    const before = what === 'a file is named' ? 'a.pdf' : 'old';
    // Escape brings the old words back, matched exactly so that “words” added to them would not
    // pass. Otherwise a part is enough, as a file's name may keep its ending.
    await page.getByText(key === 'Escape' ? before : 'words', { exact: key === 'Escape' }).waitFor();
  }
  await page.keyboard.type('NEXT');
  const saved = await editor.content();
  // The keys go to the start of the line below the blocks, whichever block was used.
  expect(saved).toMatch(/>NEXTAfter</);
  // Both files are still there: the typed word didn't replace a selected block.
  expect(saved.match(/vq-media/g)).toHaveLength(2);
  expect(saved).toContain('code');
});

/**
 * Returns the action rather than doing it, so that it can stand in a table's row and get its page
 * later.
 */
const inMenu = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).click();

test.each<[string, string, string, (page: Page) => Promise<void>]>([
  [
    'writes a memo',
    media('audio', [{ time: 10, text: 'old' }]),
    '.audio-block .text',
    async page => {
      await inMenu('Edit')(page);
      await page.keyboard.type(' and new');
      await page.keyboard.press('Enter');
    },
  ],
  ['aligns a picture', media('picture'), '.vq-media-image img', inMenu('Center align')],
  ['copies a card', card('https://a.test/page'), '[type=bookmark]', inMenu('Copy')],
  [
    'says what code is',
    codeBlock('code'),
    '.code-block',
    async page => {
      await inMenu('Plain Text')(page);
      await page.getByText('Java', { exact: true }).first().click();
    },
  ],
])('who has only read a long note so far, and %s far down, writes on there', async (_, block, shown, act) => {
  const editor = await openClient(browser, 'win');
  const { page } = editor;
  const lines = Array.from({ length: 60 }, (_, i) => `<div>line ${i}</div>`).join('');
  // The first text is below something else.
  await editor.setup(`<vq-note><hr/>${lines}${block}${lines}</vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  const before = await editor.content();
  const target = page.locator(shown);
  // Each attempt turns the wheel by another 300 pixels, until the block is in the window.
  await expect
    .poll(async () => {
      await page.mouse.wheel(0, 300);
      return target.isVisible();
    })
    .toBe(true);
  await target.scrollIntoViewIfNeeded();
  await target.hover();
  await act(page);
  // A menu acts a moment after the press, sooner than any hand types.
  await page.locator(':is(#vq-note, .cm-content):focus').waitFor();
  await page.keyboard.type('NEXT');
  // NEXT must come after the last line above the block, and directly before either the code's text
  // or the first line below. The s flag lets the dot pass over newlines.
  expect(await editor.content()).toMatch(/line 59<.*>NEXT(code|line 0)/s);
  // One action may take several steps of undo, so the key is repeated until the note is as it was.
  await expect
    .poll(async () => {
      await page.keyboard.press('Control+z');
      return editor.content();
    })
    .toBe(before);
  // The page must not have jumped to its start, where the caret of someone who has not yet clicked
  // might be taken to be.
  expect(await page.evaluate(() => scrollY)).toBeGreaterThan(500);
});

test('who has pressed a button of a video’s player writes on in the note', async () => {
  const editor = await openClient(browser, 'web');
  const { page } = editor;
  // Any browser's player plays a recording, too.
  await editor.setup(`<vq-note>${media('video')}<div>After</div></vq-note>`, {
    editable: true,
    resources: [{ ...resources.video, url: resources.audio.url }],
  });
  await page.getByText('After').click();
  await page.keyboard.press('End');
  const player = page.locator('video');
  const stateOf = (name: 'readyState' | 'paused' | 'playbackRate') =>
    player.evaluate((video, state) => (video as HTMLVideoElement)[state], name);
  // A readyState of 4 means the player has enough data to play on, so its buttons will work.
  await expect.poll(() => stateOf('readyState')).toBe(4);
  const { x, y, width, height } = (await player.boundingBox())!;
  // The first press starts the player and “wa” is typed while it runs; the second stops it and
  // “rd” follows. With the s typed at the end, “After” becomes “Afterwards”.
  for (const letters of ['wa', 'rd']) {
    // The buttons are the browser's own and not in the page's markup, so they are found by their
    // distance from the player's edges.
    await page.mouse.click(x + 25, y + height - 27);
    await expect.poll(() => stateOf('paused')).toBe(letters === 'rd');
    await page.keyboard.type(letters);
  }
  // The player's menu: a higher speed. On a busy machine it may open after the keys.
  await expect
    .poll(async () => {
      // A repeated attempt opens the menu anew, and any speed other than 1 shows that the keys
      // reached it.
      await page.mouse.click(x + width - 25, y + height - 27);
      for (const key of ['Enter', 'ArrowDown', 'Enter']) await page.keyboard.press(key, { delay: 100 });
      return stateOf('playbackRate');
    })
    .not.toBe(1);
  await page.keyboard.type('s');
  expect(await editor.content()).toContain('>Afterwards<');
});

test('who moves a tablet’s mouse across a video while writing writes on', async () => {
  const editor = await openClient(browser, 'ios');
  const { page } = editor;
  await showNote(editor, media('video'));
  await page.getByText('After').click();
  await page.keyboard.press('End');
  // The pointer rests on the player without a press, which must not take the focus from the text.
  await page.locator('#vq-note video').hover();
  await page.keyboard.type('wards');
  expect(await editor.content()).toContain('>Afterwards<');
});

test.each([
  ['mac', ''],
  ['android', ''],
  ['mac', ', cut and pasted elsewhere meanwhile'],
  ['mac', ', cut and pasted elsewhere meanwhile, though the app knows it by its old reference'],
])('an edited mind map takes the place of the one that was opened on %s%s', async (client, meanwhile) => {
  const editor = await openClient(browser, client);
  const { page } = editor;
  // The map is JSON inside note markup, encoded so that it fits into a style attribute.
  const map = (word: string) =>
    encodeURIComponent(
      `<vq-note><center>${JSON.stringify({ id: 'root', name: word, children: [{ id: 'n1' }, { id: 'n2' }] })}</center></vq-note>`,
    );
  await showNote(editor, media('picture').replace('/>', ` style="--vq-marks:${map('old')};"/>`));
  const picture = page.locator('.vq-media-image img');
  // On the Mac the map is opened by a button that hovering shows, on a phone by a tap.
  if (client === 'mac') {
    await picture.hover();
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
  } else await picture.tap();
  await expect.poll(() => editor.notifications('mindmapmodule')).toHaveLength(1);
  if (meanwhile) {
    // The opened picture is what is selected, so it is cut and then pasted before “Before”: the
    // same map, now in another place.
    const cut = JSON.parse(await editor.call('execCommand', 'cut', {}));
    await page.getByText('Before').click();
    await page.keyboard.press('Home');
    const values = [{ type: 'text/html', value: cut.html }];
    await editor.call('execCommand', 'paste', { values, resources: cut.resources });
  }
  // The reference was given when the map was opened, thus before the cut and paste.
  const [{ reference }] = await editor.notifications('mindmapmodule');
  const { hash, ...edited } = resources.picture;
  // The edited map has another picture and so another hash, 7s for 6s; the old hash can't tell the
  // editor what to replace.
  const change = { ...edited, hash: hash.replaceAll('6', '7'), action: 'insert', vqml: map('new') };
  // Just the last case sends the reference back; in the others the editor has to know by itself
  // which map was opened.
  if (meanwhile.endsWith('reference')) Object.assign(change, { reference });
  await editor.call('execCommand', 'resources', [change]);
  const saved = decodeURIComponent(await editor.content());
  expect(saved).toContain('"name":"new"');
  // The new map must not stand beside the old one.
  expect(saved).not.toContain('"name":"old"');
});

test.each([
  ['a card of a page', card('https://a.test/page'), '[type=bookmark]', 1],
  [
    'a file on a drive',
    '<a style="--vq-type:baidupan;--vq-path:https://a.test/a;--vq-name:Plan">n</a>',
    '[type=baidupan]',
    1,
  ],
  ['an attachment', media('pdf'), '.resource-title', 2],
])('who opens %s and comes back writes below it', async (_, block, pressed, clickCount) => {
  const editor = await openClient(browser, 'web');
  await showNote(editor, block);
  // Cards open at one click, the attachment at two.
  await editor.page.locator(pressed).first().click({ clickCount });
  await expect.poll(() => editor.notifications('openLink')).toHaveLength(1);
  await editor.page.keyboard.type('x');
  // The x is alone in its div, so it has a new line between the block and “After”; at the start of
  // “After” it would read “xAfter”.
  expect(await editor.content()).toMatch(/(<\/a>|vq-media[^>]*>).*>x<\/div>/);
});

test.each([
  [
    'presses a card twice',
    '<a style="--vq-type:baidupan;--vq-name:Plan">n</a>',
    '[type=baidupan]',
    { clickCount: 2 },
  ],
  ['opens the browser’s menu of a picture', media('picture'), '#vq-note img', { button: 'right' }],
] as const)('who %s writes below it', async (_, block, pressed, options) => {
  const editor = await openClient(browser, 'web');
  await showNote(editor, block);
  // Neither gesture here is expected to open anything in the app, and yet the block has to end up
  // with the caret's place below it.
  await editor.page.locator(pressed).click(options);
  await editor.page.keyboard.type('x');
  expect(await editor.content()).toMatch(/(<\/a>|vq-media[^>]*>).*>x<\/div>/);
});

test.each([120, 400])('a picture %i px wide gets the address that one types after “Link”', async width => {
  const editor = await openClient(browser, 'web');
  const { page } = editor;
  await showNote(editor, media('picture').replace('/>', ` width="${width}"/>`));
  await page.locator('#vq-note img').click();
  // Other toolbars may have a “Link” too; the picture's own is the one that also has “Center
  // align”.
  const bar = page.getByRole('toolbar').filter({ has: page.getByRole('button', { name: 'Center align' }) });
  await bar.getByRole('button', { name: 'Link' }).click();
  await page.locator('.image-link-menu input:focus').waitFor();
  // Who thinks again presses once more, and has not moved the pointer.
  await page.keyboard.press('Escape');
  await page.waitForTimeout(500);
  // At 120 pixels the picture is pressed again to get its bar back; at 400 the bar is used
  // directly.
  if (width < 310) await page.locator('#vq-note img').click();
  await bar.getByRole('button', { name: 'Link' }).click();
  await page.locator('.image-link-menu input:focus').waitFor();
  await page.keyboard.type('a.test');
  await page.keyboard.press('Enter');
  await page.keyboard.type('x');
  expect(decodeURIComponent(await editor.content())).toMatch(/"link":"http:\/\/a\.test".*>x<\/div>/);
});

test('who looks at a picture on a Mac by Space', async () => {
  const editor = await openClient(browser, 'mac');
  await showNote(editor, media('picture'));
  await editor.page.locator('#vq-note img').click();
  await editor.page.keyboard.press('Space', { delay: 30 });
  // Here the app is asked for an attachmentPreview, while the tests that turn on
  // imageConfig.preview wait for a fullsize request.
  await expect.poll(() => editor.notifications('attachmentPreview')).toHaveLength(1);
  await editor.page.keyboard.type('x');
  expect(await editor.content()).toMatch(/vq-media.*>x<\/div>/);
});

test.each(['pdf', 'audio'] as const)('who saves a %s by its menu on Windows writes below it', async name => {
  const editor = await openClient(browser, 'win');
  const { page } = editor;
  await showNote(editor, media(name));
  const title = page.locator('.resource-title');
  await title.click();
  // The file is selected first, and the menu is opened on the selected file.
  await title.click({ button: 'right' });
  await page.getByRole('menuitem', { name: /^save as$/i }).click();
  // The editor doesn't save the file itself but passes the command on to the app, which is what is
  // counted here.
  await expect.poll(() => editor.notifications('menuCmd')).toHaveLength(1);
  await page.keyboard.type('x');
  expect(await editor.content()).toMatch(/vq-media.*>x<\/div>/);
});

test.each([
  ['a small picture', media('picture').replace('/>', ' width="120"/>'), 'img'],
  ['a file in a table', `<table><tr><td>${media('pdf')}</td></tr></table>`, '.file-block'],
])('who saves %s by the menu above it writes below it', async (_, block, pressed) => {
  const editor = await openClient(browser, 'win');
  const { page } = editor;
  await showNote(editor, block);
  await page.locator(`#vq-note ${pressed}`).click();
  // The exact name keeps buttons out that merely contain these words.
  await page.getByRole('button', { name: 'Save as', exact: true }).click();
  await expect.poll(() => editor.notifications('menuCmd')).toHaveLength(1);
  await page.keyboard.type('x');
  expect(await editor.content()).toMatch(/vq-media.*>x<\/div>/);
});

test('who gives a picture another size writes below it, wherever one was before', async () => {
  const editor = await openClient(browser, 'web');
  const { page } = editor;
  await showNote(editor, media('picture'));
  // The title has the focus at first, so the caret can't be below the picture by chance.
  await page.locator('vq-noteheader textarea').click();
  const picture = page.locator('#vq-note img');
  await picture.hover();
  const { x, y, width, height } = (await picture.boundingBox())!;
  await page.mouse.move(x + width, y + height);
  await page.mouse.down();
  // A move in several steps gives the page pointer events on the way, as a hand does.
  await page.mouse.move(x + width - 100, y + height, { steps: 3 });
  await page.mouse.up();
  // The width is written to the note when the drag is over, so the key waits for it.
  await expect.poll(() => editor.content()).toMatch(/vq-media[^>]* width=/);
  await page.keyboard.type('x');
  expect(await editor.content()).toMatch(/vq-media.*>x<\/div>/);
});

test.each([0.75, 1.5])(
  'at zoom %d a corner, a column and a table’s scroll bar follow the pointer',
  async zoom => {
    const editor = await openClient(browser, 'web');
    const { page } = editor;
    const cell = '<td><div>cell</div></td>';
    const wide = `<table><colgroup>${'<col style="width: 900px;"/>'.repeat(2)}</colgroup><tr>${cell}${cell}</tr></table>`;
    // The narrow table comes first and the wide one last: the column below is taken from the
    // first, the scroll bar from the last.
    await showNote(editor, `${media('picture')}<table><tr>${cell}${cell}</tr></table>${wide}`);
    await editor.call('execCommand', 'zoomscale', zoom);
    const picture = page.locator('#vq-note img');
    const width = async () => Math.round((await picture.boundingBox())!.width);
    // The picture is 500 pixels wide by itself, so 375 at zoom 0.75 and 750 at 1.5.
    await expect.poll(width).toBe(500 * zoom);
    const drag = async (x: number, y: number, by: number) => {
      await page.mouse.move(x, y);
      await page.mouse.down();
      // Both sides of the picture get smaller.
      await page.mouse.move(x + by, y + by / 2, { steps: 3 });
      await page.mouse.up();
    };
    await picture.hover();
    const corner = (await page.locator('.vq-media-image__size-handle.bottom.right').boundingBox())!;
    await drag(corner.x + corner.width / 2, corner.y + corner.height / 2, -100);
    // The pointer moves in pixels of the window: a drag of 100 must make the picture about 100
    // narrower there, 275 or 650, whatever the zoom.
    await expect.poll(async () => Math.abs((await width()) - (500 * zoom - 100))).toBeLessThan(15);

    const column = page.locator('#vq-note td').first();
    const before = (await column.boundingBox())!;
    // The right edge of the cell is the border that is dragged, and the column has to grow by the
    // 60 pixels the pointer went.
    await drag(before.x + before.width, before.y + 10, 60);
    await expect
      .poll(async () => Math.abs((await column.boundingBox())!.width - before.width - 60))
      .toBeLessThan(3);

    // Two columns of 900 pixels don't fit into the note, so this table has a scroll bar.
    const thumb = page.locator('#vq-note [class*=scrollbarThumb]').last();
    const { x, y, width: length, height } = (await thumb.boundingBox())!;
    await drag(x + length - 10, y + height / 2, 50);
    // The thumb has to stay under the pointer: 50 pixels of movement for 50 pixels of dragging.
    await expect.poll(async () => Math.abs((await thumb.boundingBox())!.x - x - 50)).toBeLessThan(3);
  },
);

test('who closes the preview of a picture by its button writes on below the picture', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  // openClient has no setting for the preview, so the editor is opened and initialized here
  // directly.
  await editor.initialize({ rte: { active: true, imageConfig: { preview: true } } });
  await showNote(editor, media('picture'));
  await page.locator('#vq-note img').click();
  await page.locator('.vq-media-image__preview-button').click();
  await expect.poll(() => editor.notifications('fullsize')).toHaveLength(1);
  await editor.call('execCommand', 'fullsize', { action: 'open' });
  // Its icon is pressed, in the middle.
  await page.getByRole('button', { name: 'Close' }).click();
  await expect.poll(() => editor.notifications('fullsize')).toHaveLength(2);
  // As with opening, the preview closes on the app's answer, and the key comes after that.
  await editor.call('execCommand', 'fullsize', { action: 'close' });
  await page.keyboard.type('x');
  expect(await editor.content()).toMatch(/vq-media.*>x<\/div>/);
});

test('the preview of a picture leaves the note as the app wants it, and is not shown in the next one', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize({ rte: { active: true, imageConfig: { preview: true } } });
  await showNote(editor, media('picture'));
  // Asks for the preview by Space. The number is the total of requests so far, those to close
  // included, so it goes 1, then 3 after a close, then 4.
  const ask = async (times: number) => {
    await page.locator('#vq-note img').click();
    await page.keyboard.press('Space');
    await expect.poll(() => editor.notifications('fullsize')).toHaveLength(times);
  };
  const answer = (action: string) => editor.call('execCommand', 'fullsize', { action });
  await ask(1);
  await answer('open');
  // The app makes the editor inactive while the preview is open. Closing the preview must not make
  // it active again.
  await editor.call('execCommand', 'active', false);
  await page.getByRole('button', { name: 'Close' }).click();
  await expect.poll(() => editor.notifications('fullsize')).toHaveLength(2);
  await answer('close');
  expect(await editor.call('queryCommandValue', 'active')).toBe('false');

  await editor.call('execCommand', 'active', true);
  await ask(3);
  await showNote(editor, media('picture'));
  // The app's answer belongs to a request from the note before, so no dialog may open over the new
  // one.
  await answer('open');
  expect(await page.locator('dialog').count()).toBe(0);
  // The stale answer must not keep the new note from asking.
  await ask(4);
});

test.each([
  ['a file', media('pdf'), '.resource-title'],
  ['a picture', media('picture'), '#vq-note img'],
  ['a card of a page', card('https://a.test/page'), '[type=bookmark]'],
])('who has only read a note, and deletes %s, takes that back by key', async (_, block, shown) => {
  const editor = await openClient(browser, 'web');
  const { page } = editor;
  await showNote(editor, block);
  // The button appears by hovering, so the note gets no click and no caret before the deletion.
  await page.locator(shown).hover();
  await page.getByRole('button', { name: /^delete$/i }).click();
  await expect.poll(() => editor.content()).not.toMatch(/vq-media|<a /);
  // The key has to reach the editor though nobody clicked into the text.
  await page.keyboard.press('Control+z');
  await page.keyboard.type('x');
  expect(await editor.content()).toMatch(/(<\/a>|vq-media[^>]*>).*>x<\/div>/);
});

test('who opens the address of a picture, and deletes that instead, writes on in the note', async () => {
  const editor = await openClient(browser, 'web');
  const { page } = editor;
  await showNote(editor, media('picture'));
  await page.getByText('After').click();
  await page.keyboard.press('End');
  await page.locator('#vq-note img').hover();
  await page.getByRole('button', { name: 'Link' }).first().click();
  await page.locator('.image-link-menu input:focus').waitFor();
  // Going back to the picture, at a place near its upper left, brings up its buttons while the
  // address field is still open.
  await page.locator('#vq-note img').hover({ position: { x: 60, y: 15 } });
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.locator('.image-link-menu').waitFor({ state: 'detached' });
  await page.keyboard.type('wards');
  // The picture is gone, and “wards” went to the end of “After”, where the caret was before the
  // field took the focus.
  expect(await editor.content()).toMatch(/>Before<[^>]*><[^>]*>Afterwards</);
});

test('who has only read a note, and ticks a box or deletes a memo, takes that back by key', async () => {
  const editor = await openClient(browser, 'web');
  const { page } = editor;
  const task = '<div><vq-todo checked="false"/>task</div>';
  await showNote(editor, task + media('audio', [{ time: 10, text: 'old' }]));
  const before = await editor.content();
  // The first round must bring back the very note it found, because the second compares with the
  // same text.
  for (const button of [page.getByRole('checkbox'), page.getByRole('listitem').getByLabel('Delete')]) {
    await button.click();
    await expect.poll(() => editor.content()).not.toBe(before);
    await page.keyboard.press('Control+z');
    expect(await editor.content()).toBe(before);
  }
});

/**
 * Puts a finger on a block, 20 pixels in from its corner, and returns the function that lifts it.
 * The finger stays down until then, so a caller can wait for what a long press sets off.
 */
async function hold({ page }: EditorPage, block: Locator): Promise<() => Promise<unknown>> {
  const { x, y } = (await block.boundingBox())!;
  const finger = await page.context().newCDPSession(page);
  // The protocol wants the list of touches still on the screen: one at the start, none at the end.
  const touch = (type: 'touchStart' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', { x: x + 20, y: y + 20 });
  return () => touch('touchEnd');
}

test.each([
  ['android', 'taps'],
  ['android', 'holds'],
  ['mac', 'right-clicks'],
])(
  'on %s the app’s menu copies and deletes the picture that one %s, and nothing of the title one wrote before',
  async (client, way) => {
    const editor = await openClient(browser, client);
    const { page } = editor;
    await showNote(editor, media('picture'));
    const title = page.locator('vq-noteheader textarea');
    // The title has the focus first, so a command that still went there would change it or copy
    // from it.
    await title.click();
    const picture = page.locator('#vq-note img');
    if (way === 'taps') await picture.tap();
    else if (way === 'right-clicks') await picture.click({ button: 'right' });
    else {
      await hold(editor, picture);
      // On a phone the editor reports a long press as openLink, which tells that the hold was long
      // enough.
      await expect.poll(() => editor.notifications('openLink')).toHaveLength(1);
    }
    // What a tap or press selects may come a moment later, so copying is repeated until it yields
    // the one file.
    await expect
      .poll(async () => JSON.parse(await editor.call('execCommand', 'copy')).resources)
      .toHaveLength(1);
    await editor.call('execCommand', 'delete');
    // The title is still whole; a deletion that went there would have taken a letter from it.
    expect(await title.inputValue()).toBe('Note');
    expect(await editor.content()).not.toContain('vq-media');
  },
);

test.each([
  ['a rule', '<hr/>', '.kordo-hr'],
  ['pasted markup', '<svg><path d="M0 0h9"></path></svg>', 'foreign-content .header'],
])('the app’s menu deletes %s that is right-clicked, and no letter', async (_, block, shown) => {
  const editor = await openClient(browser, 'mac');
  await showNote(editor, block);
  // The caret is in the text at first, so a menu that acted on the old place would take a letter
  // of “Before”.
  await editor.page.getByText('Before').click();
  await editor.page.locator(shown).click({ button: 'right' });
  await editor.call('execCommand', 'delete');
  expect(await editor.content()).toMatch(/>Before<\/div><div[^>]*>After</);
});

test.each(['android', 'ios'])(
  'a picture that is tapped before anything else on %s takes a key',
  async client => {
    const editor = await openClient(browser, client);
    await showNote(editor, media('picture'));
    await editor.page.locator('#vq-note img').tap();
    // Nothing was focused before the tap, so the tap alone must select the picture and make the
    // editor take keys.
    await editor.page.keyboard.press('Backspace');
    expect(await editor.content()).toMatch(/>Before<\/div><div[^>]*>After</);
  },
);

test('the browser cuts the selected picture that ends a note below code', async () => {
  const editor = await openClient(browser, 'web');
  const { page } = editor;
  await editor.setup(`<vq-note><div>one</div>${codeBlock('code')}${media('picture')}</vq-note>`, {
    resources: Object.values(resources),
  });
  // The code's own editor has to be there first, as its coming could change what is selected.
  await page.locator('.cm-content').waitFor();
  await page.locator('#vq-note img').click();
  // This goes through the browser's own cut event, not through the editor's cut command as the
  // app's menu does.
  await page.evaluate(() => document.execCommand('cut'));
  expect(await editor.content()).not.toContain('vq-media');
});

test.each(['title', 'text'])(
  'on a tablet’s keyboard Backspace deletes the picture that one holds after writing %s',
  async where => {
    const editor = await openClient(browser, 'android');
    const { page } = editor;
    await showNote(editor, media('picture'));
    await (where === 'title' ? page.locator('vq-noteheader textarea') : page.getByText('Before')).tap();
    const release = await hold(editor, page.locator('#vq-note img'));
    await expect.poll(() => editor.notifications('openLink')).toHaveLength(1);
    // The finger goes up just after the long press was reported, and what the release sets off by
    // a timer is awaited before the key.
    await release();
    await tapDone(page);
    await page.keyboard.press('Backspace');
    expect(await editor.content()).not.toContain('vq-media');
  },
);

test.each([
  ['a rule', '<hr/>', '.kordo-hr'],
  ['a picture', media('picture'), '#vq-note img'],
])('the app’s menu is for all that is selected around %s that is right-clicked', async (_, block, shown) => {
  const editor = await openClient(browser, 'win');
  await showNote(editor, block);
  await editor.page.getByText('Before').click();
  // The line comes first.
  for (let i = 0; i < 3; i++) await editor.page.keyboard.press('Control+a');
  // A right click inside a selection must leave it whole; if it selected just the block, “Before”
  // and “After” would survive the deletion.
  await editor.page.locator(shown).click({ button: 'right' });
  await editor.call('execCommand', 'delete');
  expect(await editor.content()).not.toMatch(/Before|After|vq-media|<hr/);
});

test('the app’s menu is for all cells that are selected around a picture that is right-clicked', async () => {
  const editor = await openClient(browser, 'mac');
  const { page } = editor;
  // The text ends one row and begins the next in its middle, so the cells make two rows of two,
  // with the picture below c1.
  const cells = `<td><div>c1</div></td><td><div>d1</div></td></tr><tr><td>${media('picture')}</td><td><div>d2</div></td>`;
  await showNote(editor, `<table><tbody><tr>${cells}</tr></tbody></table>`);
  // Dragging from the first cell to the last, across the corner, selects all four.
  await page.getByText('c1').hover();
  await page.mouse.down();
  await page.getByText('d2').hover();
  await page.mouse.up();
  await page.locator('#vq-note img').click({ button: 'right' });
  await editor.call('execCommand', 'delete');
  expect(await editor.content()).not.toMatch(/c1|d1|d2|vq-media/);
});

test.each([
  ['mac', 'by key', 'a line', '#vq-note .p'],
  ['mac', 'by key', 'a picture', '#vq-note img'],
  ['mac', 'by the app’s menu', 'a line', '#vq-note .p'],
  ['android', 'by key', 'a line', '#vq-note .p'],
])('on %s who only reads, selects all %s and right-clicks %s copies all', async (client, way, _, shown) => {
  const editor = await openClient(browser, client);
  const { page } = editor;
  await showNote(editor, media('picture'), false);
  await page.locator('#vq-note img').waitFor();
  // In a read-only note there is no caret to start from, so both ways have to select everything
  // from the outset.
  const selectAll = () =>
    way === 'by key' ? page.keyboard.press('Control+a') : editor.call('execCommand', 'selectall');
  // Once too often changes nothing.
  for (let i = 0; i < 2; i++) await selectAll();
  await page.locator(shown).first().click({ button: 'right' });
  const { plain, resources: files } = JSON.parse(await editor.call('execCommand', 'copy'));
  // The picture adds nothing to the plain text; it shows in the list of files instead.
  expect(plain).toMatch(/^Before\s+After$/);
  expect(files).toHaveLength(1);
});

test('who only reads, and right-clicks code among selected lines, copies all of them by the app’s menu', async () => {
  const editor = await openClient(browser, 'mac');
  const { page } = editor;
  await showNote(editor, codeBlock('code'), false);
  await page.locator('.cm-content').waitFor();
  // The drag starts one pixel from the left edge, before the B, so that the whole word is
  // selected.
  await page.getByText('Before').hover({ position: { x: 1, y: 8 } });
  await page.mouse.down();
  await page.getByText('After').hover();
  await page.mouse.up();
  await page.locator('.cm-content').click({ button: 'right' });
  const { plain } = JSON.parse(await editor.call('execCommand', 'copy'));
  // The right click on the code, which has an editor of its own, must not narrow the copy to the
  // code.
  expect(plain).toMatch(/^Before\s+code\s+After$/);
});

test('who only reads selects a word of code after all was selected, and all from there', async () => {
  const editor = await openClient(browser, 'mac');
  const { page } = editor;
  await showNote(editor, codeBlock('code'), false);
  await page.locator('.cm-content').waitFor();
  // The browser's own selection is read here, as that is what a reader sees and copies.
  const selected = () => page.evaluate(() => String(getSelection()).trim());
  await page.keyboard.press('Control+a');
  // This click ends the selection of everything, so the double click starts afresh.
  await page.getByText('After').click();
  await page.getByText('code', { exact: true }).dblclick();
  expect(await selected()).toBe('code');
  // From inside the code, two presses are allowed to get from the code to the whole note.
  for (let i = 0; i < 2; i++) await page.keyboard.press('Control+a');
  expect(await selected()).toMatch(/^Before\s+code\s+After$/);
});

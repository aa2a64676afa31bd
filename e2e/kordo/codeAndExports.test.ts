/*
 * Drives a real browser against the note editor to check how code is edited and how a note turns
 * into pictures, a Word document and paper. One browser is launched for all the tests, and each
 * test opens a page of its own in it. Where a test opens the page itself, the editor is
 * initialized first and then given a note as markup; only after that do commands make sense.
 * Results are read back as host notifications, as the note's saved content, or as the layout the
 * browser reports. Much of that settles late, so the tests poll for it, and a check made without
 * polling demands that the state is there at once.
 */
import { readFileSync } from 'node:fs';
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { formula } from './kordoBlocks.ts';
import { media, openClient, showNote } from './kordoMedia.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

/**
 * The JSON sits inside a style attribute delimited by double quotes, so its own quotes are written
 * as entities; a bare one would end the attribute early.
 */
const meta =
  '{&quot;title&quot;:&quot;&quot;,&quot;lang&quot;:&quot;JavaScript&quot;,&quot;theme&quot;:&quot;bespin&quot;}';
/**
 * The `\n` becomes a real line break, so the block holds two lines of code, which the caret steps
 * below count on.
 */
const code = `<div style="--vq-codeblock:true; --vq-blockId:b1; --vq-meta:${meta};">let a = 1;\nlet b = 2;</div>`;
const note = (...blocks: string[]) => `<vq-note>${blocks.join('')}</vq-note>`;

test('the code editor comes with the first note that has code, and writes into the note', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  // Listening starts before the editor is initialized, so scripts that are fetched later, on
  // demand, are all collected here.
  const scripts: string[] = [];
  page.on('request', request => request.url().endsWith('.js') && scripts.push(request.url()));
  // `readFileSync` takes only `file:` URLs, so this works because the page loads its scripts from
  // disk. The text looked for is a CodeMirror class name, a string that stays readable in a
  // bundled script.
  const hasCodeEditor = () =>
    scripts.some(address => readFileSync(new URL(address), 'utf8').includes('cm-announced'));
  await editor.initialize();
  await editor.setup(note('<div>only words</div>'));
  // Without this wait the next check could pass merely because nothing had been loaded yet.
  await expect.poll(() => editor.notifications('setupDone')).toHaveLength(1);
  expect(hasCodeEditor()).toBe(false);
  await editor.setup(note('<div>above</div>', code, '<div>below</div>'), { guid: 'n2' });
  await page.locator('.cm-line span', { hasText: 'let' }).first().waitFor();
  expect(hasCodeEditor()).toBe(true);

  // The caret walks in from the line above: ArrowDown enters the first code line, End and Enter
  // open a new line after it, and the typed `f(` gets its closing bracket from the editor, hence
  // `f()` in the content.
  await page.locator('text=above').click();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('f(');
  expect(await editor.content()).toContain('let a = 1;\nf()\nlet b = 2;</div>');
  // The first press goes from `f()` to `let b = 2;`, the second leaves the code for the start of
  // the next block, so `x` lands before `below`.
  for (let i = 0; i < 2; i++) await page.keyboard.press('ArrowDown');
  await page.keyboard.type('x');
  expect(await editor.content()).toContain('>xbelow</div>');

  const printed = page.locator('.code-printed');
  await page.locator('.cm-line').first().click();
  await editor.call('execCommand', 'printmode', true);
  await printed.waitFor();
  // While the printed copy stands in, the live editor must take no height, or the code would
  // occupy its space twice.
  expect((await page.locator('.cm-editor').boundingBox())?.height).toBe(0);
  await editor.call('execCommand', 'printmode', false);
  await printed.waitFor({ state: 'detached' });
  // Nothing is clicked in the code again after print mode, so this key works only if the caret has
  // outlived it. The click on the tools must not take the caret away either.
  await page.keyboard.press('End');
  // Between the tools.
  await page.locator('.cm-tools').click();
  await page.keyboard.type(' // on');
  expect(await editor.content()).toContain('let a = 1; // on\n');
  await page.close();
});

test('a note becomes pictures and a Word document', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize();
  // The thirty extra lines make the note tall enough for more than one picture.
  await editor.setup(
    note('<h1>Head</h1>', code, ...Array(30).fill('<div>Some words for the pictures</div>')),
  );
  // The double click selects a word, and the blur makes the editor draw that selection itself. It
  // must turn transparent once the snapshot starts, or it would show in the pictures.
  await page.getByText('Some words').first().dblclick();
  await editor.call('execCommand', 'blur');
  const selected = page.locator('#vq-note .virtual-selection');
  await selected.waitFor();
  await editor.call('execCommand', 'snapshotStart', { title: 'Title' });
  await expect.poll(() => editor.notifications('snapshotReady')).toHaveLength(1);
  expect(await selected.evaluate(word => getComputedStyle(word).backgroundColor)).toBe('rgba(0, 0, 0, 0)');
  const [{ success, height }] = await editor.notifications('snapshotReady');
  expect([success, height > 800]).toEqual([true, true]);
  await editor.call('execCommand', 'snapshot');
  // One command delivers several pictures, each with its own notification. Waiting for a later
  // page first also ensures that `pages[0]` exists in the next poll.
  await expect
    .poll(async () => (await editor.notifications('snapshotData')).at(-1)?.pageIndex, { timeout: 20_000 })
    .toBeGreaterThan(1);
  await expect
    .poll(
      async () => {
        // Finished means that as many pages have arrived as the first one announced, and that each
        // succeeded.
        const pages = await editor.notifications('snapshotData');
        return pages.every(page => page.success) && pages.length === pages[0].pageTotal;
      },
      { timeout: 20_000 },
    )
    .toBe(true);
  await editor.call('execCommand', 'snapshotFinish');
  expect(await page.evaluate(() => document.body.className)).not.toMatch(/snapshotShare|printMode/);

  // The answer is a JSON string whose `parts` are keyed by their path in the Word file. The
  // pattern wants the keyword's highlight colour within 80 characters before `let`, so the colour
  // belongs to that run of text.
  const { parts } = JSON.parse(await editor.call('execCommand', 'exportWord'));
  expect(parts['word/document.xml']).toMatch(/<w:color w:val="770088"\/>.{0,80}>let</);
  await page.close();
});

test('a picture that is selected is printed without its tools and frame', async () => {
  const editor = await openClient(browser, 'mac');
  const { page } = editor;
  await showNote(editor, media('picture'));
  await page.locator('.vq-media-image__image').click();
  const tools = ['.hoverMenu', '.vq-media-image__size-frame'].map(part => page.locator(`vq-note ${part}`));
  // The tools must be seen first: waiting for `hidden` also succeeds for an element that never
  // appeared.
  for (const each of tools) await each.waitFor();
  await editor.call('execCommand', 'printmode', true);
  for (const each of tools) await each.waitFor({ state: 'hidden' });
  await editor.call('execCommand', 'printmode', false);
  for (const each of tools) await each.waitFor();
  await page.close();
});

/**
 * Eight columns of 150px make 1200px, far more than an A4 sheet offers, and thirty rows give it
 * height.
 */
const wideTable = (attributes: string) => {
  const columns = '<col style="width: 150px;"/>'.repeat(8);
  const row = `<tr>${'<td><div>cell</div></td>'.repeat(8)}</tr>`;
  return `<table ${attributes}><colgroup>${columns}</colgroup><tbody>${row.repeat(30)}</tbody></table>`;
};

test.each([
  ['thirty lines', '<div>Some words on paper</div>'.repeat(29)],
  ['a wide table, whole', wideTable('')],
  ['a table as wide as the window', wideTable('style="--vq-fitwindow:true;"')],
])('a sheet of paper takes %s, however wide the window is', async (_, blocks) => {
  // The window is much wider than the paper, so a layout measured on the window would not fit the
  // sheet.
  const editor = await EditorPage.open(browser, 'mac', { viewport: { width: 1600, height: 900 } });
  const { page } = editor;
  await editor.initialize();
  await editor.setup(note(blocks, '<div>below</div>'));
  await editor.call('execCommand', 'printmode', true);
  const left = (selector: string) => page.locator(selector).evaluate(box => box.getBoundingClientRect().left);
  // Print mode moves the table to the text's left edge, and the PDF must wait for that. The case
  // with plain lines has no table, and the locator would wait for one in vain.
  if (blocks.includes('<table'))
    await expect.poll(() => left('vq-note table')).toBeCloseTo(await left('text=below'), 0);
  const paper = await page.pdf({ format: 'A4', margin: { top: 40, right: 40, bottom: 40, left: 40 } });
  // Read as latin1, each byte of the PDF becomes one character, so the page objects can be
  // counted. The `\b` keeps `/Type /Pages`, the page tree, out of the count.
  expect(paper.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1);
  await page.close();
});

// A wider one would make the browser shrink all of the note.
test.each([
  ['ios', 390, 350],
  ['mac', 1600, 760],
])('%s prints a wide table as wide as the paper, and draws it as wide as the note', async (...row) => {
  const [client, window, shown] = row;
  const editor = await EditorPage.open(browser, client, { viewport: { width: window, height: 800 } });
  const { page } = editor;
  await editor.initialize();
  await editor.setup(note(wideTable('')));
  await editor.call('execCommand', 'printmode', true);
  const width = () => page.locator('vq-note table').evaluate(table => table.getBoundingClientRect().width);
  // A precision of -1 allows a difference of less than 5px, so 350 accepts anything between 345
  // and 355.
  await expect.poll(width).toBeCloseTo(shown, -1);
  await page.emulateMedia({ media: 'print' });
  // Both clients must reach the same width here, though their windows differ by more than a
  // thousand pixels. It is read once, so the print styles alone have to bring it about.
  expect(await width()).toBeCloseTo(680, -1);
  await page.close();
});

test('no page break cuts a tall picture', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize();
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="1600"/>';
  await editor.setup(note(`<img src="data:image/svg+xml,${encodeURIComponent(svg)}"/>`));
  const height = () => page.locator('vq-note img').evaluate(picture => picture.clientHeight);
  // An image that hasn't loaded is low as well and would pass the check below, so its full height
  // is awaited first.
  await expect.poll(height).toBe(1600);
  await page.emulateMedia({ media: 'print' });
  expect(await height()).toBeLessThan(800);
  await page.close();
});

test("the browser's own print command prints what is folded, too, dark on white, and leaves the note as it was", async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(note('<h2 style="--vq-opened:0;">Head</h2><div>folded</div>'));
  const folded = page.getByText('folded');
  await folded.waitFor({ state: 'hidden' });
  await editor.call('execCommand', 'darkmode', true);
  // The page is in its printing state only during `page.pdf()`, so the listener notes what it sees
  // in the title, where the test can read it afterwards: whether the folded line is visible, and
  // its colour.
  await folded.evaluate(line =>
    addEventListener('beforeprint', () => {
      document.title = `${line.checkVisibility()} ${getComputedStyle(line).color}`;
    }),
  );
  await page.pdf();
  expect(await page.title()).toBe('true rgb(51, 51, 51)');
  await folded.waitFor({ state: 'hidden' });
  expect(await page.locator('html').getAttribute('data-theme')).toBe('dark');
  await page.close();
});

test('a formula that is wider than the window is whole on paper and in pictures', async () => {
  const editor = await openClient(browser, 'ios');
  await showNote(editor, formula(Array(30).fill('x').join('+')));
  const shown = editor.page.locator('vq-mathblock');
  const missing = () => shown.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth);
  // Thirty terms joined by plus signs overflow the window; this proves it, so that the zero after
  // print mode means something.
  await expect.poll(missing).toBeGreaterThan(100);
  await editor.call('execCommand', 'printmode', true);
  expect(await missing()).toBe(0);
  await editor.page.close();
});

test('the browser’s own print command begins a table that is as wide as the window on the paper', async () => {
  const editor = await EditorPage.open(browser, 'mac', { viewport: { width: 1600, height: 900 } });
  const { page } = editor;
  await editor.initialize();
  await editor.setup(note(wideTable('style="--vq-fitwindow:true;"')));
  const table = page.locator('vq-note table');
  const left = () => table.evaluate(box => box.getBoundingClientRect().left);
  await expect.poll(left).toBeLessThan(300);
  await page.emulateMedia({ media: 'print' });
  // A negative left edge would put the start of the table off the paper.
  await expect.poll(left).toBeGreaterThanOrEqual(0);
  await page.close();
});

test('print mode that comes in one go with the note draws the cards far below the window', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const file = `<vq-media type="text/plain" hash="${'a'.repeat(32)}"/>`;
  // All three calls run in one task, so the browser can't draw between them. Separate calls
  // through `EditorPage` would give it the time to do so. The card follows a hundred lines, well
  // outside the window.
  await editor.page.evaluate(
    vqml => {
      const page = window as unknown as { VQ: Record<string, (...values: unknown[]) => unknown> };
      page.VQ.initializeKordo({ rte: { locale: 'en' }, env: { client: 'mac' }, user: { userID: '1' } });
      page.VQ.setup({ guid: 'n1', title: 'Note', contentClass: '', source: '', vqml });
      page.VQ.execCommand('printmode', true);
    },
    `<vq-note>${'<div>line</div>'.repeat(100)}${file}</vq-note>`,
  );
  await expect.poll(() => editor.page.locator('.vq-media-resource').count()).toBe(1);
  await editor.page.close();
});

test('long code that the host pastes leaves the caret in sight', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(note(code), { editable: true });
  await page.locator('.cm-line').first().click();
  const lines = Array.from({ length: 150 }, (_, i) => `line ${i}`);
  await editor.call('execCommand', 'paste', { type: 'plain', value: lines.join('\n') });
  // `NaN` is not less than 800, so a caret that has no box keeps the poll going instead of
  // passing.
  await expect
    .poll(async () => (await page.locator('.cm-cursor-primary').boundingBox())?.y ?? Number.NaN)
    .toBeLessThan(800);
  await page.close();
});

test('who leaves code by a key while the pointer is held there stays where the key has led', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(note('<div>above</div>', code, '<div>below</div>'));
  await page.locator('.cm-line').first().hover();
  await page.mouse.down();
  // The second time all of the note is meant.
  for (let i = 0; i < 2; i++) await page.keyboard.press('ControlOrMeta+a');
  // The button is still down, so these moves look like a drag that began in the code. They must
  // not replace the selection of the whole note, which the typed `x` then overwrites, leaving a
  // single block.
  await page.mouse.move(300, 300, { steps: 3 });
  await page.mouse.up();
  await page.keyboard.type('x');
  expect(await editor.content()).toMatch(/<vq-note><div[^>]*>x<\/div><\/vq-note>$/);
  await page.close();
});

/*
 * Works the toolbar with mouse and keyboard and compares the markup that the note then reports.
 * The first two tests use an editor page of its own, while the last builds a parent page around
 * the editor, whose toolbar then stands outside the frame. A toolbar control acts on the caret or
 * selection in the note, so the tests place that first, and typing straight after a control shows
 * whether the focus went back.
 */
import path from 'node:path';
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

test('the toolbar follows the caret, folds what does not fit, and gives the focus back', async () => {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  await editor.setup('<vq-note><h1>Heading</h1><div>Text</div></vq-note>');
  const { page } = editor;
  // A locator is resolved at each use, so this one constant follows the button while its label
  // changes.
  const style = page.getByRole('button', { name: 'Text style' });
  await page.locator('#vq-note h1').click();
  await expect.poll(() => style.innerText()).toBe('Heading 1');
  await page.locator('#vq-note .p').click();
  await expect.poll(() => style.innerText()).toBe('Normal');
  await style.click();
  await page.getByRole('menuitemradio', { name: 'Heading 2' }).click();
  // Nothing is clicked between the menu and the typing, so the letters reach the new heading only
  // if the focus has returned to the note.
  await page.keyboard.type('New ');
  expect(await editor.content()).toMatch(/<h2[^>]*>.*New /);

  // At this width the Image button no longer fits and has to be found in the submenu of More.
  await page.setViewportSize({ width: 500, height: 700 });
  await page.getByRole('button', { name: 'More' }).click();
  await page.locator('#more-submenu-container').getByRole('button', { name: 'Image' }).waitFor();
  // By keyboard alone: along the toolbar, and back to the caret.
  await page.setViewportSize({ width: 1500, height: 700 });
  // End goes to the last control, ArrowLeft to the one before it, and Enter presses that one. The
  // rule in the expected markup shows that it inserts the divider.
  await page.getByRole('button', { name: 'Insert block' }).focus();
  await page.keyboard.press('End');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Enter');
  await page.keyboard.type('after the divider');
  expect(await editor.content()).toMatch(/New <\/h2><hr \/>.*after the divider/);
});

/**
 * Cuts what stands before the note and drops styles that are empty, hold just a zero margin or
 * begin with other-props, so that a plain paragraph compares as a bare div. Styles go first,
 * because the last pattern matches a vq-note tag only when it has no attributes left.
 */
const body = (markup: string) =>
  markup
    .slice(markup.indexOf('<vq-note'))
    .replace(/ style="(margin-left:0px;|other-props:[^"]*)?"/g, '')
    .replace(/<\/?vq-note>/g, '');

test('each control of the toolbar does what it says to the selected text', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  page.setDefaultTimeout(3000);
  await page.setViewportSize({ width: 1300, height: 800 });
  await editor.initialize();
  const toolbar = page.locator('#topmenu-container');
  // An empty entry means that the button acts by itself; otherwise the entry is the menu item to
  // click after it.
  const controls: [name: string, entry: string, expected: string][] = [
    ['Bold', '', '<div><b>Hello</b></div>'],
    ['Italic', '', '<div><i>Hello</i></div>'],
    ['Underline', '', '<div><u>Hello</u></div>'],
    ['Strikethrough', '', '<div><s>Hello</s></div>'],
    ['Inline code', '', '<div><code style="-vq-code: true">Hello</code></div>'],
    ['Text color', '', '<div><span style="color: #FF0000;">Hello</span></div>'],
    ['Highlight', '', '<div><span style="background-color: #FFF199;">Hello</span></div>'],
    ['Checkbox', '', '<div><vq-todo checked="false" />Hello</div>'],
    ['Font size', '24', '<div><span style="font-size: 24px;">Hello</span></div>'],
    ['Text style', 'Heading 3', '<h3>Hello</h3>'],
    ['Bulleted list', 'Numbered list', '<ol><li><div>Hello</div></li></ol>'],
    [
      'Alignment',
      'Center align',
      '<div style="text-align:center;text-align-last:center;margin-left:0px;">Hello</div>',
    ],
    ['Indentation', 'Increase indent', '<div style="margin-left:30px;">Hello</div>'],
  ];
  // Results are gathered and compared as a whole, so one wrong markup does not keep the later
  // controls from being tried.
  const results: typeof controls = [];
  for (const [name, entry] of controls) {
    await editor.setup('<vq-note><div>Hello</div></vq-note>');
    // A double click selects the word. It aims near the start of the line, since the middle of a
    // wide paragraph would lie to the right of 'Hello'.
    await page.locator('#vq-note .p').dblclick({ position: { x: 10, y: 10 } });
    await toolbar.getByRole('button', { name, exact: true }).first().click();
    if (entry) await toolbar.getByRole('menu').getByText(entry, { exact: true }).click();
    results.push([name, entry, body(await editor.content())]);
  }
  expect(results).toEqual(controls);

  // Undo and Redo below work on the history of this one note, so it is not set up again between
  // the steps.
  await editor.setup('<vq-note><div><b><i>Hello</i></b></div></vq-note>');
  await page.locator('#vq-note .p').dblclick({ position: { x: 10, y: 10 } });
  await toolbar.getByRole('button', { name: 'Clear formatting' }).click();
  expect(body(await editor.content())).toBe('<div>Hello</div>');
  await toolbar.getByRole('button', { name: 'Undo' }).click();
  expect(body(await editor.content())).toContain('<i>');
  await toolbar.getByRole('button', { name: 'Redo' }).click();
  expect(body(await editor.content())).toBe('<div>Hello</div>');
});

test('a media page shows the toolbar of the editor that it frames', async () => {
  const page = await browser.newPage();
  // The parent has no script of its own, so whatever toolbar appears in it was put there by the
  // framed editor.
  const media = `<!doctype html><body class="multi-media-carrier-page">
    <div id="top-menu-container" style="height: 48px"></div><p>Recording</p>
    <iframe src="telvaro-mac/kordo-mac.html" width="900" height="500"></iframe>`;
  // No such host is needed, as each request is answered here. The root path gives the parent page,
  // and '/telvaro-mac/kordo-mac.html' is read as kordo-mac.html from the build folder. Both share
  // one origin, which lets the frame reach into its parent.
  await page.route('http://pages.test/**', route => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/') return route.fulfill({ contentType: 'text/html', body: media });
    return route.fulfill({
      path: path.join(process.env.DIST ?? 'dist', pathname.replace('/telvaro-mac', '')),
    });
  });
  await page.goto('http://pages.test/');
  // Frame 0 is the parent itself, so 1 is the editor.
  await page.frames()[1].evaluate(() => {
    const page = window as any;
    page.VQ.initializeKordo({ rte: { locale: 'en' }, env: { client: 'mac' }, user: {} });
    page.VQ.setup({ guid: 'n1', title: 'Note', vqml: '<vq-note><div>Hello</div></vq-note>' });
  });
  const text = page.frameLocator('iframe').locator('#vq-note .p');
  await text.dblclick({ position: { x: 10, y: 10 } });
  // A role lookup on the page does not enter frames, so this finds only a toolbar in the parent.
  const toolbar = page.getByRole('toolbar').first();
  await toolbar.getByRole('button', { name: 'Bold' }).click();
  expect(await text.locator('b, strong').innerText()).toBe('Hello');

  // It looks there as it does in the editor.
  await expect.poll(() => toolbar.evaluate(element => getComputedStyle(element).display)).toBe('flex');
  // The parent's markup holds no symbols, so these icons must have been brought over from the
  // editor.
  await expect.poll(() => page.locator('#editor-svg symbol').count()).toBeGreaterThan(20);
  await toolbar.getByRole('button', { name: 'Alignment' }).click();
  await toolbar.getByRole('menu').waitFor();
  // Pointer events do not cross a frame's border, so the menu has to close for a press in the
  // editor and, below, for one in the parent.
  await text.click();
  await toolbar.getByRole('menu').waitFor({ state: 'detached' });
  await toolbar.getByRole('button', { name: 'Alignment' }).click();
  await page.getByText('Recording').click();
  await toolbar.getByRole('menu').waitFor({ state: 'detached' });
});

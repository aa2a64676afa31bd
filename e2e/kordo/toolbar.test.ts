/*
 * Drives the built editor in a real browser and checks what its toolbar, menus and popovers do to
 * a note, first with the editor alone and then inside a media page that frames it. The tests share
 * one browser. Editor tests run open, initialize and setup, act with mouse and keyboard, and
 * compare the markup that content() gives back. Media page tests load built pages through served
 * and servedMediaPage and reach the window's VQ object with call. Where an effect may arrive late
 * the tests poll; a plain expect demands that the effect is there at once.
 */
import path from 'node:path';
import type { Browser, Frame, Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { media, showNote } from './kordoMedia.ts';

/**
 * Filled by beforeAll, so served and the tests may use it, but nothing may read it while the
 * module loads.
 */
let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
// Returns the promise of close(), so the run waits until the browser is gone. The pages that
// served opens are not closed one by one; they end here.
afterAll(() => browser.close());

test('the toolbar follows the caret, folds what does not fit, and gives the focus back', async () => {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  await editor.setup('<vq-note><h1>Heading</h1><div>Text</div></vq-note>');
  const { page } = editor;
  const style = page.getByRole('button', { name: 'Text style' });
  await page.locator('#vq-note h1').click();
  await expect.poll(() => style.innerText()).toBe('Heading 1');
  await page.locator('#vq-note .p').click();
  await expect.poll(() => style.innerText()).toBe('Normal');
  await style.click();
  await page.getByRole('menuitemradio', { name: 'Heading 2' }).click();
  await page.keyboard.type('New ');
  // The typed text follows the choice from the menu without a click into the note, so a match
  // shows that the menu gave the focus back and that the caret's line became the heading. There is
  // no polling: content() has to include keys typed just before.
  expect(await editor.content()).toMatch(/<h2[^>]*>.*New /);

  // At 500 pixels the toolbar has no room for some tools, among them Image, and these move into
  // the panel behind More. The test depends on Image being one of the folded tools at this width.
  await page.setViewportSize({ width: 500, height: 700 });
  await page.getByRole('button', { name: 'More' }).click();
  const rest = page.locator('#more-submenu-container');
  await rest.getByRole('button', { name: 'Image' }).waitFor();
  await page.getByRole('button', { name: 'More' }).press('Enter');
  await rest.waitFor({ state: 'detached' });
  // Closing the panel has to put the focus into the note. Opening it by keyboard, as the next
  // lines do, has to put the focus on a button inside the panel instead.
  await page.locator('#vq-note:focus').waitFor();
  await page.getByRole('button', { name: 'More' }).press('Enter');
  await rest.locator('button:focus').waitFor();
  // By keyboard alone: along the toolbar, and back to the caret.
  await page.setViewportSize({ width: 1500, height: 700 });
  // Nobody closes the panel here: it has to vanish by itself once the window is wide enough for
  // its tools.
  await rest.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Insert block' }).focus();
  // End goes to the last tool and ArrowLeft to the one before it, which Enter then presses. The
  // expected rule after the heading ties this test to the order of the tools: a new tool at the
  // end of the toolbar changes what gets inserted.
  await page.keyboard.press('End');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Enter');
  await page.keyboard.type('after the divider');
  expect(await editor.content()).toMatch(/New <\/h2><hr \/>.*after the divider/);
  await page.getByRole('button', { name: 'Insert block' }).focus();
  await page.keyboard.press('Enter');
  await page.getByRole('option').first().waitFor();
  // One step down from the option chosen at first, then Enter. The pattern below wants a tag
  // between the old text and the new, so the picked option must open a block of its own rather
  // than go on in the line.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.keyboard.type('in a new block');
  expect(await editor.content()).toMatch(/after the divider<.*in a new block/);
  // Who only looks into a menu goes on with Tab.
  await style.focus();
  await page.keyboard.press('Enter');
  // The and() asks for one element that is both the Heading 1 choice and focused. Without this
  // wait Tab could be pressed before the focus has reached the menu, and would then test something
  // else.
  await page.getByRole('menuitemradio', { name: 'Heading 1' }).and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.type(', too');
  expect(await editor.content()).toContain('in a new block, too');
  expect(await page.getByRole('menu').count()).toBe(0);
});

test('the toolbar makes a heading of the line at the caret, where a recording stood that was folded', async () => {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  // Twelve marks with the times 0 to 11 and the same text, which give the recording a list that
  // can be folded.
  const marks = Array.from({ length: 12 }, (_, time) => ({ time, text: 'memo' }));
  await showNote(editor, media('audio', marks));
  const { page } = editor;
  await page.locator('.audio-marks .fold').click();
  // Folding is reported to the host as a changed attachment. Waiting for exactly one such report
  // makes sure the fold has been carried out before the caret moves and the line above gets a
  // successor.
  await expect.poll(() => editor.notifications('attachmentStatusChanged')).toHaveLength(1);
  await page.getByText('Before').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('new');
  await page.getByRole('button', { name: 'Text style' }).click();
  await page.getByRole('menuitemradio', { name: 'Heading 2' }).click();
  await expect.poll(() => editor.content()).toMatch(/<h2[^>]*>.*new/);
});

/**
 * Reduces saved markup to what the tests compare. Text before the note is cut off, and a style
 * goes only if it is empty, is just the zero margin, or starts with other-props. So <vq-note
 * style="other-props:x"><div style="margin-left:0px;">Hello</div></vq-note> becomes
 * <div>Hello</div>, while a zero margin after other declarations stays, as the Alignment case
 * expects. Styles must go before the note's tags, because the last pattern matches only tags
 * without attributes.
 */
const body = (markup: string) =>
  markup
    .slice(markup.indexOf('<vq-note'))
    .replace(/ style="(margin-left:0px;|other-props:[^"]*)?"/g, '')
    .replace(/<\/?vq-note>/g, '');

test('each control of the toolbar does what it says to the selected text', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  // A control that is missing or covered should fail after three seconds, not after Playwright's
  // much longer default, as many controls are tried in one test.
  page.setDefaultTimeout(3000);
  await page.setViewportSize({ width: 1300, height: 800 });
  await editor.initialize();
  const toolbar = page.locator('#topmenu-container');
  // An empty entry means that pressing the button is enough; otherwise entry is the text to pick
  // from the menu that the button opens. The expected markup is written as body leaves it, not as
  // the editor saves it.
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
  // Has the same shape as controls, so a single comparison after the loop reports the wrong
  // results together instead of stopping at the first one.
  const results: typeof controls = [];
  for (const [name, entry] of controls) {
    // A fresh note for each control keeps the formats from piling up. The double click aims near
    // the left edge because the line can be far wider than its word, and a press in the middle
    // would miss Hello.
    await editor.setup('<vq-note><div>Hello</div></vq-note>');
    await page.locator('#vq-note .p').dblclick({ position: { x: 10, y: 10 } });
    // The name is matched exactly because Playwright otherwise accepts any longer name that
    // contains it.
    await toolbar.getByRole('button', { name, exact: true }).first().click();
    if (entry) await toolbar.getByRole('menu').getByText(entry, { exact: true }).click();
    results.push([name, entry, body(await editor.content())]);
  }
  expect(results).toEqual(controls);

  // Two formats lie on the word, so clearing has to remove both in one step. A single Undo brings
  // them back and a single Redo removes them again.
  await editor.setup('<vq-note><div><b><i>Hello</i></b></div></vq-note>');
  await page.locator('#vq-note .p').dblclick({ position: { x: 10, y: 10 } });
  await toolbar.getByRole('button', { name: 'Clear formatting' }).click();
  expect(body(await editor.content())).toBe('<div>Hello</div>');
  await toolbar.getByRole('button', { name: 'Undo' }).click();
  expect(body(await editor.content())).toContain('<i>');
  await toolbar.getByRole('button', { name: 'Redo' }).click();
  expect(body(await editor.content())).toBe('<div>Hello</div>');
});

test('by keyboard one picks a table’s size', async () => {
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 1500, height: 800 } });
  const { page } = editor;
  await editor.initialize();
  await editor.setup('<vq-note><div>one</div></vq-note>');
  await page.getByText('one').click();
  await page.locator('#topmenu-container [data-submenu=table]').first().focus();
  await page.keyboard.press('Enter');
  await page.getByRole('menu').locator('button:focus').waitFor();
  // The focus starts on the first cell of the size grid. Two steps down and one to the right reach
  // the third row and second column, so Enter has to insert 3 rows with 2 cells, which makes the 6
  // cells counted below.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowRight', 'Enter']) await page.keyboard.press(key);
  await expect.poll(() => page.locator('#vq-note tr').count()).toBe(3);
  expect(await page.locator('#vq-note td').count()).toBe(6);
});

test('in high contrast one sees which tools are on, a menu’s edge and the colours in it', async () => {
  const editor = await EditorPage.open(browser, 'win', { forcedColors: 'active' });
  const { page } = editor;
  await editor.initialize();
  await editor.setup('<vq-note><div><b>one</b></div></vq-note>');
  // Reads the computed outline. With forced colours the browser replaces the page's own
  // backgrounds, so a tool that is on, or the border of a menu, has to show by an outline.
  const edge = (of: Locator) => of.evaluate(element => getComputedStyle(element).outlineStyle);
  await page.getByText('one').click();
  await expect.poll(() => edge(page.getByRole('button', { name: 'Bold' }))).toBe('solid');
  await page.locator('#topmenu-container [data-submenu=color]').click();
  const menu = page.getByRole('menu');
  expect(await edge(menu)).toBe('solid');
  const colours = menu
    .getByRole('menuitemradio')
    .evaluateAll(all => all.map(choice => getComputedStyle(choice).backgroundColor));
  // Under forced colours the choices would get the same background unless they are exempt from it.
  // More than five different values show that the colours to pick from can still be told apart.
  expect(new Set(await colours).size).toBeGreaterThan(5);
});

test('a copied format is given to what one selects right after the press, also in the line above', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize();
  const painter = page.locator('#topmenu-container').getByRole('button', { name: 'Format painter' }).first();
  // The double press has to come last: the check after the loop paints another word without
  // touching the painter again, and relies on the state that the second round leaves behind.
  for (const presses of [1, 2]) {
    await editor.setup('<vq-note><div>one</div><div>two</div><div><b>bold</b></div></vq-note>');
    await page.getByText('bold').dblclick();
    // The second toolbar comes with the selection. Waiting for it means that the painter is
    // pressed while that bar stands, with the bold word selected.
    await page.locator('[role=toolbar]:not(#topmenu-container)').waitFor();
    await painter.click({ clickCount: presses });
    await page.getByText('two').dblclick();
    await expect.poll(() => editor.content()).toContain('<b>two</b>');
  }
  // After two presses it goes on painting.
  await page.getByText('one').dblclick();
  await expect.poll(() => editor.content()).toContain('<b>one</b>');
});

test.each(['one two', 'one'])(
  'a copied format is given to a whole line that three clicks select: %s',
  async line => {
    const editor = await EditorPage.open(browser, 'mac');
    const { page } = editor;
    await editor.initialize();
    await editor.setup(`<vq-note><div><b>bold</b></div><div>${line}</div></vq-note>`);
    await page.getByText('bold').dblclick();
    await editor.call('execCommand', 'formatpainter', 'onetimeformat');
    // Three clicks pass through a double click, which selects a word, before the line is selected.
    // A format that is used up on the word would leave "two" of "one two" plain, but the whole
    // line is expected in bold. With the line "one" the second click already selects everything,
    // so the third brings no larger selection.
    await page.getByText(line).click({ clickCount: 3, delay: 20 });
    await expect.poll(() => editor.content()).toContain(`<b>${line}</b>`);
  },
);

test('who writes over a word right after it was painted writes in the copied format', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize();
  await editor.setup('<vq-note><div><b>bold</b></div><div>one two</div></vq-note>');
  await page.getByText('bold').dblclick();
  await editor.call('execCommand', 'formatpainter', 'onetimeformat');
  // The press at x 5 hits the first word, so "one" is selected and painted while " two" stays
  // plain. Typing replaces the selection at once, and the new letters must keep the bold that the
  // painter has just given.
  await page.getByText('one two').dblclick({ position: { x: 5, y: 10 } });
  await page.keyboard.type('new');
  await expect.poll(() => editor.content()).toContain('<b>new</b> two');
});

test('Undo hears of a press right after the first letter', async () => {
  const editor = await EditorPage.open(browser, 'win');
  const { page } = editor;
  await editor.initialize();
  await editor.setup('<vq-note><div>one</div></vq-note>');
  // The place of the button is measured beforehand so that nothing comes between the letter and
  // the press. A locator's click would wait for the button to become enabled and so hide a toolbar
  // that learns too late that there is something to undo; the mouse presses straight away.
  const undo = (await page.getByRole('button', { name: 'Undo' }).boundingBox())!;
  await page.getByText('one').click();
  await page.keyboard.type('!');
  await page.mouse.click(undo.x + undo.width / 2, undo.y + undo.height / 2);
  expect(await editor.content()).not.toContain('!</div>');
});

test('with several lines selected the first is converted, or all become a list, and a typed line spacing counts', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await page.setViewportSize({ width: 1400, height: 800 });
  await editor.initialize();
  await editor.setup('<vq-note><div>One</div><div>Two</div><div>Three</div></vq-note>');
  const toolbar = page.locator('#topmenu-container');
  await page.getByText('One').click();
  // With everything selected, a heading is given to the first line alone, unlike a list, which
  // takes in all selected lines further down.
  await editor.call('execCommand', 'selectall');
  await toolbar.getByRole('button', { name: 'Text style' }).click();
  await toolbar.getByText('Heading 1').click();
  expect(body(await editor.content())).toBe('<h1>One</h1><div>Two</div><div>Three</div>');
  // Positions count a step for each letter and for each edge of a block. One has its letters from
  // 1 to 4 and Two from 6 to 9, so 2 lies after the O and 8 after "Tw". Both lines are selected in
  // part and must be converted whole, while Three stays as it is.
  await editor.call('execCommand', 'selection', { anchor: 2, head: 8, type: 'text' });
  const list = async (kind: string) => {
    await toolbar.getByRole('button', { name: 'Bulleted list' }).click();
    await toolbar.getByRole('menuitemradio', { name: kind }).click();
    return body(await editor.content());
  };
  expect(await list('Numbered list')).toMatch(/^<ol><li>.*One.*<li>.*Two.*<\/ol><div>Three/);
  // The note begins with a list now.
  await editor.call('execCommand', 'selectall');
  // Two lines are already numbered and the third is not. Choosing the same kind for such a mixture
  // has to bring the third into the one list, not take the numbers off the others.
  expect(await list('Numbered list')).toMatch(/^<ol><li>.*One.*<li>.*Two.*<li>.*Three.*<\/ol>$/);
  expect(await list('To-do list')).toMatch(/^<ul.*One.*<li.*Two.*<li.*Three.*<\/ul>$/);
  // Now all three lines have the chosen kind, and choosing it again takes the list off. The plain
  // lines also show that the heading from the start did not come back.
  expect(await list('To-do list')).toBe('<div>One</div><div>Two</div><div>Three</div>');
  // A block of any of these kinds gives up its line to the list, which then joins the list that
  // follows it: the pattern allows one ol around both lines. A single undo has to restore the
  // block and the separate bullet list. The s flag lets the dot cross line breaks in the saved
  // markup.
  for (const kind of ['callout', 'blockquote', 'codeblock']) {
    await editor.setup(
      `<vq-note><div style="--vq-${kind}:true"><div>One</div></div><ul><li>Two</li></ul></vq-note>`,
    );
    await editor.call('execCommand', 'selectall');
    expect(await list('Numbered list')).toMatch(/^<ol><li>.*One.*<li>.*Two.*<\/ol>$/);
    await editor.call('execCommand', 'undo');
    expect(body(await editor.content())).toMatch(new RegExp(`${kind}.*One.*<ul><li>.*Two`, 's'));
  }
  await editor.setup('<vq-note><table><tr><td>One</td></tr></table><div>Two</div></vq-note>');
  await editor.call('execCommand', 'selectall');
  // A list can't reach across the edge of a table, so the cell and the line after the table get a
  // list each.
  expect(await list('Numbered list')).toMatch(/<td.*<ol><li>.*One.*<\/table><ol><li>.*Two/);
  await editor.call('execCommand', 'undo');
  await editor.call('execCommand', 'selectall');
  await toolbar.getByRole('button', { name: 'Text style' }).click();
  await toolbar.getByText('Heading 1').click();
  // Although the selection begins in a cell, the line after the table has to become a heading.
  expect(await editor.content()).toMatch(/<td.*One.*<\/table><h1[^>]*>Two/);
  await editor.setup('<vq-note><div>One</div><div>Two</div><div>Three</div></vq-note>');

  // The two rounds leave the field in different ways, Two by a press on another line and Three by
  // Enter. "4." is a number that is still being typed: it has to count as 4 already, before the
  // field is left.
  for (const [line, spacing] of [
    ['Two', '3.3'],
    ['Three', '4.'],
  ]) {
    await page.getByText(line).click();
    await toolbar.locator('[data-submenu="lineheight"]').click();
    await toolbar.getByRole('textbox').click();
    await page.keyboard.type(spacing);
    // The host may save at any time.
    expect(await editor.content()).toMatch(new RegExp(`height: ?${Number(spacing)}`));
    if (line === 'Two') await page.getByText('One').click({ position: { x: 5, y: 5 } });
    else await page.keyboard.press('Enter');
  }
  // Enter has to return the caret to the end of Three, so the mark lands there. The pattern also
  // checks that each line kept its own spacing.
  await page.keyboard.type('!');
  expect(await editor.content()).toMatch(/3\.3;[^<]*>Two<.*: ?4;[^<]*>Three!</);
});

test('the bar of formats gives way to the form of a link, and to a name that one writes', async () => {
  const editor = await EditorPage.open(browser, 'win');
  const { page } = editor;
  await editor.initialize();
  await editor.setup('<vq-note><div>word</div><div style="--vq-codeblock:true">code</div></vq-note>');
  // The bar of formats and the main toolbar both control the note, so the main one is excluded by
  // its id.
  const bar = page.locator('[role=toolbar][aria-controls=vq-note]:not(#topmenu-container)');
  await page.getByText('word').dblclick();
  await bar.getByRole('button', { name: 'Link' }).click();
  await page.getByRole('dialog').waitFor();
  await bar.waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  // Escape closes the form without a link, and since the word is still selected the bar has to
  // return. This also makes sure that the bar is there before the name field makes it go once
  // more.
  await bar.waitFor();
  await page.locator('.code-block').hover();
  await page.getByRole('button', { name: 'Input name' }).click();
  await bar.waitFor({ state: 'detached' });
});

test('who types a line spacing and presses the next line writes there, though it moves away', async () => {
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 1400, height: 800 } });
  const { page } = editor;
  await editor.initialize();
  await editor.setup('<vq-note><div>one</div><div>two</div></vq-note>');
  await page.getByText('one').click();
  const field = page.getByRole('textbox', { name: 'Custom' });
  // Who only goes through the menu sets nothing.
  for (const key of ['Tab', '5']) {
    await page.locator('#topmenu-container [data-submenu="lineheight"]').click();
    await page.getByRole('menuitemradio', { name: '3.0' }).focus();
    await page.keyboard.press('Tab');
    expect(await field.evaluate(input => input.matches(':focus'))).toBe(true);
    expect(await editor.content()).not.toContain('line-height');
    // The first round leaves the field by Tab with nothing typed, and the second round's check for
    // line-height shows that this changed nothing. The second round types 5 and leaves it
    // unconfirmed, for the press below to settle.
    await page.keyboard.press(key);
  }
  // Measured while the spacing is still unset. The press makes it count, "one" grows, and "two"
  // moves down from under the pointer. The small move with the button held could then select from
  // the new place; the mark after "two" shows that the caret stayed where the press was meant.
  const { x, y, width, height } = (await page.getByText('two').boundingBox())!;
  await page.mouse.move(x + width, y + height / 2);
  await page.mouse.down();
  // A hand is never quite still.
  await page.mouse.move(x + width + 1, y + height / 2);
  await page.mouse.up();
  await page.keyboard.type('!');
  expect(await editor.content()).toMatch(/: ?5;[^<]*>one<.*>two!</);
});

test('who has only read so far presses Bold and writes in bold', async () => {
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 1400, height: 800 } });
  await editor.initialize();
  await editor.setup('<vq-note><div>one</div></vq-note>');
  // Nothing may have the focus at this point, or the test would not show that Bold works for
  // someone who has not yet pressed into the note. The letters then go to the start of the line,
  // before "one".
  expect(await editor.page.evaluate('document.activeElement === document.body')).toBe(true);
  await editor.page.locator('#topmenu-container [data-cmd=bold]').click();
  await editor.page.keyboard.type('new');
  expect(await editor.content()).toContain('<b>new</b>one');
});

test('the caret never goes under the toolbar', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(`<vq-note>${'<div>Line</div>'.repeat(100)}</vq-note>`);
  await page.locator('#vq-note .p').nth(60).click();
  // The click lands in the sixty-first line, as nth counts from zero, and forty steps up lead far
  // beyond the upper edge of the window, so the page has to scroll along.
  for (let i = 0; i < 40; i++) await page.keyboard.press('ArrowUp');
  // Gives the upper edge of the element that holds the caret. A missing selection counts as 0,
  // which fails the check instead of passing by accident.
  const top = () =>
    page.evaluate(() => getSelection()?.focusNode?.parentElement?.getBoundingClientRect().top ?? 0);
  await expect.poll(top).toBeGreaterThan(40);
});

/** A built page under an origin, which its frames share. */
async function served(address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1400, height: 800 } });
  // Requests are answered from the build folder by path alone, so a query such as ?lang=en reaches
  // the page's script but plays no part in finding the file. One origin for page and frame is what
  // allows the tests to read the frame's document from the outer window.
  await page.route('http://pages.test/**', route =>
    route.fulfill({ path: path.join(process.env.DIST ?? 'dist', new URL(route.request().url()).pathname) }),
  );
  await page.goto(`http://pages.test/${address}`);
  return page;
}

/**
 * Runs one method of the VQ object in the given frame. Playwright hands over a single value, so
 * name and argument travel as a pair. Only one argument gets through: commands that need a value
 * as well call evaluate themselves.
 */
const call = (frame: Frame, operation: string, argument?: unknown) =>
  frame.evaluate(([name, value]) => Reflect.get(window, 'VQ')[name](value), [operation, argument] as const);
const start = { rte: { locale: 'en' }, env: { client: 'mac' }, user: {} };
const hello = { guid: 'n1', title: 'Note', vqml: '<vq-note><div>Hello</div></vq-note>' };

test.each([
  ['the framed page', 'kordo-framed.html', start],
  ['an embedded template', 'kordo-mac.html', { ...start, templates: { embedded: true } }],
  ["the assistant's page", 'kordo-mac.html', { ...start, rte: { locale: 'en', aiWriteMode: true } }],
])('menus and popovers show in %s', async (_name, address, option) => {
  const page = await served(address);
  await call(page.mainFrame(), 'initializeKordo', option);
  await call(page.mainFrame(), 'setup', hello);
  await page.getByText('Hello').click();
  await page.keyboard.type(' /');
  await page.getByRole('option', { selected: true }).waitFor();
  // The first choice is remembered so that the arrow key can be shown to move the selection in the
  // list, not the caret in the text.
  const first = await page.getByRole('option', { selected: true }).innerText();
  await page.keyboard.press('ArrowRight');
  await expect.poll(() => page.getByRole('option', { selected: true }).innerText()).not.toBe(first);
  await page.keyboard.press('Escape');
  await call(page.mainFrame(), 'execCommand', 'createlink');
  await page.getByRole('dialog').getByRole('textbox').first().waitFor();
});

/**
 * The address is relative to the media page, which lies one folder down, so the two dots lead to
 * the framed page at the root.
 */
const recording = {
  wjurl: '../kordo-framed.html',
  mediaData: {
    contentClass: 'VOICE_NOTE',
    status: { convertStatus: 'FINISHED', polishStatus: 'FINISHED' },
  },
};

/**
 * The order matters: MP must exist before it can set up a recording, and VQ appears on the outer
 * window only after that. Initializing goes through the outer VQ. Afterwards a test can load a
 * note through the outer window or directly through the frame, which is frames()[1] behind the
 * main frame.
 */
async function servedMediaPage(client = 'mac'): Promise<Page> {
  const page = await served('ai_media/index.html?lang=en');
  await page.waitForFunction(() => 'MP' in window);
  await page.evaluate(setup => Reflect.get(window, 'MP').execCommand('setupMediaPage', setup), recording);
  await page.waitForFunction(() => 'VQ' in window);
  await call(page.mainFrame(), 'initializeKordo', { ...start, env: { client } });
  return page;
}

test('in the media page a press on a line that the window cuts off selects nothing, and a drag leads on', async () => {
  const page = await servedMediaPage();
  const rows = Array.from({ length: 60 }, (_, i) => `<tr><td><p>row${i}</p></td></tr>`).join('');
  const vqml = `<vq-note><table><tbody>${rows}</tbody></table>${'<div>line</div>'.repeat(60)}</vq-note>`;
  await call(page.frames()[1], 'setup', { ...hello, vqml });
  const text = page.frameLocator('iframe').locator('#vq-note');
  // The frame grows to the height of its note and the outer page does the scrolling. Until it has
  // grown there is no room to scroll a line to the window's edge.
  await expect.poll(() => page.evaluate(() => document.body.scrollHeight)).toBeGreaterThan(2000);
  // Scrolls so that just the top 14 pixels of a line stay in the window. With the line at 1200 and
  // a window 800 high it scrolls by 414, which puts the line at 786. The box is measured again, as
  // the old one no longer holds.
  const cutOff = async (line: Locator) => {
    const { y } = (await line.boundingBox())!;
    await page.evaluate(by => scrollBy(0, by - innerHeight), y + 14);
    return (await line.boundingBox())!;
  };
  const pressed = await cutOff(text.getByText('row40'));
  await page.mouse.move(pressed.x + 5, pressed.y + 11);
  await page.mouse.down();
  // No hand is quite still.
  await page.mouse.move(pressed.x + 6, pressed.y + 11);
  await page.mouse.up();
  await page.keyboard.type('!');
  // Had the press selected any part of the row, the typed mark would have replaced it. With the
  // mark removed, the row's text must be whole.
  expect((await text.innerText()).replace('!', '')).toContain('row40');

  const { x, y } = await cutOff(text.getByText('line').nth(20));
  const top = await page.evaluate(() => scrollY);
  // The drag starts 100 pixels higher, inside the window, and ends in the strip that is still
  // visible. No further move follows, so the page has to scroll on because of where the pointer
  // rests.
  await page.mouse.move(x + 5, y - 100);
  await page.mouse.down();
  await page.mouse.move(x + 5, y, { steps: 5 });
  await page.mouse.move(x + 9, y + 11);
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(top);
  await page.mouse.up();
});

test.each(['clear', 'setupMediaPage'])(
  'the host can read the last letter in the media page before %s takes the note away',
  async command => {
    const page = await servedMediaPage();
    await call(page.frames()[1], 'setup', hello);
    // Plays a host that saves whenever it hears of a change. It asks for the content inside the
    // handler, so the old note must still be readable while the report is made, even though the
    // command is about to remove it.
    await page.evaluate(() => {
      const host = window as any;
      host.noteEditor = {
        handlePageEvent(name: string) {
          if (name === 'contentChanged') host.saved = host.VQ.queryCommandValue('content');
        },
      };
    });
    await page.frameLocator('iframe').locator('#vq-note .p').click();
    await page.keyboard.press('End');
    await page.keyboard.type('!');
    await page.evaluate(([name, setup]) => Reflect.get(window, 'MP').execCommand(name, setup), [
      command,
      recording,
    ] as const);
    expect(await page.evaluate(() => (window as any).saved)).toContain('Hello!');
  },
);

test('what one has just typed in the media page is never told as the next recording’s', async () => {
  const page = await servedMediaPage();
  await call(page.mainFrame(), 'setup', { ...hello, title: 'Old' });
  await page.frameLocator('iframe').getByRole('textbox', { name: 'Title' }).click();
  await page.keyboard.press('End');
  await page.keyboard.type('er', { delay: 30 });
  // The next page comes when the old one has told what it tells once a second.
  await page.route('**/kordo-*.html', async route => {
    await new Promise(resolve => setTimeout(resolve, 1200));
    await route.continue();
  });
  // The handler is set, the command run and "next" noted without a pause. "Older" can come first
  // only if the command itself reports the waiting title before it returns, and any title told
  // later, up to the ready event, would push "next" from the last place.
  const titles = await page.evaluate(async next => {
    const host = window as any;
    const heard: string[] = [];
    const loaded = new Promise<void>(resolve => {
      host.noteEditor = {
        handlePageEvent(name: string, info: string) {
          if (name === 'titleChanged') heard.push(JSON.parse(info).title);
          if (name === 'ready') resolve();
        },
      };
    });
    host.MP.execCommand('setupMediaPage', next);
    heard.push('next');
    await loaded;
    return heard;
  }, recording);
  expect(titles[0]).toBe('Older');
  expect(titles.at(-1)).toBe('next');
});

test('the app hears of a title that one has just typed in the media page before it opens the next note', async () => {
  const page = await servedMediaPage();
  await call(page.mainFrame(), 'setup', { ...hello, title: 'Old' });
  await page.frameLocator('iframe').getByRole('textbox', { name: 'Title' }).click();
  await page.keyboard.press('End');
  await page.keyboard.type('er', { delay: 30 });
  const titles = await page.evaluate(async next => {
    const host = window as any;
    const heard: string[] = [];
    host.noteEditor = {
      handlePageEvent(name: string, info: string) {
        if (name === 'titleChanged') heard.push(JSON.parse(info).title);
        // The closed note leaves an empty page: that is no change.
        if (name === 'contentChanged') heard.push(info);
      },
    };
    // The same kind of mark as in the test before, here for closing a note: what was typed must be
    // told during cleanup(). The two pauses give late reports time to arrive, and neither the
    // emptied page nor the next note's setup may add one after "closed".
    host.VQ.cleanup();
    heard.push('closed');
    await new Promise(resolve => setTimeout(resolve, 100));
    host.VQ.setup(next);
    await new Promise(resolve => setTimeout(resolve, 100));
    return heard;
  }, hello);
  expect(titles[0]).toBe('Older');
  expect(titles.at(-1)).toBe('closed');
});

test('in a narrow window one writes on in the media page after a look at the transcript, and can search', async () => {
  const page = await servedMediaPage();
  await page.setViewportSize({ width: 700, height: 800 });
  await call(page.frames()[1], 'setup', hello);
  const text = page.frameLocator('iframe').locator('#vq-note .p');
  await text.click();
  await page.keyboard.press('End');
  const tabs = page.getByRole('tab');
  // While the transcript is shown the letter must not reach the hidden note. Back on the first tab
  // the mark goes to the end of the line without a click, so the caret has to be restored; the
  // exact text proves both.
  await tabs.last().click();
  await page.keyboard.type('x');
  await tabs.first().click();
  await page.keyboard.type('!');
  expect(await text.innerText()).toBe('Hello!');

  // The search dialog opens where the panel stands, as other forms may, and takes the keys each time.
  const more = page.locator('#more-submenu-container');
  const searched = page.frameLocator('iframe').getByRole('textbox', { name: 'Search' });
  // The words are typed without pressing into the field, so the dialog must take the focus at each
  // opening. In the second round the field must hold "lo" alone, which fails if the earlier word
  // stays and the new one is added to it.
  for (const word of ['Hel', 'lo']) {
    await page.getByRole('button', { name: 'More' }).click();
    await more.getByRole('button', { name: 'Search and replace' }).click();
    await more.waitFor({ state: 'detached' });
    await page.keyboard.type(word);
    expect(await searched.inputValue()).toBe(word);
    await text.click();
  }
  await page.getByRole('button', { name: 'More' }).click();
  await more.getByRole('button', { name: 'Link' }).click();
  await more.waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  // A link has no place in the title: the button does nothing.
  await page.frameLocator('iframe').getByRole('textbox', { name: 'Title' }).focus();
  await page.getByRole('button', { name: 'More' }).click();
  // Playwright refuses to click a control marked as disabled, so force is needed. The panel must
  // still stand afterwards, as a press that does nothing shouldn't close it either.
  await more.locator('[data-cmd=createlink][aria-disabled=true]').click({ force: true });
  expect(await more.count()).toBe(1);
  await page.getByRole('button', { name: 'More' }).click();

  // Who has written beside the transcript still sees the note when the window gets narrow again.
  await tabs.last().click();
  await page.setViewportSize({ width: 1200, height: 800 });
  await text.click();
  await page.setViewportSize({ width: 700, height: 800 });
  await expect.poll(() => tabs.first().getAttribute('aria-selected')).toBe('true');
});

test.each(['mac', 'android'])(
  'the frame of a long note is higher than the window: on %s a panel opens in the part that is seen',
  async client => {
    const page = await servedMediaPage(client);
    const lines = '<div>line</div>'.repeat(60);
    const vqml = `<vq-note>${lines}<div>here</div>${lines}</vq-note>`;
    await call(page.frames()[1], 'setup', { ...hello, vqml });
    const frame = page.frameLocator('iframe');
    await frame.getByText('here').click();
    // Two ways to open a panel, by typing on one client and by command on the other.
    if (client === 'mac') await page.keyboard.type(' /');
    else await call(page.frames()[1], 'execCommand', 'date');
    // Bounds are measured against the outer window, not the frame. A panel that isn't there counts
    // as -1 and fails. Its lower edge may touch 800, the height of the window, but not pass it,
    // and the minimum height rules out a panel squeezed to a strip.
    const place = async () => {
      const { y, height } = (await frame.getByRole('dialog').boundingBox()) ?? { y: -1, height: 0 };
      return height > 100 && y >= 0 && y + height < 801;
    };
    await expect.poll(place).toBe(true);
  },
);

test.each([
  ['android', '.drawer-panel', 400],
  // Below the toolbar.
  ['mac', 'aside', 48],
])(
  'on %s the outline stands in the part of a framed note that is seen, and leads to a heading',
  async (client, outline, top) => {
    const page = await servedMediaPage(client);
    const lines = '<div>line</div>'.repeat(60);
    const vqml = `<vq-note><h1>First</h1>${lines}<div>here</div>${lines}</vq-note>`;
    await call(page.frames()[1], 'setup', { ...hello, vqml });
    const frame = page.frameLocator('iframe');
    await frame.getByText('here').click();
    // The command takes a second argument, which call can't pass on.
    await page.frames()[1].evaluate(() => Reflect.get(window, 'VQ').execCommand('tablecontent', true));
    const topOf = async (selector: string) =>
      Math.round((await frame.locator(selector).boundingBox())?.y ?? -1);
    await expect.poll(() => topOf(outline)).toBe(top);
    await frame.getByRole('button', { name: 'First' }).click();
    // Before the press the heading lies far above the window and its value is negative. On mac it
    // also has to clear the toolbar at the top, hence the same 48 as for the outline.
    await expect
      .poll(() => topOf('vq-note .h1, vq-note h1'))
      .toBeGreaterThanOrEqual(client === 'mac' ? top : 0);
  },
);

test('the line that one reads in the media page stays when others write above it, and in another window', async () => {
  const page = await servedMediaPage();
  const lines = Array.from({ length: 90 }, (_, i) => `<div>${i}. ${'so it was said '.repeat(20)}</div>`);
  await call(page.frames()[1], 'setup', { ...hello, vqml: `<vq-note>${lines.join('')}</vq-note>` });
  const line = page.frameLocator('iframe').getByText('60. so it was');
  const top = async () => (await line.boundingBox())!.y;
  await line.waitFor();
  const frameHeight = async () => (await page.locator('iframe').boundingBox())!.height;
  await expect.poll(frameHeight).toBeGreaterThan(4000);
  await page.mouse.move(300, 500);
  // Scrolls by the distance that brings the sixtieth line to 48: from 3000 it would be 2952. The
  // pointer is moved over the page first because the wheel acts where the pointer is.
  await page.mouse.wheel(0, (await top()) - 48);
  await expect.poll(top).toBeLessThan(60);
  const isThere = () => expect.poll(async () => Math.abs((await top()) - 48)).toBeLessThan(6);
  await isThere();
  const before = await frameHeight();
  // Changes the document directly, without the caret or the keyboard, by putting a copy of the
  // first block before everything else. That pushes the observed line down unless the outer page
  // scrolls by the same amount.
  await page.frames()[1].evaluate(() => {
    const { view } = Reflect.get(window, 'VQ').getEditor();
    const { tr, doc } = view.state;
    view.dispatch(tr.insert(0, doc.firstChild));
  });
  await expect.poll(frameHeight).toBeGreaterThan(before);
  await isThere();
  // Narrower lines wrap more often, so much of the added height arises above the observed line.
  // The growth is awaited first; otherwise the check could pass before anything had moved.
  await page.setViewportSize({ width: 1000, height: 800 });
  await expect.poll(frameHeight).toBeGreaterThan(before + 500);
  await isThere();
});

test('in the media page the host scrolls to the note’s end, to its caret and to where it says', async () => {
  const page = await servedMediaPage();
  const vqml = `<vq-note>${'<div>line</div>'.repeat(150)}<div>last</div></vq-note>`;
  await call(page.frames()[1], 'setup', { ...hello, vqml });
  const frame = page.frameLocator('iframe');
  await frame.getByText('line').first().click();
  const run = (command: string, value?: number) =>
    page
      .frames()[1]
      .evaluate(([name, at]) => Reflect.get(window, 'VQ').execCommand(name, at), [command, value] as const);
  const topOf = async (text: string) => (await frame.getByText(text).first().boundingBox())!.y;
  const { height } = page.viewportSize()!;
  // The caret stays in the first line throughout. Going to the end therefore leaves it above the
  // window, and the next command has to bring it back to a positive position.
  await run('scrolleditortobottom');
  await expect.poll(() => topOf('last')).toBeLessThan(height);
  await run('scrollToCursor', 200);
  await expect.poll(() => topOf('line')).toBeGreaterThan(0);
  await run('setscrolltop', 700);
  // The value is read from the outer window and without polling: the command given to the frame
  // has to scroll the page that holds it, and at once.
  expect(await page.evaluate(() => scrollY)).toBe(700);
});

test('the media page goes along with the caret in long code', async () => {
  const page = await servedMediaPage();
  const vqml = `<vq-note><div style="--vq-codeblock:true;">${'<div>line</div>'.repeat(80)}</div></vq-note>`;
  await call(page.frames()[1], 'setup', { ...hello, vqml });
  const frame = page.frameLocator('iframe');
  await frame.locator('.cm-line').first().click();
  for (let i = 0; i < 60; i++) await page.keyboard.press('ArrowDown');
  const caret = frame.locator('.cm-cursor-primary');
  // A distance below 400 from the middle means that the caret lies between 0 and 800, inside the
  // window. The scroll position then shows that the outer page moved, and not just a box within
  // the code.
  await expect.poll(async () => Math.abs((await caret.boundingBox())!.y - 400)).toBeLessThan(400);
  expect(await page.evaluate(() => scrollY)).toBeGreaterThan(300);
});

test('the media page shows the toolbar of the editor that it frames, for one note after another', async () => {
  const page = await servedMediaPage();
  const text = page.frameLocator('iframe').locator('#vq-note .p');
  const toolbar = page.locator('#top-menu-container').getByRole('toolbar');
  const heights = await page.evaluate(async next => {
    const { VQ, MP } = window as any;
    const place = document.getElementById('top-menu-container')!;
    const found = new Set<number>();
    VQ.setup(next);
    // Looks once per frame until the toolbar arrives, and notes the height kept for it whenever
    // the framed page already has its text field. A single height of 48 means that the place is
    // reserved from the start, so the note doesn't jump when the toolbar comes in.
    while (!place.firstElementChild) {
      await new Promise(requestAnimationFrame);
      if (MP.iframe().contentDocument.querySelector('textarea')) found.add(place.clientHeight);
    }
    return [...found];
  }, hello);
  // Who presses into the first line as soon as it is there doesn't hit the title.
  expect(heights).toEqual([48]);
  for (let i = 0; i < 2; i++) {
    // Goes through closing and opening twice, because the toolbar lives in the outer page: it has
    // to leave with the old note and work on the new one, not on the one before.
    await call(page.frames()[1], 'cleanup');
    await toolbar.waitFor({ state: 'detached' });
    await call(page.frames()[1], 'setup', hello);
    await text.dblclick({ position: { x: 10, y: 10 } });
    await toolbar.getByRole('button', { name: 'Bold' }).click();
    expect(await text.locator('b, strong').innerText()).toBe('Hello');
    // It looks there as it does in the editor.
    await expect.poll(() => toolbar.evaluate(element => getComputedStyle(element).display)).toBe('flex');
    await expect.poll(() => page.locator('#editor-svg symbol').count()).toBeGreaterThan(20);
  }
  await toolbar.getByRole('button', { name: 'Italic' }).hover();
  await page.locator('#top-menu-container').getByRole('tooltip').waitFor();
  // A press inside the frame raises no event in the outer document, where the menu stands, so
  // closing has to work for presses on either side.
  for (const elsewhere of [text, page.locator('html')]) {
    await toolbar.getByRole('button', { name: 'Text style' }).click();
    await toolbar.getByRole('menu').waitFor();
    await elsewhere.click({ position: { x: 5, y: 5 } });
    await toolbar.getByRole('menu').waitFor({ state: 'detached' });
  }
  // Who has pressed beside the frame writes on in the note.
  await toolbar.getByRole('button', { name: 'Italic' }).click();
  await page.keyboard.type('!');
  expect(await text.innerText()).toContain('!');
  await page.locator('html').click({ position: { x: 5, y: 5 } });
  await toolbar.getByRole('button', { name: 'Font', exact: true }).click();
  await toolbar.getByRole('menuitemradio', { name: 'Courier New' }).click();
  await page.keyboard.type('?');
  expect(await text.innerText()).toContain('?');
  // Also who has typed a line spacing, and starts the recording.
  await page.getByRole('button', { name: 'More' }).click();
  await page.locator('#more-submenu-container [data-submenu="lineheight"]').click();
  await toolbar.getByRole('textbox').click();
  await toolbar.getByRole('textbox').fill('3');
  await page.getByRole('button', { name: 'Play' }).click();
  await page.keyboard.type('-');
  expect(await text.innerText()).toContain('-');
  // And who types one, and then presses “More”: it counts.
  await page.locator('#more-submenu-container [data-submenu="lineheight"]').click();
  await toolbar.getByRole('textbox').click();
  await toolbar.getByRole('textbox').fill('4');
  await page.getByRole('button', { name: 'More' }).click();
  await page.keyboard.type('+');
  expect(await text.innerText()).toContain('+');
  expect(await call(page.mainFrame(), 'queryCommandValue', 'content')).toContain('line-height: 4;');
  // And who has opened a menu by keyboard, and starts the recording then.
  await toolbar.getByRole('button', { name: 'Text style' }).focus();
  await page.keyboard.press('Enter');
  // Waits until the focus is really in the menu. The press on the recording's button then has to
  // hand the focus to the note, or the typed sign would be lost. The button's name depends on
  // whether the earlier press left it playing.
  await expect.poll(() => page.evaluate(() => !!document.activeElement?.closest('[role=menu]'))).toBe(true);
  await page.getByRole('button', { name: /Play|Pause/ }).click();
  await page.keyboard.type('#');
  expect(await text.innerText()).toContain('#');
});

test('the media page lets go of the editors that its frame showed for earlier recordings', async () => {
  const page = await servedMediaPage();
  const place = page.locator('#top-menu-container');
  await page.evaluate(() => Object.assign(window, { earlier: [] }));
  // Hovering makes the outer page show a tooltip, and the recording is changed while it stands.
  // Whatever the outer page keeps from such a tooltip or toolbar could hold on to the old frame's
  // document.
  for (let i = 0; i < 4; i++) {
    await call(page.mainFrame(), 'setup', hello);
    await place.getByRole('button', { name: 'Italic' }).hover();
    await place.getByRole('tooltip').waitFor();
    await page.evaluate(setup => {
      const { MP, earlier } = window as any;
      // A weak reference doesn't keep the document alive by itself, so one that can still be read
      // after garbage collection is held by the page.
      earlier.push(new WeakRef(MP.iframe().contentDocument));
      MP.execCommand('setupMediaPage', setup);
    }, recording);
    // The frame may show the old document for a while after the command. The next round may start
    // only when a different document is in place, fully loaded and with its VQ object.
    await page.waitForFunction(() => {
      const { MP, earlier } = window as any;
      const { contentDocument, contentWindow } = MP.iframe();
      return (
        contentDocument !== earlier.at(-1).deref() &&
        contentWindow.VQ &&
        contentDocument.readyState === 'complete'
      );
    });
    await call(page.mainFrame(), 'initializeKordo', { ...start, env: { client: 'mac' } });
  }
  // Collection is requested anew at each poll, since a document may be released only some time
  // after the last change of recording.
  const kept = async () => {
    await page.requestGC();
    return page.evaluate(
      () => (window as any).earlier.filter((page: WeakRef<Document>) => page.deref()).length,
    );
  };
  // The icons that the page shows come from one of them.
  await expect.poll(kept).toBeLessThan(2);
});

/** Who writes in the note and presses something beside the text writes on where the caret is. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { callout, card, codeBlock, formula } from './kordoBlocks.ts';
import { media, resources } from './kordoMedia.ts';

const browser = await launch();
/**
 * One page serves nearly all tests here, and each replaces the note by setup. What lies outside
 * the note, such as an open search, can outlast a test, so the order of tests matters to those
 * that use it.
 */
let editor: EditorPage;
let page: Page;

beforeAll(async () => {
  editor = await EditorPage.open(browser, 'win', { viewport: { width: 1400, height: 900 } });
  page = editor.page;
  await editor.initialize();
  // Answers for the video site without a network, with a page whose one button gives the frame
  // something to press.
  await page.route('https://v.test/**', route =>
    route.fulfill({ contentType: 'text/html', body: '<button>play</button>' }),
  );
});
afterAll(() => browser.close());

/**
 * The JSON goes into a style attribute in double quotes, so its own quotes must be escaped or they
 * would end the attribute: {"min":0} becomes {&quot;min&quot;:0}.
 */
const json = (value: unknown) => JSON.stringify(value).replaceAll('"', '&quot;');
/**
 * A table of one column, headed "A", and one cell. The type and data in the cell's style decide
 * what is drawn there, so one helper serves ticks, bars, degrees and plain text.
 */
const cellOf = (type: string, data: object) =>
  `<table style="--vq-headInfos:${json([{ text: 'A', style: {}, cellStyle: {} }])};--vq-type:smarttable;"><tbody><tr><td style="--vq-typeInfo:${json({ type, data })};"><p>1</p></td></tr></tbody></table>`;
const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
const lineHeight = () => page.locator('#topmenu-container [data-submenu=lineheight]').first().click();

// Each case names what is pressed, the block that offers it and the presses themselves. The test
// puts the caret behind "top" first, so an act must not click into the text to prepare itself.
test.each<[what: string, block: string, act: () => Promise<unknown>]>([
  ['a recording that plays', media('audio'), () => press('Play')],
  [
    'a memo of a recording',
    media('audio'),
    async () => {
      await press('Mark');
      await page.getByRole('textbox', { name: 'Mark' }).fill('memo');
      await page.locator('.audio-marks .done').click();
    },
  ],
  [
    'a table’s new row',
    '<table><tbody><tr><td><p>a</p></td></tr></tbody></table>',
    async () => {
      await page.locator('td').hover();
      await page.getByRole('button', { name: 'Insert Row Below' }).last().click();
      // Waits until the row is there, as typing before that would not show what the new row does
      // to the caret.
      await expect.poll(() => page.locator('td').count()).toBe(2);
    },
  ],
  [
    'the player of a video site',
    '<a href="https://v.test/1" style="--vq-type:onlinevideo;">video</a>',
    async () => {
      // A press inside the frame takes the focus to another document. Bold is then switched on and
      // off again: both presses must reach the note, and "!" has to come out plain, or it would
      // stand in a tag of its own and miss ">top!<".
      await page.frameLocator('iframe').getByRole('button').click();
      await press('Bold');
      await press('Bold');
    },
  ],
  ['a degree', cellOf('degree', { min: 0, maxDegree: 5 }), () => page.locator('.degree-step').nth(3).click()],
  ['a tick in a table', cellOf('checkBox', {}), () => page.locator('td vq-todo').click()],
  ['a bar', cellOf('progressBar', { min: 0, max: 100 }), () => page.locator('td input').click()],
  [
    'the languages of code',
    codeBlock('code'),
    async () => {
      await page.getByText('code', { exact: true }).hover();
      const languages = page.locator('.cm-tools [aria-haspopup=dialog]').first();
      await languages.click();
      await page.getByRole('dialog').waitFor();
      // The same button is pressed again once the list is open, so the typing that follows comes
      // after both presses.
      await languages.click();
    },
  ],
  [
    'a tool that folded code doesn’t have',
    codeBlock('code'),
    async () => {
      await press('CodeBlock');
      // Once the code is folded the tool cannot be pressed in the usual way; force skips
      // Playwright's wait for it to become so.
      await page.getByText('Format', { exact: true }).click({ force: true });
    },
  ],
  [
    'a copy of a table',
    cellOf('text', {}),
    async () => {
      await page.locator('td').hover();
      await page.getByRole('button', { name: 'More', exact: true }).first().click();
      await page.getByText('Copy Table').click();
    },
  ],
  [
    'a tick, and for a recording, with some code just copied',
    `${codeBlock('code')}<div><vq-todo></vq-todo>task</div>${media('audio')}`,
    async () => {
      // The code is hovered anew in each round, because the pointer has left it for the tick and
      // the copy button is reached by hovering.
      for (const next of [page.locator('vq-todo'), page.getByRole('slider')]) {
        await page.getByText('code', { exact: true }).hover();
        await page.getByText('Copy Code').click();
        await next.click();
      }
      // Shows that the tick was really set; a press that did nothing would leave the caret in
      // place just as well.
      await expect.poll(() => editor.content()).toContain('checked="true"');
    },
  ],
  [
    'a line spacing',
    '',
    async () => {
      // The button is pressed before and after the field is filled. By the second press the typed
      // "2,2" has to be in the note as 2.2, with a point, since CSS knows no decimal comma.
      await lineHeight();
      const field = page.getByRole('textbox', { name: 'Custom' });
      await field.click();
      await field.fill('');
      // As a German or French keyboard has it.
      await page.keyboard.type('2,2');
      await lineHeight();
      expect(await editor.content()).toContain('line-height: 2.2');
    },
  ],
])('after a press for %s one writes on in the note', async (_, block, act) => {
  // The recordings' resources are handed over in each case, also where the block needs none, so
  // that the table of cases can stay plain markup.
  await editor.setup(`<vq-note><div>top</div>${block}<div>end</div></vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  await page.getByText('top', { exact: true }).click();
  await page.keyboard.press('End');
  await act();
  await page.keyboard.type('!');
  // The pattern leaves no room between the word and the mark: a "!" in another block, before the
  // word or inside a new tag fails.
  await expect.poll(() => editor.content()).toContain('>top!<');
});

// The counterpart to the cases above: here the press takes the keys away from the note, and what
// is typed next must not change it.
test.each<[what: string, block: string, act: () => Promise<unknown>]>([
  [
    'a text that one copies from',
    media('text'),
    async () => {
      // The double click falls near the start of the words, so it selects "some" and not a word in
      // the middle.
      await page.getByText('some words to select').dblclick({ position: { x: 10, y: 15 } });
      // A modifier alone types nothing, yet it is a key press; the selection has to survive it, or
      // one could not go on to copy by a shortcut.
      await page.keyboard.press('Shift');
      expect(await page.evaluate('getSelection().toString().trim()')).toBe('some');
    },
  ],
  [
    'the heading of a menu',
    '<h2>head</h2>',
    async () => {
      await page.getByText('head', { exact: true }).hover();
      await page.locator('.block-drag-handle:visible').click();
      // This presses the menu's heading, which is text and no entry, so the menu has nothing to
      // carry out.
      await page.getByRole('menu').getByText('Switch Style').click();
    },
  ],
])('keys pressed after a press on %s leave the note alone', async (_, block, act) => {
  await editor.setup(`<vq-note><div>top</div>${block}<div>end</div></vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  await page.getByText('top', { exact: true }).click();
  const before = await editor.content();
  await act();
  // A letter and two deleting keys would each alter the note if they reached it; the arrow checks
  // that moving on changes nothing either.
  for (const key of ['x', 'Backspace', 'Delete', 'ArrowDown']) await page.keyboard.press(key);
  expect(await editor.content()).toBe(before);
});

test('a press on the words of a question leaves the keys to its buttons', async () => {
  await editor.setup('<vq-note><div>known</div><div>secret</div></vq-note>', { editable: true });
  const form = page.getByRole('dialog');
  // Selects the word by a double click, asks for encryption and fills as many passphrase fields as
  // the form shows, since that number may differ from one call to the next.
  const lock = async (text: string, passphrase: string) => {
    await page.getByText(text, { exact: true }).dblclick({ position: { x: 10, y: 8 } });
    await editor.call('execCommand', 'crypt');
    await form.locator('[type=password]').first().waitFor();
    for (const field of await form.locator('[type=password]').all()) await field.fill(passphrase);
    await form.getByRole('button', { name: 'Confirm' }).click();
  };
  await lock('known', 'a');
  // The first form must be gone before the next word is locked, because the locator matches any
  // dialog and would find the old one.
  await form.waitFor({ state: 'detached' });
  await lock('secret', 'another');
  // The second passphrase differs from the first, which brings up the question. The press lands on
  // its words, not on a button.
  await form.getByText('The encryption passphrase you entered is different').click();
  // Enter has to work a button of the question: the passphrase form comes back and "secret" is
  // still readable. Had the key gone to the note, no form would appear.
  await page.keyboard.press('Enter');
  await form.locator('[type=password]').waitFor();
  expect(await editor.content()).toContain('>secret<');
  // The page is shared, so the form is closed for the next test.
  await page.keyboard.press('Escape');
});

test('arrows pressed after a press on a recording move what plays, and letters go on in the note', async () => {
  await editor.setup(`<vq-note><div>top</div>${media('audio')}</vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  await page.getByText('top', { exact: true }).click();
  await page.keyboard.press('End');
  const wave = page.getByRole('slider');
  const time = async () => Number(await wave.getAttribute('aria-valuenow'));
  // The slider's range is known once the recording is loaded. A click before that could not be
  // turned into a time.
  await expect.poll(() => wave.getAttribute('aria-valuemax')).toBe('60');
  // A click meets the middle of the slider, which is 30 of 60 seconds.
  await wave.click();
  await expect.poll(time).toBe(30);
  await page.keyboard.press('ArrowRight');
  await expect.poll(time).toBeGreaterThan(30);
  await page.keyboard.type('!');
  // Letters go to the caret behind "top", and the recording must still follow: a "!" typed over a
  // selected recording would have replaced it.
  await expect.poll(() => editor.content()).toMatch(/>top!<.*<vq-media/);

  // The recording still has the focus while one presses a button elsewhere.
  await wave.click();
  // Bold has to act on the caret in the note although the focus is on the recording, so "?" comes
  // out inside a b tag right after "top!".
  await press('Bold');
  await page.keyboard.type('?');
  await expect.poll(() => editor.content()).toMatch(/>top!<b>\?<.*<vq-media/);

  // A drag along it moves what plays, too, and not the recording.
  const { x, y, width } = (await wave.boundingBox())!;
  // From the middle to a quarter of the width: 60 seconds times one quarter gives 15. The move
  // goes in steps so that the page sees a drag and not a single leap.
  await page.mouse.move(x + width / 2, y + 10);
  await page.mouse.down();
  await page.mouse.move(x + width / 4, y + 10, { steps: 5 });
  await page.mouse.up();
  await expect.poll(time).toBe(15);
  // After the drag, Backspace must not delete the recording. The pattern leaves open what it takes
  // from the bold text.
  await page.keyboard.press('Backspace');
  await expect.poll(() => editor.content()).toMatch(/>top!<.*<vq-media/);
});

test('who folds code while writing in it writes on below, also once its menu was open', async () => {
  await editor.setup(`<vq-note><div>top</div>${codeBlock('code')}<div>end</div></vq-note>`, {
    editable: true,
  });
  const code = page.getByText('code', { exact: true });
  await code.hover();
  // Opens the block's menu and closes it again before the code is written in, as the title asks:
  // the menu must not leave a place behind to which the caret is led back later.
  await page.locator('.block-drag-handle:visible').click();
  await page.getByRole('menuitem', { name: 'Copy' }).waitFor();
  await page.keyboard.press('Escape');
  await code.click();
  // Folding is pressed only when the code has the focus; otherwise the test would show the case
  // where nobody writes in it.
  await page.locator('.cm-content:focus').waitFor();
  await page.getByRole('button', { name: 'CodeBlock' }).click();
  await page.keyboard.type('!');
  // Folded code has no place for a caret, so "!" must come before "end", the line below.
  await expect.poll(() => editor.content()).toContain('>!end<');
});

test.each([
  ['writes there', false, '>xcode'],
  ['writes on where the caret is, when the code is folded', true, '>topx<'],
])('who presses the very edge of a code block %s', async (_, isFolded, expected) => {
  await editor.setup(`<vq-note><div>top</div>${codeBlock('code')}</vq-note>`, { editable: true });
  await page.locator('.cm-content').waitFor();
  if (isFolded) await page.getByRole('button', { name: 'CodeBlock' }).click();
  await page.getByText('top', { exact: true }).click();
  const { x, y } = (await page.locator('.codeblock-root').boundingBox())!;
  // The leftmost point of the block, 15 pixels down. In open code the caret goes before the first
  // letter and gives "xcode"; folded code leaves it behind "top".
  await page.mouse.click(x, y + 15);
  await page.keyboard.type('x');
  await expect.poll(() => editor.content()).toContain(expected);
});

// Three ways to lose the code one writes in, each started while its menu has the focus. The table
// directly below must be passed over, so the expected place is the start of "end".
test.each([
  ['folds code', () => page.getByRole('button', { name: 'CodeBlock' }).click()],
  ['deletes it', () => page.getByRole('menuitem', { name: 'Delete' }).click()],
  ['has the app cut it', () => editor.call('execCommand', 'cut')],
])('who %s above a table of ticks writes on below that', async (_, act) => {
  const code = codeBlock('code');
  await editor.setup(`<vq-note>${code}${cellOf('checkBox', {})}<div>end</div></vq-note>`, { editable: true });
  await page.locator('.cm-line').first().click();
  await page.locator('.cm-content:focus').waitFor();
  await page.locator('.block-drag-handle:visible').click();
  // Waits for the menu to take the focus from the code, so that each act starts from the same
  // state.
  await page.locator('[role=menu] :focus').waitFor();
  await act();
  await page.keyboard.type('!');
  await expect.poll(() => editor.content()).toContain('>!end<');
});

test('who switches bold on and then ticks a box writes in bold', async () => {
  await editor.setup('<vq-note><div>top</div><div><vq-todo></vq-todo>task</div></vq-note>', {
    editable: true,
  });
  await page.getByText('top', { exact: true }).click();
  await page.keyboard.press('End');
  // With nothing selected, bold is merely noted for the next letter. Ticking changes the document
  // in between, and that note must outlive the change.
  await press('Bold');
  await page.locator('vq-todo').click();
  await page.keyboard.type('!');
  await expect.poll(() => editor.content()).toContain('<b>!</b>');
});

test('who ticks a box while writing in code writes on there', async () => {
  const note = `<vq-note>${codeBlock('one', 'two')}<div><vq-todo></vq-todo>task</div></vq-note>`;
  await editor.setup(note, { editable: true });
  // The second line is chosen so that a caret set back to the code's start would show: the "!"
  // must follow "two".
  await page.locator('.cm-line').nth(1).click();
  await page.locator('.cm-content:focus').waitFor();
  await page.keyboard.press('End');
  await page.locator('vq-todo').click();
  await page.keyboard.type('!');
  await expect.poll(() => editor.content()).toContain('two!');
});

test('a word that was selected before some code was copied stays', async () => {
  await editor.setup(`<vq-note><div>top</div>${codeBlock('code')}</vq-note>`, { editable: true });
  await page.getByText('top', { exact: true }).dblclick();
  await page.getByText('code', { exact: true }).hover();
  await page.getByText('Copy Code').click();
  await page.keyboard.type('!');
  // Were "top" still selected, "!" would replace it. The word has to stay, with the caret behind
  // it.
  await expect.poll(() => editor.content()).toContain('>top!<');
});

test.each([
  ['code', true],
  ['code', false],
  ['a callout', true],
])(
  '%s is copied, though nobody writes in the note (may one? %s), and the title keeps its writer',
  async (what, editable) => {
    const web = await EditorPage.open(browser, 'web');
    // Shadows the shared page: this test needs a context with clipboard permissions, as it reads
    // back what was copied.
    const { page } = web;
    await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
    await web.initialize();
    const block = what === 'code' ? codeBlock('inside') : callout('<div>inside</div>');
    await web.setup(`<vq-note><div>top</div>${block}</vq-note>`, { editable });
    const title = page.locator('textarea').first();
    // The title takes the focus when one may write, so that copying can be seen to give it back.
    if (editable) await title.click();
    await page.getByText('inside', { exact: true }).hover();
    // Code has a button with text, the callout one with a label; whichever exists is pressed.
    const copy = page.getByText('Copy Code').or(page.locator('.hoverMenu [aria-label=Copy]'));
    await copy.click();
    await expect.poll(() => page.evaluate('navigator.clipboard.readText()')).toMatch(/^inside\n?$/);
    // Without the right to write there is no writer in the title to check, so the copied text is
    // the whole result.
    if (!editable) return;
    await page.keyboard.type(' on');
    expect(await title.inputValue()).toBe('Note on');
  },
);

test('who leaves a long memo by a press on a line below writes there, though the line moves away', async () => {
  await editor.setup(
    `<vq-note><div>top</div>${media('audio', [{ time: 1, text: 'a' }])}<div>end</div></vq-note>`,
    {
      editable: true,
      resources: Object.values(resources),
    },
  );
  await press('Mark');
  // 440 letters make the memo run over several lines, so that leaving it changes the height of
  // what lies above "end".
  await page.keyboard.type('many words '.repeat(40));
  const end = page.getByText('end', { exact: true });
  const { x, y, width, height } = (await end.boundingBox())!;
  // The line's right edge is pressed, which sets the caret behind "end". The mouse goes down and
  // up in separate steps, as the line may move in between.
  await page.mouse.move(x + width, y + height / 2);
  await page.mouse.down();
  // A hand is never quite still.
  await page.mouse.move(x + width + 1, y + height / 2);
  await page.mouse.up();
  await page.keyboard.type('!');
  expect(await editor.content()).toMatch(/<vq-media.*>end!</);
  // The line must have moved down by more than its own height; otherwise the release would still
  // have met it and the case would not be tested. Its text may be "end" or "end!", so both are
  // looked for.
  expect((await end.or(page.getByText('end!')).boundingBox())!.y).toBeGreaterThan(y + height);
});

test('after a press for the format of all heads one writes on in the column’s title', async () => {
  await editor.setup(`<vq-note>${cellOf('text', {})}</vq-note>`, { editable: true });
  await page.locator('[data-column="0"]').dblclick();
  const title = page.getByRole('dialog').getByRole('textbox');
  // The panel selects the old title once it is open.
  const selected = () =>
    title.evaluate((field: HTMLInputElement) => field.selectionEnd! - field.selectionStart!);
  // The old title "A" is one letter long, hence 1. Filling in "B" sooner would let the late
  // selection take hold of it, and "!" would then replace it.
  await expect.poll(selected).toBe(1);
  await title.fill('B');
  await page.getByText('Apply Format To All').click();
  await page.keyboard.type('!');
  expect(await title.inputValue()).toBe('B!');
});

test('after a press for “Replace all” one writes on in what replaces', async () => {
  await editor.setup('<vq-note><div>top</div></vq-note>', { editable: true });
  await page.locator('[data-cmd=searchAndReplace]').click();
  const search = page.getByRole('search');
  await search.getByRole('textbox').fill('top');
  // This press brings up the second field. Until then the search has one textbox, which the line
  // above relies on, as Playwright refuses to fill when several match.
  await search.getByRole('button', { name: 'Replace', exact: true }).click();
  await search.getByRole('textbox').last().fill('end');
  await search.getByRole('button', { name: 'Replace all' }).click();
  await page.keyboard.type('!');
  expect(await search.getByRole('textbox').last().inputValue()).toBe('end!');
});

test('a word that is dragged into the search stays in the note', async () => {
  await editor.setup('<vq-note><div>some word here</div></vq-note>', { editable: true });
  const before = await editor.content();
  // The search can still be open from an earlier test on this page, and pressing its button again
  // could close it.
  if (!(await page.getByRole('search').count())) await page.locator('[data-cmd=searchAndReplace]').click();
  const field = page.getByRole('search').getByRole('textbox').first();
  await field.fill('');
  await page.getByText('some word here').dblclick({ position: { x: 10, y: 8 } });
  // The double click has selected "some", so pressing on it starts a drag of that word. The drop
  // must copy: the field gets the word and the note keeps it.
  await page.mouse.down();
  await field.hover();
  await page.mouse.up();
  await expect.poll(() => field.inputValue()).toBe('some');
  expect(await editor.content()).toBe(before);
});

const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

// Each case gives the keys that follow End in the heading "top", and the texts of all blocks
// afterwards, joined by commas. A formula or picture has no text and leaves an empty place:
// "top,,word,one,two". In the last case the selection runs from the end of "top" to the end of
// "a", so "word" replaces the first small heading and joins "top".
test.each<[what: string, block: string, keys: string[], text: string]>([
  ['code, and its buttons', codeBlock('code'), ['Delete', 'Tab', 'Tab'], 'top,code\n,word,one,two'],
  [
    'code, and looks through its menu',
    codeBlock('code'),
    ['Delete', ...Array(6).fill('Tab'), 'Enter', 'ArrowDown', 'ArrowLeft'],
    'top,code\n,word,one,two',
  ],
  ['a formula', formula('x'), ['Delete', 'Tab'], 'top,,word,one,two'],
  ['a picture', `<img src="${dot}"/>`, ['Delete', 'Tab'], 'top,,word,one,two'],
  ['a picture, and leaves it', `<img src="${dot}"/>`, ['Delete', 'Tab', 'ArrowDown'], 'top,,wordone,two'],
  ['a page’s card that one copies', card('https://a.test/'), ['Delete', 'Tab', 'Enter'], 'top,,word,one,two'],
  ['headings', '<h1>a</h1><h1>b</h1>', ['Shift+ArrowDown', 'Shift+End', 'Tab'], 'topword,b,one,two'],
])('who presses Tab on %s writes on in the note', async (_what, block, keys, text) => {
  await editor.setup(`<vq-note><h1>top</h1>${block}${callout('<div>one</div><div>two</div>')}</vq-note>`);
  await page.locator('#vq-note').getByText('top').click();
  for (const key of ['End', ...keys]) await page.keyboard.press(key);
  await page.keyboard.type('word');
  // Reads the document and not the page, so buttons and menus drawn in a block do not mix with its
  // text. Returning false for a text block stops the walk there, which keeps what lies inside a
  // line from being listed again.
  const lines = await page.evaluate(() => {
    const texts: string[] = [];
    (window as any).VQ.getEditor().view.state.doc.descendants((node: any) => {
      if (node.isTextblock || node.isAtom) texts.push(node.textContent);
      return !node.isTextblock;
    });
    return texts.join();
  });
  expect(lines).toBe(text);
});

/*
 * Drives the note editor in a real browser and checks what keys, clicks, drags and host commands
 * leave in the saved note, on the screen and in the messages to the host. One browser serves the
 * whole run, and its contexts are closed after each test, so tests share no page. Nearly all tests
 * start with open, which loads a note and hands back helpers bound to that page. A test then
 * places the caret, acts, and reads the result through content, notifications or a locator.
 * Results that come late are polled, while those that must be there at once are read directly.
 */
import type { Browser } from 'playwright';
import type { EditorView } from 'prosemirror-view';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { EditorPage, launch } from './editorPage.ts';
import { bookLine, callout, card, codeBlock, formula, thoughtLine } from './kordoBlocks.ts';

/**
 * This global exists in the page, not in the test process. The declaration gives types to
 * functions that are handed to page.evaluate and run over there.
 */
declare const VQ: { getEditor(): { view: EditorView } };

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
// Closes whatever contexts are open in the shared browser, so it relies on the tests running one
// after another: a test still at work beside this one would lose its page.
afterEach(() => Promise.all(browser.contexts().map(context => context.close())));
afterAll(() => browser.close());

/**
 * Expects the blocks without the enclosing vq-note, which is added here. The page is initialized
 * before the note is set up, and a note can be written in unless the caller passes editable:
 * false.
 */
async function open(blocks: string, { client = 'mac', editable = true, darkmode = false } = {}) {
  const editor = await EditorPage.open(browser, client);
  await editor.initialize({ darkmode });
  await editor.setup(`<vq-note>${blocks}</vq-note>`, { editable });
  const { page } = editor;
  // Looks inside the note, so a menu with the same word does not match, and compares the whole
  // text of an element: 'shown' does not find 'shown!', which the tests of folds and undo build
  // on.
  const text = (words: string) => page.locator('#vq-note').getByText(words, { exact: true });
  const run = (...call: unknown[]) => editor.call('execCommand', ...call);
  // Puts the caret at an edge of a line and returns once the editor's own state agrees. The words
  // must be the whole text of their block: for 'hello' and End the text before the caret has to
  // become 'hello', for Home it has to become empty. Until then the key is pressed again.
  async function caret(words: string, side: 'Home' | 'End') {
    await text(words).click();
    // The editor puts its own selection back for a moment after it has got the focus.
    await expect
      .poll(async () => {
        await page.keyboard.press(side);
        return page.evaluate(() => {
          // The browser reports a moved selection a little later. Sending the event by hand makes
          // the editor read the selection now, so the state on the next line belongs to the key
          // just pressed.
          document.dispatchEvent(new Event('selectionchange'));
          const { parent, parentOffset } = VQ.getEditor().view.state.selection.$from;
          return parent.textBetween(0, parentOffset);
        });
      })
      .toBe(side === 'Home' ? '' : words);
  }
  return { editor, page, text, run, caret };
}

test('nothing is typed into what lets a note that starts with a heading be selected', async () => {
  const { editor, page, caret } = await open('<h1>head</h1><div>text</div>');
  const marker = page.locator('.heading-all-selected');
  await caret('head', 'Home');
  await page.keyboard.press('Backspace');
  // The caret is placed anew, because the Backspace before the heading may have moved it. If the
  // letter went into the marker instead of the heading, the note would lack 'ahead'.
  await caret('head', 'Home');
  await page.keyboard.type('a');
  expect(await editor.content()).toContain('ahead');
  await editor.setup('<vq-note><h1>head</h1></vq-note>', { guid: 'n2' });
  expect(await marker.textContent()).toBe('x');
  await caret('head', 'Home');
  await page.keyboard.press('Enter');
  expect(await marker.count()).toBe(0);
});

describe('links and cards', () => {
  test('a link of a read-only note goes to the host, by click and by key', async () => {
    const { editor, page, text } = await open('<div><a href="https://a.test/">link</a></div>', {
      editable: false,
    });
    const address = page.url();
    await text('link').click();
    await page.locator('#vq-note a').press('Enter');
    // Two equal messages are expected, one for the click and one for Enter. The array must match
    // in length too, so a third message would fail here.
    expect(await editor.notifications('openLink')).toMatchObject(Array(2).fill({ href: 'https://a.test/' }));
    // An unchanged address shows that the browser did not follow the link itself.
    expect(page.url()).toBe(address);
    // Who only selects its words opens nothing.
    const ends = { sourcePosition: { x: 2, y: 9 }, targetPosition: { x: 20, y: 9 } };
    await text('link').dragTo(text('link'), ends);
    // Proves that the drag did select something. Without this, a drag that had no effect would
    // also leave the count of messages at two.
    expect(await page.evaluate(() => `${getSelection()}`)).toMatch(/^l/);
    expect(await editor.notifications('openLink')).toHaveLength(2);
  });

  test('a click by a hand that is not quite still selects no letter, and opens a link with Control', async () => {
    const { editor, page, text } = await open('<div><a href="https://a.test/">MMMM</a></div>');
    // Finds the middle of the second letter by measuring the range from offset 1 to 2 of the first
    // text node. That is the point where the nearest caret position changes from before the letter
    // to behind it.
    const middle = await text('MMMM').evaluate(element => {
      const [range, words] = [new Range(), document.createTreeWalker(element, NodeFilter.SHOW_TEXT)];
      range.setStart(words.nextNode()!, 1);
      range.setEnd(words.currentNode, 2);
      const { left, right, top, bottom } = range.getBoundingClientRect();
      return { x: Math.round((left + right) / 2), y: Math.round((top + bottom) / 2) };
    });
    // Travels two pixels across that middle with the button down, so the press begins nearer to
    // offset 1 and ends nearer to offset 2. Taken literally, this would select one letter.
    const press = async () => {
      await page.mouse.move(middle.x - 1, middle.y);
      await page.mouse.down();
      await page.mouse.move(middle.x + 1, middle.y);
      await page.mouse.up();
    };
    await page.keyboard.down('Control');
    await press();
    await page.keyboard.up('Control');
    await expect.poll(() => editor.notifications('openLink')).toMatchObject([{ href: 'https://a.test/' }]);
    await press();
    await page.keyboard.type('x');
    // The caret stood at offset 1, hence 'MxMMM'. Had the second letter been selected, the x would
    // have replaced it and left 'MxMM'.
    await expect.poll(() => editor.content()).toContain('MxMMM');
  });

  test('a click opens a web page once; beside it, or on a file, nothing', async () => {
    const { editor, page } = await open(card('https://a.test/') + card('file:///etc/passwd'), {
      editable: false,
    });
    const [web, file] = [0, 1].map(i => page.locator('[type="bookmark"]').nth(i));
    // The two clicks that must do nothing come before the one that opens the page. A message
    // caused by them would stand in the list next to the expected one and break the match.
    await file.click();
    const box = (await web.boundingBox())!;
    await page.mouse.click(box.x - 12, box.y + box.height / 2);
    await web.click();
    await expect.poll(() => editor.notifications('openLink')).toMatchObject([{ href: 'https://a.test/' }]);
    expect(await editor.notifications('bookmark')).toEqual([]);
  });

  test.each([
    [true, 'bookmark'],
    [false, 'openLink'],
  ])('a tap tells the host once (editable: %s)', async (editable, name) => {
    const { editor, page } = await open(card('https://a.test/'), { client: 'android', editable });
    const box = (await page.locator('[type="bookmark"]').boundingBox())!;
    // A tap through the DevTools protocol is a gesture of the browser itself, with the mouse
    // events that follow a touch. Code that answered both the touch and the click would tell the
    // host twice.
    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setTouchEmulationEnabled', { enabled: true });
    await session.send('Input.synthesizeTapGesture', {
      x: box.x + 40,
      y: box.y + 20,
      gestureSourceType: 'touch',
    });
    await expect.poll(() => editor.notifications(name)).toHaveLength(1);
  });

  // The title shows the index of the case (%#), since the block itself is long markup.
  test.each([
    [card('https://a.test/'), '[type="bookmark"]'],
    [formula('x^2'), '.mathblockOuter'],
  ])('a menu deletes its block after the text above has grown: %#', async (block, selector) => {
    const { editor, page, caret } = await open(`<div>hello</div>${block}<div>end</div>`);
    await caret('hello', 'End');
    await page.locator(selector).hover();
    // The menu was opened by the hover, and these six characters then push the block six positions
    // on. A menu that kept the position from its opening would delete the wrong range, which the
    // check for 'hello world' would reveal.
    await page.keyboard.type(' world');
    await page.getByRole('button', { name: /^Delete/ }).click();
    await expect.poll(() => page.locator(selector).count()).toBe(0);
    expect(await editor.content()).toContain('hello world');
  });
});

describe('folds', () => {
  // Builds the common start: the first section is folded, the second open. The '!' typed
  // beforehand turns 'shown' into 'shown!' and leaves one text change to undo, made before the
  // fold.
  async function folded() {
    const opened = await open('<h2>First</h2><div>hidden</div><h2>Second</h2><div>shown</div>');
    await opened.caret('shown', 'End');
    await opened.page.keyboard.type('!');
    await opened.text('First').hover();
    const arrow = opened.page.locator('.heading-arrow').first();
    // The other button is for the menu.
    await arrow.dispatchEvent('mousedown', { button: 2 });
    // If the press of the other button had folded the section already, this click would open it
    // again and the wait below would fail.
    await arrow.click();
    await opened.text('hidden').waitFor({ state: 'hidden' });
    return opened;
  }

  // The start of 'Second' lies right behind the hidden text and the end of 'First' right before
  // it, so these edits touch the fold from both sides. An edit given as a string is a key; one
  // given as an array is a command with its arguments.
  test.each([
    ['Second', 'Home', 'Backspace'],
    ['Second', 'Home', 'Enter'],
    ['First', 'End', 'Delete'],
    ['First', 'End', ['inserthorizontalrule']],
    ['Second', 'Home', ['resources', { action: 'insert', hash: 'a', mime: 'text/plain' }]],
    ['Second', 'Home', ['paste', '<table><tr><td>a</td></tr></table>']],
    ['First', 'End', ['paste', { type: 'plain', value: 'a\nb' }]],
  ] as const)('an edit at the edge opens the section: %s, %s, %j', async (line, side, edit) => {
    const { page, caret, run } = await folded();
    await caret(line, side);
    await (typeof edit === 'string' ? page.keyboard.press(edit) : run(...edit));
    // innerText leaves out what is not displayed, so 'hidden' can match only after the section has
    // opened.
    await expect.poll(() => page.locator('#vq-note').innerText()).toMatch(/hidden[\s\S]*shown/);
  });

  test('no edit puts text out of sight', async () => {
    const { page, text } = await folded();
    const [first, second] = await Promise.all(['First', 'Second'].map(words => text(words).boundingBox()));
    // Selects from inside 'First' to inside 'Second', across the folded text. After Backspace the
    // rest of both headings may join, and 'shown!' must not end up in the fold: waitFor asks for
    // it to be visible.
    await page.mouse.move(first!.x + 20, first!.y + 10);
    await page.mouse.down();
    await page.mouse.move(second!.x + 40, second!.y + 10, { steps: 5 });
    await page.mouse.up();
    await page.keyboard.press('Backspace');
    await text('Second').waitFor({ state: 'detached' });
    await text('shown!').waitFor();
  });

  test('a last section stays folded while one writes in the title, and opens for who writes there', async () => {
    const { page, text, run } = await open('<div>intro</div><h2>Last</h2><div>hidden</div>');
    await text('Last').hover();
    await page.locator('.heading-arrow').first().click();
    await text('hidden').waitFor({ state: 'hidden' });
    await run('blur');
    // As the title's field does when it gets the focus.
    await run('clearselection');
    expect(await text('hidden').isVisible()).toBe(false);
    await run('focus');
    // With the focus back, the caret is at the end of the note, which lies inside the fold.
    // Writing there has to open the section, and the '!' lands behind 'hidden'.
    await page.keyboard.type('!');
    await text('hidden!').waitFor();
  });

  test('a folded heading stays out of a callout', async () => {
    const { editor, page, text } = await open(
      `<h2>First</h2><div>hidden</div><h2>Second</h2>${callout('<div>called</div>')}`,
    );
    await text('First').hover();
    await page.locator('.heading-arrow').first().click();
    await text('hidden').waitFor({ state: 'hidden' });
    // Read after folding, so the comparison covers the drag alone and not a change that the fold
    // makes to the saved note.
    const before = await editor.content();
    await page.locator('.block-drag-handle:visible').first().hover();
    await page.mouse.down();
    await text('called').hover();
    // A second move inside the callout, to a fixed spot, so that the drag gets another mouse move
    // over its target before the button is let go.
    await text('called').hover({ position: { x: 20, y: 10 } });
    await page.mouse.up();
    expect(await editor.content()).toBe(before);
  });

  test('the caret passes folded code, and a search opens it', async () => {
    const { editor, page, caret } = await open(`<div>above</div>${codeBlock('one')}<div>below</div>`, {
      client: 'web',
    });
    const code = page.locator('.code-block');
    // The code editor comes later than the note. Folding has to wait until its first line is
    // there.
    await page.locator('.cm-line').first().waitFor();
    await code.hover();
    await code.locator('[aria-expanded=true]').first().click();
    await caret('above', 'End');
    await page.keyboard.press('ArrowDown');
    await page.keyboard.type('x');
    // One ArrowDown leads from the end of 'above' to the start of 'below', which is why the letter
    // stands before the word and not in the code.
    expect(await editor.content()).toContain('xbelow');
    expect(await page.locator('.cm-line').first().isVisible()).toBe(false);
    await page.setViewportSize({ width: 1400, height: 800 });
    await page.locator('[data-cmd=searchAndReplace]').click();
    await page.getByRole('search').getByRole('textbox').fill('one');
    // waitFor asks for a visible element, so a match that is marked inside code still folded is
    // not enough.
    await page.locator('.cm-line .current-match').waitFor();
  });

  test('undo takes back the text, not the fold', async () => {
    const { text, run } = await folded();
    await run('undo');
    // The exact text 'shown' exists again only when the '!' is gone. The fold was made after that
    // letter, so if folding were an undo step, this one undo would have opened the section
    // instead.
    await text('shown').waitFor();
    expect(await text('hidden').isVisible()).toBe(false);
  });

  test('who presses a line above a folded last section writes there, and the section stays folded', async () => {
    const { editor, page, text, caret } = await open('<div>intro</div><h2>Last</h2><div>hidden</div>');
    await text('Last').hover();
    await page.locator('.heading-arrow').first().click();
    await text('hidden').waitFor({ state: 'hidden' });
    await caret('intro', 'End');
    await page.keyboard.type('!');
    // The pattern ties 'hidden' directly to the end of the note, so no empty line may have been
    // added below it, and the '!' must be in the line that was pressed.
    expect(await editor.content()).toMatch(/>intro!<.*>hidden<\/div><\/vq-note>/);
    expect(await text('hidden').isVisible()).toBe(false);
  });
});

describe('code', () => {
  test('what is typed before the code editor has come is saved', async () => {
    const { editor, page } = await open('<div><br/></div>');
    await page.locator('#vq-note .p').click();
    // Backticks and space make the block, and the letters follow without waiting for .cm-line, as
    // other tests do. They must reach the saved note even if the code editor is not there to take
    // them.
    await page.keyboard.type('``` abc');
    expect(await editor.content()).toMatch(/--vq-codeblock.*abc/);
  });

  test('follows the note in being editable, in the next note too', async () => {
    const { editor, page, run } = await open(codeBlock('a'), { editable: false });
    const isEditable = () => page.locator('.cm-content').getAttribute('contenteditable');
    await expect.poll(isEditable).toBe('false');
    await run('active', true);
    await expect.poll(isEditable).toBe('true');
    await run('active', false);
    // force skips Playwright's own checks before a click, so the double-click is sent even if the
    // title accepts no pointer in a locked note. No input may appear.
    await page.locator('.cm-title').dblclick({ force: true });
    expect(await page.locator('input.cm-title').count()).toBe(0);
    // The editor is locked at this point and setup gets no editable option, so the new note has to
    // make its code editable again by itself.
    await editor.setup(`<vq-note><div>text</div>${codeBlock('b')}</vq-note>`, { guid: 'n2' });
    await expect.poll(isEditable).toBe('true');
  });

  test('a selection that is drawn into it takes it whole, and shows that', async () => {
    const { editor, page, text } = await open(`<div>above</div>${codeBlock('one', 'two')}<div>below</div>`);
    // Draws a selection from the line 'above' to a line of the code, counted from 0. The target is
    // measured before the button goes down, and the eight steps give the editor moves on the way,
    // not just at the end.
    const drawTo = async (index: number) => {
      await text('above').hover({ position: { x: 20, y: 10 } });
      const { x, y } = (await page.locator('.cm-line').nth(index).boundingBox())!;
      await page.mouse.down();
      await page.mouse.move(x + 20, y + 10, { steps: 8 });
      await page.mouse.up();
    };
    await page.locator('.cm-line').first().waitFor();
    await drawTo(1);
    await expect.poll(() => page.locator('.code-block.selected').count()).toBe(1);
    // Ending on the first line leaves the block out of the selection, unlike ending on the second.
    // Backspace must then leave both lines of code as they were.
    await drawTo(0);
    await expect.poll(() => page.locator('.code-block.selected').count()).toBe(0);
    await page.keyboard.press('Backspace');
    expect(await editor.content()).toMatch(/codeblock[^>]*>one\ntwo/);
  });

  test('once it is copied, the next key writes where the writer was', async () => {
    const { editor, page } = await open(codeBlock('one', 'two'));
    await page.locator('.cm-line').first().click();
    await page.keyboard.press('End');
    await page.getByText('Copy Code').click();
    await expect.poll(() => editor.notifications('copy')).toHaveLength(1);
    await page.keyboard.press('Enter');
    await page.keyboard.type('x');
    // The x stands on a line of its own between the two, so the caret was still at the end of
    // 'one'. A selection left over from copying would have been replaced by Enter.
    expect(await editor.content()).toContain('one\nx\ntwo');
  });

  test('its name is saved while it is composed; the name and the languages lead back into the code', async () => {
    const { editor, page, run } = await open(codeBlock('one'));
    await page.locator('.cm-line').first().click();
    await page.locator('.cm-title').dblclick();
    const session = await page.context().newCDPSession(page);
    await composeWord(session, 'にほ');
    // Nothing is pressed between composing and this reading, so the name must reach the note
    // without Enter or a change of focus.
    expect(await editor.content()).toContain('にほ');
    // Locking the note has to take away an open name field. After unlocking, the field is opened
    // afresh to test the way back by Tab.
    await run('active', false);
    await expect.poll(() => page.locator('input.cm-title').count()).toBe(0);
    await run('active', true);
    await page.locator('.cm-title').dblclick();
    await page.locator('input.cm-title').press('Tab');
    await page.keyboard.type('well ');
    await page.locator('.code-block').hover();
    await page.getByText('Plain Text').click();
    // These letters go to the open list of languages, not into the code. Escape closes it without
    // a choice, and the label is still 'Plain Text' when it is clicked again below.
    await page.keyboard.type('go');
    await page.keyboard.press('Escape');
    await page.keyboard.type('typed');
    await page.locator('.code-block').hover();
    await page.getByText('Plain Text').click();
    await page.getByRole('button', { name: 'Python' }).first().click();
    await page.keyboard.type(' on');
    // 'well ', 'typed' and ' on' were written in three goes, after the name, after Escape and
    // after choosing Python. They stand together only if the caret kept its place in the code and
    // 'go' stayed out of it. The s flag lets the dot cross line ends.
    expect(await editor.content()).toMatch(/Python.*well typed on/s);
  });

  test('its name is written, and undone, in one go', async () => {
    const { editor, page, run } = await open(codeBlock('one'));
    await page.locator('.cm-title').dblclick();
    await page.keyboard.type('Report');
    await page.keyboard.press('Enter');
    expect(await editor.content()).toContain('Report');
    await run('undo');
    // Looks for 'Rep' instead of the full name, because an undo by single letters would leave
    // 'Repor' and pass a check for 'Report'.
    expect(await editor.content()).not.toContain('Rep');
  });

  test('the app takes the focus away from it', async () => {
    const { page, run } = await open(codeBlock('one'), { client: 'android' });
    await page.locator('.cm-line').first().click();
    await page.locator('.cm-content:focus').waitFor();
    await run('unselect');
    await expect.poll(() => page.locator('.cm-content:focus').count()).toBe(0);
  });

  test('a rule goes below the block', async () => {
    const { editor, page, run } = await open(codeBlock('one', 'two'));
    await page.locator('.cm-line').first().click();
    await run('inserthorizontalrule');
    // The caret is in the first line, yet the rule must come behind the closing tag, with both
    // lines of code still together.
    expect(await editor.content()).toMatch(/one\ntwo\n?<\/div><hr/);
  });
});

describe('lists and lines', () => {
  // Reads the labels in document order from their data-text, so a list of two items gives ['1.',
  // '2.'].
  const prefixes = async ({ page }: EditorPage) =>
    page.locator('.list-prefix').evaluateAll(all => all.map(({ dataset }) => dataset.text));

  test('nested lists follow the kind of the list around them', async () => {
    // Only the outermost list varies; the two inside are ul in both cases. The prefixes after the
    // command can thus be compared with those of a note that was written as ul from the start.
    const nested = (outer: string) => `<${outer}><li>a</li><ul><li>b</li><ul><li>c</li></ul></ul></${outer}>`;
    const { editor, caret, run } = await open(nested('ol'));
    await caret('a', 'End');
    await run('insertunorderedlist');
    const changed = await prefixes(editor);
    await editor.setup(`<vq-note>${nested('ul')}<ol start="0"><li>d</li></ol></vq-note>`, { guid: 'n2' });
    // The last entry checks that start="0" is kept and not taken for a missing number.
    expect(await prefixes(editor)).toEqual([...changed, '0.']);
  });

  test('a number that is typed above a list begins that one', async () => {
    const { editor, page, caret } = await open('<div>new</div><ol><li>a</li><li>b</li></ol>');
    await caret('new', 'Home');
    await page.keyboard.type('1. ');
    // The typed line becomes the first item of the same list, so the old items 1 and 2 move on to
    // 2 and 3.
    expect(await prefixes(editor)).toEqual(['1.', '2.', '3.']);
  });

  test('a list goes on with its numbers below what is put into it, and counts anew below text', async () => {
    const { editor, run } = await open('');
    const pasted = (value: string) => ['paste', { type: 'html', value }];
    // Places count one for each letter and each opening or closing of a node. Position 10 is in
    // the empty second item, and 5 lies between 'n' and 'e' of the first. A callout there takes
    // the item's place and numbering goes on (3, 4); outdent turns the item into text, and the
    // list below begins at 1 even when the upper one started at 3.
    const cases: [place: number, command: unknown[], expected: string, start?: number][] = [
      [10, ['baidumap', {}], '1. 2. 3.'],
      [10, ['inserttable'], '1. 2. 3.'],
      [10, ['callout'], '1. 2.'],
      [10, pasted('<hr>'), '1. 2.'],
      [5, pasted('<table><tr><td>cell</td></tr></table>'), '1. 2. 3. 4.'],
      [10, ['outdent'], '1. 1.'],
      [10, pasted('<h2>part</h2>'), '1. 1.'],
      [10, ['outdent'], '3. 1.', 3],
      [10, ['callout'], '3. 4.', 3],
    ];
    for (const [i, [place, command, expected, start = 1]] of cases.entries()) {
      const list = `<ol start="${start}"><li><div>one</div></li><li><div><br/></div></li><li><div>three</div></li></ol>`;
      await editor.setup(`<vq-note>${list}<div>end</div></vq-note>`, { guid: `list${i}` });
      await run('selection', { anchor: place, head: place, focus: true });
      await run(...command);
      // The command is passed as the message, so that a failure tells which row of the table it
      // belongs to.
      expect((await prefixes(editor)).join(' '), JSON.stringify(command)).toBe(expected);
    }
    const items = ['one', 'two', 'three'].map(item => `<li><div>${item}</div></li>`).join('');
    await editor.setup(`<vq-note><ol><li><div>above</div></li><ol>${items}</ol></ol></vq-note>`);
    // Counted the same way through the nested list, position 20 is the start of 'two'. Led out, it
    // becomes number 2 of the outer list, and 'three' begins a nested list of its own with 'a.'.
    await run('selection', { anchor: 20, head: 20, focus: true });
    await run('outdent');
    expect((await prefixes(editor)).join(' '), 'an item led out of a nested list').toBe('1. a. 2. a.');
  });

  test('a new to-do line keeps indent and alignment', async () => {
    const { editor, page, caret } = await open(
      '<div style="margin-left:40px;text-align:center;"><vq-todo checked="true"/>task</div>',
    );
    await caret('task', 'End');
    await page.keyboard.press('Enter');
    await page.keyboard.type('next');
    // Captures the style of each line that begins with a check box. The second is the line made by
    // Enter, and its style must equal the first to the letter.
    const [first, second] = Array.from((await editor.content()).matchAll(/<div (style="[^"]*")><vq-todo/g));
    expect(second[1]).toBe(first[1]);
  });

  test('making a check list takes no tick away', async () => {
    const ticked = (words: string) => `<div><vq-todo checked="true"/>${words}</div>`;
    const { editor, page, caret, run } = await open(
      `<div>plain</div><blockquote>${ticked('quoted')}</blockquote><ul><li>${ticked('item')}</li></ul><div>end</div>`,
    );
    await caret('plain', 'Home');
    await page.keyboard.press('Control+Shift+End');
    // The keys have just selected the whole note. The event makes the editor take that selection
    // over before the command reads it.
    await page.evaluate(() => document.dispatchEvent(new Event('selectionchange')));
    await run('inserttodolist');
    const boxes = (await editor.content()).match(/checked="\w+"/g);
    // In order: 'plain', 'quoted', 'item', 'end'. The lines without a box get an empty one, and
    // the two that were ticked stay ticked.
    expect(boxes).toEqual(['false', 'true', 'true', 'false'].map(state => `checked="${state}"`));
  });

  test('a passage shows its handle at its first line', async () => {
    const { page, text } = await open(
      bookLine('g', 'one') + bookLine('g', 'two') + thoughtLine('g', 'three'),
    );
    await text('three').hover();
    const handle = (await page.locator('.block-drag-handle:visible').boundingBox())!;
    // The pointer is on the third line of the group, but a handle above the second line can belong
    // only to the first.
    expect(handle.y).toBeLessThan((await text('two').boundingBox())!.y);
  });

  test('a key with Alt is no shortcut', async () => {
    const { editor, page, caret } = await open('<div>a</div>', { client: 'web' });
    await caret('a', 'End');
    await page.keyboard.type('b');
    await page.keyboard.press('Control+Alt+z');
    // Control+Alt+z must not undo the b. Some keyboards send Control and Alt together for AltGr,
    // which is used to write characters.
    expect(await editor.content()).toContain('ab');
  });
});

test('the menu of a block that begins the note is not under the toolbar', async () => {
  // Goes past open because that helper offers no way to hide the note's header. Without the header
  // the callout is at the very top, next to the toolbar.
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize({ rte: { showNoteHeader: false } });
  await editor.setup(`<vq-note>${callout('<div>gone</div>')}<div>stays</div></vq-note>`);
  await editor.page.getByText('gone').hover();
  // Playwright clicks only where the button itself would get the press, so a toolbar lying over it
  // makes this step fail.
  await editor.page.locator('vq-callout').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(async () => (await editor.content()).replace(/<[^>]*>/g, '')).toBe('stays');
});

test.each([
  ['a check box', '<div><vq-todo checked="false"/>words to select</div>', 'vq-todo'],
  ['a button of the menu above', callout('<div>words to select</div>'), '.hoverMenu [aria-label=Delete]'],
])('text can be selected up to %s, which isn’t pressed by that', async (_, block, control) => {
  const { editor, page, text } = await open(`<div>top</div>${block}`, { client: 'web' });
  const before = await editor.content();
  await text('words to select').hover();
  await page.mouse.down();
  // The button goes down on the words and comes up on the control. For the check box or Delete
  // this is no click of their own, so the saved note has to stay the same.
  await page.locator(control).hover();
  await page.mouse.up();
  // A menu's button does its work a moment after the press.
  await page.evaluate(() => new Promise(done => setTimeout(done, 50)));
  expect(await editor.content()).toBe(before);
});

test('handles and menus go when nobody may write any more', async () => {
  const { page, text, run } = await open(`<ul><li>item</li></ul>${callout('<div>called</div>')}`);
  await text('called').click({ button: 'right' });
  const menu = page.getByText('Delete', { exact: true });
  await menu.waitFor();
  // Locking must remove what is already open, here the menu and below the list handle. The note is
  // unlocked in between so that the handle can appear at all.
  await run('active', false);
  await menu.waitFor({ state: 'detached' });
  await run('active', true);
  await text('item').hover();
  const handle = page.locator('.list-drag-handle');
  await handle.waitFor({ state: 'attached' });
  await run('active', false);
  await handle.waitFor({ state: 'detached' });
});

test('plain text is in the note when its paste is answered', async () => {
  const { editor, caret, run } = await open('<div>a</div>');
  await caret('a', 'End');
  await run('paste', { type: 'plain', value: '**pasted**' });
  // Read at once, without polling: when the paste command has returned, its text must already be
  // in the note.
  expect(await editor.content()).toContain('pasted');
});

test('a link and highlighted words can be seen in dark cells and callouts', async () => {
  const lit = (words: string, colour: string) => `<span style="background-color: ${colour};">${words}</span>`;
  const link = `<div><a href="https://a.example">a link</a>${lit('pale', '#FFF199')}${lit('deep', '#222222')}</div>`;
  const dark = btoa(JSON.stringify({ bgColorId: 'color27355F' }));
  const { text } = await open(
    `${link}<table><tbody><tr><td style="background-color: #0081c2;">${link}</td></tr></tbody></table>` +
      `<div style="--vq-callout:${dark};">${link}</div>`,
  );
  // Gives one computed colour for each place the words occur, in document order: plain text, dark
  // cell, dark callout. Computed colours come in rgb form, so the expected values are written that
  // way.
  const coloursOf = (words: string) =>
    text(words).evaluateAll(all => all.map(each => getComputedStyle(each).color));
  const [white, grey] = ['rgb(255, 255, 255)', 'rgb(51, 51, 51)'];
  await expect.poll(() => coloursOf('a link')).toEqual(['rgb(51, 119, 221)', white, white]);
  // The pale highlight is light wherever it lies, so its letters stay dark grey even where the
  // text around them turns white.
  expect(await coloursOf('pale')).toEqual([grey, grey, grey]);
  expect(await coloursOf('deep')).toEqual([grey, white, white]);
});

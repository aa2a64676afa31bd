/** WebKit tells of edits in ways of its own. The page gets here what it was seen to get there. */
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { DravoShellPage, lines, note } from '../dravo/dravoShellPage.ts';
import { EditorPage } from '../kordo/editorPage.ts';
import { codeBlock } from '../kordo/kordoBlocks.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

/**
 * Has to run before the page's scripts, which may read the vendor while loading. It is sent to the
 * page as source text, so it can use nothing from outside its own body.
 */
function actAsWebKit(): void {
  Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' });
  const run = document.execCommand.bind(document);
  // Sends `beforeinput` ahead of the command. If the page cancels the event, `dispatchEvent` gives
  // false, the command is not run and the caller gets false.
  document.execCommand = (name, ...rest) => {
    const inputType = name === 'bold' ? 'formatBold' : name;
    const event = new InputEvent('beforeinput', { inputType, bubbles: true, cancelable: true });
    return document.activeElement!.dispatchEvent(event) && run(name, ...rest);
  };
}

/** Nothing follows from the event but what the page does. True: it has kept the browser from acting. */
const announce = (page: Page, inputType: string, data: string | null = null) =>
  page.evaluate(
    ([value, text]) => {
      const event = new InputEvent('beforeinput', { data: text, bubbles: true, cancelable: true });
      // The constructor drops the types that only WebKit knows.
      return !document.activeElement!.dispatchEvent(Object.defineProperty(event, 'inputType', { value }));
    },
    [inputType, data],
  );

/**
 * Lists the text that directly follows a tag, with `!` for the start of bold:
 * `<td><b>one</b></td>` gives `['!one']`. It is null, not an empty list, when there is no text.
 */
const words = (saved = '') => saved.replace(/<b>/g, '!').match(/(?<=>)[^<]+/g);

// The third column is what the cells hold afterwards. Bold reaches both cells, the text replaces
// only what is in the second, and the start of a composition deletes nothing.
test.each<[string, (page: Page) => Promise<unknown>, string[]]>([
  ['the key for bold', page => page.keyboard.press('Control+b'), ['!one', '!two']],
  ['text without a key', page => announce(page, 'insertText', 'X'), ['one', 'X']],
  ['the start of a composition', page => announce(page, 'deleteByComposition'), ['one', 'two']],
])("%s in Dravo's selected cells", async (_, act, expected) => {
  const dravo = await DravoShellPage.open(browser, { before: actAsWebKit });
  await dravo.show(`<table><tr><td>${lines('one')}</td><td>${lines('two')}</td></tr></table>`);
  await dravo.page.getByText('one').click();
  await dravo.page.getByText('two').click({ modifiers: ['Shift'] });
  // The next step acts on the selected cells, so it must wait until both are marked.
  await expect.poll(() => dravo.page.locator('td.selected').count()).toBe(2);
  await act(dravo.page);
  expect(words(await dravo.saved())).toEqual(expected);
});

test('a composition over two lines begins in one, which the editors have joined themselves', async () => {
  const content = `<h1>one</h1>${lines('two')}`;
  const dravo = await DravoShellPage.open(browser);
  await dravo.show(content);
  const kordo = await EditorPage.open(browser);
  await kordo.initialize();
  await kordo.setup(note(content));
  // Each editor comes with its own way to read what it has saved. What precedes `<vq-note` is cut
  // off for the second, or `words` would list text from there too.
  for (const [page, saved] of [
    [dravo.page, () => dravo.saved()],
    [kordo.page, async () => (await kordo.content()).replace(/^.*?<vq-note/s, '')],
  ] as const) {
    await page.getByText('two').click();
    // Leaves the caret behind the `t` of `two`. The click with Shift then stretches the selection
    // back to the end of `one`, so the `t` and the break between the lines go: `one` and `wo` make
    // `onewo`.
    for (const key of ['End', 'ArrowLeft', 'ArrowLeft']) await page.keyboard.press(key);
    await page.getByText('one').click({ modifiers: ['Shift'] });
    // Announced again until the editor has taken up the selection and answers for it.
    await expect.poll(() => announce(page, 'deleteByComposition')).toBe(true);
    expect(words(await saved())).toEqual(['onewo']);
  }
});

test.each([
  ['a line into a cell', 'one', 'two'],
  ['a cell to a line behind the table', 'two', 'six'],
])('in Dravo a composition takes what a letter would: from %s', async (_, from, to) => {
  const dravo = await DravoShellPage.open(browser);
  const { page } = dravo;
  const left: unknown[] = [];
  // The same selection is replaced by a typed letter and then by a composition, each time in a
  // fresh note. The first result sets the measure for the second.
  for (const write of [() => page.keyboard.type('X'), () => announce(page, 'deleteByComposition')]) {
    await dravo.show(`${lines('one')}<table><tr><td>${lines('two')}</td></tr></table>${lines('six')}`);
    await page.evaluate(
      words => {
        const texts = words.map(word => {
          const walker = document.createTreeWalker(document.querySelector('vq-note')!, NodeFilter.SHOW_TEXT);
          while (walker.nextNode()) if (walker.currentNode.nodeValue === word) break;
          return walker.currentNode;
        });
        // Runs from behind the first letter of one word to behind the second of the other: `o|ne`
        // to `tw|o`.
        getSelection()!.setBaseAndExtent(texts[0], 1, texts[1], 2);
      },
      [from, to],
    );
    // The selection was set past the editor, which needs a moment to notice it.
    await dravo.settle();
    await write();
    // Only the typed letter leaves an `X`; without it the two results can be compared.
    left.push(words((await dravo.saved())!.replace('X', ''))?.join());
  }
  expect(left[1]).toBe(left[0]);
  // Two rounds that both deleted nothing would be equal as well.
  expect(left[0]).not.toBe('one,two,six');
});

async function kordoWith(between: string, selection: object): Promise<EditorPage> {
  const kordo = await EditorPage.open(browser, 'mac');
  // An init script works only from the next load on, hence the reload, and only after that the
  // editor is initialized.
  await kordo.page.addInitScript(actAsWebKit);
  await kordo.page.reload();
  await kordo.initialize();
  await kordo.setup(note(lines('top') + between + lines('end')));
  // The field for code appears later than the note itself.
  if (between === code) await kordo.page.locator('.cm-content').waitFor();
  await kordo.page.evaluate(selection => {
    const { view } = (window as any).VQ.getEditor();
    // The class of the current selection extends the general one, whose `fromJSON` chooses the
    // right class by `type`. The subclass's own would not read the other kinds.
    const Selection = Object.getPrototypeOf(view.state.selection.constructor);
    view.focus();
    const tr = view.state.tr.setSelection(Selection.fromJSON(view.state.doc, selection));
    // ProseMirror marks a selection made with the mouse in this way.
    view.dispatch(tr.setMeta('pointer', true));
  }, selection);
  return kordo;
}

const code = codeBlock('code');
const picture = '<img src="data:,"/>';
/**
 * The paragraph `top` takes up positions 0 to 5, so 5 is where the block behind it starts.
 */
const block = { type: 'node', anchor: 5 };
/**
 * The code block opens at 5 and its text at 6, so 7 lies behind the `c`. Its text ends in a line
 * break, which `shownBy` leaves out, so the last paragraph opens at 12 and 14 lies behind the `e`
 * of `end`. Replacing this selection leaves `c` and `nd`.
 */
const upIntoCode = { type: 'text', anchor: 14, head: 7 };

/**
 * Shortens ProseMirror's own description of the document: `doc(p("top"), hr, p("end"))` becomes
 * `ptop, hr, pend`.
 */
const shownBy = async ({ page }: EditorPage) =>
  (await page.evaluate<string>('String(VQ.getEditor().view.state.doc)')).replace(/^doc|["()]|\\n/g, '');

// A selected rule stays and the text gets a line of its own behind it, while a selected picture is
// replaced.
test.each([
  ['a rule', '<hr/>', block, 'ptop, hr, pX, pend'],
  ['a picture', picture, block, 'ptop, pX, pend'],
  ['code and a line', code, upIntoCode, 'ptop, codeblockcX, pnd'],
])('text of which only `textInput` tells is written: %s', async (_, between, selection, expected) => {
  const kordo = await kordoWith(between, selection);
  await kordo.page.evaluate(() => {
    // `Event` ignores a `data` option, so the text is put on the finished object.
    const event = new Event('textInput', { bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(Object.assign(event, { data: 'X' }));
  });
  expect(await shownBy(kordo)).toBe(expected);
});

test('selected lines are joined by the editor, whichever key or menu of a Mac deletes them', async () => {
  const kordo = await kordoWith('', { type: 'text', anchor: 2, head: 7 });
  expect(await announce(kordo.page, 'deleteContent')).toBe(true);
  // Position 2 is behind the `t` of `top` and 7 behind the `e` of `end`, which leaves `t` and `nd`
  // in one line.
  expect(await shownBy(kordo)).toBe('ptnd');
});

test.each([
  ['a rule', '<hr/>', 'ptop, hr, pn, pend'],
  ['a picture', picture, 'ptop, pn, pend'],
])('a composition ahead of its key keeps its first letter selected: %s', async (_, between, expected) => {
  const kordo = await kordoWith(between, block);
  // Plays a composition in the order of its events, with no key before it: the start, the letter
  // put into the page and selected, then `input`. The selection is read in the same call, right
  // after the editor's handlers have run.
  const selected = await kordo.page.evaluate(() => {
    const field = document.activeElement!;
    field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }));
    const letter = new Text('n');
    getSelection()!.getRangeAt(0).insertNode(letter);
    getSelection()!.setBaseAndExtent(letter, 0, letter, 1);
    field.dispatchEvent(new InputEvent('input', { data: 'n', bubbles: true }));
    return String(getSelection());
  });
  expect(selected).toBe('n');
  await expect.poll(() => shownBy(kordo)).toBe(expected);
});

test('code in which a selection begins cannot take the focus, until it is clicked', async () => {
  const kordo = await kordoWith(code, upIntoCode);
  const field = kordo.page.locator('.cm-content');
  // With this style the browser does not let the field be edited, so the keys stay with the editor
  // around it.
  expect(await field.evaluate(dom => getComputedStyle(dom).getPropertyValue('-webkit-user-modify'))).toBe(
    'read-only',
  );
  await field.getByText('code').click();
  for (const key of ['End', 'X']) await kordo.page.keyboard.press(key);
  // The click has replaced the long selection by a caret in the code, so the letter is added and
  // nothing is deleted.
  expect(await shownBy(kordo)).toBe('ptop, codeblockcodeX, pend');
});

test('a command that comes while the host has the focus takes the keys out of the code', async () => {
  const kordo = await kordoWith(code, { type: 'text', anchor: 8, head: 8 });
  // The caret at 8 is inside the code, so its field must have the focus first; otherwise there
  // would be nothing to take the keys from.
  await kordo.page.locator('.cm-content:focus').waitFor();
  // The own property hides the method of the prototype, and `delete` brings that back. All of it
  // is one call, so the command runs while the page seems to lack the focus.
  await kordo.page.evaluate(`
    document.hasFocus = () => false;
    VQ.execCommand('selection', { anchor: 14, head: 14 });
    delete document.hasFocus;`);
  await kordo.page.keyboard.press('X');
  // Position 14 is behind the `e` of `end`, so the letter lands there and the code stays as it
  // was.
  expect(await shownBy(kordo)).toBe('ptop, codeblockcode, peXnd');
});

/*
 * Drags blocks, files and selected words through the editor in a real browser, and takes cards,
 * locked text, formulas and dates through their dialogs. One browser is shared, and its pages stay
 * open until the last test is done. Most tests call open for a note that can be written in, act
 * with mouse, keyboard or host commands, and compare the saved or visible text. takeHandle leaves
 * the mouse button down, so whoever calls it must move on and let go. Many tests type a letter at
 * the end, since where it lands shows where caret and selection were left.
 */
import type { Browser, Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { bookLine, callout, codeBlock } from './kordoBlocks.ts';
import { media, resources } from './kordoMedia.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

/**
 * Takes the complete note with its vq-note element. A test that has to pass more to setup, such as
 * resources, opens an empty string first and sets up its note afterwards.
 */
async function open(vqml: string): Promise<EditorPage> {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  await editor.setup(vqml, { editable: true });
  return editor;
}

/** Takes a block by the handle beside its line, and begins to drag it. */
async function takeHandle(page: Page, text: string): Promise<void> {
  const line = page.getByText(text, { exact: true });
  // Hovering brings up the handle. Several may be in the page at once, so the one is chosen whose
  // middle is within 4 pixels of the line's middle: a line at y 100 with height 24 has its middle
  // at 112, and a handle at 103 with height 20 has its at 113, so it is taken.
  const besideLine = async () => {
    await line.hover();
    const { y, height } = (await line.boundingBox())!;
    const handles = await page.locator('.block-drag-handle, .list-drag-handle').all();
    // A handle can vanish while it is being measured. It then counts as null after half a second
    // at most, instead of failing the whole search.
    const boxes = await Promise.all(
      handles.map(handle => handle.boundingBox({ timeout: 500 }).catch(() => null)),
    );
    return boxes.find(box => box && box.height > 0 && Math.abs(box.y + box.height / 2 - y - height / 2) < 4);
  };
  // Filled by the poll below. While no handle is found, Object.assign gets undefined and y stays
  // 0, so the search is repeated until a box has given its position.
  const start = { x: 0, y: 0 };
  await expect
    .poll(async () => Object.assign(start, await besideLine()).y, { timeout: 5000 })
    .toBeGreaterThan(0);
  await page.mouse.move(start.x + 8, start.y + 10);
  await page.mouse.down();
  // A short move with the button down makes the press a drag. The button is still down when this
  // returns.
  await page.mouse.move(start.x + 12, start.y + 12, { steps: 4 });
}

// The rows give the block, its target, the side and the order expected afterwards. In the last row
// 'below it' follows 'item one' to its new place, so an item takes its nested list along.
test.each([
  [
    'First',
    'Last',
    'below',
    ['Second', 'A heading', 'item one', 'below it', 'item two', 'quoted', 'Last', 'First'],
  ],
  [
    'Last',
    'First',
    'above',
    ['Last', 'First', 'Second', 'A heading', 'item one', 'below it', 'item two', 'quoted'],
  ],
  [
    'quoted',
    'Second',
    'above',
    ['First', 'quoted', 'Second', 'A heading', 'item one', 'below it', 'item two', 'Last'],
  ],
  [
    'item one',
    'item two',
    'below',
    ['First', 'Second', 'A heading', 'item two', 'item one', 'below it', 'quoted', 'Last'],
  ],
])('%s is dragged by its handle: to %s, %s it', async (from, to, side, expected) => {
  const { page } = await open(
    '<vq-note><p>First</p><p>Second</p><h2>A heading</h2><ul><li>item one</li><ul><li>below it</li></ul><li>item two</li></ul>' +
      '<blockquote><p>quoted</p></blockquote><p>Last</p></vq-note>',
  );
  const text = (content: string) => page.getByText(content, { exact: true });
  // Blocks with components grow when those come, and move what is below.
  let height = 0;
  // Compares the place of the last line with that of the previous poll, 300 ms apart. Readings of
  // 420, 460 and 460 give 420, 40 and 0, and the drag begins at the 0. Measured earlier, the
  // target could move away from under the mouse.
  await expect
    .poll(
      async () => {
        const before = height;
        height = (await text('Last').boundingBox())!.y;
        return height - before;
      },
      { interval: 300, timeout: 10_000 },
    )
    .toBe(0);
  await takeHandle(page, from);
  const target = (await text(to).boundingBox())!;
  // Three pixels inside the upper or lower edge choose the side. For a target at 200 with height
  // 24 that is 203 for above and 221 for below.
  const y = side === 'above' ? target.y + 3 : target.y + target.height - 3;
  await page.mouse.move(target.x + 30, y, { steps: 20 });
  await page.mouse.up();
  // Reduces the note to its visible lines without the empty ones, so that order alone is compared.
  const lines = () =>
    page
      .locator('#vq-note')
      .innerText()
      .then(all => all.split(/\n+/).filter(Boolean));
  await expect.poll(lines).toEqual(expected);
  // One undo has to bring back the full order, so taking the block out and putting it in must be a
  // single step.
  await page.evaluate(() => (window as any).VQ.execCommand('undo'));
  await expect
    .poll(lines)
    .toEqual(['First', 'Second', 'A heading', 'item one', 'below it', 'item two', 'quoted', 'Last']);
});

test('what is dragged to below a folded heading goes into its section, and opens that', async () => {
  // The style --vq-opened:0 loads the first section already folded, so no click on an arrow is
  // needed.
  const { page } = await open(
    '<vq-note><h2 style="--vq-opened:0;">First</h2><p>hidden</p><h2>Second</h2><p>shown</p></vq-note>',
  );
  const text = (content: string) => page.locator('#vq-note').getByText(content, { exact: true });
  await text('hidden').waitFor({ state: 'hidden' });
  await takeHandle(page, 'shown');
  const { x, y, height } = (await text('First').boundingBox())!;
  await page.mouse.move(x + 30, y + height - 3, { steps: 20 });
  await page.mouse.up();
  // The line lands behind 'hidden', at the end of the section, though it was dropped right below
  // the heading. innerText shows both words only if the section is open.
  await expect.poll(() => page.locator('#vq-note').innerText()).toMatch(/First\s+hidden\s+shown\s+Second/);
});

test.each([
  ['a line', 'a line!|said|book|item|below it|'],
  ['said', 'a line|said|!|book|item|below it|'],
  ['book', 'a line|said|book!|item|below it|'],
  ['item', 'a line|said|book|item!|below it|'],
])(
  '%s that is taken by its handle, and stays, is not replaced by what is written next',
  async (text, expected) => {
    const editor = await open(
      `<vq-note><div>a line</div>${callout('<div>said</div>')}${bookLine('1', 'book')}` +
        '<ul><li>item</li><ul><li>below it</li></ul></ul></vq-note>',
    );
    const { page } = editor;
    await takeHandle(page, text);
    const { x, y } = (await page.locator('#vq-note').getByText(text, { exact: true }).boundingBox())!;
    // Moves a little to the right within the block's own line, so it is dropped where it was and
    // the note keeps its order.
    await page.mouse.move(x + 20, y + 4, { steps: 20 });
    await page.mouse.up();
    await page.keyboard.type('!');
    // A run of tags and line ends becomes one bar, and slice drops the bar in front. '!' between
    // two bars is thus a line of its own, as below the callout, while 'book!' means it was added
    // to the existing text.
    expect((await editor.content()).replace(/(<[^>]*>|\s*\n\s*)+/g, '|').slice(1)).toBe(expected);
  },
);

test('a file that is pulled quickly by its handle moves, and nothing is selected that the next letter replaces', async () => {
  const editor = await open('');
  const { page } = editor;
  const lines = ['one', 'two', 'three', 'four'].map(line => `<p>${line}</p>`).join('');
  await editor.setup(`<vq-note><p>top</p>${media('pdf')}${lines}</vq-note>`, {
    editable: true,
    resources: Object.values(resources),
  });
  await page.getByText('a.pdf').hover();
  const handle = (await page
    .locator('vq-media .block-drag-handle, .block-drag-handle')
    .first()
    .boundingBox())!;
  const last = (await page.getByText('four').boundingBox())!;
  await page.mouse.move(handle.x + 8, handle.y + 10);
  await page.mouse.down();
  // Two steps make a jump across the lines between, as a quick hand does. The small move after it
  // gives the drag one more event at the place where it is dropped.
  await page.mouse.move(last.x + 20, last.y + last.height - 3, { steps: 2 });
  await page.mouse.move(last.x + 22, last.y + last.height - 3);
  await page.mouse.up();
  await page.keyboard.type('!');
  // The file's tag becomes a word before the other tags are dropped, because its place in the
  // order would be lost otherwise.
  const content = (await editor.content()).replace(/<vq-media[^>]*>/g, 'file');
  expect(content.replace(/<[^>]*>/g, ' ')).toMatch(/top +one +two +three +four +file/);

  // The app has given it another name meanwhile, which stays when it goes back.
  await editor.call('execCommand', 'resources', { ...resources.pdf, action: 'update', filename: 'b.pdf' });
  // Two steps back, one for the '!' and one for the move. The new name given by the app must not
  // count as a step, nor be undone with them.
  for (let step = 0; step < 2; step++) await editor.call('execCommand', 'undo');
  await page.getByText('b.pdf').waitFor();
  expect(await editor.content()).toMatch(/top.*<vq-media.*one/);
  // Going back in the history must not tell the host of a renaming, since the name is still the
  // one the app gave.
  expect(await editor.notifications('rename')).toEqual([]);
});

test('text is locked, shown and restored, and never saved in the clear', async () => {
  const editor = await open('<vq-note><p>My secret is here</p></vq-note>');
  const { page } = editor;
  // The position inside the line falls on 'secret', so the double-click selects that word.
  await page.getByText('My secret').dblclick({ position: { x: 40, y: 10 } });
  expect(await editor.call('execCommand', 'crypt')).toBeTruthy();
  await page.getByRole('textbox', { name: 'Enter passphrase', exact: true }).waitFor();
  await page.keyboard.type('pass');
  // Only the first field is filled so far, and Enter must report that the two differ. Tab then
  // leads to the second field, where the same word is typed.
  await page.keyboard.press('Enter');
  await page.getByText("The passphrases don't match").waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.type('pass');
  await page.keyboard.press('Enter');
  await page.locator('.svgarrowblock').click();
  await page.getByRole('menuitem', { name: 'Reveal encrypted content' }).click();
  await page.getByRole('textbox', { name: 'Enter passphrase', exact: true }).fill('wrong');
  await page.keyboard.press('Enter');
  await page.getByText('Incorrect passphrase').waitFor();
  await page.getByRole('textbox', { name: 'Enter passphrase', exact: true }).fill('pass');
  await page.keyboard.press('Enter');
  await page.locator('.crypt').getByText('secret').waitFor();
  // The next key must go into the note, so the test waits until the note has the focus back from
  // the dialog.
  await expect
    .poll(() => page.locator('#vq-note').evaluate(note => note === document.activeElement))
    .toBe(true);
  await page.keyboard.type('!');
  const saved = await editor.content();
  expect(saved).toMatch(/<vq-crypt.*! is here/);
  expect(saved).toContain('<vq-crypt');
  // The word is revealed on the screen at this moment, yet the saved note has to hold it in
  // encrypted form alone.
  expect(saved).not.toContain('secret');
  await page.locator('.svgarrowblock').click();
  // Leaving the menu by Escape must give the caret back to its place: the second '!' follows the
  // first, behind the locked text.
  await page.getByRole('menuitem', { name: 'Decrypt permanently' }).press('Escape');
  await page.keyboard.type('!');
  expect(await editor.content()).toMatch(/<vq-crypt.*!! is here/);
  await page.locator('.svgarrowblock').click();
  // No passphrase is entered here. The text was revealed before, and that has to be enough to
  // decrypt it for good.
  await page.getByRole('menuitem', { name: 'Decrypt permanently' }).click();
  await expect.poll(() => editor.content()).toContain('My secret!! is here');
});

test('locked text that one has clicked into stays when one writes on', async () => {
  const locked = '<vq-crypt hint="h" cipher="AES" length="128">U2VjcmV0</vq-crypt>';
  const editor = await open(`<vq-note><div>a${locked}b</div></vq-note>`);
  const { page } = editor;
  await page.locator('vq-note .crypt').click({ position: { x: 6, y: 8 } });
  await page.keyboard.type('!');
  // The '!' stands behind the closing tag. Had the click selected the locked text as a whole, the
  // letter would have replaced it.
  expect(await editor.content()).toMatch(/a<vq-crypt.*<\/vq-crypt>!b/);
});

test('the arrow of locked text answers a finger on a touch screen, too, once the note can be written in', async () => {
  // tap needs a context with touch turned on, which open does not offer.
  const editor = await EditorPage.open(browser, 'win', { hasTouch: true });
  await editor.initialize();
  const locked = '<vq-crypt hint="h" cipher="AES" length="128">U2VjcmV0</vq-crypt>';
  await editor.setup(`<vq-note><div>top</div><div>a${locked}</div></vq-note>`, { editable: false });
  await editor.page.locator('.crypt').waitFor();
  // The locked text was drawn while the note was read-only, so its arrow has to begin to work when
  // the note is unlocked, without being loaded again.
  await editor.call('execCommand', 'active', true);
  await editor.page.locator('.svgarrowblock').tap();
  await editor.page.getByRole('menuitem', { name: 'Reveal encrypted content' }).waitFor();
});

test('a formula is written in its dialog and saved in its stored form', async () => {
  const editor = await open('<vq-note><p></p></vq-note>');
  const { page } = editor;
  await page.locator('#vq-note').click();
  await editor.call('execCommand', 'mathblock');
  const source = page.getByRole('textbox', { name: 'Enter TeX formula' });
  await source.fill('x^2 + ');
  await page.getByRole('button', { name: 'π', exact: true }).click();
  await page.keyboard.press('Control+Enter');
  await page.locator('vq-mathblock .katex-display').waitFor();
  // The stored form is Base64 of the whole source, that is the typed 'x^2 + ' and the '\pi ' which
  // the button added at the caret, with its closing space.
  const latex = Buffer.from('x^2 + \\pi ').toString('base64').replaceAll('+', '_');
  expect(await editor.content()).toContain(`--vq-latex:${latex}`);

  // Who has corrected it and writes on means the text below.
  await page.locator('vq-mathblock').click();
  await source.waitFor();
  await page.keyboard.type('+1');
  // The letters typed after reopening stand at the end, so the dialog must start with the caret
  // behind the old source and with nothing selected.
  expect(await source.inputValue()).toMatch(/^x.* \+1$/);
  await source.fill('x^3');
  await page.keyboard.press('Control+Enter');
  await expect.poll(() => source.count()).toBe(0);
  await page.keyboard.type('on');
  expect(await editor.content()).toMatch(new RegExp(`--vq-latex:${btoa('x^3')}.*<div[^>]*>on</div>`));
  // So does who has only looked at it.
  await page.locator('vq-mathblock').click();
  await source.press('Escape');
  await page.keyboard.type('go ');
  // 'go ' comes before the 'on' written earlier, so closing the dialog puts the caret at the start
  // of the text below the formula. The formula itself is unchanged by Escape.
  expect(await editor.content()).toMatch(new RegExp(`--vq-latex:${btoa('x^3')}.*<div[^>]*>go on</div>`));
});

test('a formula for a selected word in a quote comes below that, and one writes on behind the word', async () => {
  const editor = await open('<vq-note><div style="--vq-blockquote:true;"><div>word</div></div></vq-note>');
  const { page } = editor;
  await page.getByText('word').dblclick();
  await editor.call('execCommand', 'mathblock');
  await page.getByRole('textbox', { name: 'Enter TeX formula' }).fill('x');
  await page.keyboard.press('Control+Enter');
  await page.locator('vq-mathblock .katex-display').waitFor();
  await page.keyboard.type('s');
  // 'words' shows two things: the selected word was not replaced by the formula, and the caret
  // returned to its end. The formula follows behind it.
  expect(await editor.content()).toMatch(/words<.*--vq-latex/);
});

test('a formula that is being written outlives changes above it, and the end of the one it was', async () => {
  const formula = (latex: string) =>
    `<img src="data:image/svg+xml,x" style="--vq-mathblock:true; --vq-latex:${btoa(latex)};"/>`;
  const editor = await open(`<vq-note><div>First</div>${formula('a+1')}${formula('b+2')}</vq-note>`);
  const { page } = editor;
  await page.locator('vq-mathblock').first().click();
  const source = page.getByRole('textbox', { name: 'Enter TeX formula' });
  await source.fill('z+9');
  // Run as a string, so VQ needs no type in this file. While the dialog is open, an empty
  // paragraph moves everything below it on, and then the selected formula, the one being edited,
  // is deleted.
  await page.evaluate(`{
    const { view } = VQ.getEditor();
    const { p } = view.state.schema.nodes;
    view.dispatch(view.state.tr.insert(0, p.create()));
    const { from, to } = view.state.selection;
    view.dispatch(view.state.tr.delete(from, to));
  }`);
  await source.press('Control+Enter');
  await expect.poll(() => source.count()).toBe(0);
  const saved = await editor.content();
  // The edited formula no longer exists, so its new source must come in as a block of its own,
  // below 'b+2'. Neither the text in the dialog nor the other formula may be lost.
  expect([...saved.matchAll(/--vq-latex:([^;]*)/g)].map(([, latex]) => atob(latex))).toEqual(['b+2', 'z+9']);
});

test.each([
  ['transform', '<a href="http://one.example/">one</a>', /<a href="http:..one[^>]*bookmark.*two<.a> text/],
  ['insert', 'one', /one<.div><a href="http:..one[^>]*bookmark.*two<.a> text/],
])('a card that comes late (%s) goes where it was asked for', async (type, line, expected) => {
  const editor = await open(
    `<vq-note><div>${line}</div><div><a href="http://two.example/">two</a> text</div></vq-note>`,
  );
  const { page } = editor;
  await page.getByText('one').click();
  // A card is asked for in two ways: by turning an existing link into one, or by a command with a
  // pasted address. Both then wait for the host to deliver it.
  if (type === 'transform') await page.getByRole('button', { name: 'Bookmark' }).click();
  else {
    await page.keyboard.press('End');
    await editor.call('execCommand', 'bookmark');
    await page.getByRole('textbox', { name: 'Paste Link' }).fill('http://one.example/');
  }
  await page.getByRole('button', { name: 'Create' }).click();
  await expect.poll(() => editor.notifications('bookmark')).toMatchObject([{ type }]);
  await page.keyboard.press('Escape');
  // Moves the selection elsewhere while the card is on its way. Six positions before the end of
  // the note is just before ' text', so end - 2 to end covers 'wo' of 'two'. The class of the
  // current selection serves to make the new one, so nothing has to be imported.
  await page.evaluate(`{
    const { view } = VQ.getEditor();
    const { tr, doc, selection } = view.state;
    const end = doc.content.size - 6;
    view.dispatch(tr.setSelection(selection.constructor.create(doc, end - 2, end)));
  }`);
  // Plays the host's late answer. The card must go to the place of the request; put in at the
  // selection, it would destroy 'two', which the pattern wants whole.
  await editor.call('execCommand', 'bookmark', { type, url: 'http://one.example/', title: 'One' });
  expect(await editor.content()).toMatch(expected);
});

const linkLine = '<div>one <a href="http://one.example/">link</a></div>';
/**
 * The link is alone in its item and code follows the list, so a caret that misses the line below
 * the card could end up in the code.
 */
const linkItem = `<ul><li>one</li><li><a href="http://one.example/">link</a></li></ul>${codeBlock('code')}`;
/**
 * The second cell shows whether writing stays in the cell of the card: 'more' must close the first
 * cell, before 'end'.
 */
const linkCell = `<table><tr><td>${linkLine}</td><td><div>end</div></td></tr></table>`;

test.each([
  ['transform', linkLine, /one.*type:bookmark.*>more/],
  ['insert', linkLine, /one.*type:bookmark.*>more/],
  ['transform', linkItem, /<ul><li>(?:(?!<li>).)*one.*type:bookmark.*>more<.*>code/],
  ['transform', linkCell, /one.*type:bookmark.*>more<.div><.td>.*end/],
])('who waits for a card (%s) writes on below it', async (type, block, expected) => {
  const editor = await open(`<vq-note>${block}<div>end</div></vq-note>`);
  const { page } = editor;
  if (type === 'transform') {
    await page.getByText('link').click();
    await page.getByRole('button', { name: 'Bookmark' }).click();
  } else {
    await page.getByText('one').click();
    await page.keyboard.press('End');
    await editor.call('execCommand', 'bookmark');
    await page.getByRole('textbox', { name: 'Paste Link' }).fill('http://one.example/');
  }
  await page.keyboard.press('Enter');
  await expect.poll(() => editor.notifications('bookmark')).toMatchObject([{ type }]);
  // The answer comes before anything is typed, so the caret must already be, or be put, below the
  // new card.
  await editor.call('execCommand', 'bookmark', { type, url: 'http://one.example/', title: 'One' });
  await page.keyboard.type('more');
  expect(await editor.content()).toMatch(expected);
});

test("text is moved into code and out of it, without the code's colours, and comes back at one undo", async () => {
  const editor = await open(
    `<vq-note><p>line</p><table><tr><td><p>word</p></td></tr></table>${codeBlock('code')}${codeBlock('more')}</vq-note>`,
  );
  const { page } = editor;
  // Tags become spaces before the split, so 'linecode' comes out as one word only if no tag lies
  // inside it. A coloured span or a new paragraph around the moved text would give 'line code'.
  const texts = async () =>
    (await editor.content())
      .replace(/<[^>]*>/g, ' ')
      .trim()
      .split(/\s+/);
  const dragWord = async (from: Locator, to: Locator) => {
    // The click far to the right puts the caret at the end of the short word, and Shift+Home
    // selects back to its start. The press that follows is inside this selection, so it begins a
    // drag and not a new selection.
    await from.click({ position: { x: 80, y: 8 } });
    await page.keyboard.press('Shift+Home');
    const { x, y } = (await from.boundingBox())!;
    await page.mouse.move(x + 22, y + 10);
    await page.mouse.down();
    await page.mouse.move(x + 30, y + 10, { steps: 4 });
    const end = (await to.boundingBox())!;
    // Well to the right of the text, so that the word is dropped at the end of the target line.
    await page.mouse.move(end.x + 300, end.y + 10, { steps: 6 });
    await page.mouse.up();
  };
  const line = page.getByText('line', { exact: true });
  const [code, more] = [0, 1].map(at => page.locator('.cm-content').nth(at).locator('.cm-line').first());
  for (const [from, to, expected] of [
    [code, line, ['linecode', 'word', 'more']],
    [code, more, ['line', 'word', 'morecode']],
    [page.locator('td .p-content'), code, ['line', 'codeword', 'more']],
  ] as const) {
    await dragWord(from, to);
    await expect.poll(texts).toEqual(expected);
    // A single undo must restore both places, the one the text left and the one it came to. The
    // next case relies on it, since all three use the same note.
    await editor.call('execCommand', 'undo');
    expect(await texts()).toEqual(['line', 'word', 'code', 'more']);
  }
});

test('a selected word goes into the line above it, where its bar of formats was', async () => {
  const editor = await open('<vq-note><p>one</p><p>two</p><p>three</p></vq-note>');
  const { page } = editor;
  await page.getByText('three').dblclick();
  await page.locator('[class*=formatBar]').waitFor();
  // Both places are measured before the button goes down, while the bar of formats is still
  // showing.
  const [from, to] = await Promise.all(
    ['three', 'two'].map(async text => (await page.getByText(text, { exact: true }).boundingBox())!),
  );
  await page.mouse.move(from.x + 10, from.y + 10);
  await page.mouse.down();
  await page.mouse.move(from.x + 20, from.y + 12, { steps: 3 });
  await page.mouse.move(to.x + 100, to.y + 10, { steps: 6 });
  await page.mouse.up();
  // The word was let go where the bar had been, so the bar must be out of the way by then, or the
  // line below it could not receive the drop.
  await expect.poll(() => editor.content()).toMatch(/>one<.*>twothree</);
});

test.each([
  [
    'somebody else writes',
    ({ page }: EditorPage) =>
      page.evaluate('VQ.getEditor().view.dispatch(VQ.getEditor().view.state.tr.insertText("!", 1))'),
  ],
  ['the note is locked', (editor: EditorPage) => editor.call('execCommand', 'active', false)],
])('an item that is let go beside the note hides no bar of formats, though %s meanwhile', async (_, act) => {
  const editor = await open('<vq-note><p>First</p><ul><li>item</li></ul></vq-note>');
  const { page } = editor;
  await takeHandle(page, 'item');
  // Waits until the editor itself counts this as a drag, so that the change comes in the middle of
  // it.
  await page.locator('.kordo-dragging').waitFor();
  await act(editor);
  await page.locator('.list-drag-handle').waitFor({ state: 'detached' });
  // Beside the note no drop reaches it, and the item's handle is gone by now. The editor still has
  // to notice the end of the drag, or the bar would stay hidden.
  await page.mouse.move(500, 5);
  await page.mouse.up();
  await editor.call('execCommand', 'active', true);
  // The note has another height now, and it closes the bar whenever it hears of that.
  const shownByDoubleClick = async () => {
    // Matches part of the text on purpose, or the line would be lost in the first case, where the
    // inserted '!' makes it '!First'.
    await page.getByText('First').dblclick();
    return page.locator('[class*=formatBar]').waitFor({ timeout: 1000 });
  };
  // A bar that does not come within a second counts as false, and the double-click is tried again
  // for up to twenty seconds.
  await expect
    .poll(
      () =>
        shownByDoubleClick().then(
          () => true,
          () => false,
        ),
      { timeout: 20_000 },
    )
    .toBe(true);
});

test('a date that was today is a date once the day is over', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  const now = new Date(2026, 0, 5, 23, 58);
  // The clock is replaced before the editor starts, so that its first look at the time and any
  // timer it sets already use the false one.
  await page.clock.install({ time: now });
  await editor.initialize();
  await editor.setup(
    `<vq-note><div>due <span style="--vq-timestamp:${now.getTime()};--vq-type:date;">2026-01-05</span></div></vq-note>`,
  );
  const chip = page.locator('vq-date');
  await expect.poll(() => chip.textContent()).toBe('Today');
  // '03:00' means three minutes, which takes 23:58 to 00:01 of the next day. The chip has to
  // change by itself, since nothing in the note is touched.
  await page.clock.fastForward('03:00');
  await expect.poll(() => chip.textContent()).toBe('Jan 05');
});

/*
 * Plays the host app and the finger of a phone user against the editor's sheets, outline and
 * blocks, and reads back the content, the focus and the notifications. One browser serves all
 * tests, while the page is opened anew for each and kept in a shared variable that the helpers
 * use. Most tests replace the first note with showNote, open something by a tap or by execCommand,
 * and close it again by a swipe, a button or a command. Sheets move and load by themselves, so the
 * tests wait for a resting place, a mask or a removal before they go on.
 */
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type EditorPage, launch } from './editorPage.ts';
import { callout, card, codeBlock, formula } from './kordoBlocks.ts';
import { media, openClient, resources, showNote } from './kordoMedia.ts';

let browser: Browser;
let editor: EditorPage;

beforeAll(async () => {
  browser = await launch();
});
// The sixty lines push the last heading far below the first screen, so a jump to it from the
// outline can be seen. The lines Before and After that many tests tap come from showNote, not from
// the body given here.
beforeEach(async () => {
  editor = await openClient(browser, 'android');
  await showNote(
    editor,
    `<h1>One</h1><h2>Two</h2><h3>Three</h3>${'<div>line</div>'.repeat(60)}<h1>Last</h1>`,
  );
});
afterEach(() => editor.page.close());
afterAll(() => browser.close());

const long = { timeout: 20_000 };

/** Moves a finger through the heights, with this many milliseconds from each to the next. */
async function swipe(heights: number[], pause: number): Promise<void> {
  // The events are sent as raw touches with times of their own. The pause isn't waited for but
  // written into the timestamps, which are in seconds, so speed doesn't depend on how fast the
  // test runs. Steps of 40 pixels with a pause of 1000 are 40 pixels a second, steps of 30 with 20
  // are 1500. The added undefined becomes the touchEnd, which must carry no points.
  const touch = await editor.page.context().newCDPSession(editor.page);
  const start = Date.now() / 1000;
  for (const [step, y] of [...heights, undefined].entries())
    await touch.send('Input.dispatchTouchEvent', {
      type: y === undefined ? 'touchEnd' : step ? 'touchMove' : 'touchStart',
      touchPoints: y === undefined ? [] : [{ x: 195, y }],
      timestamp: start + (step * pause) / 1000,
    });
}

/**
 * Rounded, because a panel at rest may lie on a fraction of a pixel. An element without a box
 * gives -1.
 */
const topOf = async (selector: string) =>
  Math.round((await editor.page.locator(selector).boundingBox())?.y ?? -1);

async function openOutline() {
  await editor.call('execCommand', 'tablecontent', true);
  // Resting at 400, half of a page 800 high, means that the opening movement is over. A finger
  // that came earlier would meet a moving panel.
  await expect.poll(() => topOf('.drawer-panel'), long).toBe(400);
  return editor.page.getByRole('dialog');
}

/**
 * The number is a running total: the notifications add up within a test, so the second closing
 * expects 2. The page must also be free again, without the class that stops scrolling and without
 * padding in pixels at the bottom.
 */
async function outlineIsGone(times: number) {
  await expect.poll(() => editor.notifications('menuHide'), long).toHaveLength(times);
  await editor.page.locator('.outline-drawer').waitFor({ state: 'detached' });
  expect(
    await editor.page.evaluate('document.documentElement.className + document.body.style.paddingBottom'),
  ).not.toMatch(/no-scroll|px/);
}

test('the outline stays in sight when the phone is turned', async () => {
  await openOutline();
  await editor.page.setViewportSize({ width: 800, height: 390 });
  // On a page only 390 high, a panel left at 400 would lie wholly below the edge. At 190 it has
  // 200 pixels in sight.
  await expect.poll(() => topOf('.drawer-panel'), long).toBe(190);
  await editor.page.setViewportSize({ width: 390, height: 800 });
  await expect.poll(() => topOf('.drawer-panel'), long).toBe(400);
});

test('who opens the outline while writing has half of the page for the note once the keyboard has gone', async () => {
  const { page } = editor;
  // The low page stands for one whose keyboard is up. The outline opens in it and has to measure
  // anew when the height comes back.
  await page.setViewportSize({ width: 390, height: 450 });
  await editor.call('execCommand', 'tablecontent', true);
  const outline = page.getByRole('dialog');
  await outline.waitFor();
  await page.setViewportSize({ width: 390, height: 800 });
  await expect.poll(() => topOf('.drawer-panel'), long).toBe(400);
  await outline.getByText('Last').tap();
  // The panel begins at 400, so a heading above 390 is not hidden by it.
  await expect.poll(() => topOf('#vq-note >> text=Last'), long).toBeLessThan(390);
});

test('the outline follows the finger, and closes at a flick, a tap outside and the host’s word', async () => {
  await openOutline();
  // A slow finger carries the panel along: 120 pixels up take its top from 400 to 280.
  await swipe([420, 380, 340, 300], 1000);
  await expect.poll(() => topOf('.drawer-panel'), long).toBe(280);
  // These 90 pixels alone would end at 190. At 1500 pixels a second the panel runs on to 100
  // instead.
  await swipe([300, 270, 240, 210], 20);
  await expect.poll(() => topOf('.drawer-panel'), long).toBe(100);
  // The finger starts at 120, just inside the panel that now begins at 100, and the same speed
  // downwards closes it.
  await swipe([120, 150, 180, 210], 20);
  await outlineIsGone(1);

  await openOutline();
  // A height of 200 is outside, as the panel has been opened anew and starts at 400.
  await editor.page.touchscreen.tap(200, 200);
  await outlineIsGone(2);

  // Both commands are given inside the page, so the closing comes as soon as the drawer exists and
  // probably while it still moves. The empty timeout lets the page work between two looks.
  await editor.page.evaluate(async () => {
    const { VQ } = window as unknown as { VQ: { execCommand(name: string, value: boolean): void } };
    VQ.execCommand('tablecontent', true);
    while (!document.querySelector('.outline-drawer')) await new Promise(resolve => setTimeout(resolve));
    VQ.execCommand('tablecontent', false);
  });
  await outlineIsGone(3);
});

test('the outline folds every level, and brings the last heading above itself', async () => {
  const outline = await openOutline();
  await outline.getByRole('button', { name: 'Fold all' }).tap();
  // The exact name matters, since a plain match would also take longer names that contain it. One
  // level is opened, so Two shows and Three remains folded.
  await outline.getByRole('button', { name: 'Unfold', exact: true }).tap();
  // Somebody else writes above.
  await editor.page.evaluate(
    '{ const { view } = VQ.getEditor(); view.dispatch(view.state.tr.insertText("Somebody", 1)); }',
  );
  // The eight letters of Somebody shift the headings below. Waiting for the new position proves
  // that the list has been renewed before the folding is checked again.
  await outline.locator('.item-pos-16').waitFor();
  expect(await outline.locator('.outline-heading').allTextContents()).toEqual(['One', 'Two', 'Last']);
  await outline.getByText('Last').tap();
  await expect
    .poll(async () => (await editor.page.locator('#vq-note').getByText('Last').boundingBox())?.y, long)
    .toBeLessThan(390);
});

test('the date sheet takes a day, and ends at a pull, at its button and with the note', async () => {
  const { page } = editor;
  const told = async () =>
    (await editor.notifications('editorMobileMenuVisibleChange')).map(({ visible }) => visible);
  // Opening tells true and closing false, so rests(3) waits for true, false, true. The whole
  // history is compared, which also catches a sheet that reports twice.
  const rests = async (times: number) =>
    expect.poll(told, long).toEqual(Array.from({ length: times }, (_, i) => i % 2 === 0));
  await page.getByText('Before').tap();
  await editor.call('execCommand', 'date');
  await rests(1);
  await page
    .locator('vq-components > .mobileContainer_sheet')
    .getByRole('button', { name: '15', exact: true })
    .tap();
  expect(await page.locator('vq-date').textContent()).toContain('15');
  // The grip is measured and not assumed, as the height of the sheet decides where its title lies.
  // The swipe starts 10 pixels below that.
  const top = await topOf('.sheet-title');
  await swipe([top + 10, top + 40, top + 70], 50);
  await rests(2);

  await page.locator('vq-date').tap();
  await rests(3);
  // Enter on a real keyboard means the day, and not the text behind the sheet.
  const lines = page.locator('#vq-note > *');
  // Enter reaching the text would split a line, and the count would grow by one.
  const count = await lines.count();
  await page.locator('.bottom-sheet').getByRole('button', { name: '16', exact: true }).tap();
  await page.keyboard.press('Enter');
  expect(await lines.count()).toBe(count);
  await page.getByRole('button', { name: 'Cancel' }).tap();
  await rests(4);

  await page.locator('vq-date').tap();
  await rests(5);
  // The sheet is still open when another note comes in, and it has to report its end and take its
  // mask with it.
  await showNote(editor, '');
  await rests(6);
  expect(await page.locator('.sheet-mask').count()).toBe(0);
});

test('a task that is made for a date has a name that no other device gives and the day and time that were picked, and is saved', async () => {
  const { page } = editor;
  await page.getByText('Before').tap();
  await editor.call('execCommand', 'date');
  await page.locator('.bottom-sheet').getByRole('button', { name: '15', exact: true }).tap();
  const time = page.getByRole('button', { name: 'Set time' });
  await time.tap();
  await page.getByRole('listbox', { name: 'Hour' }).getByRole('option', { name: '05' }).tap();
  // The second tap on the same button comes after the hour is chosen, before the task is made from
  // day and time.
  await time.tap();
  await page.getByText('Create task reminder').tap();
  // The editor makes up the name and tells it to the app, which answers under the same name below.
  // The pattern asks for the usual form of a UUID, lower-case groups of 8, 4, 4, 4 and 12 hex
  // digits.
  const [{ guid }] = await editor.notifications('createTask');
  expect(guid).toMatch(/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/);
  await editor.call('execCommand', 'datetaskinfo', { guid, title: 'Call' });
  await page.getByRole('button', { name: 'OK' }).tap();
  await expect.poll(() => editor.content(), long).toContain(`--vq-task:${guid};`);
  const [created] = await editor.notifications('createTaskSuccess');
  expect(created).toMatchObject({ guid, title: 'Call' });
  // The time is turned into text inside the page, so it is read in the time zone in which it was
  // picked. The pattern fits the form day, year, hour, as in 15 2024 05:00.
  expect(await page.evaluate(at => new Date(at).toString(), created.timeStamp)).toMatch(/ 15 \d+ 05:/);
});

test('a callout’s sheet outlives the tap that opens it, and ends at a tap beside it', async () => {
  const { page } = editor;
  await showNote(editor, callout('<div>Callout</div>'));
  const icon = page.locator('.mobileOperateIcon');
  // The second time its content is there at once, and so is its mask; the third time it is a tablet's mouse.
  for (const time of [1, 2, 3]) {
    // Read anew in each round, since every swatch has to change the content that the round before
    // left.
    const before = await editor.content();
    await page.getByText('Callout').tap();
    await (time === 3 ? icon.click() : icon.tap());
    await page.locator('.sheet-mask.shown').waitFor();
    // The index grows with the round, so a colour is never picked twice, which would change
    // nothing.
    await page.locator('.swatches button').nth(time).tap();
    expect(await editor.content()).not.toBe(before);
    // A height of 250 is in the note above the sheet, where the mask takes the tap.
    await page.touchscreen.tap(200, 250);
    await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  }
});

test('who flicks a sheet or the outline away, and taps into the text at once, writes there', async () => {
  const { page } = editor;
  await showNote(editor, callout('<div>Callout</div>'));
  const tapAndType = async (letter: string) => {
    await page.getByText('Before').tap();
    await page.keyboard.press(letter);
    // The tap lands somewhere inside the word, so the letter may stand at any place after Be. The
    // pattern also holds when the letter of the first round is already there.
    await expect.poll(() => editor.content()).toMatch(new RegExp(`>Be[^<]*${letter}`));
  };
  await page.getByText('Callout').tap();
  await page.locator('.mobileOperateIcon').tap();
  await page.locator('.sheet-mask.shown').waitFor();
  const top = await topOf('.sheet-title');
  // The distances are 70 and 80 pixels in 20 milliseconds each, fast enough for a flick. The
  // typing follows as soon as the sheet is detached.
  await swipe([top + 10, top + 80, top + 160], 20);
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  await tapAndType('k');

  await openOutline();
  await swipe([420, 490, 570], 20);
  await outlineIsGone(1);
  await tapAndType('j');
});

test('a finger that scrolls the note from a callout’s button on opens no menu', async () => {
  const { page } = editor;
  await showNote(editor, callout('<div>Callout</div>') + '<div>line</div>'.repeat(60));
  await page.getByText('Callout').tap();
  const icon = page.locator('.mobileOperateIcon');
  await icon.waitFor();
  const { x, y } = (await icon.boundingBox())!;
  // What the button opens is there by then.
  await icon.tap();
  await page.locator('.sheet-mask.shown').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).tap();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  // Down and up are both sent to the button itself, though the second is 80 pixels higher. So only
  // the distance tells this scrolling from a tap.
  await icon.evaluate(
    (button, [clientX, clientY]) => {
      for (const [type, by] of Object.entries({ pointerdown: 0, pointerup: 80 }))
        button.dispatchEvent(new PointerEvent(type, { clientX, clientY: clientY - by, bubbles: true }));
    },
    [x + 16, y + 16],
  );
  // That nothing opens can't be waited for, so the menu gets 50 milliseconds in which it could
  // appear.
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 50)));
  expect(await page.locator('.bottom-sheet').count()).toBe(0);
});

test('a callout’s sheet doesn’t keep the title of the cell that was edited before', async () => {
  const { page } = editor;
  const smart =
    '<table style="--vq-headInfos:[{}];--vq-type:smarttable;"><tr><td><p>cell</p></td></tr></table>';
  await showNote(editor, callout('<div>Callout</div>') + smart);
  await page.getByText('cell').tap();
  // The cell's sheet, which has a title, is opened and given up first, so that there is something
  // the callout's sheet could wrongly keep.
  await page.getByRole('button', { name: 'Edit cell' }).tap();
  await page.getByRole('dialog', { name: 'Edit cell' }).getByRole('button', { name: 'Cancel' }).tap();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  await page.getByText('Callout').tap();
  await page.locator('.mobileOperateIcon').tap();
  expect(await page.locator('.sheet-title').textContent()).toBe('');
});

test('after a tap into text the next letter takes no block that was selected', async () => {
  const { page } = editor;
  await showNote(editor, callout('<div>Callout</div>') + formula('x'));
  const tapAndType = async (words: string, letter: string) => {
    await page.getByText(words).tap();
    const shown = () => page.evaluate('document.activeElement.id');
    // The key is pressed only once the note has the focus, or it would go to whatever had it
    // before.
    await expect.poll(shown).toBe('vq-note');
    await page.keyboard.press(letter);
    await expect.poll(() => editor.content()).toContain(words + letter);
  };
  await page.getByText('Callout').tap();
  await page.locator('.mobileOperateIcon').tap();
  await page.getByText('Copy', { exact: true }).tap();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  // Copying from the menu has dealt with the callout as a block. If it were still selected, the
  // letter would replace it instead of following its text.
  await tapAndType('Callout', 'k');
  // The same again with a formula: it is selected by the tap, and the letter l must land behind
  // Calloutk while the formula stays.
  await page.locator('.katex').first().tap();
  await tapAndType('Calloutk', 'l');
  expect(await editor.content()).toContain('--vq-mathblock');
  // The app has edited it, and gives the note its focus back.
  await page.locator('.katex').first().tap();
  await editor.call('execCommand', 'mathblock', { type: 'edit' });
  // The source is stored in base64, so the new y is looked for as eQ==. The m has to come after
  // it, in text of its own, and not in place of the formula.
  await editor.call('execCommand', 'mathblock', { type: 'update', latex: 'y' });
  await editor.call('execCommand', 'focus');
  await page.keyboard.press('m');
  await expect.poll(() => editor.content()).toMatch(/--vq-latex:eQ==.*>m/);
});

test('what is written or put into the note after a tap on a block goes below it', async () => {
  const { page } = editor;
  const run = (...command: unknown[]) => editor.call('execCommand', ...command);
  const file = { action: 'insert', hash: '9'.repeat(32), mime: 'image/png' };
  // A way has a label for messages, the pattern that the content must match, and the steps to run
  // one after the other. Every pattern ends at After, so whatever is put in must stand above that
  // line.
  const ways: [name: string, expected: RegExp, ...(() => Promise<unknown>)[]][] = [
    ['typed', />kl<.*>After</, () => run('focus'), () => page.keyboard.type('kl')],
    ['dictated', />kl<.*>After</, () => run('focus'), () => page.keyboard.insertText('kl')],
    ['pasted', />kl<.*>After</, () => run('paste', { type: 'plain', value: 'kl' })],
    ['a picture', /hash="9.*>After</, () => run('resources', file)],
    ['a formula', /--vq-latex:eg==.*>After</, () => run('mathblock', { type: 'insert', latex: 'z' })],
    ['a table', /<table.*>After</, () => run('inserttable')],
    ['a rule', /<hr.*>After</, () => run('inserthorizontalrule')],
  ];
  const blocks: [shown: string, block: string, kept: string][] = [
    ['[type="bookmark"]', card('https://a.test/'), 'https://a.test/'],
    ['vq-note img[src^="data:"]', media('picture'), resources.picture.hash],
    ['.katex', formula('x'), '--vq-latex:eA=='],
  ];
  // Seven ways for each of three blocks make 21 rounds, each with a fresh note, so no round sees
  // what the one before inserted.
  for (const [shown, block, kept] of blocks) {
    for (const [name, expected, ...steps] of ways) {
      await showNote(editor, block);
      const before = await editor.content();
      await page.locator(shown).first().tap();
      for (const step of steps) await step();
      const message = `${name} after ${shown}`;
      await expect.poll(() => editor.content(), { message }).toMatch(expected);
      // The content is cut where the match begins, and the part before must hold the mark of the
      // block. This proves two things, that the block wasn't replaced and that the new content is
      // below it.
      expect((await editor.content()).split(expected)[0], message).toContain(kept);
      // Ways with two steps type into the note, and are not checked for undo here. The others are
      // a single command, and one undo must give back exactly the content from before.
      if (steps.length > 1) continue;
      await run('undo');
      expect(await editor.content(), message).toBe(before);
    }
  }
});

test('who has named a note, and takes back what the app puts into it, keeps the name', async () => {
  const { page } = editor;
  const title = page.locator('vq-noteheader textarea');
  const answer = { content: { blockList: [{ safeMessageText: 'Roses' }] } };
  for (const [name, value] of [
    ['resources', { action: 'insert', hash: '9'.repeat(32), mime: 'image/png' }],
    ['aiInsertResult', answer],
  ] as const) {
    await showNote(editor, '<div>line</div>');
    // Taken before the title is typed, and expected again after the undo. One undo thus has to
    // take back what the app inserted and nothing of the name.
    const before = await editor.content();
    await title.tap();
    await page.keyboard.press('End');
    await page.keyboard.type('book');
    await editor.call('execCommand', name, value);
    expect(await editor.content()).not.toBe(before);
    await editor.call('execCommand', 'undo');
    expect(await editor.content(), name).toBe(before);
    expect(await title.inputValue()).toBe('Notebook');
  }
});

test('after a tap on a card, a tap into the next note selects none of its lines', async () => {
  const { page } = editor;
  const line = page.getByText('line');
  await showNote(editor, '<div>line</div>');
  // The first note gets the caret and a letter, then a card is tapped in the second. Neither
  // selection may live on in the third note, where the same line is tapped again.
  await line.tap();
  await page.keyboard.press('k');
  await showNote(editor, card('https://a.test/'));
  await page.locator('[type="bookmark"]').tap();
  await showNote(editor, '<div>line</div>');
  await line.tap();
  await expect.poll(() => page.evaluate('document.activeElement.id')).toBe('vq-note');
  await page.keyboard.press('k');
  // A line that was still selected would be replaced by the letter. The pattern wants it whole,
  // with the letter at its end and both neighbours in place.
  await expect.poll(() => editor.content()).toMatch(/>Before<.*>linek<.*>After</);
});

test('a tap into selected text puts the caret there, whether the app or a finger has selected it', async () => {
  const { page } = editor;
  const run = (...command: unknown[]) => editor.call('execCommand', ...command);
  // Positions count from the start of the document: Before fills 1 to 7, its end and the next
  // start take two more, so line runs from 9 to 13.
  const word = { anchor: 9, head: 13, type: 'text', focus: true };
  for (const [block, ...commands] of [
    ['<div>line</div>', ['selectall'], ['bold']],
    ['<div>line</div>', ['selection', word], ['bold']],
    [codeBlock('line'), ['selectall'], ['copy']],
  ] as [string, ...unknown[][]][]) {
    await showNote(editor, block);
    await page.getByText('line').tap();
    // A head above 8 shows that the first tap has reached the line, so the commands don't run on
    // an older selection.
    await expect.poll(() => page.evaluate('VQ.getEditor().view.state.selection.head')).toBeGreaterThan(8);
    for (const command of commands) await run(...command);
    await page.getByText('line').tap();
    await page.keyboard.press('k');
    // Tags and one k are taken out, so the text must read as it did before typing, wherever in the
    // word the caret was. Had the selection lasted, the letter would have eaten text.
    const text = async () => (await editor.content()).replace(/<[^>]*>/g, '').replace('k', '');
    await expect.poll(text, { message: block }).toMatch(/Beforeline\s*After/);
    // Needed besides the pattern, which would also match if the letter had never arrived.
    expect(await editor.content()).toContain('k');
  }
});

test('a mouse on an Android tablet leaves the word selected on which it opens a menu', async () => {
  const { page } = editor;
  await showNote(editor, '<div>one two</div>');
  const line = page.getByText('one two');
  await line.dblclick({ position: { x: 8, y: 8 } });
  // The right click is at the same place as the double click, inside the selected word, where it
  // must not collapse the selection to a caret.
  await line.click({ position: { x: 8, y: 8 }, button: 'right' });
  expect(await page.evaluate('String(getSelection())')).toBe('one');
});

test('the app can hide the keyboard from who writes code', async () => {
  const { page } = editor;
  await showNote(editor, codeBlock('line'));
  await page.getByText('line').tap();
  // Code has an editor of its own that takes the focus, so the command has to blur that one too
  // and not just the note.
  await page.locator('.cm-content:focus').waitFor();
  await editor.call('execCommand', 'blur');
  expect(await page.evaluate('document.activeElement === document.body')).toBe(true);
});

test('who taps into a note that is read writes there once the app unlocks it, and replaces nothing', async () => {
  const { page } = editor;
  await showNote(editor, `${'<div>line</div>'.repeat(60)}<div>words</div>`, false);
  const words = page.getByText('words');
  // The selection is made through the browser, as somebody does who reads. If it came back with
  // the unlocking, the x would replace the words.
  await words.evaluate(line => getSelection()!.selectAllChildren(line));
  // The tap is at 200 pixels, to the right of the short text, so the caret goes to the end of the
  // line and the x follows After.
  await page.getByText('After').tap({ position: { x: 200, y: 5 } });
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('');
  await editor.call('execCommand', 'active', true);
  await editor.call('execCommand', 'focus');
  await page.keyboard.type('x');
  await expect.poll(() => editor.content()).toMatch(/>words<.*>Afterx</);
});

test('the mouse of a tablet selects words in a note that is read', async () => {
  const { page } = editor;
  await showNote(editor, '<div>some words</div>', false);
  // At 60 pixels the pointer is over the second word, so selecting the first or the whole line
  // would fail.
  await page.getByText('some words').dblclick({ position: { x: 60, y: 10 } });
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('words');
});

test('who selects a word, gives up what the app asks about it, and taps into that line writes there', async () => {
  const { page } = editor;
  await showNote(editor, '<div>one word here</div>');
  await page.getByText('word').tap();
  await page.keyboard.press('Home');
  await page.keyboard.press('Control+Shift+ArrowRight');
  // The first word stays marked although the note has lost the focus. This mark stands in for the
  // selection until the tap.
  for (const command of ['virtualselection', 'blur']) await editor.call('execCommand', command, true);
  await page.locator('.virtual-selection').waitFor();
  await page.getByText('word here').tap({ position: { x: 50, y: 10 } });
  await page.keyboard.press('k');
  // The text from one to the last e must have no tag in it, so the mark is gone, and one is still
  // there, so nothing was replaced.
  await expect.poll(() => editor.content()).toMatch(/>one w[^<]*k[^<]*e</);
});

test('a table’s sheets colour all its heads, and set a cell’s time with the wheels', async () => {
  const { page } = editor;
  // The JSON goes into a style attribute in double quotes, so its own quotes have to be escaped,
  // and the checks below look for them in that form.
  const json = (value: unknown) => JSON.stringify(value).replaceAll('"', '&quot;');
  const heads = ['When', 'What'].map(text => ({ text, style: {}, cellStyle: {} }));
  const cell = (type: string, data: object, text: string) =>
    `<td style="--vq-typeInfo:${json({ type, data })};"><p>${text}</p></td>`;
  const row = cell('date', { dateFormat: 'YYYY/MM/DD', showTime: true }, '') + cell('text', {}, 'words');
  await showNote(
    editor,
    `<table style="--vq-headInfos:${json(heads)};--vq-type:smarttable;"><tbody><tr>${row}</tr></tbody></table>`,
  );
  await page.getByText('words').tap();
  await page.getByText('What').tap();
  await page.getByRole('button', { name: 'Title Background' }).tap();
  await page.getByText('Apply Format To All').tap();
  await page.getByRole('button', { name: '#fbcfd6' }).tap();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  // Two matches for two heads, although only one was tapped: the colour went to both.
  expect((await editor.content()).match(/background&quot;:&quot;#fbcfd6/g)).toHaveLength(2);

  await page.getByText('words').tap();
  await page.getByText('What').tap();
  await page.getByRole('button', { name: 'Title Background' }).tap();
  await page.getByRole('button', { name: 'Morvelin' }).tap();
  expect(await editor.notifications('fontPalette')).toMatchObject([{ value: 'morvelin' }]);
  await page.getByRole('button', { name: '#2D6FA3' }).tap();
  await page.locator('.bottom-sheet').waitFor({ state: 'detached' });
  // The text colour #FFFFFF has to be written along with the picked ground, although only the
  // ground was tapped.
  expect(await editor.content()).toMatch(/color&quot;:&quot;#FFFFFF.*#2D6FA3/);

  await page.locator('td.date').tap();
  await page.locator('#time-accordion').tap();
  const hours = page.getByRole('listbox', { name: 'Hour' });
  await hours.getByRole('option', { name: '05' }).tap();
  await page.getByRole('listbox', { name: 'Minute' }).getByRole('option', { name: '30' }).tap();
  await hours.hover();
  // The wheel over the hours turns 80 pixels and takes 05 to 07, two entries of 40 each. The test
  // waits until 07 is the selected one, as OK takes what is selected.
  await page.mouse.wheel(0, 80);
  await hours.getByRole('option', { name: '07', selected: true }).waitFor();
  await page.getByRole('button', { name: 'OK' }).tap();
  await expect.poll(() => page.locator('td.date').textContent(), long).toContain('07:30');
});

test('what was picked in a sheet stays when it is pulled down or the app ends the writing, and who only looked changes nothing', async () => {
  const { page } = editor;
  const sheet = page.locator('.bottom-sheet');
  // A pull before the mask is fully shown would meet a sheet that is still rising. The 80 pixels
  // come in two steps of 40.
  const pullDown = async () => {
    await page.locator('.sheet-mask.shown').waitFor();
    const top = await topOf('.sheet-title');
    await swipe([top + 10, top + 50, top + 90], 50);
    await sheet.waitFor({ state: 'detached' });
  };
  const option = { title: 'Red', color: '#000000', backgroundColor: '#ffffff' };
  const showCell = (type: string) => {
    // One set of data serves all types: the options are for the selection, min and max for the
    // progress bar, showTime for the date.
    const info = JSON.stringify({ type, data: { options: [option], min: 0, max: 100, showTime: false } });
    const cell = `<td style="--vq-typeInfo:${info.replaceAll('"', '&quot;')};"><p></p></td>`;
    const style = '--vq-headInfos:[{}];--vq-type:smarttable;';
    return showNote(editor, `<table style="${style}"><tr>${cell}</tr></table>`);
  };
  // A day of the calendar is a button, while the entry of a selection is an option in a list.
  const pick = (name: string) => sheet.getByRole(name === '15' ? 'button' : 'option', { name }).tap();
  for (const [type, choose, expected] of [
    ['multipleSelect', () => pick('Red'), /Red/],
    ['member', () => sheet.getByRole('textbox').fill('Anna'), /Anna/],
    ['date', () => pick('15'), /15/],
    ['progressBar', () => sheet.getByRole('spinbutton').fill('40'), /40/],
  ] as const) {
    await showCell(type);
    // Opened and pulled down without a choice, the date must leave the cell empty and not write
    // the day that the sheet shows at first.
    if (type === 'date') {
      await page.locator('vq-note td').tap();
      await pullDown();
      expect(await editor.content()).toContain('<br /></p></td>');
    }
    await page.locator('vq-note td').tap();
    await choose();
    await pullDown();
    await expect.poll(() => page.locator('vq-note td').innerText(), { message: type }).toMatch(expected);

    // The app's own button for who has done, also while a field has the focus.
    await showCell(type);
    await page.locator('vq-note td').tap();
    await choose();
    await editor.call('execCommand', 'active', false);
    // Only the part from the last paragraph on is searched, as the options in the cell's style
    // hold the word Red too and would match without any choice. The content is read once and not
    // polled, so the value must be in it when the command returns.
    expect((await editor.content()).split('<p').at(-1), type).toMatch(expected);
    await sheet.waitFor({ state: 'detached' });
  }

  const showToday = async () => {
    await showCell('date');
    await page.locator('vq-note td').tap();
    // The day that is pressed from the start is tapped, so the test needs no date of its own and
    // only looks for a year that begins with 20.
    await sheet.locator('[aria-pressed=true]').tap();
    await editor.call('execCommand', 'hidesmarttablemenu');
    await expect.poll(() => page.locator('vq-note td').innerText()).toMatch(/20\d\d/);
    await sheet.waitFor({ state: 'detached' });
  };
  const chooseType = async () => {
    await page.getByRole('button', { name: 'Column Datatype', exact: true }).tap();
    await sheet.getByRole('combobox', { name: 'Column Datatype' }).tap();
    await page.getByRole('option', { name: 'Checkbox' }).tap();
  };
  await showToday();
  await chooseType();
  // Another note is shown while the chosen type is still open in the sheet, so that choice has to
  // end without touching the new cell.
  await showToday();
  await chooseType();
  await editor.call('execCommand', 'active', false);
  await sheet.waitFor({ state: 'detached' });
  // Changing a date column to checkboxes loses the day and is asked about, but not when the app
  // has just ended the writing.
  expect(await page.locator('.confirm-dialog').count(), 'no question in a locked note').toBe(0);
  await editor.call('execCommand', 'active', true);
  await chooseType();
  await pullDown();
  // The day would be lost.
  await page.locator('.confirm-dialog .button-ok').tap();
  await expect.poll(() => editor.content()).toContain('&quot;type&quot;:&quot;checkBox&quot;');

  await page.getByText('Before').tap();
  await editor.call('execCommand', 'date');
  await sheet.getByText('Create task reminder').tap();
  const [{ guid }] = await editor.notifications('createTask');
  await editor.call('execCommand', 'datetaskinfo', { guid, title: 'Call' });
  // Here the pull takes the place of the OK button, and the task must still be reported and
  // written into the note.
  await pullDown();
  expect(await editor.notifications('createTaskSuccess')).toMatchObject([{ guid, title: 'Call' }]);
  expect(await editor.content()).toContain(`--vq-task:${guid};`);
});

test('a finger takes hold of a column’s border beside the button of its cell', async () => {
  const { page } = editor;
  const cells = '<td><p>one</p></td><td><p>two</p></td>';
  const style = '--vq-headInfos:[{},{}];--vq-type:smarttable;';
  const cols = '<col style="width: 130px;"/>'.repeat(2);
  await showNote(editor, `<table style="${style}"><colgroup>${cols}</colgroup><tr>${cells}</tr></table>`);
  await page.getByText('one').tap();
  const { x, y, width, height } = (await page.locator('[class*=columnGrip]').boundingBox())!;
  const touch = await page.context().newCDPSession(page);
  // The finger starts in the middle of the grip and goes 60 pixels right in two moves. The end has
  // no distance, so it is sent without a point.
  for (const [type, by] of [['touchStart', 0], ['touchMove', 30], ['touchMove', 60], ['touchEnd']] as const) {
    const touchPoints = by === undefined ? [] : [{ x: x + width / 2 + by, y: y + height / 2 }];
    await touch.send('Input.dispatchTouchEvent', { type, touchPoints });
  }
  // The first column grows from 130 by 60 to 190, and the second keeps its 130.
  await expect.poll(() => editor.content()).toMatch(/width: 190px;.*width: 130px;/);
});

test('who deletes the last row or column of a table writes on in the one before', async () => {
  const row = (...cells: string[]) => `<tr>${cells.map(text => `<td><p>${text}</p></td>`).join('')}</tr>`;
  const smart = ' style="--vq-headInfos:[{},{}];--vq-type:smarttable;"';
  for (const [kind, style] of [
    ['', ''],
    ['smart', smart],
  ]) {
    // Deleting the last row from c leaves a and b, and the caret goes up to a. Deleting the last
    // column from d leaves a and c, and the caret goes left to c.
    for (const [line, expected] of [
      ['row', ['ax', 'b']],
      ['col', ['a', 'cx']],
    ] as const) {
      await showNote(editor, `<table${style}>${row('a', 'b')}${row('c', 'd')}</table>`);
      await editor.page.getByText(line === 'row' ? 'c' : 'd', { exact: true }).tap();
      // The kind goes into the middle of the name, so the same steps run deletetablerow and
      // deletesmarttablerow.
      await editor.call('execCommand', `delete${kind}table${line}`);
      await editor.page.keyboard.press('x');
      await expect.poll(() => editor.page.locator('vq-note td').allInnerTexts()).toEqual(expected);
    }
  }
});

test('who goes on through the months taps in one place, and picks no day', async () => {
  const date = '<span style="--vq-timestamp:1696118400000; --vq-type:date;">2023/10/01</span>';
  await showNote(editor, `<div>${date}</div>`);
  const { page } = editor;
  await page.locator('vq-date').tap();
  const next = page.getByRole('button', { name: 'Next' });
  await next.click();
  // Measured after the first step and compared after each further one. Months fill different
  // numbers of weeks, and if the button moved with them, a finger tapping on in one place could
  // hit a day.
  const place = await next.boundingBox();
  for (let month = 11; month < 24; month++) {
    await next.click();
    expect(await next.boundingBox()).toEqual(place);
  }
  // One click before the loop and 13 in it are 14 months on from October 2023, which is December
  // 2024. Had a click picked a day or been lost, the count would not come out.
  await page.getByText('December 2024').waitFor();
});

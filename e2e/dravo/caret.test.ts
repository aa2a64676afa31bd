/*
 * Checks where the caret is after keys, mouse, touch, commands and locks. The tests show a note,
 * bring the caret or a selection to some place, write something and look in the saved note for
 * where it landed. One browser serves them all, while each test opens a page of its own and puts
 * it into the shared `host`, which the helpers use and the hook after each test closes. Where
 * timing matters, `drawn` gives the page time to hear of a selection before the next step; some
 * tests leave that time out on purpose.
 */
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { composeWord, launch } from '../browser.ts';
import { DravoShellPage, type HostCall, lines, note } from './dravoShellPage.ts';

let browser: Browser;
let host: DravoShellPage;

beforeAll(async () => {
  browser = await launch();
});
// Closes whatever `host` holds, so a test has to assign the page that it opens to `host`.
afterEach(() => host.page.close());
afterAll(() => browser.close());

/**
 * Sends the keys without waiting for the page in between, unlike the loops that call `drawn`
 * before a key.
 */
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await host.page.keyboard.press(key);
}

/** The page has heard of the selection by then. */
const drawn = () =>
  host.page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));

const table = `<table><tr><td>${lines('cd')}</td><td>${lines('ef')}</td></tr></table>`;
/**
 * What lies between the lines `ab` and `yz`, by the name that the rows below use. The picture goes
 * into the first cell only, on a line of its own under `cd`.
 */
const between = {
  table,
  picture: table.replace('cd</div>', 'cd</div><div><vq-media hash="aa" type="image/png" /></div>'),
  rule: '<hr />',
  line: lines('cd'),
  list: `<ul><li>${lines('cd')}</li></ul>`,
  link: lines('<a href="https://a.example/">cd</a>'),
};

// A row gives what lies in the middle, the word to click, the number of clicks, the keys and the
// note as text. Square brackets mark the table and a dash the rule. For example, a click in `cd`
// puts the caret behind the `c`; Control+Shift+ArrowRight three times must stop at the cell's
// edge, so Backspace takes just the `d` and X gives `cX`, with `ef` untouched. Once
// Shift+ArrowRight has crossed into the next cell, the same keys take both cells.
test.each([
  ['table', 'ab', 1, ['End', 'ArrowRight', 'X'], 'ab [ Xcd ef ] yz'],
  ['table', 'cd', 1, ['Home', 'ArrowLeft', 'X'], 'abX [ cd ef ] yz'],
  ['table', 'ef', 1, ['End', 'ArrowRight', 'X'], 'ab [ cd ef ] Xyz'],
  ['table', 'yz', 1, ['Home', 'ArrowLeft', 'Enter', 'X'], 'ab [ cd ef X ] yz'],
  ['table', 'yz', 1, ['Home', 'Shift+ArrowLeft', 'X'], 'ab Xyz'],
  ['table', 'yz', 1, ['Home', 'Shift+ArrowLeft', 'Shift+ArrowRight', 'X'], 'ab [ cd ef ] Xyz'],
  ['table', 'ab', 1, ['End', 'Shift+ArrowRight', 'Shift+ArrowLeft', 'X'], 'abX [ cd ef ] yz'],
  ['table', 'cd', 1, [...Array(3).fill('Control+Shift+ArrowRight'), 'Backspace', 'X'], 'ab [ cX ef ] yz'],
  ['table', 'cd', 1, [...Array(3).fill('Control+Shift+ArrowLeft'), 'Backspace', 'X'], 'ab [ Xd ef ] yz'],
  ['table', 'cd', 1, [...Array(3).fill('Control+Shift+ArrowUp'), 'Backspace', 'X'], 'ab [ Xd ef ] yz'],
  ['table', 'ef', 1, [...Array(3).fill('Control+Shift+ArrowDown'), 'Backspace', 'X'], 'ab [ cd eX ] yz'],
  ['picture', 'cd', 1, [...Array(4).fill('Control+Shift+ArrowRight'), 'Backspace', 'X'], 'ab [ cX ef ] yz'],
  [
    'table',
    'cd',
    1,
    ['End', 'Shift+ArrowRight', 'Control+Shift+ArrowRight', 'Backspace', 'X'],
    'ab [ X ] yz',
  ],
  ['table', 'ab', 1, ['Shift+ArrowDown', 'Home', 'X'], 'ab [ Xcd ef ] yz'],
  ['table', 'ab', 1, ['Shift+ArrowDown', 'End', 'X'], 'ab [ cd efX ] yz'],
  ['table', 'ab', 1, ['Home', 'Shift+ArrowDown', 'Shift+End', 'X'], 'X yz'],
  ['table', 'yz', 1, ['ArrowUp', 'X'], 'ab [ cdX ef ] yz'],
  ['rule', 'ab', 1, ['End', 'ArrowRight', 'X'], 'ab - Xyz'],
  ['rule', 'yz', 1, ['Home', 'ArrowUp', 'X'], 'Xab - yz'],
  ['rule', 'yz', 1, ['End', 'Shift+ArrowUp', 'Shift+Home', 'X'], 'ab - X'],
  ['table', 'ab', 3, ['X'], 'X [ cd ef ] yz'],
  ['table', 'ab', 3, ['Backspace', 'X'], 'X [ cd ef ] yz'],
  ['rule', 'ab', 3, ['X'], 'X - yz'],
  ['line', 'ab', 3, ['X'], 'X cd yz'],
  ['list', 'cd', 3, ['X'], 'ab X yz'],
  ['link', 'cd', 3, ['X'], 'ab X yz'],
] as const)('at a %s: %s clicked %i times, then %j', async (kind, word, clickCount, keys, expected) => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('ab') + between[kind] + lines('yz'));
  // Six pixels in is behind the first letter of the word. Three clicks select the whole line.
  await page.getByText(word, { exact: true }).click({ clickCount, position: { x: 6, y: 8 } });
  for (const key of keys) {
    // The page has to take in the click or the last key first, since what it does with a key
    // depends on the selection it knows of.
    await drawn();
    await page.keyboard.press(key);
  }
  // The marks must be set before the last step, which turns each run of tags and white space into
  // one blank. `<div>ab</div><hr /><div>Xyz</div>` becomes `ab - Xyz`. An asterisk would show a
  // picture that is still there; the picture row expects none, as the deletion takes the picture
  // along with the `d`.
  const shown = (await host.saved())!
    .replace(/<table[^>]*>/, ' [ ')
    .replace('</table>', ' ] ')
    .replace(/<hr[^>]*>/, ' - ')
    .replace(/<vq-media[^>]*>/, ' * ')
    .replace(/(\s|<[^>]*>)+/g, ' ');
  expect(shown.trim()).toBe(expected);
});

test.each([
  ['ArrowLeft', 'ef', 'ab [ cd X ] yz'],
  ['ArrowRight', 'cd', 'ab [ X ef ] yz'],
])('Shift and %s held down in a cell reach its edge, and no other cell', async (arrow, word, expected) => {
  host = await DravoShellPage.open(browser);
  const { keyboard } = host.page;
  await host.show(lines('ab') + table + lines('yz'));
  await host.page.getByText(word, { exact: true }).click();
  // Starts at the far side of the word, so that the arrow has the whole word to cross before it
  // meets the edge.
  await keyboard.press(arrow === 'ArrowLeft' ? 'End' : 'Home');
  await keyboard.down('Shift');
  for (let time = 0; time < 6; time++) {
    // Another `down` without an `up` is sent as a repeat of the held key. Six of them are more
    // than the two letters need, so the selection would run into the other cell if nothing held it
    // back.
    await keyboard.down(arrow);
    await drawn();
  }
  for (const key of [arrow, 'Shift']) await keyboard.up(key);
  for (const key of ['Backspace', 'X']) await keyboard.press(key);
  const shown = (await host.saved())!.replace(/<table[^>]*>/, ' [ ').replace('</table>', ' ] ');
  expect(shown.replace(/(\s|<[^>]*>)+/g, ' ').trim()).toBe(expected);
});

test('a letter takes the lines to which one draws on after a triple click, and nothing below them', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  // A row names the word to start from, the word to draw to, what lies below, and the last pointer
  // position as an offset from the target word's corner. The rows go both down and up.
  for (const [from, to, below, aside, down] of [
    ['one', 'two', 'table', -5, 5],
    ['two', 'one', 'table', -5, 5],
    ['one', 'two', 'table', -200, 5],
    ['two', 'one', 'rule', -5, 5],
    ['one', 'two', 'rule', 50, 27],
    ['one', 'two', 'line', -5, 5],
  ] as const) {
    await host.show(lines('one', 'two') + between[below] + lines('yz'));
    await page.getByText(from).click({ position: { x: 5, y: 5 }, clickCount: 2 });
    // Together with the two clicks before it this press makes a triple click, with the button held
    // so that the mouse can draw on.
    await page.mouse.down({ clickCount: 3 });
    const { x, y } = (await page.getByText(to).boundingBox())!;
    // Beside the text, beyond the window's edge, or right above the rule. The page hears of it on the way.
    for (const [right, below] of [
      [50, 5],
      [aside, down],
    ]) {
      // In this loop `below` is a vertical offset and hides the name of the piece under the lines.
      await page.mouse.move(x + right, y + below, { steps: 5 });
      await drawn();
    }
    await page.mouse.up({ clickCount: 3 });
    await page.keyboard.press('X');
    // Both lines have given way to the X, and what follows is still a separate block right behind
    // it. With a table, its `cd` must have survived as well.
    expect(await host.saved()).toMatch(/^<div>X<\/div><(?:table.*cd|hr|div>cd)/);
  }
});

test('a letter takes no rule, and joins no line, to whose start one draws from a triple click in a cell', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  for (const below of ['rule', 'line'] as const) {
    // The cell's `cd` is renamed so that a search for that text finds just the line below.
    await host.show(table.replace('cd', 'ab') + lines('one') + between[below] + lines('yz'));
    await page.getByText('ef').click({ position: { x: 5, y: 5 }, clickCount: 2 });
    await page.mouse.down({ clickCount: 3 });
    const { x, y } = (await page.getByText(below === 'rule' ? 'yz' : 'cd').boundingBox())!;
    // Goes to the text first and then to the left of it, so that the selection ends at the very
    // start of that line.
    for (const right of [50, -5]) {
      await page.mouse.move(x + right, y + 5, { steps: 5 });
      await drawn();
    }
    await page.mouse.up({ clickCount: 3 });
    await page.keyboard.press('X');
    // The X has a line to itself, with the rule or the `cd` line next. Had the start of the target
    // counted as selected, the rule would be gone or `cd` would stand behind the X.
    expect(await host.saved()).toMatch(/<div>X<\/div><(?:hr|div>cd)/);
  }
});

test('a letter joins no lines where one lets go while the note scrolls by itself', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  // Needs far more lines than fit the window, or there would be nothing to scroll.
  await host.show(lines('one', ...Array(300).fill('two')));
  await page.getByText('one').click({ position: { x: 5, y: 5 }, clickCount: 2 });
  await page.mouse.down({ clickCount: 3 });
  // With the button held beyond the lower edge, the browser scrolls and extends the selection
  // without further moves of the mouse.
  await page.mouse.move(300, 850, { steps: 5 });
  // Lets go once the scrolling is well under way, while the end of the selection is still
  // changing.
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(300);
  await page.mouse.up({ clickCount: 3 });
  await page.keyboard.press('X');
  expect(await host.saved()).toMatch(/^<div>X<\/div>/);
});

test('the page stays where it is as one comes into the text, from a task or by the mouse', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  // Ninety-nine lines above and below the list leave room to scroll in both directions, so an
  // unwanted jump shows up in `scrollY`.
  const far = lines(...Array(99).fill('far'));
  const tasks = '<div><img src="x.png" style="-vq-tasks: a;" /></div>';
  const title = () => page.locator('textarea').click();
  // The different ways into the text. They share one check: the caret must end up between the two
  // blocks of `far` lines, and the window must not move.
  const ways: Record<string, () => Promise<void>> = {
    'an arrow': () => title().then(() => press('ArrowDown')),
    'an empty task': () => title().then(() => press('End', 'Enter', 'Enter')),
    'a list mark': () => page.locator('vq-note li').click({ position: { x: -12, y: 10 }, force: true }),
    'a drop': () =>
      page.locator('vq-note li div').evaluate(line => {
        // The drop is made by hand from the three events that the page would get, aimed five
        // pixels below the top of the line so that the point lies within it.
        const { x: clientX, y: clientY } = line.getBoundingClientRect();
        const dataTransfer = new DataTransfer();
        dataTransfer.setData('text/plain', 'X');
        const options = { dataTransfer, clientX, clientY: clientY + 5, bubbles: true, cancelable: true };
        for (const type of ['dragenter', 'dragover', 'drop'])
          line.dispatchEvent(new DragEvent(type, options));
      }),
  };
  // The note is shown anew for each way, so the text written by one doesn't reach the next.
  for (const [way, come] of Object.entries(ways)) {
    await host.show(`${far}<ul><li>${lines('item')}</li></ul>${tasks}${far}`, { tasks: true });
    await host.exec('task', { action: 'update', data: [{ id: 'a', title: 'milk' }] });
    // With the item in the middle of the window, the place for the caret is already in view and
    // gives no reason to scroll.
    await page.locator('vq-note li').evaluate(item => item.scrollIntoView({ block: 'center' }));
    const before = await page.evaluate(() => scrollY);
    await come();
    await press('Y');
    // Comparing pairs puts the name of the way into the failure message.
    expect([way, await page.evaluate(() => scrollY)]).toEqual([way, before]);
    expect(await host.saved()).toMatch(/far<\/div><ul>.*Y.*<div>far/);
  }
});

test('the mouse selects lines from the start of the last one up, past the end of the one above', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('one', 'two', 'three'));
  // A point `x` pixels from the left edge of the text, at half its height.
  const place = async (text: string, x: number) => {
    const box = (await page.getByText(text, { exact: true }).boundingBox())!;
    return [box.x + x, box.y + box.height / 2] as const;
  };
  await page.mouse.move(...(await place('three', 1)));
  await page.mouse.down();
  for (const above of ['two', 'one']) {
    // 200 pixels is well past the end of these short words, so the pointer is over the empty part
    // of the line.
    await page.mouse.move(...(await place(above, 200)), { steps: 4 });
    await drawn();
  }
  await page.mouse.up();
  await page.keyboard.press('X');
  // From the start of `three` up to the end of `one`, the selection covers `two` and both line
  // breaks. Replacing it therefore joins the outer lines around the X.
  expect(await host.saved()).toBe(lines('oneXthree'));
});

test('a letter that comes before the page hears of an arrow lands behind the rule that it passed', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('ab') + between.rule + lines('yz'));
  await page.getByText('ab', { exact: true }).click();
  await page.keyboard.press('End');
  // `selectionchange` is dispatched at the document, so a capturing listener on the window comes
  // first and can keep it from the listeners there. The page thus behaves as if the news of the
  // arrow were still on its way.
  await page.evaluate(() => addEventListener('selectionchange', event => event.stopPropagation(), true));
  for (const key of ['ArrowRight', 'X']) await page.keyboard.press(key);
  expect(await host.saved()).toContain('Xyz');
});

/** A word as Android's keyboards write it: letter by letter ("+": on from where it is; "=": no more), then at once with what ends it. */
test.each([
  [['foo…', '!bold', 'foo ', 'bar '], 'foo{ bar }'],
  [['foo ', '!bold', 'bar ', 'baz '], 'foo {bar baz }'],
  [['foo ', '!bold', 'bar ', '!bold', 'baz '], 'foo {bar }baz '],
  [['!bold', 'fo…', '!bold', 'foo ', 'bar '], '{fo}o bar '],
  [['fo…', '!bold', 'foo ', 'bar '], 'fo{o bar }'],
  [['fo…', '!insertunorderedlist', '+foo ', 'bar '], 'foo bar '],
  [['fo…', '!insertunorderedlist', '=fo', 'bar '], 'fobar '],
  [['fo…', '!insertunorderedlist', '=foot', 'bar '], 'footbar '],
  [['top', 'ArrowLeft', 'fo…', '!insertunorderedlist', '=fruit ', 'bar '], 'tofruit bar p'],
  [['f…', '!insertunorderedlist', 'foo '], 'ffoo '],
  [['top', 'ArrowLeft', 'fo…', '!insertunorderedlist', '+foo ', 'bar '], 'tofoo bar p'],
  [['top', 'ArrowLeft', 'fo…', '!uppercase', '+foo '], 'TOfoo P'],
  [['!bold', 'top', 'ArrowLeft', 'fo…', '!removeformat', '+foo ', 'bar '], 'tofoo bar p'],
  [['top', 'ArrowLeft', 'fo…', '!plaintext', '+foo ', 'bar '], 'tofoo bar p'],
  [['fo…', '!locked for a moment', '+foo '], 'foo '],
])('on Android %j gives %s', async (steps, expected) => {
  host = await DravoShellPage.open(browser);
  await host.show(lines(''), { env: { client: 'android' }, implicitBackspace: true });
  await host.exec('focus');
  // Compositions go through the DevTools protocol, since Playwright's keyboard has no call for
  // them.
  const session = await host.page.context().newCDPSession(host.page);
  for (const step of steps) {
    if (step === '!locked for a moment') {
      // Both calls run in one script, so the page gets no pause between the lock and its end.
      await host.page.evaluate(`for (const active of [false, true]) VQ.execCommand('active', active)`);
      continue;
    }
    if (step.startsWith('!')) {
      await host.exec(step.slice(1));
      continue;
    }
    if (step.startsWith('Arrow')) {
      await host.page.keyboard.press(step);
      continue;
    }
    // The bare word without its marks: `+foo ` and `foo…` both give `foo`.
    const word = step.replace(/^[+=]|[ …]$/g, '');
    if (!step.startsWith('='))
      for (let length = step.startsWith('+') ? word.length : 1; length <= word.length; length++)
        await composeWord(session, word.slice(0, length));
    // The inserted text keeps its final blank, which ends the word. A step with an ellipsis skips
    // this and leaves the composition open for the command that follows. So `fo…` composes `f` and
    // `fo`, `+foo ` composes just `foo` and then inserts `foo `, and `=fo` only inserts.
    if (!step.endsWith('…')) await session.send('Input.insertText', { text: step.replace(/^[+=]/, '') });
  }
  // Bold has to become braces before the other tags are dropped, as it is what many of the rows
  // are about.
  const saved = (await host.saved())!.replace(/<b>/g, '{').replace(/<\/b>/g, '}');
  expect(saved.replace(/<[^>]*>/g, '')).toBe(expected);
});

test('on a phone a tap into text that the app has selected puts the caret there', async () => {
  host = await DravoShellPage.open(browser, { hasTouch: true });
  await host.show(lines('one', 'two'), { env: { client: 'android' } });
  const word = host.page.locator('vq-note > div').last();
  await word.tap();
  await host.exec('selectall');
  // The tap falls on text that is selected, and has to replace that selection with a caret. If the
  // selection stayed, the `x` would overwrite both lines.
  await word.tap();
  await host.page.keyboard.press('x');
  expect((await host.saved())!.replace(/<[^>]*>/g, '')).toBe('onetwox');
});

test('who ticks a box on an Android tablet with a keyboard writes on', async () => {
  host = await DravoShellPage.open(browser, { hasTouch: true });
  const task = '<div><vq-todo checked="true" />task</div>';
  await host.show(lines('zero', 'one') + task, { env: { client: 'android' } });
  for (const word of ['zero', 'one']) {
    await host.page.getByText(word).tap();
    // Ticking the box must leave the caret in the line tapped before. The loop ticks it twice, so
    // the box ends with the tick it had, and `task` can be compared unchanged.
    await host.page.locator('vq-note .vq-todo').tap();
  }
  // Enter opens a line below `one`, where the caret was before the last tap on the box.
  for (const key of ['Enter', 'x']) await host.page.keyboard.press(key);
  expect(await host.saved()).toBe(lines('zero', 'one', 'x') + task);
});

test('who writes in a task or a contact card while the note is locked for a moment writes on', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  // Nothing sets the focus again between the two halves, so `cd` arrives only if the field kept
  // the caret or got it back after the lock.
  const write = async () => {
    await page.keyboard.type('ab');
    await host.calls(...[false, true].map((value): HostCall => ['execCommand', 'active', value]));
    await page.keyboard.type('cd');
  };
  await host.show(lines(''), { tasks: true });
  await host.exec('focus');
  await host.exec('task', { action: 'init' });
  // The new task's title takes the focus some time after the command; letters typed earlier could
  // land in the note.
  await page.locator('textarea:focus').waitFor();
  await write();
  expect(await page.locator('textarea').inputValue()).toBe('abcd');

  const company = '<div style="-corvanta-editable:field;x-corvanta:contact-org;">';
  await host.call('setup', {
    note: { title: 'Note', guid: 'n1', contentClass: 'corvanta.contact.1' },
    rte: { vqml: note(`${company}</div>`), locale: 'en' },
  });
  await page.getByTitle('Add Company').click();
  await write();
  expect(await host.saved()).toContain('abcd');
});

test('who writes in the text while the note is locked for a while goes on there once it can be written in', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('one', 'two'));
  await host.typeAfter('one', 'a');
  const lockWhile = async (meanwhile?: () => Promise<unknown>) => {
    await host.exec('active', false);
    // Waits until the field has really lost the focus. That makes this a lasting lock, in contrast
    // to one that is lifted at once.
    await page.waitForFunction(() => document.activeElement === document.body);
    await meanwhile?.();
    await host.exec('active', true);
  };
  await lockWhile();
  await page.keyboard.type('b');
  expect(await host.saved()).toBe(lines('oneab', 'two'));
  // A click during the lock counts: the caret goes to `two` once writing is possible again, and
  // not back to `oneab`.
  await lockWhile(() => page.getByText('two').click());
  await page.keyboard.press('End');
  await page.keyboard.type('c');
  expect(await host.saved()).toBe(lines('oneab', 'twoc'));
});

test('who replaces from the search panel the words at the caret, and takes that back, writes on behind them', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('cat one', 'two cat'));
  await host.typeAfter('two', '');
  // In the first round the replacement is undone, so X gives `two catX`. In the second it stays:
  // `two dogX` and then `two dogXX`. The X comes behind the word both times, although `cat` and
  // `dog` were exchanged right before the caret.
  for (const isTakenBack of [true, false]) {
    await host.exec('search', { search: 'cat' });
    await page.getByPlaceholder('Replace with').fill('dog');
    await page.getByRole('button', { name: 'Replace All' }).click();
    if (isTakenBack) await host.exec('undo');
    // The note has no such word, so there is no match that could be selected in place of the caret
    // when Escape closes the panel.
    await page.getByPlaceholder('Find text').fill('nowhere');
    await page.keyboard.press('Escape');
    await page.keyboard.type('X');
  }
  expect(await host.saved()).toBe(lines('dog one', 'two dogXX'));
});

test.each([
  ['bold', '<div><b>X</b></div>'],
  ['indent', '<div style="margin-left: 40px;">X</div>'],
])('who selects an empty line and gives it %s writes in it', async (command, line) => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('one', '', 'two'));
  await host.typeAfter('one', '');
  // The selection runs from the empty line to the start of `two`. The command must change the
  // empty line only, and the X must not replace the line break.
  for (const key of ['ArrowDown', 'Shift+ArrowRight']) await page.keyboard.press(key);
  await host.exec(command);
  await page.keyboard.type('X');
  expect(await host.saved()).toBe(lines('one') + line + lines('two'));
});

test.each(['keys', 'an input method'])(
  'who writes a task’s line anew by %s keeps its check box and the tick',
  async way => {
    host = await DravoShellPage.open(browser);
    const { page } = host;
    await host.show(lines('<vq-todo checked="true" />milk'));
    await host.typeAfter('milk', '');
    // Selects back to the start of the line, where the check box stands. Writing over that
    // selection must replace the words alone.
    await page.keyboard.press('Shift+Home');
    if (way === 'keys') await page.keyboard.type('eggs');
    else {
      // An input method first shows unfinished text and then commits it, so the page meets the
      // replacement as a composition and not as single keys.
      const session = await page.context().newCDPSession(page);
      for (const text of ['eg', 'eggs']) await composeWord(session, text);
      await session.send('Input.insertText', { text: 'eggs' });
    }
    expect(await host.saved()).toBe(lines('<vq-todo checked="true" />eggs'));
  },
);

test.each<[string, string[], string]>([
  ['milk', ['Home'], '[]Xmilk bread []eggs'],
  ['milk', ['Home', 'Home'], 'X[]milk bread []eggs'],
  ['bread', ['Home', 'ArrowUp'], '[]Xmilk bread []eggs'],
  ['bread', ['ArrowRight'], '[]milk bread []Xeggs'],
])(
  'from %s the keys %j lead to the words behind a box, and before it once one is there',
  async (word, keys, result) => {
    host = await DravoShellPage.open(browser);
    await host.show(lines('<vq-todo />milk', 'bread', '<vq-todo />eggs'));
    await host.typeAfter(word, '');
    // With one Home the X comes behind the box and with a second one before it. ArrowUp from the
    // start of `bread` and ArrowRight from its end also lead behind a box.
    for (const key of [...keys, 'X']) await host.page.keyboard.press(key);
    // Boxes become `[]` and the borders between lines a blank; the outer pair of tags remains,
    // hence the `div` around the expected text.
    const saved = (await host.saved())!.replace(/<vq-todo[^>]*>/g, '[]').replace(/<\/div><div>/g, ' ');
    expect(saved).toBe(`<div>${result}</div>`);
  },
);

test('a Mac’s Control+A leads to the words behind a box, too', async () => {
  // An own property on `navigator` hides the inherited one, so scripts that read the platform see
  // a Mac.
  const before = () => void Object.defineProperty(navigator, 'platform', { get: () => 'MacIntel' });
  host = await DravoShellPage.open(browser, { file: 'dravo-mac', before });
  await host.show(lines('<vq-todo />milk'));
  await host.typeAfter('milk', '');
  const keyboard = await host.page.context().newCDPSession(host.page);
  // Modifier 2 is Control. The editing command is sent along because macOS ties it to this key,
  // while a browser on another system would not carry it out by itself.
  const key = { key: 'a', modifiers: 2, commands: ['moveToBeginningOfParagraph'] };
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await host.page.keyboard.press('X');
  expect(await host.saved()).toMatch(/<vq-todo[^>]*>Xmilk/);
});

/**
 * As a data URL the picture needs no server.
 */
const picture = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

test.each<[string, () => Promise<unknown>]>([
  [
    'Enter took the text behind a box to the next item',
    () => press('Control+ArrowLeft', 'Control+ArrowLeft', 'Enter', 'ArrowUp', 'End'),
  ],
  [
    'the end of a line was locked',
    async () => {
      // Selects `milk`, which the command then replaces with a locked section, so the caret is
      // left behind an element at the end of the line.
      await press('Control+Shift+ArrowLeft');
      const cryptInfo = { id: 'c1', plainText: 'milk' };
      await host.exec('crypt', { encrypt: { cryptInfo, cipherText: 'A', cipher: 'AES', length: '128' } });
    },
  ],
  [
    'a picture was dragged behind a line',
    () =>
      host.page
        .locator('vq-note [data-hash="a1"]')
        .dragTo(host.page.getByText('milk'), { targetPosition: { x: 300, y: 8 } }),
  ],
])('once %s, a composed word stays in its line', async (_, act) => {
  host = await DravoShellPage.open(browser);
  const image = '<vq-media hash="a1" type="image/png" width="60" />';
  await host.show(
    `${lines('top', image)}<ul><li>${lines('<vq-todo checked="false" />fresh milk')}</li></ul>${lines('end')}`,
    { rte: { resources: { a1: { hash: 'a1', mime: 'image/png', state: 'loaded', url: picture } } } },
  );
  await host.typeAfter('milk', '');
  // Runs once the page is open and the caret is behind `milk`; the key sequences count on that. In
  // the first case two steps by word lead in front of `fresh`, Enter carries both words to the
  // next item, and ArrowUp returns to the item that has just its box.
  await act();
  const session = await host.page.context().newCDPSession(host.page);
  for (const text of ['e', 'eg']) await composeWord(session, text);
  await session.send('Input.insertText', { text: 'eg' });
  // The word must follow a tag directly and be the last thing in its line, with the line `end`
  // still whole.
  expect(await host.saved()).toMatch(/>eg<\/div>.*<div>end<\/div>$/);
});

const locked = '<div><vq-crypt cipher="AES" length="128" hint="h">AAAA</vq-crypt></div>';
const crypt = (value: object): HostCall => ['execCommand', 'crypt', value];
/**
 * Opens the section with the given plain text. Two of the cases below share it, one of them
 * locking everything again afterwards.
 */
const decrypted = crypt({ decrypt: { cryptInfo: { id: 'crypt-1' }, plainText: '<div>secret</div>' } });

test.each<[string, string, HostCall[]]>([
  ['the assistant has formatted the note', '', [['execCommand', 'aiformatresult', {}]]],
  ['a section was opened', '', [decrypted]],
  ['all sections were locked', '', [decrypted, crypt({ close: { all: true } })]],
  ['one looked for something', 'thr', [['execCommand', 'focus']]],
  ['the note was locked for a moment', '', [false, true].map(value => ['execCommand', 'active', value])],
])('after %s one writes on where one was', async (_, search, calls) => {
  host = await DravoShellPage.open(browser);
  // The locked section lies above the line being written in, so opening or locking it changes the
  // content in front of the caret.
  await host.show(lines('1. one') + locked + lines('two', 'three'));
  await host.typeAfter('two', 'X');
  if (search) {
    await host.exec('search');
    // Goes into the search panel. Nothing of it may turn up in the note, where the caret has to be
    // found again afterwards.
    await host.page.keyboard.type(search);
  }
  await host.calls(...calls);
  await host.page.keyboard.type('Y');
  // The `<` shows that the Y is the last letter of its line, right behind the X written before the
  // calls.
  expect(await host.saved()).toContain('twoXY<');
});

test.each(['Escape', 'focus'])(
  'a word that was selected before a search stays after it, by %s',
  async way => {
    host = await DravoShellPage.open(browser);
    await host.show(lines('one two'));
    await host.page.getByText('one').dblclick({ position: { x: 4, y: 8 } });
    await host.exec('search');
    await host.page.keyboard.type('else');
    if (way === 'focus') await host.exec(way);
    else await host.page.keyboard.press(way);
    await host.page.keyboard.type('X');
    // The X comes behind `one` and does not replace it, though the word was selected when the
    // search began.
    expect(await host.saved()).toBe(lines('oneX two'));
  },
);

test('who looks for something right after a press writes on there after the search', async () => {
  host = await DravoShellPage.open(browser);
  await host.show(lines('one two'));
  // Caret and search command come in one script, because `selectionchange` is delivered later. The
  // page has to read the selection itself when the search opens, as it hasn't been told of it yet.
  await host.page.evaluate(() => {
    const field = document.querySelector<HTMLElement>('vq-note')!;
    field.focus();
    // Offset 3 is right behind `one`, where the X is expected after Escape.
    getSelection()!.collapse(field.querySelector('div')!.firstChild, 3);
    (window as unknown as { VQ: { execCommand(name: string): void } }).VQ.execCommand('search');
  });
  await host.page.keyboard.press('Escape');
  await host.page.keyboard.type('X');
  expect(await host.saved()).toBe(lines('oneX two'));
});

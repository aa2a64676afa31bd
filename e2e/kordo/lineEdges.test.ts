/*
 * Checks where keys lead at the edges of lines and blocks, as a rule by typing a letter and
 * reading in the saved note where it came to stand. One browser serves the whole run; each test
 * opens an editor of its own in it, initializes it and then sets up one note or several in turn.
 * The rows of ways and edges pair a note and keys with the wanted result, and tryEdges plays rows
 * of the second kind for Windows and for Mac.
 */
import { afterAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { androidPhone, EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';

const browser = await launch();
afterAll(() => browser.close());

/**
 * Each kind holds the same word, so that one run of keys and one expected text serve for them all.
 */
const lines = {
  paragraph: '<div>two</div>',
  heading: '<h2>two</h2>',
  item: '<ul><li><div>two</div></li></ul>',
  quote: '<div style="--vq-blockquote:true;"><div>two</div></div>',
  cell: '<table><tr><td><div>two</div></td></tr></table>',
};

test.each(['win', 'android'])('the left arrow leaves the start of every kind of line on %s', async client => {
  const editor = await EditorPage.open(browser, client);
  const { keyboard } = editor.page;
  await editor.initialize();
  for (const [kind, line] of Object.entries(lines)) {
    await editor.setup(`<vq-note><div>one</div>${line}<div>end</div></vq-note>`, {
      guid: kind,
      editable: true,
    });
    await editor.page.getByText('two').click();
    // Home and the two arrows after it end at the start of “two”. The next ArrowLeft has to reach
    // the end of “one”, the last one goes before its e, and the 1 makes “on1e”.
    for (const key of ['Home', 'ArrowRight', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', '1'])
      await keyboard.press(key);
    expect(await editor.content(), kind).toContain('>on1e<');
    // What follows joins the line to the one before it, which is not asked of a table's cell.
    if (kind === 'cell') continue;
    await editor.page.getByText('two').click();
    // From the start of “two”, the first key selects the border between the lines and the second
    // the e of “on1e”. The 2 replaces both, which leaves “on1”, “2” and “two” in one line.
    for (const key of ['Home', 'Shift+ArrowLeft', 'Shift+ArrowLeft', '2']) await keyboard.press(key);
    expect(await editor.content(), kind).toContain('on12two');
  }
});

const box = '<vq-todo checked="false"/>';
const date = '<span style="--vq-timestamp:1700000000000;--vq-type:date;">2023-11-14</span>';
const code = codeBlock('code');
const quote = '<div style="--vq-blockquote:true;"><div>said</div></div>';
const table = '<table><tr><td><div>cell</div></td></tr></table>';

/** Beside the first line's text, between the lines, beside the last one's; the keys; the text after an X. */
const ways: [after: string, between: string, before: string, from: string, keys: string, text: RegExp][] = [
  [box, '', '', 'one', 'End ArrowRight', /^oneXtwo$/],
  [date, '', '', 'one', 'End ArrowRight', /\dXtwo$/],
  [box, '', '', 'one', 'End Control+ArrowRight ArrowRight', /^onetXwo$/],
  [box, '', '', 'one', 'End Shift+ArrowRight Shift+ArrowRight', /^oneXwo$/],
  ['', '', box, 'two', 'Home Control+ArrowLeft ArrowLeft', /^onXetwo$/],
  ['', '<hr/>', '', 'one', 'End Shift+ArrowRight Shift+ArrowRight', /^oneXwo$/],
  ['', table, '', 'one', 'End Shift+ArrowRight', /^oneXtwo$/],
  ['</div><ul><li>item</li></ul><div>', table, '', 'item', 'End Shift+ArrowRight', /^oneitemXtwo$/],
  ['', `${quote}<hr/>`, '', 'said', 'End Shift+ArrowRight Shift+ArrowRight', /^onesaidXwo$/],
  ['', table, '', 'one', 'End Shift+ArrowRight Shift+ArrowLeft', /^oneXcelltwo$/],
  ['', table, '', 'two', 'Home Shift+ArrowLeft Shift+ArrowRight', /^onecellXtwo$/],
  ['', '<img src="data:,"/><hr/>', '', 'one', 'End Shift+ArrowRight Shift+ArrowRight', /^oneXwo$/],
  ['', code, '', 'one', 'End Shift+ArrowRight Shift+ArrowRight', /^oneXwo$/],
  ['', code, '', 'one', 'End Shift+ArrowDown', /^oneXtwo$/],
  ['', code, '', 'two', 'Home Shift+ArrowUp', /^oneXtwo$/],
  ['', '', 'שלום ', 'two', 'Home Backspace Backspace', /^onXשלום two$/],
  ['', code, '', 'two', 'Home Control+Shift+ArrowUp', /^oneXtwo$/],
];

// A row with a box after “one” and the keys End Shift+ArrowRight Shift+ArrowRight wants “oneXwo”:
// the selection has to take in the box, the end of the line and the t within two presses, and X
// replaces it all.
test.each(['win', 'android'])('no check box, date, block or Hebrew word holds a key up: %s', async client => {
  const editor = await EditorPage.open(browser, client);
  await editor.initialize();
  for (const [index, [after, between, before, from, keys, text]] of ways.entries()) {
    // A row's first part may close the line itself: the one with the list ends the div after “one”
    // and opens a new one, which the closing tag here then completes.
    const note = `<vq-note><div>one${after}</div>${between}<div>${before}two</div></vq-note>`;
    await editor.setup(note, { guid: `way${index}`, editable: true });
    // Playwright refuses a click when several elements match, so the word a row starts from must
    // be in just one line of its note.
    await editor.page.locator('vq-note .p', { hasText: from }).click();
    for (const key of keys.split(' ')) {
      await editor.page.keyboard.press(key);
      // The editor learns of a caret that the web view has moved by an event.
      await editor.page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));
    }
    await editor.page.keyboard.press('X');
    // Without tags only the characters are compared, so a block that was passed over leaves no
    // trace here, while text that was replaced is missing. The message names the row, since all
    // rows share one test.
    expect((await editor.content()).replace(/<[^>]*>/g, '').trim(), `${index}: ${keys}`).toMatch(text);
  }
});

test.each(['win', 'android'])('words stay out of the room before a task’s box: %s', async client => {
  const editor = await EditorPage.open(
    browser,
    client,
    client === 'android' ? { userAgent: androidPhone } : {},
  );
  const { page } = editor;
  // An input method's steps can't be played by Playwright's keyboard, so they go over the DevTools
  // protocol.
  const keyboard = await page.context().newCDPSession(page);
  await editor.initialize();
  for (const write of ['typed', 'composed', 'pasted']) {
    await editor.setup(`<vq-note><div>${box}tea</div></vq-note>`, { guid: write, editable: true });
    await page.getByText('tea').click();
    await page.keyboard.press('Home');
    if (write === 'typed') await page.keyboard.type('my ');
    else if (write === 'pasted')
      await editor.call('execCommand', 'paste', {
        values: [{ type: 'text/plain', value: 'my ' }],
      });
    else {
      // Key code 229 is what a browser reports while an input method handles the key, so the page
      // learns no letter from it.
      const key = { type: 'rawKeyDown', windowsVirtualKeyCode: 229 } as const;
      // Each step replaces the word composed so far with a longer one; insertText after the loop
      // commits it.
      for (const text of ['m', 'my', 'my ']) {
        await keyboard.send('Input.dispatchKeyEvent', key);
        await composeWord(keyboard, text);
      }
      await keyboard.send('Input.insertText', { text: 'my ' });
    }
    // The text has to follow the box directly. The dot takes any one character for the space,
    // which an editor may save as a non-breaking one.
    await expect.poll(() => editor.content(), { message: write }).toMatch(/<vq-todo[^>]*>my.tea</);
    // There one makes room for a line above.
    for (const key of ['Home', 'Enter']) await page.keyboard.press(key);
    await expect
      .poll(() => editor.content(), { message: write })
      .toMatch(/<br ?\/><\/div>.*<vq-todo[^>]*>my.tea</);
  }
});

const one = '<div>one</div>';
const picture = '<img src="data:,"/>';

const oneInCell = `<table><tr><td>${one}</td><td><div>cell</div></td></tr></table>`;

/** The note; the keys, from the end of "one"; the note after an X, with a slash for a line's end. */
const edges: [note: string, keys: string, after: string][] = [
  [one + picture, 'Shift+ArrowDown', 'oneX/'],
  [`${one}<hr/>${picture}`, 'Shift+ArrowRight Enter', 'one/X/'],
  [one + picture, 'Shift+ArrowRight Shift+ArrowLeft', 'oneX/<img>'],
  [picture + one, 'Shift+Control+Home Space', ' X/'],
  [one + code, 'Shift+ArrowDown', 'oneX/'],
  [one + code, 'Control+End', 'one/code\nX/'],
  [one + picture + code + one, 'Shift+ArrowRight', 'oneXone/'],
  [one + code, 'ArrowRight Control+ArrowLeft', 'oneX/code\n/'],
  [`${one}${table}${table}<div>two</div>`, 'Shift+ArrowRight Shift+ArrowRight Shift+ArrowRight', 'oneXtwo/'],
  [`${one}${table}<div>two</div>`, 'Shift+ArrowRight Backspace', 'oneX/two/'],
  [`<ul><li>${one}</li></ul>${table}<ul><li>two</li></ul>`, 'Shift+ArrowDown Backspace', 'oneX/two/'],
  [`${one}${table}<div>two</div>`, 'ArrowLeft Shift+ArrowDown Control+x', 'onX/two/'],
  [`<hr/>${one}`, 'PageUp', '<hr>Xone/'],
  [one + table, 'PageDown', 'one/cellX/'],
  [picture + one, 'Home Control+Backspace ArrowRight', '<img>Xone/'],
  [`${one}<hr/><div>two</div>`, 'ArrowRight Shift+End Shift+ArrowDown', 'one/Xtwo/'],
  [one + quote, 'Control+Delete', 'oneXsaid/'],
  [one + table, 'Shift+ArrowRight ArrowDown', 'one/cell/X/'],
  [one + picture, 'Shift+ArrowDown ArrowDown', 'one/<img>X/'],
  [one + picture, 'Shift+ArrowRight ArrowRight', 'one/<img>X/'],
  // The second picture is selected in place of the first.
  [one + picture + picture, 'ArrowDown Backspace', 'one/<img>X/'],
  [one + table + quote, 'Delete Home', 'oneX/cell/said//'],
  [one + table + quote, 'Delete End', 'one/cell/Xsaid//'],
  [oneInCell, 'Shift+ArrowRight Shift+ArrowRight', '/X/'],
  [oneInCell, 'Shift+Control+ArrowLeft Shift+Control+ArrowRight Shift+Control+ArrowRight', 'oneX/cell/'],
];

/**
 * Plays the rows one after another in a single editor, which it initializes itself, so a caller
 * passes one that is open but not yet initialized. Each row gets End first, to start from the end
 * of “one”, and X last, to mark the caret or replace the selection.
 */
async function tryEdges(editor: EditorPage, rows: typeof edges): Promise<void> {
  await editor.initialize();
  for (const [index, [note, keys, after]] of rows.entries()) {
    await editor.setup(`<vq-note>${note}</vq-note>`, { guid: `edge${index}`, editable: true });
    // The code's own editor may appear later than the note, and the keys are meant to meet it in
    // place.
    if (note.includes(code)) await editor.page.locator('.cm-content').waitFor();
    // Some notes hold the word twice; the keys start from the first.
    await editor.page.locator('vq-note .p', { hasText: 'one' }).first().click();
    for (const key of ['End', ...keys.split(' '), 'X']) {
      await editor.page.keyboard.press(key);
      await editor.page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));
    }
    // Ends of divs become slashes before the other tags go, so the nested divs of a quote give
    // “said//”. Of the tags, just pictures, rules and boxes stay, without their attributes.
    const saved = (await editor.content())
      .replaceAll('</div>', '/')
      .replace(/<(\/?[\w?!-]+)[^>]*>/g, (_, tag) => (/^(img|hr|vq-todo)$/.test(tag) ? `<${tag}>` : ''));
    // A soft expectation lets the remaining rows run after one has failed, so one run shows every
    // row that differs. Newlines are cut at the start only, as those inside code belong to the
    // result.
    expect.soft(saved.replaceAll('&nbsp;', ' ').replace(/^\n+/, ''), `${index}: ${keys}`).toBe(after);
  }
}

test('no key is lost at the blocks that begin or end a note, and none deletes a block unseen', async () => {
  await tryEdges(await EditorPage.open(browser, 'win'), edges);
});

test('a Mac’s keys to the edges of a line select no picture beside it, and stop at no box or date', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  // An init script runs before the page's own scripts, but not in a page that is loaded already.
  // Hence the reload, and hence initialize comes later, in tryEdges.
  await editor.page.addInitScript(`Object.defineProperty(navigator, 'platform', { get: () => 'MacIntel' })`);
  await editor.page.reload();
  // In the last row Control+a is the Mac's key to the start of the line, not “select all”: Delete
  // then takes the o of “one”, and X gives “Xne” behind the box.
  await tryEdges(editor, [
    [picture + one + picture, 'Meta+ArrowRight', '<img>oneX/<img>'],
    [picture + one + picture, 'Meta+ArrowLeft Meta+ArrowLeft', '<img>Xone/<img>'],
    [`<div>${date}one</div>`, 'Meta+ArrowLeft Meta+Shift+ArrowRight', 'X/'],
    [`<div>${box}one</div>`, 'Meta+ArrowLeft Meta+Shift+ArrowRight', '<vq-todo>X/'],
    [`<div>${box}one</div>`, 'Control+a Delete', '<vq-todo>Xne/'],
  ]);
});

test('a key that deletes all before the caret leaves a task its box', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(`<vq-note><div>${box}one</div></vq-note>`);
  await page.getByText('one').click();
  await page.keyboard.press('End');
  const keyboard = await page.context().newCDPSession(page);
  // In the DevTools protocol modifier 4 is Meta, and commands names the edit that the browser
  // carries out for the key unless the page prevents it.
  const key = { key: 'Backspace', modifiers: 4, commands: ['deleteToBeginningOfLine'] };
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  // The text is gone when the line ends right behind the box.
  await expect.poll(() => editor.content()).toMatch(/<vq-todo[^>]*><\/div>/);
});

test('a code block of empty lines is there again when the note is opened', async () => {
  const editor = await EditorPage.open(browser, 'win');
  await editor.initialize();
  await editor.setup(`<vq-note>${one}<div style="--vq-codeblock:true;">\n\n</div></vq-note>`);
  // Both newlines have to be kept, though there is no other text in the block.
  expect(await editor.content()).toMatch(/codeblock[^>]*>\n\n</);
});

test('no key leads out of the code of a read-only note into a new line', async () => {
  const editor = await EditorPage.open(browser, 'win');
  await editor.initialize();
  await editor.setup(`<vq-note>${one}${code}</vq-note>`, { editable: false });
  // Later states are compared with what the editor itself saves, as that may be written
  // differently from the markup it was given.
  const saved = await editor.content();
  for (const key of ['Control+Enter', 'ArrowDown', 'Control+ArrowRight']) {
    // Each round focuses the code afresh, since the key before may have led out of it.
    await editor.page.locator('.cm-content').focus();
    for (const pressed of ['Control+End', key]) await editor.page.keyboard.press(pressed);
    expect(await editor.content(), key).toBe(saved);
  }
});

test('Up and Down keep their column past short lines, and a caret goes where the first keys lead it', async () => {
  const editor = await EditorPage.open(browser, 'win');
  await editor.initialize();
  const lines = '<div>abcdef ghi</div><div><br/></div><div>by</div><div>long enough</div>';
  await editor.setup(`<vq-note>${lines}</vq-note>`);
  const { keyboard } = editor.page;
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key);
  };
  const text = () => editor.page.locator('vq-note .p-content').first().textContent();
  // One pixel from the left edge is before the a, so the x typed after going right and left again
  // must come first.
  await editor.page.getByText('abcdef').click({ position: { x: 1, y: 8 } });
  await press('ArrowRight', 'ArrowLeft', 'x');
  await expect.poll(text).toContain('xabcdef ghi');
  // Three times down passes the empty line and “by” and ends in “long enough”; three times up
  // comes back. The y lands at the end of the first line just if the column outlives the two short
  // lines.
  await press('End', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'y');
  await expect.poll(text).toContain('xabcdef ghiy');
  // Shift+ArrowUp selects the x before the caret. Control+ArrowLeft has to drop that selection and
  // go to the start, or the z would replace the x.
  await press('Home', 'ArrowRight', 'Shift+ArrowUp', 'Control+ArrowLeft', 'z');
  await expect.poll(text).toContain('zxabcdef ghiy');
});

test('Up and Down pass over no row of a wrapped line, and lead from the end of one to the end of the next', async () => {
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 600, height: 800 } });
  await editor.initialize();
  const { keyboard } = editor.page;
  const long = 'x'.repeat(40);
  // Joined by spaces these make one line that wraps in the narrow window. Offset 40 is in the
  // first row, which has 45 letters, and offset 80 is inside the first long word, which runs from
  // 59 to 99.
  const rows = ['Some words that fill the first row, up to its', 'a short one,', long, long];
  const blocks = `<div>${rows.join(' ')}</div><div><br/></div><div>below</div>`;
  const cases = [
    ['40', 'ArrowDown', 'a short one,'],
    ['40', 'ArrowDown ArrowDown ArrowUp', 'a short one,'],
    ['80', 'End ArrowUp', 'a short one,'],
    ['80', 'End ArrowDown ArrowUp', `one, ${long}`],
    ['80', 'End ArrowDown ArrowDown ArrowDown', 'below'],
  ];
  for (const [at, keys, row] of cases) {
    await editor.setup(`<vq-note>${blocks}</vq-note>`, { guid: at + keys });
    await editor.page.locator('vq-note').focus();
    // A position counts the opening of the block as one, so offset 40 in the text is position 41.
    await editor.call('execCommand', 'selection', { anchor: +at! + 1, head: +at! + 1, type: 'text' });
    for (const key of keys!.split(' ')) await keyboard.press(key);
    await keyboard.type('!');
    // The space at which a row wraps may stand before the mark or behind it.
    await expect.poll(() => editor.content(), { message: keys }).toMatch(new RegExp(`${row} ?!`));
  }
});

test('Down keeps to the start of the row where an Arabic word begins the line', async () => {
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 600, height: 800 } });
  await editor.initialize();
  await editor.setup(`<vq-note><div>مرحبا ${'hello '.repeat(20)}</div></vq-note>`);
  await editor.page.getByText('hello').click({ position: { x: 200, y: 8 } });
  // The x belongs at the start of a row further down, thus between two whole words; a caret that
  // drifted along the row would split one or miss the place.
  for (const key of ['Home', 'ArrowDown', 'x']) await editor.page.keyboard.press(key);
  await expect.poll(() => editor.content()).toContain('hello xhello');
});

test('keys that select stay in the note at its start, where the arrows alone lead into the title', async () => {
  const editor = await EditorPage.open(browser, 'win');
  await editor.initialize();
  await editor.setup('<vq-note><div>abc</div></vq-note>');
  const { keyboard } = editor.page;
  await editor.page.getByText('abc').click();
  // There is nothing before the start to select, so the x must not replace anything and must not
  // go to the title.
  for (const key of ['Home', 'Shift+ArrowLeft', 'Shift+ArrowUp', 'x']) await keyboard.press(key);
  await expect.poll(() => editor.content()).toContain('xabc');
  // Without Shift the same place leads to the end of the title, which is “Note” until then.
  for (const key of ['Home', 'ArrowLeft', 'y']) await keyboard.press(key);
  await expect.poll(() => editor.call('queryCommandValue', 'title')).toBe('Notey');
});

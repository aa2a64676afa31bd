/*
 * Drives the editor as a host application does, by commands and queries, and checks the note, the
 * title, the caret and the undo steps that result. A test first calls `open`, which puts a new
 * page in the shared `editor`; the helpers `exec` and `ask` then speak to that page, and it is
 * closed after the test. Many tests mix host commands with real typing, because text, code and
 * title must together give one sensible order of undo. Others hand over a newer copy of the note
 * in the midst of writing.
 */
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { androidPhone, EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';

let browser: Browser;
let editor: EditorPage;

beforeAll(async () => {
  browser = await launch();
});
// Closes the page that `editor` holds at the end, so a test should open one only. The browser is
// kept for the whole run.
afterEach(() => editor.page.close());
afterAll(() => browser.close());

/**
 * `option` goes to `initialize` and not to `setup`, so it is there before the first note. Touch is
 * switched on for iOS alone, where a test taps.
 */
async function open(client: string, blocks: string, option: object = {}): Promise<void> {
  editor = await EditorPage.open(browser, client, { hasTouch: client === 'ios' });
  await editor.initialize(option);
  await editor.setup(`<vq-note>${blocks}</vq-note>`);
}

const exec = (name: string, value?: unknown) => editor.call('execCommand', name, value);
/**
 * For answers that are JSON. A plain string such as the title is read with `editor.call` instead,
 * since parsing would fail or change it.
 */
const ask = async (name: string) => JSON.parse(await editor.call('queryCommandValue', name));

test('what the host has searched for is marked in a note that was only set up, until one writes', async () => {
  await open('mac', '<div>cat dog</div>', { search: 'cat' });
  const marked = () => editor.page.locator('.accentuate').allTextContents();
  expect(await marked()).toEqual(['cat']);
  // A new word takes the place of the old one: “cat” loses its mark when “dog” gets it. The paste
  // then changes the note and removes the marks altogether.
  await exec('accentuate', 'dog');
  expect(await marked()).toEqual(['dog']);
  await exec('paste', { type: 'text/html', value: 'a' });
  expect(await marked()).toEqual([]);
});

test('a note that is made read-only while it connects stays so', async () => {
  await open('mac', '<div>a</div>');
  // The three calls run in one script without a pause, so the note is made read-only before any
  // answer of a connection can arrive.
  const isEditable = await editor.page.evaluate(() => {
    const { VQ } = window as any;
    VQ.setup({ guid: 'shared', realtime: {} });
    VQ.execCommand('active', false);
    return VQ.getStoreState().noteInformation.editable;
  });
  expect(isEditable).toBe(false);
});

test('on iOS the host brings the caret back on screen after a touch in the text', async () => {
  await open('ios', `<div>First</div>${'<div>Line</div>'.repeat(80)}`);
  const { page } = editor;
  // The page's timers come under the test's control before the tap starts any. They then run only
  // by `runFor`, which lets the delayed scrolling finish at a known moment.
  await page.clock.install();
  await page.getByText('First').tap();
  // The page's own scrolling after the focus is over.
  await page.clock.runFor(1000);
  await exec('setscrolltop', 1000);
  const scrolled = () => page.evaluate(() => window.scrollY);
  expect(await scrolled()).toBe(1000);
  await exec('scrollIntoView');
  await page.clock.runFor(300);
  // “First” is the top line, above 80 others. From 1000 the page must come back nearly to its
  // start for the caret to be seen.
  await expect.poll(scrolled).toBeLessThan(200);
});

test('a selection that begins with a check box comes back whole', async () => {
  await open('mac', '<div><vq-todo checked="false"/>abcdef</div>');
  // Positions count from 1 at the start of the first line. The check box takes 1 to 2 and “abc” 2
  // to 5, so the selection holds the box and three letters.
  await exec('selection', { anchor: 1, head: 5, type: 'text' });
  await exec('restoreSelection', { time: 1 });
  await expect.poll(() => ask('selection')).toEqual({ anchor: 1, head: 5 });
});

test('a deletion is in the note when the command answers', async () => {
  await open('mac', '<div>abc</div>');
  // Position 3 is behind “ab”, so the deletion takes the “b” and leaves “ac”. Command and query
  // run in one script, which leaves no time for a later update.
  await exec('selection', { anchor: 3, head: 3, focus: true });
  const saved = await editor.page.evaluate(() => {
    const { VQ } = window as any;
    VQ.execCommand('delete');
    return VQ.queryCommandValue('content');
  });
  expect(saved).toContain('>ac<');
});

test('a title and a pasted text that read like JSON are taken as they are', async () => {
  await open('mac', '<div>a</div>');
  await exec('title', '[2024]');
  expect(await editor.call('queryCommandValue', 'title')).toBe('[2024]');
  await exec('selection', { anchor: 2, head: 2, focus: true });
  // “[1, 2]” is valid JSON but goes in as text. An object with a `value`, in contrast, stands for
  // that value: the second paste adds “b”, which makes “a[1, 2]b”.
  await exec('paste', '[1, 2]');
  await exec('paste', JSON.stringify({ value: 'b' }));
  expect(await editor.content()).toContain('>a[1, 2]b<');
});

test('lines that are pasted amid the title become one, and one writes on behind them', async () => {
  await open('win', '<div>a</div>');
  await exec('title', 'one');
  const title = editor.page.locator('textarea[class*=titleInput]');
  await title.click();
  await title.press('Home');
  // The line break becomes a space, and the caret stays behind the inserted text. So “x” lands
  // before “one”, which gives “two three xone”.
  await editor.page.keyboard.insertText('two\nthree ');
  await title.press('x');
  expect(await title.inputValue()).toBe('two three xone');
  // What was written before or after a paste is a step of its own.
  for (const text of ['two three one', 'one']) {
    await title.press('Control+z');
    expect(await title.inputValue()).toBe(text);
  }
});

test('the app deletes where it has put the caret, also in a note without the focus', async () => {
  await open('android', '<div>ab</div><div>cd</div>');
  const texts = async () => (await editor.content()).split(/<[^>]*>/).filter(Boolean);
  // Position 7 is behind “cd” and 3 behind “ab”. The caret is moved after the focus has gone, so a
  // deletion at the old place would leave “ab” and “c”.
  await exec('selection', { anchor: 7, head: 7, focus: true });
  await exec('blur');
  await exec('selection', { anchor: 3, head: 3 });
  await exec('delete');
  expect(await texts()).toEqual(['a', 'cd']);
});

test('on Windows a selection stays tinted without the focus, also after a context menu', async () => {
  await open('win', '<div>one two</div>');
  // Only the event is sent, so no menu opens that would have to be closed. The selection from 1 to
  // 4 is “one”, and its tint is looked for once the focus is gone.
  await editor.page.getByText('one two').dispatchEvent('contextmenu');
  await exec('selection', { anchor: 1, head: 4, focus: true });
  await exec('blur');
  expect(await editor.page.locator('vq-note span[style*="background-color"]').textContent()).toBe('one');
});

test('a host may name a task while it is asked for it', async () => {
  await open('mac', '<div>a</div>');
  // The handler answers from within the call that asks, so the command arrives while the page is
  // still busy with its question. It is put in before the note with the chip comes.
  await editor.page.evaluate(() => {
    const { VQ, noteEditor } = window as any;
    noteEditor.handlePageEvent = (name: string, info: string) => {
      if (name === 'taskinfo') VQ.execCommand('datetaskinfo', { guid: JSON.parse(info).guid, title: 'Call' });
    };
  });
  const chip = '<span style="--vq-timestamp:1000;--vq-type:date;--vq-task:t1;">1970</span>';
  await editor.setup(`<vq-note><div>${chip}</div></vq-note>`);
  await editor.page.locator('vq-date.date-chip').hover();
  // The task's id in the chip, `t1`, is the key under which the answer is kept.
  const task = () =>
    editor.page.evaluate(() => (window as any).VQ.getStoreState().datetimePopover.taskMap.t1);
  await expect.poll(task).toEqual({ syncStatus: 1, title: 'Call' });
});

test('undo does not bring back the picture that a changed mind map has replaced', async () => {
  await open('mac', '<div>a</div>');
  const map = { action: 'insert', mime: 'image/png', url: 'data:,', vqml: '<center>{}</center>' };
  await exec('resources', { ...map, hash: 'old' });
  // The note is set up again with the picture listed among its resources. So it has the picture
  // from the start, and the query below tells the reference by which it can be replaced.
  await editor.setup(await editor.content(), { resources: [{ ...map, hash: 'old', reference: 'r' }] });
  const [{ reference }] = await ask('resources');
  expect(await exec('resources', { ...map, hash: 'new', reference })).toBe('true');
  // The replacement must not be a step that undo takes back: the resource remains the new one.
  await exec('undo');
  expect(await ask('resources')).toMatchObject([{ hash: 'new' }]);
});

test.each(['justifyleft', 'virtualselection', 'indent'])(
  'what is written in code around the command %s is undone, and done again, whole',
  async command => {
    await open('win', '<div>top</div><div style="--vq-codeblock:true">code</div>');
    const { page } = editor;
    await page.getByText('code', { exact: true }).first().click();
    await page.locator('.cm-content').waitFor();
    await page.keyboard.press('End');
    await page.keyboard.type('one');
    await exec(command);
    await page.keyboard.type('two');
    const text = async () => (await editor.content()).replace(/<[^>]*>/g, '');
    // What is typed in code may reach the note a little later, so the content is polled before it
    // is kept for comparison.
    await expect.poll(text).toContain('onetwo');
    const written = await text();
    const all = async (step: string) => {
      // Goes as far as the editor allows, since the number of steps differs with the command. What
      // counts is that both ends are whole: “topcode”, and the text as it was written.
      while (await editor.call('queryCommandEnabled', step)) await exec(step);
    };
    await all('undo');
    expect(await text()).toBe('topcode');
    await all('redo');
    expect(await text()).toBe(written);
  },
);

test.each<[string, object?]>([
  ['resources', { action: 'insert', mime: 'image/png', hash: 'a', url: 'data:,' }],
  // These come below it.
  ['callout'],
  ['blockquote'],
])('%s in code is undone and done again apart from what was typed', async (command, value) => {
  // A picture divides the code at the caret, behind “cX”. The two commands without a value leave
  // the code in one piece.
  const after = value ? ['cX', 'ode'] : ['cXode'];
  await open('win', '<div style="--vq-codeblock:true">code</div>');
  const { page } = editor;
  await page.locator('.cm-line').click();
  await page.locator('.cm-content').waitFor();
  // The caret goes behind the first letter, so that “X” turns “code” into “cXode” and a division
  // there can be told from one at either end.
  for (const key of ['Home', 'ArrowRight', 'X']) await page.keyboard.press(key);
  const texts = async () => (await editor.content()).split(/<[^>]*>/).filter(Boolean);
  await expect.poll(texts).toEqual(['cXode']);
  await exec(command, value);
  expect(await texts()).toEqual(after);
  // The first undo takes back the command and the second the “X”. The third finds nothing more and
  // must change nothing.
  for (const text of ['cXode', 'code', 'code']) {
    await exec('undo');
    expect(await texts()).toEqual([text]);
  }
  for (const parts of [['cXode'], after]) {
    await exec('redo');
    expect(await texts()).toEqual(parts);
  }
});

test('text that is pasted over itself can still be undone', async () => {
  await open('win', '<div>top</div>');
  const { keyboard } = editor.page;
  await editor.page.getByText('top').click();
  await keyboard.press('End');
  await keyboard.insertText(' one');
  await keyboard.press('Shift+Home');
  // The paste replaces “top one” with the same words. If that counted as a step, this undo would
  // change nothing that one can see; it has to reach the typed “ one”.
  await exec('paste', { values: [{ type: 'text/plain', value: 'top one' }] });
  await exec('undo');
  expect((await editor.content()).replace(/<[^>]*>/g, '')).toBe('top');
});

test('redo with the caret in code drops nothing that was undone beside it', async () => {
  await open('win', '<div>top</div><div style="--vq-codeblock:true">code</div>');
  const { page } = editor;
  const line = page.locator('.cm-line').first();
  // Writes first in the text, then in the code, so that undo has one step in each place.
  for (const place of [page.getByText('top', { exact: true }), line]) {
    await place.click();
    await page.keyboard.press('End');
    await page.keyboard.type('X');
  }
  for (const step of ['undo', 'undo']) await exec(step);
  const text = async () => (await editor.content()).replace(/<[^>]*>/g, '');
  expect(await text()).toBe('topcode');
  // The click puts the caret into the code before redo. Neither this nor the first redo may drop
  // the step that is still waiting in the other place.
  await line.click();
  for (const step of ['redo', 'redo']) await exec(step);
  expect(await text()).toBe('topXcodeX');
});

test('with the caret in code, undo takes back the code first, then what was written elsewhere', async () => {
  await open('win', '<div>top</div><div style="--vq-codeblock:true">code</div>');
  const { page } = editor;
  const text = async () => (await editor.content()).replace(/<[^>]*>/g, '');
  const line = page.locator('.cm-line').first();
  await line.click();
  // The code is written first and the text second, yet undo with the caret in the code starts with
  // the code. From “topXnew” it goes to “topXcode” and then to “topcode”; redo takes the same way
  // back.
  await page.keyboard.press('Control+a');
  await page.keyboard.insertText('new');
  await page.getByText('top', { exact: true }).click();
  await page.keyboard.press('End');
  await page.keyboard.type('X');
  await line.click();
  for (const expected of ['topXcode', 'topcode']) {
    await exec('undo');
    expect(await text()).toBe(expected);
  }
  for (const expected of ['topXcode', 'topXnew']) {
    await exec('redo');
    expect(await text()).toBe(expected);
  }
});

test('undo in the title leaves the code that was written before', async () => {
  await open('win', '<div style="--vq-codeblock:true">code</div>');
  const { page } = editor;
  await page.locator('.cm-line').first().click();
  await page.keyboard.type('X');
  await exec('callout');
  const before = await editor.content();
  // Nothing is written in the title, so it has nothing to undo. Neither the key nor the command
  // may then turn to the code or the callout.
  await page.locator('textarea[class*=titleInput]').click();
  await page.keyboard.press('Control+z');
  await exec('undo');
  expect(await editor.content()).toBe(before);
});

test('Backspace that empties the note leaves the title, also held down, and undo there brings the text back', async () => {
  await open('win', '<div>one</div><div>two</div>');
  const { page } = editor;
  const title = page.locator('textarea[class*=titleInput]');
  const before = await editor.content();
  await page.getByText('two').click();
  await exec('selectall');
  // Repeated `down` without `up` is a key that is held: from the second on the events are marked
  // as repeats. The first empties the note, and the others must not go on into the title.
  for (let i = 0; i < 5; i++) await page.keyboard.down('Backspace');
  await page.keyboard.up('Backspace');
  expect(await title.inputValue()).toBe('Note');
  // Only a new press leads from the empty note into the title, and it deletes nothing there. Undo
  // from that place still concerns the text.
  await page.keyboard.press('Backspace');
  await page.locator('textarea[class*=titleInput]:focus').waitFor();
  await exec('undo');
  expect(await editor.content()).toBe(before);

  // A first line that is emptied so stands above others. The next press leads from there into the title.
  await page.getByText('one').click();
  await page.keyboard.press('End');
  for (const isTitle of [false, true]) {
    // Eight are more than the three letters of “one”. The first round stops in the emptied line.
    // The second enters the title with its first press, and its repeats leave “Note” whole.
    for (let i = 0; i < 8; i++) await page.keyboard.down('Backspace');
    await page.keyboard.up('Backspace');
    expect(await title.evaluate(field => field.matches(':focus'))).toBe(isTitle);
    expect(await title.inputValue()).toBe('Note');
  }
  // A further press counts as meant for the title and takes its last letter.
  await page.keyboard.press('Backspace');
  expect(await title.inputValue()).toBe('Not');
});

test('undo in the title brings back the empty first line that Backspace has removed on the way there', async () => {
  await open('win', '<div><br/></div><div>two</div>');
  const { page } = editor;
  const before = await editor.content();
  await page.getByText('two').click();
  await page.keyboard.press('ArrowUp');
  // One press does two things: it removes the empty line and moves the focus. As the title itself
  // was not changed, undo there applies to the line.
  await page.keyboard.press('Backspace');
  await page.locator('textarea[class*=titleInput]:focus').waitFor();
  expect(await editor.content()).not.toBe(before);
  await exec('undo');
  expect(await editor.content()).toBe(before);
});

test.each([
  ['the format painter', () => exec('formatpainter', 'countinuousformat')],
  ['the insert menu', () => editor.page.keyboard.type('/')],
])('the host gets the Escape key back from %s when the next note comes', async (_, begin) => {
  await open('win', '<div>cat</div>');
  await editor.page.getByText('cat').dblclick();
  await begin();
  // The list holds what the host has been told since the page was opened, so the second check sees
  // the first message too. True takes the Escape key, false gives it back.
  const told = async () => (await editor.notifications('filterKeyDown')).map(({ esc }) => esc);
  expect(await told()).toEqual([true]);
  await editor.setup('<vq-note><div>dog</div></vq-note>', { guid: 'n2' });
  expect(await told()).toEqual([true, false]);
});

test('a passage without text is one empty line, and a new table’s cells have their width', async () => {
  await open('mac', '<div>a</div>');
  await exec('inserttable', { rows: 1, columns: 2 });
  const widths = await editor.page.evaluate(() => {
    // The caret is in a cell of the new table. Two levels above its paragraph is the row, whose
    // two cells are read.
    const row = (window as any).VQ.getEditor().view.state.selection.$from.node(-2);
    return [0, 1].map(index => row.child(index).attrs.colwidth);
  });
  expect(widths).toEqual([[130], [130]]);
  await exec('tovrasil', { book: null });
  expect((await editor.content()).match(/summary/g)).toHaveLength(2);
});

test.each(['win', 'android'])(
  '%s: who writes goes on where he is, though the host hands over its newer copy of the note',
  async client => {
    await open(client, '<div>one</div><div>some words</div><div>three</div>');
    const { page } = editor;
    const keyboard = await page.context().newCDPSession(page);
    // Makes the host's copy, one block to a line. Each line is a plain text, so a copy can be
    // compared with `saved` at a glance.
    const hand = (...lines: string[]) =>
      exec('content', { content: `<vq-note>${lines.map(line => `<div>${line}</div>`).join('')}</vq-note>` });
    // The tags are removed except for those of encrypted passages. The split at each closing tag
    // leaves one empty entry at the end.
    const saved = async () =>
      (await editor.content()).split('</div>').map(line => line.replace(/<(?!vq-crypt)[^>]*>/g, ''));
    await page.getByText('some words').click();
    await page.keyboard.press('End');
    await page.keyboard.type('!');
    // The copy has a new line above and other words around the caret. The caret must stay behind
    // the “!”, so that “?” comes before “ And”.
    await hand('zero', 'one', 'some more words! And', 'three');
    await page.keyboard.type('?');
    expect(await saved()).toEqual(['zero', 'one', 'some more words!? And', 'three', '']);

    // The copy was made when the word was shorter.
    for (const word of ['he', 'hel']) await composeWord(keyboard, word);
    // The copy has “he” while “hel” is being composed. The composition goes on to “hello”, which
    // must replace those letters and not be added to them.
    await hand('one', 'some words!?he', 'three');
    await composeWord(keyboard, 'hell');
    await keyboard.send('Input.insertText', { text: 'hello' });
    await expect.poll(saved).toEqual(['one', 'some words!?hello', 'three', '']);

    await exec('selectall');
    await hand('one', 'new', 'some words', 'three');
    // Everything was selected, and the copy came after that. A key must not wipe out the new
    // lines: the caret is at the end, and the point goes behind “three”.
    await page.keyboard.type('.');
    expect(await saved()).toEqual(['one', 'new', 'some words', 'three.', '']);
    // More steps than the point needs. Undo may take back what was typed, but not the lines that
    // the host has brought.
    for (let i = 0; i < 3; i++) await exec('undo');
    expect(await saved()).toEqual(['one', 'new', 'some words', 'three', '']);
  },
);

// On older ones the code editor takes a letter that is taken back for the word's end.
test.each(['130', '120'])(
  'a word composed in code stays whole beside an older copy: Chrome %s',
  async version => {
    // Puts another Chrome version into the phone's user agent; for 130 it stays as it is.
    editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone.replace('130', version) });
    const { page } = editor;
    await editor.initialize();
    await editor.setup(`<vq-note>${codeBlock('let a ')}<div>last</div></vq-note>`);
    await page.locator('.cm-line').first().click();
    await page.keyboard.press('End');
    const keyboard = await page.context().newCDPSession(page);
    // The word grows and then loses a letter, still within one composition. The line break in the
    // check keeps “hel” from passing for “he”.
    for (const word of ['he', 'hel', 'he']) {
      await composeWord(keyboard, word);
      await expect.poll(() => editor.content()).toContain(`let a ${word}\n`);
    }
    // The copy still has the longer “hel”, while the word being composed is back at “he”. The line
    // above is new, so the code also moves in the note.
    await exec('content', {
      content: `<vq-note><div>new</div>${codeBlock('let a hel')}<div>last</div></vq-note>`,
    });
    await composeWord(keyboard, 'hell');
    await keyboard.send('Input.insertText', { text: 'hello' });
    await expect.poll(() => editor.content()).toMatch(/>new<.*let a hello\n?</);
  },
);

test('a form that asks for a pass phrase locks its word, though a newer copy of the note comes meanwhile', async () => {
  await open('win', '<div>secret words</div>');
  const { page } = editor;
  // The block is as wide as the page and its middle lies behind the text. A place near the left
  // edge selects “secret” and not the last word.
  await page.getByText('secret').dblclick({ position: { x: 10, y: 10 } });
  await exec('crypt');
  const field = page.getByRole('textbox', { name: 'Enter passphrase', exact: true });
  await field.fill('pa');
  // The copy arrives between the two halves of the pass phrase and moves the words down a line.
  // The focus must stay in the form, so that “ss” completes “pass”, and the form must still know
  // its word.
  await exec('content', { content: '<vq-note><div>new</div><div>secret words</div></vq-note>' });
  await page.keyboard.type('ss');
  await page.keyboard.press('Tab');
  await page.keyboard.type('pass');
  await page.keyboard.press('Enter');
  await field.waitFor({ state: 'detached' });
  // The locked passage stands below the new line and before “ words”. So the form has locked the
  // right word in the newer copy.
  expect(await editor.content()).toMatch(/new<.*<vq-crypt.* words/);
  expect(await editor.content()).not.toContain('secret');
});

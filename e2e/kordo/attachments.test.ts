/*
 * Drives a note editor in a real browser and plays both sides of it: the person who clicks, taps
 * and types, and the host application that sends commands and hears notifications. A case loads a
 * note, acts on it, then compares the markup that comes back from the content call, the values of
 * queryCommandValue or the recorded notifications. One browser is shared by the cases, while the
 * page lives in a module variable that is filled anew by every case. The helpers read that
 * variable when they are called, so a page has to be opened before they are of use.
 */
import { fileURLToPath } from 'node:url';
import type { Browser, Locator } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { type EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';
import { isPhone, media, openClient, resources, showNote, tapDone } from './kordoMedia.ts';

let browser: Browser;
let editor: EditorPage;

beforeAll(async () => {
  browser = await launch();
});
// Looks the variable up when the case ends, so a page that a case has opened by itself is closed
// just like one that came through open.
afterEach(() => editor.page.close());
afterAll(() => browser.close());

/**
 * Assigns the shared editor before the note is shown, and hands back its page as a shorthand.
 * Calling it again would leave the earlier page without anyone to close it.
 */
async function open(client: string, blocks: string, editable = true) {
  editor = await openClient(browser, client);
  await showNote(editor, blocks, editable);
  return editor.page;
}

/**
 * The exact match matters: by default a name is matched as a part and without regard to case, so
 * Mark would find Unmark as well.
 */
const button = (name: string) => editor.page.getByRole('button', { name, exact: true });
/**
 * Speaks as the host about a file that is already in the note. The hash says which file is meant,
 * and the change is spread last, so its fields win over the ones before.
 */
const update = (name: keyof typeof resources, change: object) =>
  editor.call('execCommand', 'resources', [{ action: 'update', hash: resources[name].hash, ...change }]);
/**
 * Reads the marks out of the saved markup, not off the screen: the value runs up to the next
 * semicolon or quote, is percent-decoded and then parsed. It takes the first such value in the
 * note, and gives null where there is none.
 */
const storedMarks = async () =>
  JSON.parse(decodeURIComponent(/--vq-marks:([^;"]*)/.exec(await editor.content())?.[1] ?? 'null'));

/** What the host hears of one press, when every hook and timer has had its turn. */
async function heardOf(press: () => Promise<unknown>): Promise<string[]> {
  // Other notifications are left out of the answer, but order and repeats are kept, so a press
  // that is told twice shows up as two entries.
  const names = ['openLink', 'actionDenied', 'aiFile', 'attachementMenu', 'downloadResource'];
  // Empties the array in place instead of putting a new one there, so whoever holds on to it goes
  // on filling the one that is read below.
  await editor.page.evaluate('notifications.length = 0');
  await press();
  // Timers run in the order of their ends: this one after a tap's, and after a burst of clicks has ended.
  return editor.page.evaluate(async wanted => {
    await new Promise(resolve => setTimeout(resolve, 600));
    const { notifications } = window as unknown as { notifications: { name: string }[] };
    return notifications.map(({ name }) => name).filter(name => wanted.includes(name));
  }, names);
}

test.each([
  ['android', true],
  ['android', false],
  ['ios', true],
  ['ios', false],
  ['win', true],
  ['win', false],
])(
  'one press tells the host once on %s, editable: %s',
  async (client, editable) => {
    const page = await open(client, media('pdf') + media('away') + media('audio') + media('video'));
    await editor.call('execCommand', 'updateWemeetBlock', {
      type: 'insert',
      name: 'Weekly',
      meetingLink: 'https://m.example',
    });
    await editor.call('execCommand', 'insertBaiduPanContent', [{ name: 'Plan', path: 'https://d.example' }]);
    // The two cards are put in while the note is still editable. Loading the resulting markup
    // again then gives the same note in the mode under test.
    await editor.setup(await editor.content(), { editable, resources: Object.values(resources) });
    await page.getByText('Weekly').waitFor();
    const phone = isPhone(client);
    const press = (target: Locator) => heardOf(() => (phone ? target.tap() : target.click()));
    // A single press on a file's name opens it in a read-only note. In an editable one the host
    // hears nothing of it.
    const whileReadOnly = editable ? [] : ['openLink'];

    expect(await press(page.getByText('Weekly'))).toEqual(['openLink']);
    expect(await press(page.getByText('Plan'))).toEqual(['openLink']);
    expect(await press(page.getByText('a.pdf', { exact: true }))).toEqual(whileReadOnly);
    expect(await press(page.locator('.file-block .aifile'))).toEqual(['aiFile']);
    expect(await press(page.locator('.placeholder-download'))).toEqual(['downloadResource']);
    expect(await press(button('Play'))).toEqual([]);
    // Silence alone would also fit a button that does nothing. The change to Pause shows that the
    // press was taken, and that playing is no matter for the host.
    await button('Pause').waitFor();
    expect(await press(page.getByRole('slider', { name: 'Position' }))).toEqual([]);
    // On a computer a double click has to end in one openLink in both modes. In a read-only note
    // its first click would be enough to open the file, so the second mustn't be told again.
    if (phone) {
      expect(await press(page.getByText('film.mp4'))).toEqual(whileReadOnly);
      expect(await press(button('More').first())).toEqual(editable ? ['attachementMenu'] : ['openLink']);
    } else
      expect(await heardOf(() => page.getByText('a.pdf', { exact: true }).dblclick())).toEqual(['openLink']);
  },
  90_000,
);

test('dropped files come to where they were dropped, whatever was done before the host brings them', async () => {
  // Sixty lines make the note long enough to be scrolled after the drop.
  const lines = Array.from({ length: 60 }, (_, line) => `<div>line ${line}</div>`);
  editor = await openClient(browser, 'win');
  const { page } = editor;
  // The drag comes from outside the page, so it is sent through the browser's debugging protocol,
  // in the order a real one has: enter, over, drop.
  const pointer = await page.context().newCDPSession(page);
  const { pdf, video } = resources;
  for (const files of [[pdf], [pdf, video]]) {
    // The guid is the number of files, 1 and then 2, so the second round opens a different note
    // and inherits nothing from the first.
    await editor.setup(`<vq-note>${lines.join('')}</vq-note>`, { guid: `${files.length}`, editable: true });
    const line = (number: number) => page.getByText(`line ${number}`, { exact: true });
    await line(2).click({ clickCount: 3 });
    const { x, y, height } = (await line(9).boundingBox())!;
    // Some sources, as a browser's downloads, lend no more than a copy.
    const data = { items: [], files: [fileURLToPath(import.meta.url)], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await pointer.send('Input.dispatchDragEvent', { type, x: x + 100, y: y + height / 2, data });
    await page.keyboard.press('ArrowLeft');
    await page.keyboard.press('Enter');
    await page.keyboard.press('Shift+ArrowRight');
    await page.evaluate(() => document.scrollingElement!.scrollBy(0, 300));
    await editor.call(
      'execCommand',
      'resources',
      files.map(file => ({ ...file, action: 'insert' })),
    );
    const text = (await editor.content()).replace(/<vq-media\b/g, '*<').replace(/<[^>]*>/g, ' ');
    expect(text.replace(/\s+/g, ' ')).toContain(`line 2 line 3`);
    expect(text.replace(/[^\d*]+/g, '')).toContain(`89${'*'.repeat(files.length)}1011`);
    // The letter selected before the files came is still selected, so their arrival hasn't moved
    // the caret away from the person's work.
    expect(await page.evaluate('getSelection().toString()')).toBe('l');
  }
});

test('a rename is told once, and is one step', async () => {
  const page = await open('win', media('pdf') + media('away') + media('audio') + media('video'));
  // An entry has no extension and gets that of the old name, and blanks around it are dropped: ' c
  // ' for talk.wav becomes c.wav. The last pair opens the file that was renamed first and enters a
  // mere blank, which renames nothing.
  for (const [old, entry] of [
    ['a.pdf', 'b'],
    ['talk.wav', ' c '],
    ['film.mp4', 'd'],
    ['b.pdf', ' '],
  ]) {
    await page.getByText(old).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Rename' }).click();
    await page.getByRole('textbox', { name: 'Rename' }).fill(entry);
    await page.keyboard.press('Enter');
    // The next round looks for a field of the same name, so this one has to be gone first.
    await page.getByRole('textbox', { name: 'Rename' }).waitFor({ state: 'detached' });
  }
  // Four entries, three notifications: the blank one isn't told.
  expect((await editor.notifications('rename')).map(({ newname }) => newname)).toEqual([
    'b.pdf',
    'c.wav',
    'd.mp4',
  ]);
  // One undo takes back the whole last rename, and the host is told the old name as a rename of
  // its own, the fourth.
  await editor.call('execCommand', 'undo');
  await page.locator('vq-video').getByText('film.mp4').waitFor();
  expect((await editor.notifications('rename')).at(-1).newname).toBe('film.mp4');

  // What is being written for a file that goes is no name for the next one.
  await page.getByText('b.pdf').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  await page.getByRole('textbox', { name: 'Rename' }).fill('e');
  // The file whose field is open goes, and the one after it changes, in a single command. The
  // half-written name then has a neighbour it could wrongly pass to.
  await editor.call('execCommand', 'resources', [
    { action: 'delete', hash: resources.pdf.hash },
    { action: 'update', hash: resources.away.hash, filesize: 1 },
  ]);
  await page.locator('#vq-note').getByRole('textbox', { name: 'Rename' }).waitFor({ state: 'detached' });
  // Still the three renames and the undo. A fifth would mean that the unfinished name was given to
  // some file.
  expect(await editor.notifications('rename')).toHaveLength(4);
});

test.each([
  ['between lines', (file: string) => `${file}<div>After</div>`, 'xAfter'],
  ['at the end', (file: string) => file, 'Twox'],
])(
  'who has only read a note and names a file that goes meanwhile writes on where it was: %s',
  async (_, end, expected) => {
    editor = await openClient(browser, 'mac');
    const vqml = `<vq-note><div>One</div><div>Two</div>${end(media('pdf'))}</vq-note>`;
    // Nobody clicks into the text after this, so there is no earlier caret to return to once the
    // file is gone.
    await editor.setup(vqml, { resources: Object.values(resources) });
    await editor.page.getByText('a.pdf').hover();
    await button('Rename').click();
    await editor.page.keyboard.type('name');
    await editor.call('execCommand', 'resources', [{ action: 'delete', hash: resources.pdf.hash }]);
    await editor.page.keyboard.type('x');
    // The brackets on both sides demand the full text of an element. The x joins the start of the
    // following line, or the end of the line before when the file was last, and the name begun in
    // the field leaves no trace.
    expect(await editor.content()).toContain(`>${expected}<`);
  },
);

test.each([true, false])(
  'the words of an attached text are selected, not its block; editable: %s',
  async editable => {
    const page = await open('win', media('text'), editable);
    const before = await editor.content();
    await page.getByText('some words').waitFor();
    await page.locator('.file-block > .resource-header > svg').click();
    const { x, y } = (await page.getByText('some words').boundingBox())!;
    await page.mouse.move(x + 10, y + 20);
    await page.mouse.down();
    // The intermediate moves make this a drag through the words; a single jump might not be taken
    // for one.
    await page.mouse.move(x + 300, y + 20, { steps: 5 });
    await page.mouse.up();
    expect(await page.evaluate('getSelection().toString()')).toBe('some words to select');
    // Were the block selected, the x would replace it. The same markup as before shows that
    // neither key reached the note.
    await page.keyboard.type('x');
    await page.keyboard.press('Backspace');
    expect(await editor.content()).toBe(before);
  },
);

test('a file that is undone while the host stores it comes back as it was stored', async () => {
  await open('win', '');
  // Hides the imported table for the length of this case, and speaks of one file by a fixed hash.
  const resources = (change: object) =>
    editor.call('execCommand', 'resources', { hash: 'a'.repeat(32), ...change });
  await resources({ action: 'insert', filename: 'new.pdf', mime: 'application/pdf', url: 'res/unsaved.pdf' });
  await editor.call('execCommand', 'undo');
  const before = await editor.content();
  // The host reports on a file that the undo has just taken out of the note. The note must stay as
  // it is, yet the report has to be there when the file returns.
  await resources({ action: 'update', url: 'res/stored.pdf', uploadstate: 'uploaded' });
  // The second turn shows that going back and forth neither loses the stored state nor makes a
  // step of it.
  for (let turn = 0; turn < 2; turn++) {
    expect(await editor.content()).toBe(before);
    await editor.call('execCommand', 'redo');
    expect(await editor.content()).toContain('--vq-uploadstate:uploaded');
    expect(await editor.call('queryCommandValue', 'resources')).toContain('res/stored.pdf');
    await editor.call('execCommand', 'undo');
  }
});

test('files that are told of together with one that has left the note are as the host says, and as far as it says', async () => {
  const page = await open('win', media('pdf') + media('audio'));
  const gone = { hash: 'e'.repeat(32), action: 'update', uploadstate: 'uploaded' };
  // The file that is gone stands first, so failing to find it mustn't keep the two behind it from
  // being updated.
  const told = [gone, ...[resources.pdf, resources.audio].map(({ hash }) => ({ ...gone, hash }))];
  // The answer is the text false as soon as one file is missing, even though the others were found
  // and changed.
  expect(await editor.call('execCommand', 'resources', told)).toBe('false');
  expect((await editor.content()).match(/uploadstate:uploaded/g)).toHaveLength(2);

  const progress = page.getByText('45%');
  await editor.call('execCommand', 'setResourceUploadProgress', { hash: resources.pdf.hash, progress: 45 });
  await progress.waitFor();
  // The same markup under another guid counts as a newly opened note, where the progress told
  // before no longer applies.
  await editor.setup(await editor.content(), { guid: 'again', resources: Object.values(resources) });
  await page.getByText('a.pdf').waitFor();
  expect(await progress.count()).toBe(0);
});

test('a file that the app has put into the note is saved the same once the note has been opened again', async () => {
  await open('android', '');
  await editor.call('execCommand', 'resources', { ...resources.pdf, action: 'insert' });
  const saved = await editor.content();
  await editor.setup(saved, { guid: 'again', resources: Object.values(resources) });
  // The markup is compared whole: any attribute that loading adds or reorders would make a note
  // differ by merely being opened.
  expect(await editor.content()).toBe(saved);
});

test.each(['Rename', 'Edit'])(
  'who writes after “%s” goes on while the host fetches the recording anew',
  async name => {
    const page = await open('win', media('audio', [{ time: 10, text: 'old' }]));
    await button(name).click();
    await page.locator('.audio-block input:focus').fill('a');
    // The recording's display changes to a progress placeholder while the field is open. The field
    // has to keep its focus and the letter a, so that the keys typed next complete it to anew.
    await update('audio', { state: 'loading', progress: 0.5 });
    await page.keyboard.type('new');
    await page.keyboard.press('Enter');
    // The placeholder is still shown after Enter, so the text was entered during the loading and
    // not after it.
    await page.locator('.placeholder-progress').waitFor();
    await update('audio', { state: 'loaded' });
    await page.locator('.audio-block').getByText('anew').waitFor();
  },
);

test('a file that the host stores under another hash is the same one where a newer copy comes, or it is pasted', async () => {
  const page = await open('win', '');
  const run = (name: string, value?: unknown) => editor.call('execCommand', name, value);
  const file = { ...resources.pdf, hash: 'a'.repeat(32), url: 'res/unsaved.pdf' };
  const stored = { hash: 'b'.repeat(32), url: 'res/stored.pdf' };
  await run('resources', { ...file, action: 'insert' });
  // The hash is new, so the address the file was inserted with is what ties this message to it.
  await run('resources', { ...stored, action: 'update', originalURL: file.url });
  const shown = async () => JSON.parse(await editor.call('queryCommandValue', 'resources'));
  // Loads a changed copy of the note as a sync would. The file name has to survive, though the
  // message about storing didn't repeat it.
  await run('content', { content: (await editor.content()).replace('Before', 'Before all') });
  expect(await shown()).toMatchObject([{ ...stored, filename: 'a.pdf' }]);

  const [{ reference }] = await shown();
  // No hash this time: the reference taken from the editor's own answer is enough to find the
  // file.
  await run('resources', { action: 'update', reference, url: 'res/moved.pdf' });
  await page.getByText('a.pdf').click();
  const { html } = JSON.parse(await run('cut', {}));
  await page.getByText('After').click();
  await run('paste', { values: [{ type: 'text/html', value: html }] });
  await expect.poll(shown).toMatchObject([{ hash: stored.hash, url: 'res/moved.pdf', filename: 'a.pdf' }]);
});

test('what one has changed of a file stays while the host repeats itself, and is taken back alone', async () => {
  const page = await open('win', '');
  const run = (name: string, value?: unknown) => editor.call('execCommand', name, value);
  // Reduces each file to its name and width as a number. The recording has no width, which parses
  // to NaN, and toEqual takes NaN as equal to itself.
  const shown = async () =>
    JSON.parse(await editor.call('queryCommandValue', 'resources')).map(
      ({ filename, width }: { filename: string; width: unknown }) => [
        filename,
        Number.parseInt(`${width}`, 10),
      ],
    );
  const memo = (time: number, text: string) => ({ time, text });
  const told: Record<string, unknown>[] = [
    { ...resources.audio, mark: [memo(10, 'old')] },
    { ...resources.picture, width: 400 },
  ];
  for (const record of told) await run('resources', { ...record, action: 'insert' });
  // Sends the host's records again, with the name and width they had at first, whatever the person
  // has changed since.
  const repeat = () =>
    run(
      'resources',
      told.map(record => ({ ...record, action: 'update', uploadstate: 'uploaded' })),
    );

  await page.locator('.vq-media-image img').hover();
  const { x, y } = (await page.locator('.vq-media-image__size-handle.bottom.right').boundingBox())!;
  await page.mouse.move(x + 3, y + 3);
  await page.mouse.down();
  // The pointer goes 153 to the left, from x + 3 to x - 150, so a picture drawn at 400 shrinks to
  // about 247.
  await page.mouse.move(x - 150, y - 40, { steps: 3 });
  await page.mouse.up();
  const [, [, width]] = await shown();
  expect(width).toBeLessThan(300);
  for (const [name, text] of [
    ['Rename', 'named'],
    ['Edit', 'new'],
  ]) {
    await button(name).click();
    await page.locator('.audio-block input:focus').fill(text);
    await page.keyboard.press('Enter');
  }
  const asChanged = [
    ['named.wav', Number.NaN],
    ['a.svg', width],
  ];
  await repeat();
  expect(await shown()).toEqual(asChanged);

  // What the host really changes counts, and outlasts undo.
  told[0].mark = [memo(10, 'new'), memo(20, 'of the app')];
  await repeat();
  // Takes back the last step of the person, the text of the memo, and nothing of the host's: the
  // memo at 20 and both upload states stay.
  await run('undo');
  expect(await storedMarks()).toEqual([memo(10, 'old'), memo(20, 'of the app')]);
  expect((await editor.content()).match(/uploadstate:uploaded/g)).toHaveLength(2);
  await run('redo');

  for (const file of [page.getByText('named.wav'), page.locator('.vq-media-image img')]) {
    await file.click();
    const { html } = JSON.parse(await run('cut', {}));
    // Waits until the cut has taken effect, as otherwise the count of two after the paste could be
    // the old one.
    await expect.poll(shown).toHaveLength(1);
    await page.getByText('After').click();
    await run('paste', { values: [{ type: 'text/html', value: html }] });
    await expect.poll(shown).toHaveLength(2);
  }
  await run('content', { content: (await editor.content()).replace('Before', 'Before all') });
  await repeat();
  // Cutting and pasting has changed the order of the files, so both lists are sorted before they
  // are compared.
  expect((await shown()).sort()).toEqual(asChanged.sort());
  expect(await storedMarks()).toEqual([memo(10, 'new'), memo(20, 'of the app')]);

  await page.getByText('named.wav').click();
  const { html } = JSON.parse(await run('copy', {}));
  // The clipboard now holds an older state than the note. Pasting it adds a second copy of the
  // recording but mustn't bring the outdated memo back, which would show in its percent-encoded
  // form.
  await update('audio', { mark: [memo(30, 'newest')] });
  await page.getByText('After').click();
  await run('paste', { values: [{ type: 'text/html', value: html }] });
  await expect.poll(shown).toHaveLength(3);
  expect(await editor.content()).not.toContain('of%20the%20app');

  // It refuses the new name.
  await update('audio', { filename: resources.audio.filename });
  // Both copies of the recording return to the host's name, since they stand for the same file.
  expect((await shown()).map(([name]: [string]) => name).sort()).toEqual(['a.svg', 'talk.wav', 'talk.wav']);
});

test('the mark button goes by the playhead, and a memo outlives the removal of its mark', async () => {
  const page = await open('win', media('audio', [{ time: 10, text: 'old memo' }]));
  await page.locator('.audio-region').hover();
  await page.locator('.audio-marks li.active').waitFor();
  await page.getByText('old memo').click();
  await button('Unmark').waitFor();
  await button('Play').click();
  // Lets the playhead pass the mark at 10 seconds. While it is on the mark the button reads
  // Unmark, and beyond it a new mark can be set.
  await page.getByText('0:00:11').waitFor();
  await button('Mark').click();
  await page.getByRole('textbox', { name: 'Mark' }).waitFor();
  await page.keyboard.type('new memo');
  expect(await storedMarks()).toMatchObject([{ text: 'old memo' }, { text: 'new memo' }]);
  // The host's list doesn't know the memo that is being written at this moment. It replaces the
  // old one, and the new one stays.
  await update('audio', { mark: [{ time: 10, text: 'of a peer' }] });
  await page.getByText('of a peer').waitFor();
  await page.keyboard.press('Enter');
  expect(await storedMarks()).toMatchObject([{ text: 'of a peer' }, { text: 'new memo' }]);

  await update('audio', { mark: [1, 2, 3, 4, 5, 6].map(time => ({ time, text: '' })) });
  await button('Collapse').click();
  expect(await editor.notifications('attachmentStatusChanged')).toMatchObject([{ viewAsAttachment: true }]);
  await update('audio', { url: 'res/other.wav' });
  // A new address means new sound, so the wave data is asked for a second time. The empty object
  // accepts whatever the first request held.
  await expect
    .poll(() => editor.notifications('getAudioWaveData'))
    .toMatchObject([{}, { url: 'res/other.wav' }]);
});

test('a memo is written by finger', async () => {
  const page = await open('android', media('audio', [{ time: 10, text: 'memo' }]));
  await page.getByText('0:01:00').waitFor();
  await page.getByText('memo').tap();
  await page.getByRole('textbox', { name: 'Mark' }).fill('other');
  // Ends the writing by a command of the host instead of a key.
  await editor.call('execCommand', 'confirmaudiomark');
  await expect.poll(storedMarks).toEqual([{ time: 10, text: 'other' }]);

  // An iPhone leaves the focus in the field that is open while another one is asked for.
  await update('audio', { mark: [10, 20].map(time => ({ time, text: `memo ${time}` })) });
  for (const time of [10, 20]) {
    // A click from script moves no focus, unlike a real tap, so the first field is still open when
    // the second memo is asked for.
    await page.getByText(`memo ${time}`).evaluate((memo: HTMLElement) => memo.click());
    await expect.poll(() => page.getByRole('textbox', { name: 'Mark' }).inputValue()).toBe(`memo ${time}`);
    await page.getByRole('textbox', { name: 'Mark' }).fill(`new ${time}`);
  }
  await editor.call('execCommand', 'confirmaudiomark');
  // The first memo was never confirmed by itself: going on to the second has to save it.
  await expect.poll(storedMarks).toMatchObject([{ text: 'new 10' }, { text: 'new 20' }]);

  // The host tells that the recording is stored, with the memos as it knows them.
  await update('audio', {
    uploadstate: 'uploaded',
    mark: [10, 20].map(time => ({ time, text: `memo ${time}` })),
  });
  // These texts are the ones the host sent before, so they are no change of its own and don't undo
  // what was written since.
  expect(await storedMarks()).toMatchObject([{ text: 'new 10' }, { text: 'new 20' }]);

  // Somebody else writes above while the host shows the menu of the recording.
  await button('More').tap();
  await expect.poll(() => editor.notifications('attachementMenu')).toHaveLength(1);
  const [{ pos }] = await editor.notifications('attachementMenu');
  // Five characters at the start shift everything behind them, so the position the host was given
  // no longer fits by its number. It must still lead to the recording, and the second attempt
  // finds it gone.
  await page.evaluate(`VQ.getEditor().view.dispatch(VQ.getEditor().view.state.tr.insertText('Well ', 1))`);
  for (const isThere of ['true', 'false'])
    expect(await editor.call('execCommand', 'deleteblock', { pos })).toBe(isThere);
  expect((await editor.content()).replace(/<[^>]*>/g, ' ').trim()).toMatch(/^Well Before +After$/);
});

test('on a phone with a real keyboard one writes on in the note after a memo, and below a new picture', async () => {
  const page = await open('android', media('audio', [{ time: 10, text: 'memo' }]));
  await page.getByText('memo').tap();
  await page.getByRole('textbox', { name: 'Mark' }).fill('other');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Here');
  // Enter closes the memo and sends the caret to the line after the recording, so the word lands
  // in front of After.
  expect(await editor.content()).toContain('>HereAfter<');
  expect(await storedMarks()).toEqual([{ time: 10, text: 'other' }]);
  await editor.call('execCommand', 'resources', { action: 'insert', ...resources.picture });
  await page.keyboard.type('below');
  expect(await editor.content()).toMatch(/>Here<.*vq-media.*>below<.*>After</);

  // Who has written the title before, and tapped into the text since, writes there.
  await page.locator('textarea[class*=titleInput]').tap();
  await page.keyboard.type('Title');
  await page.getByText('After').tap();
  await tapDone(page);
  // The title had the keyboard earlier, but the tap into the text came later and decides where the
  // caret goes.
  await editor.call('execCommand', 'resources', { action: 'insert', ...resources.picture });
  await page.keyboard.type('last');
  expect(await editor.content()).toMatch(/vq-media.*vq-media.*>last/);
});

test('on a tablet with a keyboard who taps into code, and has the app add a picture, writes on below it', async () => {
  const page = await open('android', codeBlock('code'));
  // The caret is now inside the code's own editing area. Adding the picture has to bring the
  // keyboard back to the note, right below it.
  await page.locator('.cm-content').tap();
  await tapDone(page);
  await editor.call('execCommand', 'resources', { action: 'insert', ...resources.picture });
  await page.keyboard.type('below');
  expect(await editor.content()).toMatch(/vq-media[^>]*><div[^>]*>below</);
});

test('a recording of which the web view loads nothing can be played after ten seconds', async () => {
  editor = await openClient(browser, 'ios', { osVersion: '17.4' });
  // Zero is the standard's value for having no data at all, so every media element on the page
  // looks as if nothing was ever loaded.
  await editor.page.evaluate(`Object.defineProperty(HTMLMediaElement.prototype, 'readyState', { value: 0 })`);
  // Has to come before the note is shown: timers started earlier couldn't be moved on by
  // fastForward.
  await editor.page.clock.install();
  await showNote(editor, media('audio'));
  await expect.poll(() => editor.notifications('getAudioDuration'), { timeout: 20_000 }).toHaveLength(1);
  await editor.page.clock.fastForward(10_000);
  await button('Play').tap();
  await button('Pause').waitFor();
});

test('a picture’s link doesn’t run, and leaves alone what the host has changed meanwhile', async () => {
  const page = await open('win', media('picture') + media('away'));
  await page.locator('.vq-media-image img').hover();
  // The field opens by hovering, so the pointer goes from the picture to the button and on to the
  // field without leaving the menu.
  await page.locator('#vq-note').getByRole('button', { name: 'Link', exact: true }).hover();
  const field = page.getByRole('textbox', { name: 'Link' });
  await field.hover();
  await update('picture', { width: 400 });
  await field.fill('javascript:alert(1)');
  await field.press('Enter');
  // The script address is refused, and nothing is stored for it.
  expect(await storedMarks()).toBeNull();
  await field.fill('site.example');
  await field.press('Enter');
  // For a picture the marks are an object with its link, not a list as for a recording. A bare
  // host name is completed with a scheme.
  expect(await storedMarks()).toEqual({ link: 'http://site.example' });
  // The width came while the field was open. Entering the link mustn't write back the attributes
  // from before.
  expect(await editor.content()).toContain('width="400');
  // The address is accepted, and its menu gone.
  await expect.poll(() => field.count()).toBe(0);

  await page.getByText('away.pdf').hover();
  await page.locator('.resource-placeholder .block-drag-handle').click();
  await page.locator('.resource-placeholder.selected').waitFor();
});

test.each([true, false])('a link in a pasted drawing goes to the host; editable: %s', async editable => {
  const drawing =
    '<svg width="80" height="40"><a xlink:href="http://site.example/"><rect width="80" height="40"/></a></svg>';
  const page = await open('win', `<div>${drawing}</div>`, editable);
  // The shape fills the whole link, so the click is sure to hit it. It is told as one openLink and
  // handled by the host in both modes.
  expect(await heardOf(() => page.locator('foreign-content rect').click())).toEqual(['openLink']);
  expect(await editor.notifications('openLink')).toMatchObject([{ href: 'http://site.example/' }]);
});

test('pasted markup is chosen by a tap, and made editable', async () => {
  const page = await open('android', '<svg width="200" height="40"><text y="20">drawn words</text></svg>');
  await page.getByText('Pasted HTML').tap();
  await page.getByText('Simplify & Make Editable').tap();
  await expect.poll(() => page.locator('foreign-content').count()).toBe(0);
  await expect.poll(() => editor.content()).toContain('drawn words');
});

test.each(['foreign-content .header', 'text=Before'])(
  'keys pressed at the selected words of pasted markup leave the note alone, after a click on %s',
  async clicked => {
    const page = await open('win', '<svg width="200" height="40"><text y="20">drawn words</text></svg>');
    const before = await editor.content();
    await page.locator(clicked).click();
    // Selects a single word inside the markup, which has the focus from then on.
    await page.getByText('drawn').dblclick({ position: { x: 10, y: 10 } });
    await page.locator('foreign-content .inner:focus').waitFor();
    expect(await page.evaluate('getSelection().toString().trim()')).toBe('drawn');
    for (const key of ['x', 'Enter', 'Backspace', 'Backspace', 'Delete', 'Control+x']) {
      await page.keyboard.press(key);
      // Checked after every key, with the key as the message, so that a later one can't cover up
      // the change of an earlier one.
      expect(await editor.content(), key).toBe(before);
    }
  },
);

test.each([
  ['android', false],
  ['win', true],
])('cards frame other sites only, and a map opens once on %s', async (client, editable) => {
  editor = await openClient(browser, client);
  const { page } = editor;
  // Answers every secure request with an empty page, so the cards' frames don't depend on the
  // network.
  await page.route('https://*/**', route => route.fulfill({ body: '' }));
  const video = (href: string) => `<a href="${href}" style="--vq-type:onlinevideo;">video</a>`;
  await showNote(editor, video('/res/x.html') + video('http://v.example/p'));
  await editor.call('execCommand', 'baidumap', {
    mapType: 'poi',
    poiName: 'Park',
    baiduLink: 'https://map.example/',
  });
  await editor.setup(await editor.content(), { editable });
  const map = button('Park');
  expect(await heardOf(() => (isPhone(client) ? map.tap() : map.click()))).toEqual(['openLink']);
  await page.getByText('/res/x.html').scrollIntoViewIfNeeded();
  await page.getByText('v.example').scrollIntoViewIfNeeded();
  // The address was given without encryption and is framed with it. The card with a path of the
  // app's own was scrolled into view earlier, so a frame of its would have had its chance before
  // they are counted.
  await page.locator('.online-video iframe[src="https://v.example/p"]').waitFor();
  expect(await page.locator('.online-video iframe').count()).toBe(1);
  if (!editable) return;
  await page.getByText('/res/x.html').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  expect(await editor.content()).not.toContain('x.html');
  expect(
    (await editor.notifications('analytics')).filter(({ label }) => label === 'delete_block'),
  ).toHaveLength(1);
});

test('the map service’s page has the app open a place; another page that a card shows doesn’t', async () => {
  editor = await openClient(browser, 'win');
  const { page } = editor;
  const script = `parent.postMessage({ mobileUrl: 'tel:1', desktopUrl: location.href }, '*')`;
  // Every page answers with the same script, so the origin is what sets the two cards apart.
  await page.route('https://*/**', route =>
    route.fulfill({ contentType: 'text/html', body: `<script>${script}</script>` }),
  );
  // Notes the origin of each message that reaches the window. Without it, a page whose message is
  // ignored couldn't be told from one that never sent any.
  await page.evaluate(`window.heard = []; addEventListener('message', ({ origin }) => heard.push(origin));`);
  const map = (address: string) =>
    `<a href="${address}" style="--vq-type:baidumap;--vq-poiName:${address};--vq-baiduLink:${address};">map</a>`;
  const addresses = ['https://map.example/', 'https://map.baidu.com/'];
  await showNote(editor, addresses.map(map).join(''));
  for (const address of addresses) {
    await page.getByText(address, { exact: true }).scrollIntoViewIfNeeded();
    await page.waitForFunction(`heard.includes(new URL('${address}').origin)`);
  }
  const opened = async () => (await editor.notifications('openLink')).map(({ href }) => href);
  // The set removes repeats, as it matters here which page had a place opened and not how often it
  // asked.
  await expect.poll(async () => [...new Set(await opened())]).toEqual(['https://map.baidu.com/']);
});

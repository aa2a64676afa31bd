/*
 * Exercises the step in which `convertRte` turns an ordinary note into a shared one: with typing
 * and composing meanwhile, with devices that hold different text, and with answers that are lost,
 * refused or late. A test typically opens a page with `openPage`, gives it text with `setup`,
 * converts, and waits for `rteConvertFinished`; `join` then opens the note on a further page to
 * see what the relay holds. Several tests replace members of `WebSocket.prototype` in the page,
 * which has to happen before `convertRte` sends its frame. Notifications add up within a page, so
 * a second conversion is awaited as a count of two.
 */
import { expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import type { EditorPage } from './editorPage.ts';
import { inEditor, linesOf, sharedRooms } from './sharedRooms.ts';

const { notes, openPage, join } = sharedRooms();

test.each(['web', 'android'])(
  'who writes on %s while the note becomes a shared one goes on there',
  async client => {
    const { guid } = await notes.create({ title: 'Shared' });
    const editor = await openPage('1', client);
    const { keyboard } = editor.page;
    await editor.setup('<vq-note><div>one</div><div>two three</div><div>four</div></vq-note>', { guid });
    await editor.page.getByText('two three').click();
    await keyboard.press('Home');
    for (let i = 0; i < 3; i++) await keyboard.press('ArrowRight');
    // The keys move the browser's caret and the editor learns of it later; composing before it
    // stands at offset 3 could put the word elsewhere.
    await expect.poll(() => inEditor(editor, e => e.view.state.selection.$head.parentOffset)).toBe(3);
    const input = await editor.page.context().newCDPSession(editor.page);
    const compose = (text: string) => composeWord(input, text);
    // Half the word is composed before the conversion is asked for and the rest after it, so the
    // composition spans the change.
    await compose('ne');
    await editor.call('execCommand', 'convertRte');
    await compose('new');
    await input.send('Input.insertText', { text: 'new' });
    await keyboard.type(' ');
    await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
    await keyboard.type('er');
    await keyboard.press('Shift+ArrowLeft');
    await keyboard.type('x');
    await expect.poll(() => linesOf(editor)).toEqual(['one', 'twonew ex three', 'four']);
    // Half of the word was there before.
    for (let i = 0; i < 5; i++) await editor.call('execCommand', 'undo');
    // Undo goes back to 'twonew three' and no further: ' ex' is gone, but the word composed across
    // the conversion stays whole.
    await expect.poll(() => linesOf(editor)).toEqual(['one', 'twonew three', 'four']);
  },
);

/** What the page does each time that a note has gone out to become a shared one, until it calls `hear`. */
const onceSent = (editor: EditorPage, act: string) =>
  editor.page.evaluate(`{
    const { send } = WebSocket.prototype;
    const convert = 4;
    WebSocket.prototype.send = function (frame) {
      send.call(this, frame);
      if (frame[0] !== convert) return;
      ${act}
    };
    window.hear = () => { WebSocket.prototype.send = send; };
  }`);

test('what is written while the service takes the note in reaches the others, though nothing follows', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1');
  await editor.setup('<vq-note><div>one</div></vq-note>', { guid });
  // The answer comes a turn later at the earliest.
  await onceSent(
    editor,
    `hear();
    const { view } = VQ.getEditor();
    queueMicrotask(() => view.dispatch(view.state.tr.insertText('and ', 1)));`,
  );
  // The hook restores `send` first, then queues a microtask, which runs before the browser can
  // deliver an answer. So 'and ' is written after the note went out and is absent from the frame
  // that was sent.
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
  expect(await linesOf(editor)).toEqual(['and one']);
  const other = await join(guid, '2');
  await expect.poll(() => linesOf(other)).toEqual(['and one']);
});

test('what a note holds unseen stays with it when it becomes a shared one, and comes to no other', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const [editor, other] = [await openPage('1'), await openPage('2')];
  const hidden = '<center style="display:none">data</center>';
  await editor.setup(`<vq-note><div>one</div>${hidden}</vq-note>`, { guid });
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
  // Puts another note's hidden part on the page first; the check that follows would fail if
  // 'private' were carried over into the shared note.
  await other.setup('<vq-note><center style="display:none">private</center></vq-note>');
  await other.setup('', { guid, realtime: {} });
  await expect.poll(() => linesOf(other)).toEqual(['one']);
  for (const page of [editor, other])
    expect(await page.content()).toMatch(new RegExp(`</div>${hidden}</vq-note>$`));
  const newer = hidden.replace('data', 'newer');
  await other.call('execCommand', 'content', {
    content: `<vq-note><div>two</div>${newer}</vq-note>`,
    allowUndo: true,
  });
  await expect.poll(() => linesOf(editor)).toEqual(['two']);
  for (const page of [editor, other])
    await expect.poll(() => page.content()).toMatch(new RegExp(`</div>${newer}</vq-note>$`));
});

/** An old comment. */
const annotation = Buffer.from(JSON.stringify({ id: 'a1', content: '<p>Why?</p>' })).toString('base64');
/**
 * The comment travels in the `lang` attribute as base64 of JSON; after a conversion the `ins` is
 * gone and a thread quotes 'remark'.
 */
const annotated = `<div>with a <ins lang="${annotation}">remark</ins></div>`;

const rich =
  '<h1>Head</h1><div>one <a href="https://example.com/">two</a></div><ul><li>a</li><li>b</li></ul>' +
  '<table><tbody><tr><td>c</td><td>d</td></tr></tbody></table><div>end</div>';
/**
 * One entry for each text block, in the form that `linesOf` returns: list items and table cells
 * are lines of their own, and the link's text runs on within 'one two'.
 */
const richLines = ['Head', 'one two', 'a', 'b', 'c', 'd', 'end'];

/**
 * Playwright's click fails when the text matches more than one element, so `word` must be unique
 * on the page as the whole text of an element. The caret is left behind the typed text, and some
 * tests go on typing there.
 */
const typeAt = async (editor: EditorPage, word: string, text: string) => {
  await editor.page.getByText(word, { exact: true }).click();
  await editor.page.keyboard.press('End');
  await editor.page.keyboard.type(text);
};

test('a note that two devices share at once has its text once, and what each has written since the last save', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const pages = [await openPage('1'), await openPage('1', 'android')];
  for (const page of pages) await page.setup(`<vq-note>${annotated}${rich}</vq-note>`, { guid });
  await typeAt(pages[0], 'end', ' new');
  await typeAt(pages[1], 'Head', 'er');
  await Promise.all(pages.map(page => page.call('execCommand', 'convertRte')));
  for (const page of pages)
    await expect
      .poll(() => linesOf(page))
      .toEqual(['with a remark', 'Header', ...richLines.slice(1, -1), 'end new']);
  for (const page of pages) await expect.poll(() => page.content()).not.toContain('<ins');
  await typeAt(pages[1], 'b', '!');
  await expect.poll(() => linesOf(pages[0])).toContain('b!');
  await expect.poll(async () => (await pages[0].content()) === (await pages[1].content())).toBe(true);
  const asked = JSON.stringify({ type: ['undeleted'] });
  // `toMatchObject` compares array lengths too, so this also checks that the comment which both
  // devices brought became a single thread.
  for (const page of pages)
    expect(JSON.parse(await page.call('queryCommandValue', 'getThreadList', asked)).undeleted).toMatchObject([
      { quote: 'remark', comments: [{ text: 'Why?' }] },
    ]);
});

test.each([
  ['insertunorderedlist', undefined],
  ['heading', '2'],
  ['blockquote', undefined],
])(
  'words that one device holds stay though another has changed their line (%s), and both share the note',
  async (name, value) => {
    const { guid } = await notes.create({ title: 'Shared' });
    const pages = [await openPage('1'), await openPage('1', 'android')];
    for (const page of pages) await page.setup(`<vq-note>${rich}</vq-note>`, { guid });
    // The first device changes the line's start and its kind, the second its end; 'The end new'
    // needs both edits within one line.
    await pages[0].page.getByText('end', { exact: true }).click();
    await pages[0].page.keyboard.press('Home');
    await pages[0].page.keyboard.type('The ');
    await pages[0].page.keyboard.press('End');
    expect(await pages[0].call('execCommand', name, value)).toBe('true');
    await typeAt(pages[1], 'end', ' new');
    await Promise.all(pages.map(page => page.call('execCommand', 'convertRte')));
    // Behind a quote at the note's end there is an empty line.
    const written = async (page: EditorPage) => (await linesOf(page)).filter(Boolean);
    for (const page of pages)
      await expect.poll(() => written(page)).toEqual([...richLines.slice(0, -1), 'The end new']);
  },
);

test.each(['at once', 'one after the other'])(
  'a note that two devices share as each has saved it stands there once, with all that only one had (%s)',
  async order => {
    const { guid } = await notes.create({ title: 'Shared' });
    const pages = [await openPage('1'), await openPage('1', 'android')];
    // Each save has something that the other lacks: 'end new' and 'one more' in the first,
    // 'first', 'Header' and 'b2' in the second.
    const [first, second] = [rich.replace('end<', 'end new<'), rich.replace('Head', 'Header')];
    await pages[0].setup(`<vq-note>${annotated}${first}<div>one more</div></vq-note>`, { guid });
    await pages[1].setup(
      `<vq-note><div>first</div>${annotated}${second.replace('</ul>', '<li>b2</li></ul>')}</vq-note>`,
      { guid },
    );
    // Waits for the page's own answer, so in the sequential case the second device converts a note
    // which the first has already shared.
    const share = async (page: EditorPage) => {
      await page.call('execCommand', 'convertRte');
      await expect.poll(() => page.notifications('rteConvertFinished')).toHaveLength(1);
    };
    // The second device now types the same ' new' that the first has saved, and the merged line
    // must be 'end new', not 'end new new'.
    await typeAt(pages[1], 'end', ' new');
    if (order === 'at once') await Promise.all(pages.map(share));
    else for (const page of pages) await share(page);
    const lines = [
      'first',
      'with a remark',
      'Header',
      'one two',
      'a',
      'b',
      'b2',
      'c',
      'd',
      'end new',
      'one more',
    ];
    for (const page of pages) await expect.poll(() => linesOf(page)).toEqual(lines);
    // The caret was left behind 'new' before the conversion, so 'end newer' shows that it kept its
    // place while lines came in around it.
    await pages[1].page.keyboard.type('er');
    for (const page of pages) await expect.poll(() => linesOf(page)).toContain('end newer');
  },
);

test.each([
  ['which knows the older version', true],
  ['which has only read that', false],
])(
  'what one device, %s, has locked in a table stays so when another writes there in the older one',
  async (_, isKnown) => {
    const { guid } = await notes.create({ title: 'Shared' });
    const pages = [await openPage('1'), await openPage('1', 'android')];
    // `secret` fills the second cell: plain text in the older version, a `vq-crypt` element in the
    // newer, which `linesOf` shows as an empty line.
    const cells = (secret: string) =>
      `<table><tbody><tr><td>bank</td><td>${secret}</td></tr><tr><td>note</td><td>more</td></tr></tbody></table>`;
    const [old, now] = ['pin 1234', '<vq-crypt cipher="AES" length="128">c2VjcmV0</vq-crypt>'].map(
      secret => `<vq-note><div>one</div>${cells(secret)}<div>end</div></vq-note>`,
    );
    // A device that knows both versions opens the old one and gets the new one as a change; the
    // other kind opens the new one straight away.
    await pages[0].setup(isKnown ? old : now, { guid });
    if (isKnown) {
      await pages[0].call('execCommand', 'content', { content: now, allowUndo: true });
      await pages[0].content();
    }
    await pages[1].setup(old, { guid });
    await typeAt(pages[1], 'more', ' new');
    await Promise.all(pages.map(page => page.call('execCommand', 'convertRte')));
    for (const page of pages) {
      await expect.poll(() => linesOf(page)).toEqual(['one', 'bank', '', 'note', 'more new', 'end']);
      expect(await page.content()).not.toContain('1234');
    }
    await pages[1].page.keyboard.type('er');
    for (const page of pages) await expect.poll(() => linesOf(page)).toContain('more newer');
  },
);

/** The service takes the note, and the page never hears of it. */
async function shareUnheard(editor: EditorPage): Promise<void> {
  // The socket closes right after the frame has gone out, so the answer has nowhere to arrive. The
  // hook stays until `hear()` is called, so until then a further attempt ends the same way.
  await onceSent(editor, 'this.close(); window.isSent = true;');
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.page.evaluate('window.isSent')).toBe(true);
}

/**
 * Looks at the names of the stored entries, not at their values, so it finds what is kept under a
 * note's guid.
 */
const storedWith = (editor: EditorPage, text: string) =>
  editor.page.evaluate(text => Object.keys(localStorage).filter(key => key.includes(text)), text);

test('a note that is shared again, since the answer was lost, has its text once, as it was changed meanwhile', async () => {
  const [{ guid }, next] = [await notes.create({ title: 'Shared' }), await notes.create({ title: 'Next' })];
  const editor = await openPage('1');
  await editor.setup(`<vq-note>${rich}</vq-note>`, { guid });
  await shareUnheard(editor);
  await typeAt(editor, 'end', ' new');
  // The host knows only of an ordinary note.
  const saved = (await editor.content()).replace('>a<', '>other<');
  // Another note in between checks that what is kept for the first isn't mixed into it. Its
  // conversion brings the count to 1, since the lost answer gave no notification.
  await editor.setup('<vq-note><div>next</div></vq-note>', { guid: next.guid });
  await editor.page.evaluate('hear()');
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
  expect(await linesOf(editor)).toEqual(['next']);
  await editor.setup(saved, { guid });
  await typeAt(editor, 'Head', 'er');
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(2);
  // Three changes over the copy that the service took: 'Header' was typed after reopening, 'other'
  // came in with the saved text, and ' new' was typed after the answer was lost.
  const lines = ['Header', 'one two', 'other', 'b', 'c', 'd', 'end new'];
  await expect.poll(() => linesOf(editor)).toEqual(lines);
  const other = await join(guid, '2');
  await expect.poll(() => linesOf(other)).toEqual(lines);
  expect(await storedWith(editor, guid)).toEqual([]);
});

test('nothing of a note stays on the device once it is known to be shared, though the answer was lost', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1');
  await editor.setup(`<vq-note>${rich}</vq-note>`, { guid });
  await shareUnheard(editor);
  // One entry waits under the guid while the outcome is unknown; opening the note with `realtime`
  // settles it, and the entry goes.
  expect(await storedWith(editor, guid)).toHaveLength(1);
  await editor.page.evaluate('hear()');
  await editor.setup('', { guid, realtime: {} });
  await expect.poll(() => linesOf(editor)).toEqual(richLines);
  await expect.poll(() => storedWith(editor, guid)).toEqual([]);
});

test('a note that the service has not taken keeps what its old comments say', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1');
  await editor.setup(`<vq-note>${annotated}</vq-note>`, { guid });
  // The first byte is the one by which the hooks here recognise a conversion frame, and the last
  // comes back as `code` in the notification.
  const tooLate = [4, 0, 102];
  // Conversion frames never reach the service: the hook answers them itself by calling the
  // socket's `onmessage`, and passes other frames on.
  await editor.page.evaluate(`{
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (frame) {
      if (frame[0] === ${tooLate[0]}) this.onmessage({ data: new Uint8Array(${JSON.stringify(tooLate)}).buffer });
      else send.call(this, frame);
    };
  }`);
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toMatchObject([{ code: 102 }]);
  // They become threads a tenth of a second after the answer.
  await editor.page.evaluate('new Promise(resolve => setTimeout(resolve, 150))');
  expect(await editor.content()).toContain(annotation);
});

test('what is said of a note while the service takes it in stays with its words, though the note is shared again', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1');
  await editor.setup('<vq-note><div>one</div><div>two</div></vq-note>', { guid });
  // Wraps the `onmessage` setter, so the page's handler gets other messages at once while the
  // answer to the conversion is held back. `giveUp` drops that answer and hands the page code 102
  // in its place, so the page takes the conversion as failed whatever the service said. From then
  // on `isLate` is false and later answers pass.
  await editor.page.evaluate(`{
    const { set } = Object.getOwnPropertyDescriptor(WebSocket.prototype, 'onmessage');
    const convert = 4;
    let isLate = true;
    const hearLater = function (hear) {
      set.call(this, event => {
        if (!isLate || new Uint8Array(event.data)[0] !== convert) return hear(event);
        window.giveUp = () => {
          isLate = false;
          hear({ data: new Uint8Array([convert, 0, 102]).buffer });
        };
      });
    };
    Object.defineProperty(WebSocket.prototype, 'onmessage', { configurable: true, set: hearLater });
  }`);
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.page.evaluate('!!window.giveUp')).toBe(true);
  // Waits until the command is enabled before reading `ySelection`, so that the value belongs to
  // the word just double-clicked; its fields go into `addThread` as they are.
  const select = async (word: string) => {
    await editor.page.getByText(word, { exact: true }).dblclick();
    await expect.poll(() => editor.call('queryCommandEnabled', 'comment')).toBe(true);
    return JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  };
  for (const word of ['one', 'two'])
    await editor.call('execCommand', 'addThread', { text: 'Why?', ...(await select(word)) });
  await editor.page.evaluate('giveUp()');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toMatchObject([{ code: 102 }]);
  // Nobody would hear of another, nor of an answer.
  expect(await editor.call('queryCommandEnabled', 'comment')).toBe(false);
  const asked = JSON.stringify({ type: ['undeleted'] });
  const [{ guid: threadId }] = JSON.parse(
    await editor.call('queryCommandValue', 'getThreadList', asked),
  ).undeleted;
  expect(await editor.call('execCommand', 'replyThread', { threadId, text: 'So.' })).toBe('false');
  // The host brings back changed text: 'three ' now stands before 'two', so a comment kept by its
  // old offset in the line would cover 'thr'.
  await editor.setup((await editor.content()).replace('two', 'three two'), { guid });
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(2);
  const other = await join(guid, '1', 'android');
  const commented = (page: EditorPage) =>
    inEditor(page, ({ view }) =>
      [...view.dom.querySelectorAll('.vq-comment-text')].map(({ textContent }) => textContent),
    );
  for (const page of [editor, other]) await expect.poll(() => commented(page)).toEqual(['one', 'two']);
  // Typed right behind a commented word, ' more' must not be drawn into the comment.
  await typeAt(editor, 'one', ' more');
  await expect.poll(() => linesOf(other)).toEqual(['one more', 'three two']);
  expect(await commented(other)).toEqual(['one', 'two']);
});

/** The service's answer waits until `answer` lets it through, or gives another in its place. */
const holdAnswer = (editor: EditorPage) =>
  editor.page.evaluate(`{
    const { set } = Object.getOwnPropertyDescriptor(WebSocket.prototype, 'onmessage');
    const convert = 4;
    const hearLater = function (hear) {
      set.call(this, event => {
        if (window.isAnswered || new Uint8Array(event.data)[0] !== convert) return hear(event);
        window.answer = code => {
          window.isAnswered = true;
          hear({ data: new Uint8Array([convert, 0, code]).buffer });
        };
      });
    };
    Object.defineProperty(WebSocket.prototype, 'onmessage', { configurable: true, set: hearLater });
  }`);

/**
 * `answer` exists once a reply to the conversion has arrived at the page, so a test must wait for
 * this before it calls it.
 */
const isAnswerDue = (editor: EditorPage) =>
  expect.poll(() => editor.page.evaluate('!!window.answer')).toBe(true);

test('a note becomes a shared one though a word is being composed whenever the answer comes', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1', 'android');
  await editor.setup('<vq-note><div>one</div></vq-note>', { guid });
  await holdAnswer(editor);
  await editor.page.getByText('one').click();
  await editor.page.keyboard.press('End');
  await editor.call('execCommand', 'convertRte');
  await isAnswerDue(editor);
  const input = await editor.page.context().newCDPSession(editor.page);
  // The word is opened while the reply is held and committed after code 100 has been reported, so
  // the conversion finishes in the middle of a composition.
  await composeWord(input, ' two');
  await editor.page.evaluate('answer(100)');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toMatchObject([{ code: 100 }]);
  await input.send('Input.insertText', { text: ' two' });
  const other = await join(guid, '2');
  await expect.poll(() => linesOf(other)).toEqual(['one two']);
});

test('a note that the service has not taken can be shared again, and the host hears that it has yet to save it', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1');
  await editor.setup('<vq-note><div>one</div></vq-note>', { guid });
  await holdAnswer(editor);
  await typeAt(editor, 'one', ' two');
  await editor.call('execCommand', 'convertRte');
  expect(await editor.call('execCommand', 'convertRte')).toBe('false');
  await isAnswerDue(editor);
  await editor.page.evaluate('answer(102)');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toMatchObject([{ code: 102 }]);
  expect(JSON.parse(await editor.call('queryCommandValue', 'changes')).contentChanged).toBe(true);
  expect(await editor.call('execCommand', 'convertRte')).toBe('true');
  // The first `answer` has set `isAnswered`, so the second reply passes straight to the page with
  // the service's own code.
  await expect
    .poll(() => editor.notifications('rteConvertFinished'))
    .toMatchObject([{ code: 102 }, { code: 100 }]);
  const other = await join(guid, '2');
  await typeAt(editor, 'one two', ' three');
  await expect.poll(() => linesOf(other)).toEqual(['one two three']);
});

test('nobody comments on a note that is being shared before it is out', async () => {
  const editor = await openPage('1');
  // The service turns away who comes with it.
  await editor.setup('<vq-note><div>one</div></vq-note>', { guid: 'unknown' });
  await editor.call('execCommand', 'convertRte');
  await expect
    .poll(() => editor.notifications('rteWebsocketStatus'))
    .toContainEqual(expect.objectContaining({ status: 'error' }));
  await editor.page.getByText('one').dblclick();
  // Makes sure that a word is selected, so that the command is disabled because of the note's
  // state and not for want of a selection.
  await expect.poll(() => inEditor(editor, e => e.view.state.selection.empty)).toBe(false);
  expect(await editor.call('queryCommandEnabled', 'comment')).toBe(false);
});

test('old comments become threads though the host opens the note anew as soon as it is shared', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1');
  await editor.setup(`<vq-note>${annotated}</vq-note>`, { guid });
  // Passes each event on, and after `rteConvertFinished` opens the same note again in a new task,
  // as a shared one with an empty source. That comes before the tenth of a second after which old
  // comments become threads, so that work has to outlast the reopening.
  await editor.page.evaluate(`{
    const { handlePageEvent } = noteEditor;
    noteEditor.handlePageEvent = (name, info) => {
      handlePageEvent(name, info);
      const note = { guid: '${guid}', title: '', contentClass: '', source: '', vqml: '', realtime: {} };
      if (name === 'rteConvertFinished') setTimeout(() => VQ.setup(note));
    };
  }`);
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.page.locator('.vq-comment-text.open').allTextContents()).toEqual(['remark']);
});

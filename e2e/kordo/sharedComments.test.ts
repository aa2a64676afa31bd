/*
 * Drives real editor pages in a browser to check what becomes of comment threads and of
 * half-written text while a note changes. Rooms from `share` give a test one to three pages on the
 * same note, and `cutOff`, `reconnect` and `settled` order what the pages know of each other.
 * Threads are mostly made and queried by editor commands, which take and give strings of JSON,
 * while fields and buttons are worked by mouse and keyboard. The first half follows threads
 * through merging, cutting, pasting, undo and content handed over by the host; the second follows
 * focus, caret and drafts. As commands and sync finish at their own pace, checks on another page
 * are mostly polled, and plain expectations follow once a state is reached.
 */
import { expect, test } from 'vitest';
import * as Y from 'yjs';
import { sendSafariKey } from '../../src/common/testing/safariKey.ts';
import { composeWord } from '../browser.ts';
import type { EditorPage } from './editorPage.ts';
import { formula } from './kordoBlocks.ts';
import { cutOff, inEditor, linesOf, reconnect, sharedRooms } from './sharedRooms.ts';

const { share } = sharedRooms();

/** Selects a word of the note, as the pointer does. */
const select = ({ page }: EditorPage, word: string) =>
  page.evaluate(`{
    const { view } = VQ.getEditor();
    const { doc, tr, selection } = view.state;
    let at = 0;
    doc.descendants((node, pos) => {
      if (node.text?.includes('${word}')) at = pos + node.text.indexOf('${word}');
    });
    view.focus();
    view.dispatch(tr.setSelection(selection.constructor.create(doc, at, at + ${word.length})));
  }`);

/**
 * Makes a thread in the way a host would: select, read the selection in the form that `addThread`
 * takes, and send it back with the text added. The guid is then looked up by the text of the first
 * comment, so two threads with one text would both give the guid of the first in the list. Tests
 * that use the returned guid therefore give their threads different texts.
 */
async function comment(editor: EditorPage, word: string, text: string): Promise<string> {
  await select(editor, word);
  // `select` takes the last text node that contains the word and the first occurrence in it, so a
  // word that stands twice in a note is commented in its later line.
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  // Commands answer with a string, hence 'true' in quotes. A refused thread fails here and not
  // later, where the lookup would find nothing.
  expect(await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text }))).toBe('true');
  const { all } = JSON.parse(await editor.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
  return all.find(({ comments }: any) => comments[0].text === text).guid;
}

/**
 * Asks one page for its own view of the thread. Two pages can answer differently until their
 * documents have met, which is why callers mostly poll this.
 */
const isInNote = async (editor: EditorPage, threadId: string) =>
  JSON.parse(await editor.call('queryCommandValue', 'threadState', JSON.stringify({ threadId }))).quoteInNote;

test('two people comment on one word, one of them on a train', async () => {
  const { pages, settled } = await share('<p>one word here</p>', 'web', 'web');
  const [a, b] = pages;
  // B goes offline before either comment is made, so that neither page knows of the other's thread
  // when it marks the same word.
  await cutOff(b);
  // The array is filled in order, so index 0 is A's thread and index 1 is B's. The deletion below
  // relies on that.
  const threads = [await comment(a, 'word', 'From A'), await comment(b, 'word', 'From B')];
  await reconnect(b);
  // Four checks: both pages must find both threads on the word, so neither mark may replace the
  // other when the two documents merge.
  for (const editor of pages)
    for (const thread of threads) await expect.poll(() => isInNote(editor, thread)).toBe(true);
  await settled();
  await a.call('execCommand', 'deleteThread', JSON.stringify({ threadId: threads[0] }));
  for (const editor of pages) {
    // The poll has to come first: once the deleted thread is seen to be gone on a page, the plain
    // check after it shows that the deletion has not taken the neighbour on the same word along.
    await expect.poll(() => isInNote(editor, threads[0])).toBe(false);
    expect(await isInNote(editor, threads[1])).toBe(true);
  }
});

test('a comment that was made on a train reaches the others, though the host hands it over late', async () => {
  const { guid, pages, settled } = await share('<p>one word here</p>', 'web', 'web');
  const [a, b] = pages;
  await settled();
  // Stops the connection of the page itself, so that the comment exists nowhere but in B until its
  // state is handed over below.
  await inEditor(b, ({ websocketProvider }) => websocketProvider.disconnect());
  const thread = await comment(b, 'word', 'Why?');
  // Both documents are saved, that of the note and that of the comments. A thread needs the two:
  // one has the mark on the words, the other what was said.
  const { yDoc, commentYDoc } = JSON.parse(await b.call('queryCommandValue', 'content'));
  // B starts again with the same guid and no content, which drops what it held. From here on the
  // saved strings are the one source of the comment.
  await b.setup('', { guid, realtime: {} });
  // The service has asked what this page has, which was nothing.
  await settled();
  // The saved state arrives after the exchange with the service is over, so the page has to pass
  // on by itself what this adds. Without that, A would wait for the thread in vain.
  await b.call('execCommand', 'rtecontent', { yDocLocalBase64: yDoc, commentYDocBase64: commentYDoc });
  const heard = async () => JSON.parse(await a.call('queryCommandValue', 'getThread', { threads: [thread] }));
  await expect.poll(heard).toMatchObject([{ comments: [{ text: 'Why?' }] }]);
});

test('a note that the host hands over anew keeps its comments, and what others write meanwhile', async () => {
  const { pages, settled } = await share('<p>one word here</p><p>two</p>', 'web', 'web');
  const [a, b] = pages;
  const thread = await comment(a, 'word', 'Why?');
  await settled();
  await cutOff(b);
  // Selecting 'two' and pressing ArrowRight puts the caret behind the word, so what is typed is
  // added to the line and replaces nothing.
  await select(b, 'two');
  await b.page.keyboard.press('ArrowRight');
  await b.page.keyboard.type(' and more');
  // The content is taken before 'here' is deleted on A, and with another word in its place. What
  // the host hands over thus differs from the note in that word, and knows nothing of B's ' and
  // more'.
  const content = (await a.content()).replace('here', 'there');
  await select(a, 'here');
  await a.page.keyboard.press('Delete');
  await a.call('execCommand', 'content', { content });
  // B comes back with a line that the host's content has in its old form, 'two'. The merge must
  // keep B's words, as the host changed nothing in that line.
  await reconnect(b);
  await settled();
  for (const editor of pages) {
    await expect.poll(() => linesOf(editor)).toEqual(['one word there', 'two and more']);
    await expect.poll(() => isInNote(editor, thread)).toBe(true);
  }
  // Undo on A must leave the lines as they are: neither the content from the host nor what B wrote
  // may be taken back by it.
  await a.call('execCommand', 'undo');
  expect(await linesOf(a)).toEqual(['one word there', 'two and more']);
});

test.each([false, true])(
  'who is alone in a note keeps the comments on words that the host hands over anew (to be undone: %s)',
  async allowUndo => {
    // Numbers run from 0 to 119, and 'number70' stands in one line alone, which makes it fit for
    // `select`.
    const lines = Array.from({ length: 120 }, (_, i) => `line number${i} of many`);
    const { pages } = await share(lines.map(line => `<p>${line}</p>`).join(''), 'web');
    const [editor] = pages;
    const thread = await comment(editor, 'number70', 'Why?');
    const changed = ['first', ...lines.slice(2, -1), 'line number119 is last'];
    const content = `<vq-note>${changed.map(line => `<p>${line}</p>`).join('')}</vq-note>`;
    await editor.call('execCommand', 'content', { content, allowUndo });
    await expect.poll(() => isInNote(editor, thread)).toBe(true);
    // The exact list matters: a mark that had grown, shrunk or split in two would still count as
    // being in the note, but would give other texts here.
    expect(await editor.page.locator('.vq-comment-text').allTextContents()).toEqual(['number70']);
    expect(await linesOf(editor)).toEqual(changed);
  },
);

test('a word in a line that the host has changed keeps its comment whole, though another line comes before it', async () => {
  const { pages } = await share('<p>the price plan is</p><p>my tea</p><p>last</p>', 'web');
  const [editor] = pages;
  // Both threads have the same text, which does no harm, as their guids are not used here.
  for (const word of ['plan', 'my']) await comment(editor, word, 'Why?');
  // A new first line shifts the others by one, 'price' goes from before the commented 'plan', and
  // 'tea' becomes 'sea' behind the commented 'my'. Lines must be paired by likeness and then
  // changed within, or the marks would go with the old lines.
  const content = '<vq-note><p>first</p><p>the plan is</p><p>my sea</p><p>last</p></vq-note>';
  await editor.call('execCommand', 'content', { content });
  await expect.poll(() => linesOf(editor)).toEqual(['first', 'the plan is', 'my sea', 'last']);
  // One element for each thread, in the order of the text. A mark that was broken up by the change
  // would show as further entries.
  await expect.poll(() => editor.page.locator('.vq-comment-text').allTextContents()).toEqual(['plan', 'my']);
});

test('nobody gives words back the thread that somebody else has just deleted', async () => {
  const { pages, room, settled } = await share('<p>one</p><p>word here</p>', 'web', 'web', 'web');
  const [a, b] = pages;
  const threadId = await comment(a, 'word', 'Why?');
  for (const editor of pages) await expect.poll(() => isInNote(editor, threadId)).toBe(true);
  // The updates that brought the comment must be through before the listener below is added, or
  // their insertions would be counted, too.
  await settled();
  const written: number[] = [];
  // A Yjs update has structs, which are newly written items, and apart from these a set of
  // deletions. Counting the structs tells whether a page has written something or has merely
  // deleted.
  room.note.on('update', update => written.push(Y.decodeUpdate(update).structs.length));
  await b.call('execCommand', 'deleteThread', JSON.stringify({ threadId }));
  for (const editor of pages) await expect.poll(() => isInNote(editor, threadId)).toBe(false);
  await settled();
  // Makes sure that the deletion came by at all, so that the next line judges real updates.
  expect(written).not.toEqual([]);
  // Zero means that no update since the deletion has brought new items. If one of the three pages
  // put the mark back on its words, even for a moment, its update would have at least one struct.
  expect(Math.max(...written)).toBe(0);
});

const card = '<a href="https://a.example/" style="--vq-type:bookmark;">https://a.example/</a>';
const file = `<vq-media hash="${'1'.repeat(32)}" type="application/pdf"/>`;

/**
 * Selects a block as a whole; with several of one type the last is taken. The page hands out no
 * selection classes, so the base class is reached through the prototype of the current selection's
 * class, and its `fromJSON` picks the class by the 'node' in the JSON. This works whatever kind of
 * selection there is at the time.
 */
const selectBlock = ({ page }: EditorPage, type: string) =>
  page.evaluate(`{
    const { view } = VQ.getEditor();
    const { doc, tr, selection } = view.state;
    let at = 0;
    doc.descendants((node, pos) => {
      if (node.type.name === '${type}') at = pos;
    });
    const { fromJSON } = Object.getPrototypeOf(selection.constructor);
    view.dispatch(tr.setSelection(fromJSON(doc, { type: 'node', anchor: at })));
  }`);

test('a commented callout keeps its thread, whatever the host has written in that and in the line before', async () => {
  const { pages } = await share(
    '<p>one</p><div style="--vq-callout:true"><p>tea</p></div><p>last</p>',
    'web',
  );
  const [editor] = pages;
  await selectBlock(editor, 'callout');
  // Done by hand, as `comment` would select a word and here the block itself is to be quoted.
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
  const { all } = JSON.parse(await editor.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
  // The exported content is changed in two places, so neither the callout nor its neighbour is the
  // same as before. The callout has to be recognised by its place and kind for the thread to stay.
  const content = (await editor.content()).replace('one', 'milk').replace('tea', 'sugar');
  await editor.call('execCommand', 'content', { content });
  await expect.poll(() => linesOf(editor)).toEqual(['milk', 'sugar', 'last']);
  expect(await isInNote(editor, all[0].guid)).toBe(true);
});

test('a commented file that is cut, and pasted before the words of a line, keeps its thread', async () => {
  const { pages } = await share(`<p>one</p>${file}<p>two</p><p>three</p>`, 'web');
  const [editor] = pages;
  await selectBlock(editor, 'file');
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
  const { all } = JSON.parse(await editor.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
  // Selected once more directly before the cut, so that the cut takes the file whatever adding the
  // thread has done to the selection.
  await selectBlock(editor, 'file');
  // The command answers with the HTML it has cut, which stands in for the clipboard and is given
  // to `paste` below.
  const { html } = JSON.parse(await editor.call('execCommand', 'cut', {}));
  await select(editor, 'three');
  // ArrowLeft collapses the selection to its start, so the file goes in before 'three' and the
  // word is not replaced.
  await editor.page.keyboard.press('ArrowLeft');
  await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value: html }] });
  expect(await isInNote(editor, all[0].guid)).toBe(true);
});

test.each(['file', 'word'])(
  'a commented %s that is cut keeps its thread when the paste is undone, and made elsewhere, and all is undone',
  async what => {
    const { pages, settled } = await share(`<p>one</p>${file}<p>a word here</p><p>three</p>`, 'web', 'web');
    const [editor] = pages;
    // Both cases share the steps below and differ in what is selected: the whole block, or a word
    // within a line.
    const selectIt = () => (what === 'file' ? selectBlock(editor, 'file') : select(editor, 'word'));
    await selectIt();
    const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
    await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
    const { all } = JSON.parse(await editor.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
    await selectIt();
    const { html } = JSON.parse(await editor.call('execCommand', 'cut', {}));
    // Can be called repeatedly with the same HTML, as a clipboard can. The word is a mere
    // landmark: the caret goes to its start.
    const paste = async (word: string) => {
      await select(editor, word);
      await editor.page.keyboard.press('ArrowLeft');
      await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value: html }] });
    };
    // Waits until the pages have exchanged what they have, and then asks both, so a thread that is
    // right on the cutting page but lost on the way to the other fails as well.
    const isThere = async () => {
      await settled();
      for (const page of pages) await expect.poll(() => isInNote(page, all[0].guid)).toBe(true);
    };
    await paste('three');
    await isThere();
    // Takes back the paste alone. The file or word is now out of the note, while its thread must
    // still be ready to join the next paste.
    await editor.call('execCommand', 'undo');
    await paste('one');
    await isThere();
    // Two steps: the first takes back the paste before 'one', the second the cut itself. The
    // original is then in its old place and must have its thread again.
    for (let step = 0; step < 2; step++) await editor.call('execCommand', 'undo');
    await isThere();
  },
);

test.each([
  ['bookmark', card],
  ['file', file],
])('a thread stays on a %s that somebody else cuts and pastes in the same moment', async (type, block) => {
  const { pages, settled } = await share(`<p>one</p><p>two</p>${block}<p>three</p>`, 'web', 'web');
  const [a, b] = pages;
  // B is cut off before the thread is made, so the HTML it cuts below can know nothing of it.
  await cutOff(b);
  for (const editor of pages) await selectBlock(editor, type);
  const selected = JSON.parse(await a.call('queryCommandValue', 'ySelection'));
  await a.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
  const { all } = JSON.parse(await a.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
  // On B the block is removed and a new copy is put in before 'one'. After the merge the block
  // that A commented on is gone, and the thread has to find its way to the copy.
  const { html } = JSON.parse(await b.call('execCommand', 'cut', {}));
  await select(b, 'one');
  await b.call('execCommand', 'paste', { values: [{ type: 'text/html', value: html }] });
  await reconnect(b);
  await settled();
  for (const editor of pages) await expect.poll(() => isInNote(editor, all[0].guid)).toBe(true);
});

test.each(['into other cells', 'below the table'])(
  'a commented file that is cut with its cells keeps its thread: pasted %s',
  async place => {
    // The last cell of each row is left open, so that the table below can put the file into the
    // second cell of the first row before closing it.
    const rows = ['<td><p>one</p></td><td><p>two</p>', '<td><p>three</p></td><td><p>four</p>'];
    const table = `<table><tbody><tr>${rows[0]}${file}</td></tr><tr>${rows[1]}</td></tr></tbody></table>`;
    const { pages } = await share(`${table}<p>end</p>`, 'web');
    const [editor] = pages;
    // Selects both cells of a row. The table has two cells in each row, so row 0 takes the
    // positions from index 0 and row 1 those from index 2; the first two of the slice become the
    // two ends of a cell selection.
    const selectRow = (row: number) =>
      editor.page.evaluate(`{
        const { view } = VQ.getEditor();
        const { doc, tr, selection } = view.state;
        const cells = [];
        doc.descendants((node, pos) => void (node.type.name === 'td' && cells.push(pos)));
        const [anchor, head] = cells.slice(${2 * row});
        const { fromJSON } = Object.getPrototypeOf(selection.constructor);
        view.dispatch(tr.setSelection(fromJSON(doc, { type: 'cell', anchor, head })));
      }`);
    await selectBlock(editor, 'file');
    const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
    await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
    const { all } = JSON.parse(await editor.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
    await selectRow(0);
    const { html } = JSON.parse(await editor.call('execCommand', 'cut', {}));
    // Pasting on selected cells fills those cells, while pasting at a caret in 'end' puts the
    // content outside the table. The two go different ways, and the thread must survive either.
    if (place === 'into other cells') await selectRow(1);
    else await editor.page.locator('#vq-note').getByText('end').click();
    await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value: html }] });
    expect(await isInNote(editor, all[0].guid)).toBe(true);
    // One undo for the paste and one for the cut. The texts of the four cells show that both have
    // been taken back in full.
    for (let step = 0; step < 2; step++) await editor.call('execCommand', 'undo');
    expect(await linesOf(editor)).toEqual(['one', 'two', 'three', 'four', 'end']);
    expect(await isInNote(editor, all[0].guid)).toBe(true);
  },
);

test('a comment on a locked word goes with it when that is cut and pasted', async () => {
  const lock = '<vq-crypt cipher="AES" length="128">U2VjcmV0</vq-crypt>';
  const { pages } = await share(`<p>pin ${lock} here</p><p>last</p>`, 'web');
  const [editor] = pages;
  // Takes positions instead of a word, because the locked part has no text that `select` could
  // look for.
  const selectFrom = (from: number, to: number) =>
    editor.page.evaluate(`{
      const { view } = VQ.getEditor();
      const { tr, selection } = view.state;
      view.dispatch(tr.setSelection(selection.constructor.create(tr.doc, ${from}, ${to})));
    }`);
  // The line's text begins at position 1: 'pin ' takes 1 to 5, the locked word counts as one
  // position, 5 to 6, and ' here' ends at 11. So this range is the whole line, and 5 to 6 further
  // below is the locked word alone.
  await selectFrom(1, 11);
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
  // Finds a locked word only where a comment mark encloses it, so the count tells of the mark and
  // not just of the word.
  const commented = editor.page.locator('vq-note .vq-comment-text .crypt');
  await expect.poll(() => commented.count()).toBe(1);
  await selectFrom(5, 6);
  const { html } = JSON.parse(await editor.call('execCommand', 'cut', {}));
  await expect.poll(() => commented.count()).toBe(0);
  await select(editor, 'last');
  await editor.page.keyboard.press('ArrowRight');
  await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value: html }] });
  await expect.poll(() => commented.count()).toBe(1);
});

test('a reply that is being written stays, whatever becomes of its thread', async () => {
  const { pages, room } = await share('<p>one word here</p><p>two</p>', 'web', 'web');
  const [a, b] = pages;
  const thread = await comment(a, 'word', 'Why?');
  // B must have the thread before it can resolve it.
  await expect.poll(() => isInNote(b, thread)).toBe(true);
  const reply = a.page.getByPlaceholder('Reply…');
  await reply.click();
  await a.page.keyboard.type('half a ');
  await b.call('execCommand', 'resolveThread', JSON.stringify({ threadId: thread }));
  // So long the bar takes to follow.
  await a.page.waitForTimeout(700);
  await a.page.keyboard.type('rep');
  // Removes the first block from the room's own copy of the note, as if somebody else had deleted
  // the line. The thread is by then resolved and its words are gone, two reasons for the bar to
  // drop it.
  room.note.getXmlFragment('prosemirror').delete(0);
  await expect.poll(() => isInNote(a, thread)).toBe(false);
  await a.page.waitForTimeout(700);
  // The field has not been clicked again since the first letters. If it had been replaced by a new
  // one in between, these letters would go elsewhere and the value would not be whole.
  await a.page.keyboard.type('ly');
  expect(await reply.inputValue()).toBe('half a reply');
  // The key that accepts a word, as Safari tells of it.
  await reply.evaluate(sendSafariKey, 'Enter');
  // That key ends the composing of a word and must not send the reply. The real Enter after it
  // does, and the field goes.
  expect(await reply.inputValue()).toBe('half a reply');
  await a.page.keyboard.press('Enter');
  await expect.poll(() => reply.count()).toBe(0);
  const heard = async () => {
    const [found] = JSON.parse(
      await b.call('queryCommandValue', 'getThread', JSON.stringify({ threads: [thread] })),
    );
    return found.comments.map(({ text }: any) => text);
  };
  // Read on B, so the reply has not merely been accepted in A's field but has reached the thread
  // that others see.
  await expect.poll(heard).toEqual(['Why?', 'half a reply']);
});

test('who answers a comment goes on with that once the note, which was locked for a while, can be written in', async () => {
  const { pages } = await share('<p>one word here</p>', 'web');
  const [editor] = pages;
  await comment(editor, 'word', 'Why?');
  const reply = editor.page.getByPlaceholder('Reply…');
  await reply.click();
  await editor.page.keyboard.type('half a ');
  await editor.call('execCommand', 'active', false);
  // The lock must really have removed the field. Otherwise the typing below would go on in the old
  // one and prove nothing.
  await reply.waitFor({ state: 'detached' });
  await editor.call('execCommand', 'active', true);
  await reply.waitFor();
  // Typed without a click: both the text and the focus have to come back with the field, with the
  // caret at its end.
  await editor.page.keyboard.type('reply');
  expect(await reply.inputValue()).toBe('half a reply');
});

test('who writes in the text while a new comment is open goes on there after a lock', async () => {
  const { pages } = await share('<p>one word here</p>', 'web');
  const [editor] = pages;
  const { page } = editor;
  // The double click near the left edge of the line selects its first word, so there is something
  // to comment on.
  await page.getByText('one word').dblclick({ position: { x: 5, y: 5 } });
  await expect.poll(() => editor.call('queryCommandEnabled', 'comment')).toBe(true);
  await editor.call('execCommand', 'triggerThreadEditor');
  const field = page.getByPlaceholder('Write a comment…');
  await field.fill('why');
  // Focus moves from the open field into the note. This is what the page has to remember over the
  // lock, as the field comes back, too, and could claim the focus.
  await page.getByText('one word').click();
  await page.keyboard.press('End');
  await editor.call('execCommand', 'active', false);
  await field.waitFor({ state: 'detached' });
  await editor.call('execCommand', 'active', true);
  await field.waitFor();
  await page.keyboard.type('!');
  // The field must still say 'why', and the '!' must stand at the end of the line, where End had
  // put the caret.
  expect([await field.inputValue(), await editor.content()]).toEqual([
    'why',
    expect.stringContaining('here!'),
  ]);
});

test('a word that is composed in a reply stands once, though its thread is resolved and others go', async () => {
  const { pages } = await share('<p>one</p><p>two</p><p>three</p>', 'web', 'web');
  const [a, b] = pages;
  const cards = a.page.getByRole('complementary').getByRole('listitem');
  const threads: string[] = [];
  for (const word of ['one', 'two', 'three']) {
    threads.push(await comment(b, word, `On ${word}`));
    // Waiting for each thread in turn makes sure that A has them before the bar is counted.
    await expect.poll(() => isInNote(a, threads.at(-1)!)).toBe(true);
  }
  await a.call('execCommand', 'scrollToThreadBlock', JSON.stringify({ threadId: threads[1] }));
  await expect.poll(() => cards.count()).toBe(3);
  const reply = a.page.getByPlaceholder('Reply…');
  await reply.click();
  // Playwright's keyboard presses keys but does not compose, so the words are put in through the
  // browser's own protocol.
  const keyboard = await a.page.context().newCDPSession(a.page);
  const compose = (text: string) => composeWord(keyboard, text);
  await compose('ha');
  await b.call('execCommand', 'resolveThread', JSON.stringify({ threadId: threads[1] }));
  await b.call('execCommand', 'deleteThread', JSON.stringify({ threadId: threads[0] }));
  // One card goes, that of the deleted thread. The resolved one has the field in which a word is
  // being composed and has to stay, so 3 becomes 2 and not 1.
  await expect.poll(() => cards.count()).toBe(2);
  await compose('half');
  // Commits the word that was composed up to here. If the field had been rebuilt or written to in
  // the meantime, the browser would have lost track of the composed part, and letters could stand
  // twice, as in 'hahalf'.
  await keyboard.send('Input.insertText', { text: 'half' });
  expect(await reply.inputValue()).toBe('half');
});

test('who gives up a comment on a line writes on in that line, and replaces nothing', async () => {
  const { pages } = await share('<p>one</p><p>two</p>', 'web');
  const [editor] = pages;
  const { page } = editor;
  const handle = page.locator('.block-drag-handle');
  await expect
    .poll(async () => {
      // Moves the pointer away before each hover, so that every try is a fresh movement into the
      // line. A second hover on the same spot might tell the page nothing new.
      await page.mouse.move(300, 500);
      await page.getByText('two').hover();
      return handle.isVisible();
    })
    .toBe(true);
  await handle.click();
  await page.getByRole('menuitem', { name: 'CMT' }).click();
  await page.getByPlaceholder('Write a comment…').press('Escape');
  // The comment was on the whole line. Were that still selected, the '!' would take the place of
  // 'two'.
  await page.keyboard.type('!');
  expect(await linesOf(editor)).toEqual(['one', 'two!']);
});

test.each(['Cancel', 'Close'])(
  'who gives up a comment on a word by “%s” writes on behind that',
  async end => {
    const { pages } = await share('<p>one word here</p>', 'web');
    const [editor] = pages;
    const { page } = editor;
    await select(editor, 'word');
    await editor.call('execCommand', 'triggerThreadEditor');
    await page.getByPlaceholder('Write a comment…').fill('half');
    await page.getByRole('button', { name: end, exact: true }).click();
    // The caret belongs behind 'word', so the letter gives 'words'. With the word still selected
    // the line would become 'one s here'.
    await page.keyboard.type('s');
    expect(await linesOf(editor)).toEqual(['one words here']);
  },
);

test('who leaves a comment half written, and presses its button once more, goes on in its field', async () => {
  const { pages } = await share('<p>one word here</p><p>last</p>', 'web');
  const [{ page }] = pages;
  const field = page.getByPlaceholder('Write a comment…');
  // The second round selects the word and asks for a comment again while 'Why' stands in the
  // field. The '?' has to be added behind it, neither in an empty field nor in the note.
  for (const text of ['Why', '?']) {
    await select(pages[0], 'word');
    await pages[0].call('execCommand', 'triggerThreadEditor');
    await field.waitFor();
    await page.keyboard.type(text);
  }
  expect(await field.inputValue()).toBe('Why?');
  await page.keyboard.press('Enter');
  // The same for a correction: 'Why?' becomes 'Why? And', is left by a press on the text, and
  // becomes 'Why? And how?' on the next 'Edit'.
  for (const text of [' And', ' how?']) {
    await page.getByText('last').click();
    await page.getByRole('button', { name: 'Edit' }).click();
    await page.keyboard.type(text);
  }
  expect(await field.inputValue()).toBe('Why? And how?');
  // Shows that none of the typing above went into the note, where 'word' was selected and could
  // have been replaced.
  expect(await linesOf(pages[0])).toEqual(['one word here', 'last']);
});

test('who has a new comment half written can answer another one, and then goes on with it', async () => {
  const { pages } = await share('<p>one word here</p><p>last</p>', 'web');
  const [editor] = pages;
  const { page } = editor;
  const threadId = await comment(editor, 'last', 'Why?');
  await select(editor, 'word');
  await editor.call('execCommand', 'triggerThreadEditor');
  const begun = page.getByPlaceholder('Write a comment…');
  await begun.fill('half');
  // Looked up within the note, as the bar quotes the commented words and has 'last' in it as well.
  await page.locator('#vq-note').getByText('last').click();
  await page.getByPlaceholder('Reply…').fill('So');
  await page.keyboard.press('Enter');
  await page.getByText('So', { exact: true }).waitFor();
  const [thread] = JSON.parse(
    await editor.call('queryCommandValue', 'getThread', JSON.stringify({ threads: [threadId] })),
  );
  expect(thread.comments.map(({ text }: any) => text)).toEqual(['Why?', 'So']);
  // The answer to the other thread has been sent, and the draft on 'word' must have come through
  // that unchanged.
  expect(await begun.inputValue()).toBe('half');
});

test('who leaves comments half written, and presses words whose comments that opens, writes in the text', async () => {
  const { pages } = await share('<p>one word here</p><p>last</p>', 'web');
  const [editor] = pages;
  const { page } = editor;
  const bar = page.getByRole('complementary', { name: 'Comments' });
  // In a window this narrow a press on the text closes the bar, so it has to open anew for the
  // presses below, which gives the drafts in it a chance to take the focus.
  await page.setViewportSize({ width: 600, height: 800 });
  await comment(editor, 'word', 'Why?');
  // Expects a closed bar, opens it by a press on the marked word and types at once. The letter
  // tells where the focus is: it must go to the note, although the bar has fields with drafts.
  const pressWord = async () => {
    await expect.poll(() => bar.count()).toBe(0);
    await page.locator('.vq-comment-text').click();
    await bar.waitFor();
    await page.keyboard.type('Q');
  };
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.keyboard.type(' half');
  await page.getByRole('button', { name: 'Close' }).click();
  await pressWord();
  await select(editor, 'last');
  await editor.call('execCommand', 'triggerThreadEditor');
  // The correction left open above has a field with the same placeholder, so there can be two; the
  // new comment's comes first.
  await page.getByPlaceholder('Write a comment…').first().waitFor();
  await page.keyboard.type('new');
  await page.locator('#vq-note').getByText('last').click();
  await pressWord();
  const written = await bar
    .getByPlaceholder('Write a comment…')
    .evaluateAll(all => all.map((f: any) => f.value));
  // Both drafts are as they were left, without a 'Q' in them. The two letters are looked for in
  // the line next, and counted rather than placed, as the press may land anywhere in the word.
  expect(written).toEqual(['new', 'Why? half']);
  expect((await linesOf(editor))[0].match(/Q/g)).toHaveLength(2);
});

test('what was just said is there to be corrected, and closed comments open again by a press on their words', async () => {
  const { pages } = await share('<p>one word here</p>', 'web');
  const [{ page }] = pages;
  await comment(pages[0], 'word', 'Why?');
  const edit = page.getByRole('button', { name: 'Edit' });
  await edit.click();
  await page.keyboard.type(' And how?');
  await page.keyboard.press('Enter');
  await edit.click();
  // The field must start from the corrected text, not from the 'Why?' that was there at first. The
  // placeholder is matched in part, so it does without the ellipsis.
  expect(await page.getByPlaceholder('Write a comment').inputValue()).toBe('Why? And how?');
  await page.keyboard.press('Escape');
  // Waits for the buttons to be gone before it presses the word. Otherwise the last wait would be
  // met by the bar that had not closed yet.
  const pressClosed = async () => {
    await page.getByRole('button', { name: 'Close' }).click();
    await edit.first().waitFor({ state: 'detached' });
    await page.getByText('word', { exact: true }).click();
    await edit.first().waitFor();
  };
  await pressClosed();
  // The mark of one lies within that of the other, whose words are fewer.
  await comment(pages[0], 'word here', 'And this?');
  // Twice, so that the bar is also closed and opened after it was opened by a press and not by the
  // making of a comment.
  for (let time = 0; time < 2; time++) await pressClosed();
});

test.each(['Send', 'Cancel'])(
  'who corrects a comment on other words goes on in the text after “%s”',
  async end => {
    const { pages } = await share('<p>one word here</p><p>last</p>', 'web');
    const [editor] = pages;
    const { page } = editor;
    await comment(editor, 'word', 'Why?');
    await page.getByText('last').click();
    // The caret is set at the end of a line other than the commented one. That is where writing
    // has to go on, not at the words of the comment.
    await page.keyboard.press('End');
    await page.getByRole('button', { name: 'Edit' }).click();
    await page.locator('textarea:focus').click();
    await page.keyboard.type(' And how?');
    // On a button, letters are for nobody, and least of all for the note.
    await page.keyboard.press('Tab');
    await page.keyboard.type('so');
    // The first click of the two ends the correction and takes the button away; the second falls
    // on whatever is there then. Neither may take the focus from the note, or the '!' is lost.
    await page.getByRole('button', { name: end }).dblclick({ delay: 50 });
    await page.keyboard.type('!');
    expect(await linesOf(editor)).toEqual(['one word here', 'last!']);
  },
);

test('who selects the start of a comment, beyond the edge of its field, writes over it, and then on in the text', async () => {
  const { pages } = await share('<p>one word here</p><p>last</p>', 'web');
  const [{ page }] = pages;
  await comment(pages[0], 'word', 'Why?');
  await page.getByText('last').click();
  await page.keyboard.press('End');
  await page.getByRole('button', { name: 'Edit' }).click();
  const field = page.locator('textarea:focus');
  const { x, y } = (await field.boundingBox())!;
  await field.hover();
  await page.mouse.down();
  // The drag starts in the middle of the field and ends 7 pixels to the left of it, at the height
  // of the first line. Leaving the field must not end the selection or count as a press on the
  // text.
  await page.mouse.move(x - 7, y + 10, { steps: 3 });
  await page.mouse.up();
  await page.keyboard.type('How?');
  // All of 'Why?' was selected and is replaced. A selection that stopped short would leave letters
  // of it in front.
  expect(await field.inputValue()).toBe('How?');
  await page.keyboard.press('Enter');
  await page.keyboard.type('!');
  expect(await linesOf(pages[0])).toEqual(['one word here', 'last!']);
});

test('what was said in another thread can be selected', async () => {
  const { pages } = await share('<p>one word here</p><p>last</p>', 'web');
  const { page } = pages[0];
  await comment(pages[0], 'word', 'Why not today?');
  // The second thread is made so that the first is no longer the newest one when its text is
  // selected.
  await comment(pages[0], 'last', 'How?');
  const said = page.getByText('Why not today?');
  await said.waitFor();
  const { x, y, width, height } = (await said.boundingBox())!;
  await page.mouse.move(x + 1, y + height / 2);
  await page.mouse.down();
  // From one pixel inside the left edge to two inside the right one, with steps between, as a real
  // drag has. A bar that took the pointer for itself on the way would leave the selection short or
  // empty.
  await page.mouse.move(x + width - 2, y + height / 2, { steps: 4 });
  await page.mouse.up();
  expect(await page.evaluate('getSelection().toString()')).toBe('Why not today?');
});

test('nothing lies on the field in which a comment is written', async () => {
  const { pages } = await share(
    '<p>one</p><p>two</p><p>some words that fill nearly a whole line before this end</p>',
    'web',
  );
  const [{ page }] = pages;
  await comment(pages[0], 'one', 'Why?');
  // The spot is far to the right in a long line, so the bar over the selected words comes close to
  // the side where the comments open.
  await page.getByText('some words').dblclick({ position: { x: 540, y: 10 } });
  // The bar over the words comes a moment later than that of the page, which has the button, too.
  const buttons = page.getByRole('button', { name: 'Comment', exact: true });
  await expect.poll(() => buttons.count()).toBe(2);
  await buttons.first().click();
  // The click is the check itself: Playwright clicks only where the element would receive the
  // pointer, and fails after 5 seconds if something else lies on that corner.
  await page.getByPlaceholder('Write a comment…').click({ position: { x: 5, y: 5 }, timeout: 5000 });
});

test('in a narrow window a press on the text takes the comments away', async () => {
  const { pages } = await share(`<p>one word here ${'and more '.repeat(40)}</p>`, 'web');
  const [{ page }] = pages;
  const bar = page.getByRole('complementary', { name: 'Comments' });
  await comment(pages[0], 'word', 'Why?');
  await bar.waitFor();
  await page.getByText('here').click({ position: { x: 300, y: 5 } });
  // In the wide window the bar has room beside the note and must stay. The narrow one below is the
  // counterpart.
  expect(await bar.count()).toBe(1);
  await page.setViewportSize({ width: 600, height: 800 });
  // The note no longer keeps room for them.
  await expect.poll(() => inEditor(pages[0], ({ view }) => view.dom.getBoundingClientRect().right)).toBe(600);
  // Pressed lower down in the wrapped text, away from the commented word in the first line, which
  // would open the comments again.
  await page.getByText('here').click({ position: { x: 200, y: 30 } });
  await expect.poll(() => bar.count()).toBe(0);
  await page.locator('.vq-comment-text').click();
  await bar.waitFor();
});

test('comments that are half written wait until their note is opened again', async () => {
  const { guid, pages } = await share('<p>one word here</p>', 'web');
  const [a] = pages;
  const thread = await comment(a, 'word', 'Why?');
  const reply = a.page.getByPlaceholder('Reply…');
  await reply.click();
  await a.page.keyboard.type('half a reply');
  // Leaves the reply half written and starts a correction in the same thread, so two drafts of
  // different kinds have to be kept apart.
  await a.page.getByRole('button', { name: 'Edit' }).click();
  await a.page.keyboard.type(' And how?');
  // Another note takes the place of the first on the same page, so the fields are gone for good.
  // The first is then set up empty with its guid, and its text and thread come from the room.
  await a.setup('<vq-note><p>another</p></vq-note>', { guid: 'another' });
  await a.setup('', { guid, realtime: {} });
  await expect.poll(() => isInNote(a, thread)).toBe(true);
  await a.call(
    'execCommand',
    'scrollToThreadBlock',
    JSON.stringify({ threadId: thread, notifyClient: true }),
  );
  await expect.poll(() => reply.inputValue()).toBe('half a reply');
  expect(await a.page.getByPlaceholder('Write a comment').inputValue()).toBe('Why? And how?');
});

test('a thread stays on its words, which somebody else makes a heading, and no heading again', async () => {
  const { pages, settled } = await share('<p>one word here</p>', 'web', 'web');
  const [a, b] = pages;
  // B does not hear of the heading when it comments, so its mark is made on a line that A has
  // turned into a block of another type.
  await cutOff(b);
  await select(a, 'word');
  await a.call('execCommand', 'heading', 'h2');
  const crossing = await comment(b, 'word', 'Before B has heard of it');
  await reconnect(b);
  // The second thread is made after the merge, on the heading, so undo has to carry over one
  // thread from before the change and one from after it.
  const threads = [crossing, await comment(b, 'here', 'Later')];
  // 'rest' runs no command and checks the merged state first; undo then makes the heading a plain
  // line, and redo a heading again. The step is given as the message, so a failure says which of
  // the three lost the thread.
  for (const step of ['rest', 'undo', 'redo']) {
    if (step !== 'rest') expect(await a.call('execCommand', step)).toBe('true');
    await settled();
    for (const editor of pages)
      for (const thread of threads)
        await expect.poll(() => isInNote(editor, thread), { message: step }).toBe(true);
  }
});

test('the words that one presses stay where they are until the comments open beside them', async () => {
  const { pages } = await share('<p>one two three four five six seven</p>', 'web', 'web');
  const [a, b] = pages;
  const thread = await comment(a, 'four', 'Why?');
  await expect.poll(() => isInNote(b, thread)).toBe(true);
  const { page } = b;
  const { x, y, width, height } = (await page.getByText('four', { exact: true }).boundingBox())!;
  // A press as a hand does it: held for 80 ms and moved by one pixel. If the text shifted between
  // down and up, the release would fall on other letters, and the press could turn into a
  // selection.
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.waitForTimeout(80);
  await page.mouse.move(x + width / 2 + 1, y + height / 2);
  await page.mouse.up();
  await page.getByRole('complementary', { name: 'Comments' }).waitFor();
  await page.keyboard.type('N');
  // The exact spot in 'four' depends on the font, so 'foNur' and its like are accepted. The
  // letters must all be there still, with one 'N' among them.
  expect(await linesOf(b)).toEqual([expect.stringMatching(/^one two three f\w*N\w* five six seven$/)]);
});

test('who sends an answer, gives up a deletion or resolves a thread by keys writes on', async () => {
  const { pages } = await share('<p>one word here</p><p>last</p>', 'web');
  const [editor] = pages;
  const { page } = editor;
  await comment(editor, 'word', 'Why?');
  const reply = page.getByPlaceholder('Reply…');
  await reply.click();
  await page.keyboard.type('So');
  // The focus is on the button when the answer goes out. It has to return to the field, as the
  // next letters are typed without a click.
  await page.getByRole('button', { name: 'Send' }).press('Enter');
  await page.keyboard.type('more');
  expect(await reply.inputValue()).toBe('more');
  await reply.fill('');
  await page.getByText('last').click();
  await page.keyboard.press('End');
  await page.getByRole('button', { name: 'Delete' }).first().press('Enter');
  // The dialog has taken the focus from the button that opened it. On giving up, it must go to the
  // end of 'last', where the caret was set, and not to that button.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).press('Enter');
  await page.keyboard.type('!');
  await page.getByRole('button', { name: 'Resolve', exact: true }).press('Enter');
  await page.getByRole('button', { name: 'Resolve', exact: true }).waitFor({ state: 'detached' });
  await page.keyboard.type('?');
  // Both signs stand behind 'last' in the order of typing: '!' after the deletion was given up and
  // '?' after the thread was resolved.
  expect(await linesOf(editor)).toEqual(['one word here', 'last!?']);
});

test('who deletes a thread amid an answer to it is rid of both', async () => {
  const { pages } = await share('<p>one word here</p>', 'web');
  const { page } = pages[0];
  await comment(pages[0], 'word', 'Why?');
  const reply = page.getByPlaceholder('Reply…');
  await reply.fill('half');
  await page.getByRole('button', { name: 'Delete' }).first().click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  // A started answer keeps its field in other tests even if the thread is resolved by somebody
  // else. Here the person deletes it, so the draft must not hold the card open.
  await reply.waitFor({ state: 'detached' });
});

test('a thread that was resolved by a slip can be read and opened again', async () => {
  const { pages } = await share('<p>one word here</p>', 'web', 'web');
  const [{ page }, b] = pages;
  await comment(pages[0], 'word', 'Why?');
  await page.getByRole('button', { name: 'Resolve', exact: true }).click();
  await page.getByRole('button', { name: 'Resolve', exact: true }).waitFor({ state: 'detached' });
  // Resolving takes the `open` class off the marked words, and that has to reach the other page
  // before reopening can be seen to bring it back there.
  await b.page.locator('.vq-comment-text.open').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Resolved (1)' }).click();
  await page.getByText('Why?').waitFor();
  await page.getByRole('button', { name: 'Reopen' }).click();
  for (const editor of pages) await editor.page.locator('.vq-comment-text.open').waitFor();
  await page.getByRole('button', { name: 'Resolve', exact: true }).waitFor();
});

test('who presses a commented formula answers the comment, not in the note', async () => {
  const { pages } = await share(`<p>one</p>${formula('a+b')}<p>two</p>`, 'web');
  const [editor] = pages;
  const { page } = editor;
  await selectBlock(editor, 'mathblock');
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
  await page.getByText('one').click();
  // The press on the formula opens its dialog, which competes for the focus with the thread's
  // reply field.
  await page.locator('.katex').click();
  await page.getByRole('dialog').waitFor();
  await page.getByPlaceholder('Reply…').click();
  await page.keyboard.type('Because');
  await page.getByRole('button', { name: 'Send' }).click();
  await page.getByRole('complementary').getByText('Because').waitFor();
  // The letters went to the comment: the two lines are unchanged, and no new one has been begun.
  expect(await linesOf(editor)).toEqual(['one', 'two']);
});

test('a double click resolves one thread, and not the next one, too', async () => {
  const { pages } = await share('<p>one word here</p>', 'web');
  const [{ page }] = pages;
  for (const word of ['one', 'word', 'here']) await comment(pages[0], word, `On ${word}`);
  const resolve = page.getByRole('button', { name: 'Resolve', exact: true });
  await expect.poll(() => resolve.count()).toBe(3);
  // The first click takes its card out of the list, and the next card's button can move under the
  // pointer. The second click, 50 ms long like the first, must not count for that one.
  await resolve.first().dblclick({ delay: 50 });
  // 'Resolved (2)' would mean that the double click had closed two of the three threads.
  expect(await page.getByRole('button', { name: /^Resolved/ }).textContent()).toBe('Resolved (1)');
});

test('a resolved thread whose words are gone can still be read after one has tried to open it again', async () => {
  const { pages } = await share('<p>one word here</p>', 'web');
  const [{ page }] = pages;
  await comment(pages[0], 'word', 'Why?');
  await page.getByRole('button', { name: 'Resolve', exact: true }).click();
  await page.getByRole('button', { name: 'Resolved (1)' }).click();
  await select(pages[0], 'word');
  await page.keyboard.press('Backspace');
  await page.getByRole('button', { name: 'Reopen' }).click();
  // Reopening needs words to put the thread on. As they have been deleted, the person is told so,
  // and the thread stays among the resolved ones, where it can be read.
  await page.getByText('the original content has been deleted').waitFor();
  await page.getByRole('button', { name: 'Resolved (1)' }).waitFor();
  expect(await page.getByText('Why?').isVisible()).toBe(true);
});

test('a press on the words that a comment quotes leads back to them, wherever one has scrolled, also amid an answer', async () => {
  const { pages } = await share(`${'<p>a line</p>'.repeat(100)}<p>one word here</p>`, 'web');
  const [{ page }] = pages;
  await comment(pages[0], 'word', 'Why?');
  const quote = page.getByRole('complementary', { name: 'Comments' }).getByRole('button', { name: 'word' });
  const reply = page.getByPlaceholder('Reply…');
  // Three rounds: one without an answer, one that begins it and one that goes on with it. The last
  // types without a click, so the press on the quote must leave the focus in the field.
  for (const text of ['', 'half ', 'an answer']) {
    if (text === 'half ') await reply.click();
    await page.keyboard.type(text);
    await quote.click();
    await expect.poll(() => page.evaluate(() => window.scrollY)).toBeGreaterThan(1000);
    // Back to the top, so that the next round has to scroll again and does not pass on the
    // position of the last.
    await page.evaluate(() => scrollTo(0, 0));
  }
  expect(await reply.inputValue()).toBe('half an answer');
});

test('who answers a thread that somebody else has resolved meanwhile writes on in the text', async () => {
  const { pages } = await share('<p>one word here</p><p>last</p>', 'web', 'web');
  const [a, b] = pages;
  const { page } = a;
  const threadId = await comment(b, 'word', 'Why?');
  // This press opens the thread and also leaves the caret within 'word', which is where the
  // writing has to go on at the end.
  await page.getByText('word').click();
  const reply = page.getByPlaceholder('Reply…');
  await reply.click();
  await page.keyboard.type('half');
  await b.call('execCommand', 'resolveThread', JSON.stringify({ threadId }));
  // So long the bar takes to follow.
  await page.waitForTimeout(700);
  // Enter sends the answer to a thread that was kept in the bar merely for its draft. With that
  // gone the field goes too, and the focus needs a new place.
  await page.keyboard.press('Enter');
  await page.keyboard.type('more');
  expect(await reply.count()).toBe(0);
  // 'more' stands somewhere within 'word', depending on where the press fell, as in 'womorerd'.
  await expect.poll(() => linesOf(a)).toEqual([expect.stringMatching(/^one \w*more\w* here$/), 'last']);
});

test('who has only read a long note so far reads on after its comments, and corrects one and writes on beside its words', async () => {
  const lines = Array.from({ length: 120 }, (_, i) => `<p>line ${i} of many</p>`);
  const { guid, pages, settled } = await share(lines.join(''), 'web');
  const [editor] = pages;
  const { page } = editor;
  const thread = await comment(editor, 'line 70', 'Why?');
  await settled();
  // Another note in between and a fresh start make sure that nobody has set a caret in the long
  // note since it was opened.
  await editor.setup('<vq-note><p>another</p></vq-note>', { guid: 'another' });
  await editor.setup('', { guid, realtime: {} });
  await expect.poll(() => isInNote(editor, thread)).toBe(true);
  const before = await linesOf(editor);
  const scrollY = () => page.evaluate(() => window.scrollY);
  await page.evaluate(() => scrollTo(0, 1500));
  await editor.call('execCommand', 'triggerThreadEditor');
  await page.getByRole('button', { name: 'Close' }).click();
  // In a note that has merely been read, Space must scroll the page as in a browser. If closing
  // the comments had put the focus into the text, it would write a blank there.
  await page.keyboard.press('Space');
  await expect.poll(scrollY).toBeGreaterThan(1500);
  expect(await linesOf(editor)).toEqual(before);
  await editor.call('execCommand', 'triggerThreadEditor');
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.keyboard.type(' And how?');
  await page.keyboard.press('Enter');
  await page.keyboard.type('!');
  expect(await linesOf(editor)).toEqual(before.with(70, 'line 70! of many'));
  // Focus without a caret could have thrown the page back to the top of the note.
  expect(await scrollY()).toBeGreaterThan(1000);
});

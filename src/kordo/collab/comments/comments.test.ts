/*
 * Runs comments end to end: real commands on a shared note, with the host replaced by a spy.
 * openNote sets the module's `view` and `delegator`, and the helpers read both at the moment of
 * the call, so a test can put another client's view in place. Further clients come from openShared
 * and hear of changes through `meet` or updates passed on by hand. Many expectations are polled,
 * since quotes and places are put right after the change that calls for it. Positions are
 * ProseMirror's: the text of a first line starts at 1.
 */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applyUpdate, encodeStateAsUpdate, snapshot } from 'yjs';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { asLock, writeBlocksAnew } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import { setCommentYSelectionData, setNoteInformation } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { block, p, schema, shape } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { lockSelection, restoreText, unlockSelection } from '../../crypt/lockedText';
import { changeNotice } from '../../note/changes/changeNotice';
import { changesPlugin } from '../../note/changes/changesPlugin';
import { type Client, closeAll, openShared, started, synchronize } from '../testing/testClients';
import { annotationConverter } from './AnnotationConverter';
import { commentManager } from './CommentManager';
import { addCommentMark, QuoteIsGone } from './commentAnchors';
import { encodeQuote } from './commentCodecs';
import { commentCommands } from './commentCommands';
import { commentingDelegator } from './commentDocument';
import { commentPlugin } from './commentPlugin';
import { getThreadIdsAtSelection } from './commentSelection';
import { bindingOf, decodeRange } from './rangePositions';
import type { ThreadInfo } from './threadRecords';

// Vitest lifts this call above the imports, so every module under test gets the spy and the calls
// to the host can be looked up.
vi.mock('../../base/host/hostNotifier', () => ({ HostNotifier: { send: vi.fn() } }));

let view: ReturnType<typeof openShared>['view'];
let delegator: commentingDelegator;

function setUser(userID: string) {
  dispatchToStore({ type: 'SET_USER_STATE', payload: { userID } } as never);
  Object.assign(editorStore.getState().user, { userID });
}

/**
 * The note information goes to the store before the editor opens: commentPlugin asks whether the
 * note is shared when its view is made, and returns an empty view if it isn't.
 */
async function openNote(...blocks: Node[]) {
  delegator = new commentingDelegator({ guid: 'g', shard: 0, userId: 7 });
  standingNote();
  dispatchToStore(
    setNoteInformation({ guid: 'g', editable: true, realtime: { commentingDelegator: delegator } }),
  );
  setUser('7');
  // The listener looks up `view` when it is called, so it serves the one that is open then. It
  // stands in for the host's link between the comment document and the editor.
  delegator.registerUpdateListner((update, guid, origin) => {
    view.someProp('onCommentYDocUpdate', handle => handle(view, update, guid, origin));
  });
  ({ view } = openShared(blocks, [commentPlugin(), changesPlugin()]));
  await started();
}

beforeEach(() => vi.mocked(HostNotifier.send).mockClear());
afterEach(() => {
  closeAll();
  // Each test thus leaves the store without a shared note behind.
  dispatchToStore(setNoteInformation({ realtime: null }));
});

const names = commentCommands as Record<string, any>;
/**
 * Gives back what the command returns. The state is read on each call, so a second command sees
 * what the first has done.
 */
const run = (name: string, value?: unknown) =>
  names[name].execCommand({ name, value, state: view.state, dispatch: view.dispatch, view });
const ask = (name: string, value?: unknown) =>
  names[name].queryCommandValue({ name, value, state: view.state, dispatch: view.dispatch, view });
const threads = (type: string, more = {}): ThreadInfo[] =>
  ask('getThreadList', { type: [type], ...more })[type];
const select = (from: number, to: number) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
/**
 * Lists one entry for each mark on each piece of text, such as `two:0`. Pieces that other marks
 * cut apart are listed one by one, and a node without text appears as `lock`.
 */
const marks = () => {
  const found: string[] = [];
  view.state.doc.descendants(node => {
    for (const { type, attrs } of node.marks)
      if (type.name === 'comment') found.push(`${node.text ?? 'lock'}:${attrs.status}`);
  });
  return found;
};

test('a thread on text marks it, takes replies up to the limit, and follows its states', async () => {
  await openNote(p('one two three'));
  // The italic covers the whole line, to show at the end that deleting a thread removes its own
  // mark and no other.
  view.dispatch(view.state.tr.addMark(1, 14, view.state.schema.marks.italic.create()));
  select(5, 8);
  const anchor = ask('ySelection');
  expect(anchor.quote).toEqual({ type: 'text', text: 'two' });
  // The later place is written first, so that 8 still holds. `fold` grows the word right behind
  // the anchor and must stay out of the thread; `now ` moves all of it by four.
  view.dispatch(view.state.tr.insertText('fold', 8).insertText('now ', 1));
  // Without words and without a mention there is no comment to make. A mention alone is enough.
  expect(run('addThread', { ...anchor })).toBe(false);
  expect(run('addThread', { ...anchor, atMentionUsers: [{ userId: '12' }] })).toBe(true);
  expect(marks()).toEqual(['two:0']);
  expect(shape(view)).toBe('p(now one |twofold three)');
  expect(HostNotifier.send).toHaveBeenCalledWith('commentAtMentions', { mentions: [{ userId: 12 }] });
  const [{ guid, comments }] = threads('undeleted');
  expect(comments![0].mentions).toMatchObject([{ userId: 12, nickname: '澜屿用户' }]);

  // The first comment counts, too: with 49 replies there are 50, and the next is refused.
  for (let i = 1; i < 50; i++) expect(run('replyThread', { threadId: guid, text: `${i}` })).toBe(true);
  expect(run('replyThread', { threadId: guid, text: 'too many' })).toBe(false);
  // It may be on its way, with comments that a list made here would replace.
  expect(run('replyThread', { threadId: crypto.randomUUID(), text: 'early' })).toBe(false);
  const reply = threads('undeleted')[0].comments![3].guid;
  // Deleting one makes room for another.
  expect(run('deleteComment', { threadId: guid, commentId: reply })).toBe(true);
  expect(run('replyThread', { threadId: guid, text: 'again' })).toBe(true);
  // The limit shortens the list of comments, while the count still tells of all 50.
  expect(threads('unresolved', { commentLimit: 1 })[0]).toMatchObject({ commentCount: 50 });
  expect(threads('unresolved', { commentLimit: 1 })[0].comments).toHaveLength(1);

  run('resolveThread', { threadId: guid });
  expect(marks()).toEqual(['two:1']);
  expect([threads('undeleted').length, threads('unresolved').length]).toEqual([1, 0]);
  run('reOpenThread', { threadId: guid });
  expect(marks()).toEqual(['two:0']);
  // The first comment has the guid of its thread, and deleting it deletes the whole thread.
  expect(run('deleteComment', { threadId: guid, commentId: guid })).toBe(true);
  // Somebody may have it open still.
  for (const name of ['replyThread', 'editComment', 'resolveThread'])
    expect([name, run(name, { threadId: guid, commentId: guid, text: 'late' })]).toEqual([name, false]);
  expect(marks()).toEqual([]);
  expect(view.state.doc.toString()).toBe('doc(p(italic("now one twofold three")))');
  // The thread is still known as deleted after its mark has left the text.
  expect(ask('threadState', { threadId: guid })).toEqual({ status: 2, quoteInNote: false });
  expect(threads('undeleted')).toEqual([]);
});

test('the host is told to save what is only said, too', async () => {
  await openNote(p('one'));
  select(1, 4);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  const [{ guid: threadId }] = threads('undeleted');
  const isTold = (name: string, value: object) => {
    // What earlier changes have left waiting is sent and forgotten first, or it would be taken for
    // news of this command. The second flush sends what the command itself has caused.
    changeNotice.flush();
    vi.mocked(HostNotifier.send).mockClear();
    expect(run(name, { threadId, ...value })).toBe(true);
    changeNotice.flush();
    return vi.mocked(HostNotifier.send).mock.calls.some(([told]) => told === 'contentChanged');
  };
  expect(isTold('replyThread', { text: 'Because.' })).toBe(true);
  // Index 0 is the comment that opened the thread, so the reply is at 1.
  const commentId = threads('undeleted')[0].comments![1].guid;
  expect(isTold('editComment', { commentId, text: 'Because of you.' })).toBe(true);
  expect(isTold('deleteComment', { commentId })).toBe(true);
});

test('who may only read a note changes no comment, and writes nothing when somebody else does', async () => {
  await openNote(p('one two'));
  select(1, 4);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  const [{ guid: threadId }] = threads('undeleted');
  // The store and the view are both told, since the commands and the editor may each look at their
  // own.
  dispatchToStore(setNoteInformation({ editable: false }));
  view.setProps({ editable: () => false });
  // The thread's guid is also that of its first comment, so the same value suits commands on
  // threads and on comments.
  const value = { threadId, commentId: threadId, text: 'no' };
  for (const name of [
    'replyThread',
    'editComment',
    'resolveThread',
    'reOpenThread',
    'deleteThread',
    'deleteComment',
  ])
    expect([name, run(name, value)]).toEqual([name, false]);
  expect(threads('undeleted')).toMatchObject([{ status: 0, comments: [{ text: 'Why?' }] }]);

  // The spy hears of each write to the note's document. The mark has to change on the screen
  // without one, or a reader would send edits to others.
  const written = vi.fn();
  bindingOf(view.state)!.doc.on('update', written);
  delegator.updateThread({ guid: threadId, status: 2 });
  expect(marks()).toEqual(['one:2']);
  expect(written).not.toHaveBeenCalled();
});

test('who may only read a note shows a thread on what others make of its block, and writes nothing', async () => {
  // The line takes 0–5, the list starts at 5 and its item at 6. The item gets selected, but the
  // thread goes to the list.
  await openNote(p('one'), block('ul', block('li', p('two'))));
  commentOn(6);
  const [{ guid }] = threads('undeleted');
  const { doc } = bindingOf(view.state)!;
  // From here there are three clients. The first has made the thread, the writer changes the list,
  // and the reader takes the place of `view`, so the helpers look at that one.
  const writer = openShared();
  ({ view } = openShared([], [commentPlugin()]));
  view.setProps({ editable: () => false });
  await started();
  const reader = bindingOf(view.state)!.doc;
  // Writer and reader start from the same document, so the writer's next update fits the reader's.
  for (const other of [writer.doc, reader]) applyUpdate(other, encodeStateAsUpdate(doc), 'REMOTE');
  expect(commentedBlocks()).toBe('ul');
  const { range } = delegator.getThread(guid)!;
  writer.view.dispatch(writer.view.state.tr.setNodeMarkup(5, schema.nodes.ol));
  applyUpdate(reader, encodeStateAsUpdate(writer.doc), 'REMOTE');
  await started();
  expect(commentedBlocks()).toBe('ol');
  // Others would have learnt the new place of the block here. The range staying equal shows that
  // the reader wrote none.
  expect(delegator.getThread(guid)!.range).toEqual(range);
});

test('what one has locked can’t be read in a comment on it, until that is undone', async () => {
  await openNote(p('one two three'));
  const quotes = () => threads('undeleted').map(({ quote }) => quote);
  // One thread is on the whole line and two are on `two`, which stands at 5–8. The last is deleted
  // below, and its quote must be hidden all the same.
  for (const [from, to] of [
    [1, 14],
    [5, 8],
    [5, 8],
  ]) {
    select(from, to);
    run('addThread', { ...ask('ySelection'), text: 'Why?' });
  }
  const { guid } = threads('undeleted')[2];
  run('deleteThread', { threadId: guid });
  const lock = view.state.schema.nodes.crypt.create({ ciphertext: 'x1' });
  // asLock marks the change as a lock of one's own, and asUndoStep lets the undo below take back
  // just this.
  view.dispatch(asLock(asUndoStep(view.state.tr.replaceWith(5, 8, lock))));
  // The plugin looks for locked words in a microtask after the change, so the quotes are polled.
  await expect.poll(quotes).toEqual(['one ****** three', '******']);
  expect(ask('getThread', { threads: [guid] })).toMatchObject([{ quote: '******' }]);
  const { undoManager } = pluginKeys.yUndo.getState(view.state)!;
  undoManager.undo();
  await expect.poll(quotes).toEqual(['one two three', 'two']);
  undoManager.redo();
  await expect.poll(quotes).toEqual(['one ****** three', '******']);
});

test('what is locked of the second line can’t be read in a comment on both', async () => {
  await openNote(p('one'), p('two'));
  // The selection runs from the first line into the second, where `two` stands at 6–9. Once that
  // is a lock, what is left of the quote is the first line, without stars for the second.
  select(1, 9);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  const lock = view.state.schema.nodes.crypt.create({ ciphertext: 'x1' });
  view.dispatch(asLock(asUndoStep(view.state.tr.replaceWith(6, 9, lock))));
  await expect.poll(() => threads('undeleted').map(({ quote }) => quote)).toEqual(['one']);
});

test('comments stay on words that are locked, and on those that are unlocked for good, unless they were deleted', async () => {
  await openNote(p('one two three'));
  for (const [from, to] of [
    [1, 14],
    [5, 8],
    [5, 8],
  ]) {
    select(from, to);
    run('addThread', { ...ask('ySelection'), text: 'Why?' });
  }
  // The second thread is resolved and the third is deleted later, so one of each state goes
  // through the lock.
  run('resolveThread', { threadId: threads('undeleted')[1].guid });
  select(5, 8);
  expect(await lockSelection(view, 'pass', '')).toBe(true);
  await expect.poll(() => threads('undeleted').map(({ quote }) => quote)).toContain('******');
  const { undoManager } = pluginKeys.yUndo.getState(view.state)!;
  // Going back and forth once must leave the threads where they are before anything else is tried.
  for (const step of ['undo', 'redo'] as const) undoManager[step]();
  const { guid } = threads('undeleted')[2];
  expect(ask('threadState', { threadId: guid })).toEqual({ status: 0, quoteInNote: true });
  // A press selects the lock.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 5)));
  expect(getThreadIdsAtSelection(view.state)).toEqual([guid]);
  run('deleteThread', { threadId: guid });
  // The lock carries two marks, one of the open thread on the line and one of the resolved thread.
  // The deleted thread has none left.
  expect(marks()).toEqual(['one :0', 'lock:0', 'lock:1', ' three:0']);
  // A lock is a single node, one position wide, so 5–6 covers it.
  select(5, 6);
  expect(await unlockSelection(view, 'pass', restoreText)).toBe(true);
  await expect.poll(marks).toEqual(['one :0', 'two:0', 'two:1', ' three:0']);
  expect(threads('undeleted').map(({ quote }) => quote)).toEqual(['one two three', 'two']);
});

test('what somebody else has locked can’t be read in a comment either that was written meanwhile', async () => {
  const lines = ['pin 1234', 'pin 1234 here', '1234', 'plan'];
  const list = block('ul', block('li', p('a pin')));
  await openNote(...lines.map(line => p(line)), block('callout', p('pin 1234')), list);
  // Gathers where each text starts and ends: four lines, then the text in the callout, then that
  // in the list.
  const places: [from: number, to: number][] = [];
  view.state.doc.descendants((node, pos) => {
    if (node.isText) places.push([pos, pos + node.nodeSize]);
  });
  // Two opening tokens stand before the text, that of the line and that of the callout, so the
  // callout itself starts two places earlier. For the list, the same step leads to the item.
  const boxAt = places[4][0] - 2;
  const comment = (selected: unknown) => run('addThread', { ...(selected as object), text: 'Why?' });
  // All anchors are taken before any thread is made, and three of them are used a second time
  // after the lock.
  const selected = places.slice(0, 4).map(([from, to]) => {
    select(from, to);
    return ask('ySelection');
  });
  for (const at of [boxAt, places[5][0] - 2]) {
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, at)));
    selected.push(ask('ySelection'));
  }
  selected.forEach(comment);
  const other = openShared();
  const { doc } = bindingOf(view.state)!;
  applyUpdate(other.doc, encodeStateAsUpdate(doc), 'REMOTE');
  const { tr } = other.view.state;
  const { crypt } = tr.doc.type.schema.nodes;
  // The walk goes over the document as it was before the replacements, while `tr` shifts with each
  // of them. Mapping brings every place up to date before it is used.
  tr.doc.descendants((node, pos) => {
    const at = node.text?.indexOf('1234') ?? -1;
    const [from, to] = [pos + at, pos + at + 4].map(place => tr.mapping.map(place));
    if (at >= 0) tr.replaceWith(from, to, crypt.create({ ciphertext: `x${pos}` }));
  });
  // What is only deleted is still quoted.
  other.view.dispatch(tr.delete(tr.mapping.map(places[3][0]), tr.mapping.map(places[3][1])));
  applyUpdate(doc, encodeStateAsUpdate(other.doc), 'REMOTE');
  const quotes = () => threads('undeleted').map(({ quote }) => quote);
  // A lock at the end of the commented words drops out of the quote, one in the middle becomes
  // stars, and one that is all of them is shown as stars, too. The list item never had a quote of
  // its own.
  const readable = ['pin ', 'pin ****** here', '******', 'plan', 'pin ******', '未知模块'];
  await expect.poll(quotes).toEqual(readable);
  // These were begun before the lock.
  for (const at of [0, 1, 4]) comment(selected[at]);
  // The anchors still point at the words as they were, and their quotes hold the readable text.
  // The new threads must not bring it back.
  expect(quotes()).toEqual([...readable, 'pin ', 'pin ****** here', 'pin ******']);
});

test('a comment that was begun on words which are locked by now is on the lock, and on the words once that is undone', async () => {
  await openNote(p('pin 1234 here'));
  // The word `1234` stands at 5–9. The anchors cover just that, the line up to its end, and the
  // part from `34` onwards, which begins inside the word.
  const begun = [
    [5, 9],
    [1, 9],
    [7, 14],
  ].map(([from, to]) => {
    select(from, to);
    return ask('ySelection');
  });
  // The store holds an anchor while its comment is being written. Its quote is shown as well, so
  // it has to be hidden and brought back with the others.
  dispatchToStore(setCommentYSelectionData(begun[1]));
  const quoteShown = () => editorStore.getState().commentNavBar.ySelection!.quote.text;
  select(5, 9);
  expect(await lockSelection(view, 'pass', '')).toBe(true);
  await expect.poll(quoteShown).toBe('pin ******');
  // What is made of the line since is taken back first.
  view.dispatch(asUndoStep(view.state.tr.setNodeMarkup(0, schema.nodes.h)));
  for (const selected of begun) expect(run('addThread', { ...selected, text: 'Why?' })).toBe(true);
  const quotes = () => threads('undeleted').map(({ quote }) => quote);
  // The third thread began in the middle of the word. A lock can't be covered in part, so the
  // thread has all of it, and after the undo the whole word.
  expect(quotes()).toEqual(['******', 'pin ******', '****** here']);
  const { undoManager } = pluginKeys.yUndo.getState(view.state)!;
  // The first undo takes back the heading and leaves the lock, the second takes back the lock.
  undoManager.undo();
  expect(marks().filter(mark => mark === 'lock:0')).toHaveLength(3);
  undoManager.undo();
  expect(marks().filter(mark => mark === '1234:0')).toHaveLength(3);
  await expect.poll(quotes).toEqual(['1234', 'pin 1234', '1234 here']);
  expect(quoteShown()).toBe('pin 1234');
  dispatchToStore(setCommentYSelectionData(null));
});

/** Both hear of what the other has done. */
const meet = (other: Client) => synchronize({ doc: bindingOf(view.state)!.doc, view, outbox: [] }, other);

test('comments that were begun, or made unheard, on words which were locked and unlocked for good meanwhile are on them', async () => {
  await openNote(p('pin 1234 here'));
  const other = openShared();
  await started();
  meet(other);
  // This client hasn't heard of the lock yet. The mark is made without a thread behind it, and its
  // id appears nowhere in the comment document.
  other.view.dispatch(addCommentMark(other.view.state.tr, 5, 9, { id: 'unheard', status: 0 }));
  // Only `23` is selected, the middle of the word that gets locked as a whole.
  select(6, 8);
  const begun = ask('ySelection');
  select(5, 9);
  expect(await lockSelection(view, 'pass', '')).toBe(true);
  select(5, 6);
  expect(await unlockSelection(view, 'pass', restoreText)).toBe(true);
  expect(run('addThread', { ...begun, text: 'Why?' })).toBe(true);
  expect(marks()).toEqual(['23:0']);
  meet(other);
  // The mark made unheard covers all four characters, and the thread on `23` cuts it into three
  // pieces. It is listed with status 2, since no thread answers to its id.
  const unlocked = ['1:2', '23:0', '23:2', '4:2'];
  expect(marks().sort()).toEqual(unlocked);
  const { undoManager } = pluginKeys.yUndo.getState(view.state)!;
  undoManager.undo();
  // With the unlocking taken back, one lock stands for the whole word and carries both marks.
  expect(marks().sort()).toEqual(['lock:0', 'lock:2']);
  undoManager.redo();
  expect(marks().sort()).toEqual(unlocked);
  // These undo the unlocking and then the lock, so the words are there as they were before either.
  // The marks must be the same as on the words unlocked for good.
  for (let step = 0; step < 2; step++) undoManager.undo();
  expect(marks().sort()).toEqual(unlocked);
});

test('a comment on a word stays on that alone when a lock on more is undone', async () => {
  await openNote(p('one two'));
  const other = openShared();
  await started();
  meet(other);
  // The second line comes from the other client, so it is no part of what this one can undo.
  other.view.dispatch(other.view.state.tr.insert(9, p('four')));
  meet(other);
  select(5, 8);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  view.dispatch(asUndoStep(view.state.tr.insertText(' three', 8)));
  // The lines are now `one two three` at 1–14 and `four` at 16–20, so the lock takes in the end of
  // both.
  select(1, 20);
  expect(await lockSelection(view, 'pass', '')).toBe(true);
  expect(marks()).toEqual(['lock:0']);
  pluginKeys.yUndo.getState(view.state)!.undoManager.undo();
  expect(shape(view)).toContain('four');
  // The lock held the thread as a whole. Taken back, it has to leave the thread on `two` and not
  // on all that was locked.
  expect(marks()).toEqual(['two:0']);
});

test('a comment that is made while somebody locks a word anew, which they had unlocked for good, is on the lock', async () => {
  await openNote(p('pin 1234'));
  const other = openShared();
  await started();
  const lock = async () => {
    select(5, 9);
    expect(await lockSelection(view, 'pass', '')).toBe(true);
  };
  await lock();
  select(5, 6);
  expect(await unlockSelection(view, 'pass', restoreText)).toBe(true);
  meet(other);
  // The other client knows the word as unlocked and marks it there, while the second lock is made
  // without its knowledge.
  other.view.dispatch(addCommentMark(other.view.state.tr, 5, 9, { id: 'unheard', status: 0 }));
  await lock();
  meet(other);
  // One mark on one lock: the comment has found its way from the words to the lock that has
  // replaced them.
  expect(marks()).toEqual(['lock:2']);
});

test('a comment on words beside a lock isn’t on that, though another is on both', async () => {
  await openNote(p('1234 pin'));
  const other = openShared();
  await started();
  const comment = (from: number, to: number) => {
    select(from, to);
    run('addThread', { ...ask('ySelection'), text: 'Why?' });
    meet(other);
  };
  comment(1, 9);
  select(1, 5);
  expect(await lockSelection(view, 'pass', '')).toBe(true);
  meet(other);
  // The lock takes one position, so ` pin` is at 2–6 now. The lock must end up with the first
  // thread alone, and the text with both.
  comment(2, 6);
  expect(marks()).toEqual(['lock:0', ' pin:0', ' pin:0']);
});

test('what somebody has locked can’t be read in a comment either though they have unlocked another text meanwhile', async () => {
  const lock = (text: string) => schema.nodes.crypt.create({ ciphertext: text });
  await openNote(p('pin 1234'), p('old ', lock('x1')));
  const other = openShared();
  await started();
  meet(other);
  select(5, 9);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  const { tr } = other.view.state;
  // The later place is replaced first, so that 5–9 still fits. One transaction both unlocks the
  // old text and locks the new one, which must not be mistaken for a plain unlocking.
  other.view.dispatch(tr.replaceWith(15, 16, schema.text('words')).replaceWith(5, 9, lock('x2')));
  meet(other);
  await expect.poll(() => threads('undeleted').map(({ quote }) => quote)).toEqual(['******']);
});

test.each(['note', 'comments'])(
  'a comment that another has made on what one has locked is on the lock, and quotes nothing of it, if the %s tell of it first',
  async what => {
    await openNote(p('pin 1234 here'));
    const other = openShared();
    await started();
    meet(other);
    const guid = crypto.randomUUID();
    other.view.dispatch(addCommentMark(other.view.state.tr, 5, 9, { id: guid, status: 0 }));
    select(5, 9);
    expect(await lockSelection(view, 'pass', '')).toBe(true);
    // Stands for the comment as the other client would send it. Its guid is the id of the mark
    // that was made above.
    const first = { guid, threadGuid: guid, author: 7, text: 'Why?', status: 0, createTime: 1, version: 1 };
    // The mark in the note and the thread in the comment document travel apart, and either can
    // arrive first. The loop tells of them in both orders.
    const tell = [() => meet(other), () => delegator.newThread(first, [], encodeQuote('text', '1234'))];
    for (const step of what === 'note' ? tell : tell.reverse()) {
      step();
      await started();
    }
    const quotes = () => threads('undeleted').map(({ quote }) => quote);
    await expect.poll(quotes).toEqual(['******']);
    expect(marks()).toEqual(['lock:0']);
    select(5, 6);
    expect(await unlockSelection(view, 'pass', restoreText)).toBe(true);
    // Unlocking gives the words back to the quote, also when this page heard of the thread after
    // the lock.
    await expect.poll(quotes).toEqual(['1234']);
    expect(marks()).toEqual(['1234:0']);
  },
);

test('a comment that another has made on a box quotes nothing of what one has locked in it before that was heard', async () => {
  await openNote(block('callout', p('pin 1234')));
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
  const { range, quote } = ask('ySelection');
  // The callout and its line open before the text, which therefore starts at 2, and `1234` is at
  // 6–10.
  select(6, 10);
  expect(await lockSelection(view, 'pass', '')).toBe(true);
  const guid = crypto.randomUUID();
  const first = { guid, threadGuid: guid, author: 7, text: 'Why?', status: 0, createTime: 1, version: 1 };
  // The range holds two parts, each led by its length. A thread on a block needs the first alone,
  // so the slice takes the length and the bytes it counts. The quote is from before the lock.
  delegator.newThread(first, range.slice(0, 1 + range[0]), encodeQuote(quote.type, quote.text));
  await expect.poll(() => threads('undeleted').map(({ quote }) => quote)).toEqual(['pin ******']);
});

test('a copy of a locked word that is unlocked for good leaves the comment to the other, and has it if it is the only one', async () => {
  await openNote(p('pin 1234 here'), p('end '));
  select(5, 9);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  select(5, 9);
  expect(await lockSelection(view, 'pass', '')).toBe(true);
  // The copy is made without marks, as a lock that knows nothing of the thread.
  const copy = view.state.doc.nodeAt(5)!.mark([]);
  const unlockLast = async () => {
    // One token closes the last line, so this is the end of its text.
    const end = view.state.doc.content.size - 1;
    view.dispatch(view.state.tr.insert(end, copy));
    select(end, end + 1);
    expect(await unlockSelection(view, 'pass', restoreText)).toBe(true);
  };
  await unlockLast();
  // The thread still has its own lock in the first line, and so the unlocked copy gets nothing.
  expect(marks()).toEqual(['lock:0']);
  expect(threads('undeleted').map(({ quote }) => quote)).toEqual(['******']);
  // With the first lock gone, the next copy is the only place left where the thread can go.
  view.dispatch(view.state.tr.delete(5, 6));
  await unlockLast();
  expect(marks()).toEqual(['1234:0']);
});

// Each row gives what has happened to the line meanwhile, a function that builds it, the marks
// that are expected and the quote.
test.each([
  ['changed elsewhere', () => p('new pin 1234 here'), ['1234:0'], '1234'],
  ['locked', () => p('pin ', schema.nodes.crypt.create({ ciphertext: 'x1' }), ' here'), ['lock:0'], '******'],
])(
  'a comment that was made in an older save stays on its words, which another has %s',
  async (_what, lineNow, marked, quote) => {
    await openNote(p(''));
    const [old, now] = [[p('pin 1234 here')], [lineNow()]];
    // Both orders are run, because the clients' numbers must not decide which of the two versions
    // is the one that stays.
    for (const [older, newer] of [
      [1, 2],
      [2, 1],
    ]) {
      closeAll();
      const other = openShared(now, [commentPlugin()], newer, now, old);
      ({ view } = openShared(old, [commentPlugin()], older, old));
      await started();
      select(5, 9);
      run('addThread', { ...ask('ySelection'), text: 'Why?' });
      meet(other);
      // The first meeting brings the comment to the other client, joining makes one version of the
      // two, and the second meeting brings the result back.
      expect(pluginKeys.ySync.getState(other.view.state)!.binding!.joinVersions()).toBe(true);
      meet(other);
      await expect.poll(marks).toEqual(marked);
      await expect.poll(() => threads('undeleted').at(-1)!.quote).toBe(quote);
    }
  },
);

test('a locked word that is selected alone takes no comment, which nobody would find', async () => {
  await openNote(p('pin ', schema.nodes.crypt.create({ ciphertext: 'x1' })));
  // The text `pin ` takes 1–5, so the lock is the node at 5.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 5)));
  expect(ask('ySelection')).toBeNull();
});

test('a thread on a block stays with it when it moves', async () => {
  await openNote(p('one'), block('callout', p('in')), p('two'), p('3'));
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 5)));
  expect(run('addThread', { ...ask('ySelection'), text: 'about it' })).toBe(true);
  const [{ guid, quoteType, quote }] = threads('undeleted');
  expect([quoteType, quote]).toEqual(['callout', 'in']);
  expect(getThreadIdsAtSelection(view.state)).toEqual([guid]);
  // Every client finds the anchor by its length.
  const anchor = [...delegator.getThread(guid)!.range!];
  // The selection gives two parts, but the stored range must hold one: its first number is the
  // count of what follows it.
  expect(anchor).toHaveLength(1 + anchor[0]);
  const { tr } = view.state;
  const callout = tr.doc.child(1);
  // The copy goes in at the end before the callout at 5 is taken out, so 5 still fits. The block
  // is written anew, and its old anchor loses what it pointed at.
  view.dispatch(writeBlocksAnew(tr.insert(tr.doc.content.size, callout).delete(5, 5 + callout.nodeSize)));
  // Another page knows the block by the thread's anchors alone.
  const other = openShared();
  await started();
  applyUpdate(other.doc, encodeStateAsUpdate(bindingOf(view.state)!.doc), 'REMOTE');
  // The lines before it are 5, 5 and 3 long, which puts the callout at 13. The first anchor is the
  // one learnt after the move; the second is the earlier one, now displaced.
  expect(decodeRange(other.view.state, delegator.getThread(guid)!.range)).toMatchObject([
    { absolutePosition: 13, displacement: false },
    { displacement: true },
  ]);
  expect(view.state.doc.child(3).attrs.comment).toEqual([{ id: guid, info: { resolved: false } }]);
  run('resolveThread', { threadId: guid });
  expect(view.state.doc.child(3).attrs.comment).toEqual([{ id: guid, info: { resolved: true } }]);
  // A resolved thread stays on its block but isn't found at the selection, where open ones alone
  // are meant.
  expect(getThreadIdsAtSelection(view.state)).toEqual([]);
  expect(ask('threadState', { threadId: guid })).toEqual({ status: 1, quoteInNote: true });
});

/**
 * Leaves the node selected. For a list this takes the place of an item, and the thread still ends
 * up on the list.
 */
const commentOn = (pos: number) => {
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
  expect(run('addThread', { ...ask('ySelection'), text: 'Why?' })).toBe(true);
};
/**
 * Names the types of the blocks that carry a comment, with commas between them. An empty string
 * says that no thread is shown.
 */
const commentedBlocks = () => {
  const found: string[] = [];
  view.state.doc.descendants(({ attrs, type }) => {
    if (attrs.comment) found.push(type.name);
  });
  return found.join();
};
/** What shows a thread after each of these steps. */
async function commentedAfter(...steps: ('undo' | 'redo')[]) {
  const found: string[] = [];
  for (const step of steps) {
    pluginKeys.yUndo.getState(view.state)!.undoManager[step]();
    // The threads learn the places of blocks that came back after the update, so the test waits
    // before it looks.
    await started();
    found.push(commentedBlocks());
  }
  return found;
}

test('a thread stays with a picture that was cut and pasted before, though both are taken back', async () => {
  await openNote(p('one'), block('image', { hash: 'h', filename: 'f' }), p('two'));
  const picture = view.state.doc.child(1);
  view.dispatch(asUndoStep(view.state.tr.delete(5, 6)));
  view.dispatch(asUndoStep(view.state.tr.insert(10, picture)));
  // Without the picture at 5 the two lines are 5 long each, so the pasted one is at 10.
  commentOn(10);
  // The first undo takes back the paste, and the commented picture is gone. The second brings back
  // the one that was cut, which has to show the thread though it was never commented itself.
  expect(await commentedAfter('undo', 'undo')).toEqual(['', 'image']);
  // Others know the picture by the thread's places alone.
  const other = openShared();
  await started();
  applyUpdate(other.doc, encodeStateAsUpdate(bindingOf(view.state)!.doc), 'REMOTE');
  const [{ guid }] = threads('undeleted');
  const places = decodeRange(other.view.state, delegator.getThread(guid)!.range);
  // The other client has no history to tell it that the two pictures are one. It needs a range
  // with an anchor that still holds, and that is at 5.
  expect(places.find(place => !place?.displacement)?.absolutePosition).toBe(5);
  expect(await commentedAfter('redo', 'redo', 'undo', 'undo')).toEqual(['', 'image', '', 'image']);
});

test('a comment on a picture that has gone while one wrote it is refused, as one on words is', async () => {
  await openNote(p('one'), block('image', { hash: 'h', filename: 'f' }), p('two'));
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 5)));
  const begun = ask('ySelection');
  view.dispatch(asUndoStep(view.state.tr.delete(5, 6)));
  // The command throws instead of returning false, and no thread may be left behind in the comment
  // document.
  expect(() => run('addThread', { ...begun, text: 'Why?' })).toThrow(QuoteIsGone);
  expect(delegator.getThreads()).toEqual([]);
  pluginKeys.yUndo.getState(view.state)!.undoManager.undo();
  // The same anchor works again, since the undo has brought the picture back.
  expect(run('addThread', { ...begun, text: 'Why?' })).toBe(true);
  expect(commentedBlocks()).toBe('image');
});

// The list is at 5, its item at 6 and its text at 8. In the last row the new list is 9 long, so
// the two lists meet at 14.
test.each<[string, string, (tr: Transaction) => Transaction]>([
  ['has numbers now', 'ol', tr => tr.setNodeMarkup(5, schema.nodes.ol)],
  ['becomes a line', 'p', tr => tr.lift(tr.doc.resolve(8).blockRange()!, 0)],
  ['is joined to the line before', 'p', tr => tr.lift(tr.doc.resolve(8).blockRange()!, 0).join(5)],
  ['is joined to another', 'ul', tr => tr.insert(5, block('ul', block('li', p('new')))).join(14)],
])('a thread on a list stays when that %s, and when that is taken back', async (_what, type, change) => {
  await openNote(p('one'), block('ul', block('li', p('two'))), p('three'));
  commentOn(6);
  view.dispatch(asUndoStep(change(view.state.tr)));
  await started();
  expect(commentedBlocks()).toBe(type);
  // Each step makes a new block, or brings an earlier one back, and the thread has to be on the
  // one that stands there.
  expect(await commentedAfter('undo', 'redo', 'undo')).toEqual(['ul', type, 'ul']);
});

test.each([
  ['list', 'ul', block('ul', block('li', p('two')))],
  ['callout', 'callout', block('callout', p('two'))],
])('a thread on a %s that was made of a line stays when that is taken back', async (_what, type, made) => {
  await openNote(p('one'), p('two'), p('three'));
  view.dispatch(view.state.tr.replaceWith(5, 10, made));
  // In the list the item at 6 is selected, while the callout at 5 can be selected itself.
  commentOn(type === 'ul' ? 6 : 5);
  // The undo leaves a plain line where the block was, and the thread goes over to that. This is
  // why `p` is expected, and not an empty string.
  expect(await commentedAfter('undo', 'redo', 'undo')).toEqual(['p', type, 'p']);
});

test('in an older version threads show on their blocks, and no new one can be made', async () => {
  await openNote(p('one'), block('image', { hash: 'h', filename: 'f' }), p('two'));
  commentOn(5);
  const binding = bindingOf(view.state)!;
  // The snapshot is taken before the new line, so the older version has three blocks and the
  // current one has four.
  const then = snapshot(binding.doc);
  view.dispatch(view.state.tr.insert(0, p('new')));
  const isEnabled = () => names.comment.queryCommandEnabled({ view });
  select(1, 4);
  expect(isEnabled()).toBe(true);
  // This anchor is made in the current version and used while the older one is shown, where the
  // command must refuse it.
  const selected = ask('ySelection');
  binding.renderSnapshot(then);
  await started();
  await started();
  expect(view.state.doc.childCount).toBe(3);
  expect(commentedBlocks()).toBe('image');
  select(1, 4);
  expect([isEnabled(), ask('ySelection')]).toEqual([false, null]);
  expect(run('addThread', { ...selected, text: 'begun before' })).toBe(false);
  expect(threads('undeleted')).toHaveLength(1);
  binding.unrenderSnapshot();
  await started();
  expect([commentedBlocks(), view.state.doc.childCount]).toEqual(['image', 4]);
  const [{ guid }] = threads('undeleted');
  // Showing the older version places the same picture in another document. If the thread had
  // learnt that place, its range would have a second part.
  expect(decodeRange(view.state, delegator.getThread(guid)!.range)).toHaveLength(1);
});

test('what waits for the audit or was refused is seen by its author only', async () => {
  await openNote(p('one'));
  const ids = ['a', 'b', 'c', 'd'].map(first => `${first}0000000-0000-4000-8000-000000000000`);
  ids.forEach((guid, i) => {
    // The four threads differ in their audit status, and one has none. The creation times fall as
    // `i` grows, so the last thread is the oldest and is listed first.
    const auditStatus = [undefined, 1, 2, 0][i];
    delegator.newThread(
      { threadGuid: guid, guid, author: 9, text: `${i}`, createTime: 10 - i, auditStatus },
      [],
      new Uint8Array(),
    );
  });
  // User 7 isn't the author. The thread without a status and the one with 2 are kept from them.
  expect(threads('undeleted').map(({ comments }) => comments![0].text)).toEqual(['3', '1']);
  setUser('9');
  expect(threads('undeleted').map(({ comments }) => comments![0].text)).toEqual(['3', '2', '1', '0']);
  // Who has no id is known by the page.
  setUser('');
  expect(threads('undeleted').map(({ comments }) => comments![0].text)).toEqual(['3', '2', '1', '0']);
  expect(ask('getThread', { threads: [ids[2], 'unknown'] })[0].comments[0].auditStatus).toBe(2);
});

test('someone else may correct a comment, but not whom it mentions', async () => {
  await openNote(p('one two'));
  select(1, 4);
  run('addThread', { ...ask('ySelection'), text: 'x', atMentionUsers: [{ userId: 1 }, { userId: 2 }] });
  const [{ guid }] = threads('undeleted');
  const mentioned = () =>
    delegator
      .getAtMentions()
      .get(guid, guid)
      .map(({ to }) => to);
  // The edit names the second person alone, as text, where the thread was made with numbers.
  const edit = { threadId: guid, commentId: guid, text: 'y', atMentionUsers: [{ userId: '2' }] };
  setUser('8');
  // With this status the comment can be seen, and so edited, by someone other than its author.
  delegator.getComment(guid, guid)!.auditStatus = 1;
  expect(run('editComment', edit)).toBe(true);
  // The new text is taken from user 8, but the mentions stay as they were. The same edit by the
  // author then drops the first person.
  expect(mentioned()).toEqual([1, 2]);
  setUser('7');
  expect(run('editComment', edit)).toBe(true);
  expect(mentioned()).toEqual([2]);
  expect(threads('undeleted')[0].comments![0].text).toBe('y');
  expect(run('editComment', { ...edit, commentId: 'gone' })).toBe(false);
});

test('of threads that overlap, the one with the shortest text around the caret is meant', async () => {
  await openNote(p('one two three'), p('end'));
  const tr = view.state.tr;
  addCommentMark(tr, 1, 14, { id: 'long', status: 0 });
  addCommentMark(tr, 5, 8, { id: 'short', status: 0 });
  // This is the shortest of the three, but it is resolved and must not win.
  addCommentMark(tr, 5, 6, { id: 'closed', status: 1 });
  view.dispatch(tr);
  const at = (from: number, to = from) => {
    select(from, to);
    return getThreadIdsAtSelection(view.state);
  };
  // At 6 the caret is in `two`, and at 8 it is right behind, where the short thread has ended.
  // Position 16 is in the second line. The range 1–19 is the whole note, for which no thread is
  // meant.
  expect([at(6), at(2), at(8), at(16), at(1, 19)]).toEqual([['short'], ['long'], ['long'], [], []]);
});

test.each<[string, Node, boolean]>([
  ['text', p('a|b'), true],
  ['an empty line', p(''), false],
])('%s can be commented: %s', async (_what, line, possible) => {
  await openNote(line);
  // Selects all of the line's text. For the empty line this is a caret at 1.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1, 1 + line.content.size)));
  expect(
    names.comment.queryCommandEnabled({
      name: 'comment',
      value: null,
      state: view.state,
      dispatch: view.dispatch,
      view,
    }),
  ).toBe(possible);
  // The selection is the same as before, so it is the right to edit that makes the difference.
  dispatchToStore(setNoteInformation({ editable: false }));
  expect(
    names.comment.queryCommandEnabled({
      name: 'comment',
      value: null,
      state: view.state,
      dispatch: view.dispatch,
      view,
    }),
  ).toBe(false);
});

test('a phone opens a thread once the finger has left', async () => {
  platform.init('android');
  await openNote(p('one two three'));
  select(5, 8);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  // The caret leaves the commented word first, so that going back to it later counts as a move.
  select(1, 1);
  // The clock is replaced only now, since opening the note waits for real time.
  vi.useFakeTimers();
  const told = () =>
    vi.mocked(HostNotifier.send).mock.calls.filter(([name]) => name === 'activateThread').length;
  const line = view.dom.firstElementChild!;
  const touches = [new Touch({ identifier: 1, target: line })];
  line.dispatchEvent(new TouchEvent('touchstart', { touches, bubbles: true }));
  // Selecting something else may have told the host already, so the calls are counted from here.
  const before = told();
  select(6, 6);
  vi.advanceTimersByTime(1000);
  // However long the finger rests, nothing is told while it is down.
  expect(told()).toBe(before);
  // Drawn anew under the finger, it alone hears of the end.
  view.dispatch(view.state.tr.setBlockType(6, 6, view.state.schema.nodes.h));
  expect(line.isConnected).toBe(false);
  line.dispatchEvent(new TouchEvent('touchend', { bubbles: true }));
  vi.advanceTimersByTime(200);
  expect(told()).toBe(before + 1);
  // The clock and the platform are shared by all tests in this file, so both are set back.
  vi.useRealTimers();
  platform.init('web');
});

test('the comments beside the note are drawn anew for what is said, not for each word that one writes', async () => {
  platform.init('web');
  await openNote(p('one two'));
  select(1, 4);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  // Waits until the manager has another list than before the act, then sends it to the store
  // without the usual delay. Without a new list the wait runs out and the test fails.
  const listAfter = async (act: () => void) => {
    const before = commentManager.getState('_displayComment');
    act();
    await vi.waitUntil(() => commentManager.getState('_displayComment') !== before);
    commentManager.updateUIDisplayComment.flush();
    return editorStore.getState().commentNavBar.comments.unresolved!;
  };
  const write = () => view.dispatch(view.state.tr.insertText('!', 8));
  const list = await listAfter(write);
  expect(list).toMatchObject([{ comments: [{ text: 'Why?' }] }]);
  // The manager has made a new list, but the store must still hold the very same object, for a
  // change of identity would redraw the comments.
  expect(await listAfter(write)).toBe(list);
  const answered = await listAfter(() => run('replyThread', { threadId: list[0].guid, text: 'Because.' }));
  expect(answered).toMatchObject([{ comments: [{}, { text: 'Because.' }] }]);
});

test('old annotations become threads', async () => {
  // The text is turned into UTF-8 bytes first, since btoa refuses characters beyond Latin-1, such
  // as the `茶` below.
  const encode = (id: string, content: string) =>
    btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify({ id, content }))));
  // The second way in which a picture can hold its annotation: JSON in URI encoding, next to its
  // alignment.
  const aligned = (kept: object) => encodeURIComponent(JSON.stringify({ ...kept, align: 'center' }));
  const ins = (lang: string) => schema.marks.ins.create({ lang });
  // The markup in here must not reach the comment; its text alone is expected.
  const first = ins(encode('1', '<p>Nice <img src=x onerror=alert(1)>word</p>'));
  const bold = schema.marks.bold.create();
  await openNote(
    p(
      schema.text('ab', [first]),
      schema.text('cd', [bold, first].reverse()),
      schema.text('-'),
      schema.text('ef', [first]),
    ),
    p(schema.text('other', [ins('no annotation')])),
    block('image', { hash: 'h', filename: 'a.png', marks: encode('2', '茶 picture') }),
    block('image', { hash: 'i', filename: 'b.png', marks: aligned({ id: '3', content: 'Centred' }) }),
    block('image', { hash: 'j', filename: 'c.png', marks: aligned({}) }),
  );
  // A new thread can change the note, as when another device has shared its words too.
  let isFirst = true;
  // The note grows while it is being converted, so places gathered beforehand no longer fit, and
  // the late annotation must be found, too.
  delegator.registerUpdateListner(() => {
    const late = p(schema.text('new', [ins(encode('4', 'Late'))]));
    if (isFirst) view.dispatch(view.state.tr.insert(view.state.doc.content.size, late));
    isFirst = false;
  });
  annotationConverter.convertAnnotateToCommentByRte(view);
  expect(threads('undeleted').map(({ quote, comments }) => [quote, comments![0].text])).toEqual([
    ['abcdef', 'Nice word'],
    ['new', 'Late'],
    ['h|a.png', '茶 picture'],
    ['i|b.png', 'Centred'],
  ]);
  expect(marks().filter(mark => mark.endsWith(':0'))).toEqual(['ab:0', 'cd:0', 'ef:0', 'new:0']);
  // What can't be read as an annotation keeps its mark as it is.
  expect(view.state.doc.child(1).firstChild!.marks[0].attrs.lang).toBe('no annotation');
  expect(annotationConverter.hasAnnotate('<vq-note><ins lang="x">a</ins></vq-note>')).toBe(true);
  expect(annotationConverter.hasAnnotate('<vq-note><ins>a</ins></vq-note>')).toBe(false);
});

/**
 * What the test itself expects of a comment, kept beside the real document and compared with it
 * after each step.
 */
interface KnownComment {
  guid: string;
  text: string;
  author: number;
  mentions: number[];
}
interface KnownThread {
  guid: string;
  quote: string;
  status: number;
  comments: KnownComment[];
}

/**
 * The same person isn't drawn twice, so the ids can be compared as plain sorted lists.
 */
const people = fc.uniqueArray(fc.constantFrom(1, 2, 3), { maxLength: 2 });
/**
 * `which` and `at` are bare numbers that each step reduces to what is there at the time. `comment`
 * is listed twice to come up more often, since most other steps need a thread.
 */
const commentSteps = fc.array(
  fc.record({
    what: fc.constantFrom(
      ...['comment', 'comment', 'picture', 'reply', 'edit', 'delete', 'end', 'resolve', 'reopen'],
      ...['write', 'cut', 'split'],
    ),
    byPeer: fc.boolean(),
    which: fc.nat(5),
    at: fc.nat(25),
    length: fc.integer({ min: 1, max: 6 }),
    mentioned: people,
  }),
  { maxLength: 20, size: 'max' },
);

test('whatever two people do with comments, each is there as it was written last, on its words', () =>
  fc.assert(
    fc.asyncProperty(commentSteps, async row => {
      // Each letter occurs once in the note, so a letter tells where it has gone. What gets typed
      // in is digits, which are taken out again before anything is compared.
      await openNote(p('abcdefghijkl'), block('image', { hash: 'h', filename: 'f' }), p('mnopqrstuvwxyz'));
      const peer = new commentingDelegator({ guid: 'g', shard: 0, userId: 9 });
      // Sends what the receiver lacks, going by the state it reports itself, and nothing if that
      // is empty.
      const send = (from: commentingDelegator, to: commentingDelegator) => {
        const [missing] = from.getIncrementalUpdateFromStateVector('', to.createStep$1Message());
        if (missing.length) to.applyUpdateMessage(missing);
      };
      vi.setSystemTime(1_800_000_000_000);
      // The model of all threads that haven't been deleted, in the order in which they were made.
      let known: KnownThread[] = [];
      const places = () => {
        const found: Record<string, number> = {};
        view.state.doc.descendants((node, pos) => {
          for (const [i, letter] of [...(node.text ?? '')].entries()) found[letter] = pos + i;
          if (node.type.name === 'image') found.image = pos;
        });
        return found;
      };
      const comment = (text: string, mentioned: number[]) => {
        // The anchor is taken first, and the digit typed at the start then shifts all that
        // follows. The thread must be on the words all the same.
        const anchor = ask('ySelection');
        // Somebody writes on above meanwhile.
        view.dispatch(view.state.tr.insertText('0', 1));
        const atMentionUsers = mentioned.map(userId => ({ userId }));
        expect(run('addThread', { ...anchor, text, atMentionUsers })).toBe(true);
        const { guid, quote } = threads('undeleted').at(-1)!;
        const first = { guid, text, author: 7, mentions: mentioned };
        known.push({ guid, quote: quote.replace(/\d/g, ''), status: 0, comments: [first] });
      };

      for (const [i, { what, byPeer, which, at, length, mentioned }] of row.entries()) {
        // Every step happens a second after the one before, so the later of two changes has the
        // later time.
        vi.setSystemTime(1_800_000_000_000 + (i + 1) * 1000);
        const [letters, text, { tr }] = [places(), `text ${i}`, view.state];
        const names = Object.keys(letters).filter(name => /^[a-z]$/.test(name));
        // A cut needs more than three letters, so at least three are left and the remainder is
        // never taken by zero.
        const letter = letters[names[at % names.length]];
        // With no threads the remainder is NaN and the thread undefined. Steps on the text and new
        // threads go on; the others are skipped.
        const thread = known[which % known.length];
        const entry = thread?.comments[at % thread.comments.length];
        const threadId = thread?.guid;
        if (what === 'comment') {
          // Near the end of a line the selection is cut short, so it doesn't reach into the next
          // block.
          const end = Math.min(letter + length, view.state.doc.resolve(letter).end());
          select(letter, end);
          comment(text, mentioned);
        } else if (what === 'picture') {
          view.dispatch(tr.setSelection(NodeSelection.create(view.state.doc, letters.image)));
          comment(text, mentioned);
        } else if (what === 'write') view.dispatch(tr.insertText(`${i}`, letter));
        else if (what === 'cut') {
          if (names.length > 3) view.dispatch(tr.delete(letter, letter + 1));
        } else if (what === 'split') view.dispatch(tr.split(letter));
        else if (!thread) continue;
        else if (byPeer) {
          // The peer hears of everything before it makes its change, so the two take turns and
          // never write at the same time.
          send(delegator, peer);
          const change = { threadGuid: threadId, updateTime: Date.now(), auditStatus: 1 };
          if (what === 'reply') {
            const guid = crypto.randomUUID();
            peer.newComment({ ...change, guid, author: 9, text, status: 0, createTime: Date.now() });
            thread.comments.push({ guid, text, author: 9, mentions: [] });
          } else if (what === 'edit') {
            peer.updateComment({ ...change, guid: entry.guid, text });
            entry.text = text;
          } else if (what === 'resolve' || what === 'reopen') {
            thread.status = Number(what === 'resolve');
            peer.updateThread({ guid: threadId, status: thread.status });
          } else {
            // For the peer, `end` and `delete` both delete the whole thread, as deleting a single
            // comment isn't tried from that side.
            peer.updateThread({ guid: threadId, status: 2 });
            known = known.filter(other => other !== thread);
          }
          send(peer, delegator);
        } else if (what === 'reply') {
          run('replyThread', { threadId, text, atMentionUsers: mentioned.map(userId => ({ userId })) });
          const { guid } = delegator.getComments(threadId).find(other => other.text === text)!;
          thread.comments.push({ guid, text, author: 7, mentions: mentioned });
        } else if (what === 'edit') {
          const atMentionUsers = mentioned.map(userId => ({ userId }));
          run('editComment', { threadId, commentId: entry.guid, text, atMentionUsers });
          entry.text = text;
          // The person here is user 7. In a comment of the peer they change the text, but not the
          // mentions.
          if (entry.author === 7) entry.mentions = mentioned;
        } else if (what === 'resolve' || what === 'reopen') {
          thread.status = Number(what === 'resolve');
          run(what === 'resolve' ? 'resolveThread' : 'reOpenThread', { threadId });
        } else {
          // The first comment takes its thread with it; any other is taken out alone.
          const isWhole = what === 'end' || entry === thread.comments[0];
          if (what === 'end') run('deleteThread', { threadId });
          else run('deleteComment', { threadId, commentId: entry.guid });
          if (isWhole) known = known.filter(other => other !== thread);
          else thread.comments = thread.comments.filter(other => other !== entry);
        }

        // Reduces the listed threads to what the model knows. The mentions are sorted, since their
        // order isn't part of what is tested.
        const listed = (list: ThreadInfo[]) =>
          list.map(({ guid, status, comments }) => ({
            guid,
            status,
            comments: comments!.map(({ guid, text, author, mentions }) => ({
              guid,
              text,
              author,
              mentions: mentions!.map(({ userId }) => userId).sort(),
            })),
          }));
        const expected = known.map(({ quote: _, comments, ...thread }) => ({
          ...thread,
          comments: comments.map(entry => ({ ...entry, mentions: [...entry.mentions].sort() })),
        }));
        expect(listed(threads('undeleted'))).toEqual(expected);
        expect(listed(threads('unresolved'))).toEqual(expected.filter(({ status }) => !status));

        // Gathers for each thread its status, followed by the letters it marks, such as `0cd`. A
        // commented picture is written as its quote, so both kinds can be compared alike.
        const shown: Record<string, string> = {};
        view.state.doc.descendants(node => {
          for (const { type, attrs } of node.marks)
            if (type.name === 'comment')
              shown[attrs.id] = `${shown[attrs.id] ?? attrs.status}${node.text!.replace(/\d/g, '')}`;
          for (const { id, info } of node.attrs.comment ?? []) shown[id] = `${Number(info.resolved)}h|f`;
        });
        const present = places();
        // A thread keeps the letters of its quote that are still there. With the quote `cd`,
        // status 1 and `c` cut out, `1d` is expected.
        const standing = known.map(({ guid, quote, status }) => [
          guid,
          `${status}${quote === 'h|f' ? quote : [...quote].filter(letter => letter in present).join('')}`,
        ]);
        // Where the status is all that is left, every marked letter has been cut, and the thread
        // must not show in the note.
        expect(shown).toEqual(Object.fromEntries(standing.filter(([, text]) => text.length > 1)));
      }
      // afterEach runs once for the whole property, so each run has to close its own clients.
      closeAll();
    }),
    { numRuns: 25 },
  ));

test('bold that one switches on stays on while another writes in a commented line, and closes the thread', async () => {
  await openNote(p('one'), p('two'));
  select(1, 4);
  run('addThread', { ...ask('ySelection'), text: 'Why?' });
  const [{ guid }] = threads('undeleted');
  const { doc } = bindingOf(view.state)!;
  const writer = openShared();
  await started();
  applyUpdate(writer.doc, encodeStateAsUpdate(doc), 'REMOTE');
  select(9, 9);
  // The caret is at the end of the second line, and nothing is selected: the bold is kept as a
  // stored mark for the next character typed.
  view.dispatch(view.state.tr.addStoredMark(view.state.schema.marks.bold.create()));
  // ProseMirror drops stored marks whenever a transaction changes the document. What others write
  // comes in as such a transaction, and so does the new status of a thread's mark.
  writer.view.dispatch(writer.view.state.tr.insertText('X', 1));
  applyUpdate(doc, encodeStateAsUpdate(writer.doc), 'REMOTE');
  expect(view.state.storedMarks).toMatchObject([{ type: { name: 'bold' } }]);
  run('resolveThread', { threadId: guid });
  expect(view.state.storedMarks).toMatchObject([{ type: { name: 'bold' } }]);
});

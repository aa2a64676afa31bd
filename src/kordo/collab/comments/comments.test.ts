import type { Node } from 'prosemirror-model';
import { NodeSelection, TextSelection } from 'prosemirror-state';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applyUpdate, encodeStateAsUpdate } from 'yjs';
import { platform } from '../../base/config/platform';
import { writeBlocksAnew } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import { setNoteInformation } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { block, p, schema, shape } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { closeAll, openShared, started } from '../testing/testClients';
import { annotationConverter } from './AnnotationConverter';
import { addCommentMark } from './commentAnchors';
import { commentCommands } from './commentCommands';
import { commentingDelegator } from './commentDocument';
import { commentPlugin } from './commentPlugin';
import { getThreadIdsAtSelection } from './commentSelection';
import { bindingOf, decodeRange } from './rangePositions';
import type { ThreadInfo } from './threadRecords';

vi.mock('../../base/host/hostNotifier', () => ({ HostNotifier: { send: vi.fn() } }));

let view: ReturnType<typeof openShared>['view'];
let delegator: commentingDelegator;

function setUser(userID: string) {
  dispatchToStore({ type: 'SET_USER_STATE', payload: { userID } } as never);
  Object.assign(editorStore.getState().user, { userID });
}

async function openNote(...blocks: Node[]) {
  delegator = new commentingDelegator({ guid: 'g', shard: 0, userId: 7 });
  standingNote();
  dispatchToStore(
    setNoteInformation({ guid: 'g', editable: true, realtime: { commentingDelegator: delegator } }),
  );
  setUser('7');
  delegator.registerUpdateListner((update, guid, origin) => {
    view.someProp('onCommentYDocUpdate', handle => handle(view, update, guid, origin));
  });
  ({ view } = openShared(blocks, [commentPlugin()]));
  await started();
}

beforeEach(() => vi.mocked(HostNotifier.send).mockClear());
afterEach(() => {
  closeAll();
  dispatchToStore(setNoteInformation({ realtime: null }));
});

const names = commentCommands as Record<string, any>;
const run = (name: string, value?: unknown) =>
  names[name].execCommand({ name, value, state: view.state, dispatch: view.dispatch, view });
const ask = (name: string, value?: unknown) =>
  names[name].queryCommandValue({ name, value, state: view.state, dispatch: view.dispatch, view });
const threads = (type: string, more = {}): ThreadInfo[] =>
  ask('getThreadList', { type: [type], ...more })[type];
const select = (from: number, to: number) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
const marks = () => {
  const found: string[] = [];
  view.state.doc.descendants(node => {
    for (const { type, attrs } of node.marks)
      if (type.name === 'comment') found.push(`${node.text}:${attrs.status}`);
  });
  return found;
};

test('a thread on text marks it, takes replies up to the limit, and follows its states', async () => {
  await openNote(p('one two three'));
  view.dispatch(view.state.tr.addMark(1, 14, view.state.schema.marks.italic.create()));
  select(5, 8);
  const anchor = ask('ySelection');
  expect(anchor.quote).toEqual({ type: 'text', text: 'two' });
  view.dispatch(view.state.tr.insertText('fold', 8).insertText('now ', 1));
  expect(run('addThread', { ...anchor })).toBe(false);
  expect(run('addThread', { ...anchor, atMentionUsers: [{ userId: '12' }] })).toBe(true);
  expect(marks()).toEqual(['two:0']);
  expect(shape(view)).toBe('p(now one |twofold three)');
  expect(HostNotifier.send).toHaveBeenCalledWith('commentAtMentions', { mentions: [{ userId: 12 }] });
  const [{ guid, comments }] = threads('undeleted');
  expect(comments![0].mentions).toMatchObject([{ userId: 12, nickname: '澜屿用户' }]);

  for (let i = 1; i < 50; i++) expect(run('replyThread', { threadId: guid, text: `${i}` })).toBe(true);
  expect(run('replyThread', { threadId: guid, text: 'too many' })).toBe(false);
  const reply = threads('undeleted')[0].comments![3].guid;
  expect(run('deleteComment', { threadId: guid, commentId: reply })).toBe(true);
  expect(run('replyThread', { threadId: guid, text: 'again' })).toBe(true);
  expect(threads('unresolved', { commentLimit: 1 })[0]).toMatchObject({ commentCount: 50 });
  expect(threads('unresolved', { commentLimit: 1 })[0].comments).toHaveLength(1);

  run('resolveThread', { threadId: guid });
  expect(marks()).toEqual(['two:1']);
  expect([threads('undeleted').length, threads('unresolved').length]).toEqual([1, 0]);
  run('reOpenThread', { threadId: guid });
  expect(marks()).toEqual(['two:0']);
  expect(run('deleteComment', { threadId: guid, commentId: guid })).toBe(true);
  expect(marks()).toEqual([]);
  expect(view.state.doc.toString()).toBe('doc(p(italic("now one twofold three")))');
  expect(ask('threadState', { threadId: guid })).toEqual({ status: 2, quoteInNote: false });
  expect(threads('undeleted')).toEqual([]);
});

test('a thread on a block stays with it when it moves', async () => {
  await openNote(p('one'), block('callout', p('in')), p('two'), p('3'));
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 5)));
  expect(run('addThread', { ...ask('ySelection'), text: 'about it' })).toBe(true);
  const [{ guid, quoteType, quote }] = threads('undeleted');
  expect([quoteType, quote]).toEqual(['callout', 'in']);
  expect(getThreadIdsAtSelection(view.state)).toEqual([guid]);
  const { tr } = view.state;
  const callout = tr.doc.child(1);
  view.dispatch(writeBlocksAnew(tr.insert(tr.doc.content.size, callout).delete(5, 5 + callout.nodeSize)));
  // Another page knows the block by the thread's anchors alone.
  const other = openShared();
  await started();
  applyUpdate(other.doc, encodeStateAsUpdate(bindingOf(view.state)!.doc), 'REMOTE');
  expect(decodeRange(other.view.state, delegator.getThread(guid)!.range)).toMatchObject([
    { absolutePosition: 13, displacement: false },
    { displacement: true },
  ]);
  expect(view.state.doc.child(3).attrs.comment).toEqual([{ id: guid, info: { resolved: false } }]);
  run('resolveThread', { threadId: guid });
  expect(view.state.doc.child(3).attrs.comment).toEqual([{ id: guid, info: { resolved: true } }]);
  expect(getThreadIdsAtSelection(view.state)).toEqual([]);
  expect(ask('threadState', { threadId: guid })).toEqual({ status: 1, quoteInNote: true });
});

test('what waits for the audit or was refused is seen by its author only', async () => {
  await openNote(p('one'));
  const ids = ['a', 'b', 'c', 'd'].map(first => `${first}0000000-0000-4000-8000-000000000000`);
  ids.forEach((guid, i) => {
    const auditStatus = [undefined, 1, 2, 0][i];
    delegator.newThread(
      { threadGuid: guid, guid, author: 9, text: `${i}`, createTime: 10 - i, auditStatus },
      [],
      new Uint8Array(),
    );
  });
  expect(threads('undeleted').map(({ comments }) => comments![0].text)).toEqual(['3', '1']);
  setUser('9');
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
  const edit = { threadId: guid, commentId: guid, text: 'y', atMentionUsers: [{ userId: '2' }] };
  setUser('8');
  delegator.getComment(guid, guid)!.auditStatus = 1;
  expect(run('editComment', edit)).toBe(true);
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
  addCommentMark(tr, 5, 6, { id: 'closed', status: 1 });
  view.dispatch(tr);
  const at = (from: number, to = from) => {
    select(from, to);
    return getThreadIdsAtSelection(view.state);
  };
  expect([at(6), at(2), at(8), at(16), at(1, 19)]).toEqual([['short'], ['long'], ['long'], [], []]);
});

test.each<[string, Node, boolean]>([
  ['text', p('a|b'), true],
  ['an empty line', p(''), false],
])('%s can be commented: %s', async (_what, line, possible) => {
  await openNote(line);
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
  select(1, 1);
  vi.useFakeTimers();
  const told = () =>
    vi.mocked(HostNotifier.send).mock.calls.filter(([name]) => name === 'activateThread').length;
  const touches = [new Touch({ identifier: 1, target: view.dom })];
  view.dom.dispatchEvent(new TouchEvent('touchstart', { touches }));
  const before = told();
  select(6, 6);
  vi.advanceTimersByTime(1000);
  expect(told()).toBe(before);
  view.dom.dispatchEvent(new TouchEvent('touchend'));
  vi.advanceTimersByTime(200);
  expect(told()).toBe(before + 1);
  vi.useRealTimers();
  platform.init('web');
});

test('old annotations become threads', async () => {
  const encode = (id: string, content: string) =>
    btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify({ id, content }))));
  const aligned = (kept: object) => encodeURIComponent(JSON.stringify({ ...kept, align: 'center' }));
  const ins = (lang: string) => schema.marks.ins.create({ lang });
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
  annotationConverter.convertAnnotateToCommentByRte(view);
  expect(threads('undeleted').map(({ quote, comments }) => [quote, comments![0].text])).toEqual([
    ['abcdef', 'Nice word'],
    ['h|a.png', '茶 picture'],
    ['i|b.png', 'Centred'],
  ]);
  expect(marks().filter(mark => mark.endsWith(':0'))).toEqual(['ab:0', 'cd:0', 'ef:0']);
  expect(view.state.doc.child(1).firstChild!.marks[0].attrs.lang).toBe('no annotation');
  expect(annotationConverter.hasAnnotate('<vq-note><ins lang="x">a</ins></vq-note>')).toBe(true);
  expect(annotationConverter.hasAnnotate('<vq-note><ins>a</ins></vq-note>')).toBe(false);
});

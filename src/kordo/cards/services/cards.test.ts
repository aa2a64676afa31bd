/*
 * Tests the meeting command on notes opened with openNote, and the address and size worked out for
 * video players. The helper run makes one call of updateWemeetBlock, and shape writes the
 * resulting note as a short text in which | marks the caret. The undo test and the dry run make
 * their own calls, as one goes through servicesFeature and the other must leave dispatch out.
 */
import { history, undo } from 'prosemirror-history';
import { expect, test } from 'vitest';
import { block, openNote, p, schema, shape } from '../../base/testing/noteView';
import { mediaFeature } from '../../media/mediaFeature';
import { type MeetingCommandValue, updateWemeetBlock } from './meeting';
import { getOnlineVideoInfo } from './OnlineVideoBlockView';
import { servicesFeature } from './servicesFeature';

const open = (...blocks: ReturnType<typeof p>[]) => openNote([mediaFeature], blocks);
const run = (view: ReturnType<typeof open>, value: MeetingCommandValue) =>
  updateWemeetBlock.execCommand?.({
    name: 'updateWemeetBlock',
    value,
    state: view.state,
    dispatch: view.dispatch,
    view,
  });

test('a meeting is inserted with a line to go on in, changed, and removed wherever it stands', () => {
  const view = open(p('text|'));
  expect(run(view, { type: 'insert', guid: 'm1', name: 'Weekly' })).toBe(true);
  // The last paragraph is new: the note had only one, and the caret now stands below the card.
  expect(shape(view, 'name')).toBe('p(text) wemeet name=Weekly p(|)');
  run(view, { type: 'update', guid: 'm1', name: 'Monthly' });
  expect(view.state.doc.child(1).attrs).toMatchObject({ guid: 'm1', name: 'Monthly' });
  // A guid that no card has must leave text, meeting and new line in place.
  run(view, { type: 'del', guid: 'other' });
  expect(view.state.doc.childCount).toBe(3);
  run(view, { type: 'del', guid: 'm1' });
  expect(view.state.doc.childCount).toBe(2);
});

// The history plugin can join neighbouring changes that follow quickly, so letters are typed on
// both sides of the insertion to show that it joins neither.
test('undo takes back what is written right after a meeting, and then the meeting alone', () => {
  const view = openNote([mediaFeature], [p('a|')], [history()]);
  view.dispatch(view.state.tr.insertText('b'));
  servicesFeature.commands?.updateWemeetBlock?.execCommand?.({
    name: 'updateWemeetBlock',
    value: { type: 'insert', guid: 'm1' },
    state: view.state,
    dispatch: view.dispatch.bind(view),
    view,
  });
  view.dispatch(view.state.tr.insertText('c'));
  undo(view.state, view.dispatch);
  expect(shape(view)).toBe('p(ab) wemeet p(|)');
  undo(view.state, view.dispatch);
  expect(shape(view)).toBe('p(ab|)');
});

test('a meeting is inserted before bold text', () => {
  // With the caret at the start the card goes above the paragraph, and the bold line itself serves
  // as the line below.
  const view = open(p(schema.text('|bold', [schema.marks.bold.create()])));
  expect(run(view, { type: 'insert', guid: 'm1' })).toBe(true);
  expect(shape(view)).toBe('wemeet p(|bold)');
});

test('who writes on after a meeting above a table does so in a line of its own', () => {
  // What follows is a table and no line of text, so the caret needs a new paragraph between card
  // and table.
  const view = open(p('text|'), block('table', block('tr', block('td', p('cell')))));
  run(view, { type: 'insert', guid: 'm1' });
  expect(shape(view)).toMatch(/^p\(text\) wemeet p\(\|\) table/);
});

test('a dry run leaves the note alone', () => {
  const view = open(block('wemeet', { guid: 'm1' }), p('text'));
  const before = view.state.doc;
  const dryRun = (value: object) =>
    updateWemeetBlock.execCommand?.({
      name: '',
      value: value as MeetingCommandValue,
      state: view.state,
      view,
    });
  // An inherited name such as "toString" must not pass for an operation, nor may a value without a
  // type.
  expect([dryRun({ type: 'del', guid: 'm1' }), dryRun({ type: 'toString' }), dryRun({})]).toEqual([
    true,
    false,
    false,
  ]);
  // ProseMirror documents are immutable, so the same object means that nothing was changed.
  expect(view.state.doc).toBe(before);
});

// The square of 100 by 100 at a width of 300 gives a height of 300; the rows without stored sizes
// give 400 * 9 / 16 = 225.
test.each([
  ['http://v.example/p?id=1&videowidth=640&videoheight=360', 320, 'https://v.example/p?id=1', 180],
  ['https://v.example/p?videowidth=100&videoheight=100', 300, 'https://v.example/p', 300],
  ['https://player.bilibili.com/p?id=1', 400, 'https://player.bilibili.com/p?id=1&autoplay=0', 225],
  ['https://v.example/p', 400, 'https://v.example/p', 225],
])('the player of %s', (href, width, src, height) => {
  expect(getOnlineVideoInfo(href, width)).toEqual({ src, width, height });
});

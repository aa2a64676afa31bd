/*
 * Checks that a kept place, a node or a range, is found again after changes to the note, or
 * reports that it is gone. Each test opens a real view, keeps a place in it and then dispatches
 * changes; the view passes every transaction on to followChange, which is how places learn of
 * them. The positions count on the note that open builds: "one" at 1 to 4, its second line from 5
 * to 10, the date chip at 7.
 */
import { EditorState, type Transaction } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, expect, test, vi } from 'vitest';
import { noteLives } from '../editor/noteLives';
import { createSchema } from '../schema/createSchema';
import { followChange, keepNode, keepRange, loseRanges } from './keptRanges';

const { p, doc, date } = createSchema().nodes;
let view: EditorView;
// Each test has to call open first, or there is no fresh view to destroy here.
afterEach(() => view.destroy());

/** "one", then a line with a date chip between "a" and "b". */
function open(): void {
  const line = [p.schema.text('a'), date.create({ timestamp: 1 }), p.schema.text('b')];
  const note = doc.create(null, [p.create(null, p.schema.text('one')), p.create(null, line)]);
  view = new EditorView(document.createElement('div'), {
    state: EditorState.create({ doc: note }),
    dispatchTransaction(this: EditorView, tr) {
      this.updateState(this.state.apply(tr));
      // Comes after the update, so that the view already shows the document that the transaction
      // led to.
      followChange(this, tr);
    },
  });
}

test.each<[string, (tr: Transaction) => Transaction, string]>([
  ['written above', tr => tr.insertText('xx', 2), 'date'],
  ['written right before it', tr => tr.insertText('xx', 7), 'date'],
  ['given another time', tr => tr.setNodeMarkup(7, null, { timestamp: 2 }), 'date'],
  ['moved with its line', tr => tr.delete(5, 10).insert(0, tr.before.child(1)), 'date'],
  ['deleted', tr => tr.delete(7, 8), 'gone'],
  ['deleted with its line', tr => tr.delete(5, 10), 'gone'],
])('a chip is found again after something was %s', (_what, change, expected) => {
  open();
  const place = keepNode(view, 7);
  view.dispatch(change(view.state.tr));
  expect(place.isGone ? 'gone' : view.state.doc.nodeAt(place.from)?.type.name).toBe(expected);
});

test('a chip is found again once its line has come back', () => {
  open();
  const { state } = view;
  const place = keepNode(view, 7);
  view.dispatch(state.tr.delete(5, 10));
  view.dispatch(view.state.tr.insertText('xx', 1));
  expect(place.isGone).toBe(true);
  // Puts back the very node that the old state held, at the top instead of below, so its old
  // position wouldn't find the chip.
  view.dispatch(view.state.tr.insert(0, state.doc.child(1)));
  expect([place.isGone, view.state.doc.nodeAt(place.from)?.type.name]).toEqual([false, 'date']);
});

test('what was selected over several lines is gone with them, however short the note becomes', () => {
  open();
  const lines = ['two', 'three'].map(words => p.create(null, p.schema.text(words)));
  view.dispatch(view.state.tr.insert(10, lines));
  const place = keepRange(view, 11, 20);
  view.dispatch(view.state.tr.delete(10, 22));
  view.dispatch(view.state.tr.delete(5, 10).delete(1, 4));
  // The note now has a single line, and the kept 11 to 20 lie far beyond its end. A further change
  // must neither fail on them nor bring the place back.
  view.dispatch(view.state.tr.insertText('x', 1));
  expect([place.isGone, view.state.doc.textContent]).toEqual([true, 'x']);
});

test('a caret stays between its letters', () => {
  open();
  const place = keepRange(view, 3);
  view.dispatch(view.state.tr.insertText('xx', 1));
  // The caret stood between "n" and "e" at 3 and moves on to 5. The deletion from 2 to 6 below
  // then takes the letters on both sides of it.
  expect(view.state.doc.textBetween(1, place.from)).toBe('xxon');
  view.dispatch(view.state.tr.delete(2, 6));
  expect(place.isGone).toBe(true);
});

// The changes are functions because view is set only once the test has called open. The last
// number says how often the callback is expected to run.
test.each([
  ['the text there is deleted', () => view.dispatch(view.state.tr.delete(1, 4)), 1],
  ['the view shows another document', () => loseRanges(view), 1],
  // Who waits for a place ends with the note anyway.
  ['the page shows another note', () => noteLives.begin(), 0],
])('an answer that comes after %s finds no place', (_what, change, told) => {
  open();
  const whenGone = vi.fn();
  const place = keepRange(view, 1, 4, whenGone);
  change();
  expect([place.isGone, whenGone.mock.calls.length]).toEqual([true, told]);
});

/*
 * Runs the calendar's callbacks on an open note, and checks which removal closes the calendar and
 * which pick leaves an undo step.
 */
import { history, undoDepth } from 'prosemirror-history';
import { expect, test } from 'vitest';
import { followChange } from '../document/keptRanges';
import { showDateTimePopover } from '../store/actions';
import { dispatchToStore, editorStore } from '../store/editorStore';
import { block, openNote, p } from '../testing/noteView';
import { makeDatePickedCallback } from './dateChips';

test('the calendar closes with its own date, not with one that it was open for before', () => {
  const chip = (timestamp: number) => block('date', { timestamp });
  const view = openNote([], [p('a', chip(1), 'b', chip(2))]);
  const open = (pos: number) =>
    dispatchToStore(
      showDateTimePopover({
        pos: { left: 0, top: 0 },
        type: 'date',
        timestamp: 1,
        callback: makeDatePickedCallback(view, pos),
      }),
    );
  const remove = (pos: number) => {
    const tr = view.state.tr.delete(pos, pos + 1);
    followChange(view, tr);
    view.dispatch(tr);
    return editorStore.getState().datetimePopover.show;
  };
  // The chips stand at 2 and 4; once the first is gone, the second is at 3. The calendar belongs
  // to the callback that it was opened with last, so only the second removal closes it.
  open(2);
  open(4);
  expect(remove(2)).toBe(true);
  expect(remove(3)).toBe(false);
});

test('a date that is confirmed as it was is no step to undo', () => {
  const view = openNote([], [p(block('date', { timestamp: +new Date(2026, 0, 3, 10, 30) }))], [history()]);
  const pick = makeDatePickedCallback(view, 1);
  // Half past ten and midnight give the same text for a chip that shows only the day, so nothing
  // changes.
  pick('date', +new Date(2026, 0, 3));
  expect(undoDepth(view.state)).toBe(0);
  pick('date', +new Date(2026, 0, 5));
  expect(undoDepth(view.state)).toBe(1);
});

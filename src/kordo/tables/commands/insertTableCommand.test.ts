/*
 * Runs the insert commands on a real view and looks at where the caret lands and whether the new
 * table is laid out. The second test follows the table's container from visible, with the caret
 * inside, to no longer visible once the caret has left.
 */
import { Selection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { openNote, p } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { tablesFeature } from '../tablesFeature';

test.each(['a|b', '|ab', 'ab|', '|'])('a table in "%s" takes the caret into its first cell', text => {
  const view = openNote([tablesFeature], [p(text), p('c')]);
  const { execCommand } = tablesFeature.commands!.inserttable!;
  execCommand!({
    name: 'inserttable',
    value: { rows: 1, columns: 2 },
    state: view.state,
    dispatch: view.dispatch,
    view,
  });
  // The caret stands in a paragraph, so one level up is the cell. `toBe` asks for the very same
  // node, not just an equal one.
  expect(view.state.selection.$from.node(-1)).toBe(
    view.state.doc.children.find(isTable)?.firstChild?.firstChild,
  );
});

const isTable = ({ type }: { type: { name: string } }) => type.name === 'table';

test.each(['inserttable', 'insertsmarttable'] as const)(
  '%s lays the table out before the next key',
  async name => {
    standingNote();
    const view = openNote([tablesFeature], [p('|'), p('below')]);
    const { execCommand } = tablesFeature.commands![name]!;
    execCommand!({ name, value: {}, state: view.state, dispatch: view.dispatch, view });
    const isLaidOut = () =>
      getComputedStyle(view.dom.querySelector('td')!.closest('.container')!).contentVisibility === 'visible';
    // Read without waiting, as the layout must be there when the command returns; the way back
    // below may take a while and is polled.
    expect(isLaidOut()).toBe(true);
    view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
    await expect.poll(isLaidOut).toBe(false);
  },
);

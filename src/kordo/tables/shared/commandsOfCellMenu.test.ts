import { TextSelection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { followChange } from '../../base/document/keptRanges';
import { block, openNote, p } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { commandsOfCellMenu } from './commandsOfCellMenu';

const row = (text: string) => block('tr', block('td', p(text)));

test.each([
  ['works when the row above is deleted', 'one', true],
  ['does nothing when its own row is deleted', 'two', false],
])('the menu of a row %s', (_, deleted, works) => {
  standingNote();
  const view = openNote([], [block('table', row('one'), row('two'), row('three'))]);
  const placeOf = (text: string) => {
    let place = 0;
    view.state.doc.descendants((node, pos) => {
      if (node.type.name === 'tr' && node.textContent === text) place = pos;
    });
    return place;
  };
  const { tr, doc } = view.state;
  view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(placeOf('two') + 1))));
  const run = commandsOfCellMenu(view);
  const pos = placeOf(deleted);
  const deletion = view.state.tr.delete(pos, pos + view.state.doc.nodeAt(pos)!.nodeSize);
  view.dispatch(deletion);
  followChange(view, deletion);
  const execCommand = vi.fn(() => true);
  run({ execCommand });
  expect(execCommand).toHaveBeenCalledTimes(works ? 1 : 0);
});

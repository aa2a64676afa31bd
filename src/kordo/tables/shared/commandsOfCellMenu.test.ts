/*
 * Opens a cell menu for the row 'two', changes the rows beneath it, and then runs a command to see
 * which cells it finds selected. A mock command joins the text of those cells, so its results tell
 * both whether it ran and on what.
 */
import { CellSelection } from 'prosemirror-tables';
import { expect, test, vi } from 'vitest';
import { block, openNote, p } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { commandsOfCellMenu } from './commandsOfCellMenu';

const row = (text: string) => block('tr', block('td', p(text)), block('td', p(text)));

test.each([
  ['works when the row above is deleted', 'one', false, 'twotwo'],
  ['does nothing when its own row is deleted', 'two', false, null],
  ['finds its row where others have moved that', 'two', true, 'twotwo'],
])('the menu of a row %s', (_, changed, isMoved, expected) => {
  standingNote();
  const view = openNote([], [block('table', row('one'), row('two'), row('three'), row('four'))]);
  const placeOf = (text: string) => {
    let place = 0;
    view.state.doc.descendants((node, pos) => {
      if (node.type.name === 'tr' && node.textContent === text + text) place = pos;
    });
    return place;
  };
  // One past a row's position is its first cell, and that cell's nodeSize leads on to the second.
  const first = placeOf('two') + 1;
  const second = first + view.state.doc.nodeAt(first)!.nodeSize;
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, first, second)));
  const { runCommand: run } = commandsOfCellMenu(view);
  const pos = placeOf(changed);
  const taken = view.state.doc.nodeAt(pos)!;
  const { tr } = view.state;
  // The copy goes in further down than the row it is taken from, so pos still holds for the
  // deletion in the same transaction.
  if (isMoved) tr.insert(placeOf('four'), taken);
  view.dispatch(tr.delete(pos, pos + taken.nodeSize));
  const execCommand = vi.fn(({ state }) => {
    let text = '';
    state.selection.forEachCell(({ textContent }: { textContent: string }) => {
      text += textContent;
    });
    return text;
  });
  run({ execCommand: execCommand as never });
  expect(execCommand.mock.results.map(({ value }) => value)).toEqual(expected ? [expected] : []);
});

/*
 * Runs an editor with the tables feature, lends it a selection of cells or of a whole node, and
 * then sends a command, typed text or key events. The results show when the lent selection holds
 * and when the writer's own cursor returns.
 */
import { history, redo, undo } from 'prosemirror-history';
import { NodeSelection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { beforeEach, expect, test } from 'vitest';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { lendCells } from '../../base/tables/LentCells';
import { block, openNote, p } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { lendSelection } from '../../base/writer/lendSelection';
import { typeText } from '../../base/writer/typeText';
import { plainTable } from '../commands/plainTableCommands';
import { tablesFeature } from '../tablesFeature';
import { endsOfLine } from './frame/tableHandles';

beforeEach(() => {
  platform.init('web');
  standingNote();
});

const row = (...texts: string[]) => block('tr', ...texts.map(text => block('td', p(text))));

// Deleting the second column leaves a and c, and the letter lands behind a. Undo brings back the
// cursor behind d as well, hence abcdx.
test.each([
  ['was deleted', [], 'axc'],
  ['is back', [undo], 'abcdx'],
  ['is gone again', [undo, redo], 'axc'],
])('after a column that a menu had selected %s, the next letter replaces nothing', (_, steps, expected) => {
  const view = openNote([tablesFeature], [block('table', row('a', 'b'), row('c', 'd'))], [history()]);
  const { doc, tr } = view.state;
  const ends = endsOfLine(doc.firstChild!, 0, 'column', 1)!;
  // The cell starts at 19; its opening, that of its paragraph and the letter take one position
  // each, so the cursor stands at 22.
  const behindD = TextSelection.create(doc, ends[1] + 3);
  view.dispatch(lendCells(tr.setSelection(CellSelection.create(doc, ...ends)), behindD));
  const dispatch = (change: typeof tr) => view.dispatch(asUndoStep(change));
  plainTable.deleteColumn.execCommand!({ name: '', state: view.state, dispatch, view });
  // Each step reads the view's state anew, since redo needs what undo has left.
  for (const step of steps) step(view.state, view.dispatch);
  typeText(view, 'x');
  expect(view.state.doc.textContent).toBe(expected);
  view.destroy();
});

test('keys of other alphabets are the shortcuts that they are in ours', () => {
  const view = openNote([tablesFeature], [block('table', row('a|', 'b')), p('c')]);
  const press = (key: string, keyCode: number) =>
    view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode, ctrlKey: true, bubbles: true }));
  const { doc, selection, tr } = view.state;
  view.dispatch(lendCells(tr.setSelection(CellSelection.create(doc, 2)), selection));
  // The key is a Cyrillic letter, so only the key code tells which shortcut is meant. 67 leaves
  // the cells selected, while 65, select all, gives them up.
  press('с', 67);
  expect(view.state.selection).toBeInstanceOf(CellSelection);
  press('ф', 65);
  expect(view.state.selection).toBeInstanceOf(TextSelection);

  lendSelection(view);
  // Only selections have changed so far, so the document read above is still the current one,
  // which setSelection demands.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(doc, 0)));
  press('с', 67);
  expect(view.state.selection).toBeInstanceOf(NodeSelection);
  // Pasting ends the loan of a node, though lent cells keep their selection for that shortcut.
  press('м', 86);
  expect(view.state.selection).toBeInstanceOf(TextSelection);
  view.destroy();
});

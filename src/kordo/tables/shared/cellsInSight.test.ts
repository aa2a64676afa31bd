/*
 * Hit-tests one cell of a two by two table, once for each of the two ways to create a table. The
 * middle of the cell must answer to the pointer after opening, after a forced measurement, right
 * after the caret has left the cell and some frames later.
 */
import { Selection, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { finishLayout } from '../../base/geometry/pendingLayout';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { openNote, p, schema } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { createTable } from '../commands/insertTableCommand';
import { tablesFeature } from '../tablesFeature';
import { measureAhead } from './frame/measureAhead';

const frames = async () => {
  for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame);
};

test.each([createTable, createSmartTable])('a cell in sight can be pressed at any moment', async create => {
  standingNote();
  const view = openNote([tablesFeature], [p('|'), create(schema, { rows: 2, columns: 2 })]);
  await frames();
  const cell = view.dom.querySelectorAll('td')[3];
  const { x, y, width, height } = cell.getBoundingClientRect();
  // The point comes from a rectangle taken once, so the check also fails if the cell moves away
  // from it.
  const isUnderPointer = () => cell.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  expect(isUnderPointer()).toBe(true);

  measureAhead(cell.closest<HTMLElement>('.container')!, () => {});
  finishLayout();
  expect(isUnderPointer(), 'when the table was measured').toBe(true);

  const { doc } = view.state;
  view.dispatch(view.state.tr.setSelection(TextSelection.near(doc.resolve(view.posAtDOM(cell, 0)))));
  await frames();
  view.dispatch(view.state.tr.setSelection(Selection.atStart(doc)));
  // No frame is awaited after the dispatch, so this sees the page before callbacks of the next
  // animation frame have run.
  expect(isUnderPointer(), 'when the caret has left it').toBe(true);
  await frames();
  expect(isUnderPointer()).toBe(true);
  view.destroy();
});

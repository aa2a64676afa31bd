/*
 * Carries out one change on a whole smart table and sends it off through asUndoStep. Each mode
 * only says what to do with the transaction; the shared function looks up the table, runs the
 * change and dispatches. A position without a smart table, or a view that is not editable, leaves
 * the note untouched.
 */
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { getColumnWidths } from '../../base/tables/columnWidths';
import type { TableTask } from '../commands/tableCommand';
import { changeWidths, deleteTableAt } from '../commands/tableCommands';

/** What is done to a whole smart table, whose position the caller knows. */
function change(
  view: EditorView,
  pos: number,
  apply: (task: Pick<TableTask, 'tr' | 'pos' | 'table' | 'view'>) => unknown,
): void {
  // Each read of view.state.tr starts a new transaction, so this one has to serve both apply and
  // the dispatch.
  const { tr, doc } = view.state;
  const table = doc.nodeAt(pos);
  if (table?.type.name !== 'smarttable' || !view.editable) return;
  apply({ tr, pos, table, view });
  // A change that added no step is not dispatched.
  if (tr.docChanged) view.dispatch(asUndoStep(tr));
}

export const tableWidthModes = {
  fitNote: (view: EditorView, pos: number) => change(view, pos, task => changeWidths(task, 'note')),
  fitWindow: (view: EditorView, pos: number) => change(view, pos, task => changeWidths(task, 'window')),
  // The keys are the column indexes, [0, 1, 2] for three columns, so every column is named.
  distribute: (view: EditorView, pos: number) =>
    change(view, pos, task => changeWidths(task, [...getColumnWidths(task.table).keys()])),
  verticalAlign: (view: EditorView, pos: number, value: string) =>
    change(view, pos, ({ tr }) => tr.setNodeAttribute(pos, 'verticalAlign', value)),
  textAlign: (view: EditorView, pos: number, value: string) =>
    change(view, pos, ({ tr }) => tr.setNodeAttribute(pos, 'textAlign', value)),
  deleteTable: (view: EditorView, pos: number) => change(view, pos, task => deleteTableAt(task)),
  toggleStatistics: (view: EditorView, pos: number) =>
    change(view, pos, ({ tr, table }) => tr.setNodeAttribute(pos, 'showCount', !table.attrs.showCount)),
};

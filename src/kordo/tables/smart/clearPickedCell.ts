/*
 * Empties a single select, multiple select, member or date cell of a smart table on Backspace or
 * Delete and answers true; any other key, cell or selection, or a read-only view, gives false and
 * changes nothing.
 */
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findDataCell, findSmartTable } from '../../base/tables/tableFinders';

/** What is picked can't be edited letter by letter: a key takes it out whole. */
export function clearPickedCell(view: EditorView, event: KeyboardEvent): boolean {
  const { selection, tr, schema } = view.state;
  if (!['Backspace', 'Delete'].includes(event.key) || !view.editable || !(selection instanceof TextSelection))
    return false;
  const cell = findDataCell(selection.$from);
  if (
    !cell ||
    !['singleSelect', 'multipleSelect', 'member', 'date'].includes(typeInfoOf(cell.node).type) ||
    !findSmartTable(selection.$from)
  )
    return false;
  event.preventDefault();
  const start = cell.pos + 1;
  tr.replaceWith(start, start + cell.node.content.size, schema.nodes.p.create());
  // The new paragraph opens at start, so start + 1 is the place inside it.
  view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, start + 1))));
  return true;
}

import { TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { keepCaretAtComposition } from '../../base/page/keepCaretAtComposition';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findDataCell, findSmartTable, type TableInfo } from '../../base/tables/tableFinders';
import { recordOf } from '../cells/cellValues';

/**
 * Text that is typed over selected cells replaces that of the cells which take text, and leaves the others alone.
 * True: nothing is left to do with the text.
 */
export function typeOverCells(view: EditorView, text: string): boolean {
  const { selection, tr, schema } = view.state;
  if (!view.editable || !findSmartTable(selection.$from)) return false;
  if (!(selection instanceof CellSelection)) {
    const cell = findDataCell(selection.$from);
    return !!cell && !recordOf(cell.node).canInput;
  }
  const cells: TableInfo[] = [];
  selection.forEachCell((node, pos) => {
    if (recordOf(node).canInput) cells.push({ node, pos });
  });
  if (!cells.length) return true;
  const written = cells.find(({ pos }) => pos === selection.$headCell.pos) ?? cells[0];
  for (const { node, pos } of cells.reverse())
    tr.replaceWith(pos + 1, pos + 1 + node.content.size, schema.nodes.p.create());
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map(written.pos) + 2));
  view.dispatch((text ? tr.insertText(text) : tr).scrollIntoView());
  if (!text) keepCaretAtComposition(view);
  return text !== '';
}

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
  view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, start + 1))));
  return true;
}

import { type Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { keepCaretAtComposition } from '../../base/page/keepCaretAtComposition';
import { leaveLentCells } from '../../base/tables/LentCells';
import { findDataCell, findSmartTable, type TableInfo } from '../../base/tables/tableFinders';
import { typeText } from '../../base/writer/typeText';
import { recordOf } from '../cells/cellValues';

/** The selected cells that take text, from the first to the last. */
function cellsForText(selection: CellSelection): TableInfo[] {
  const isSmart = !!findSmartTable(selection.$from);
  const cells: TableInfo[] = [];
  selection.forEachCell((node, pos) => {
    if (!isSmart || recordOf(node).canInput) cells.push({ node, pos });
  });
  return cells;
}

/** The value of a smart table's cell may be picked, and not written. */
function isInPickedCell({ $from }: Selection): boolean {
  const cell = findSmartTable($from) && findDataCell($from);
  return !!cell && !recordOf(cell.node).canInput;
}

/**
 * Text that is typed over selected cells replaces that of the cells which take text, and leaves the others alone. If
 * nobody has chosen the cells, it replaces nothing. True: nothing is left to do with the text.
 */
export function typeOverCells(view: EditorView, text: string): boolean {
  if (leaveLentCells(view)) {
    if (text) typeText(view, text);
    else keepCaretAtComposition(view);
    return text !== '' || isInPickedCell(view.state.selection);
  }
  const { selection, tr, schema } = view.state;
  if (!view.editable) return false;
  if (!(selection instanceof CellSelection)) return isInPickedCell(selection);
  const cells = cellsForText(selection);
  if (!cells.length) return true;
  const written = cells.find(({ pos }) => pos === selection.$headCell.pos) ?? cells[0];
  // The written one last: what is typed on belongs to the same undo step only where that ended.
  for (const { node, pos } of [...cells.filter(cell => cell !== written), written]) {
    const start = tr.mapping.map(pos) + 1;
    tr.replaceWith(start, start + node.content.size, schema.nodes.p.create());
  }
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map(written.pos) + 2));
  view.dispatch((text ? tr.insertText(text) : tr).scrollIntoView());
  if (!text) keepCaretAtComposition(view);
  return text !== '';
}

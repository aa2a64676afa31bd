import { deleteSelection } from 'prosemirror-commands';
import {
  type Command,
  type EditorState,
  NodeSelection,
  Selection,
  type Transaction,
} from 'prosemirror-state';
import { deleteText } from '../document/deleteText';
import { textBeside } from '../document/places';
import { hasRole } from '../schema/nodeRoles';
import { pickedCellAround } from './cellTypeInfo';
import { findSmartTable } from './tableFinders';

/** Nobody means to write in a cell whose value is picked, where the letters would be lost. */
function passPickedCells(tr: Transaction, before: Selection): Transaction {
  const table = pickedCellAround(tr.selection.$from)?.table;
  const text =
    table && !findSmartTable(before.$from) && textBeside(tr.doc.resolve(table.pos + table.node.nodeSize));
  return text ? tr.setSelection(text) : tr;
}

/**
 * Where the selected block was deleted that ended a cell, the framework would send the caret on, into the next one; and
 * above a table into its first.
 */
export function stayInCell(tr: Transaction, { selection: deleted }: EditorState): Transaction {
  const $from = deleted instanceof NodeSelection ? tr.doc.resolve(tr.mapping.map(deleted.from)) : null;
  if (!$from || !hasRole($from.parent, 'cell')) return passPickedCells(tr, deleted);
  const { from } = tr.selection;
  if (from >= $from.start() && from <= $from.end()) return tr;
  return tr.setSelection(Selection.near(tr.doc.resolve($from.end()), -1));
}

export const deleteSelected: Command = (state, dispatch) => {
  const { tr } = state;
  if (!deleteText(tr)) return deleteSelection(state, dispatch && (tr => dispatch(stayInCell(tr, state))));
  dispatch?.(tr.scrollIntoView());
  return true;
};

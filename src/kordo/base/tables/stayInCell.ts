import { deleteSelection } from 'prosemirror-commands';
import {
  type Command,
  type EditorState,
  NodeSelection,
  Selection,
  type Transaction,
} from 'prosemirror-state';
import { hasRole } from '../schema/nodeRoles';

/** Where the selected block was deleted that ended a cell, the framework would send the caret on, into the next one. */
export function stayInCell(tr: Transaction, { selection: deleted }: EditorState): Transaction {
  const $from = deleted instanceof NodeSelection ? tr.doc.resolve(tr.mapping.map(deleted.from)) : null;
  if (!$from || !hasRole($from.parent, 'cell')) return tr;
  const { from } = tr.selection;
  if (from >= $from.start() && from <= $from.end()) return tr;
  return tr.setSelection(Selection.near(tr.doc.resolve($from.end()), -1));
}

export const deleteSelected: Command = (state, dispatch) =>
  deleteSelection(state, dispatch && (tr => dispatch(stayInCell(tr, state))));

import type { Node } from 'prosemirror-model';
import type { EditorState, Selection, Transaction } from 'prosemirror-state';
import { CellSelection, type Rect } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { findAncestorPos } from '../../base/document/findNodes';
import { findCellOf, type TableInfo } from '../../base/tables/tableFinders';
import type { TableKind } from '../../base/tables/tableKinds';
import { cellRectAt, selectedRect } from '../../base/tables/tableSelection';

/** The table of a kind that holds the selection's anchor. */
export function tableAround({ selection }: EditorState, { type }: TableKind): TableInfo | null {
  const $table = findAncestorPos(selection.$anchor, node => node.type.name === type);
  return $table && { pos: $table.pos, node: $table.nodeAfter! };
}

/** The rows and columns that are selected, or those of the caret's cell. */
export function selectedArea(selection: Selection, table: TableInfo): Rect | null {
  if (selection instanceof CellSelection && selection.$anchorCell.before(-1) === table.pos)
    return selectedRect(selection);
  const cell = findCellOf(table, selection.$from);
  return cell && cellRectAt(table, cell.pos);
}

export interface TableTask {
  tr: Transaction;
  pos: number;
  table: Node;
  value: unknown;
  state: EditorState;
  view: EditorView;
}

/** A command on the table that holds the selection's anchor; refused elsewhere, or when `change` says false. */
export function tableCommand(
  kind: TableKind,
  change: (task: TableTask) => boolean | undefined,
): CommandModule {
  return {
    execCommand({ value, state, dispatch, view }) {
      const table = tableAround(state, kind);
      if (!table) return false;
      if (!dispatch) return true;
      const { tr } = state;
      if (change({ tr, pos: table.pos, table: table.node, value, state, view }) === false) return false;
      dispatch(tr);
      return true;
    },
    queryCommandEnabled: ({ state }) => !!tableAround(state, kind),
  };
}

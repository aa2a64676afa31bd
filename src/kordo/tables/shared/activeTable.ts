import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorState, Selection, StateField } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { canWrite } from '../../base/editor/noteLives';
import { findAnyTable, type TableInfo } from '../../base/tables/tableFinders';
import { getSelectedCellInfo, type SelectedCellInfo } from '../../base/tables/tableSelection';
import { hasSameGrid } from './tableGrid';

/** The class and the marks of one decoration of the table. */
export type TableSpec = readonly [className: string, marks: object];

export type SpecsOf = (
  selection: Selection,
  info: SelectedCellInfo,
  editable: boolean,
  table: TableInfo,
) => TableSpec[];

interface ActiveTable {
  table: TableInfo;
  /** The caret's cell, as the numbers of its row and of the cell in it; a block of cells has none. */
  place: string | null;
  specs: readonly TableSpec[];
  editable: boolean;
}

export interface ActiveTableState {
  decos: DecorationSet;
  active: ActiveTable | null;
}

const idle: ActiveTableState = { decos: DecorationSet.empty, active: null };

function placeIn(selection: Selection, table: TableInfo): string | null {
  if (selection instanceof CellSelection) return null;
  const { $from, $to } = selection;
  const depth = $from.doc.resolve(table.pos).depth + 1;
  const of = (at: ResolvedPos) => `${at.index(depth)} ${at.depth > depth ? at.index(depth + 1) : -1}`;
  return of($from) === of($to) ? of($from) : null;
}

function draw(doc: Node, active: ActiveTable | null): ActiveTableState {
  if (!active) return idle;
  const { pos, node } = active.table;
  const decorations = active.specs.map(([name, marks]) =>
    Decoration.node(pos, pos + node.nodeSize, name ? { class: name } : {}, marks),
  );
  return { active, decos: DecorationSet.create(doc, decorations) };
}

/** The table with the selection learns of it by its decorations. Typing in a cell changes nothing of them. */
export function activeTableTracker(
  findTable: ($pos: ResolvedPos) => TableInfo | null,
  specsOf: SpecsOf,
): StateField<ActiveTableState> {
  const find = (selection: Selection, before: ActiveTable | null): ActiveTable | null => {
    const table = findTable(selection.$from);
    if (!table || findTable(selection.$to)?.pos !== table.pos) return null;
    // Of tables within each other only the inner one shows what can be done.
    if (findAnyTable(selection.$from)?.pos !== table.pos) return null;
    const editable = canWrite();
    const place = placeIn(selection, table);
    const isSame =
      place !== null &&
      before?.place === place &&
      before.editable === editable &&
      hasSameGrid(before.table.node, table.node);
    if (isSame) return { ...before, table };
    const info = getSelectedCellInfo(selection);
    return info && { table, place, specs: specsOf(selection, info, editable, table), editable };
  };
  return {
    init: (_config, { doc, selection }: EditorState) => (doc ? draw(doc, find(selection, null)) : idle),
    apply(tr, before, _old, { doc, selection }) {
      const isCurrent = !before.active || before.active.editable === canWrite();
      if (!tr.docChanged && !tr.selectionSet && isCurrent) return before;
      const active = find(selection, before.active);
      return active || before.active ? draw(doc, active) : before;
    },
  };
}

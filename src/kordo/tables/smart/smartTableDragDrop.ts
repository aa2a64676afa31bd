/*
 * Decides where a drag would land in or around smart tables, and performs the drop. The cursor
 * function sorts drags by origin: content from outside tables is fitted to a text position, while
 * rows and columns get a line. The drop handler places a selected file itself and hands the rest
 * to the shared cell code.
 */
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { dragOf } from '../../base/editor/frameworkInternals';
import type { DropCursorAnswer } from '../../base/editor/viewHooks';
import { findDataCell, findSmartTable } from '../../base/tables/tableFinders';
import { tableKinds } from '../../base/tables/tableKinds';
import { cellDrops } from '../shared/moving/cellDrops.carried';
import {
  type DropHandler,
  dragImageOf,
  isBesideRow,
  isTablePart,
  lineCursor,
  posAt,
  tableUnder,
} from '../shared/moving/tableDragDrop';

export const smartTableDragImage = dragImageOf(tableKinds.smarttable);

/** Over a cell, other content may only go where text stands. */
function cursorInCell(view: EditorView, x: number, y: number): DropCursorAnswer | undefined {
  const at = view.posAtCoords({ left: x, top: y });
  if (!at) return undefined;
  const { doc } = view.state;
  const $inside = doc.resolve(at.inside >= 0 ? at.inside : at.pos);
  if (!findDataCell($inside, true)) return undefined;
  const $pos = doc.resolve(at.pos);
  const parent = $pos.parent.type.name;
  // Between cells, one step back enters the end of the cell before; directly in a cell, one step
  // forward enters its next child. With a cell at 20 and its paragraph at 21, position 21 becomes
  // 22, where text can stand.
  const step = parent === 'tr' ? -1 : parent === 'td' ? 1 : 0;
  // With the table or the document as parent, the nearest position lies outside the cells, so the
  // start of the node under the pointer is taken instead.
  const $adjusted =
    parent === 'smarttable' || parent === 'doc' ? doc.resolve(at.inside + 1) : doc.resolve(at.pos + step);
  const { name } = $adjusted.parent.type;
  return { target: name === 'td' || name === 'p' ? String($adjusted.pos) : -1 };
}

export function smartTableDropCursor(
  view: EditorView,
  pos: number | null,
  x: number,
  y: number,
  thickness: number,
): DropCursorAnswer | undefined {
  const drag = dragOf(view);
  if (!drag || drag.tableType === 'table') return undefined;
  if (drag.tableType !== 'smarttable') return cursorInCell(view, x, y);
  // Cleared on each call, so that a position from an earlier pointer move can't outlast a return
  // without a line.
  drag.tableDropPos = null;
  const table = tableUnder(view, tableKinds.smarttable, pos, x, y);
  if (!table) return undefined;
  if (drag.tableDrag === 'column' || drag.tableDrag === 'row')
    return lineCursor(view, table, drag, { x, y, thickness });
  const isOverTable = isTablePart(drag.slice) && !!findSmartTable(posAt(view, x, y), true);
  const isBeside = pos !== null && isBesideRow(view.state.doc.resolve(pos));
  // A null target answers for the places recognised here, undefined for the others.
  return isOverTable || isBeside ? { target: null } : undefined;
}

/** A file goes into the cell under the pointer, of whatever table. */
export const smartTableDropHandler: DropHandler = (view, coords, slice, drag) => {
  const { selection, doc } = view.state;
  // Becomes false for another selection and null for a point outside the view; both lead on to the
  // cell drop.
  const at =
    selection instanceof NodeSelection && selection.node.type.name === 'file' && view.posAtCoords(coords);
  // Adding one enters the node under the pointer: inside 20 gives 21. An inside of -1 is raised to
  // 0 first and gives 1.
  if (at && drag.slice && findDataCell(doc.resolve(at.pos), true))
    return { insertPos: Math.max(at.inside, 0) + 1 };
  return cellDrops().dropCells(tableKinds.smarttable, view, coords, slice, drag);
};

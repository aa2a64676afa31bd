/*
 * Answers drags over plain tables by giving the shared table code the kind `tableKinds.table`. A
 * drop goes straight to `dropCells`. While the pointer moves, `tableDropCursor` picks the sign for
 * it: a line for dragged columns or rows, a rectangle from `blockRect` for other parts of a table.
 */
import type { Slice } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { dragOf } from '../../base/editor/frameworkInternals';
import type { DropCursorAnswer, DropCursorRect } from '../../base/editor/viewHooks';
import { findAnyCell, findAnyTable, type TableInfo } from '../../base/tables/tableFinders';
import { tableKinds } from '../../base/tables/tableKinds';
import { cellRectAt } from '../../base/tables/tableSelection';
import { cellDrops } from '../shared/moving/cellDrops.carried';
import { sliceToCellGrid } from '../shared/moving/sliceToCellGrid';
import {
  type DropHandler,
  dragImageOf,
  isBesideRow,
  isTablePart,
  lineCursor,
  tableAt,
  tableUnder,
} from '../shared/moving/tableDragDrop';

export const tableDragImage = dragImageOf(tableKinds.table);

export const tableDropHandler: DropHandler = (...drop) => cellDrops().dropCells(tableKinds.table, ...drop);

/** The cells that a dropped block would cover. */
function blockRect(view: EditorView, cell: TableInfo, slice: Slice): DropCursorRect {
  const table = findAnyTable(view.state.doc.resolve(cell.pos))!;
  const map = TableMap.get(table.node);
  const { width, height } = sliceToCellGrid(slice) ?? { width: 1, height: 1 };
  const { left, top } = cellRectAt(table, cell.pos);
  // The rectangle stops at the edge of the table. A block 3 wide at column 1 of a table 2 wide
  // gets `right` = min(4, 2) = 2, and ` overX` as 4 > 2.
  const right = Math.min(left + width, map.width);
  const bottom = Math.min(top + height, map.height);
  const last = table.pos + 1 + map.map[(bottom - 1) * map.width + right - 1];
  const box = (pos: number) => (view.nodeDOM(pos) as HTMLElement).getBoundingClientRect();
  const [from, to] = [box(cell.pos), box(last)];
  const over = `${left + width > map.width ? ' overX' : ''}${top + height > map.height ? ' overY' : ''}`;
  const parent =
    (view.nodeDOM(table.pos) as HTMLElement).querySelector<HTMLElement>('[data-cells]') ?? undefined;
  return {
    left: from.left,
    top: from.top,
    right: to.right,
    bottom: to.bottom,
    class: `rectangle${over}`,
    parent,
  };
}

export function tableDropCursor(
  view: EditorView,
  pos: number | null,
  x: number,
  y: number,
  thickness: number,
): DropCursorAnswer | undefined {
  const drag = dragOf(view);
  if (drag?.tableType !== 'table') return undefined;
  // Cleared before the early returns, so that none of them leaves the position of an earlier move
  // behind.
  drag.tableDropPos = null;
  const table = tableUnder(view, tableKinds.table, pos, x, y);
  if (!table) return undefined;
  if (drag.tableDrag === 'column' || drag.tableDrag === 'row')
    return lineCursor(view, table, drag, { x, y, thickness });
  const { slice } = drag;
  if (isTablePart(slice)) {
    const at = view.posAtCoords({ left: x, top: y });
    // `inside` is -1 where the point lies in no node below the document; then the plain position
    // has to do.
    const $inside = at && view.state.doc.resolve(at.inside >= 0 ? at.inside : at.pos);
    const cell = findAnyCell($inside, true);
    // The target names table and cell, so it stays the same while the pointer moves within one
    // cell.
    if (cell && tableAt($inside, tableKinds.table))
      return { target: `table ${table.pos} pos ${cell.pos}`, getRect: () => blockRect(view, cell, slice) };
  }
  return pos !== null && isBesideRow(view.state.doc.resolve(pos)) ? { target: null } : undefined;
}

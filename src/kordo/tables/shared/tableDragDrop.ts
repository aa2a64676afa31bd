/*
 * Handles a drag of plain table cells from its outline, through the drop cursor, to the change of
 * the document. While the pointer moves, tableDropCursor either lets lineCursor store a table
 * position and line index in the drag record, or outlines the cells that a block would cover. On
 * the drop, tableDropHandler reads that record, takes moved columns or rows out first, makes room
 * or finds the target cell, and pastes the grid there. Its steps are dispatched to one VirtualView
 * and committed at the end, and positions are looked up again after steps that shift them.
 */
import type { ResolvedPos, Slice } from 'prosemirror-model';
import { NodeSelection, type Selection } from 'prosemirror-state';
import { CellSelection, type Rect, TableMap } from 'prosemirror-tables';
import { dropPoint } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type {
  DragImage,
  DragRecord,
  DropAnswer,
  DropCursorAnswer,
  DropCursorRect,
} from '../../base/editor/viewHooks';
import { getColumnWidths, syncColumnWidths } from '../../base/tables/columnWidths';
import { type TableKind, tableKinds } from '../../base/tables/tableKinds';
import { cellRectAt, selectedRect } from '../../base/tables/tableSelection';
import { deleteColumns, deleteRows, insertColumn, insertRow } from '../../base/tables/tableStructure';
import { findAnyTable, findDataCell, type TableInfo } from '../../base/utils/tableFinders';
import { VirtualView } from '../../base/utils/VirtualView';
import { pasteCellGrid, sliceToCellGrid } from './cellGrid';
import './dragGhosts.css';

/** What the drop cursor finds out for the drop. */
export interface TableDrag extends Partial<DragRecord> {
  /**
   * The position right before the table, set by lineCursor for columns and rows. When it is a
   * number, the drop goes by it and not by the pointer's coordinates.
   */
  tableDropPos?: number | null;
  /**
   * The boundary counted from 0, so that it can equal the number of columns or rows. It refers to
   * the table before the dragged lines leave it, until takeLinesOut corrects it.
   */
  tableDropIndex?: number;
}

/**
 * The cast makes no copy: what lineCursor writes ends up in the very object that the view holds.
 */
export const tableDragOf = (view: EditorView): TableDrag | null =>
  view.dragging as unknown as TableDrag | null;

const ghost = (name: string, ...children: HTMLElement[]): HTMLElement => {
  const element = document.createElement('div');
  element.className = `ghost_VqTable${name}`;
  element.append(...children);
  return element;
};

/** The outline of what is dragged: columns, rows, a block of cells or the table. */
export const dragImageOf =
  ({ tag }: TableKind) =>
  (view: EditorView, event: DragEvent, selection: Selection): DragImage | undefined => {
    const drag = tableDragOf(view);
    const table = (event.target as Element).closest?.(tag.toLowerCase());
    if (!drag || !table || !(selection instanceof CellSelection)) return undefined;
    const { left, top } = table.getBoundingClientRect();
    // A pointer left of or above the table's corner counts as 0, so the offsets never become
    // negative.
    const [x, y] = [Math.max(0, event.clientX - left), Math.max(0, event.clientY - top)];
    const element = document.createElement(tag.toLowerCase());
    element.className = 'ghost__VqTable';
    const { tableDrag, tableDragCount = 0 } = drag;
    if (tableDrag === 'column') element.append(ghost('Column'));
    else if (tableDrag === 'row') element.append(ghost('Row'));
    else if (tableDrag === 'table')
      element.append(ghost('Full', ghost('Sides'), ghost('Handle'), ghost('Cells')));
    else element.append(ghost('Cells'));
    if (tableDragCount > 0) {
      const count = ghost('Count');
      count.textContent = String(tableDragCount);
      element.append(count);
    }
    return { element, ...(tableDrag !== 'column' && { x }), ...(tableDrag !== 'row' && { y }) };
  };

export const tableDragImage = dragImageOf(tableKinds.table);

export function posAt(view: EditorView, left: number, top: number): ResolvedPos | null {
  const at = view.posAtCoords({ left, top });
  return at && view.state.doc.resolve(at.pos);
}

const tableAt = ($pos: ResolvedPos | null, { type }: TableKind): TableInfo | null => {
  const table = findAnyTable($pos, true);
  return table?.node.type.name === type ? table : null;
};

/** The table that a drag is over, or beside. */
export function tableUnder(
  view: EditorView,
  kind: TableKind,
  pos: number | null,
  x: number,
  y: number,
): TableInfo | null {
  const given = pos === null ? null : tableAt(view.state.doc.resolve(pos), kind);
  if (given) return given;
  // The given position may lie beside the table, so places 80 pixels to the right and left at the
  // same height are tried before the pointer's own.
  for (const left of [x + 80, x - 80, x]) {
    const found = tableAt(posAt(view, left, y), kind);
    if (found) return found;
  }
  return null;
}

/** Between which columns or rows the dragged ones would go, and the line that shows it. */
export function lineCursor(
  view: EditorView,
  { pos, node }: TableInfo,
  drag: TableDrag,
  { x, y, thickness }: { x: number; y: number; thickness: number },
): DropCursorAnswer | undefined {
  const element = view.nodeDOM(pos) as HTMLElement | null;
  const rows = Array.from(element?.querySelector('tbody')?.children ?? [], row =>
    row.getBoundingClientRect(),
  );
  if (!rows.length) return undefined;
  const { left, right, top } = rows[0];
  const { bottom } = rows[rows.length - 1];
  const isColumn = drag.tableDrag === 'column';
  const sizes = isColumn ? getColumnWidths(node).map(({ width }) => width) : rows.map(({ height }) => height);
  let line = isColumn ? left : top;
  let index = 0;
  // The boundary moves on once the pointer reaches the middle of a line. For rows of 40 and 60
  // from top 100, y at 150 passes the middle 120 but not 170, which gives index 1 and a line at
  // 140.
  for (; index < sizes.length && line + sizes[index] / 2 <= (isColumn ? x : y); index++) line += sizes[index];
  drag.tableDropPos = pos;
  drag.tableDropIndex = index;
  const half = thickness / 2;
  const rect: DropCursorRect = isColumn
    ? { left: line - half, right: line + half, top, bottom }
    : { left, right, top: line - half, bottom: line + half };
  return { target: `table ${pos} ${isColumn ? 'col' : 'row'} ${index}`, getRect: () => rect };
}

/** The cells that a dropped block would cover. */
function blockRect(view: EditorView, cell: TableInfo, slice: Slice): DropCursorRect {
  const table = findAnyTable(view.state.doc.resolve(cell.pos))!;
  const map = TableMap.get(table.node);
  const { width, height } = sliceToCellGrid(slice) ?? { width: 1, height: 1 };
  const { left, top } = cellRectAt(table, cell.pos);
  const right = Math.min(left + width, map.width);
  const bottom = Math.min(top + height, map.height);
  // The map lists cell offsets row by row, counted from inside the table, hence the 1. In a table
  // 4 wide and 3 high, a 3 by 2 block at left 2, top 1 is cut to right 4, bottom 3, so the last
  // cell is entry 2 * 4 + 4 - 1 = 11. Its width sticks out (5 > 4) and gets overX; its height just
  // fits (3 > 3 is false).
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

export const isTablePart = (slice: Slice | null | undefined): slice is Slice =>
  !!slice && slice.openStart < 3 && !!slice.content.firstChild?.type.spec.tableRole;

export function isBesideRow($pos: ResolvedPos): boolean {
  return [$pos.nodeBefore, $pos.nodeAfter].some(node => node?.type.name === 'tr');
}

export function tableDropCursor(
  view: EditorView,
  pos: number | null,
  x: number,
  y: number,
  thickness: number,
): DropCursorAnswer | undefined {
  const drag = tableDragOf(view);
  if (drag?.tableType !== 'table') return undefined;
  // Cleared at each move, or a boundary found earlier would still steer a drop that now happens
  // elsewhere.
  drag.tableDropPos = null;
  const table = tableUnder(view, tableKinds.table, pos, x, y);
  if (!table) return undefined;
  if (drag.tableDrag === 'column' || drag.tableDrag === 'row')
    return lineCursor(view, table, drag, { x, y, thickness });
  const { slice } = drag;
  if (isTablePart(slice)) {
    const at = view.posAtCoords({ left: x, top: y });
    // At the top level of the document inside is -1, which can't be resolved, so the plain
    // position serves there.
    const $inside = at && view.state.doc.resolve(at.inside >= 0 ? at.inside : at.pos);
    const cell = findDataCell($inside, true);
    if (cell && tableAt($inside, tableKinds.table))
      return { target: `table ${table.pos} pos ${cell.pos}`, getRect: () => blockRect(view, cell, slice) };
  }
  return pos !== null && isBesideRow(view.state.doc.resolve(pos)) ? { target: null } : undefined;
}

/** Takes the dragged columns or rows out of their table. Says where the others now go, or that all was selected. */
export function takeLinesOut(
  batch: VirtualView,
  drag: TableDrag,
  source: TableInfo,
  rect: Rect,
  isSameTable: boolean,
): 'done' | 'same' {
  const { tr } = batch.state;
  const isColumn = drag.tableDrag === 'column';
  const [start, end] = isColumn ? [rect.left, rect.right] : [rect.top, rect.bottom];
  const isOut = isColumn ? deleteColumns(tr, source.pos, start, end) : deleteRows(tr, source.pos, start, end);
  // Returning before the dispatch leaves the document as it was. In another table's case the
  // source is deleted whole, since no table can remain without lines.
  if (!isOut && isSameTable) return 'same';
  if (!isOut) tr.delete(source.pos, source.pos + source.node.nodeSize);
  const index = drag.tableDropIndex ?? 0;
  if (isSameTable && start < index) drag.tableDropIndex = Math.max(start, index - (end - start));
  batch.dispatch(tr);
  // The originals are gone by now, so from here on the drag counts as a copy.
  drag.move = false;
  return 'done';
}

const holdsEmptyParagraph = ({ node }: TableInfo) =>
  node.childCount === 1 && node.firstChild!.type.name === 'p' && node.firstChild!.content.size === 0;

/** Moves or copies columns, rows and blocks of cells of plain tables. */
export function tableDropHandler(
  view: EditorView,
  coords: { left: number; top: number },
  slice: Slice,
  drag: TableDrag,
): boolean | DropAnswer {
  const { selection, doc } = view.state;
  const source = findAnyTable(selection.$from);
  if (drag.tableType === 'smarttable' || source?.node.type.name !== 'table') return false;
  const { tableDrag, tableDropPos } = drag;
  const isLines = tableDrag === 'column' || tableDrag === 'row';
  // From right before the table, 3 steps in enter the table, its first row and its first cell, so
  // the place is sure to be in that table.
  const $drop =
    typeof tableDropPos === 'number' ? doc.resolve(tableDropPos + 3) : posAt(view, coords.left, coords.top);
  if (!$drop) return false;
  const batch = new VirtualView(view, { drop: $drop });
  const isSameTable = tableAt($drop, tableKinds.table)?.pos === source.pos;

  if (drag.move && selection instanceof CellSelection) {
    if (isLines) {
      if (takeLinesOut(batch, drag, source, selectedRect(selection), isSameTable) === 'same')
        return batch.commit(true);
    } else if (selection.isColSelection() && selection.isRowSelection() && !isSameTable)
      batch.dispatch(batch.state.tr.setSelection(NodeSelection.create(doc, source.pos)));
  }

  // Looked up in the batch, because $drop still belongs to the document before the lines were
  // taken out.
  const target = tableAt(batch.$.drop, tableKinds.table);
  if (!target) {
    const insertPos = dropPoint(batch.state.doc, batch.$.drop.pos, slice) ?? batch.$.drop.pos;
    return { tr: batch.tr, insertPos };
  }
  const cell = findDataCell(batch.$.drop);
  if (!cell && !isLines) return batch.commit(true);
  const block = sliceToCellGrid(slice);
  if (!block) {
    // An empty paragraph has size 2, so the range from 1 to 3 past the cell's start covers just
    // that paragraph, and the dropped content replaces it.
    return cell && holdsEmptyParagraph(cell)
      ? batch.commit({ insertPos: cell.pos + 1, insertTo: cell.pos + 3 })
      : batch.commit(false);
  }

  let place: Pick<Rect, 'top' | 'left'>;
  if (isLines) {
    const index = drag.tableDropIndex ?? 0;
    const { tr } = batch.state;
    const isColumn = tableDrag === 'column';
    // Inserting at the same index each time pushes the earlier new lines along. Two columns at
    // index 3 leave 3 and 4 empty for the paste.
    for (let i = 0; i < (isColumn ? block.width : block.height); i++)
      if (isColumn) insertColumn(tr, target.pos, index);
      else insertRow(tr, target.pos, index);
    batch.dispatch(tr);
    place = isColumn ? { top: 0, left: index } : { top: index, left: 0 };
  } else {
    // The source is emptied before the paste; the other way round, a block dropped partly onto its
    // old place would lose its new cells. The target is then searched anew, since the deletion may
    // have shifted it.
    if (drag.move) batch.dispatch(batch.state.tr.deleteSelection());
    const left = findDataCell(batch.$.drop);
    const table = tableAt(batch.$.drop, tableKinds.table);
    if (!left || !table) return batch.commit(true);
    place = cellRectAt(table, left.pos);
  }
  const { pos } = tableAt(batch.$.drop, tableKinds.table) ?? target;
  pasteCellGrid(batch, pos + 1, place, block);
  // This comes last because it has to see the inserted columns and the pasted cells.
  batch.dispatch(syncColumnWidths(batch.state.tr, batch.state.doc.resolve(pos)));
  return batch.commit(true);
}

import type { Slice } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { dropPoint } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type { DropAnswer, DropCursorAnswer } from '../../base/editor/viewHooks';
import { syncColumnWidths } from '../../base/tables/columnWidths';
import { tableKinds } from '../../base/tables/tableKinds';
import { cellRectAt, selectedRect } from '../../base/tables/tableSelection';
import { copyRowTypes, insertColumn, insertRow } from '../../base/tables/tableStructure';
import { findDataCell, findSmartTable } from '../../base/utils/tableFinders';
import { VirtualView } from '../../base/utils/VirtualView';
import { pasteCellGrid, sliceToCellGrid } from '../shared/cellGrid';
import {
  dragImageOf,
  isBesideRow,
  isTablePart,
  lineCursor,
  posAt,
  type TableDrag,
  tableDragOf,
  tableUnder,
  takeLinesOut,
} from '../shared/tableDragDrop';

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
  const step = parent === 'tr' ? -1 : parent === 'td' ? 1 : 0;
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
  const drag = tableDragOf(view);
  if (!drag || drag.tableType === 'table') return undefined;
  if (drag.tableType !== 'smarttable') return cursorInCell(view, x, y);
  drag.tableDropPos = null;
  const table = tableUnder(view, tableKinds.smarttable, pos, x, y);
  if (!table) return undefined;
  if (drag.tableDrag === 'column' || drag.tableDrag === 'row')
    return lineCursor(view, table, drag, { x, y, thickness });
  const isOverTable = isTablePart(drag.slice) && !!findSmartTable(posAt(view, x, y), true);
  const isBeside = pos !== null && isBesideRow(view.state.doc.resolve(pos));
  return isOverTable || isBeside ? { target: null } : undefined;
}

/** Moves or copies columns, rows and cells of smart tables. */
export function smartTableDropHandler(
  view: EditorView,
  coords: { left: number; top: number },
  slice: Slice,
  drag: TableDrag,
): boolean | DropAnswer {
  const { selection, doc } = view.state;
  const { tableDrag, tableDropPos } = drag;
  const isLines = tableDrag === 'column' || tableDrag === 'row';
  const at = view.posAtCoords(coords);
  const $drop = typeof tableDropPos === 'number' ? doc.resolve(tableDropPos + 3) : at && doc.resolve(at.pos);
  if (!$drop) return false;
  const isFile = selection instanceof NodeSelection && selection.node.type.name === 'file';
  if (isFile && at && findDataCell($drop, true)) return { insertPos: Math.max(at.inside, 0) + 1 };

  const source = findSmartTable(selection.$from);
  if (!source || (drag.tableType && drag.tableType !== 'smarttable')) return false;
  const batch = new VirtualView(view, { drop: $drop });
  const isSameTable = findSmartTable($drop)?.pos === source.pos;
  if (drag.move && selection instanceof CellSelection) {
    if (isLines) {
      if (takeLinesOut(batch, drag, source, selectedRect(selection), isSameTable) === 'same')
        return batch.commit(true);
    } else if (selection.isColSelection() && selection.isRowSelection() && !isSameTable)
      batch.dispatch(batch.state.tr.setSelection(NodeSelection.create(doc, source.pos)));
  }

  const target = findSmartTable(batch.$.drop);
  if (!target) {
    const insertPos = dropPoint(batch.state.doc, batch.$.drop.pos, slice) ?? batch.$.drop.pos;
    return { tr: batch.tr, insertPos };
  }
  const cell = findDataCell(batch.$.drop);
  if (!cell && !isLines) return batch.commit(true);
  const grid = sliceToCellGrid(slice);
  if (!grid) {
    const isBlank =
      cell?.node.childCount === 1 && cell.node.firstChild!.type.name === 'p' && !cell.node.textContent;
    return isBlank && cell.node.firstChild!.content.size === 0
      ? batch.commit({ insertPos: cell.pos + 1, insertTo: cell.pos + 3 })
      : batch.commit(false);
  }

  const index = drag.tableDropIndex ?? 0;
  let { pos } = target;
  let place = { top: 0, left: index };
  if (isLines) {
    const { tr } = batch.state;
    if (tableDrag === 'column')
      for (let i = grid.width - 1; i >= 0; i--) {
        const typeInfo = grid.rows[0].maybeChild(i)?.attrs.typeInfo;
        insertColumn(tr, pos, index, { head: drag.tableHeadInfos?.[i], typeInfo });
      }
    else {
      grid.rows.forEach((row, i) => {
        insertRow(tr, pos, index + i, row.content);
      });
      place = { top: index, left: 0 };
    }
    batch.dispatch(tr);
  } else {
    // What is moved leaves its old place, as in a plain table.
    if (drag.move) batch.dispatch(batch.state.tr.deleteSelection());
    const free = findDataCell(batch.$.drop);
    const table = findSmartTable(batch.$.drop);
    if (!free || !table) return batch.commit(true);
    ({ pos } = table);
    place = cellRectAt(table, free.pos);
  }
  pasteCellGrid(batch, pos + 1, place, grid);
  batch.dispatch(syncColumnWidths(batch.state.tr, batch.state.doc.resolve(pos)));
  batch.commit(true);
  if (tableDrag === 'row') {
    const { tr } = view.state;
    for (let row = index; row < index + grid.height; row++) copyRowTypes(tr, pos, row, undefined, true);
    if (tr.docChanged) view.dispatch(tr);
  }
  return true;
}

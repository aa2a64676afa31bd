import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import { NodeSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, type Rect, TableMap } from 'prosemirror-tables';
import { dropPoint } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type { DropAnswer } from '../../../base/editor/viewHooks';
import { type CellTypeInfo, typeInfoOf } from '../../../base/tables/cellTypeInfo';
import { getColumnWidths, syncColumnWidths } from '../../../base/tables/columnWidths';
import { findAnyCell, findAnyTable, findCellOf, type TableInfo } from '../../../base/tables/tableFinders';
import type { TableKind } from '../../../base/tables/tableKinds';
import { cellRectAt, selectedRect } from '../../../base/tables/tableSelection';
import { isEmpty } from '../../cells/cellValues';
import { conversions } from '../../cells/conversions.carried';
import { deleteColumns, deleteRows, insertColumn, insertRow, typeOfColumn } from '../tableStructure';
import { cellGrids } from './cellGrids.carried';
import { type CellGrid, columnsOf, sliceToCellGrid } from './sliceToCellGrid';
import { posAt, type TableDrag, tableAt } from './tableDragDrop';
import { VirtualView } from './VirtualView';

/** What a cell holds goes with the line that it begins in: the part of it that stays behind is empty. */
function emptyWhatStays(tr: Transaction, { pos, node }: TableInfo, isColumn: boolean, rect: Rect): void {
  const map = TableMap.get(node);
  for (const offset of map.cellsInRect(rect).reverse()) {
    const { left, right, top, bottom } = map.findCell(offset);
    const isCut = isColumn
      ? left >= rect.left && right > rect.right
      : top >= rect.top && bottom > rect.bottom;
    if (!isCut) continue;
    const cell = node.nodeAt(offset)!;
    const typeInfo = isColumn ? typeOfColumn(node, rect.right) : cell.attrs.typeInfo;
    const at = pos + 1 + offset;
    tr.replaceWith(at, at + cell.nodeSize, cellGrids().emptyPart(cell, { typeInfo }));
  }
}

/** Takes the dragged columns or rows out of their table. Says where the others now go, or that all was selected. */
function takeLinesOut(
  batch: VirtualView,
  drag: TableDrag,
  source: TableInfo,
  rect: Rect,
  isSameTable: boolean,
): 'done' | 'same' {
  const { tr } = batch.state;
  const isColumn = drag.tableDrag === 'column';
  const [start, end] = isColumn ? [rect.left, rect.right] : [rect.top, rect.bottom];
  emptyWhatStays(tr, source, isColumn, rect);
  const isOut = isColumn ? deleteColumns(tr, source.pos, start, end) : deleteRows(tr, source.pos, start, end);
  if (!isOut && isSameTable) return 'same';
  if (!isOut) tr.delete(source.pos, source.pos + source.node.nodeSize);
  const index = drag.tableDropIndex ?? 0;
  if (isSameTable && start < index) drag.tableDropIndex = Math.max(start, index - (end - start));
  batch.dispatch(tr);
  drag.move = false;
  return 'done';
}

type Adapt = (cell: Node, typeInfo: CellTypeInfo) => Node;

/** A cell of a moved column. One that has another type than that, and holds something, stays as it is. */
const carryInColumn: Adapt = (cell, typeInfo) =>
  typeInfoOf(cell).type === typeInfo.type || isEmpty(cell) ? conversions().fitCell(cell, typeInfo) : cell;

/** Whether a smart table, from a column on, has no place for something that the cells hold. */
function wouldLose(grid: CellGrid, table: TableInfo, left: number, adapt: Adapt): boolean {
  if (table.node.type.name !== 'smarttable') return false;
  const { width } = TableMap.get(table.node);
  const columns = columnsOf(grid.rows);
  return grid.rows.some((row, y) =>
    row.content.some((cell, i) => {
      const column = left + columns[y][i];
      return column < width && !conversions().arrivesWhole(cell, typeOfColumn(table.node, column), adapt);
    }),
  );
}

/** Whether columns or rows would land where they are. That mustn't part the merged cells which cross them. */
function isAtHome({ tableDrag, tableDropIndex = 0 }: TableDrag, { left, right, top, bottom }: Rect): boolean {
  if (tableDrag === 'column') return left <= tableDropIndex && tableDropIndex <= right;
  return tableDrag === 'row' && top <= tableDropIndex && tableDropIndex <= bottom;
}

/** Whether the place lies in what is dragged, or a block of cells would cover the cell that it is dragged out of. */
function wouldCoverItself(
  over: TableInfo,
  $drop: ResolvedPos,
  selection: CellSelection,
  grid: CellGrid | null,
): boolean {
  if (selection.ranges.some(({ $from, $to }) => $from.pos <= over.pos && over.pos < $to.pos)) return true;
  const source = findCellOf(over, selection.$anchorCell);
  const first = findCellOf(over, $drop);
  if (!grid || !source || !first) return false;
  const [held, { left, top }] = [cellRectAt(over, source.pos), cellRectAt(over, first.pos)];
  return (
    left < held.right && held.left < left + grid.width && top < held.bottom && held.top < top + grid.height
  );
}

const holdsEmptyParagraph = ({ node }: TableInfo) =>
  node.childCount === 1 && node.firstChild!.type.name === 'p' && node.firstChild!.content.size === 0;

/** Beside all tables the cells become one of their own. It stands between lines, and parts none. */
function dropAsTable({ tr, state, $ }: VirtualView, source: Node, slice: Slice): DropAnswer {
  if (slice.content.firstChild?.isInline) return { tr };
  const whole = new Slice(Fragment.from(source), 0, 0);
  const insertPos = dropPoint(state.doc, $.drop.pos, whole) ?? $.drop.pos;
  const isWhole = slice.content.firstChild?.type === source.type;
  return { tr, insertPos, ...(isWhole && { slice: new Slice(slice.content, 0, 0) }) };
}

/** New columns are as wide as they were, and of the same types. */
function insertDraggedColumns(
  tr: Transaction,
  pos: number,
  { tableDropIndex = 0, tableHeadInfos }: TableDrag,
  source: Node,
  left: number | undefined,
  count: number,
): void {
  const widths = left === undefined ? [] : getColumnWidths(source).slice(left);
  // A merged cell on top has the type of its first column alone.
  const types = widths.map((_, i) => typeOfColumn(source, left! + i));
  for (let i = count - 1; i >= 0; i--)
    insertColumn(tr, pos, tableDropIndex, {
      width: widths[i]?.width,
      head: tableHeadInfos?.[i],
      typeInfo: types[i],
    });
}

/** Moves or copies columns, rows and blocks of cells among the tables of a kind. */
export function dropCells(
  kind: TableKind,
  view: EditorView,
  coords: { left: number; top: number },
  slice: Slice,
  drag: TableDrag,
): boolean | DropAnswer {
  const { selection, doc } = view.state;
  const source = findAnyTable(selection.$from);
  if (source?.node.type.name !== kind.type || (drag.tableType ?? kind.type) !== kind.type) return false;
  const { tableDrag, tableDropPos } = drag;
  const isLines = tableDrag === 'column' || tableDrag === 'row';
  const $drop =
    typeof tableDropPos === 'number' ? doc.resolve(tableDropPos + 3) : posAt(view, coords.left, coords.top);
  if (!$drop) return false;
  const batch = new VirtualView(view, { drop: $drop });
  const over = tableAt($drop, kind);
  // A whole table would overwrite the cells that it lands on.
  if (over && tableDrag === 'table') return true;
  const isSameTable = over?.pos === source.pos;
  const dragged = selection instanceof CellSelection ? selectedRect(selection) : null;
  if (drag.move && isSameTable && dragged && isAtHome(drag, dragged)) return true;
  // Suited to the text under the pointer, a row that is one merged cell would be words, and a heading in a cell a
  // plain line.
  const suited = sliceToCellGrid(slice);
  const grid = drag.slice && (suited || isLines) ? sliceToCellGrid(drag.slice) : suited;
  // Beside a table that lies in a cell there is none to write over but the one that holds it.
  const beside = over && grid && !isLines ? findAnyCell($drop, true) : null;
  if (over && beside && beside.pos < over.pos) return true;
  if (
    over &&
    !isSameTable &&
    dragged &&
    wouldCoverItself(over, $drop, selection as CellSelection, isLines ? null : grid)
  )
    return true;
  // A row that stays in its table keeps its columns, of which it may be the only one that tells the types.
  const { carryCell, fitCell } = conversions();
  const carryInRow: Adapt = isSameTable ? cell => cell : carryCell;
  const adapt = tableDrag === 'row' ? carryInRow : tableDrag === 'column' ? carryInColumn : fitCell;
  // A move destroys nothing: rows that would lose something are copied, and a block stays where it is.
  if (drag.move && grid && over && tableDrag !== 'column') {
    const first = isLines ? null : findAnyCell($drop, true);
    if (wouldLose(grid, over, first ? cellRectAt(over, first.pos).left : 0, adapt)) {
      if (!isLines) return true;
      drag.move = false;
    }
  }

  if (drag.move && dragged && selection instanceof CellSelection) {
    if (isLines) {
      if (takeLinesOut(batch, drag, source, dragged, isSameTable) === 'same') return batch.commit(true);
    } else if (selection.isColSelection() && selection.isRowSelection() && !isSameTable)
      batch.dispatch(batch.state.tr.setSelection(NodeSelection.create(doc, source.pos)));
  }

  const target = tableAt(batch.$.drop, kind);
  if (!target) return dropAsTable(batch, source.node, slice);
  const cell = findAnyCell(batch.$.drop, true);
  if (!cell && !isLines) return batch.commit(true);
  if (!grid)
    return batch.commit(
      cell && holdsEmptyParagraph(cell) ? { insertPos: cell.pos + 1, insertTo: cell.pos + 3 } : false,
    );

  let { pos } = target;
  const index = drag.tableDropIndex ?? 0;
  let place = tableDrag === 'row' ? { top: index, left: 0 } : { top: 0, left: index };
  const { tr } = batch.state;
  if (tableDrag === 'column') {
    insertDraggedColumns(tr, pos, drag, source.node, dragged?.left, grid.width);
    batch.dispatch(tr);
  } else if (tableDrag === 'row') {
    insertRow(tr, pos, index, grid.height);
    batch.dispatch(tr);
  } else {
    // The cell itself is followed: a place in its text would go with the text.
    batch.$.drop = batch.state.doc.resolve(cell!.pos);
    if (drag.move) batch.dispatch(tr.deleteSelection());
    const table = tableAt(batch.$.drop, kind);
    if (!table) return batch.commit(true);
    ({ pos } = table);
    place = cellRectAt(table, batch.$.drop.pos);
  }
  cellGrids().pasteCellGrid(batch, pos + 1, place, grid, adapt, isLines);
  batch.dispatch(syncColumnWidths(batch.state.tr, batch.state.doc.resolve(pos)));
  return batch.commit(true);
}

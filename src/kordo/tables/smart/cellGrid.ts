import { Fragment, type Node, type Schema, type Slice } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import {
  CellSelection,
  __clipCells as clipCells,
  __insertCells as insertCells,
  type Rect,
  __pastedCells as sliceToCellGrid,
  TableMap,
} from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { cellRectAt, selectedRect } from '../../base/tables/tableSelection';
import type { CellTypeInfo } from '../../base/tables/tableStructure';
import { insertColumn, insertRow } from '../../base/tables/tableStructure';
import { canDropSlice } from '../../base/utils/docUtils';
import { findAnyCell, findSmartTable } from '../../base/utils/tableFinders';
import type { VirtualView } from '../../base/utils/VirtualView';
import { acceptsDrops } from '../cells/cellTypes';
import { getCellTypeRecord } from '../cells/smartTableFormats';

export { sliceToCellGrid };

export type CellGrid = NonNullable<ReturnType<typeof sliceToCellGrid>>;

/** The cell of a row that covers one of its columns. */
function cellOver(row: Fragment, column: number): Node | undefined {
  let left = 0;
  return row.content.find(({ attrs }) => {
    left += attrs.colspan;
    return column < left;
  });
}

const selects = ['singleSelect', 'multipleSelect'];
const levels = ['degree', 'progressBar'];

/** What a cell keeps in a column of another type: text where text is typed, a number for a level, options. */
function fitCell(cell: Node, typeInfo: CellTypeInfo): Node {
  const { td, p } = cell.type.schema.nodes;
  const from: string = cell.attrs.typeInfo?.type ?? 'text';
  const to = typeInfo.type;
  const keeps =
    from === to ||
    getCellTypeRecord(to)?.canInput ||
    (selects.includes(from) && selects.includes(to)) ||
    (levels.includes(to) && /^\d+$/.test(cell.textContent));
  const attrs = { ...cell.attrs, typeInfo, blockId: null, ...(from !== to && { cellValue: '' }) };
  return td.create(attrs, keeps ? cell.content : p.create());
}

/** Writes cells over those of a smart table, which grows for them. Its columns keep their types. */
export function pasteCellGrid(
  { state, dispatch }: Pick<VirtualView, 'state' | 'dispatch'>,
  tableStart: number,
  { top, left }: Pick<Rect, 'top' | 'left'>,
  grid: CellGrid,
): void {
  const pos = tableStart - 1;
  const { tr } = state;
  const { width, height } = TableMap.get(tr.doc.nodeAt(pos)!);
  for (let column = width; column < left + grid.width; column++) {
    const typeInfo: CellTypeInfo | undefined = cellOver(grid.rows[0], column - left)?.attrs.typeInfo;
    insertColumn(tr, pos, column, { typeInfo });
  }
  for (let row = height; row < top + grid.height; row++) insertRow(tr, pos, row);

  const table = tr.doc.nodeAt(pos)!;
  const map = TableMap.get(table);
  const rows = grid.rows.map((row, i) => {
    let column = left;
    const cells = row.content.map(cell => {
      const target = table.nodeAt(map.map[(top + i) * map.width + column]);
      column += cell.attrs.colspan;
      const typeInfo = target?.attrs.typeInfo ?? { type: 'text', data: {} };
      return fitCell(cell, typeInfo);
    });
    return Fragment.from(cells);
  });
  const place = { top, left, right: left + grid.width, bottom: top + grid.height };
  insertCells(
    state.apply(tr),
    written => {
      for (const step of written.steps) tr.step(step);
      tr.setSelection(written.selection.getBookmark().resolve(tr.doc));
    },
    tableStart,
    place,
    { ...grid, rows },
  );
  dispatch(tr);
}

function takesSlice({ attrs }: Node, slice: Slice): boolean {
  const record = getCellTypeRecord(attrs.typeInfo?.type ?? 'text');
  return !record || record.canInput || (acceptsDrops(record) && canDropSlice(slice, record));
}

/** The slice as what one cell holds. */
function asCell({ content }: Slice, { nodes }: Schema): Node | null {
  const blocks = content.firstChild?.isInline ? Fragment.from(nodes.p.create(null, content)) : content;
  return nodes.td.validContent(blocks) ? nodes.td.create(null, blocks) : null;
}

/** Pastes cells into a smart table, or any content into its selected cells. False: there is neither. */
export function pasteIntoCells(view: EditorView, slice: Slice): boolean {
  const { selection, schema } = view.state;
  const table = findSmartTable(selection.$from);
  const cell = findAnyCell(selection.$from);
  if (!table) return false;
  let grid = sliceToCellGrid(slice);
  let place: Rect;
  if (selection instanceof CellSelection) {
    const single = grid ? null : asCell(slice, schema);
    if (single) grid = { width: 1, height: 1, rows: [Fragment.from(single)] };
    place = selectedRect(selection);
    // What is pasted is repeated in all selected cells, as far as they go.
    if (grid) grid = clipCells(grid, place.right - place.left, place.bottom - place.top);
  } else if (grid && cell) place = cellRectAt(table, cell.pos);
  // A cell whose value is picked takes no text.
  else return !!cell && !takesSlice(cell.node, slice);
  if (!grid) return false;
  const dispatch = (tr: Transaction) => view.dispatch(asUndoStep(tr).setMeta('paste', true).scrollIntoView());
  pasteCellGrid({ state: view.state, dispatch }, table.pos + 1, place, grid);
  return true;
}

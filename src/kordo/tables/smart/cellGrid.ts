import { Fragment, type Node } from 'prosemirror-model';
import {
  __insertCells as insertCells,
  type Rect,
  __pastedCells as sliceToCellGrid,
  TableMap,
} from 'prosemirror-tables';
import type { CellTypeInfo } from '../../base/tables/tableStructure';
import { insertColumn, insertRow } from '../../base/tables/tableStructure';
import type { VirtualView } from '../../base/utils/VirtualView';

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

/** Writes cells over those of a smart table, which grows for them. Its columns keep their types. */
export function pasteCellGrid(
  { state, dispatch }: Pick<VirtualView, 'state' | 'dispatch'>,
  tableStart: number,
  { top, left }: Pick<Rect, 'top' | 'left'>,
  grid: CellGrid,
): void {
  const pos = tableStart - 1;
  const { tr, schema } = state;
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
      return schema.nodes.td.create({ ...cell.attrs, typeInfo, blockId: null }, cell.content);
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

import { Fragment, type Node, Slice } from 'prosemirror-model';
import { Transform } from 'prosemirror-transform';

/** A rectangle of cells: each row is as wide as the others once spans are counted. */
export interface CellGrid {
  width: number;
  height: number;
  rows: Fragment[];
}

/** Cells that a selection has cut open are closed. */
function closeCells(cells: Fragment, openStart: number, openEnd: number): Fragment {
  if (!cells.size || (openStart <= 0 && openEnd <= 0)) return cells;
  const row = cells.firstChild!.type.schema.nodes.tr.create();
  return new Transform(row).replace(0, 0, new Slice(cells, Math.max(0, openStart), Math.max(0, openEnd))).doc
    .content;
}

/** The cells that were copied or dragged; null for any other content. */
export function sliceToCellGrid({ content, openStart, openEnd }: Slice): CellGrid | null {
  const roleOf = (node: Node | null) => node?.type.spec.tableRole;
  while (
    content.childCount === 1 &&
    ((openStart > 0 && openEnd > 0) || roleOf(content.firstChild) === 'table')
  ) {
    openStart--;
    openEnd--;
    content = content.firstChild!.content;
  }
  const role = roleOf(content.firstChild);
  if (!role || role === 'table' || content.content.some(node => !roleOf(node))) return null;
  const last = content.childCount - 1;
  const rows =
    role === 'row'
      ? content.content.map((row, i) =>
          closeCells(row.content, i ? 0 : openStart - 1, i < last ? 0 : openEnd - 1),
        )
      : [closeCells(content, openStart, openEnd)];

  const widths = rows.map(() => 0);
  rows.forEach((row, top) => {
    for (const { attrs } of row.content)
      for (let y = top; y < top + attrs.rowspan; y++) widths[y] = (widths[y] ?? 0) + attrs.colspan;
  });
  const width = Math.max(...widths);
  if (!width) return null;
  const { td } = content.firstChild!.type.schema.nodes;
  const padding = (count: number) => Fragment.from(Array.from({ length: count }, () => td.createAndFill()!));
  const padded = widths.map((own, y) => (rows[y] ?? Fragment.empty).append(padding(width - own)));
  return { width, height: padded.length, rows: padded };
}

/** In which column each cell of a grid begins, row by row: cells from above take places, too. */
export function columnsOf(rows: readonly Fragment[]): number[][] {
  const taken: boolean[][] = rows.map(() => []);
  return rows.map((row, top) => {
    let column = 0;
    return row.content.map(({ attrs: { colspan, rowspan } }) => {
      while (taken[top][column]) column++;
      const start = column;
      for (let y = top; y < top + rowspan && y < rows.length; y++)
        for (let x = start; x < start + colspan; x++) taken[y][x] = true;
      return start;
    });
  });
}

/** The grid over and over until it has the size, and cut off there. */
export function repeatGrid(grid: CellGrid, width: number, height: number): CellGrid {
  const columns = columnsOf(grid.rows);
  const rows = Array.from({ length: height }, (_, y) => {
    const cells: Node[] = [];
    for (let shift = 0; shift < width; shift += grid.width)
      grid.rows[y % grid.height].forEach(({ type, attrs, content }, _offset, i) => {
        const colspan = Math.min(attrs.colspan, width - shift - columns[y % grid.height][i]);
        if (colspan < 1) return;
        const rowspan = Math.min(attrs.rowspan, height - y);
        const colwidth = attrs.colwidth?.slice(0, colspan) ?? null;
        cells.push(type.create({ ...attrs, colspan, rowspan, colwidth, blockId: null }, content));
      });
    return Fragment.from(cells);
  });
  return { width, height, rows };
}

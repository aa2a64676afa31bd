import { type PageRoom, usualRoom } from './pageRoom';
import { xml } from './xml';

/** No column is wider. */
export const widestColumn = 8000;

/** The widths of a table's columns on paper, from those in pixels: the last one must not lie beyond its edge. */
export function columnsOnPaper(widths: readonly number[], { width: room } = usualRoom): number[] {
  const wanted = widths.map(width => Math.min(15 * width, widestColumn));
  const scale = Math.min(1, room / wanted.reduce((sum, width) => sum + width, 0));
  return wanted.map(width => Math.round(width * scale));
}

/** What stands before a table's rows, from the widths of its columns in pixels. */
export function tableHead(widths: readonly number[], room?: PageRoom): string {
  const columns = columnsOnPaper(widths, room).map(width => xml('w:gridCol', { 'w:w': width }));
  const looks = '<w:tblPr><w:tblStyle w:val="ad"/><w:tblW w:w="0" w:type="auto"/></w:tblPr>';
  return looks + xml('w:tblGrid', {}, ...columns);
}

interface SpanningCell {
  attrs?: { readonly colspan?: number; readonly rowspan?: number };
}

/** Below a cell that reaches over several rows, a Word table has cells of its own that continue it. */
export function continueSpans<Cell extends SpanningCell>(
  rows: readonly (readonly Cell[])[],
  merged: { start(cell: Cell): Cell; continued(colspan: number): Cell },
): Cell[][] {
  let open: { column: number; colspan: number; rows: number }[] = [];
  return rows.map(row => {
    const above = open;
    const waiting = [...row];
    const cells: Cell[] = [];
    open = [];
    for (let column = 0; waiting.length || above.some(span => span.column >= column); ) {
      const span = above.find(one => one.column === column);
      const cell = span ? undefined : waiting.shift();
      const colspan = Math.max(span?.colspan ?? cell?.attrs?.colspan ?? 1, 1);
      const reach = span?.rows ?? cell?.attrs?.rowspan ?? 1;
      if (span) cells.push(merged.continued(colspan));
      else if (cell) cells.push(reach > 1 ? merged.start(cell) : cell);
      if (reach > 1) open.push({ column, colspan, rows: reach - 1 });
      column += colspan;
    }
    return cells;
  });
}

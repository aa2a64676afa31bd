/*
 * Rewrites the rows of a table in place, from top to bottom, carrying the spans still open from
 * one row to the next. A cell with a rowspan of 3 is marked as the start, and the two rows below
 * it each get a continued cell in the same column.
 */
import { type ExportNode, exportNode } from './ExportNode';

/** Below a cell that reaches over several rows, a Word table has cells of its own that continue it. */
export function resolveSpans(rows: ExportNode[]): void {
  let open: { column: number; colspan?: number; rows: number }[] = [];
  for (const row of rows) {
    const cells = [...row.content];
    const next: typeof open = [];
    row.content = [];
    // Goes on after the row's own cells are used up, since a span further right still needs its
    // continuation.
    for (let column = 0; cells.length || open.some(span => span.column >= column); ) {
      const above = open.find(span => span.column === column);
      const { colspan = 1 } = above ?? cells[0]?.attrs ?? {};
      if (above) {
        row.content.push({ ...exportNode('td', { colspan }), merge: 'continued' });
        if (above.rows > 1) next.push({ ...above, rows: above.rows - 1 });
      } else if (cells.length) {
        const cell = cells.shift()!;
        row.content.push(cell);
        const { rowspan = 1 } = cell.attrs;
        if (rowspan > 1) {
          cell.merge = 'start';
          next.push({ column, colspan, rows: rowspan - 1 });
        }
      }
      column += Math.max(colspan, 1);
    }
    open = next;
  }
}

/**
 * A spreadsheet counts its columns' widths for smaller text, and for cells with hardly any room around it. Its cells
 * hold bare text; where they hold paragraphs, as in a document, the table is as wide as a page, and its text wraps.
 */
export function widenSheetColumns(root: ParentNode): void {
  for (const column of root.querySelectorAll<HTMLTableColElement>('col[width]')) {
    const width = Math.round(Number(column.width) * 1.2) + 20;
    if (!(width > 20) || column.closest('table')?.querySelector('p, div')) continue;
    column.width = `${width}`;
    if (column.style.width) column.style.width = `${width}px`;
  }
}

/**
 * A spreadsheet counts its columns' widths for smaller text, and for cells with hardly any room around it. It alone
 * writes them in points, too, or gives a table no width.
 */
export function widenSheetColumns(root: ParentNode): void {
  for (const table of root.querySelectorAll('table')) {
    const columns = Array.from(table.querySelectorAll<HTMLTableColElement>(':scope > colgroup > col[width]'));
    const hasNoWidth = Number.parseInt(table.style.width, 10) === 0;
    if (!hasNoWidth && !columns.some(({ style }) => style.width.endsWith('pt'))) continue;
    for (const column of columns) {
      const width = Math.round(Number(column.width) * 1.2) + 20;
      if (!(width > 20)) continue;
      column.width = `${width}`;
      column.style.width = `${width}px`;
    }
    // It is as wide as they are together.
    table.style.width = '';
    table.removeAttribute('width');
  }
}

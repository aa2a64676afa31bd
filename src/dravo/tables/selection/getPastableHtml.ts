/*
 * Builds the HTML on a copy of the cells' table, so that the table in the note stays as it is. The
 * marks of the selection are read from the copy, and what lies outside the rectangle around them
 * is cut away: first cells, then rows and columns.
 */
import { inertDocument } from '../../../common/dom/inertDocument';
import { BORDER_COLOR, BORDER_COLOR_DARK, CELL_HTML, State } from '../../base/structure/tableDefs';
import { type Cell, colsOf, tableFor } from '../model/findTables';
import { expandIntoRectIndexes, infosOf, matrix } from '../model/matrix';

/** Selected cells as they are copied: one as its content, several as the rectangle around them. */
export function getPastableHtml(cells: Cell[], dark: boolean): string {
  const source = tableFor(cells[0]);
  if (!source) return '';
  if (cells.length === 1) return cells[0].innerHTML;
  const table = inertDocument.importNode(source, true);
  const grid = matrix(table, { selection: true })!;
  const selected = infosOf(grid).filter(({ state }) => state & State.SELECTED);
  const rect = expandIntoRectIndexes(
    grid,
    Math.min(...selected.map(info => info.startRowIndex)),
    Math.max(...selected.map(info => info.endRowIndex)),
    Math.min(...selected.map(info => info.startColIndex)),
    Math.max(...selected.map(info => info.endColIndex)),
  );
  const isOutside = (column: number) => column < rect.startColIndex || column > rect.endColIndex;
  for (const { node, startColIndex, state } of infosOf(grid)) {
    // Inside the rectangle, a cell that isn't selected is only emptied, to keep the others in
    // their columns: two cells picked diagonally give two rows of two, with two blanks. Cells
    // above and below go later, with their rows.
    if (isOutside(startColIndex)) node.remove();
    else if (!(state & State.SELECTED)) node.innerHTML = CELL_HTML;
    node.classList.remove('selected');
    if (!node.className) node.removeAttribute('class');
    node.style.borderWidth ||= '1px';
    node.style.borderStyle ||= 'solid';
    node.style.borderColor ||= dark ? BORDER_COLOR_DARK : BORDER_COLOR;
  }
  // The list of rows is live. Without the spread, each removal would move the next row up and the
  // loop would miss it.
  for (const [at, row] of [...table.rows].entries())
    if (at < rect.startRowIndex || at > rect.endRowIndex) row.remove();
  for (const [at, col] of colsOf(table).entries()) if (isOutside(at)) col.remove();
  table.querySelector('cursor-proxy')?.remove();
  // The width was that of all columns.
  table.style.removeProperty('width');
  if (!table.getAttribute('style')) table.removeAttribute('style');
  return table.outerHTML;
}

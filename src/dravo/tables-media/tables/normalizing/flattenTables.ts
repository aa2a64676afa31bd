/*
 * Takes tables that sit in cells of another table apart, until the outer one holds no table. The
 * loop picks a nested table whose nearest table is the outer one, makes room for it with new
 * columns and rows, and moves its content over cell by cell. Text before and after it in the same
 * cell gets a row of its own above and below. Inserting and merging change the grid, so the matrix
 * is read anew after them, while the positions in `outer` are those from before.
 */
import { isEmptyContent } from '../../../base/dom/emptiness';
import { CELL_MIN_WIDTH } from '../../../base/structure/tableDefs';
import { setColWidth } from '../adornments/adornments';
import { insertColumns, insertRows } from '../model/editStructure';
import { type Cell, colWidths, tableFor, tdFor } from '../model/findTables';
import { infoForCell, infosOf, matrix } from '../model/matrix';
import { mergeCells } from '../model/mergeCells';

/**
 * Splits the content of the cell at the nested table, which leaves the document here. What follows
 * is extracted first, so the rest of the cell is what came before. A side with nothing in it
 * becomes an empty list and later gets no row.
 */
function cut(cell: Cell, nested: Element): { before: Node[]; after: Node[] } {
  const range = document.createRange();
  range.setStartAfter(nested);
  range.setEnd(cell, cell.childNodes.length);
  const after = range.extractContents();
  nested.remove();
  const isFilled = (nodes: Node[]) => nodes.some(node => !isEmptyContent(node) && node.textContent !== '');
  const [first, last] = [[...cell.childNodes], [...after.childNodes]];
  return { before: isFilled(first) ? first : [], after: isFilled(last) ? last : [] };
}

/**
 * An empty source leaves the target as it is, instead of clearing it.
 */
const fill = (cell: Cell | undefined, nodes: Iterable<Node>) => {
  const content = [...nodes];
  if (content.length) cell?.replaceChildren(...content);
};

/** Gives the cells of a nested table places of their own in the table around it. */
function flattenOne(table: HTMLTableElement, nested: HTMLTableElement): void {
  const cell = tdFor(nested.parentNode);
  const inner = matrix(nested);
  if (!cell || !inner) return;
  const { before, after } = cut(cell, nested);
  const width = Math.max(1, ...inner.map(row => row.length));
  // With "a" above and "b" below a table of two rows this is 4, so a cell of one row needs 3 more.
  const height = inner.length + (before.length ? 1 : 0) + (after.length ? 1 : 0);
  const outer = infoForCell(cell, matrix(table))!;
  const addedRows = Math.max(height - (outer.endRowIndex - outer.startRowIndex + 1), 0);
  const addedCols = Math.max(width - (outer.endColIndex - outer.startColIndex + 1), 0);
  if (addedCols) {
    // The old width is shared with the new columns: 300 with 2 added leaves 100, or
    // `CELL_MIN_WIDTH` if that is more.
    const now = colWidths(table)[outer.endColIndex];
    if (now)
      setColWidth(table, outer.endColIndex, Math.max(Math.ceil(now / (addedCols + 1)), CELL_MIN_WIDTH));
    insertColumns(table, outer.endColIndex + 1, addedCols);
  }
  if (addedRows) insertRows(table, outer.endRowIndex + 1, addedRows);
  cell.removeAttribute('rowspan');
  cell.removeAttribute('colspan');
  const grid = matrix(table)!;
  const top = outer.startRowIndex + (before.length ? 1 : 0);
  for (const { node, startRowIndex, startColIndex } of infosOf(inner))
    fill(grid[top + startRowIndex]?.[outer.startColIndex + startColIndex]?.info?.node, node.childNodes);
  // Joins the places of one row, as wide as the nested table, into one cell for the text. A cell
  // that covers several places is met several times, so repeats are dropped before the merge.
  const wholeRow = (row: number, nodes: Node[]) => {
    const cells = Array.from(
      { length: width },
      (_, at) => matrix(table)![row]?.[outer.startColIndex + at]?.info?.node,
    ).filter((each, at, all): each is Cell => each !== undefined && all.indexOf(each) === at);
    fill(cells[0], nodes);
    mergeCells(cells);
  };
  if (before.length) wholeRow(outer.startRowIndex, before);
  if (after.length) wholeRow(outer.startRowIndex + height - 1, after);
}

/** A table in a table can't be edited: afterwards there is only the outer one. */
export function flatten(table: HTMLTableElement): void {
  for (;;) {
    const nested = [...table.querySelectorAll('table')].find(each => tableFor(each.parentNode) === table);
    if (!nested) return;
    flattenOne(table, nested);
  }
}

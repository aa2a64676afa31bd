import { parseColour } from '../../../common/colour/parseColour';
import { isEmptyContent } from '../../base/dom/emptiness';
import { CELL_HTML } from '../../base/structure/tableDefs';
import { removeStyle } from '../../base/styles/styleText';
import { type Cell, cellsForNode, tableFor } from './findTables';
import { type Matrix, matrix } from './matrix';

interface CellAttributes {
  style?: string | null;
  class?: string;
  rowSpan?: number;
  colSpan?: number;
}

/** A span of 1 goes without saying. */
function setSpan(cell: Cell, name: 'colspan' | 'rowspan', span: number): void {
  if (span > 1) cell.setAttribute(name, String(span));
  else cell.removeAttribute(name);
}

export const setColSpan = (cell: Cell, span: number): void => setSpan(cell, 'colspan', span);
export const setRowSpan = (cell: Cell, span: number): void => setSpan(cell, 'rowspan', span);

/** What the newer editor says of one cell alone: its date or number, and who has written it when. */
const ownedByOne = ['cellValue', 'createTime', 'updateTime', 'createMember', 'updateMember'];

export function createEmptyTd(attributes: CellAttributes = {}): Cell {
  const cell = document.createElement('td');
  if (attributes.style) cell.setAttribute('style', attributes.style);
  for (const name of ownedByOne) removeStyle(cell, `--vq-${name}`);
  if (attributes.class) cell.className = attributes.class;
  setRowSpan(cell, attributes.rowSpan ?? 1);
  setColSpan(cell, attributes.colSpan ?? 1);
  cell.innerHTML = CELL_HTML;
  return cell;
}

/** Puts the cell into the row where the grid has it at that column. */
export function insertTd(
  cell: Cell,
  rowIndex: number,
  colIndex: number,
  table: HTMLTableElement,
  grid: Matrix = matrix(table)!,
): void {
  const next = (grid[rowIndex] ?? [])
    .flatMap(slot => slot?.origin ?? [])
    .find(({ node, startColIndex }) => startColIndex >= colIndex && node !== cell && node.isConnected);
  const row = table.rows[rowIndex];
  if (next && next.node.parentNode === row) next.node.before(cell);
  else row.append(cell);
}

export function resetTd(cell: Cell): void {
  if (isEmptyContent(cell) && !cell.querySelector('br')) cell.innerHTML = CELL_HTML;
}

/** A cell says the colour of its border, and its width where it isn't a hairline. The page draws the rest. */
export function normalizeCellBorder({ style }: Cell): void {
  const { borderColor, borderWidth } = style;
  style.removeProperty('border');
  if (parseColour(borderColor)) style.borderColor = borderColor;
  if (/^\d+px$/.test(borderWidth) && borderWidth !== '1px') style.borderWidth = borderWidth;
}

export function normalizeCellBorders(table: Element): void {
  for (const cell of cellsForNode(tableFor(table))) {
    if (cell.hasAttribute('style')) normalizeCellBorder(cell);
    if (!cell.getAttribute('style')) cell.removeAttribute('style');
  }
}

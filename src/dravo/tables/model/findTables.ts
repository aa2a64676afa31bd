import { isTable, isTd, isVqtable } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';

export type Cell = HTMLTableCellElement;
type Found = Node | null | undefined;

export const vqTablefor = (node: Found): HTMLElement | null => closest(node, 'vq-table');

/** The table that is or holds the node; of an edited table's frame, the table in it. */
export const tableFor = (node: Found): HTMLTableElement | null =>
  (isVqtable(node) ? node.querySelector('table') : closest(node, 'table')) as HTMLTableElement | null;

export const allTables = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('vq-table'),
];

export const tdFor = (node: Found): Cell | null => closest(node, 'td, th') as Cell | null;

/** In document order, without the cells of tables within cells. */
export function cellsForNode(node: Found): Cell[] {
  const table = isTable(node) || isVqtable(node) ? tableFor(node) : null;
  return table ? [...table.rows].flatMap(row => [...row.cells]) : [];
}

/** The cells that the range lies in or covers. */
export function cellsForRange(range: Range | null | undefined): Cell[] {
  if (!range) return [];
  const cell = tdFor(range.commonAncestorContainer);
  if (cell) return [cell];
  const table = tableFor(range.commonAncestorContainer);
  return table ? cellsForNode(table).filter(each => range.intersectsNode(each)) : [];
}

export const cellForStructureChange = (range: Range | null | undefined): Cell | null => {
  const cell = tdFor(range?.startContainer);
  return isTd(cell) ? (cell as Cell) : null;
};

export const colsOf = (table: Element): HTMLTableColElement[] => [
  ...table.querySelectorAll<HTMLTableColElement>(':scope > colgroup > col'),
];

export const colWidths = (table: Element): number[] =>
  colsOf(table).map(col => Number.parseInt(col.style.width, 10) || 0);

import type { Node } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';
import type { WidthChange } from '../../../base/tables/columnWidths';

/** Only text wraps by itself wherever it must. */
export const alwaysFits = (part: Node): boolean => {
  let fits = true;
  part.descendants(node => {
    if (node.isLeaf && !node.isText) fits = false;
    return fits;
  });
  return fits;
};

const cellsOf = (row: Element): readonly HTMLTableCellElement[] =>
  Array.from((row as HTMLTableRowElement).cells);

/** What a cell takes up from edge to edge. A long formula hides in a box that scrolls, where there is room for none. */
function widthOf(cell: HTMLElement): number {
  const hidden = Array.from(cell.querySelectorAll('vq-mathblock'), formula =>
    formula.closest('td, th') === cell ? formula.scrollWidth - formula.clientWidth : 0,
  );
  const { scrollWidth, offsetWidth, clientWidth } = cell;
  return Math.max(scrollWidth, clientWidth + Math.max(0, ...hidden)) + offsetWidth - clientWidth;
}

interface MeasuredTable {
  node: Node;
  /** The table when it was measured last: only rows that have changed since are looked at. */
  before?: Node;
  rows: readonly HTMLElement[];
  colWidths: readonly number[];
  /** What a cell needs for a control that is drawn over it. */
  layerWidth: (cell: Node) => number;
}

/** Columns grow for what can't wrap, and never shrink here. */
export function neededWidths({ node, before, rows, colWidths, layerWidth }: MeasuredTable): WidthChange[] {
  const needed = new Map<number, number>();
  node.forEach((row, start, index) => {
    if (before?.maybeChild(index) === row) return;
    if (alwaysFits(row) && !row.content.content.some(cell => layerWidth(cell))) return;
    const element = rows[index];
    if (!element) return;
    const map = TableMap.get(node);
    const cells = cellsOf(element);
    let cellStart = start + 1;
    row.forEach((cell, _cellOffset, i) => {
      const dom = cells[i];
      const { left, right } = map.findCell(cellStart);
      cellStart += cell.nodeSize;
      const content = !dom || alwaysFits(cell) ? 0 : widthOf(dom);
      const others = colWidths.slice(left, right - 1).reduce((sum, width) => sum + width, 0);
      const width = Math.max(content, layerWidth(cell)) - others;
      if (width > (needed.get(right - 1) ?? colWidths[right - 1]) + 1) needed.set(right - 1, width);
    });
  });
  return [...needed].map(([col, width]) => ({ col, width }));
}

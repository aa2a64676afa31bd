import { isSeeminglyEmpty } from '../../base/dom/emptiness';
import { isTable } from '../../base/dom/nodeKinds';
import { CELL_MIN_WIDTH } from '../../base/structure/tableDefs';
import { setColWidth } from '../adornments/adornments';
import { insertColumns, insertRows } from '../model/editStructure';
import { type Cell, cellsForNode, colsOf, colWidths, tableFor, tdFor } from '../model/findTables';
import { infoForCell, infosOf, type Matrix, matrix } from '../model/matrix';
import { mergeCells, splitCell } from '../model/mergeCells';
import { normalizeColgroup } from './normalizeColgroup';
import { normalizeStructure } from './normalizeTable';

/** Takes the cell's content out: what stands before the nested table and what after, where it shows anything. */
function cut(cell: Cell, nested: Element): (DocumentFragment | null)[] {
  const range = document.createRange();
  range.selectNodeContents(cell);
  range.setStartAfter(nested);
  const after = range.extractContents();
  nested.remove();
  range.selectNodeContents(cell);
  return [range.extractContents(), after].map(part =>
    isSeeminglyEmpty(part) && !part.querySelector('table') ? null : part,
  );
}

interface Area {
  top: number;
  left: number;
  height: number;
  width: number;
}

function cellsIn(grid: Matrix, { top, left, height, width }: Area): (Cell | undefined)[] {
  return Array.from(
    { length: height * width },
    (_, at) => grid[top + Math.floor(at / width)]?.[left + (at % width)]?.info?.node,
  );
}

/** Makes the area one of single cells: spare ones as far as they reach, and new rows and columns for the rest. */
function makeRoom(table: HTMLTableElement, area: Area, taken: Set<Cell>): void {
  const { top, left } = area;
  const grid = matrix(table)!;
  const isSpare = (height: number, width: number) =>
    cellsIn(grid, { top, left, height, width }).every(
      cell => cell && !taken.has(cell) && cell.rowSpan === 1 && cell.colSpan === 1,
    );
  let [height, width] = [1, 1];
  while (height < area.height && isSpare(height + 1, width)) height += 1;
  while (width < area.width && isSpare(height, width + 1)) width += 1;
  const addedCols = area.width - width;
  if (addedCols) {
    const last = left + width - 1;
    const now = colWidths(table)[last];
    if (now) setColWidth(table, last, Math.max(Math.ceil(now / (addedCols + 1)), CELL_MIN_WIDTH));
    insertColumns(table, last + 1, addedCols);
  }
  if (area.height > height) insertRows(table, top + height, area.height - height);
}

/** What the cell has from itself or its own table: light text without its ground can't be read, nor dark text on one. */
export function colourOf(cell: Cell, property: 'backgroundColor' | 'color'): string {
  for (let at: HTMLElement | null = cell; at; at = isTable(at) ? null : at.parentElement) {
    const colour = at.style[property] || (property === 'backgroundColor' && at.getAttribute('bgcolor'));
    if (colour) return colour;
  }
  return '';
}

/** Gives the cells of a nested table places of their own. `taken` are the cells that hold something already. */
function flattenOne(table: HTMLTableElement, nested: HTMLTableElement, taken: Set<Cell>): void {
  normalizeStructure(nested);
  const cell = tdFor(nested.parentNode)!;
  const inner = matrix(nested)!;
  const [before, after] = cut(cell, nested);
  const { startRowIndex: top, startColIndex: left } = infoForCell(cell, matrix(table))!;
  const width = inner[0].length;
  const innerTop = before ? top + 1 : top;
  const height = innerTop - top + inner.length + (after ? 1 : 0);
  const parts = splitCell(cell);
  taken.delete(cell);
  makeRoom(table, { top, left, height, width }, taken);
  const grid = matrix(table)!;
  const place = (area: Area, content: Node[]) => {
    const cells = cellsIn(grid, area) as Cell[];
    const target = mergeCells(cells) ?? cells[0];
    target.replaceChildren(...content);
    taken.add(target);
    return target;
  };
  if (before) place({ top, left, height: 1, width }, [before]);
  if (after) place({ top: top + height - 1, left, height: 1, width }, [after]);
  for (const { node, startRowIndex, endRowIndex, startColIndex, endColIndex } of infosOf(inner)) {
    const area = {
      top: innerTop + startRowIndex,
      left: left + startColIndex,
      height: endRowIndex - startRowIndex + 1,
      width: endColIndex - startColIndex + 1,
    };
    const target = place(area, [...node.childNodes]);
    for (const property of ['backgroundColor', 'color'] as const) {
      const colour = colourOf(node, property);
      if (colour) target.style[property] = colour;
    }
  }
  for (const part of parts) taken.add(part);
}

/** A table in a table can't be edited: afterwards there is only the outer one. */
export function flatten(table: HTMLTableElement): void {
  if (!table.querySelector('table')) return;
  normalizeStructure(table);
  if (colsOf(table).length !== matrix(table)![0].length) normalizeColgroup(table);
  const taken = new Set(cellsForNode(table));
  for (;;) {
    const nested = [...table.querySelectorAll('table')].find(each => tableFor(each.parentNode) === table);
    if (!nested) return;
    flattenOne(table, nested, taken);
  }
}

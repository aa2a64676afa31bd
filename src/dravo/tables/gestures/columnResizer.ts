/*
 * Changes the width of a column while its line is dragged. start() keeps the measures taken at the
 * press, resize() computes from those and the whole distance travelled, so rounding does not add
 * up, and end() drops them. A move without a start does nothing.
 */
import { setColWidth, translateX, updateAdornments, updateWidth } from '../adornments/adornments';
import { getColumnsMinWidth } from '../model/columnWidths';
import { colWidths, tableFor } from '../model/findTables';

interface Resize {
  vqTable: HTMLElement;
  column: number;
  yline: HTMLElement;
  baseX: number;
  baseYlineLeft: number;
  baseColWidth: number;
  baseTableWidth: number;
  /**
   * The furthest the line may go left, never above zero. A width of 120 with a minimum of 50 gives
   * -70; a column already below its minimum gives 0.
   */
  minDelta: number;
  hasMoved?: boolean;
}

let running: Resize | null = null;

/** The table, once its column has had another width. */
export const getTarget = (): HTMLElement | null => (running?.hasMoved ? running.vqTable : null);

export function start(vqTable: HTMLElement, yline: HTMLElement, clientX: number, index: number): void {
  // Takes the marking off an earlier line, even if the new resize does not begin.
  end();
  const table = tableFor(vqTable);
  const width = table && colWidths(table)[index];
  if (!width) return;
  const minimum = (getColumnsMinWidth(vqTable, index)[index] ?? 0) + (index === 0 ? 1 : 0);
  yline.classList.add('active');
  document.documentElement.classList.add('col-resizing');
  running = {
    vqTable,
    column: index,
    yline,
    baseX: clientX,
    baseYlineLeft: Number.parseInt(yline.style.left, 10) || 0,
    baseColWidth: width,
    baseTableWidth: Number.parseInt(table.style.width, 10) || 0,
    minDelta: Math.min(minimum - width, 0),
  };
}

export function resize(clientX: number): void {
  if (!running) return;
  const { vqTable, column, yline, baseX, baseYlineLeft, baseColWidth, baseTableWidth, minDelta } = running;
  const delta = Math.round(Math.max(clientX - baseX, minDelta));
  // Stays set when the pointer returns to where it began.
  if (delta) running.hasMoved = true;
  yline.style.left = `${baseYlineLeft + delta}px`;
  setColWidth(tableFor(vqTable)!, column, baseColWidth + delta);
  updateWidth(vqTable, baseTableWidth + delta);
  updateAdornments(vqTable);
  translateX(vqTable);
}

export function end(): void {
  document.documentElement.classList.remove('col-resizing');
  running?.yline.classList.remove('active');
  running = null;
}

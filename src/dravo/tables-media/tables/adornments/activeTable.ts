import { type Cell, vqTablefor } from '../model/findTables';
import { layout } from './adornments';

let activeTable: HTMLElement | null = null;
let activeCell: Cell | null = null;
let following: ResizeObserver | undefined;
let menuButton: HTMLElement | undefined;

/** The table that the caret or the last click is in. */
export const getActive = (): HTMLElement | null => (activeTable?.isConnected ? activeTable : null);
export const getActiveCell = (): Cell | null => (activeCell?.isConnected ? activeCell : null);

/** While a table is active, its handles follow what is written in it. */
function follow(table: HTMLElement | null): void {
  following?.disconnect();
  if (!table) return;
  following ??= new ResizeObserver(() => layout(getActive()));
  const content = table.querySelector('table');
  if (content) following.observe(content);
}

export function setActive(node?: Node | null, cell: Cell | null = null): void {
  const table = vqTablefor(node);
  if (!table && !activeTable) return;
  if (table !== activeTable) {
    activeTable?.classList.remove('active');
    activeTable = table;
    table?.classList.add('active');
    layout(table, true);
    follow(table);
  }
  if (cell === activeCell) return;
  if (cell && !table?.contains(cell)) throw new Error('Active cell is not part of active table:');
  activeCell = cell;
  layoutMenuButton();
}

/** The button of the cell's menu stands in its corner. It is no part of the note. */
export function layoutMenuButton(): void {
  const cell = getActiveCell();
  if (!cell) {
    menuButton?.remove();
    return;
  }
  if (!menuButton) {
    menuButton = document.createElement('div');
    menuButton.className = 'vq-cell-btn';
  }
  const adornments = vqTablefor(cell)?.querySelector('vq-adornments');
  if (!adornments) return;
  if (menuButton.parentNode !== adornments) adornments.append(menuButton);
  const frame = adornments.parentElement!.getBoundingClientRect();
  const { top, right } = cell.getBoundingClientRect();
  menuButton.style.top = `${top - frame.top + 4}px`;
  menuButton.style.left = `${Math.min(right, frame.right) - frame.left - 22}px`;
}

/** Scrolls the table, and the page where needed. */
export function scrollCellIntoView(cell: Cell): void {
  cell.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

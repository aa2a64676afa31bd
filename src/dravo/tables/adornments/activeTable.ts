import { type Cell, vqTablefor } from '../model/findTables';
import { layout } from './adornments';
import { showMenuButton } from './menuButton';

let activeTable: HTMLElement | null = null;
let activeCell: Cell | null = null;
let following: ResizeObserver | undefined;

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
  showMenuButton(cell);
}

/** Scrolls the table, and the page where needed. */
export function scrollCellIntoView(cell: Cell): void {
  cell.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

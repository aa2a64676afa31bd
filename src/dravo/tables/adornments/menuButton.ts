import { noteRect } from '../../base/dom/zoom';
import { type Cell, vqTablefor } from '../model/findTables';

/** The button's width, with the gap to the cell's edge. */
const room = 22;

let owner: Cell | null = null;
let button: HTMLElement | undefined;

export function showMenuButton(cell: Cell | null): void {
  owner = cell;
  layoutMenuButton();
}

/** The button of the cell's menu stands in the corner of what is seen of the cell. It is no part of the note. */
export function layoutMenuButton(): void {
  const adornments = owner?.isConnected ? vqTablefor(owner)?.querySelector('vq-adornments') : null;
  if (!owner || !adornments) {
    button?.remove();
    return;
  }
  if (!button) {
    button = document.createElement('div');
    button.className = 'vq-cell-btn';
  }
  const frame = noteRect(adornments.parentElement!);
  const cell = noteRect(owner);
  const right = Math.min(cell.right, frame.right);
  // An undo may have put it elsewhere.
  if (button.parentNode !== adornments) adornments.append(button);
  button.style.display = right - Math.max(cell.left, frame.left) < room ? 'none' : '';
  button.style.top = `${cell.top - frame.top + 4}px`;
  button.style.left = `${right - frame.left - room}px`;
}

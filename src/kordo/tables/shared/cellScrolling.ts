import type { ResolvedPos } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { isMouseSelecting, isPressed } from '../../base/editor/frameworkInternals';
import { rectScale, windowBottom, windowTop } from '../../base/geometry/domGeometry';
import { editorStore } from '../../base/store/editorStore';
import { findDataCell, type TableInfo } from '../../base/tables/tableFinders';

type Finder = ($pos: ResolvedPos) => TableInfo | null;

interface SchedulerOptions {
  findCell?: Finder;
  findTable: Finder;
  throttle?: number;
}

const elementAt = (view: EditorView, pos: number): HTMLElement | null => {
  const element = view.nodeDOM(pos);
  return element instanceof HTMLElement ? element : null;
};

const containerOf = (element: Element): HTMLElement | null =>
  element.closest('vq-table, vq-smarttable')?.querySelector<HTMLElement>('.container') ?? null;

/** The cell to be seen: that of a block of cells where it was begun, or the one that holds the text selection. */
function cellInView({ selection }: EditorView['state'], findCell: Finder): number | null {
  if (selection instanceof CellSelection)
    return selection.isRowSelection() || selection.isColSelection() ? null : selection.$anchorCell.pos;
  const cell = findCell(selection.$from);
  return cell && findCell(selection.$to)?.pos === cell.pos ? cell.pos : null;
}

function showAcross(view: EditorView, container: HTMLElement, cell: DOMRect): void {
  const box = container.getBoundingClientRect();
  if (box.width <= cell.width) return;
  const margin = Math.min(26, box.width - cell.width);
  const left = cell.left < box.left ? cell.left - box.left - margin : 0;
  const right = cell.right > box.right ? cell.right - box.right + margin : 0;
  if (left || right) container.scrollBy({ left: (left || right) / rectScale(view), behavior: 'smooth' });
}

const edge = 50;

/** As long as another press may come that makes one a double click, which means the same word. */
const doubleClickTime = 500;

function showDown(cell: DOMRect): void {
  const page = document.scrollingElement;
  if (!page) return;
  const top = windowTop() + edge;
  const bottom = windowBottom() - edge;
  if (cell.bottom < top) page.scrollBy({ top: cell.top - top, behavior: 'smooth' });
  else if (cell.top > bottom) page.scrollBy({ top: cell.bottom - bottom, behavior: 'smooth' });
}

function hasOpenPicker(): boolean {
  const { tableSelect, contact, timepicker } = editorStore.getState();
  return [tableSelect, contact, timepicker].some(({ popups }) => Object.keys(popups).length > 0);
}

/** Keeps the selected cell in sight, inside its table and in the page. */
export function cellScrollScheduler({ findCell = findDataCell, findTable, throttle = 50 }: SchedulerOptions) {
  let pending: EditorView | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastRun = Number.NEGATIVE_INFINITY;
  let lastCell: number | null = null;

  const run = () => {
    timer = undefined;
    // Not while the pointer is pressed.
    if (pending && isPressed(pending)) {
      timer = setTimeout(run, doubleClickTime);
      return;
    }
    lastRun = performance.now();
    const view = pending;
    pending = null;
    if (!view || view.isDestroyed) return;
    const pos = cellInView(view.state, findCell);
    const isNew = pos !== lastCell;
    lastCell = pos;
    // Scrolling would close the picker that was just opened on the cell.
    if (pos === null || !isNew || hasOpenPicker() || !findTable(view.state.doc.resolve(pos))) return;
    const element = elementAt(view, pos);
    const container = element && containerOf(element);
    if (!container) return;
    const rect = element.getBoundingClientRect();
    showAcross(view, container, rect);
    showDown(rect);
  };
  /** Who scrolls before that looks elsewhere. */
  const lookElsewhere = () => {
    if (pending) lastCell = cellInView(pending.state, findCell);
  };
  const scrolling = new AbortController();
  for (const type of ['wheel', 'touchmove'])
    window.addEventListener(type, lookElsewhere, {
      capture: true,
      passive: true,
      signal: scrolling.signal,
    });
  return {
    schedule(view: EditorView): void {
      if (lastCell === null && cellInView(view.state, findCell) === null) return;
      pending = view;
      if (isMouseSelecting(view)) {
        // What waits since an earlier press or key waits for this one, too.
        clearTimeout(timer);
        timer = setTimeout(run, doubleClickTime);
      } else timer ??= setTimeout(run, Math.max(throttle - (performance.now() - lastRun), 0));
    },
    destroy(): void {
      scrolling.abort();
      clearTimeout(timer);
      pending = null;
    },
  };
}

/** Shows the caret's cell when the editor wants the selection to be seen. False: the editor scrolls itself. */
export function scrollCellIntoView(view: EditorView, findTable: Finder): boolean {
  const { selection } = view.state;
  // What is pressed is in sight: were the page to move, the pointer would select the next cell as well.
  if (isMouseSelecting(view)) return selection.empty;
  const cell = selection instanceof TextSelection ? findDataCell(selection.$from) : null;
  if (!cell || findDataCell(selection.$to)?.pos !== cell.pos || !findTable(selection.$from)) return false;
  const element = elementAt(view, cell.pos);
  const container = element && containerOf(element);
  const page = document.scrollingElement;
  if (!container || !page) return false;
  const rect = element.getBoundingClientRect();
  const box = container.getBoundingClientRect();
  if (box.width > rect.width) {
    const left = rect.left < box.left ? rect.left - box.left - 10 : 0;
    const right = rect.right > box.right ? rect.right - box.right + 10 : 0;
    if (left || right) container.scrollBy({ left: (left || right) / rectScale(view), behavior: 'smooth' });
  }
  const top = windowTop();
  const bottom = windowBottom();
  // A tall cell may be seen while its caret isn't: the editor knows better.
  if (rect.top < top || rect.height > bottom - top) return false;
  if (rect.bottom > bottom) page.scrollBy({ top: rect.bottom - bottom + 10, behavior: 'instant' });
  return true;
}

/*
 * Turns key presses and changes of the native selection into moves, edits and cell selections in
 * tables. An arrow key is only noted at first; the selection change that the browser makes next
 * uses that note up, and from both the active cell and the cell selection are set anew. The last
 * range that was processed is kept, so that the same one is not handled twice. Around undo and
 * redo, selecting is switched off, and marks and scroll offsets are restored once the command is
 * done.
 */
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { isBr, isTextNode } from '../../base/dom/nodeKinds';
import { closest, endContent, startContent } from '../../base/dom/walkNodes';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { selectRange } from '../../base/range/rangePoints';
import { CELL_HTML } from '../../base/structure/tableDefs';
import { getActive, getActiveCell, scrollCellIntoView, setActive } from './adornments/activeTable';
import { layout } from './adornments/adornments';
import * as drag from './gestures/dragLines';
import { resetTd } from './model/cells';
import { type Cell, cellsForNode, vqTablefor } from './model/findTables';
import { clear, create, isActive, isPending, selectTo } from './selection/cellSelection';
import {
  createKeyState,
  isProcessedRange,
  type KeyState,
  navigateByKeyState,
  navigatedFocusSelectionCell,
  nextCell,
  prevCell,
  processRange,
  type RangeState,
} from './selection/navigation';

/**
 * Spreading counts code points, so an emoji with a length of 2 still is one typed character, while
 * names such as F5 or Home are not.
 */
const changesText = ({ key }: KeyboardEvent) =>
  [...key].length === 1 || ['Enter', 'Tab', 'Process'].includes(key);

/** A range around the cell's own content would select the cell as a whole. */
function selectText(cell: Cell): void {
  const [first, last] = [startContent(cell), endContent(cell)];
  const range = document.createRange();
  if (isTextNode(first)) range.setStart(first, 0);
  else range.setStartBefore(first);
  // A closing line break stays outside. If the same br is first and last, the range is collapsed
  // in front of it.
  if (isTextNode(last)) range.setEnd(last, last.length);
  else if (isBr(last)) range.setEndBefore(last);
  else range.setEndAfter(last);
  selectRange(range);
}

/** Keys in tables, and what a selection means there. */
export class TableKeys extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  /** False while an undo or redo changes the tables. */
  protected selectable = true;
  protected dragging = false;
  /**
   * True for a few milliseconds after a press in a cell; a selection change in that time is
   * processed as a multiclick.
   */
  protected clicked = false;
  /**
   * The cell that was pressed last, until the next selection change or click takes it back.
   */
  protected activeCellCandidate: Cell | null = null;
  protected lastRangeState: RangeState | null = null;
  private lastKeyState: KeyState | null = null;
  /**
   * Taken in document order before an undo or redo, and matched by position afterwards.
   */
  private tableOffsets: number[] | null = null;

  protected get tables(): HTMLElement[] {
    return [...this.editor!.field.querySelectorAll<HTMLElement>('vq-table')];
  }

  private take(event: Event): true {
    event.preventDefault();
    event.stopPropagation();
    return true;
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const editor = this.editor!;
    if (editor.readOnly) return false;
    // An older arrow key must not explain the selection change that follows this press.
    this.lastKeyState = null;
    const [table, cell] = [getActive(), getActiveCell()];
    if (!table || !cell || event.metaKey || event.ctrlKey || event.altKey || event.isComposing) return false;
    // Both keys go on even while cells are selected. What they leave in a cell is tidied by
    // handleKeyUp.
    if (['Backspace', 'Delete'].includes(event.key)) return false;
    if (isActive(table) && this.pressInSelection(event, table, cell)) return this.take(event);
    if (event.key === 'Tab' && !this.isInList()) {
      this.goToCell(cell, event.shiftKey);
      return this.take(event);
    }
    // The browser moves the caret first. followSelection then compares the new cell with the one
    // noted here.
    if (event.key.startsWith('Arrow')) this.lastKeyState = createKeyState(table, cell, event);
    return false;
  }

  /** False: the key goes on, into the cell that has just been emptied. */
  private pressInSelection(event: KeyboardEvent, table: HTMLElement, cell: Cell): boolean {
    const editor = this.editor!;
    // Escape during a drag gives up the drag alone and leaves the cell selection; the next Escape
    // clears that.
    if (event.key === 'Escape' && this.dragging) {
      drag.cancel();
      this.dragging = false;
    } else if (event.key === 'Escape') {
      clear();
      editor.selectStart(cell);
    } else if (event.shiftKey && event.key.startsWith('Arrow')) {
      const focus = navigatedFocusSelectionCell(createKeyState(table, cell, event));
      // Without a next cell the selection stays as it is, but the key is still taken, so the
      // native caret does not move.
      if (focus) selectTo(focus);
    } else if (changesText(event)) {
      // Has to come before the cell is emptied, so that the step to undo starts from the old
      // content.
      editor.dispatchBeforeChange();
      clear();
      cell.innerHTML = CELL_HTML;
      // The caret must be in the new content before the key goes on, or the character would land
      // elsewhere.
      editor.selectStart(cell);
      editor.dispatchChange();
      return false;
    }
    return true;
  }

  private isInList(): boolean {
    const { anchorNode, focusNode } = document.getSelection() ?? {};
    // The nearest of li, td and th must be a list item for both ends. For a table that itself
    // stands in a list the cell is met first, so Tab still moves between cells there.
    return [anchorNode, focusNode].every(node => closest(node, 'li, td, th')?.matches('li'));
  }

  private goToCell(cell: Cell, back: boolean): void {
    let target = back ? prevCell(cell, true) : nextCell(cell, true);
    // Tab with no next cell adds a row below and searches again. Shift+Tab with no previous cell
    // moves nothing.
    if (!target && !back) {
      this.editor!.execCommand('inserttablerow', 'after');
      target = nextCell(cell, true);
    }
    if (!target) return;
    selectText(target);
    setActive(target, target);
    scrollCellIntoView(target);
  }

  override handleKeyUp({ key }: KeyboardEvent): boolean {
    const cell = getActiveCell();
    if (this.editor!.readOnly || !cell || !['Backspace', 'Delete'].includes(key)) return false;
    const [line, ...others] = cell.children;
    const [left, ...more] = line?.children ?? [];
    // The remains of an emptied cell are one div with one span that holds no elements. Further
    // blocks or spans mean that the cell is still in use.
    const isLeftOver =
      !others.length &&
      !more.length &&
      line?.matches('div') &&
      left?.matches('span') &&
      !left.querySelector('*');
    // Two zero-width spaces count as empty here, an ordinary space does not.
    if (isLeftOver && !cell.textContent?.replaceAll(zeroWidthSpace, '')) {
      cell.replaceChildren();
      resetTd(cell);
      this.editor!.selectStart(cell);
    }
    return false;
  }

  /** Whether the pointer is extending a selection of cells just now. */
  protected isExtending(): boolean {
    return false;
  }

  override handleNativeSelectionChange(): void {
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range || editor.readOnly) return;
    const clickedCell = this.activeCellCandidate;
    this.activeCellCandidate = null;
    // The caret may end up beside the pressed cell. It is then put inside, and the selection
    // change that this sets off is the one to be followed. A cell that has left the field since
    // the press is ignored.
    if (clickedCell && range.collapsed && editor.field.contains(clickedCell)) {
      if (!clickedCell.contains(range.startContainer)) {
        editor.selectStart(clickedCell);
        return;
      }
    }
    // followSelection clears the cell selection, so it must not run while one is pending or being
    // extended, nor again for a range it has already seen.
    if (isPending() || this.isExtending() || isProcessedRange(range, this.lastRangeState)) return;
    if (closest(range.startContainer, 'cursor-proxy')) return;
    this.followSelection(range);
  }

  private followSelection(range: Range): void {
    const key = this.lastKeyState;
    this.lastKeyState = null;
    const state = processRange(range, this.tables, this.clicked ? 'multiclick' : key ? 'arrowkey' : null);
    this.lastRangeState = state;
    // After a plain arrow key that led into another cell, navigateByKeyState may choose the target
    // itself. Then nothing more is done for this range.
    const hasLeftCell = key && !key.shiftKey && state.cell && state.cell !== key.cell;
    if (hasLeftCell && navigateByKeyState(key)) return;
    clear();
    // A null table takes the active mark away, which is how leaving a table is noticed.
    setActive(state.vqTable, state.cell);
    if (!this.selectable || !state.isSelection || !state.vqTable) return;
    // With Shift and an arrow key, the neighbour worked out from the key comes before the cell
    // found from the range.
    const focus = (key?.shiftKey && navigatedFocusSelectionCell(key)) || state.focusCell;
    create(state.vqTable, this.editor!.multirange, state.cell, focus);
  }

  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (command !== 'undo' && command !== 'redo') return;
    // Read while the old elements are still in place. A table without a container counts as 0, so
    // that the positions stay aligned.
    this.tableOffsets = this.tables.map(table => table.querySelector('.container')?.scrollLeft ?? 0);
    clear();
    this.lastRangeState = null;
    // Keeps followSelection from creating a cell selection in tables that are about to be
    // replaced.
    this.selectable = false;
  }

  override handleAfterExecCommand({ command }: CommandEvent): void {
    // The timeout lets the command and its other handlers finish first. The editor may be gone by
    // then.
    if (command === 'undo' || command === 'redo') setTimeout(() => this.editor && this.restoreTables());
  }

  /** What an undo brings back are new elements. */
  private restoreTables(): void {
    for (const proxy of document.querySelectorAll('cursor-proxy')) proxy.remove();
    this.selectable = true;
    const { tables, tableOffsets } = this;
    // The marks of the active table were taken back, too.
    const active = getActive();
    for (const table of tables) table.classList.toggle('active', table === active);
    layout(active, true);
    // The class came back with the markup, but the selection behind it was cleared before the
    // command. The first marked cell becomes the active one, and the selection is built again.
    const marked = tables.flatMap(cellsForNode).find(cell => cell.classList.contains('selected'));
    const table = vqTablefor(marked);
    if (marked && table) {
      setActive(table, marked);
      create(table, this.editor!.multirange);
    }
    // With three offsets and two tables, positions no longer tell which offset belongs where, so
    // none is applied.
    if (tableOffsets?.length !== tables.length) return;
    for (const [at, each] of tables.entries())
      each.querySelector('.container')!.scrollLeft = tableOffsets[at];
    this.tableOffsets = null;
  }
}

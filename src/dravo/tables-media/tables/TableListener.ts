/*
 * Handles the pointer on tables: pressing, dragging, resizing, scrolling, clicking and the wheel.
 * Mouse-over keeps track of the table under the pointer, a press or the moves after it start at
 * most one gesture, window moves feed it, and the release ends it. Without a gesture, moving over
 * cells with the button down extends a cell selection that is already there. The inherited key and
 * selection handling reads some of the flags set here, so that a native selection change does not
 * undo what the pointer is doing.
 */
import { closest } from '../../base/dom/walkNodes';
import { Axis } from '../../base/structure/tableDefs';
import { getActive, getActiveCell, setActive } from './adornments/activeTable';
import { layout, setLine, translateX } from './adornments/adornments';
import { handleToObject, insertionToObject } from './adornments/handles';
import { presentTableContextMenu } from './adornments/tableMenu';
import * as resizer from './gestures/columnResizer';
import * as drag from './gestures/dragLines';
import * as scroller from './gestures/tableScroller';
import { fitColumnContent } from './model/columnWidths';
import { insertColumns, insertRows } from './model/editStructure';
import { type Cell, tdFor, vqTablefor } from './model/findTables';
import { colIndex, matrix } from './model/matrix';
import { create, isActive, selectTo, shouldSelectCell, toggleAt } from './selection/cellSelection';
import { isSelectableCellCandidate } from './selection/navigation';
import { TableKeys } from './TableKeys';
import './tables.css';

type Gesture = 'resizing' | 'scrolling' | 'dragging' | null;

/** So near to a column's edge the line shows by which it is resized. */
const edge = 6;

const isMac = /mac/i.test(navigator.platform);

/** Each client has its own key that adds single cells, and its own measure of a wheel. */
const clients = {
  win: {
    isToggleKey: (event: MouseEvent) => event.ctrlKey,
    getDeltaX: (event: WheelEvent) => 26 * event.deltaX,
  },
  web: {
    isToggleKey: (event: MouseEvent) => (isMac ? event.metaKey : event.ctrlKey),
    // deltaMode 0 means pixels, 1 lines and 2 pages, so 3 lines become 45 pixels. An unknown mode
    // is treated as pixels.
    getDeltaX: (event: WheelEvent) => event.deltaX * ([1, 15, 450][event.deltaMode] ?? 1),
  },
  generic: {
    isToggleKey: (event: MouseEvent) => event.metaKey,
    getDeltaX: (event: WheelEvent) => 0.5 * event.deltaX,
  },
};

/** What the pointer does on a table, and on the handles and marks around it. */
export class TableListener extends TableKeys {
  /**
   * Stays null while cells are selected by dragging over them; that is told by isDown and
   * isMoving.
   */
  private gesture: Gesture = null;
  /**
   * Set by a press even outside of tables or in a read-only editor, and taken back on release.
   */
  private isDown = false;
  private isMoving = false;
  private clickTimer?: ReturnType<typeof setTimeout>;
  private downTable: HTMLElement | null = null;
  private overTable: HTMLElement | null = null;
  private isOverContent = false;
  private lastSelectedTo: Cell | null = null;
  /** For which boundary, at which element, the line shows. */
  private line: { at: Element; index: number } | null = null;
  /**
   * Decided at the double click and read at the third click, which comes after it.
   */
  private isTripleClickCandidate = false;
  /**
   * Kept as one function object, because removeEventListener only removes the very function that
   * was added.
   */
  private readonly onWheel = (event: WheelEvent) => this.handleMouseWheel(event);

  constructor() {
    super('dravo.listeners.TableListener', { ...clients, pelvane: clients.web });
  }

  override registerFieldObject(editor: NonNullable<TableKeys['editor']>): void {
    super.registerFieldObject(editor);
    // Browsers may treat wheel listeners on the body as passive, and a passive one cannot call
    // preventDefault.
    document.body.addEventListener('wheel', this.onWheel, { passive: false });
  }

  override unregisterFieldObject(): void {
    document.body.removeEventListener('wheel', this.onWheel);
    super.unregisterFieldObject();
  }

  private takeEvent(event: Event): true {
    event.preventDefault();
    event.stopPropagation();
    return true;
  }

  /**
   * While this is true, the ranges that the browser makes during the move do not reach
   * followSelection, which would clear the cells selected so far.
   */
  protected override isExtending(): boolean {
    return this.isMoving && this.overTable !== null && isActive(this.overTable);
  }

  private selectionChanged(): void {
    this.editor!.dispatchStyleChange(undefined, true);
  }

  /** The line between two columns, or the boundary left of it. */
  private get column(): number {
    // Boundary 1 lies to the right of column 0, so it gives 0. Without a line the result is -1.
    return (this.line?.index ?? 0) - 1;
  }

  override handleMouseDown(event: MouseEvent): boolean {
    const target = event.target as HTMLElement;
    // The hovered table comes first; the lookup from the target serves a press without a
    // mouse-over before it.
    const table = this.overTable ?? vqTablefor(target);
    this.isDown = true;
    if (!table || this.editor!.readOnly) return false;
    // These elements act on click. Their press is taken so that the caret and the native selection
    // stay where they are.
    if (target.matches('.handle, .vq-cell-btn, .vq-table-btn, .insertion, .insertion-shape')) {
      // A press on a handle can become a click or a drag. It is only prepared here, and tryDrag
      // starts it once the pointer moves.
      if (target.matches('.handle')) drag.prepare(table, event);
      event.preventDefault();
      return true;
    }
    if (target.matches('.yline')) {
      layout(table);
      // One step to undo, from before the first move.
      this.editor!.dispatchBeforeChange();
      resizer.start(table, target, event.clientX, this.column);
      this.gesture = 'resizing';
      return this.takeEvent(event);
    }
    if (target.matches('.scrollbar-thumb')) {
      scroller.start(table, target, event.clientX);
      this.gesture = 'scrolling';
      return this.takeEvent(event);
    }
    if (target.matches('.scrollbar')) {
      // The offset is counted from the left end of the bar: a press at 250 on a bar that begins at
      // 200 passes 50.
      scroller.scrollByClick(table, event.clientX - target.getBoundingClientRect().left);
      return this.takeEvent(event);
    }
    const cell = tdFor(target);
    return cell !== null && this.pressInCell(event, table, cell);
  }

  private pressInCell(event: MouseEvent, table: HTMLElement, cell: Cell): boolean {
    this.clicked = true;
    // Without this, the timer of an earlier press could end the time of this one too soon.
    clearTimeout(this.clickTimer);
    this.clickTimer = setTimeout(() => {
      this.clicked = false;
    }, 10);
    this.downTable = table;
    table.classList.add('selecting');
    const isToggle = this.client.isToggleKey(event);
    const activeCell = getActiveCell();
    // With both keys held, Shift wins and the selection is extended rather than toggled.
    if (isActive(table) && (event.shiftKey || isToggle)) {
      if (event.shiftKey) selectTo(cell);
      else toggleAt(cell);
      this.selectionChanged();
      return this.takeEvent(event);
    }
    // No cells are selected yet, so the active cell becomes the start and the pressed one the end
    // of a new selection.
    if (table === getActive() && activeCell && cell !== activeCell && event.shiftKey) {
      this.lastRangeState = null;
      create(table, this.editor!.multirange, activeCell, cell);
      return this.takeEvent(event);
    }
    // A plain press is left to the browser. handleNativeSelectionChange then sees to it that the
    // caret is in this cell.
    this.activeCellCandidate = cell;
    return false;
  }

  override handleWindowMouseUp(): boolean {
    // Read before the reset below, as it decides how to finish. The flags are reset first, so
    // handlers called by the dispatched events find the pointer at rest.
    const { gesture, editor } = this;
    this.isDown = false;
    this.isMoving = false;
    this.gesture = null;
    this.downTable?.classList.remove('selecting');
    this.downTable = null;
    if (gesture === 'dragging') {
      this.dragging = false;
      // A resize announced its change at the press; a drag does so only now, and reports one only
      // if drag.end returns true.
      editor!.dispatchBeforeChange();
      if (drag.end(editor!.multirange)) editor!.dispatchChange();
    } else if (gesture === 'resizing') {
      resizer.end();
      editor!.dispatchChange();
    } else if (gesture === 'scrolling') scroller.end();
    else drag.cancel();
    // A release without a gesture goes on to other handlers.
    return gesture !== null;
  }

  override handleContextMenu(): void {
    // Opening the menu can swallow the release of the button, so it is acted out here, after the
    // event itself has been handled.
    setTimeout(() => this.editor && this.handleWindowMouseUp());
  }

  override handleWindowMouseMove(event: MouseEvent): boolean {
    if (this.gesture === 'scrolling') scroller.scrollByDrag(event.clientX);
    else if (this.gesture === 'resizing') resizer.resize(event.clientX);
    else if (this.gesture === 'dragging') {
      const below = document.elementFromPoint(event.clientX, event.clientY);
      drag.move(vqTablefor(below), event.clientX, event.clientY);
    } else return false;
    return this.takeEvent(event);
  }

  private tryDrag(event: MouseEvent): boolean {
    // Asked again on each move with the button down, until tryStart agrees.
    if (this.gesture || !this.isDown || !drag.tryStart(this.overTable, event)) return false;
    this.gesture = 'dragging';
    // Escape looks at this flag to tell a drag from a mere selection.
    this.dragging = true;
    return true;
  }

  override handleMouseMove(event: MouseEvent): boolean {
    if (this.editor!.readOnly) return false;
    this.isMoving = this.isDown;
    const target = event.target as HTMLElement;
    // Over the line itself showLine must not run: the line is neither a cell nor an insertion
    // mark, so it would be hidden as soon as the pointer reached it.
    if (this.isDown || this.gesture || target.matches('.yline')) {
      if (this.tryDrag(event)) return this.takeEvent(event);
      const isSelecting = this.isDown && !this.gesture && this.overTable && isActive(this.overTable);
      return isSelecting ? this.takeEvent(event) : false;
    }
    this.showLine(target, event.clientX);
    return false;
  }

  private showLine(target: HTMLElement, clientX: number): void {
    const table = this.overTable;
    const mark = closest(target, '.insertion');
    if (table && mark) {
      if (this.line?.at === mark) return;
      const { index, axis } = insertionToObject(mark);
      this.line = { at: mark, index };
      setLine(table, index, axis);
    } else if (table && target.matches('td') && !table.classList.contains('selected')) {
      const { left, right } = target.getBoundingClientRect();
      const isNear = clientX - left <= edge || right - clientX <= edge;
      const isSame = this.line?.at === target;
      // The nearer half picks the side. In a cell from 100 to 200 pixels, 104 asks for the left
      // boundary, 196 for the right one, and 150 gives 0.
      const index = isNear ? colIndex(target as Cell, clientX > (left + right) / 2) : 0;
      if (isSame && this.line?.index === index) return;
      this.line = { at: target, index };
      // Boundary 0 counts as no line, since there is no column to the left of it that could be
      // resized.
      if (index) setLine(table, index, Axis.VERTICAL);
      else setLine(table);
    } else if (this.line) this.hideLine();
  }

  private hideLine(): void {
    this.line = null;
    if (this.overTable) setLine(this.overTable);
  }

  override handleMouseOver(event: MouseEvent): void {
    const target = event.target as Element;
    const table = vqTablefor(target);
    this.isOverContent = table !== null && closest(target, 'table') !== null;
    // Has to come before the assignment below, because hideLine works on overTable and the line is
    // still in the old table.
    if (table !== this.overTable && this.overTable) this.hideLine();
    this.overTable = table;
    if (!table) return;
    // Layout put off until now is done when the pointer arrives, but not in the middle of
    // selecting cells. A dragged line does bring it about.
    if (table.hasAttribute('data-lazy') && (!this.isMoving || this.gesture === 'dragging')) {
      layout(table, true);
      return;
    }
    // tryDrag stands last because it has an effect: it may begin a drag.
    if (this.gesture || this.editor!.readOnly || !this.isMoving || this.tryDrag(event)) return;
    const cell = tdFor(target);
    // Extending needs a cell selection in this table. Before there is one, the native range leads
    // to it through followSelection.
    if (!this.isOverContent || !cell || cell === this.lastSelectedTo || !isActive(table)) return;
    this.lastSelectedTo = cell;
    selectTo(cell);
    this.selectionChanged();
  }

  override handleClick(event: MouseEvent): boolean {
    // Left in place, it could pull the caret back at some later selection change.
    this.activeCellCandidate = null;
    const target = event.target as HTMLElement | null;
    if (!target || this.editor!.readOnly) return false;
    const { multirange } = this.editor!;
    const active = getActive();
    const cell = tdFor(target);
    // detail counts the clicks made in a row.
    if (event.detail === 3 && this.isTripleClickCandidate) {
      if (active && cell) create(active, multirange, cell);
      return false;
    }
    if (target.matches('.vq-cell-btn') && active && getActiveCell()) {
      presentTableContextMenu(target, this.editor!);
      return true;
    }
    const table = vqTablefor(target);
    const mark = closest(target, '.insertion');
    if (table && mark) return this.insertAt(table, mark);
    if (table && target.matches('.handle')) return this.selectLine(table, target, event);
    if (table && target.matches('.vq-table-btn')) return this.selectTable(table);
    // The first click with the toggle key starts a selection. Once there is one, the press has
    // already toggled the cell, and creating a selection here would replace that result.
    if (active && cell && this.client.isToggleKey(event) && !isActive(active) && active.contains(cell)) {
      this.lastRangeState = null;
      create(active, multirange, cell);
      return true;
    }
    return false;
  }

  private insertAt(table: HTMLElement, mark: Element): true {
    const { index, axis } = insertionToObject(mark);
    const insert = axis === Axis.VERTICAL ? insertColumns : insertRows;
    this.editor!.dispatchBeforeChange();
    // If nothing was inserted, no change is reported, but the click is still taken.
    if (!insert(table, index)) return true;
    layout(table);
    // The grid has changed under the selection, so it is created again.
    if (isActive(table)) create(table, this.editor!.multirange);
    this.editor!.dispatchChange();
    return true;
  }

  private selectLine(table: HTMLElement, handle: Element, event: MouseEvent): true {
    const { axis, index } = handleToObject(handle);
    const grid = matrix(table)!;
    // A column handle with index 2 leads to entry 2 of the first row, a row handle with index 2 to
    // the first entry of row 2. The axis is passed along with that cell.
    const cell = (axis === Axis.VERTICAL ? grid[0][index] : grid[index]?.[0])?.info?.node;
    if (!cell) return true;
    this.lastRangeState = null;
    if (isActive(table) && event.shiftKey) selectTo(cell, axis);
    else if (isActive(table) && this.client.isToggleKey(event)) toggleAt(cell, axis);
    else create(table, this.editor!.multirange, cell, null, axis);
    this.selectionChanged();
    return true;
  }

  private selectTable(table: HTMLElement): true {
    const [first] = matrix(table) ?? [];
    const [start, end] = [first?.[0]?.info?.node, first?.at(-1)?.info?.node];
    if (!start || !end) return true;
    this.lastRangeState = null;
    // The first and last cell of the top row, taken as columns, span the whole table. With three
    // columns these are entries 0 and 2.
    create(table, this.editor!.multirange, start, end, Axis.VERTICAL);
    setActive(table, getActiveCell() ?? start);
    this.selectionChanged();
    return true;
  }

  override handleDoubleClick(event: MouseEvent): void {
    const editor = this.editor!;
    const target = event.target as HTMLElement;
    if (editor.readOnly) return;
    if (target.matches('.yline') && this.overTable) {
      editor.dispatchBeforeChange();
      if (fitColumnContent(this.overTable, this.column)) editor.dispatchChange();
      return;
    }
    const cell = tdFor(target);
    const table = getActive();
    if (!cell || !table?.contains(cell)) return;
    const range = editor.getRange();
    // The cell is selected at once or, failing that, it is noted whether a third click may select
    // it.
    if (shouldSelectCell(cell, range)) {
      this.lastRangeState = null;
      create(table, editor.multirange, cell);
    } else this.isTripleClickCandidate = isSelectableCellCandidate(cell, range);
  }

  private handleMouseWheel(event: WheelEvent): void {
    const { overTable, gesture, downTable } = this;
    if (!overTable || !this.isOverContent || gesture || downTable || !this.editor) return;
    // Mainly vertical turns belong to the page: 10 across and 30 down is ignored, 30 across and 10
    // down scrolls the table. Equal amounts count as vertical.
    if (Math.abs(event.deltaX) <= Math.abs(event.deltaY)) return;
    if (scroller.scrollByWheel(overTable, this.client.getDeltaX(event))) event.preventDefault();
  }

  override handleScroll({ target }: Event): void {
    // Only an element directly inside a vq-table matters. When the document scrolls, parentElement
    // is null and nothing happens.
    const frame = (target as Element).parentElement;
    if (frame?.matches('vq-table')) translateX(frame);
  }

  override handleWindowResize(): void {
    for (const table of this.tables) translateX(table);
  }
}

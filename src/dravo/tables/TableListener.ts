/*
 * Turns presses, moves, clicks and wheel turns on tables into selected cells, resized columns,
 * dragged lines, scrolling and inserted rows or columns. A press decides what begins: a gesture,
 * which the shared interaction state names, or a press in a cell, which selects further cells once
 * the pointer reaches another one. Moves feed the running gesture, and the release ends it and
 * resets what the press has set. TableKeys reads the same interaction state when the browser's
 * selection changes, so the flags must be set before that change comes. Changes to a table are
 * announced before and after, and the latter only if something has changed.
 */
import { isStill } from '../../common/dom/isStill';
import { closest } from '../base/dom/walkNodes';
import { notePoint, noteRect } from '../base/dom/zoom';
import type { Editor } from '../base/editor/Editor';
import { isPhoneClient } from '../base/editor/env';
import { EventType } from '../base/field/eventTypes';
import { takeEvent } from '../base/field/takeEvent';
import { BasePlugin, type CommandEvent } from '../base/plugins/BasePlugin';
import { createFromPoints, selectRange } from '../base/range/rangePoints';
import { Axis, type AxisValue } from '../base/structure/tableDefs';
import { getActive, getActiveCell, setActive } from './adornments/activeTable';
import { layout, setLine, translateX } from './adornments/adornments';
import { handleToObject, insertionToObject } from './adornments/handles';
import { presentTableContextMenu } from './adornments/tableMenu';
import * as resizer from './gestures/columnResizer';
import * as drag from './gestures/dragLines';
import * as scroller from './gestures/tableScroller';
import { fitColumnContent } from './model/columnWidths';
import { insertColumns, insertRows } from './model/editStructure';
import { allTables, type Cell, tdFor, vqTablefor } from './model/findTables';
import { colIndex, matrix } from './model/matrix';
import {
  clear,
  create,
  exists,
  parkCaret,
  selectTo,
  shouldSelectCell,
  toggleAt,
} from './selection/cellSelection';
import { isSelectableCellCandidate } from './selection/navigation';
import { interactionOf, type TableInteraction } from './TableInteraction';
import './tables.css';

/** So near to a column's edge the line shows by which it is resized. */
const edge = 6;

/** So far above or below its table a pointer still selects cells. */
const overshoot = 12;

const isMac = /mac/i.test(navigator.platform);

/** Each client has its own key that adds single cells, and its own measure of a wheel. */
const clients = {
  win: {
    isToggleKey: (event: MouseEvent) => event.ctrlKey,
    getDeltaX: (event: WheelEvent) => 26 * event.deltaX,
  },
  web: {
    // On a Mac, Ctrl with a click opens the context menu, so the Command key takes its place.
    isToggleKey: (event: MouseEvent) => (isMac ? event.metaKey : event.ctrlKey),
    // A browser may measure the wheel in pixels, lines or pages, told by deltaMode 0, 1 or 2: a
    // deltaX of 3 lines counts as 45. An unknown mode counts as pixels.
    getDeltaX: (event: WheelEvent) => event.deltaX * ([1, 15, 450][event.deltaMode] ?? 1),
  },
  generic: {
    isToggleKey: (event: MouseEvent) => event.metaKey,
    getDeltaX: (event: WheelEvent) => 0.5 * event.deltaX,
  },
};

/**
 * Exists only for the main button in an editable note. The cell stays the fixed end of the
 * selection while last moves, so that coming over the same cell again selects nothing anew.
 */
interface Press {
  table: HTMLElement;
  cell: Cell;
  /** The cell that the pointer has come to. */
  last: Cell;
}

/** A press that hasn't moved by more than a hand does that means to press. */
interface Click {
  at: MouseEvent;
  cell: Cell | null;
  /** It has come to another cell, or into a table or out of it. */
  hasLeft?: boolean;
}

/** What the pointer does on a table, and on the handles and marks around it. */
export class TableListener extends BasePlugin<typeof clients.generic> {
  override readonly activeOnUneditableFields = true;
  /**
   * Set by a press of any button; awaitClick and pressInCell look at which one it was.
   */
  private leftMouseDown = false;
  private clickTimer?: ReturnType<typeof setTimeout>;
  /** Where the button went down, while a move from there selects cells. */
  private press: Press | null = null;
  private click: Click | null = null;
  private lastMouseOverVqTable: HTMLElement | null = null;
  private scrollable = false;
  /** For which boundary, at which element, the line shows. */
  private line: { at: Element; index: number } | null = null;
  /**
   * A double click sets this, and the third click reads it to decide whether to select the whole
   * cell.
   */
  private isSelectableCellCandidate = false;
  /** The press has added or taken away a cell: its click has nothing left to do. */
  private hasToggled = false;
  /** The click that ends a drag on the handle where it began selects nothing anew. */
  private hasDragged = false;

  constructor() {
    super('dravo.listeners.TableListener', { ...clients, pelvane: clients.web });
  }

  private get state(): TableInteraction {
    return interactionOf(this.editor!);
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    editor.on(EventType.CONTENT_LOADED, () => this.showWideTables());
    // The browser tells of no release after a drag of its own, which another plugin has taken by now.
    editor.listen(window, 'dragstart', event => {
      // Dropped first, so that the release acted out below finds no click and puts no caret where
      // the button went down.
      this.click = null;
      if (!event.defaultPrevented) this.handleWindowMouseUp();
    });
    // Browsers may treat wheel listeners on the body as passive, and then preventDefault would do
    // nothing: the page would move along with the table.
    editor.life.listen(document.body, 'wheel', event => this.handleMouseWheel(event), { passive: false });
  }

  /** No pointer comes over a table on glass: from the start it shows that it goes on to the side. */
  private showWideTables(): void {
    const { field, config } = this.editor!;
    if (!isPhoneClient(config.client)) return;
    const wide = allTables(field).filter(table => !scroller.fits(table));
    for (const table of wide) layout(table, true);
  }

  /**
   * The gestures live in modules of their own, not in this object, so one that still runs has to
   * be ended here, as does the timer.
   */
  override unregisterFieldObject(): void {
    clearTimeout(this.clickTimer);
    drag.cancel();
    resizer.end();
    scroller.end();
    super.unregisterFieldObject();
  }

  private selectionChanged(): void {
    this.editor!.dispatchStyleChange(undefined, true);
  }

  /**
   * Forgetting the last range matters: TableKeys would otherwise pass over the same browser range
   * as one that it has already processed.
   */
  private select(table: HTMLElement, start?: Cell, end?: Cell | null, axis?: AxisValue): void {
    this.state.lastRangeState = null;
    create(table, this.editor!.multirange, start, end, axis);
    this.selectionChanged();
  }

  /** The line between two columns, or the boundary left of it. */
  private get column(): number {
    // Boundary 3 gives column 2. Without a line the result is -1.
    return (this.line?.index ?? 0) - 1;
  }

  override handleMouseDown(event: MouseEvent): boolean {
    const target = event.target as HTMLElement;
    const table = vqTablefor(target);
    const { x } = notePoint(event);
    this.leftMouseDown = true;
    this.hasToggled = false;
    this.hasDragged = false;
    this.click = null;
    // From the third press on outside a table, TableKeys leaves the changes of the selection alone
    // until the button is released.
    this.state.isDrawingLines = !table && event.detail >= 3;
    if (!table) {
      this.awaitClick(event, null);
      return false;
    }
    // Scrolling changes no content, so both parts of the scrollbar come before the check for
    // read-only notes.
    if (target.matches('.scrollbar-thumb')) {
      scroller.start(table, target, x);
      this.state.gesture = 'scrolling';
      return takeEvent(event);
    }
    if (target.matches('.scrollbar')) {
      scroller.scrollByClick(table, x - noteRect(target).left);
      return takeEvent(event);
    }
    if (this.editor!.readOnly) return false;
    if (target.matches('.handle, .vq-cell-btn, .vq-table-btn, .insertion, .insertion-shape')) {
      if (target.matches('.handle')) drag.prepare(table, event);
      // Without this the browser would move the caret to the mark. A drag from a handle is only
      // prepared so far: tryDrag starts it when the pointer moves.
      event.preventDefault();
      // A move from the table's button drags the whole table.
      return !target.matches('.vq-table-btn');
    }
    if (target.matches('.yline')) {
      layout(table);
      // One step to undo, from before the first move.
      this.editor!.dispatchBeforeChange();
      // The column comes from the line that showLine has set before, which is why moves over the
      // line itself must not change it.
      resizer.start(table, target, x, this.column);
      this.state.gesture = 'resizing';
      return takeEvent(event);
    }
    const cell = tdFor(target);
    return cell !== null && this.pressInCell(event, table, cell);
  }

  /**
   * A press with Shift extends a selection on purpose, so its release must not turn that into a
   * caret.
   */
  private awaitClick(event: MouseEvent, cell: Cell | null): void {
    if (event.button === 0 && !event.shiftKey) this.click = { at: event, cell };
  }

  private pressInCell(event: MouseEvent, table: HTMLElement, cell: Cell): boolean {
    const { state } = this;
    // The menu that follows is for the cells that are selected.
    if (event.button !== 0) return cell.classList.contains('selected') && takeEvent(event);
    state.clicked = true;
    // Each press has its full 10 ms, in which TableKeys takes a new range for the work of a click.
    // A timer left from the press before would end that early.
    clearTimeout(this.clickTimer);
    this.clickTimer = setTimeout(() => {
      state.clicked = false;
    }, 10);
    // Returns before press is set, so moving on from here extends nothing. If this takes away the
    // last selected cell, hasToggled keeps handleClick from selecting it again.
    if (exists(table) && !event.shiftKey && this.client.isToggleKey(event)) {
      toggleAt(cell);
      this.hasToggled = true;
      this.selectionChanged();
      return takeEvent(event);
    }
    this.press = { table, cell, last: cell };
    this.awaitClick(event, cell);
    table.classList.add('selecting');
    const activeCell = getActiveCell();
    if (event.shiftKey && exists(table)) {
      selectTo(cell);
      this.selectionChanged();
      return takeEvent(event);
    }
    // Without selected cells, Shift selects from the active cell to this one. Within the same cell
    // the press goes on to the browser, which extends the text selection.
    if (event.shiftKey && table === getActive() && activeCell && cell !== activeCell) {
      this.select(table, activeCell, cell);
      return takeEvent(event);
    }
    clear();
    state.lastRangeState = null;
    // If the caret then lands outside this cell, TableKeys puts it at the cell's start.
    state.activeCellCandidate = cell;
    return false;
  }

  override handleWindowMouseUp(): boolean {
    // Also runs without a release, from dragstart, the context menu and some commands. What the
    // press has left is copied and reset first, so that the steps below work on the copies and a
    // second call finds nothing to end.
    const { state, press, click } = this;
    const { gesture } = state;
    const editor = this.editor!;
    this.leftMouseDown = false;
    this.press = null;
    this.click = null;
    state.gesture = null;
    state.isExtending = false;
    state.isDrawingLines = false;
    press?.table.classList.remove('selecting');
    // At the border of a cell or a table it has selected what is beyond, too, and the next letter would replace all that.
    const caret = click?.hasLeft ? createFromPoints(click.at.clientX, click.at.clientY) : null;
    if (caret) {
      clear();
      selectRange(caret);
    } else if (press && exists(press.table)) parkCaret();
    if (gesture === 'dragging') {
      this.hasDragged = true;
      // A resize has told of its change at the press; a drag tells of it only now, since drag.end
      // may move the lines.
      editor.dispatchBeforeChange();
      if (drag.end(editor.multirange)) editor.dispatchWholeChange();
      editor.lentSelection.lend();
    } else if (gesture === 'resizing') {
      // Has to be asked before the resizer ends, as it tells whether there is a change to report.
      const resized = resizer.getTarget();
      resizer.end();
      if (resized) editor.dispatchWholeChange();
    } else if (gesture === 'scrolling') scroller.end();
    else drag.cancel();
    return gesture !== null;
  }

  /** What makes the note read-only ends the gesture while its change can still be told. */
  override handleBeforeExecCommand({ command }: CommandEvent): void {
    const { state } = this;
    if (!['active', 'diffmode'].includes(command) || !['resizing', 'dragging'].includes(state.gesture ?? ''))
      return;
    // A resize keeps the width it has reached, but a drag is given up before the release is acted
    // out.
    if (state.gesture === 'dragging') drag.cancel();
    this.handleWindowMouseUp();
  }

  override handleContextMenu(): void {
    // The release may go to the menu and never arrive here. The timer lets the other handlers of
    // this event finish first.
    this.editor!.life.setTimeout(() => this.handleWindowMouseUp());
  }

  override handleWindowMouseMove(event: MouseEvent): boolean {
    const { gesture } = this.state;
    this.followPress(event);
    if (gesture === 'scrolling') scroller.scrollByDrag(notePoint(event).x);
    else if (gesture === 'resizing') resizer.resize(notePoint(event).x);
    else if (gesture === 'dragging') {
      const below = document.elementFromPoint(event.clientX, event.clientY);
      drag.move(vqTablefor(below), event.clientX, event.clientY);
    } else return false;
    return takeEvent(event);
  }

  /** Cells stay selected beside the table; above and below it the selection goes on into the text. */
  private followPress(event: MouseEvent): void {
    const { press, click } = this;
    // A real move means to select, so the click is forgotten. While the pointer is as good as
    // still, hasLeft stays true once set, even if it returns to its cell.
    if (click && !isStill(click.at, event)) this.click = null;
    else if (click) click.hasLeft ||= tdFor(event.target as Node) !== click.cell;
    if (!press) return;
    const { top, bottom } = noteRect(press.table);
    const { y } = notePoint(event);
    // For a table from 100 to 300, any height from 88 to 312 extends the cells, however far to the
    // side. TableKeys then parks the caret at each change of the selection.
    this.state.isExtending = y >= top - overshoot && y <= bottom + overshoot;
  }

  /**
   * True only for the event that starts the drag; from then on handleWindowMouseMove moves it.
   */
  private tryDrag(event: MouseEvent): boolean {
    if (this.state.gesture || !this.leftMouseDown || !drag.tryStart(this.lastMouseOverVqTable, event))
      return false;
    this.state.gesture = 'dragging';
    return true;
  }

  override handleMouseMove(event: MouseEvent): boolean {
    if (this.editor!.readOnly) return false;
    const target = event.target as HTMLElement;
    // Over the line itself and while a button is down, showLine is left out, so the boundary found
    // last stays the one to resize.
    if (this.leftMouseDown || this.state.gesture || target.matches('.yline'))
      return this.tryDrag(event) && takeEvent(event);
    this.showLine(target, notePoint(event).x);
    return false;
  }

  private showLine(target: HTMLElement, x: number): void {
    const table = this.lastMouseOverVqTable;
    const mark = closest(target, '.insertion');
    if (table && mark) {
      if (this.line?.at === mark) return;
      const { index, axis } = insertionToObject(mark);
      this.line = { at: mark, index };
      setLine(table, index, axis);
    } else if (table && target.matches('td') && !table.classList.contains('selected')) {
      const { left, right } = noteRect(target);
      // In a cell from 100 to 200, x = 105 is near the left boundary and 195 near the right one,
      // while 150 gives index 0. No line is drawn for 0.
      const isNear = x - left <= edge || right - x <= edge;
      const isSame = this.line?.at === target;
      const index = isNear ? colIndex(target as Cell, x > (left + right) / 2) : 0;
      if (isSame && this.line?.index === index) return;
      this.line = { at: target, index };
      if (index) setLine(table, index, Axis.VERTICAL);
      else setLine(table);
    } else if (this.line) this.hideLine();
  }

  private hideLine(): void {
    this.line = null;
    if (this.lastMouseOverVqTable) setLine(this.lastMouseOverVqTable);
  }

  override handleMouseOver(event: MouseEvent): void {
    const target = event.target as Element;
    const table = vqTablefor(target);
    this.scrollable = table !== null && closest(target, 'table') !== null;
    // Must come before the new table is stored, because hideLine takes the line from the table in
    // that field.
    if (table !== this.lastMouseOverVqTable && this.lastMouseOverVqTable) this.hideLine();
    this.lastMouseOverVqTable = table;
    if (!table) return;
    const { press } = this;
    // A table marked as lazy is laid out when the pointer comes to it, but not in the middle of a
    // press, unless lines are dragged there.
    if (table.hasAttribute('data-lazy') && (!this.leftMouseDown || this.state.gesture === 'dragging'))
      layout(table, true);
    if (this.state.gesture || this.editor!.readOnly || this.tryDrag(event)) return;
    const cell = tdFor(target);
    // The lowest bit of buttons is the main one, so this also holds with a second button down. It
    // fails if the release went unnoticed outside the window.
    if (press?.table !== table || !cell || !(event.buttons & 1)) return;
    this.followPress(event);
    // Moving within the pressed cell selects text. Once cells are selected, the last one counts:
    // from A to B and back to A, the selection shrinks to A.
    if (cell === (exists(table) ? press.last : press.cell)) return;
    press.last = cell;
    // Otherwise TableKeys would put the caret back into the pressed cell.
    this.state.activeCellCandidate = null;
    if (!exists(table)) {
      for (const each of allTables(this.editor!.field)) each.classList.remove('selected');
      this.select(table, press.cell, cell);
      return;
    }
    selectTo(cell);
    this.selectionChanged();
  }

  override handleClick(event: MouseEvent): boolean {
    this.state.activeCellCandidate = null;
    const target = event.target as HTMLElement | null;
    if (!target || this.editor!.readOnly) return false;
    const active = getActive();
    const cell = tdFor(target);
    if (event.detail === 3 && this.isSelectableCellCandidate) {
      if (active && cell) this.select(active, cell);
      return false;
    }
    if (target.matches('.vq-cell-btn') && active && getActiveCell()) {
      presentTableContextMenu(target, this.editor!);
      return true;
    }
    const table = vqTablefor(target);
    const mark = closest(target, '.insertion');
    if (table && mark) return this.insertAt(table, mark);
    if (table && target.matches('.handle')) return this.hasDragged || this.selectLine(table, target, event);
    if (table && target.matches('.vq-table-btn')) return this.selectTable(table);
    // The key that adds single cells begins a selection with this cell if there is none. With one,
    // the press has already done the work.
    if (
      active &&
      cell &&
      this.client.isToggleKey(event) &&
      !exists(active) &&
      active.contains(cell) &&
      !this.hasToggled
    ) {
      this.select(active, cell);
      return true;
    }
    return false;
  }

  private insertAt(table: HTMLElement, mark: Element): true {
    const { index, axis } = insertionToObject(mark);
    const insert = axis === Axis.VERTICAL ? insertColumns : insertRows;
    this.editor!.dispatchBeforeChange();
    if (!insert(table, index)) return true;
    layout(table);
    // The selection was made for the old rows and columns, so it is created again on the changed
    // table.
    if (exists(table)) this.select(table);
    this.editor!.dispatchWholeChange();
    return true;
  }

  private selectLine(table: HTMLElement, handle: Element, event: MouseEvent): true {
    const { axis, index } = handleToObject(handle);
    const grid = matrix(table)!;
    // One cell stands for the whole line, and the axis says which way: column 2 is found at
    // grid[0][2], row 2 at grid[2][0].
    const cell = (axis === Axis.VERTICAL ? grid[0][index] : grid[index]?.[0])?.info?.node;
    if (!cell) return true;
    this.state.lastRangeState = null;
    if (exists(table) && event.shiftKey) selectTo(cell, axis);
    else if (exists(table) && this.client.isToggleKey(event)) toggleAt(cell, axis);
    else create(table, this.editor!.multirange, cell, null, axis);
    this.selectionChanged();
    return true;
  }

  private selectTable(table: HTMLElement): true {
    const [first] = matrix(table) ?? [];
    const [start, end] = [first?.[0]?.info?.node, first?.at(-1)?.info?.node];
    if (!start || !end) return true;
    // The first row's outer cells, taken as columns, cover the whole table: with three columns,
    // from grid[0][0] to grid[0][2].
    this.select(table, start, end, Axis.VERTICAL);
    setActive(table, getActiveCell() ?? start);
    return true;
  }

  override handleDoubleClick(event: MouseEvent): void {
    const editor = this.editor!;
    const target = event.target as HTMLElement;
    if (editor.readOnly) return;
    if (target.matches('.yline') && this.lastMouseOverVqTable) {
      editor.dispatchBeforeChange();
      if (fitColumnContent(this.lastMouseOverVqTable, this.column)) editor.dispatchWholeChange();
      return;
    }
    const cell = tdFor(target);
    const table = getActive();
    if (!cell || !table?.contains(cell)) return;
    const range = editor.getRange();
    // Either the double click selects the cell at once, or it notes whether a third click may.
    if (shouldSelectCell(cell, range)) this.select(table, cell);
    else this.isSelectableCellCandidate = isSelectableCellCandidate(cell, range);
  }

  private handleMouseWheel(event: WheelEvent): void {
    const { lastMouseOverVqTable } = this;
    if (!lastMouseOverVqTable || !this.scrollable || !this.editor || this.state.gesture || this.press) return;
    // Only a turn that goes more sideways than up or down is for the table: 10 by 4 is, 5 by 5
    // isn't.
    if (Math.abs(event.deltaX) <= Math.abs(event.deltaY)) return;
    if (scroller.scrollByWheel(lastMouseOverVqTable, this.client.getDeltaX(event))) event.preventDefault();
  }

  override handleScroll({ target }: Event): void {
    // When the document itself scrolls, it is the target and has no parent element, so nothing
    // happens.
    const frame = (target as Element).parentElement;
    if (frame?.matches('vq-table')) translateX(frame);
  }

  override handleWindowResize(): void {
    for (const table of allTables(this.editor!.field)) translateX(table);
  }
}

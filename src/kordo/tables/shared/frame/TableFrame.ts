/*
 * Draws a table node as a scrolling box with its own colgroup, and keeps widths, row heights and
 * surrounding controls in step with the document. ProseMirror hands new nodes and decorations to
 * update(), which rereads the options, sets the styles in updateTable() and asks for the debounced
 * drawing of the controls. A second debounced pass, growColumns(), measures the cells and sends
 * wider columns as transaction metadata, from which columnResizing.ts writes them. A subclass
 * builds its elements first and then calls start(), because the constructor here runs before the
 * subclass's controls exist. Pointer actions on handles come back as transactions on the view.
 */
import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { TableMap } from 'prosemirror-tables';
import type { Decoration, EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import type { ReactNode } from 'react';
import type { Untie } from '../../../../common/note/NoteLife';
import { debounce } from '../../../../common/timing/debounce';
import { addAnalyticsMeta } from '../../../base/analytics/analyticsPlugin';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { platform } from '../../../base/config/platform';
import { type KeptRange, keepNode } from '../../../base/document/keptRanges';
import { noteLives } from '../../../base/editor/noteLives';
import { rectScale } from '../../../base/geometry/domGeometry';
import { NOTE_WIDTH_CHANGE, noteWidthEmitter } from '../../../base/geometry/noteLayout';
import { shadeOf } from '../../../base/looks/colourConversion';
import { lendCells } from '../../../base/tables/LentCells';
import { kindOf, type TableKind } from '../../../base/tables/tableKinds';
import { selectTable } from '../../../base/tables/tableSelection';
import { LazyRoot } from '../../../base/views/LazyRoot';
import { VisibilityObserver } from '../../../base/views/VisibilityObserver';
import { BlockPresence } from '../../../base/widgets/chrome/BlockPresence';
import { hasSameGrid } from '../tableGrid';
import { insertColumn, insertRow } from '../tableStructure';
import { EdgeAutoScroller } from './EdgeAutoScroller';
import { alwaysFits, neededWidths } from './growColumns';
import { measureAhead } from './measureAhead';
import { fitToPaper } from './printScale';
import { resizeKeys } from './resizeKeys';
import { endsOfLine, holdHandle, holdsLines, type LineKind, selectLine } from './tableHandles';
import { readTableOptions, type TableOptions } from './tableOptions';

/** Of a row with one line of text. */
const lineHeight = 41;

export interface ScrollFigures {
  scrollLeft: number;
  scrollWidth: number;
  offsetWidth: number;
}

export interface TableMeasures {
  options: TableOptions;
  /** Heights. */
  rows: readonly number[];
  scroll: ScrollFigures;
  editable: boolean;
  isMobile: boolean;
  printMode: boolean;
}

/**
 * With isFixed the element is closed to typing and spell checking, as controls lying inside an
 * editable document must be.
 */
export const make = (tag: string, className = '', isFixed = false): HTMLElement => {
  const element = document.createElement(tag);
  if (className) element.className = className;
  if (isFixed) {
    element.contentEditable = 'false';
    element.spellcheck = false;
  }
  return element;
};

/**
 * What the views of plain and smart tables share: the table in its scrolling box, its widths, and a layer of
 * controls that is only drawn while the pointer, the selection or somebody else is in the table.
 */
export abstract class TableFrame implements NodeView {
  readonly kind: TableKind;
  readonly dom: HTMLElement;
  readonly contentDOM: HTMLElement;
  readonly container = make('div', 'container');
  readonly table = make('table') as HTMLTableElement;
  /**
   * Carries the same border width as the table; updateTable() sets both in one go.
   */
  readonly outline = make('div', 'outline', true);
  protected readonly colgroup = make('colgroup');
  protected readonly commentLayer = make('ui-comment', '', true);
  protected readonly dragPolyfill = make('div', 'dragPolyfill', true);
  protected abstract readonly controls: HTMLElement;
  private readonly presence = new BlockPresence(this.commentLayer);
  private readonly scroller: EdgeAutoScroller;
  private readonly resized: ResizeObserver;
  /** Pictures, formulas and cards get their size after the table has been measured. */
  private readonly contentDrawn = new ResizeObserver(() => {
    // For a newer node update() has already asked for a pass, so only a table that was measured as
    // it stands is measured again. Forgetting the node is what lets growColumns() run: it stops
    // when the measured node is the current one, and with nothing to compare against it skips no
    // row as unchanged.
    if (this.cellSizesMeasuredNode !== this.node) return;
    this.cellSizesMeasuredNode = undefined;
    this.updateCellSizes();
  });
  private root?: LazyRoot;
  /**
   * Goes from false to true once and is never set back, so controls don't vanish when the pointer
   * leaves.
   */
  private wereControlsWanted = false;
  /** The mean height of a row, as far as one can tell before the table is seen. */
  private rowHeight = lineHeight;
  /** Kept, for reading it lays the page out. */
  protected scrollLeft = 0;
  /**
   * Good for one set of column widths. The resize observer drops it when the table or its box
   * changes size, and update() drops it for any change of the node beyond typing.
   */
  private rowHeightsCache?: { node: Node; widths: string; rows: number[] };
  /**
   * The node that growColumns() saw last. Rows that are the same objects in the current node are
   * skipped; undefined means that no row counts as known.
   */
  private cellSizesMeasuredNode?: Node;
  protected isHovered = false;
  protected isSelected = false;
  protected destroyed = false;
  options: TableOptions;

  /**
   * Set while a handle is pressed: the index it was pressed at, its first cell as a range kept
   * through changes, and the column or row in which that cell began at that moment. lineOf() works
   * out the shift from these.
   */
  private held?: { kind: LineKind; index: number; cell: KeptRange; line: number };

  private readonly untie: Untie;
  /**
   * The delay of 0 puts the drawing off until the running script is done, so that update(),
   * selectNode() and hover() may each ask for it in one go.
   */
  readonly updateAdornments = debounce(() => this.drawAdornments(), 0);
  readonly updateCellSizes = debounce(() => this.growColumns(), 0);

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
    protected decorations: readonly Decoration[],
  ) {
    this.kind = kindOf(node);
    this.dom = make(this.kind.tag.toLowerCase());
    this.contentDOM = make('tbody');
    this.table.append(this.colgroup, this.contentDOM);
    // this.options is still undefined here; later calls hand the former options to
    // readTableOptions().
    this.options = this.readOptions();
    this.scroller = new EdgeAutoScroller({ elt: this.container, onScroll: this.updateAdornments });
    // Observes nothing until drawAdornments() has made the root. Changed sizes make the cached row
    // heights stale, so they go before the redraw that reads them.
    this.resized = new ResizeObserver(() => {
      this.rowHeightsCache = undefined;
      this.updateAdornments();
    });
    this.container.addEventListener('scroll', () => this.onScroll());
    this.dom.addEventListener('mouseenter', () => this.hover(true));
    this.dom.addEventListener('mouseleave', () => this.hover(false));
    this.untie = noteLives.current.access.onChange(this.updateAdornments);
    noteWidthEmitter.on(NOTE_WIDTH_CHANGE, this.updateWidth);
    // Cells out of sight may have had no layout to measure, so the widths are looked at again when
    // the observer reports the table.
    VisibilityObserver.observe(this.dom, () => this.updateCellSizes());
  }

  /** What is drawn around the cells; null while there is nothing yet. */
  protected abstract adornments(wantsControls: boolean): ReactNode;
  /** Margins, and what else follows the options. */
  protected abstract layOut(): void;

  get editable(): boolean {
    return this.view.editable;
  }

  get rowElements(): readonly HTMLElement[] {
    return Array.from(this.contentDOM.children) as HTMLElement[];
  }

  private readOptions(): TableOptions {
    return readTableOptions(this.node, this.view, this.decorations, this.options);
  }

  /**
   * A slot counts the grid row by row: in a table of 3 columns, row 1 and column 2 (from 0) is
   * slot 5. A merged cell fills several slots, and each gives the same node. A slot outside the
   * grid gives null.
   */
  protected cellAtSlot(slot: number): Node | null {
    const offset = TableMap.get(this.node).map[slot];
    return offset === undefined ? null : this.node.nodeAt(offset);
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    // On false ProseMirror throws this view away and builds another one.
    if (this.destroyed || node.type !== this.node.type) return false;
    const before = this.node;
    // True if only the contents of cells have changed: same attributes, same grid, and decorations
    // whose specs are the very same objects. A column drag makes a new spec for each move, so it
    // doesn't pass for typing and its width gets drawn.
    const isTyping =
      node.attrs === before.attrs &&
      decorations.length === this.decorations.length &&
      decorations.every((decoration, i) => decoration.spec === this.decorations[i].spec) &&
      hasSameGrid(before, node);
    this.node = node;
    this.decorations = decorations;
    // Comes before the return for typing, since a picture or formula put into a cell leaves the
    // grid alone and may still need a wider column.
    if (node !== before) this.updateCellSizes();
    if (isTyping) return true;
    this.options = this.readOptions();
    this.updateTable();
    // Typing returns above and keeps the cache; if a row grows by it, the resize observer notices.
    if (node !== before) this.rowHeightsCache = undefined;
    this.updateAdornments();
    if (node.attrs.printMode !== before.attrs.printMode) this.applyPrintMode(!!node.attrs.printMode);
    return true;
  }

  /** The view's first drawing; its elements stand by now. */
  protected start(): void {
    this.updateTable();
    this.drawAdornments();
    measureAhead(this.container, height => {
      // The measured height is shared out evenly: 240 pixels over 4 rows give 60 each, in place of
      // the assumed height of one line.
      this.rowHeight = height / this.node.childCount;
      this.keepRoom();
    });
    if (this.node.attrs.printMode) setTimeout(() => this.applyPrintMode(!!this.node.attrs.printMode));
  }

  destroy(): void {
    // Set first, because drawAdornments(), growColumns() and update() check it and do nothing from
    // here on.
    this.destroyed = true;
    this.root?.destroy();
    this.presence.destroy();
    this.scroller.destroy();
    this.resized.disconnect();
    this.contentDrawn.disconnect();
    // A drawing still waiting would otherwise run after the elements and the root are gone.
    this.updateAdornments.cancel();
    this.updateCellSizes.cancel();
    VisibilityObserver.unobserve(this.dom);
    this.untie();
    noteWidthEmitter.off(NOTE_WIDTH_CHANGE, this.updateWidth);
  }

  selectNode(): void {
    this.isSelected = true;
    this.dom.classList.add('selected');
    this.updateAdornments();
  }

  deselectNode(): void {
    this.isSelected = false;
    this.dom.classList.remove('selected');
    this.updateAdornments();
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    if (type === 'selection') return false;
    // ProseMirror is to read changes inside the tbody only. Columns, outline and controls are
    // written by this class, and so are attributes on the tbody itself not content; reading them
    // back would make the view be parsed or drawn anew. Rows added to or removed from the tbody do
    // count.
    return !this.contentDOM.contains(target) || (target === this.contentDOM && type === 'attributes');
  }

  /**
   * An arrow function in a field, so that destroy() can pass the emitter the same reference that
   * was registered.
   */
  readonly updateWidth = (): void => {
    // The options have to be fresh before updateTable(), which takes widths, available room and
    // the caret from them.
    this.options = this.readOptions();
    this.updateTable();
    this.updateAdornments();
  };

  updateTable(): void {
    const { colgroup, options, node, table, outline, dom } = this;
    // Surplus columns go from the end and the others are reused by index, so an unchanged col
    // element is not touched and causes no new layout.
    while (colgroup.children.length > options.colWidths.length) colgroup.lastElementChild?.remove();
    options.colWidths.forEach((width, i) => {
      const col = (colgroup.children[i] ?? colgroup.appendChild(make('col'))) as HTMLElement;
      const size = `${width}px`;
      if (col.style.width !== size) col.style.width = size;
    });
    this.keepRoom();
    // What is typed into a cell before its first layout would land outside of its text.
    if (this.hasCaret) this.container.style.contentVisibility = 'visible';
    else if (this.container.style.contentVisibility) requestAnimationFrame(this.letGo);
    table.style.borderWidth = outline.style.borderWidth = node.attrs.borderWidth ?? '';
    // Read back from the style, so the property holds what the browser accepted as a width. An
    // empty string removes the property.
    this.container.style.setProperty('--table-line-width', table.style.borderWidth);
    // Custom properties are inherited. With initial, a table inside a cell counts as having no
    // colour of its own and doesn't take that of the table around it.
    this.container.style.setProperty('--table-line-colour', node.attrs.borderColor || 'initial');
    const { backgroundColor, color } = node.attrs;
    table.style.backgroundColor = backgroundColor ?? '';
    // Its words were chosen for that, also amid a cell in another colour.
    table.style.color = shadeOf(backgroundColor) ? color || 'var(--main-color)' : '';
    table.style.width = `${options.totalWidth}px`;
    dom.style.maxWidth = options.availableWidth ? `${options.availableWidth}px` : '';
    const padding = getComputedStyleOnce(this.view.dom).paddingRight;
    if (padding) this.dragPolyfill.style.width = padding;
    this.layOut();
  }

  /**
   * Depends on this.options, so it is only as recent as the last readOptions().
   */
  private get hasCaret(): boolean {
    return this.options.headCell > -1 || this.options.activedRows.size > 0;
  }

  /** The browser finds out in a frame whether the table is in sight: until then a press would miss all cells. */
  private readonly letGo = (): void => {
    // Asked again a frame later, since the caret may have come back in the meantime.
    if (!this.hasCaret) this.container.style.contentVisibility = '';
  };

  private keepRoom(): void {
    const { style } = this.container;
    // Three rows at 41 pixels give "auto 123px"; with auto the browser prefers the size it last
    // drew, once it has one. Number() takes off trailing zeros, as the browser does when the style
    // is read, so the comparison below can find both equal.
    const height = `auto ${Number((this.node.childCount * this.rowHeight).toFixed(2))}px`;
    if (style.containIntrinsicHeight !== height) style.containIntrinsicHeight = height;
  }

  private applyPrintMode(isOn: boolean): void {
    this.controls.style.width = isOn ? `${this.options.totalWidth}px` : '';
    fitToPaper(this, isOn);
  }

  private hover(isHovered: boolean): void {
    if (this.isHovered === isHovered) return;
    this.isHovered = isHovered;
    this.updateAdornments();
  }

  private onScroll(): void {
    this.scrollLeft = this.container.scrollLeft;
    // Before there is a root no control is on the screen that would have to move along.
    if (this.root) this.updateAdornments();
    const detail = { type: this.kind.type, scrollLeft: this.scrollLeft };
    document.dispatchEvent(new CustomEvent('tablescroll', { bubbles: true, detail }));
  }

  /** Controls are made when they are first wanted; then they stay. */
  private get wantsControls(): boolean {
    const { options, isHovered } = this;
    const { totalWidth, noteWidth, activedRows, cellRectAwareness, headRectAwareness, headCell } = options;
    // Once true, ||= no longer looks at the conditions. A table wider than the note wants controls
    // even without pointer or selection, for it has to be scrolled.
    this.wereControlsWanted ||=
      isHovered ||
      headCell > -1 ||
      activedRows.size > 0 ||
      totalWidth > noteWidth ||
      cellRectAwareness.length > 0 ||
      headRectAwareness.length > 0;
    return this.wereControlsWanted;
  }

  private drawAdornments(): void {
    // The presence layer is brought up to date on each drawing, even when the subclass has nothing
    // to draw yet and no root gets made.
    if (this.destroyed) return;
    const { node, decorations, isSelected: selected } = this;
    // Who is at certain cells has a frame around those.
    const around = decorations.filter(({ spec }) => !spec.awareness?.localAwarenessInfo?.detail?.rect);
    this.presence.update({ node, decorations: around, selected, style: { borderRadius: 0 } });
    const content = this.adornments(this.wantsControls);
    if (!this.root) {
      if (!content) return;
      this.root = new LazyRoot(this.controls);
      // Sizes matter only from the first drawn control on, which is why observing starts here and
      // not in the constructor.
      this.resized.observe(this.table);
      this.resized.observe(this.container);
    }
    this.root.render(content);
  }

  /** The height of each row on the screen, measured when the table has changed its size. */
  getRowHeights(): number[] {
    const { node } = this;
    const widths = this.options.colWidths.join();
    if (this.rowHeightsCache && this.rowHeightsCache.widths === widths) return this.rowHeightsCache.rows;
    // The rectangles come in screen pixels; dividing by the scale gives the units in which the
    // controls are laid out.
    const scale = rectScale(this.view);
    const rows = this.rowElements.map(row => row.getBoundingClientRect().height / scale);
    // A row whose cells all reach in from above has no room of its own.
    rows.forEach((height, i) => {
      if (height) return;
      // The row below lends its room, or the one above if the row below has none or doesn't exist.
      // Heights [61, 0] become [31, 30]: the halves are rounded down and up, so whole heights keep
      // their sum. With no neighbour on either side the row stays at 0.
      const neighbour = rows[i + 1] ? i + 1 : i - 1;
      if (!(neighbour in rows)) return;
      const whole = rows[neighbour];
      rows[i] = Math.floor(whole / 2);
      rows[neighbour] = Math.ceil(whole / 2);
    });
    this.rowHeightsCache = { node, widths, rows };
    return rows;
  }

  /** What the controls are drawn by. */
  protected measure(): TableMeasures {
    // Read from the container itself and not from the kept scrollLeft, since the widths beside it
    // force a layout anyway.
    const { scrollLeft, scrollWidth, offsetWidth } = this.container;
    return {
      options: this.options,
      rows: this.getRowHeights(),
      scroll: { scrollLeft, scrollWidth, offsetWidth },
      editable: this.editable,
      isMobile: platform.getIsMobileClient(),
      printMode: !!this.node.attrs.printMode,
    };
  }

  readonly handleScrollDelta = (delta: number): { scrollLeft: number; maxScroll: number } => {
    const { container } = this;
    // With a scrollWidth of 900 and an offsetWidth of 600 the end is at 300: from 250, a delta of
    // 100 stops there. The position returned is read back, so the caller gets what the browser
    // made of it.
    const maxScroll = container.scrollWidth - container.offsetWidth;
    container.scrollLeft = Math.max(0, Math.min(maxScroll, container.scrollLeft + delta));
    return { scrollLeft: container.scrollLeft, maxScroll };
  };

  readonly handleScrollTarget = (fraction: number): void => {
    const { container } = this;
    // The fraction is of the way that can be scrolled, not of the table: 0.5 with 900 in a box of
    // 600 goes to 150. Values outside 0 to 1 are held to the ends.
    container.scrollLeft =
      Math.max(0, Math.min(1, fraction)) * (container.scrollWidth - container.offsetWidth);
  };

  protected get pos(): number {
    // Falls back to 0 when ProseMirror no longer knows a position for this node.
    return this.getPos() ?? 0;
  }

  handleInsertionClick(kind: LineKind, index: number): void {
    if (!this.editable) return;
    // The getter state.tr makes a new transaction each time it is read, so this one has to be
    // passed along from here to the dispatch.
    const { tr, selection } = this.view.state;
    if (kind === 'column') insertColumn(tr, this.pos, index);
    else insertRow(tr, this.pos, index);
    addAnalyticsMeta(tr, 'note-table', kind === 'column' ? 'add-column' : 'add-row');
    this.view.dispatch(asUndoStep(lendCells(tr, selection)));
  }

  /** The first and the last cell of a column or row. */
  protected endsOfLine(kind: LineKind, index: number): [number, number] | null {
    return endsOfLine(this.node, this.pos, kind, index);
  }

  /** Where the column or row of a held handle is now: somebody else may have put one before it. */
  private lineOf(kind: LineKind, index: number, isPressed: boolean): number {
    const lineAt = (cell: number) =>
      TableMap.get(this.node).findCell(cell - this.pos - 1)[kind === 'column' ? 'left' : 'top'];
    // Whatever was held is let go on every call; a press then takes hold anew, and a release only
    // uses what it found.
    const { held } = this;
    held?.cell.drop();
    this.held = undefined;
    const ends = isPressed && this.endsOfLine(kind, index);
    if (ends) this.held = { kind, index, cell: keepNode(this.view, ends[0]), line: lineAt(ends[0]) };
    if (isPressed || held?.kind !== kind || held.index !== index) return index;
    // The shift is added to the index because a merged cell may begin before the handle's line.
    // Handle 2 on a cell that begins in column 1: after one column is put in front the cell begins
    // in column 2, and 2 + 2 - 1 gives 3. If the cell is gone the answer is -1.
    return held.cell.isGone ? -1 : index + lineAt(held.cell.from) - held.line;
  }

  handleHandleClick(kind: LineKind, isPressed: boolean, handle: number, extend: boolean): void {
    // Comes before all checks, so that a release lets go of the kept cell even when the note can't
    // be edited any more.
    const index = this.lineOf(kind, handle, isPressed);
    const ends = this.endsOfLine(kind, index);
    if (!this.editable || !ends) return;
    holdHandle(this.view, isPressed ? kind : null);
    const { selectedCols, selectedRows } = this.options;
    const isWhole = (kind === 'column' ? selectedCols : selectedRows).has(index);
    // What is selected stays so, for it may be about to be dragged.
    if (isPressed && isWhole && holdsLines(this.view.state.selection, this.pos, kind)) return;
    // Reached by a press on a line not yet selected and by each release, so a release without a
    // drag narrows or extends the selection.
    this.select(selectLine(this.view.state, this.pos, kind, ends, extend));
  }

  handleTableButtonClick(isPressed: boolean): void {
    if (!this.editable) return;
    holdHandle(this.view, isPressed ? 'table' : null);
    const { tr, doc } = this.view.state;
    this.select(selectTable(tr, doc.resolve(this.pos)));
  }

  /** Keys act on what was selected; on a phone that would only bring up the keyboard, and a sheet is what it is for. */
  private select(tr: Transaction): void {
    const isMobile = platform.getIsMobileClient();
    this.view.dispatch(isMobile ? lendCells(tr, this.view.state.selection) : tr);
    if (!isMobile) this.view.focus();
  }

  /** What a cell needs for a control that is drawn over it. */
  protected layerWidth(_cell: Node): number {
    // A subclass that draws a control over a cell gives its width here; 0 asks for no room.
    return 0;
  }

  private growColumns(): void {
    const { node, cellSizesMeasuredNode: before, view, dom } = this;
    // Nothing can be measured outside the document, and widths may not be written into a note that
    // isn't editable.
    if (this.destroyed || before === node || !view.editable || !dom.isConnected) return;
    const key = resizeKeys[this.kind.type];
    // The drag decides the widths now. The node is not marked as measured, so a later pass still
    // compares with the earlier one.
    if (key.getState(view.state)?.dragging) return;
    const setColumnSizeChanges = neededWidths({
      node,
      before,
      rows: this.rowElements,
      colWidths: this.options.colWidths,
      layerWidth: cell => this.layerWidth(cell),
    });
    // Noted before the dispatch, which can lead straight back into update(). Widths that get
    // written arrive there as a new node and ask for another pass; one that finds nothing to
    // change sends nothing, and that ends the round.
    this.cellSizesMeasuredNode = node;
    if (!alwaysFits(node)) this.contentDrawn.observe(this.table);
    if (setColumnSizeChanges.length)
      view.dispatch(view.state.tr.setMeta(key, { setColumnSizeChanges, pos: this.pos }));
  }
}

/** The padding of the note, read once while one piece of script runs. */
let padding: { dom: Element; paddingRight: string } | undefined;
function getComputedStyleOnce(dom: Element): { paddingRight: string } {
  if (padding?.dom !== dom) {
    padding = { dom, paddingRight: getComputedStyle(dom).paddingRight };
    // All tables drawn in one piece of script share this reading, as asking for computed styles
    // between writes would make the browser work them out each time. The timer forgets it, so a
    // later change of the padding is seen.
    setTimeout(() => {
      padding = undefined;
    });
  }
  return padding;
}

/*
 * Shows one smart table in the editor and turns presses on its heads, handles and buttons into
 * transactions, menus or, on a phone, sheets. The ProseMirror node is the single source: heads and
 * figures are read from it, and changes to heads go back through writeHeads as undo steps. The
 * view then gets the new node in update, lays itself out from it and hands itself to the React
 * adornments for drawing. Menus, sheets and popups can outlive the state they were opened in, so
 * their callbacks look the table and column up again instead of relying on an old index.
 */
import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { Decoration, EditorView } from 'prosemirror-view';
import { deepEqual } from '../../../common/data/deepEqual';
import type { Untie } from '../../../common/note/NoteLife';
import { debounce } from '../../../common/timing/debounce';
import type { MenuEntry } from '../../../common/ui/menu/menuTypes';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { noteLives } from '../../base/editor/noteLives';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { HostNotifier } from '../../base/host/hostNotifier';
import { type CellTypeInfo, typeInfoOf } from '../../base/tables/cellTypeInfo';
import {
  defaultHeadHeight,
  type HeadInfo,
  headHeight,
  headInfosOf,
  readHeadInfos,
} from '../../base/tables/headInfos';
import { LentCells, lendCells } from '../../base/tables/LentCells';
import type { TableInfo } from '../../base/tables/tableFinders';
import { forEachSelectedCell } from '../../base/tables/tableSelection';
import { lateComponent } from '../../base/views/lateComponent';
import { publishCell, publishTablePart } from '../cells/behaviors/cellAwareness';
import { alignContent } from '../cells/behaviors/cellDisplay';
import { degreeBounds } from '../cells/cellValues';
import { needsConfirm, setColumnType } from '../cells/setColumnType';
import { getCellTypeRecord } from '../cells/smartTableFormats';
import { columnTitleRequest } from '../commands/columnHeadCommands';
import { make, TableFrame } from '../shared/frame/TableFrame';
import type { LineKind } from '../shared/frame/tableHandles';
import { KeptColumn } from '../shared/KeptColumn';
import { columnSettings } from '../shared/tableStructure';
import { type ColumnStatistics, columnStatistics } from './columnStatistics';
import { desktopMenus, phoneSheets, smartControls } from './smartInterface';
import { blurCell } from './smartTableCellPlugin';
import { tableWidthModes } from './tableWidthModes';
import '../shared/tables.css';
import './smartTables.css';

/**
 * The dynamic import puts the component into a webpack chunk of its own, which is fetched only
 * when the loader runs.
 */
const SmartTableAdornments = lateComponent(
  async () =>
    (await import(/* webpackChunkName: 'components' */ './SmartTableAdornments')).SmartTableAdornments,
);

/** How long the second tap of a double tap may take to come. */
const doubleTapTime = 300;

/** A smart table in the note: its cells, the heads of its columns and the figures under them. */
export class SmartTableNodeView extends TableFrame {
  protected readonly controls = make('ui-smarttable', '', true);
  private readonly inner = make('div', 'smarttableInner');
  /**
   * Nodes are immutable, so the figures hold as long as the node is the same object.
   */
  private colCalculateCache?: { node: Node; statistics: ColumnStatistics[] };
  /** Where the title of a column is being written. It stands outside of the table. */
  titleField: Element | null = null;
  /**
   * On a phone, the tap on a column head that still waits for a second one. Its cancel stops the
   * timer that would open the sheet.
   */
  private firstTap?: { column: number; cancel: Untie };
  /** Where one wrote before a press on a head selected its column. */
  private writer?: KeptRange;
  /**
   * Counting goes through the whole table, so a burst of changes is followed by one redraw, 200 ms
   * later.
   */
  private readonly recount = debounce(() => this.updateAdornments(), 200);

  constructor(
    node: Node,
    view: EditorView,
    getPos: () => number | undefined,
    decorations: readonly Decoration[],
  ) {
    // Fields such as inner and controls are set only once super has returned, so nothing that lays
    // the table out may run before that. This is why start comes last, when the DOM is put
    // together.
    super(node, view, getPos, decorations);
    this.table.setAttribute('type', 'smarttable');
    this.container.append(this.outline, this.table);
    this.inner.append(this.commentLayer, this.controls, this.container, this.dragPolyfill);
    this.dom.append(this.inner);
    if (!platform.getIsMobileClient())
      this.dom.addEventListener('contextmenu', event => event.preventDefault());
    this.start();
  }

  get headInfos(): HeadInfo[] {
    return headInfosOf(this.node);
  }

  /**
   * Never below the default, whatever the heads store. layOut keeps this much room free above the
   * cells.
   */
  get headHeight(): number {
    return Math.max(defaultHeadHeight, headHeight(this.headInfos));
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    // Compared before super.update, which may put the new node in place of the old. An update of
    // decorations alone brings the same node and needs no recount.
    const hasChanged = node !== this.node;
    const isUpdated = super.update(node, decorations);
    // The figures may follow a little later than the typing.
    if (isUpdated && hasChanged && node.attrs.showCount) this.recount();
    return isUpdated;
  }

  ownsField(field: Element): boolean {
    return field === this.titleField;
  }

  /**
   * A recount still pending would otherwise redraw the adornments of a table that has been taken
   * down, and the kept range would go on being tracked for nobody.
   */
  destroy(): void {
    this.writer?.drop();
    this.recount.cancel();
    super.destroy();
  }

  protected layOut(): void {
    const { dom, node, options, outline, inner, table } = this;
    const { noteWidth, availableWidth, totalWidth } = options;
    const { textAlign, showCount, fitwindow } = node.attrs;
    outline.style.width = `${totalWidth}px`;
    inner.style.paddingTop = `${this.headHeight}px`;
    this.controls.style.maxWidth = this.commentLayer.style.maxWidth = `${totalWidth}px`;
    alignContent(table, node);
    table.setAttribute('headInfos', JSON.stringify(this.headInfos));
    inner.style.paddingBottom = showCount ? '40px' : '';
    // Half of the room beside the table, negative when the table is wider than the note. With a
    // note of 700, 1000 available and a table of 901 it is -100.5. If fitwindow is set, the
    // margins become -100 and -101, which add up to exactly the 201 that are lacking; rounding
    // both the same way would be a pixel off. A table of 500 leaves 100, and only then does
    // textAlign count.
    const margin = (noteWidth - Math.min(availableWidth, totalWidth)) / 2;
    const isWide = margin < 0 && fitwindow === true;
    const align = margin > 0 && textAlign ? textAlign : 'left';
    // A table at the left, and so a wide one too, keeps its automatic width, which negative
    // margins can stretch. Centred or at the right it needs a fixed width, or automatic margins
    // would have no effect.
    dom.style.width = align === 'left' ? '' : `${totalWidth}px`;
    dom.style.marginLeft = isWide ? `${Math.ceil(margin)}px` : align === 'left' ? '' : 'auto';
    dom.style.marginRight = isWide ? `${Math.floor(margin)}px` : align === 'center' ? 'auto' : '';
  }

  /** The icons of a degree, and the cell's padding and border. */
  protected layerWidth(cell: Node): number {
    const { type, data } = typeInfoOf(cell);
    // With an upper bound of 5 this gives 5 * 24 + 20 = 140 pixels. Cells of other types ask for
    // nothing.
    return type === 'degree' ? degreeBounds(data)[1] * 24 + 20 : 0;
  }

  /**
   * One entry for each column, or an empty list while the statistics are hidden, so that nothing
   * is counted in vain.
   */
  getColCalculate(): ColumnStatistics[] {
    const { node } = this;
    if (!node.attrs.showCount) return [];
    if (this.colCalculateCache?.node !== node)
      this.colCalculateCache = { node, statistics: columnStatistics(node) };
    return this.colCalculateCache.statistics;
  }

  /**
   * Runs change over each head and stores the result in one undo step. The table defaults to this
   * view's own, or to none once the view is destroyed; a caller that has found the table elsewhere
   * passes it in. The position must fit the current document, as the attribute is set there.
   */
  private writeHeads(
    change: (head: HeadInfo, column: number) => HeadInfo,
    table: TableInfo | null = this.destroyed ? null : { node: this.node, pos: this.pos },
  ): void {
    if (!table || !this.editable) return;
    const { view } = this;
    const before = headInfosOf(table.node);
    const heads = readHeadInfos(before.map(change));
    // Heads that come out equal dispatch nothing, so undo has no empty steps.
    if (!deepEqual(heads, before))
      view.dispatch(asUndoStep(view.state.tr.setNodeAttribute(table.pos, 'headInfos', heads)));
  }

  handleInsertionClick(kind: LineKind, index: number): void {
    if (!this.editable) return;
    super.handleInsertionClick(kind, index);
    analyticsHelper(kind === 'column' ? 'insert_column' : 'insert_row', 'smart_table');
  }

  /**
   * Runs once for the press and once for the release. On a phone, the release of a column head
   * waits 300 ms: a second tap on the same column asks the host for the title, otherwise the sheet
   * opens. A tap on column 3 after one on column 2 cancels the wait for 2 and begins its own.
   */
  handleHandleClick(kind: LineKind, isPressed: boolean, index: number, extend: boolean): void {
    const { selection } = this.view.state;
    // This has to come before super, which may replace the selection. A press while cells are
    // selected leaves the earlier writer as it is.
    if (isPressed && selection instanceof TextSelection) {
      this.writer?.drop();
      this.writer = keepRange(this.view, selection.to);
    }
    super.handleHandleClick(kind, isPressed, index, extend);
    if (!this.editable || isPressed || !platform.getIsMobileClient()) return;
    const { firstTap } = this;
    firstTap?.cancel();
    this.firstTap = undefined;
    if (kind === 'column' && firstTap?.column === index) {
      HostNotifier.send('editTableColumnTitle', columnTitleRequest(this.node, this.pos, index));
      return;
    }
    analyticsHelper(`smarttable_click_${kind}`, 'note_editor_block');
    const openSheet = () => {
      // Cleared here too, or a tap long afterwards would pass for the second of a pair.
      this.firstTap = undefined;
      phoneSheets.use(sheets => sheets.showSmartTableEditSheet(this.view, kind));
    };
    // The sheet would take the second tap on a head.
    if (kind === 'row') openSheet();
    else this.firstTap = { column: index, cancel: noteLives.current.setTimeout(openSheet, doubleTapTime) };
  }

  handleTableButtonClick(isPressed: boolean): void {
    super.handleTableButtonClick(isPressed);
    if (!this.editable || isPressed || !platform.getIsMobileClient()) return;
    phoneSheets.use(sheets => sheets.showSmartTableEditSheet(this.view, 'table'));
    analyticsHelper('smarttable_select_click', 'note_editor_block');
  }

  /**
   * All heads share one row, so each of them gets the same height, in a single undo step.
   */
  handleHandleMouseUp(height: number): void {
    this.writeHeads(head => ({ ...head, cellStyle: { ...head.cellStyle, height } }));
  }

  handleTableMoreButtonClick(x: number, y: number): void {
    if (platform.getIsMobileClient())
      phoneSheets.use(sheets => sheets.showEditTableSheet(this.view, this.pos));
    else desktopMenus.use(menus => menus.showSmartTableMoreMenu(this, x, y));
  }

  handleStatisticsButtonClick(): void {
    // The name is chosen before the toggle, as its dispatch can change the node at once.
    const event = this.node.attrs.showCount ? 'hide_statistics_line' : 'show_statistics_line';
    tableWidthModes.toggleStatistics(this.view, this.pos);
    analyticsHelper(event, 'smart_table');
  }

  handleFitButtonClick(): void {
    const isWide = this.node.attrs.fitwindow === true;
    tableWidthModes[isWide ? 'fitNote' : 'fitWindow'](this.view, this.pos);
    analyticsHelper(isWide ? 'match_note_width' : 'match_window_width', 'smart_table');
  }

  /**
   * Selects the whole row or column first, because the menus work on the selection. The leading
   * entries reach the column menu only.
   */
  handleContextMenu(
    kind: LineKind,
    index: number,
    at: Pick<MouseEvent, 'clientX' | 'clientY'>,
    leading: readonly MenuEntry[] = [],
  ): void {
    const { view } = this;
    const ends = this.endsOfLine(kind, index);
    if (!this.editable || !ends || platform.getIsMobileClient()) return;
    const { selection, doc, tr } = view.state;
    // The anchor is the last cell of the line and the head is the first.
    const cells = CellSelection.create(doc, ends[1], ends[0]);
    // Who has chosen them by hand still has.
    if (!selection.eq(cells)) view.dispatch(lendCells(tr.setSelection(cells), selection));
    desktopMenus.use(menus => {
      if (kind === 'column') menus.showSmartTableColumnMenu(view, at, leading);
      else menus.showSmartTableCellMenu(view, at.clientX, at.clientY);
    });
  }

  /** Another has moved or deleted the table: this view is no longer on the page. */
  get isGone(): boolean {
    return this.destroyed;
  }

  /** False when the note doesn't hold the column. */
  handleHeadInfosChange(
    kept: KeptColumn,
    applyToAll: boolean,
    change: (stored: HeadInfo) => HeadInfo,
  ): boolean {
    const { node, view } = this;
    const pos = this.destroyed ? undefined : this.getPos();
    // While this view stands, its own node and position serve. Once it is destroyed, the column is
    // searched for in the whole document, so an edit still lands when the table has been moved.
    const place = pos === undefined ? kept.find(view.state.doc) : { node, pos, column: kept.in(node) };
    // A column that is gone has a negative index, which finds no head and leads to false.
    const stored = place && headInfosOf(place.node)[place.column];
    if (!stored) return false;
    // The change is applied to the head as stored now, so what others have altered since the edit
    // began survives unless the change overwrites it.
    const record = change(stored);
    const { style, cellStyle } = record;
    // With applyToAll the other heads take over the two styles only and keep their titles and the
    // rest.
    this.writeHeads(
      (head, column) =>
        column === place.column ? record : applyToAll ? { ...head, style, cellStyle } : head,
      place,
    );
    return true;
  }

  /**
   * An index of -1, from a column that is gone, matches no head and writes nothing.
   */
  setCountDisplayType(index: number, countType: HeadInfo['countType']): void {
    this.writeHeads((head, column) => (column === index ? { ...head, countType } : head));
  }

  handleTypeBtnClick(column: number, event: MouseEvent, title: string): void {
    if (!this.editable) return;
    event.preventDefault();
    analyticsHelper('modify_datatype_icon', 'smart_table');
    const { view } = this;
    if (platform.getIsMobileClient()) phoneSheets.use(sheets => sheets.showColumnTypeSheet(view, column));
    else {
      const typeData = columnSettings(this.node, column);
      let before = typeData;
      const kept = new KeptColumn(this.node, column);
      popupHelpers.createTablePopup({
        title,
        xPosition: event.clientX,
        yPosition: event.clientY,
        $triggerDom: (event.target as Element).closest('[data-column]') ?? undefined,
        typeData,
        // Searches the document and not just this node, since the table may go on under another
        // view.
        isGone: () => !kept.find(view.state.doc),
        getIsNeedConfirm: (_from: CellTypeInfo, to: CellTypeInfo) =>
          needsConfirm(this.node, kept.in(this.node), to),
        onClose: (typeInfo: CellTypeInfo) => {
          analyticsHelper(getCellTypeRecord(typeInfo.type)?.analyticsLabel, 'smart_table');
          if (!this.destroyed) setColumnType(view, this.pos, kept.in(this.node), typeInfo, before);
          // The type just applied is the starting point if the popup reports again.
          before = typeInfo;
        },
      });
    }
    view.dispatch(this.publishHead(column));
  }

  private publishHead(column: number) {
    // A head lies above row 0, hence -1. Column 2 gives left 2 and right 3. The transaction is
    // returned undispatched, so that callers can add to it.
    const rect = { left: column, right: column + 1, top: -1, bottom: -1 };
    return publishTablePart(this.view.state.tr, { pos: this.pos, node: this.node }, rect);
  }

  /** No cell stays selected while a head is edited. */
  handleCellHeadDoubleClick(column: number): void {
    const ends = this.endsOfLine('column', column);
    if (!this.editable || !ends) return;
    const tr = this.publishHead(column);
    const { selection, doc } = tr;
    const { writer } = this;
    // The remembered place counts only if it still exists and the selection isn't lent already; a
    // lent one knows what to go back to.
    const isChosen = !(selection instanceof LentCells) && !!writer && !writer.isGone;
    const before = isChosen ? TextSelection.near(doc.resolve(writer.to), -1) : selection;
    // With the head named, one writes on where one was.
    lendCells(tr.setSelection(CellSelection.create(tr.doc, ...ends)), before);
    // The cells are lent only to obtain the caret. It replaces them within the same transaction,
    // so the view never shows them selected.
    this.view.dispatch(blurCell(tr.setSelection((tr.selection as LentCells).caret)));
  }

  handleMenuButtonClick({ clientX, clientY, target }: MouseEvent): void {
    if (!this.editable) return;
    const { view } = this;
    const { tr, selection } = view.state;
    forEachSelectedCell(selection, (_cell, pos) => publishCell(tr, pos));
    view.dispatch(tr);
    if (platform.getIsMobileClient()) phoneSheets.use(sheets => sheets.showSmartTableEditSheet(view, 'cell'));
    else desktopMenus.use(menus => menus.showSmartTableCellMenu(view, clientX, clientY, target as Element));
  }

  protected adornments(wantsControls: boolean) {
    // Undefined until the controls have loaded; the callback then draws again. Heads and figures
    // don't wait for that, and measuring is done only for the controls.
    const loaded = wantsControls ? smartControls.get(() => this.updateAdornments()) : undefined;
    const controls = loaded && { Controls: loaded.SmartTableControls, measures: this.measure() };
    return <SmartTableAdornments table={this} scrollLeft={this.scrollLeft} controls={controls} />;
  }
}

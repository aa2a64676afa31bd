import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { CellSelection, TableMap } from 'prosemirror-tables';
import type { Decoration, EditorView } from 'prosemirror-view';
import { debounce } from '../../../common/timing/debounce';
import type { MenuEntry } from '../../../common/ui/menu/menuTypes';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { defaultHeadHeight, type HeadInfo, headHeight, headInfosOf } from '../../base/tables/headInfos';
import { forEachSelectedCell, selectTable } from '../../base/tables/tableSelection';
import { getColumnCellOffsets } from '../../base/tables/tableStructure';
import { publishCell, publishTablePart } from '../cells/behaviors/cellAwareness';
import type { CellTypeInfo } from '../cells/cellTypes';
import { cellViewAt } from '../cells/SmartTableCellView';
import { getCellTypeRecord } from '../cells/smartTableFormats';
import { holdHandle } from '../shared/holdHandle';
import { type LineKind, make, TableFrame } from '../shared/TableFrame';
import { type ColumnStatistics, columnStatistics } from './columnStatistics';
import {
  showSmartTableCellMenu,
  showSmartTableColumnMenu,
  showSmartTableMoreMenu,
} from './desktop/contextMenus';
import {
  setColumnType,
  setHeadBackground,
  showColumnTypeSheet,
  showSmartTableEditSheet,
} from './phone/smartTableMenus';
import { SmartTableAdornments } from './SmartTableAdornments';
import { tableWidthModes } from './tableWidthModes';
import '../shared/tables.css';
import './smartTables.css';

/** A smart table in the note: its cells, the heads of its columns and the figures under them. */
export class SmartTableNodeView extends TableFrame {
  protected readonly controls = make('ui-smarttable', '', true);
  private readonly inner = make('div', 'smarttableInner');
  private colCalculateCache?: { node: Node; statistics: ColumnStatistics[] };
  private readonly recount = debounce(() => this.updateAdornments(), 200);

  constructor(
    node: Node,
    view: EditorView,
    getPos: () => number | undefined,
    decorations: readonly Decoration[],
  ) {
    super(node, view, getPos, decorations);
    this.table.setAttribute('type', 'smarttable');
    this.container.append(this.outline, this.table);
    this.inner.append(this.commentLayer, this.controls, this.container, this.dragPolyfill);
    this.dom.append(this.inner);
    if (!platform.getIsMobileClient())
      this.dom.addEventListener('contextmenu', event => event.preventDefault());
    this.start();
  }

  /** The heads are part of the table. */
  protected get isWanted(): boolean {
    return true;
  }

  get headInfos(): HeadInfo[] {
    const { headInfos } = this.node.attrs;
    return Array.isArray(headInfos) ? headInfos : [];
  }

  get headHeight(): number {
    return Math.max(defaultHeadHeight, headHeight(this.headInfos));
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    const hasChanged = node !== this.node;
    const isUpdated = super.update(node, decorations);
    // The figures may follow a little later than the typing.
    if (isUpdated && hasChanged && node.attrs.showCount) this.recount();
    return isUpdated;
  }

  destroy(): void {
    this.recount.cancel();
    super.destroy();
  }

  protected layOut(): void {
    const { dom, node, options, outline, inner, table } = this;
    const { noteWidth, availableWidth, totalWidth } = options;
    const { textAlign, verticalAlign, showCount, fitwindow } = node.attrs;
    outline.style.width = `${totalWidth}px`;
    inner.style.paddingTop = `${this.headHeight}px`;
    this.controls.style.maxWidth = this.commentLayer.style.maxWidth = `${totalWidth}px`;
    table.style.textAlign = textAlign ?? '';
    table.style.verticalAlign = verticalAlign ?? '';
    table.setAttribute('headInfos', JSON.stringify(this.headInfos));
    inner.style.paddingBottom = showCount ? '40px' : '';
    const margin = (noteWidth - Math.min(availableWidth, totalWidth)) / 2;
    const isWide = margin < 0 && fitwindow === true;
    const align = margin > 0 && textAlign ? textAlign : 'left';
    dom.style.width = align === 'left' ? '' : `${totalWidth}px`;
    dom.style.marginLeft = isWide ? `${Math.ceil(margin)}px` : align === 'left' ? '' : 'auto';
    dom.style.marginRight = isWide ? `${Math.floor(margin)}px` : align === 'center' ? 'auto' : '';
  }

  protected applyPrintMode(isOn: boolean): void {
    const { container, dom, table } = this;
    container.classList.toggle('printModeContainer', isOn);
    // Nothing scrolls on paper.
    this.controls.style.width = isOn ? `${this.options.totalWidth}px` : '';
    const scale = isOn ? Math.min(1, container.clientWidth / table.offsetWidth) : 1;
    const height = dom.clientHeight;
    const top = Number.parseFloat(getComputedStyle(dom).marginTop) || 0;
    Object.assign(dom.style, {
      transform: isOn ? `scale(${scale})` : '',
      transformOrigin: isOn ? 'left bottom' : '',
      marginTop: isOn ? `${height * scale - height + top * scale}px` : '',
    });
  }

  getColCalculate(): ColumnStatistics[] {
    const { node } = this;
    if (!node.attrs.showCount) return [];
    if (this.colCalculateCache?.node !== node)
      this.colCalculateCache = { node, statistics: columnStatistics(node) };
    return this.colCalculateCache.statistics;
  }

  typeOfColumn(column: number): CellTypeInfo {
    const offset = TableMap.get(this.node).map[column];
    return this.node.nodeAt(offset)?.attrs.typeInfo ?? { type: 'text', data: {} };
  }

  private writeHeads(change: (heads: HeadInfo[]) => void): void {
    const heads = headInfosOf(this.node);
    change(heads);
    this.view.dispatch(asUndoStep(this.view.state.tr.setNodeAttribute(this.pos, 'headInfos', heads)));
  }

  handleInsertionClick = (kind: LineKind, index: number): void => {
    if (!this.editable) return;
    this.insertLine(kind, index);
    analyticsHelper(kind === 'column' ? 'insert_column' : 'insert_row', 'smart_table');
  };

  handleHandleClick = (kind: LineKind, isPressed: boolean, index: number, extend: boolean): void => {
    if (!this.editable) return;
    this.selectLine(kind, isPressed, index, extend);
    if (!platform.getIsMobileClient()) return;
    analyticsHelper(
      kind === 'column' ? 'smarttable_click_column' : 'smarttable_click_row',
      'note_editor_block',
    );
    if (!isPressed) showSmartTableEditSheet(this.view, kind);
  };

  handleTableButtonClick = (isPressed: boolean): void => {
    if (!this.editable) return;
    holdHandle(this.view, isPressed ? 'table' : null);
    this.view.dispatch(selectTable(this.view.state.tr, this.view.state.doc.resolve(this.pos)));
    if (!platform.getIsMobileClient()) {
      this.view.focus();
      return;
    }
    if (isPressed) return;
    showSmartTableEditSheet(this.view, 'table');
    analyticsHelper('smarttable_select_click', 'note_editor_block');
  };

  readonly handleHandleMouseUp = (height: number): void => {
    this.writeHeads(heads => {
      for (const head of heads) head.cellStyle = { ...head.cellStyle, height };
    });
  };

  readonly handleTableMoreButtonClick = (x: number, y: number): void => {
    if (this.editable) showSmartTableMoreMenu(this.view, this.pos, x, y);
  };

  readonly handleStatisticsButtonClick = (): void => {
    const event = this.node.attrs.showCount ? 'hide_statistics_line' : 'show_statistics_line';
    tableWidthModes.toggleStatistics(this.view, this.pos);
    analyticsHelper(event, 'smart_table');
  };

  readonly handleFitButtonClick = (): void => {
    const isWide = this.node.attrs.fitwindow === true;
    tableWidthModes[isWide ? 'fitNote' : 'fitWindow'](this.view, this.pos);
    analyticsHelper(isWide ? 'match_note_width' : 'match_window_width', 'smart_table');
  };

  readonly handleContextMenu = (
    kind: LineKind,
    index: number,
    event: Pick<MouseEvent, 'clientX' | 'clientY'>,
    leading: readonly MenuEntry[] = [],
  ): void => {
    const ends = this.endsOfLine(kind, index);
    if (!this.editable || !ends) return;
    const { doc, tr } = this.view.state;
    this.view.dispatch(tr.setSelection(CellSelection.create(doc, ends[1], ends[0])));
    if (kind === 'column') showSmartTableColumnMenu(this.view, event, leading);
    else showSmartTableCellMenu(this.view, event.clientX, event.clientY);
  };

  readonly handleHeadInfosChange = (index: number, applyToAll: boolean, record: HeadInfo): void => {
    this.writeHeads(heads => {
      const { style, cellStyle } = record;
      heads.forEach((head, i) => {
        if (i === index) heads[i] = structuredClone(record);
        else if (applyToAll) heads[i] = { ...head, ...structuredClone({ style, cellStyle }) };
      });
    });
  };

  readonly setCountDisplayType = (index: number, countType: HeadInfo['countType']): void => {
    if (this.headInfos[index]?.countType === countType) return;
    this.writeHeads(heads => {
      if (heads[index]) heads[index].countType = countType;
    });
  };

  readonly setTableHeadBackground = (color: string, idx: number, setAllHeader: boolean): void =>
    setHeadBackground({ view: this.view, pos: this.pos, color, idx, setAllHeader });

  /** Asks each cell of the column, for some would lose what they hold. */
  private needsConfirm(column: number, from: CellTypeInfo, to: CellTypeInfo): boolean {
    if (from.type === to.type) return false;
    const start = this.pos + 1;
    return getColumnCellOffsets(this.node, column).some(
      offset => cellViewAt(this.view, start + offset)?.canBecome(to) === false,
    );
  }

  readonly handleTypeBtnClick = (column: number, event: MouseEvent, title: string): void => {
    if (!this.editable) return;
    event.preventDefault();
    analyticsHelper('modify_datatype_icon', 'smart_table');
    const { view } = this;
    if (platform.getIsMobileClient()) {
      showColumnTypeSheet(view);
      return;
    }
    popupHelpers.createTablePopup({
      title,
      xPosition: event.clientX,
      yPosition: event.clientY,
      $triggerDom: (event.target as Element).closest('[data-column]') ?? undefined,
      typeData: this.typeOfColumn(column),
      getIsNeedConfirm: (from: CellTypeInfo, to: CellTypeInfo) => this.needsConfirm(column, from, to),
      onClose: (typeInfo: CellTypeInfo) => {
        analyticsHelper(getCellTypeRecord(typeInfo.type)?.analyticsLabel, 'smart_table');
        setColumnType(view, this.pos, column, typeInfo);
      },
    });
    view.dispatch(this.publishHead(column));
  };

  private publishHead(column: number) {
    const rect = { left: column, right: column + 1, top: -1, bottom: -1 };
    return publishTablePart(this.view.state.tr, { pos: this.pos, node: this.node }, rect);
  }

  /** No cell stays selected while a head is edited. */
  readonly handleCellHeadDoubleClick = (column: number): void => {
    if (!this.editable) return;
    const tr = this.publishHead(column);
    this.view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(this.pos + 3))));
  };

  readonly handleMenuButtonClick = (event: Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>): void => {
    if (!this.editable) return;
    const { tr, selection } = this.view.state;
    forEachSelectedCell(selection, (_cell, pos) => publishCell(tr, pos));
    this.view.dispatch(tr);
    showSmartTableCellMenu(this.view, event.clientX, event.clientY, event.target as Element);
  };

  stopEvent({ target }: Event): boolean {
    return target instanceof Element && this.controls.contains(target) && target.matches('input, textarea');
  }

  protected adornments() {
    return (
      <SmartTableAdornments
        table={this}
        options={this.options}
        rows={this.getRowHeights()}
        scroll={this.scrollFigures}
        editable={this.editable}
        isMobile={platform.getIsMobileClient()}
        printMode={!!this.node.attrs.printMode}
        headInfos={this.headInfos}
        showCount={!!this.node.attrs.showCount}
        fitwindow={this.node.attrs.fitwindow === true}
        colCalculate={this.getColCalculate()}
        headHeight={this.headHeight}
      />
    );
  }
}

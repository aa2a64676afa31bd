import { Fragment, type Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { debounce } from '../../../../common/timing/debounce';
import { platform } from '../../../base/config/platform';
import { popupHelpers } from '../../../base/editor/popupHelpers';
import { cellRectAt } from '../../../base/tables/tableSelection';
import { setColumnCells } from '../../../base/tables/tableStructure';
import { findSmartTable } from '../../../base/utils/tableFinders';
import { showCellSelectSheet } from '../cellSheets';
import type { CellOption, CellTypeInfo } from '../cellTypes';
import {
  type CellClick,
  type CellContext,
  type CellUpdate,
  dataOf,
  FocusTypeBehaviorManager,
  hasNode,
  type TypeChange,
  typeOf,
} from './CellTypeBehavior';
import { publishCell } from './cellAwareness';

const selectTypes = ['singleSelect', 'multipleSelect'];

export function optionsIn(cell: Node): CellOption[] {
  const picked: CellOption[] = [];
  cell.descendants(({ type, attrs: { title, color, backgroundColor } }) => {
    if (type.name === 'capsuletext') picked.push({ title, color, backgroundColor });
  });
  return picked;
}

const capsules = (view: EditorView, options: readonly CellOption[]) =>
  Fragment.from(
    options.map(({ title, color, backgroundColor }) =>
      view.state.schema.nodes.capsuletext.create({ title, color, backgroundColor }),
    ),
  );

export interface SelectReport {
  allOptions: CellOption[];
  selectedOptions: CellOption[];
  creatingOption?: { title: string } | null;
  isAddOption?: boolean;
}

/** Where a picker opens: at the cell's lower left corner. */
export function belowCell(view: EditorView, pos: number | undefined) {
  const element = pos === undefined ? null : view.nodeDOM(pos);
  if (!(element instanceof HTMLElement)) return null;
  const { left, bottom } = element.getBoundingClientRect();
  return { xPosition: left, yPosition: bottom, $triggerDom: element };
}

export class SelectTypeBehaviorManager extends FocusTypeBehaviorManager {
  private popup = '';
  private picker: Record<string, any> = {};

  private readonly movePicker = debounce(({ view, getPos }: CellUpdate) => {
    const place = belowCell(view, getPos());
    if (place) popupHelpers.updateTableSelect(this.popup, { ...this.picker, ...place });
  }, 200);

  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    const { oldTypeInfo, newTypeInfo, node } = change;
    if (!selectTypes.includes(oldTypeInfo.type)) {
      if (!this.isBlank(node)) this._asyncEmptyCellContent(change);
      return;
    }
    const picked = optionsIn(node);
    this.keep(change, newTypeInfo.type === 'singleSelect' ? picked.slice(0, 1) : picked);
  }

  private isBlank(node: Node): boolean {
    return node.childCount === 1 && node.firstChild!.content.size === 0;
  }

  afterTypeConfigChange(change: TypeChange): void {
    this.keep(change, optionsIn(change.node));
  }

  /** Options that are gone from the column go from its cells. */
  private keep(change: TypeChange, picked: readonly CellOption[]): void {
    const { node, view, newTypeInfo } = change;
    const titles = new Set((newTypeInfo.data?.options ?? []).map(({ title }) => title));
    const kept = picked.filter(({ title }) => titles.has(title));
    if (kept.length !== optionsIn(node).length)
      this._asyncReplaceCellContent({ ...change, content: capsules(view, kept) });
  }

  onClick(click: CellClick): void {
    click.evt.stopPropagation();
    this.onEnter(click);
  }

  onEnter({ node, view, getPos }: Omit<CellContext, 'decos'>): void {
    const pos = getPos();
    if (!view.editable || pos === undefined) return;
    const tr = view.state.tr.setMeta('addToHistory', false);
    view.dispatch(publishCell(tr.setSelection(TextSelection.near(tr.doc.resolve(pos + 2))), pos));
    const current = view.state.doc.nodeAt(pos) ?? node;
    const allOptions = dataOf(current).options ?? [];
    const selectedOptions = optionsIn(current);
    const mode = typeOf(current);
    const onChange = (report: SelectReport) => this._syncDataToNode(view, getPos, report);
    if (platform.getIsMobileClient()) {
      showCellSelectSheet(view, getPos, { allOptions, selectedOptions, mode }, onChange);
      return;
    }
    const inputText = current.textContent;
    this.picker = {
      allOptions,
      defaultSelected: selectedOptions,
      selectedOptions,
      inputText,
      mode,
      onChange,
    };
    this.popup = popupHelpers.createSelect({ ...this.picker, ...belowCell(view, pos) });
  }

  private _syncDataToNode(view: EditorView, getPos: CellClick['getPos'], report: SelectReport): void {
    const { allOptions, selectedOptions, creatingOption, isAddOption } = report;
    this.picker = { ...this.picker, allOptions, selectedOptions, inputText: '' };
    const pos = getPos();
    const cell = pos === undefined ? null : view.state.doc.nodeAt(pos);
    const table = cell && findSmartTable(view.state.doc.resolve(pos!));
    if (!cell || !table) return;
    if (isAddOption) {
      const typeInfo = { type: typeOf(cell), data: { ...dataOf(cell), options: allOptions } };
      const tr = setColumnCells(view.state.tr, table.pos, cellRectAt(table, pos!).left, { typeInfo });
      view.dispatch(tr.setMeta('addToHistory', false));
    }
    const picked = capsules(view, selectedOptions);
    const typed = creatingOption?.title ? Fragment.from(view.state.schema.text(creatingOption.title)) : null;
    this._asyncReplaceCellContent({
      view,
      getPos,
      content: typed ? picked.append(typed) : picked,
      kind: 'undoable',
    });
  }

  protected _nodeContentChange(update: CellUpdate): void {
    if (this.popup) this.movePicker(update);
  }

  destroy(): void {
    this.movePicker.cancel();
  }

  isEmpty(node: Node): boolean {
    return !hasNode(node, 'capsuletext');
  }

  canTransformWithoutConfirm(node: Node, { type }: CellTypeInfo): boolean {
    return this.isEmpty(node) || [...selectTypes, 'text'].includes(type);
  }
}

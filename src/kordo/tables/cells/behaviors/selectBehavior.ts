/*
 * Lets the user pick one or several of a column's options for a cell, and add new ones. The
 * options offered come from the column's settings, while the picks are capsules in the cell. Popup
 * and sheet both report to the onChange in onEnter, which settles what was picked and passes it to
 * _syncDataToNode. There the column's settings and the cell's content change in a single
 * transaction. The known picks live as long as one opened picker, and the popup key is kept so
 * that the popup can follow the cell.
 */
import { Fragment } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { deepEqual } from '../../../../common/data/deepEqual';
import { debounce } from '../../../../common/timing/debounce';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { platform } from '../../../base/config/platform';
import { popupHelpers } from '../../../base/editor/popupHelpers';
import { editorStore } from '../../../base/store/editorStore';
import { type CellOption, typeInfoOf } from '../../../base/tables/cellTypeInfo';
import { findSmartTable } from '../../../base/tables/tableFinders';
import { cellRectAt } from '../../../base/tables/tableSelection';
import { columnSettings, setColumnTypeInfo } from '../../shared/tableStructure';
import { capsules, optionsIn } from '../cellValues';
import {
  type CellClick,
  type CellContext,
  type CellUpdate,
  FocusTypeBehaviorManager,
} from './CellTypeBehavior';
import { publishCell } from './cellAwareness';
import { belowCell, withCellSheets, withPicks } from './cellPickers';
import { replaceText, textFragment } from './cellWrites';

export interface SelectReport {
  allOptions: CellOption[];
  selectedOptions: CellOption[];
  creatingOption?: { title: string } | null;
  isAddOption?: boolean;
}

/**
 * The column is found by the left edge of the cell's rectangle. Outside a smart table, or in a
 * column without options, the list is empty.
 */
function optionsOfColumn({ state: { doc } }: EditorView, pos: number): CellOption[] {
  const table = findSmartTable(doc.resolve(pos));
  return (table && columnSettings(table.node, cellRectAt(table, pos).left).data.options) ?? [];
}

export class SelectTypeBehaviorManager extends FocusTypeBehaviorManager {
  private popup = '';

  /** The cell may have grown. A picker that was closed meanwhile stays so. */
  private readonly movePicker = debounce(({ view, getPos }: CellUpdate) => {
    const picker = editorStore.getState().tableSelect.popups[this.popup];
    if (picker) popupHelpers.updateTableSelect(this.popup, { ...picker, ...belowCell(view, getPos()) });
  }, 200);

  onClick(click: CellClick): void {
    click.evt.stopPropagation();
    this.onEnter(click);
  }

  onEnter({ node, view, getPos }: Omit<CellContext, 'decos'>): void {
    const pos = getPos();
    if (!view.editable || pos === undefined) return;
    const tr = view.state.tr.setMeta('addToHistory', false);
    // Puts the caret into the cell's first block, 2 past the position before the cell, and
    // publishes the cell in the same transaction. Neither becomes an undo step.
    view.dispatch(publishCell(tr.setSelection(TextSelection.near(tr.doc.resolve(pos + 2))), pos));
    const { type: mode } = typeInfoOf(node);
    const current = { allOptions: optionsOfColumn(view, pos), selectedOptions: optionsIn(node), mode };
    let known = current.selectedOptions;
    const onChange = (report: SelectReport) => {
      const at = getPos();
      const cell = at === undefined ? null : view.state.doc.nodeAt(at);
      const before = known;
      // Renewed before the check, so that each report is measured against the one before it. The
      // comparison is by reference: a picker that hands back the very same array has picked
      // nothing, whereas a new array with equal options goes on to the comparison of titles in
      // _syncDataToNode.
      known = report.selectedOptions;
      // Confirmed without a choice.
      if (!cell || known === before) return;
      // With multiple options the picks are merged by title with what the cell holds now. A single
      // select takes the reported choice as it is, since one option replaces another.
      const selectedOptions =
        mode === 'multipleSelect' ? withPicks(optionsIn(cell), before, known, ({ title }) => title) : known;
      this._syncDataToNode(view, at, { ...report, selectedOptions });
    };
    if (platform.getIsMobileClient())
      withCellSheets(sheets => sheets.showCellSelectSheet(view, getPos, current, onChange));
    else
      this.popup = popupHelpers.createSelect({
        ...current,
        ...belowCell(view, pos),
        defaultSelected: current.selectedOptions,
        inputText: node.textContent,
        onChange,
        isGone: () => getPos() === undefined,
      });
  }

  /** A new option and its first use are one step: no undo leaves a cell with options that its column lacks. */
  private _syncDataToNode(view: EditorView, pos: number | undefined, report: SelectReport): void {
    const { allOptions, selectedOptions, creatingOption, isAddOption } = report;
    const { tr, doc, schema } = view.state;
    const table = pos !== undefined && findSmartTable(doc.resolve(pos));
    if (!table || !view.editable) return;
    const cell = doc.nodeAt(pos)!;
    // Who confirms without a choice leaves the cell as it is, also with text that is no option.
    const titles = (options: CellOption[]) => options.map(({ title }) => title);
    // Titles identify options here, in their order, so a difference in any other property doesn't
    // count as a new choice.
    if (!isAddOption && !creatingOption && deepEqual(titles(selectedOptions), titles(optionsIn(cell))))
      return;
    if (isAddOption) {
      const { type, data } = typeInfoOf(cell);
      // The column's options are read again instead of taking over allOptions, which may date from
      // when the picker opened. If the column has A and B by now and the report lists A and C, the
      // result is A, B and C.
      const known = optionsOfColumn(view, pos);
      const added = allOptions.filter(({ title }) => !known.some(option => option.title === title));
      const typeInfo = { type, data: { ...data, options: [...known, ...added] } };
      // Comes before the cell's content in the same transaction. The position is used below
      // without mapping, so this step must not shift anything in the document.
      setColumnTypeInfo(tr, table.pos, cellRectAt(table, pos).left, typeInfo);
    }
    // Typed text that is no option goes behind the capsules.
    const typed = creatingOption ? textFragment(view.state, creatingOption.title) : Fragment.empty;
    replaceText(tr, pos, cell, capsules(schema, selectedOptions).append(typed));
    view.dispatch(asUndoStep(tr));
  }

  protected _nodeContentChange(update: CellUpdate): void {
    if (this.popup) this.movePicker(update);
  }

  destroy(): void {
    // Drops a move that is still waiting, so that it doesn't ask for the position of a destroyed
    // cell.
    this.movePicker.cancel();
  }
}

/*
 * Opens the mobile sheets in which the value of one cell is picked. Each exported show function
 * describes its component, starting value and callbacks, and openValueSheet does the rest: it
 * selects the cell, collects the component's reports and hands the result to onDone. The sheet
 * itself is opened and closed through the store. What the component reports is held in a local
 * variable for as long as the sheet lives, and reaches the caller on "Ok" or when the sheet is
 * left with a changed value.
 */
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { editorConfig } from '../../base/config/editorConfig';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideMobileContainer, type MobileSheet, showMobileContainerWithData } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { findSmartTable } from '../../base/tables/tableFinders';
import { cellRectAt } from '../../base/tables/tableSelection';
import { MobileComponentKeys } from '../../base/widgets/MobileComponentKeys';
import { columnLetters } from '../smart/columnLetters';

type GetPos = () => number | undefined;

export const closeSheet = (): void => {
  dispatchToStore(hideMobileContainer());
};

/**
 * The type is only a default, and a sheet that brings its own overrides it.
 */
export function openSheet(sheet: Partial<MobileSheet>): void {
  dispatchToStore(showMobileContainerWithData({ type: 'auto', ...sheet }));
}

/** The letters of a cell's column and the number of its row. */
export function getCellAddress({ state }: EditorView, pos: number): { colIndex: string; rowIndex: number } {
  const table = findSmartTable(state.doc.resolve(pos));
  // Outside a smart table the address is that of the first column and row. Indexes count from 0
  // and the shown row from 1, so a top of 2 gives row 3.
  const { left, top } = table ? cellRectAt(table, pos) : { left: 0, top: 0 };
  return { colIndex: columnLetters(left), rowIndex: top + 1 };
}

/**
 * The position must be the one directly before the cell, as CellSelection needs it.
 */
export function selectCell(view: EditorView, pos: number): void {
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(CellSelection.create(doc, pos)));
}

export function cellSheetTitle(view: EditorView, pos: number | undefined): string {
  if (pos === undefined) return kordoL10n.t('Edit cell');
  const { colIndex, rowIndex } = getCellAddress(view, pos);
  return `${kordoL10n.t('Edit cell')}"${colIndex}${rowIndex}"`;
}

interface ValueSheet<Value> {
  name: string;
  value: Value;
  props: (state: StoreState) => object;
  /**
   * Decides whether there is a "Cancel" button. The other way to take back a pick is undo.
   */
  canCancel: boolean;
  /** Joins what the component reports with what it has reported before. */
  merge?: (before: Value, report: Value) => Value;
  onDone?: (value: Value) => void;
}

/** A sheet in which the value of one cell is picked. It counts when the sheet goes, but for "Cancel". */
function openValueSheet<Value>(view: EditorView, getPos: GetPos, sheet: ValueSheet<Value>): void {
  const pos = getPos();
  if (pos === undefined) return;
  selectCell(view, pos);
  // Starts as the very value the caller passed, because onLeave compares by reference to find out
  // whether anything was reported.
  let { value } = sheet;
  const onChange = (report: Value) => {
    value = sheet.merge?.(value, report) ?? report;
  };
  // The component can register a function through onFinish that runs before the value is read,
  // which gives it the chance of a last report. Until it does, there is nothing to run.
  let finish = () => {};
  const onFinish = (run: () => void) => {
    finish = run;
  };
  openSheet({
    title: cellSheetTitle(view, pos),
    name: sheet.name,
    isGone: () => getPos() === undefined,
    // The two callbacks come after the sheet's own props, so those can't replace them.
    mapStateToProps: (state: StoreState) => ({ ...sheet.props(state), onChange, onFinish }),
    rightButtonConfig: {
      text: kordoL10n.t('Ok'),
      // "Ok" hands over the value even if nothing was reported, unlike leaving the sheet. The
      // order matters: finish may still change the value that onDone gets.
      handler() {
        finish();
        sheet.onDone?.(value);
        closeSheet();
      },
    },
    onLeave() {
      finish();
      // Who only looks leaves an empty cell empty.
      if (value !== sheet.value) sheet.onDone?.(value);
    },
    ...(sheet.canCancel && { leftButtonConfig: { text: kordoL10n.t('Cancel'), handler: closeSheet } }),
  });
}

export function showCellDateSheet(
  view: EditorView,
  getPos: GetPos,
  { timeStamp, showTime }: { timeStamp: number; showTime?: boolean | null },
  onDone?: (time: number) => void,
): void {
  openValueSheet<number | undefined>(view, getPos, {
    name: MobileComponentKeys.mobileDateTimeComponent,
    // Of an empty cell the sheet shows today, which may be picked as any other day.
    value: undefined,
    canCancel: true,
    props: () => ({
      configuration: editorConfig.getConfig().locale,
      locale: editorConfig.getConfig().locale,
      defaultValue: timeStamp,
      darkModeEnabled: true,
      showTime,
      showCreateTask: false,
    }),
    // On "Ok" without a pick the value is still undefined, and the default turns it into the day
    // that the sheet shows. Leaving without a pick doesn't get here.
    onDone: (time = timeStamp) => onDone?.(time),
  });
}

export function showCellSliderSheet(
  view: EditorView,
  getPos: GetPos,
  { progress, max, min }: { progress: number; max: number; min: number },
  onDone?: (value: number) => void,
): void {
  // The value is a plain number, so moving the slider away and back counts as no change when the
  // sheet is left.
  openValueSheet(view, getPos, {
    name: MobileComponentKeys.mobileSliderGroupComponent,
    value: progress,
    canCancel: true,
    props: () => ({ defaultValue: progress, min, max }),
    // Keeps the result within the column's bounds: with 0 to 100, a report of 130 becomes 100 and
    // one of -5 becomes 0.
    onDone: value => onDone?.(Math.min(max, Math.max(min, value))),
  });
}

export function showCellMemberSheet<Report extends { selectedOptions: unknown[] }>(
  view: EditorView,
  getPos: GetPos,
  { selectedOptions }: Pick<Report, 'selectedOptions'>,
  onDone?: (report: Report) => void,
): void {
  // The starting value is a new object that the component doesn't receive, so whatever it reports
  // counts as a change on leaving. Whether the members really differ is for onDone to decide.
  openValueSheet(view, getPos, {
    name: MobileComponentKeys.mobileContactComponent,
    value: { selectedOptions } as Report,
    canCancel: false,
    props: ({ user }) => ({ defaultSelected: selectedOptions, user }),
    onDone,
  });
}

export function showCellSelectSheet<Report extends { isAddOption?: boolean }>(
  view: EditorView,
  getPos: GetPos,
  current: { allOptions: unknown[]; selectedOptions: unknown[]; mode: string },
  onDone?: (report: Report) => void,
): void {
  // Merging makes a new object of each report, so here too any report reaches onDone. If the first
  // one adds an option and the second only picks another, the result still has isAddOption set,
  // and the new option isn't lost to the column.
  openValueSheet(view, getPos, {
    name: MobileComponentKeys.mobileSelectComponent,
    value: current as unknown as Report,
    canCancel: false,
    props: () => current,
    // A new option stays new whatever is picked after it.
    merge: (before, report) => ({ ...report, isAddOption: !!(before.isAddOption || report.isAddOption) }),
    onDone,
  });
}

/*
 * Puts up the sheets for editing smart tables on phones: entries for a table, column, row or cell,
 * cell alignment, column types and statistics. Each sheet is a record with a title, an `isGone`
 * test and the props of its component, and goes to the store through `openSheet` or, for
 * alignment, `changeContainerTo`. The note may change under an open sheet, so actions on a table
 * or column look up their target through `onColumn` when they run, while cell actions go through
 * `commandsOfCellMenu`. An action that closes its sheet does its work first.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { colorPickerPalette } from '../../../../common/ui/menu/colourSwatches';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import type { CommandModule } from '../../../base/commands/commandModule';
import { editorConfig } from '../../../base/config/editorConfig';
import { platform } from '../../../base/config/platform';
import { canWrite, noteLives } from '../../../base/editor/noteLives';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { kordoL10n } from '../../../base/l10n/localizer';
import { changeContainerTo } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import type { CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { defaultHeadBackground, headInfosOf } from '../../../base/tables/headInfos';
import { findAnyCell, findSmartTable, type TableInfo } from '../../../base/tables/tableFinders';
import { MobileComponentKeys } from '../../../base/widgets/MobileComponentKeys';
import { cellSheetTitle, closeSheet, openSheet } from '../../cells/cellSheets';
import { recordOf } from '../../cells/cellValues';
import { confirmTypeChange } from '../../cells/popups/confirmTypeChange';
import { needsConfirm, setColumnType } from '../../cells/setColumnType';
import { columnTitleRequest } from '../../commands/columnHeadCommands';
import { smartTable } from '../../commands/smartTableCommands';
import { selectedArea } from '../../commands/tableCommand';
import { commandsOfCellMenu } from '../../shared/commandsOfCellMenu';
import { KeptColumn } from '../../shared/KeptColumn';
import { columnSettings } from '../../shared/tableStructure';
import type { StatisticsEntry } from '../StatisticsLine';
import {
  alignmentRows,
  copyTable,
  divider,
  openFontLibrary,
  selectedCellsAlignment,
  setHeadBackground,
} from '../smartTableActions';
import { tableWidthModes } from '../tableWidthModes';

/** Cells keep their colours in dark mode. */
const customColorPickerPalette = { light: colorPickerPalette.light, dark: colorPickerPalette.light };

type Kind = 'table' | 'column' | 'row' | 'cell';

/**
 * The entries are fixed when the sheet is built; `mapStateToProps` ignores the store's state and
 * hands out the same list. The button on the right has no text and just closes the sheet.
 */
const menuSheet = (title: string, isGone: () => boolean, menu: readonly object[]) => ({
  title,
  isGone,
  type: 'auto' as const,
  name: MobileComponentKeys.mobileMenusComponent,
  mapStateToProps: () => ({ menu }),
  rightButtonConfig: { text: '', handler: closeSheet },
});

/** The table with the selection, and the first column that it touches. */
function selectedColumn({ state: { selection } }: EditorView) {
  // Outside a smart table there is no result, and callers stop there. Without a selected area the
  // column is 0.
  const table = findSmartTable(selection.$from);
  return table && { table, column: selectedArea(selection, table)?.left ?? 0 };
}

type ColumnInfo = TableInfo & { column: number };

/** Does something with a column wherever it is by then: the host changes the note also under an open sheet. */
function onColumn(view: EditorView, table: Node, column: number) {
  // Holds on to the column itself instead of its index, which shifts when columns are added or
  // removed before it.
  const kept = new KeptColumn(table, column);
  return {
    // If the column is gone, `act` is not called at all, so a caller that needs an answer must set
    // its default beforehand.
    withColumn(act: (found: ColumnInfo) => void) {
      const found = kept.find(view.state.doc);
      if (found) act(found);
    },
    isGone: () => !kept.find(view.state.doc),
  };
}

/** The events of a sheet's entries, by what the sheet is about. */
const events: { readonly [label: string]: Partial<Record<Kind, string>> } = {
  'Rename Table Header': { column: 'smarttable_column_rename' },
  'Cell Header Background': { column: 'smarttable_column_headerbackground' },
  'Cell Background': {
    column: 'smarttable_column_cellbackgroundcolor',
    row: 'smarttable_row_cellbackgroundcolor',
    cell: 'smarttable_cell_cellbackgroundcolor',
  },
  'Cell Alignment': {
    column: 'smarttable_column_cellalignment',
    row: 'smarttable_row_cellalignment',
    cell: 'smarttable_cell_cellalignment',
    table: 'smarttable_table_cellalignment',
  },
  'Insert Col At Left': insertions('leftcolumn'),
  'Insert Col At Right': insertions('rightcolumn'),
  'Insert Row At Up': insertions('uprow'),
  'Insert Row At Down': insertions('downrow'),
  'Delete Col': {
    column: 'smarttable_column_deletecolumn',
    row: 'smarttable_row_deletecolumn',
    cell: 'smarttable_cell_delete_column',
  },
  'Delete Row': {
    column: 'smarttable_column_deleterow',
    row: 'smarttable_row_deleterow',
    cell: 'smarttable_cell_delete_row',
  },
  'Delete Table': {
    column: 'smarttable_column_deletetable',
    row: 'smarttable_row_deletetable',
    table: 'smarttable_table_delete',
  },
};

/**
 * Has to be a function declaration: `events` above calls it while the module loads, which works
 * because declarations are hoisted. `insertions('uprow')` gives 'smarttable_row_insert_uprow' for
 * a row. There is no name for a whole table, so insertions made from its sheet are not counted.
 */
function insertions(what: string): Partial<Record<Kind, string>> {
  const kinds = ['column', 'row', 'cell'] as const;
  return Object.fromEntries(kinds.map(kind => [kind, `smarttable_${kind}_insert_${what}`]));
}

/**
 * `kind` decides the title, the counted events and some of the entries; the target comes from the
 * selection in each case. With the selection outside a smart table, no sheet opens.
 */
export function showSmartTableEditSheet(view: EditorView, kind: Kind): void {
  const found = selectedColumn(view);
  if (!found) return;
  const { table, column } = found;
  const head = headInfosOf(table.node)[column];
  const { halign, valign, bgcolor } = selectedCellsAlignment(view);
  // Only `withColumn` is taken here; whether the sheet has lost its target is answered by the cell
  // commands, for every kind.
  const { withColumn } = onColumn(view, table.node, column);
  const { runCommand, isGone } = commandsOfCellMenu(view);

  const entry = (
    type: string,
    label: string,
    action: (...values: never[]) => void,
    more: object = {},
  ): object => ({
    type,
    label,
    action(...values: never[]) {
      // Looked up by label and kind. A pair without a name, such as 'Font Library', is not
      // counted, and neither is anything outside the mobile clients.
      const event = events[label]?.[kind];
      if (event && platform.getIsMobileClient()) analyticsHelper(event, 'note_editor_block');
      action(...values);
    },
    ...more,
  });
  const command = (label: string, module: CommandModule, value?: unknown) =>
    entry('item', label, () => {
      runCommand(module, value);
      closeSheet();
    });
  /** Colour pickers hand their colour on as the second value. */
  const colour = (
    label: string,
    value: string,
    choose: (colour: string, options?: { setAllHeader?: boolean }) => void,
    more: object = {},
  ) => ({
    type: 'submenu',
    label,
    items: [
      entry(
        'colorpicker',
        label,
        (_id, picked: string, options?: { setAllHeader?: boolean }) => {
          // The submenu around the picker has no action of its own, so the event is counted when a
          // colour is picked, not when the submenu opens.
          choose(picked, options);
          closeSheet();
        },
        { value, tableType: 'smarttable', customColorPickerPalette, ...more },
      ),
    ],
  });

  // A function, so that the entries for the head are built only for a column's sheet.
  const columnItems = () => [
    ...(editorConfig.getConfig().env.isSabrotel
      ? []
      : [entry('item', 'Font Library', openFontLibrary, { isOpenExternalContainer: true })]),
    entry(
      'item',
      'Rename Table Header',
      () => {
        // The inner `column` hides the outer one: it is the index found now. The title is not
        // changed here; the host gets a request that names the column.
        withColumn(({ node, pos, column }) =>
          HostNotifier.send('editTableColumnTitle', columnTitleRequest(node, pos, column)),
        );
        closeSheet();
      },
      { isOpenExternalContainer: true },
    ),
    colour(
      'Cell Header Background',
      String(head.cellStyle.background || defaultHeadBackground),
      (color, options) =>
        withColumn(({ pos, column }) =>
          setHeadBackground({ view, pos, color, idx: column, setAllHeader: options?.setAllHeader }),
        ),
      { showApplyAllBtn: true },
    ),
  ];
  // Found from the start of the selection; it may be missing, which the checks below allow for.
  const cell = findAnyCell(view.state.selection.$from);
  // Selecting text is offered only in the applet, and only for a cell of type text.
  const isTextCell =
    kind === 'cell' && platform.getIsApplet() && !!cell && recordOf(cell.node).type === 'text';
  // Functions, so that only the title of the asked kind is worked out; `cellSheetTitle` runs for a
  // cell alone.
  const titles = {
    row: () => kordoL10n.t('Edit row'),
    column: () => `${kordoL10n.t('Edit column')}"${head.text}"`,
    table: () => kordoL10n.t('Edit table'),
    cell: () => cellSheetTitle(view, cell?.pos),
  };
  // A column's entries for its head come first. The sheet of a whole table leaves out deleting a
  // column or a row, as no particular one is meant there.
  openSheet(
    menuSheet(titles[kind](), isGone, [
      ...(kind === 'column' ? columnItems() : []),
      ...(isTextCell ? [command('Cell Text Select', smartTable.selectText)] : []),
      colour('Cell Background', bgcolor || defaultHeadBackground, value =>
        runCommand(smartTable.colour, undefined, value, false),
      ),
      entry('item', 'Cell Alignment', () => showCellAlignmentSheet(view, halign, valign), {
        isOpenExternalContainer: true,
      }),
      divider,
      command('Insert Col At Left', smartTable.insertColumn, 'before'),
      command('Insert Col At Right', smartTable.insertColumn, 'after'),
      command('Insert Row At Up', smartTable.insertRow, 'before'),
      command('Insert Row At Down', smartTable.insertRow, 'after'),
      ...(kind === 'table'
        ? []
        : [command('Delete Col', smartTable.deleteColumn), command('Delete Row', smartTable.deleteRow)]),
      command('Delete Table', smartTable.deleteTable),
    ]),
  );
}

/** For the table at a position, or for the selected cells. */
export function showCellAlignmentSheet(
  view: EditorView,
  halign: string | false | null | undefined,
  valign: string | false | null | undefined,
  tablePos?: number,
): void {
  // Without a position, or where no node is found at it, the entries act on the selected cells
  // through commands.
  const aligned = tablePos === undefined ? null : view.state.doc.nodeAt(tablePos);
  const withTable = aligned && onColumn(view, aligned, 0);
  const { runCommand, isGone } = commandsOfCellMenu(view);
  const rows = (
    list: readonly (readonly [string, string])[],
    current: string | false | null | undefined,
    command: CommandModule,
    align: (view: EditorView, pos: number, value: string) => void,
  ) =>
    list.map(([label, value], i) => ({
      type: 'item',
      label,
      value: current ? current === value : i === 0,
      // An empty or false alignment ticks the first row, so mixed cells look like left and top.
      // With 'center', only the row of that value is ticked.
      action() {
        // Uses the table's position as found at the tap, not `tablePos`, which may be outdated by
        // then.
        if (withTable) withTable.withColumn(({ pos }) => align(view, pos, value));
        else runCommand(command, value);
        closeSheet();
      },
    }));
  const items = [
    ...rows(alignmentRows.horizontal, halign, smartTable.horizontalAlign, tableWidthModes.textAlign),
    divider,
    ...rows(alignmentRows.vertical, valign, smartTable.verticalAlign, tableWidthModes.verticalAlign),
  ];
  // The sheet's life follows the table if one was given, and the selected cells otherwise.
  const sheet = menuSheet(kordoL10n.t('Cell Alignment'), withTable ? withTable.isGone : isGone, items);
  dispatchToStore(changeContainerTo(sheet));
}

/** What can be done with a whole smart table. */
export function showEditTableSheet(view: EditorView, pos: number): void {
  const table = view.state.doc.nodeAt(pos);
  if (!table) return;
  // Read once on opening; the alignment sheet shows its ticks from these values, though it gets a
  // fresh position.
  const { textAlign, verticalAlign } = table.attrs;
  // Column 0 stands for the table here: through it the table's present position is found.
  const { withColumn: withTable, isGone } = onColumn(view, table, 0);
  const item = (label: string, act: (view: EditorView, pos: number) => void) => ({
    type: 'item',
    label,
    action() {
      // If the table is gone, the action is skipped and the sheet still closes.
      withTable(({ pos }) => act(view, pos));
      closeSheet();
    },
  });
  openSheet(
    menuSheet(kordoL10n.t('Edit table'), isGone, [
      item('Distribute Columns Evenly', tableWidthModes.distribute),
      {
        type: 'item',
        label: 'Cell Alignment',
        isOpenExternalContainer: true,
        // Does not close the sheet, because the alignment sheet is shown next.
        action: () => withTable(({ pos }) => showCellAlignmentSheet(view, textAlign, verticalAlign, pos)),
      },
      item('Copy Table', copyTable),
      item('Delete Table', tableWidthModes.deleteTable),
    ]),
  );
}

export function showColumnTypeSheet(view: EditorView, chosen?: number): void {
  const found = selectedColumn(view);
  if (!found) return;
  const { table } = found;
  // A chosen column goes before the selected one, also when it is 0. The table still comes from
  // the selection, so that must be in a smart table either way.
  const column = chosen ?? found.column;
  const { withColumn, isGone } = onColumn(view, table.node, column);
  const typeData = columnSettings(table.node, column);
  // Starts as the very same object, so a comparison by identity tells later whether the sheet has
  // reported a change.
  let kept = typeData;
  // Closes the sheet whatever the answer was; a refusal or an unchanged type writes nothing.
  const finish = (isConfirmed: boolean) => {
    if (isConfirmed && kept !== typeData)
      withColumn(({ pos, column }) => setColumnType(view, pos, column, kept, typeData));
    closeSheet();
  };
  // Serves both the Ok button and leaving the sheet, so a changed type is not lost when someone
  // leaves without pressing Ok.
  const confirm = () => {
    // Stays false if the column has vanished; `finish` then finds nothing to change and only
    // closes the sheet.
    let asks = false;
    withColumn(({ node, column }) => {
      asks = needsConfirm(node, column, kept);
    });
    if (!asks) finish(true);
    // A sheet that closes because the note is locked or left has nobody to ask.
    else noteLives.current.setTimeout(() => canWrite() && confirmTypeChange(finish));
  };
  openSheet({
    title: headInfosOf(table.node)[column].text,
    name: MobileComponentKeys.mobileTablePopupComponent,
    isGone,
    mapStateToProps: () => ({
      popup: { id: 'id', typeData },
      dataChange(next: CellTypeInfo) {
        // Only remembers the choice; the note is not written before `confirm`.
        kept = next;
      },
    }),
    rightButtonConfig: { text: kordoL10n.t('Ok'), handler: confirm },
    onLeave: confirm,
  });
}

export function showStatisticsSheet(entries: readonly StatisticsEntry[], isGone: () => boolean): void {
  // Takes each entry's action out and wraps it, so that the sheet closes once the statistic has
  // been chosen.
  const menu = entries.map(({ action, ...entry }) => ({
    ...entry,
    type: 'item',
    action() {
      action();
      closeSheet();
    },
  }));
  openSheet(menuSheet('选择统计类型', isGone, menu));
}

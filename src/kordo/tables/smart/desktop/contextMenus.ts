/*
 * Builds the desktop context menus of a smart table (whole table, column head, cells, statistics)
 * and hands each to the store as a menu. Entries for the whole table ask for its position when
 * they are chosen, not when the menu opens. Cell entries go through the `runCommand` that
 * `commandsOfCellMenu` gave when the menu was built. The column menu is the cell menu with the
 * caller's entries put in front. Each menu carries an `isGone` that answers whether its target has
 * disappeared.
 */
import type { EditorView } from 'prosemirror-view';
import type { MenuEntry } from '../../../../common/ui/menu/menuTypes';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import type { CommandModule } from '../../../base/commands/commandModule';
import { rectInWindow } from '../../../base/geometry/domGeometry';
import { createMenu } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { defaultHeadBackground } from '../../../base/tables/headInfos';
import { smartTable } from '../../commands/smartTableCommands';
import { commandsOfCellMenu } from '../../shared/commandsOfCellMenu';
import { KeptColumn } from '../../shared/KeptColumn';
import type { SmartTableNodeView } from '../SmartTableNodeView';
import type { StatisticsEntry } from '../StatisticsLine';
import {
  type AlignmentSummary,
  alignmentRows,
  copyTable,
  divider,
  selectedCellsAlignment,
  setHeadBackground,
} from '../smartTableActions';
import { tableWidthModes } from '../tableWidthModes';

interface Menu {
  items: readonly MenuEntry[];
  isGone: () => boolean;
  /**
   * Set for the cell menu alone; the table and column menus leave it undefined.
   */
  yieldsToWriting?: boolean;
}

/**
 * Shifts the menu one pixel right and six up from the given point: a click at (100, 200) places it
 * at (101, 194).
 */
const open = (x: number, y: number, { items, isGone, yieldsToWriting }: Menu, $triggerDom?: Element) =>
  dispatchToStore(
    createMenu({
      xPosition: x + 1,
      yPosition: y - 6,
      items,
      menuClassName: 'table-menu',
      menuItemClassName: 'table-menu-item',
      $triggerDom,
      isGone,
      yieldsToWriting,
    }),
  );

/** An entry whose choice is counted. */
const counted = (
  type: string,
  label: string,
  event: string,
  action: NonNullable<MenuEntry['action']>,
  more: object = {},
): MenuEntry => ({
  type,
  label,
  // All values from the menu are passed on, so a colour picker's colour and its options both reach
  // the action. Counting comes first, so a choice is counted even when the action then finds no
  // table to work on. `more` is spread last and would replace this action if it held one.
  action(...values) {
    analyticsHelper(event, 'smart_table');
    action(...values);
  },
  ...more,
});

/**
 * Ticks come from the table's own attributes as they are at opening, with left and top standing in
 * for empty ones. Positions, by contrast, are fetched anew by `onTable`.
 */
export function showSmartTableMoreMenu(table: SmartTableNodeView, x: number, y: number): void {
  const { view } = table;
  const { textAlign, verticalAlign } = table.node.attrs;
  /** Others may have moved the table by the time that something is chosen. */
  const onTable = (act: (view: EditorView, pos: number) => void) => () => {
    // An undefined position means that the table has left the document; the choice then does
    // nothing.
    const pos = table.getPos();
    if (pos !== undefined) act(view, pos);
  };
  // `onTable` drops whatever the menu passes, so the alignment comes from the row's own `value`,
  // fixed when the menu was built.
  const aligned = (
    rows: readonly (readonly [string, string])[],
    current: string,
    apply: (view: EditorView, pos: number, value: string) => void,
  ) =>
    rows.map(([label, value]) =>
      counted(
        'item',
        label,
        'cell_alignment_more',
        onTable((_view, pos) => apply(view, pos, value)),
        {
          value: current === value,
        },
      ),
    );
  const items = [
    counted(
      'item',
      'Distribute Columns Evenly',
      'distribute_columns_evenly',
      onTable(tableWidthModes.distribute),
    ),
    {
      type: 'submenu',
      label: 'Cell Alignment',
      items: [
        ...aligned(alignmentRows.horizontal, textAlign || 'left', tableWidthModes.textAlign),
        divider,
        ...aligned(alignmentRows.vertical, verticalAlign || 'top', tableWidthModes.verticalAlign),
      ],
    },
    counted('item', 'Copy Table', 'duplicate_table', onTable(copyTable)),
    counted('item', 'Delete Table', 'delete_table_from_more', onTable(tableWidthModes.deleteTable)),
  ];
  open(x, y, { items, isGone: () => table.getPos() === undefined });
}

/**
 * `commandsOfCellMenu` is called once per menu, so that the entries and `isGone` share the same
 * target. `isColumn` changes three things: the tick for mixed alignments, the fallback colour and
 * the extra divider.
 */
function cellMenu(view: EditorView, summary: AlignmentSummary, isColumn: boolean): Menu {
  const { runCommand, isGone } = commandsOfCellMenu(view);
  // Two values can reach a command: `value` is fixed by the entry, such as 'before' for an
  // inserted column, while `picked` is what the menu hands over, such as the colour from the
  // picker.
  const run = (command: CommandModule, value?: unknown) => (picked?: unknown) =>
    runCommand(command, value, picked);
  const item = (label: string, event: string, command: CommandModule, value?: unknown, more?: object) =>
    counted('item', label, event, run(command, value), more);
  // With `current` false, a cell menu ticks nothing, since no row's value equals false, while a
  // column menu ticks the row at index 0.
  const aligned = (
    rows: readonly (readonly [string, string])[],
    current: string | false,
    command: CommandModule,
  ) =>
    rows.map(([label, value], i) => {
      // The menu of a column ticks the first row for cells that differ.
      const isTicked = current === value || (isColumn && i === 0 && current === false);
      return item(label, 'cell_alignment', command, value, { value: isTicked });
    });
  // Only a column falls back to the default head colour; the cell menu hands on the summary's
  // colour as it is, even when there is none.
  const background = isColumn ? summary.bgcolor || defaultHeadBackground : summary.bgcolor;
  const items = [
    {
      type: 'submenu',
      label: 'Cell Background',
      items: [
        counted('colorpicker', 'Cell Background', 'cell_background', run(smartTable.colour), {
          value: background,
          tableType: 'smarttable',
        }),
      ],
    },
    {
      type: 'submenu',
      label: 'Cell Alignment',
      items: [
        ...aligned(alignmentRows.horizontal, summary.halign, smartTable.horizontalAlign),
        divider,
        ...aligned(alignmentRows.vertical, summary.valign, smartTable.verticalAlign),
      ],
    },
    ...(isColumn ? [divider] : []),
    item('Insert Col At Left', 'insert_column_left', smartTable.insertColumn, 'before'),
    item('Insert Col At Right', 'insert_column_right', smartTable.insertColumn, 'after'),
    item('Insert Row At Up', 'insert_row_above', smartTable.insertRow, 'before'),
    item('Insert Row At Down', 'insert_row_below', smartTable.insertRow, 'after'),
    item('Delete Col', 'delete_column', smartTable.deleteColumn),
    item('Delete Row', 'delete_row', smartTable.deleteRow),
    item('Delete Table', 'delete_table_from_right', smartTable.deleteTable),
  ];
  return { items, isGone };
}

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** What the menu of a column offers for its head. */
export function headItems(
  table: SmartTableNodeView,
  column: number,
  rename: (column: number) => void,
): MenuEntry[] {
  // Shared by the submenu and the picker inside it, so that both show the same text.
  const label = 'Cell Header Background';
  // Remembers which column was meant, because its index may shift while the menu is open.
  const kept = new KeptColumn(table.node, column);
  // Both position and index are worked out when a colour is picked. Without options,
  // `setAllHeader` is false, so the call concerns this one head.
  const setTableHeadBackground = (color: string, { setAllHeader = false } = {}) => {
    const [pos, idx] = [table.getPos(), kept.in(table.node)];
    if (pos !== undefined) setHeadBackground({ view: table.view, pos, color, idx, setAllHeader });
  };
  // Reads the head at once, so `column` must be the index of an existing head when the menu is
  // built.
  const picker = counted('colorpicker', label, 'col_background_color', setTableHeadBackground, {
    value: table.headInfos[column].cellStyle.background || defaultHeadBackground,
    tableType: 'smarttable',
    showApplyAllBtn: true,
  });
  return [
    counted('item', 'Rename Table Header', 'rename_col', () => {
      // A negative index means that the column is no longer in the table, and `rename` is then not
      // called. Otherwise it gets the present index, which may differ from `column`.
      const now = kept.in(table.node);
      if (now >= 0) rename(now);
    }),
    { type: 'submenu', label, items: [picker] },
  ];
}

export function showStatisticsMenu(
  figure: Element,
  entries: readonly StatisticsEntry[],
  isGone: () => boolean,
): void {
  // The menu starts at the figure's lower left corner and takes its width; unlike the other menus
  // it gets no offset.
  const { left, bottom, width } = rectInWindow(figure);
  // `type` comes after the spread, so it wins over a type that an entry might bring.
  const items = entries.map(entry => ({ ...entry, type: 'item' }));
  const looks = {
    menuItemClassName: 'count-item-menu',
    menuItemStyle: { width, minWidth: '100%', maxWidth: '100%' },
  };
  dispatchToStore(createMenu({ xPosition: left, yPosition: bottom, items, isGone, ...looks }));
}

/** The menu of a column head; what belongs to the head itself comes first. */
export function showSmartTableColumnMenu(
  view: EditorView,
  { clientX, clientY }: Point,
  leading: readonly MenuEntry[],
): void {
  // The summary is taken from the cells selected at this moment, so the column has to be selected
  // before the call. The `isGone` of the cells then holds for the leading entries too.
  const { items, isGone } = cellMenu(view, selectedCellsAlignment(view), true);
  open(clientX, clientY, { items: [...leading, ...items], isGone });
}

export function showSmartTableCellMenu(view: EditorView, x: number, y: number, trigger?: Element): void {
  // A read-only view gets no cell menu.
  if (!view.editable) return;
  open(x, y, { ...cellMenu(view, selectedCellsAlignment(view), false), yieldsToWriting: true }, trigger);
}

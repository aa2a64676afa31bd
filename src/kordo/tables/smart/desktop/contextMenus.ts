import type { EditorView } from 'prosemirror-view';
import type { MenuEntry } from '../../../../common/ui/menu/menuTypes';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import type { CommandModule } from '../../../base/commands/commandModule';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { createMenu } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { defaultHeadBackground } from '../../../base/tables/headInfos';
import { forEachSelectedCell, selectTable } from '../../../base/tables/tableSelection';
import { smartTable } from '../../commands/smartTableCommands';
import { runTableMenuCommand } from '../../plain/showTableCellMenu';
import { tableWidthModes } from '../tableWidthModes';

export interface AlignmentSummary {
  valign: string | false;
  halign: string | false;
  bgcolor: string | false;
}

/** What the selected cells have in common; false where they differ. */
export function selectedCellsAlignment(view: EditorView): AlignmentSummary {
  const found = { valign: new Set<string>(), halign: new Set<string>(), bgcolor: new Set<string>() };
  forEachSelectedCell(view.state.selection, ({ attrs }) => {
    found.valign.add(attrs.verticalAlign || 'top');
    found.halign.add(attrs.textAlign || 'left');
    found.bgcolor.add(attrs.backgroundColor || defaultHeadBackground);
  });
  const common = (values: Set<string>) => (values.size === 1 ? [...values][0] : false);
  return { valign: common(found.valign), halign: common(found.halign), bgcolor: common(found.bgcolor) };
}

export const divider: MenuEntry = { type: 'divider' };

export const alignmentRows = {
  horizontal: [
    ['Align content to left', 'left'],
    ['Align content to right', 'right'],
    ['Align content to center', 'center'],
  ],
  vertical: [
    ['Align content to top', 'top'],
    ['Align content to middle', 'middle'],
    ['Align content to bottom', 'bottom'],
  ],
} as const;

const open = (x: number, y: number, items: readonly MenuEntry[], $triggerDom?: Element) =>
  dispatchToStore(
    createMenu({
      xPosition: x + 1,
      yPosition: y - 6,
      items,
      menuClassName: 'table-menu',
      menuItemClassName: 'table-menu-item',
      $triggerDom,
    }),
  );

/** An entry whose choice is counted. */
const counted = (
  type: string,
  label: string,
  event: string,
  action: (value?: any) => void,
  more: object = {},
): MenuEntry => ({
  type,
  label,
  action(value) {
    analyticsHelper(event, 'smart_table');
    action(value);
  },
  ...more,
});

/** Where the page may not copy, the host does. */
export function copyTable(view: EditorView, pos: number): void {
  view.dispatch(selectTable(view.state.tr, view.state.doc.resolve(pos)));
  view.focus();
  let isCopied = false;
  try {
    isCopied = document.execCommand('copy');
  } catch {}
  if (!isCopied) HostNotifier.send('copy');
}

export function showSmartTableMoreMenu(view: EditorView, pos: number, x: number, y: number): void {
  const { textAlign, verticalAlign } = view.state.doc.nodeAt(pos)?.attrs ?? {};
  const aligned = (
    rows: readonly (readonly [string, string])[],
    current: string,
    apply: (view: EditorView, pos: number, value: string) => void,
  ) =>
    rows.map(([label, value]) =>
      counted('item', label, 'cell_alignment_more', () => apply(view, pos, value), {
        value: current === value,
      }),
    );
  open(x, y, [
    counted('item', 'Distribute Columns Evenly', 'distribute_columns_evenly', () =>
      tableWidthModes.distribute(view, pos),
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
    counted('item', 'Copy Table', 'duplicate_table', () => copyTable(view, pos)),
    counted('item', 'Delete Table', 'delete_table_from_more', () => tableWidthModes.deleteTable(view, pos)),
  ]);
}

function cellItems(view: EditorView, summary: AlignmentSummary, isColumn: boolean): MenuEntry[] {
  const run = (command: CommandModule, value?: unknown) => (picked?: unknown) =>
    runTableMenuCommand(view, command, value, picked);
  const item = (label: string, event: string, command: CommandModule, value?: unknown, more?: object) =>
    counted('item', label, event, run(command, value), more);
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
  const background = isColumn ? summary.bgcolor || defaultHeadBackground : summary.bgcolor;
  return [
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
}

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** The menu of a column head; what belongs to the head itself comes first. */
export function showSmartTableColumnMenu(
  view: EditorView,
  { clientX, clientY }: Point,
  leading: readonly MenuEntry[],
): void {
  open(clientX, clientY, [...leading, ...cellItems(view, selectedCellsAlignment(view), true)]);
}

export function showSmartTableCellMenu(view: EditorView, x: number, y: number, trigger?: Element): void {
  if (view.editable) open(x, y, cellItems(view, selectedCellsAlignment(view), false), trigger);
}

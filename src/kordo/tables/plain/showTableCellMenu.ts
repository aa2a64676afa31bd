/*
 * Builds the menu for a table cell and decides which of its entries apply to the current
 * selection. On a mobile client no menu is made: the same flags go to the host, together with the
 * cell's background and alignment. Elsewhere the entries are put together and dispatched to the
 * store, and a pick runs its command through the runner got for this view. Merging is judged from
 * the selection here, while the caller passes in whether columns can be distributed.
 */
import type { Node } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { MenuEntry } from '../../../common/ui/menu/menuTypes';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { colorToHex } from '../../base/looks/colourConversion';
import { createMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { lendCells } from '../../base/tables/LentCells';
import { findAnyCell, findAnyTable } from '../../base/tables/tableFinders';
import { cellRectAt } from '../../base/tables/tableSelection';
import { plainTable } from '../commands/plainTableCommands';
import { commandsOfCellMenu } from '../shared/commandsOfCellMenu';

const isSpanning = (cell: Node | null | undefined) =>
  !!cell && (cell.attrs.colspan > 1 || cell.attrs.rowspan > 1);

/** What can be done to the selected cells. */
function mergeFlags({ state: { selection } }: EditorView) {
  // A caret or a text selection counts for one cell at most, so there is nothing to merge. Outside
  // of any cell the second flag is the empty result of the search and not false, hence the !! at
  // the menu entry.
  if (!(selection instanceof CellSelection)) {
    const cell = findAnyCell(selection.$anchor);
    return { isMergeable: false, isUnmergeable: cell && isSpanning(cell.node) };
  }
  let hasSpans = false;
  selection.forEachCell(cell => {
    hasSpans ||= isSpanning(cell);
  });
  // A lone cell is both anchor and head: with a colspan of 2 it gives isMergeable false and
  // isUnmergeable true. Two neighbours without spans give the reverse.
  return { isMergeable: selection.$anchorCell.pos !== selection.$headCell.pos, isUnmergeable: hasSpans };
}

const backgroundOf = ({ attrs }: Node): string => {
  const colour: string = attrs.backgroundColor || '#ffffff';
  // Only rgb( is converted; hex values, names and rgba( pass unchanged.
  return colour.startsWith('rgb(') ? colorToHex(colour) : colour;
};

/** The selected cells begin in more than one column. */
export function canDistribute(selection: Selection): boolean {
  const table = findAnyTable(selection.$from);
  if (!table || !(selection instanceof CellSelection)) return false;
  // A set, since cells below each other share their left edge: three cells of column 1 leave {1},
  // so false, while cells in columns 0 and 1 leave {0, 1}, so true. A wide cell counts once, by
  // where it begins.
  const starts = new Set<number>();
  selection.forEachCell((_cell, pos) => starts.add(cellRectAt(table, pos).left));
  return starts.size > 1;
}

/** The app's menu runs its commands later. If others delete the cell until then, a caret would be in the next one. */
function lendCellOfCaret({ state: { doc, selection, tr }, dispatch }: EditorView): void {
  // Cells that are selected already need no lending and stay as they are.
  const cell = selection instanceof CellSelection ? null : findAnyCell(selection.$from);
  if (cell) dispatch(lendCells(tr.setSelection(CellSelection.create(doc, cell.pos)), selection));
}

export function showTableCellMenu(
  view: EditorView,
  cell: Node,
  x: number,
  y: number,
  isDistributable = false,
): void {
  const { isMergeable, isUnmergeable } = mergeFlags(view);
  const { verticalAlign } = cell.attrs;
  if (platform.getIsMobileClient()) {
    lendCellOfCaret(view);
    const flags = { isMergeable, isUnmergeable, isDistributable };
    HostNotifier.send('editTableCellStyle', {
      ...flags,
      background: backgroundOf(cell),
      valign: verticalAlign ?? null,
    });
    return;
  }
  const { runCommand, isGone } = commandsOfCellMenu(view);
  const item = (
    label: string,
    command: CommandModule,
    fixed?: unknown,
    more: Partial<MenuEntry> = {},
  ): MenuEntry => ({
    type: 'item',
    label,
    action: picked => runCommand(command, fixed, picked),
    ...more,
  });
  // A cell without an alignment counts as top, so that entry is the marked one.
  const aligned = (label: string, value: string) =>
    item(label, plainTable.verticalAlign, value, { value: (verticalAlign || 'top') === value });
  const divider: MenuEntry = { type: 'divider' };
  const items: MenuEntry[] = [
    {
      type: 'colorpicker',
      label: 'Cell Background',
      // White is no colour, to the command only in capitals.
      action: (colour: string) => runCommand(plainTable.colour, colour === '#ffffff' ? '#FFFFFF' : colour),
      value: cell.attrs.backgroundColor || '#ffffff',
      tableType: 'table',
    } as MenuEntry,
    divider,
    item('Set To Note Width', plainTable.fitNote),
    item('Set To Window Width', plainTable.matchTableWindowWidth),
    item('Distribute Columns Evenly', plainTable.equalColumns, undefined, { enabled: isDistributable }),
    {
      type: 'submenu',
      label: 'Cell Alignment',
      items: [
        aligned('Align content to top', 'top'),
        aligned('Align content to middle', 'middle'),
        aligned('Align content to bottom', 'bottom'),
      ],
    },
    divider,
    item('Merge Cells', plainTable.merge, true, { enabled: isMergeable }),
    item('Unmerge Cells', plainTable.merge, false, { enabled: !!isUnmergeable }),
    divider,
    item('Delete Selected Column(s)', plainTable.deleteColumn),
    item('Delete Selected Row(s)', plainTable.deleteRow),
    item('Delete Table', plainTable.deleteTable),
  ];
  // A press at 100, 200 places the menu at 101, 194.
  dispatchToStore(createMenu({ xPosition: x + 1, yPosition: y - 6, items, isGone }));
}

/*
 * Opens the menu of the active cell beside an anchor element and turns the chosen entry into an
 * editor command. The cell's style, the selected cells and the caret's range are read when the
 * menu opens, and decide which values are shown and which entries are enabled. Each action puts
 * the selection back before it runs its command.
 */
import { parseColour, toHex } from '../../../common/colour/parseColour';
import type { MenuEntry } from '../../../common/ui/menu/menuTypes';
import { windowRect } from '../../base/dom/zoom';
import type { Editor } from '../../base/editor/Editor';
import { selectRange } from '../../base/range/rangePoints';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { showMenu } from '../../base/store/uiHelpers';
import { mergeable, unmergeable } from '../model/mergeCells';
import { exists, getCells, getColumnIndexes, parkCaret } from '../selection/cellSelection';
import { getActiveCell } from './activeTable';

const divider: MenuEntry = { type: 'divider' };

/** The menu of a cell, or of all that are selected. */
export function presentTableContextMenu(anchor: Element | null, editor: Editor): void {
  const cell = getActiveCell();
  if (!anchor || !cell) return;
  // The clone keeps the caret's place from the moment of opening, even if the editor's range
  // changes while the menu is up.
  const range = editor.getRange()?.cloneRange();
  const darkmodeEnabled = isDarkmodeEnabled();
  const cells = exists() ? getCells() : [cell];
  // With several cells selected, the colour and alignment shown are still those of the active
  // cell.
  const { verticalAlign, backgroundColor } = cell.style;
  const colour = parseColour(backgroundColor);
  // Whether cells are selected is asked again when an entry is chosen. A value from the menu, such
  // as a picked colour, wins over the preset one; because ?? passes over just null and undefined,
  // the preset false of Unmerge Cells still reaches the command.
  const run = (command: string, value?: unknown) => (chosen?: unknown) => {
    if (exists()) parkCaret();
    else if (range) selectRange(range);
    editor.execCommand(command, chosen ?? value, undefined, true);
    editor.lentSelection.lend();
  };
  const item = (label: string, command: string, value?: unknown, more?: Partial<MenuEntry>): MenuEntry => ({
    type: 'item',
    label,
    action: run(command, value),
    ...more,
  });
  // A cell without an inline vertical alignment counts as top, so that entry is the one shown as
  // set.
  const align = (name: string) =>
    item(`Align content to ${name}`, 'tableverticalalign', name, {
      value: (verticalAlign || 'top') === name,
    });
  const { right, top } = windowRect(anchor);
  showMenu({
    xPosition: right + 1,
    yPosition: top - 6,
    darkmodeEnabled,
    items: [
      {
        type: 'colorpicker',
        label: 'Cell Background',
        value: colour ? toHex(colour).toLowerCase() : darkmodeEnabled ? '#333333' : '#ffffff',
        action: run('tablecellcolor'),
      },
      divider,
      item('Match Note Width', 'tablefitnote'),
      item('Distribute Columns Evenly', 'tableequalcol', undefined, {
        enabled: getColumnIndexes().length > 1,
      }),
      { type: 'submenu', label: 'Cell Alignment', items: ['top', 'middle', 'bottom'].map(align) },
      divider,
      item('Merge Cells', 'mergecells', true, { enabled: mergeable(cells) }),
      item('Unmerge Cells', 'mergecells', false, { enabled: unmergeable(cells) }),
      divider,
      item('Delete Selected Column(s)', 'deletetablecol'),
      item('Delete Selected Row(s)', 'deletetablerow'),
      item('Delete Table', 'deletetable'),
    ],
  });
}

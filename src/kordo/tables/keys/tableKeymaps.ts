import type { Command } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { throttledKey } from '../../base/commands/throttledKey';
import { isInOneTextblock } from '../../base/document/places';
import { drawnBy } from '../../base/editor/frameworkInternals';
import { editorStore } from '../../base/store/editorStore';
import { findSmartTable } from '../../base/tables/tableFinders';
import { cellDepth, goToAdjacentCell } from './goToAdjacentCell';

const go =
  (direction: 1 | -1): Command =>
  (state, dispatch, view) =>
    goToAdjacentCell(direction, state, dispatch, view);

/** In front of the keys of lists, which know only plain tables. */
const inSmartTable =
  (command: Command): Command =>
  (state, dispatch, view) =>
    findSmartTable(state.selection.$from) !== null && command(state, dispatch, view);

/** Cells of plain tables. */
export const tableCellKeymap = (): Record<string, Command> => ({ Tab: go(1), 'Shift-Tab': go(-1) });

/** Only text goes on in a new line; other cells may answer the key. */
const enter: Command = ({ selection }, _dispatch, view) => {
  const { $from } = selection;
  const depth = cellDepth($from);
  const areCells = selection instanceof CellSelection;
  if (!(areCells || isInOneTextblock(selection)) || !depth || !findSmartTable($from)) return false;
  const cell = view?.nodeDOM($from.before(depth));
  const type = $from.node(depth).attrs.typeInfo?.type;
  const isText = !type || type === 'text';
  // Who has picked a value in a phone's sheet and presses the key means that: opened anew, the sheet would forget it.
  const isPicking = editorStore.getState().mobileContainer.menus.state === 'on';
  // A cell is selected after its value was picked on a phone. Several have no picker.
  if (cell instanceof Element && !isPicking && !(areCells && selection.ranges.length > 1)) {
    // A picker would close again if its cell were still on its way into sight.
    if (!isText) cell.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
    drawnBy<{ _onEnter?(): void }>(cell)?.spec?._onEnter?.();
  }
  return !isText;
};

/** Cells of smart tables. */
export const smartTableKeymap = (): Record<string, Command> => ({
  Tab: inSmartTable(go(1)),
  'Shift-Tab': inSmartTable(go(-1)),
  Enter: throttledKey(enter),
  'Shift-Enter': throttledKey(enter),
  'Mod-Enter': throttledKey(enter),
});

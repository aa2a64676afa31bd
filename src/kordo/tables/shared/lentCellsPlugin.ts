import { Plugin } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { LentCells, leaveLentCells, lendCells } from '../../base/tables/LentCells';

/** Keys that only hold others, those for the menu, and all shortcuts but that for a selection of all (A, in any alphabet). */
const concernsCells = ({ key, keyCode, ctrlKey, metaKey }: KeyboardEvent) =>
  /^(?:Shift|Control|Alt|Meta|CapsLock|ContextMenu|F10)$/.test(key) ||
  ((ctrlKey || metaKey) && key.length === 1 && keyCode !== 65);

/** Whatever key writes, deletes or leads on begins where one was: before any rule for it. */
export const lentCellsPlugin = (): Plugin =>
  new Plugin({
    props: {
      handleDOMEvents: {
        keydown(view, event) {
          if (!(view.state.selection instanceof LentCells)) return false;
          // The handle of a column or row, whose menu was closed, still has the focus.
          if ((event.target as Element).matches('[role=button]')) view.focus();
          if (!concernsCells(event) && view.hasFocus()) leaveLentCells(view);
          return false;
        },
        // Who drags cells, if only back to their place, and writes on doesn't mean to replace them.
        dragend(view) {
          const { selection, tr } = view.state;
          if (selection instanceof CellSelection) view.dispatch(lendCells(tr));
          return false;
        },
      },
    },
  });

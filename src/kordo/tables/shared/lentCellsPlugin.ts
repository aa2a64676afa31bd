import { Plugin, type Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { platform } from '../../base/config/platform';
import { LentCells, leaveLentCells, lendCells } from '../../base/tables/LentCells';
import { domCellAt } from './domCells';

/** Keys that only hold others, those for the menu, and all shortcuts but that for a selection of all (A, in any alphabet). */
const concernsCells = ({ key, keyCode, ctrlKey, metaKey }: KeyboardEvent) =>
  /^(?:Shift|Control|Alt|Meta|CapsLock|ContextMenu|F10)$/.test(key) ||
  ((ctrlKey || metaKey) && key.length === 1 && keyCode !== 65);

/** Whatever key writes, deletes or leads on begins where one was: before any rule for it. */
export function lentCellsPlugin(): Plugin {
  let dragged: Selection | undefined;
  return new Plugin({
    props: {
      handleDOMEvents: {
        keydown(view, event) {
          if (!(view.state.selection instanceof LentCells)) return false;
          // The handle of a column or row, whose menu was closed, still has the focus.
          if ((event.target as Element).matches('[role=button]')) view.focus();
          if (!concernsCells(event) && view.hasFocus()) leaveLentCells(view);
          return false;
        },
        // From cells that only a menu has selected the mouse selects: dragged along, they would replace others. Of a
        // double tap, which opens such a menu, the browser tells later.
        mousedown(view, { target, button, detail, shiftKey, ctrlKey, metaKey }) {
          const isPlain = !(button || shiftKey || ctrlKey || metaKey || platform.getIsMobileClient());
          if (isPlain && detail < 2 && !dragged?.eq(view.state.selection) && domCellAt(view, target))
            leaveLentCells(view);
          return false;
        },
        // Who drags cells, if only back to their place, and writes on doesn't mean to replace them.
        dragend(view) {
          const { selection, tr } = view.state;
          if (selection instanceof CellSelection) view.dispatch(lendCells(tr));
          dragged = view.state.selection;
          return false;
        },
      },
    },
  });
}

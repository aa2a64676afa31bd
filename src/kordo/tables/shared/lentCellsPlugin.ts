import { Plugin } from 'prosemirror-state';
import { inputMethodKey } from '../../../common/dom/inputMethod';
import { LentCells, leaveLentCells } from '../../base/tables/LentCells';

/** Backspace, Enter and the keys of a phone or an input method write, too: before any rule for them. */
export const lentCellsPlugin = (): Plugin =>
  new Plugin({
    props: {
      handleDOMEvents: {
        keydown(view, { key, keyCode, target }) {
          if (!(view.state.selection instanceof LentCells)) return false;
          // The handle of a column or row, whose menu was closed, still has the focus.
          if ((target as Element).matches('[role=button]')) view.focus();
          const writes = keyCode === inputMethodKey || /^(?:Backspace|Enter)$/.test(key);
          if (writes && view.hasFocus()) leaveLentCells(view);
          return false;
        },
      },
    },
  });

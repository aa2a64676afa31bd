import { redo, undo } from 'prosemirror-history';
import { type EditorState, Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { textBeside } from '../document/places';
import { changedRanges } from '../document/selectionRanges';
import { pluginKeys } from '../editor/pluginKeys';
import { lendCells } from '../tables/LentCells';
import { isStoredAlike } from '../vqml/vqmlWriter';
import { leaveLentSelection } from '../writer/lendSelection';

export type HistoryDirection = 'undo' | 'redo';

/**
 * Who has been elsewhere before going back finds the caret behind what a redo brings back. Behind whole lines that would
 * be in the next one: one goes on in theirs.
 */
function goOnInside(tr: Transaction): Transaction {
  const { from = 0, to = 0 } = changedRanges(tr).at(-1) ?? {};
  const $end = tr.doc.resolve(to);
  if (from === to || $end.parent.isTextblock || !tr.selection.eq(Selection.near($end))) return tr;
  const last = textBeside($end, -1);
  return last && last.from > from && last.$from.parent.content.size ? tr.setSelection(last) : tr;
}

/**
 * Goes back or on by one step that shows: one that ends where it began is passed over. Of a shared note each writer
 * has a history of his own. `prepare` may give the history another order before each step.
 */
export function stepNote(
  view: EditorView,
  direction: HistoryDirection,
  prepare = (state: EditorState) => state,
): boolean {
  if (direction === 'undo' && view.someProp('onUndo', handle => handle(view))) return true;
  const shared = pluginKeys.yUndo.getState(view.state)?.undoManager;
  const run = direction === 'undo' ? undo : redo;
  if (shared ? shared[`${direction}Stack`].length : run(view.state)) leaveLentSelection();
  // A note that has become a shared one at this moment isn't bound yet. A step changes the shared document, not the view.
  if (shared)
    return view.editable && !!pluginKeys.ySync.getState(view.state)?.binding && !!shared[direction]();
  for (;;) {
    const { state } = view;
    // Cells that come back are selected, and nobody has chosen them now: the next letter leaves them their text.
    const dispatch = (tr: Transaction) =>
      view.dispatch(lendCells(direction === 'redo' ? goOnInside(tr) : tr));
    if (!run(prepare(state), dispatch) || view.state === state) return false;
    if (!isStoredAlike(state.doc, view.state.doc)) return true;
  }
}

import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

/**
 * Whoever writes lines anew keeps the box before the first, with its tick: nothing shows that it is selected too. The
 * line that is joined to it has none of its own. Answers whether there is such a box.
 */
export function spareBox({ state, dispatch }: EditorView): boolean {
  const { selection, doc, tr } = state;
  const { $from, $to, from, to } = selection;
  if (to <= from + 1 || $from.nodeAfter?.type.name !== 'todo') return false;
  const joinsBox = $to.parentOffset === 0 && $to.nodeAfter?.type.name === 'todo';
  dispatch(tr.setSelection(TextSelection.create(doc, from + 1, joinsBox ? to + 1 : to)));
  return true;
}

import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isInOneTextblock } from '../document/places';

/** Whoever writes a line's text anew keeps the box before it, with its tick: nothing shows that it is selected too. */
export function spareBox({ state, dispatch }: EditorView): void {
  const { selection, doc, tr } = state;
  const { $from, from, to } = selection;
  const hasText = isInOneTextblock(selection) && to > from + 1;
  if (hasText && $from.nodeAfter?.type.name === 'todo')
    dispatch(tr.setSelection(TextSelection.create(doc, from + 1, to)));
}

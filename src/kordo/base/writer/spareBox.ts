import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { deleteText, endsLine } from '../document/deleteText';
import { besideBox } from '../document/places';

/** Whoever writes a line anew keeps the box before it, with its tick. Answers whether there is such a box. */
export function spareBox({ state, dispatch }: EditorView): boolean {
  const { selection, tr } = state;
  const words = besideBox(selection);
  if (words === selection) return false;
  dispatch(tr.setSelection(words));
  return true;
}

/** For what is written over text of several lines: the same as deleting it first. Null for other selections. */
export function roomInLines({ tr, selection }: EditorState): Transaction | null {
  const marks = selection.$from.marksAcross(selection.$to);
  if (endsLine(selection.$to)) tr.setSelection(besideBox(selection));
  if (!deleteText(tr)) return null;
  tr.setSelection(besideBox(tr.selection));
  return marks ? tr.ensureMarks(marks) : tr;
}

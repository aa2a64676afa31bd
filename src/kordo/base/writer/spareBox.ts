import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { deleteText, endsLine } from '../document/deleteText';
import { besideBox } from '../document/places';

/**
 * Whoever writes lines anew keeps the box before the first, with its tick. The line that is joined to it has none of its
 * own. Answers whether there is such a box.
 */
export function spareBox({ state, dispatch }: EditorView): boolean {
  const { selection, doc, tr } = state;
  const words = besideBox(selection);
  if (words === selection) return false;
  const { $to, from, to } = words;
  const joinsBox = $to.parentOffset === 0 && $to.nodeAfter?.type.name === 'todo';
  dispatch(tr.setSelection(TextSelection.create(doc, from, joinsBox ? to + 1 : to)));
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

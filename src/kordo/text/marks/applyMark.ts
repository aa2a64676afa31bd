import type { Mark, MarkType } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';

/** Puts the mark on all selected text, or on what is typed next when nothing is selected. */
export function addMarkToSelection({ tr, selection }: EditorState, mark: Mark): Transaction {
  if (selection.empty) return tr.addStoredMark(mark);
  for (const { $from, $to } of selection.ranges) tr.addMark($from.pos, $to.pos, mark);
  return tr;
}

export function removeMarkFromSelection(
  { tr, selection }: Pick<EditorState, 'tr' | 'selection'>,
  type: MarkType,
): Transaction {
  if (selection.empty) return tr.removeStoredMark(type);
  for (const { $from, $to } of selection.ranges) tr.removeMark($from.pos, $to.pos, type);
  return tr;
}

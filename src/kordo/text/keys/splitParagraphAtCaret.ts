/*
 * Deletes the selection and splits its block there in one transaction; without a dispatch it only
 * tells whether that split is possible.
 */
import type { EditorState } from 'prosemirror-state';
import { canSplit } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type { Dispatch } from '../../base/commands/commandModule';
import { newBlockId } from '../../base/views/blockId';
import { dispatchSplit, marksToCarry } from './splitAndTell';

/** Splits the text block at the caret. Behind a heading goes on plain text. */
export function splitParagraphAtCaret(
  view: EditorView | undefined,
  state: EditorState,
  dispatch: Dispatch | undefined,
  keepMarks = false,
): boolean {
  const { selection, schema } = state;
  const tr = state.tr.deleteSelection();
  const { $from } = tr.selection;
  const { parent, pos } = $from;
  // Compares places from before the deletion. In a heading "Title", a caret behind "Ti" gives
  // false, and both halves stay headings.
  const goesOn = selection.to === selection.$to.end();
  const { type, attrs } = goesOn && parent.type.name === 'h' ? schema.nodes.p.create() : parent;
  // With the attributes copied from the split block, its id would otherwise stand twice.
  const next = { type, attrs: { ...attrs, ...(goesOn && { lineHeight: '' }), blockId: newBlockId() } };
  if (!canSplit(tr.doc, pos, 1, [next])) return false;
  if (!dispatch) return true;

  // Read before the split: afterwards the caret starts the new block, with no text before it to
  // take marks from.
  const marks = marksToCarry(state, tr);
  tr.split(pos, 1, [next]).setStoredMarks(keepMarks && marks.length ? marks : null);
  dispatchSplit(view, state, tr.scrollIntoView(), dispatch);
  return true;
}

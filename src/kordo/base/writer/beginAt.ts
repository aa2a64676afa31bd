import type { Node } from 'prosemirror-model';
import { type EditorState, Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isNoChange, showsShared } from '../editor/sharedMetas';
import type { BlockPlace } from '../views/blockActions';

/** The caret of a note that has just been opened: in its first text, also below a picture. */
export const openingCaret = (doc: Node): Selection =>
  Selection.findFrom(doc.resolve(0), 1, true) ?? Selection.atStart(doc);

/** Nobody has put the caret anywhere yet: it stands where no one may be looking. */
export const isUnplaced = ({ selection, doc }: EditorState): boolean => selection.eq(openingCaret(doc));

/** The first line from here on, else the last one before, for somebody who has only read so far. */
function lineFrom(view: EditorView, pos: number): Selection | null {
  const { state } = view;
  if (!view.editable || !isUnplaced(state) || view.hasFocus()) return null;
  const $pos = state.doc.resolve(pos);
  const line = Selection.findFrom($pos, 1, true) ?? Selection.findFrom($pos, -1, true);
  return line?.$from.parent === state.selection.$from.parent ? null : line;
}

/**
 * Who has only read a note so far and uses the menu of a block far down is there from now on: the next keys don't lead
 * to the note's start.
 */
export function beginAt({ view, getPos }: BlockPlace): void {
  const pos = getPos();
  const line = pos === undefined ? null : lineFrom(view, pos);
  if (line) view.dispatch(view.state.tr.setSelection(line));
}

/** A tick, a colour, a name or a size is set: nothing comes into the note, and nothing goes. */
const isSetting = (tr: Transaction): boolean =>
  tr.docChanged && !tr.selectionSet && tr.doc.content.size === tr.before.content.size;

const isWriters = (tr: Transaction): boolean =>
  tr.getMeta('addToHistory') !== false && !isNoChange(tr) && !showsShared(tr);

/** The same for what is set there, which undo would lead away from. Answers with the state that the change is for. */
export function beginAtChange(view: EditorView, tr: Transaction): EditorState {
  const { state } = view;
  if (!isSetting(tr) || !isWriters(tr) || !isUnplaced(state)) return state;
  const start = state.doc.content.findDiffStart(tr.doc.content);
  const line = start === null ? null : lineFrom(view, start);
  if (!line) return state;
  tr.setSelection(line.map(tr.doc, tr.mapping));
  return state.apply(state.tr.setSelection(line));
}

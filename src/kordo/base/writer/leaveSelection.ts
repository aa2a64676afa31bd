import { NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { textAfterBlock } from '../document/places';
import { trimSelectionRange } from '../document/selectionRanges';

/** A panel about a block of that type is closed: one writes on in the note, beside the block. */
export function goOnBeside(view: EditorView, type: string): void {
  const { selection, tr } = view.state;
  if (selection instanceof NodeSelection && selection.node.type.name === type) view.dispatch(leaveBlock(tr));
  view.focus();
}

/**
 * A handle, menu or panel is done with what it had selected: one writes on at the end of that block, of the item's own
 * line, or beside what holds no text.
 */
export function leaveBlock(tr: Transaction): Transaction {
  const { selection, doc } = tr;
  if (selection instanceof NodeSelection) {
    const text = textAfterBlock(selection);
    return text ? tr.setSelection(text) : tr;
  }
  const line = selection.empty ? null : Selection.findFrom(selection.$from, 1, true);
  return line ? tr.setSelection(TextSelection.create(doc, line.$from.end())) : tr;
}

/**
 * What was to be done with the selected text or cells is done, or can't be: one writes on behind them. That isn't the
 * next line, where a selection of whole lines ends.
 */
export function leaveText(tr: Transaction, end?: number): Transaction {
  const { selection, doc } = tr;
  if (selection instanceof NodeSelection) return tr;
  const ends = selection.ranges.map(range => trimSelectionRange(range).$to.pos);
  return tr.setSelection(Selection.findFrom(doc.resolve(end ?? Math.max(...ends)), -1, true) ?? selection);
}

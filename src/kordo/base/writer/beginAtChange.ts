import { type EditorState, Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isNoChange, showsShared } from '../editor/sharedMetas';
import { isUnplaced } from './goOnWriting';

/** A tick, a colour, a name, a size: what comes or goes takes the caret along, or is no writer's. */
const isSetting = (tr: Transaction): boolean =>
  tr.docChanged && !tr.selectionSet && tr.doc.content.size === tr.before.content.size;

const isWriters = (tr: Transaction): boolean =>
  tr.getMeta('addToHistory') !== false && !isNoChange(tr) && !showsShared(tr);

/**
 * Who has only read a note so far and sets something far down, by a block's menu or a tick, is there from now on:
 * neither the next keys nor undo lead to the note's start. Answers with the state that the change is for.
 */
export function beginAtChange(view: EditorView, tr: Transaction): EditorState {
  const { state } = view;
  if (!isSetting(tr) || !isWriters(tr) || !isUnplaced(state) || view.hasFocus()) return state;
  const start = state.doc.content.findDiffStart(tr.doc.content);
  const line = start !== null && Selection.findFrom(state.doc.resolve(start), 1, true);
  if (!line || line.$from.parent === state.selection.$from.parent) return state;
  tr.setSelection(line.map(tr.doc, tr.mapping));
  return state.apply(state.tr.setSelection(line));
}

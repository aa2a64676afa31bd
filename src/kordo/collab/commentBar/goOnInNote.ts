import { NodeSelection } from 'prosemirror-state';
import { textAfterBlock } from '../../base/document/places';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { isUnplaced } from '../../base/writer/beginAt';
import { findThread } from '../comments/scrollToThread';

/**
 * A thread is done with, and one writes on in the note: who has only read that so far does so behind what the thread is
 * about.
 */
export function goOnInNote(threadId = ''): void {
  const view = getEditorInstance()?.view;
  if (!view) return;
  const { state } = view;
  const thread = isUnplaced(state) && findThread(state.doc, threadId);
  const text = thread && textAfterBlock(NodeSelection.create(state.doc, thread.pos));
  if (text) view.dispatch(state.tr.setSelection(text));
  view.focus();
}

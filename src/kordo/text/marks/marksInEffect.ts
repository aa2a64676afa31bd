import type { Mark } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';

/** The marks that text typed at the caret would get. */
export function marksInEffect(state: EditorState): readonly Mark[] {
  return state.storedMarks ?? state.selection.$from.marks();
}

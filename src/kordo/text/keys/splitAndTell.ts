import type { Mark } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { Dispatch } from '../../base/commands/commandModule';

/** These belong to the text they stand on. */
const left = ['link', 'comment'];

/** The marks with which writing goes on behind the selection, once it is deleted. */
export function marksToCarry({ selection, storedMarks }: EditorState, tr: Transaction): readonly Mark[] {
  const stored = selection.empty ? storedMarks : null;
  return (stored ?? tr.selection.$from.nodeBefore?.marks ?? []).filter(
    ({ type }) => !left.includes(type.name),
  );
}

/** Dispatches the split of a block; other plugins may add to it, and hear of it. */
export function dispatchSplit(
  view: EditorView | undefined,
  state: EditorState,
  tr: Transaction,
  dispatch: Dispatch,
): void {
  view?.someProp('onParagraphEnter', add => add(view, state, tr));
  dispatch(tr);
  view?.someProp('onParagraphEnterDone', tell => tell(view, state, tr));
}

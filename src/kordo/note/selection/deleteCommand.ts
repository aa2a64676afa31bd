import {
  chainCommands,
  joinBackward,
  joinForward,
  selectNodeBackward,
  selectNodeForward,
} from 'prosemirror-commands';
import type { EditorView } from 'prosemirror-view';
import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import type { CommandCall, CommandModule } from '../../base/commands/commandModule';
import { takeInTypedText } from '../../base/editor/frameworkInternals';
import { focusChildNode } from '../../base/page/domNodes';
import { isInsideTextInput } from '../../base/page/textFields';
import { editorStore } from '../../base/store/editorStore';
import { deleteSelected } from '../../base/tables/stayInCell';

const backward = chainCommands(deleteSelected, joinBackward, selectNodeBackward);
const forward = chainCommands(deleteSelected, joinForward, selectNodeForward);

const deleteInTextField = () => runBrowserCommand('delete');

/** The page's own caret stays behind while the host moves that of a note without the focus. */
function isCaretInPage(view: EditorView): boolean {
  if (view.hasFocus()) return true;
  const { anchorNode, anchorOffset } = document.getSelection()!;
  return (
    view.dom.contains(anchorNode) && view.posAtDOM(anchorNode!, anchorOffset) === view.state.selection.head
  );
}

interface DeleteRequest {
  options?: { forward?: boolean };
}

function run({ value, state, dispatch, view }: CommandCall<DeleteRequest>): boolean {
  const isForward = value?.options?.forward === true;
  if (dispatch) {
    if (isInsideTextInput(focusChildNode(document.getSelection()))) return deleteInTextField();
    if (editorStore.getState().mathDialog.show) return false;
  }
  if ((isForward ? forward : backward)(state, dispatch, view)) return true;
  // At the edge of the note the browser would take its heading apart.
  const { empty, $from } = state.selection;
  if (empty && $from.parentOffset === (isForward ? $from.parent.content.size : 0)) return false;
  // Inside a text block the browser deletes, as at a key press: it knows what one character is.
  if (!dispatch) return false;
  if (!isCaretInPage(view)) view.focus();
  if (!runBrowserCommand(isForward ? 'forwardDelete' : 'delete')) return false;
  takeInTypedText(view);
  return true;
}

export const deleteCommand: CommandModule<DeleteRequest> = {
  usesOptions: true,
  execCommand(call) {
    try {
      return run(call);
    } catch (error) {
      if ((error as Error)?.name === 'NS_ERROR_FAILURE') return false;
      throw error;
    }
  },
  queryCommandValue: () => '',
};

import type { Extension } from '@codemirror/state';
import { EditorView as CodeView } from '@codemirror/view';

interface Internals {
  inputState: { endAndroidSelection(): void };
}

/**
 * On Android the framework leaves the page's selection alone for a second after one end of it has moved, lest it
 * stop the finger there. Whoever writes has let go: the caret has to follow the text, or the next letter replaces it.
 */
function endSelecting(view: CodeView): false {
  (view as unknown as Internals).inputState.endAndroidSelection();
  return false;
}

/** Some keyboards write without any key. */
export const endSelectingBeforeText: Extension = [
  CodeView.domEventHandlers({ keydown: (_, view) => endSelecting(view) }),
  CodeView.inputHandler.of(endSelecting),
];

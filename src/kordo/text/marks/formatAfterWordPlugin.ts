/*
 * Carries a format chosen while a word is being composed over to the moment the word is finished.
 * The plugin's view remembers stored marks set during the composition. At its end a microtask gets
 * them with the composed text, and stores them again if the caret stands right behind that word.
 */
import type { Mark } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { takeInTypedText } from '../../base/editor/frameworkInternals';

function useBehind(view: EditorView, word: string, marks: readonly Mark[]): void {
  takeInTypedText(view);
  const { selection, storedMarks, tr } = view.state;
  const { $from, empty } = selection;
  if (storedMarks || !empty || !$from.parent.isTextblock) return;
  // With the caret at offset 5 and a word of 3 letters, the text from 2 to 5 is compared. A word
  // longer than the text before the caret starts at 0 and can't match.
  const start = Math.max(0, $from.parentOffset - word.length);
  if ($from.parent.textBetween(start, $from.parentOffset, '', '\ufffc') === word)
    view.dispatch(tr.setStoredMarks(marks));
}

/** A format that is chosen while a word is being composed, on phones any word, is that of the text behind it. */
export function formatAfterWordPlugin(): Plugin {
  let isComposing = false;
  let chosen: readonly Mark[] | null = null;
  return new Plugin({
    props: {
      handleDOMEvents: {
        compositionstart() {
          isComposing = true;
          chosen = null;
        },
        compositionend(view, { data }) {
          isComposing = false;
          const marks = chosen;
          if (marks) queueMicrotask(() => useBehind(view, data, marks));
        },
      },
    },
    view: () => ({
      update({ state }, before) {
        // Stored marks that are cleared again don't undo the choice: null leaves the last one
        // standing.
        if (isComposing && state.doc === before.doc && state.storedMarks !== before.storedMarks)
          chosen = state.storedMarks ?? chosen;
      },
    }),
  });
}

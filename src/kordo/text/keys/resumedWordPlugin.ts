import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { takeInTypedText } from '../../base/editor/frameworkInternals';

/** Where the text begins that stands in the caret's line before the offset from the caret. */
function startBeforeCaret({ state }: EditorView, text: string, offset = 0): number | null {
  const { $from, from } = state.selection;
  const end = $from.parentOffset - offset;
  const start = end - text.length;
  if (!$from.parent.isTextblock || start < 0) return null;
  return $from.parent.textBetween(start, end, '', '\ufffc') === text ? from - offset - text.length : null;
}

/**
 * Where a command draws the line anew while a word is composed (a list, a heading), the web view lets go of the word,
 * but the input method may not: it goes on with the whole of it, beside the letters that are there.
 */
export function resumedWordPlugin(): Plugin {
  /** As far as the word that is being composed has come. */
  let word = '';
  /** What the web view has let go of. */
  let letters = '';

  function removeLetters(view: EditorView, text: string, whole: string): void {
    takeInTypedText(view);
    const start = startBeforeCaret(view, text, whole.length);
    if (start !== null && view.editable) view.dispatch(view.state.tr.delete(start, start + text.length));
  }

  return new Plugin({
    props: {
      handleDOMEvents: {
        compositionstart(view) {
          // Else the last one has had no end.
          letters = word && startBeforeCaret(view, word) !== null ? word : '';
          word = '';
        },
        compositionupdate(_view, { data }) {
          // A new word begins with a letter; who goes on sends all of the word.
          const goesOn = data.length > letters.length && data.startsWith(letters);
          if (!word && !goesOn) letters = '';
          word = data;
        },
        compositionend(view, { data }) {
          const left = letters;
          letters = word = '';
          if (left) queueMicrotask(() => removeLetters(view, left, data));
        },
        beforeinput(_view, { inputType }) {
          // Something else is written: the word is done.
          if (!/Composition/.test(inputType)) word = '';
        },
      },
    },
  });
}

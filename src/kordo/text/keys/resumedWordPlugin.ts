import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { ResumedWord } from '../../../common/dom/ResumedWord';
import { takeInTypedText } from '../../base/editor/frameworkInternals';

/** Where the text begins that stands in the caret's line before the offset from the caret. */
function startBeforeCaret({ state }: EditorView, text: string, offset = 0): number | null {
  const { $from, from } = state.selection;
  const end = $from.parentOffset - offset;
  const start = end - text.length;
  if (!$from.parent.isTextblock || start < 0) return null;
  return $from.parent.textBetween(start, end, '', '\ufffc') === text ? from - offset - text.length : null;
}

/** A word that is composed on after a command has drawn its line anew stands there once. */
export function resumedWordPlugin(): Plugin {
  let word: ResumedWord;
  let letters = '';

  function removeLetters(view: EditorView, text: string, whole: string): void {
    takeInTypedText(view);
    const start = startBeforeCaret(view, text, whole.length);
    if (start !== null && view.editable) view.dispatch(view.state.tr.delete(start, start + text.length));
  }

  return new Plugin({
    view(view) {
      word = new ResumedWord(text => startBeforeCaret(view, text) !== null);
      return {};
    },
    props: {
      handleDOMEvents: {
        compositionstart() {
          letters = '';
          word.start();
        },
        compositionupdate(_view, { data }) {
          letters ||= word.update(data);
        },
        compositionend(view, { data }) {
          const left = letters;
          letters = '';
          word.end();
          if (left) queueMicrotask(() => removeLetters(view, left, data));
        },
        beforeinput(_view, { inputType }) {
          if (!/Composition/.test(inputType)) word.end();
        },
      },
    },
  });
}

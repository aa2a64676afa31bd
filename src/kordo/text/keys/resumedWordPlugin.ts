import { type EditorState, Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { ResumedWord } from '../../../common/dom/ResumedWord';
import { joinUndoStep } from '../../base/commands/undoSteps';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { takeInTypedText } from '../../base/editor/frameworkInternals';

interface Extent {
  from: number;
  to: number;
}

/** Where the text stands right before the caret, if it does. */
function beforeCaret({ selection: { $from } }: EditorState, text: string): Extent | null {
  const start = $from.parentOffset - text.length;
  if (!text || !$from.parent.isTextblock || start < 0) return null;
  if ($from.parent.textBetween(start, $from.parentOffset, '', '\ufffc') !== text) return null;
  return { from: $from.pos - text.length, to: $from.pos };
}

/**
 * A word that is composed on after a command has drawn its line anew, or has put something behind its letters, stands
 * there once.
 */
export function resumedWordPlugin(): Plugin {
  let word: ResumedWord;
  /** As far as it is composed. */
  let composed = '';
  /** The letters that the word may bring along once more. */
  let left: KeptRange | undefined;
  let letters = '';

  const isText = ({ state }: EditorView, { from, to }: Extent, text: string) =>
    state.doc.textBetween(from, to, '\n', '\ufffc') === text;

  function removeLetters(view: EditorView, range: KeptRange, text: string): void {
    takeInTypedText(view);
    range.drop();
    const { state } = view;
    if (!range.isGone && isText(view, range, text) && view.editable)
      view.dispatch(joinUndoStep(state.tr.delete(range.from, range.to), state));
  }

  const plugin = new Plugin<Extent | null>({
    state: {
      init: () => null,
      /** Where the composed word stands: a command may have led the caret on. */
      apply({ mapping }, place, _before, state) {
        const now = beforeCaret(state, composed);
        if (now || !place || !composed) return now;
        const from = mapping.map(place.from, 1);
        const to = mapping.map(place.to, -1);
        return from < to ? { from, to } : null;
      },
    },
    view(view) {
      word = new ResumedWord(text => {
        const place = plugin.getState(view.state);
        if (!place || !isText(view, place, text)) return false;
        left = keepRange(view, place.from, place.to);
        return true;
      });
      return {};
    },
    props: {
      handleDOMEvents: {
        compositionstart() {
          left?.drop();
          left = undefined;
          letters = '';
          composed = '';
          word.start();
        },
        compositionupdate(_view, { data }) {
          letters ||= word.update(data);
          composed = data;
        },
        compositionend(view) {
          const range = left;
          const text = letters;
          letters = '';
          composed = '';
          word.end();
          if (range && text) queueMicrotask(() => removeLetters(view, range, text));
        },
        beforeinput(_view, { inputType }) {
          if (/Composition/.test(inputType)) return;
          composed = '';
          word.end();
        },
      },
    },
  });
  return plugin;
}

import { type EditorState, Plugin } from 'prosemirror-state';
import type { Mappable } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { inputMethodKey } from '../../../common/dom/inputMethod';
import { countLetters, ResumedWord } from '../../../common/dom/ResumedWord';
import { joinUndoStep } from '../../base/commands/undoSteps';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { kindOfLine } from '../../base/document/places';
import {
  keepLettersOfWord,
  leaveComposition,
  takeInTypedText,
  unobserved,
} from '../../base/editor/frameworkInternals';
import { leaveComposedLine } from '../../base/editor/leaveComposedLine';

interface Extent {
  from: number;
  to: number;
}

const textOf = ({ doc }: EditorState, { from, to }: Extent) => doc.textBetween(from, to, '\n', '\ufffc');

/** Where the word stands that the caret is in or behind, if it does. Safari's engine selects it. */
function atCaret(state: EditorState, word: string, last = state.selection.to): Extent | null {
  const { $to } = state.selection;
  if (!word || !$to.parent.isTextblock) return null;
  for (let from = $to.pos - word.length; from <= last; from++) {
    const extent = { from, to: from + word.length };
    if (from >= $to.start() && extent.to <= $to.end() && textOf(state, extent) === word) return extent;
  }
  return null;
}

/** What is left of the parts. Something that was put between two letters parts them. */
function follow(parts: Extent[], mapping: Mappable): Extent[] {
  const left: Extent[] = [];
  for (const part of parts) {
    for (let letter = part.from; letter < part.to; letter++) {
      const from = mapping.map(letter, 1);
      const to = mapping.map(letter + 1, -1);
      const last = left.at(-1);
      if (last?.to === from) last.to = Math.max(to, from);
      else if (from < to) left.push({ from, to });
    }
  }
  return left;
}

/** The web view would go on in the word, wherever the caret is: it lets go of letters that are written anew. */
function leaveLetters(view: EditorView): void {
  leaveComposition(view);
  const text = document.getSelection()?.focusNode;
  if (!(text instanceof Text) || browserChecks.isWebKit) return;
  const { data } = text;
  unobserved(view, () => {
    text.data = '';
    text.data = data;
  });
}

/**
 * A word that is composed on, or accepted, after a command has drawn its line anew, or has put something behind or
 * between its letters, stands there once.
 */
export function resumedWordPlugin(): Plugin {
  let word: ResumedWord;
  /** As far as it is composed. */
  let composed = '';
  /** The letters that the word may bring along once more. */
  let found: KeptRange[] = [];
  /** Those that it has brought along, each time that its line was drawn anew. */
  let left: KeptRange[] = [];
  let letters = '';

  const isText = ({ state }: Pick<EditorView, 'state'>, parts: readonly Extent[], text: string) =>
    parts.map(part => textOf(state, part)).join('') === text;

  /** Whether the caret has left the word. */
  function isOutside(state: EditorState): boolean {
    const parts = plugin.getState(state) ?? [];
    const { head } = state.selection;
    return parts.length > 0 && !parts.some(({ from, to }) => from <= head && head <= to);
  }

  /** Who goes elsewhere by hand writes another word there. */
  function leave(): void {
    composed = '';
    word.end();
  }

  function removeLetters(view: EditorView): void {
    const ranges = left;
    const text = letters;
    left = [];
    letters = '';
    if (text) queueMicrotask(() => removeRanges(view, ranges, text));
  }

  function removeRanges(view: EditorView, ranges: KeptRange[], text: string): void {
    takeInTypedText(view);
    for (const range of ranges) range.drop();
    const { state } = view;
    if (ranges.some(range => range.isGone) || !isText(view, ranges, text) || !view.editable) return;
    const { tr } = state;
    for (const { from, to } of ranges.sort((a, b) => b.from - a.from)) tr.delete(from, to);
    view.dispatch(joinUndoStep(tr, state));
  }

  const plugin = new Plugin<Extent[]>({
    state: {
      init: () => [],
      /** Where the composed word stands: a command may have led the caret on, or parted the word. */
      apply({ mapping }, parts, before, state) {
        // What stands behind the caret now may be another that begins alike.
        const whole = atCaret(state, composed, state.selection.to - 1);
        if (whole) return [whole];
        const last = atCaret(before, composed);
        return composed ? follow(last ? [last] : parts, mapping) : [];
      },
    },
    view(view) {
      word = new ResumedWord(text => {
        const parts = plugin.getState(view.state) ?? [];
        if (!isText(view, parts, text)) return false;
        found = parts.map(({ from, to }) => keepRange(view, from, to));
        return true;
      });
      return {
        update({ state }, before) {
          const isMoved = state.doc === before.doc && !state.selection.eq(before.selection);
          const isGone =
            !!composed &&
            isText({ state: before }, plugin.getState(before) ?? [], composed) &&
            !plugin.getState(state)?.length;
          if (isGone || (isMoved && isOutside(state))) leave();
        },
      };
    },
    props: {
      beforeDraw(view, next) {
        if (!view.composing) return;
        if (browserChecks.isWebKit) keepLettersOfWord(view);
        if (isOutside(next)) leaveLetters(view);
        else if (kindOfLine(next.selection.$head) !== kindOfLine(view.state.selection.$head))
          leaveComposedLine(view);
      },
      handleDOMEvents: {
        compositionstart() {
          for (const range of found) range.drop();
          found = [];
          composed = '';
          word.start();
        },
        compositionupdate({ state }, { data }) {
          const known = word.update(data);
          const added = countLetters(data) - countLetters(known);
          // Where a command has led the caret on, a word that comes at once, or is shorter, is more likely a new one.
          if (known && (added === 1 || !isOutside(state))) {
            left.push(...found);
            letters += known;
            found = [];
          }
          composed = data;
        },
        compositionend(view) {
          composed = '';
          word.end();
          removeLetters(view);
        },
        keydown(_view, { keyCode, ctrlKey, metaKey }) {
          // An input method that still had the word would keep the key. A shortcut may be the command.
          if (keyCode !== inputMethodKey && !ctrlKey && !metaKey) leave();
        },
        beforeinput(view, event): boolean {
          const { inputType, data, isComposing } = event;
          if (/Composition/.test(inputType)) return false;
          const { state } = view;
          const parts = plugin.getState(state) ?? [];
          const isWord =
            !isComposing && inputType === 'insertText' && !!data && isText(view, parts, composed);
          const isThere = isWord && word.accepts(data);
          const isOther =
            isWord && !isThere && parts.length === 1 && !isOutside(state) && !!word.replacedBy(data);
          composed = '';
          word.end();
          if (!isThere && !isOther) return false;
          event.preventDefault();
          if (isOther) view.dispatch(state.tr.insertText(data, parts[0].from, parts[0].to));
          removeLetters(view);
          return true;
        },
      },
    },
  });
  return plugin;
}

import { browserChecks } from './browserChecks';
import { fieldInUse } from './fieldInUse';
import { isWindowLeft } from './isWindowLeft';

/** Where the writer is now. Returns what leads there again. */
function keepCaret(): () => void {
  const field = fieldInUse();
  if (field) {
    const { selectionStart, selectionEnd } = field;
    return () => {
      field.focus({ preventScroll: true });
      // One for numbers has no caret.
      if (selectionEnd !== null) field.setSelectionRange(selectionStart, selectionEnd);
    };
  }
  const focused = document.activeElement as HTMLElement | null;
  const selection = getSelection()!;
  const range = selection.rangeCount ? selection.getRangeAt(0).cloneRange() : null;
  return () => {
    focused?.focus({ preventScroll: true });
    selection.removeAllRanges();
    if (range) selection.addRange(range);
  };
}

/**
 * A word that is still composed when a program takes the focus has ended there. Safari's engine doesn't know: when the
 * next one begins, wherever that is, it selects the last one and writes over it. Such a word has no start of its own.
 * `textsReturn`: an undo brings back the very texts that have left the page.
 */
export function endWordsWithFocus({ textsReturn = false } = {}): void {
  if (!browserChecks.isWebKit) return;
  let isComposing = false;
  let goBack: (() => void) | undefined;
  let word: Node | null | undefined;
  const on = (type: string, listener: (event: Event) => void) =>
    document.addEventListener(type, listener, true);
  for (const type of ['compositionstart', 'compositionend'])
    on(type, () => {
      isComposing = type === 'compositionstart';
      goBack = undefined;
    });
  on('input', () => {
    // Not where one has gone on since.
    if (isComposing && !goBack) word = getSelection()?.focusNode;
  });
  on('blur', event => {
    // The engine takes the focus back to that word, too.
    if (isComposing && !isWindowLeft(event)) goBack ??= keepCaret();
  });
  const follow = () => {
    if (!goBack) return;
    goBack = keepCaret();
    // Its line has been drawn anew, as a heading: the next word would go where the last one is, and be lost.
    if (!textsReturn && word instanceof Text && !word.isConnected) word.data = '';
  };
  on('selectionchange', follow);
  // In a field that is empty, or tapped before its first letter, no selection changes. The engine's own way back to that
  // word is over by then.
  on('focus', () => setTimeout(follow));
  on('compositionupdate', () => {
    goBack?.();
    goBack = undefined;
  });
}

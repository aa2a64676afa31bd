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
  // What leaves the page with a word in it, as undo draws a line anew, would take the rest and all next words along.
  const letGo = new MutationObserver(() => {
    if (word instanceof Text && !word.isConnected) word.data = '';
  });
  const on = (type: string, listener: (event: Event) => void) =>
    document.addEventListener(type, listener, true);
  for (const type of ['compositionstart', 'compositionend'])
    on(type, () => {
      isComposing = type === 'compositionstart';
      goBack = undefined;
      if (!isComposing) letGo.disconnect();
      else if (!textsReturn) letGo.observe(document, { childList: true, subtree: true });
    });
  on('blur', event => {
    // The engine takes the focus back to that word, too.
    if (isComposing && !isWindowLeft(event)) goBack ??= keepCaret();
  });
  const follow = () => {
    if (goBack) goBack = keepCaret();
    else if (isComposing) word = getSelection()?.focusNode;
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

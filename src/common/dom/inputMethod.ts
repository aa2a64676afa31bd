import { browserChecks } from './browserChecks';

/** The code of a key that an input method or a phone's keyboard keeps to itself. */
export const inputMethodKey = 229;

/**
 * Whether a key belongs to an input method, and so to nobody else. Safari tells of the Enter that accepts a
 * word, and of the Escape that gives one up, only after the word has ended: then the key code alone says it.
 */
export const isInputMethodKey = ({ isComposing, keyCode }: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>) =>
  isComposing || keyCode === inputMethodKey;

/**
 * Before a text leaves the page: Safari's engine goes on composing in a word that has gone, and takes the next
 * words there too. It lets go of one that has no letters.
 */
export function letGoOfWord(field: Node): void {
  const text = document.getSelection()?.focusNode;
  if (text instanceof Text && field.contains(text)) text.data = '';
}

/**
 * Before other text takes the place of one in which a word is composed: Safari's engine would write the rest of it,
 * and the next words, over the new letters. Its input method lets go only once the writer comes back by hand.
 */
export function leaveWord(field: HTMLElement): void {
  if (!browserChecks.isWebKit) return;
  letGoOfWord(field);
  document.getSelection()?.removeAllRanges();
  field.blur();
}

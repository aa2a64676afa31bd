/**
 * Whether a key belongs to an input method, and so to nobody else. Safari tells of the Enter that accepts a
 * word, and of the Escape that gives one up, only after the word has ended: then the key code alone says it.
 */
export const isInputMethodKey = ({ isComposing, keyCode }: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>) =>
  isComposing || keyCode === 229;

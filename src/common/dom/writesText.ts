import { inputMethodKey } from './inputMethod';

type Key = Pick<KeyboardEvent, 'key' | 'keyCode' | 'ctrlKey' | 'metaKey' | 'altKey'>;

/**
 * Whether a key writes or deletes, and isn't for the button or menu that has the focus: a blank presses that. With Alt a
 * key is no shortcut, as some keyboards type their letters so.
 */
export const writesText = ({ key, keyCode, ctrlKey, metaKey, altKey }: Key): boolean =>
  (altKey || !(ctrlKey || metaKey)) && (/^(?:\S|Backspace|Delete)$/u.test(key) || keyCode === inputMethodKey);

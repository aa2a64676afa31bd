/** The key of a shortcut, in lower case. Keyboards for other alphabets share only the codes of the letters. */
export const shortcutKey = ({ key, keyCode }: Pick<KeyboardEvent, 'key' | 'keyCode'>): string =>
  (key.length === 1 && key > '~' ? String.fromCharCode(keyCode) : key).toLowerCase();

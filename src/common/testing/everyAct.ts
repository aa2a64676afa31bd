/**
 * Offers functions that build a new DOM event at each call, so a test can repeat an act without
 * what an earlier dispatch left on the object, such as `defaultPrevented`. Clipboard and drop
 * events carry the same new text, plain and as HTML.
 */
const clipboard = () => {
  const data = new DataTransfer();
  data.setData('text/plain', 'new');
  data.setData('text/html', '<p>new</p>');
  return data;
};
const usual = { bubbles: true, cancelable: true };
/**
 * `usual` is spread last, so `keys` can add modifiers but can't switch off bubbling or cancelling.
 */
const press =
  (key: string, keyCode: number, keys = {}) =>
  () =>
    new KeyboardEvent('keydown', { key, keyCode, ...keys, ...usual });

/** What a person can do to a part of the page: presses, keys, text that is typed, pasted or dropped. */
export const everyAct: (() => Event)[] = [
  ...['pointerdown', 'pointerup'].map(type => () => new PointerEvent(type, usual)),
  ...['mousedown', 'mouseup', 'click', 'dblclick'].map(type => () => new MouseEvent(type, usual)),
  press('Enter', 13),
  press(' ', 32),
  press('Backspace', 8),
  press('Delete', 46),
  press('Tab', 9),
  press('b', 66, { ctrlKey: true }),
  () => new InputEvent('beforeinput', { inputType: 'insertText', data: 'x', ...usual }),
  () => new Event('change', usual),
  ...['copy', 'cut', 'paste'].map(
    type => () => new ClipboardEvent(type, { clipboardData: clipboard(), ...usual }),
  ),
  () => new DragEvent('drop', { dataTransfer: clipboard(), ...usual }),
];

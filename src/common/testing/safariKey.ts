/**
 * Sends the key that has ended an input method's word as Safari does: after the word's end, and only its code
 * still tells whose it was. Answers whether it was left alone. A test of a built page hands this function over.
 */
export const sendSafariKey = (target: Element, key: string, more: KeyboardEventInit = {}): boolean =>
  target.dispatchEvent(
    new KeyboardEvent('keydown', { key, keyCode: 229, bubbles: true, cancelable: true, ...more }),
  );

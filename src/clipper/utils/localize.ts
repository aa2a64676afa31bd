/*
 * Walks an element and its descendants and replaces texts by the host's messages; a missing
 * message gives an empty text, which leaves what was there.
 */
import { clipperWindow } from '../page/clipperWindow';

export const message = (key: string): string => clipperWindow.Browser?.i18n?.getMessage(key) ?? '';

const written = new Set(['text', 'textarea', 'button', 'submit', 'search']);
const leftAlone = new Set(['checkbox', 'password', 'hidden', 'radio']);

/** Puts the messages named by the attributes of a page of the clipper's own into it. */
export function localize(element: Element): void {
  const key = element.getAttribute('message');
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
    if (written.has(element.type)) {
      const placeholder = element.getAttribute('placeholder');
      if (placeholder !== null) element.placeholder = message(placeholder) || placeholder;
      if (key !== null) element.value = message(key) || element.value;
    } else if (!leftAlone.has(element.type)) {
      // Types in neither set, such as "date", stop the walk with an error; what came before them
      // is already changed.
      throw new Error('We need to localize the value of input elements.');
    }
  } else if (key !== null) {
    const text = message(key);
    // The message is parsed as markup, so the loop below also visits the elements it brings in.
    if (text) element.innerHTML = text;
  }
  if (element instanceof HTMLElement && element.title)
    element.title = message(element.title) || element.title;
  for (const child of element.children) localize(child);
}

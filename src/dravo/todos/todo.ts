import { transparentImage } from '../base/dom/transparentImage';
import { setStyle } from '../base/styles/styleText';

export const allTodos = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('.vq-todo'),
];

/**
 * Only the exact text "true" counts: a missing attribute, or a bare `checked` as HTML allows,
 * reads as unchecked.
 */
export const isChecked = (checkbox: Element): boolean => checkbox.getAttribute('checked') === 'true';

export function setChecked(checkbox: Element, checked: boolean): void {
  checkbox.setAttribute('checked', String(checked));
  checkbox.setAttribute('aria-checked', String(checked));
}

/** A check box as it stands in the text: the style sheet draws it. */
export function createTodo(checked = false): HTMLImageElement {
  const checkbox = document.createElement('img');
  checkbox.className = 'vq-todo';
  checkbox.src = transparentImage;
  checkbox.setAttribute('role', 'checkbox');
  if (checked) setChecked(checkbox, true);
  return checkbox;
}

export const toggle = (checkbox: Element): void => setChecked(checkbox, !isChecked(checkbox));

export const decorate = (stored: Element): void => stored.replaceWith(createTodo(isChecked(stored)));

export function undecorate(checkbox: HTMLElement): void {
  const stored = checkbox.ownerDocument.createElement('vq-todo');
  stored.setAttribute('checked', String(isChecked(checkbox)));
  checkbox.replaceWith(stored);
}

export const allClipboardTodos = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('[data-vq-todo], span[style*="--vq-todo"]'),
];

/**
 * The text must match exactly: `[]`, or `[x]` with a space after it, gives an unchecked box.
 */
export const convertTodoInClipboard = (element: Element): HTMLElement =>
  createTodo(element.textContent === '[x]');

export function convertTodoToClipboardElement(checkbox: HTMLElement): HTMLElement {
  const written = checkbox.ownerDocument.createElement('span');
  written.textContent = isChecked(checkbox) ? '[x]' : '[]';
  setStyle(written, '-vq-todo', true);
  return written;
}

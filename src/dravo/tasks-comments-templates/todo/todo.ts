/*
 * Defines the check box of the editor and its conversions to the stored, clipboard and client
 * forms. In the text a box is an image whose checked attribute holds the state. Each conversion
 * reads that state and builds a new element in place of the old one, so attributes of the editor's
 * box don't leak into the output.
 */
import type { Client } from '../../base/editor/env';
import { setStyle } from '../../base/styles/styleText';

const transparentImage = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
const windowsImage = 'vq-resource://database/check';

export const isTodo = (node: Node | null): node is HTMLElement =>
  node instanceof Element && node.matches('.vq-todo, .-vq-todo');

export const allTodos = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('.vq-todo'),
];

/**
 * The value counts, not the presence of the attribute: setChecked writes "false" for an unchecked
 * box, and a new box has no attribute at all.
 */
export const isChecked = (checkbox: Element): boolean => checkbox.getAttribute('checked') === 'true';

export const setChecked = (checkbox: Element, checked: boolean): void =>
  checkbox.setAttribute('checked', String(checked));

/** A check box as it stands in the text: the style sheet draws it. */
export function createTodo(checked = false): HTMLImageElement {
  const checkbox = document.createElement('img');
  checkbox.className = 'vq-todo';
  checkbox.src = transparentImage;
  if (checked) setChecked(checkbox, true);
  return checkbox;
}

/**
 * The stored element is created in the box's own document, and its state is written out even when
 * it is unchecked.
 */
export function undecorate(checkbox: HTMLElement): void {
  const stored = checkbox.ownerDocument.createElement('vq-todo');
  setChecked(stored, isChecked(checkbox));
  checkbox.replaceWith(stored);
}

export const allClipboardTodos = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('[data-vq-todo], span[style*="--vq-todo"]'),
];

/**
 * Exactly "[x]" is checked; "[]" and any other text give an unchecked box.
 */
export const convertTodoInClipboard = (element: Element): HTMLElement =>
  createTodo(element.textContent === '[x]');

export function convertTodoToClipboardElement(checkbox: HTMLElement): HTMLElement {
  const written = checkbox.ownerDocument.createElement('span');
  written.textContent = isChecked(checkbox) ? '[x]' : '[]';
  setStyle(written, '-vq-todo', true);
  return written;
}

/**
 * What convert writes must be found again by selector and understood by isChecked, or a box is
 * lost on its way through the client.
 */
interface ClientForm {
  selector: string;
  isChecked(element: Element): boolean;
  convert(checkbox: HTMLElement): void;
}

function replaceByImage(checkbox: HTMLElement, attributes: Record<string, string>): void {
  const image = checkbox.ownerDocument.createElement('img');
  for (const [name, value] of Object.entries(attributes)) image.setAttribute(name, value);
  checkbox.replaceWith(image);
}

/** Check boxes in the HTML of the clients that have a form of their own. */
export const clientForms: Partial<Record<Client, ClientForm>> = {
  mac: {
    selector: 'img.vq-todo',
    isChecked: element => element.classList.contains('vq-todo-checked'),
    convert: checkbox =>
      replaceByImage(checkbox, { class: isChecked(checkbox) ? 'vq-todo vq-todo-checked' : 'vq-todo' }),
  },
  win: {
    selector: `img[src^="${windowsImage}"]`,
    // Takes a 1 or 3 after optional zeros: "check1:0" and "check03:0" are checked, "check0:0" and
    // "check11:0" are not.
    isChecked: element => /database\/check0*[13]:\d/.test(element.getAttribute('src') ?? ''),
    convert: checkbox => replaceByImage(checkbox, { src: `${windowsImage}${isChecked(checkbox) ? 1 : 0}:0` }),
  },
};

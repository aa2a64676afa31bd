import { typeInField } from '../../../common/dom/typeInField';
import { hasAncestorElement, isElementNode } from './domNodes';

export type TextField = HTMLInputElement | HTMLTextAreaElement;

const isTextField = (element: Element): element is TextField =>
  ['INPUT', 'TEXTAREA'].includes(element.tagName);

/** The page has plain fields beside the note: its title, or the name of an audio mark. */
export function isInsideTextInput(node: Node | null): boolean {
  return hasAncestorElement(node, isTextField, ['BODY', 'VQ-NOTE'], true);
}

export function findTextInput(node: Node | null | undefined): TextField | null {
  const element = isElementNode(node) ? node : node?.parentElement;
  if (!element) return null;
  return isTextField(element) ? element : element.querySelector<TextField>('input, textarea');
}

export function isCaretAtInputEnd({ selectionStart, selectionEnd, value }: TextField): boolean {
  return selectionStart === value.length && selectionEnd === value.length;
}

/** A field can report a selection from before its value became shorter. */
function selectionOf(field: TextField, staleStart: number): [start: number, end: number] {
  const { length } = field.value;
  const valid = (offset: number | null, fallback: number) =>
    offset !== null && offset >= 0 && offset <= length ? offset : fallback;
  return [valid(field.selectionStart, staleStart), valid(field.selectionEnd, length)];
}

/** In the shape of a copy from the note. A pass phrase doesn't leave its field, as in every browser. */
export function copyFromTextInput(field: TextField | null): {
  resources: never[];
  html: string;
  plain: string;
} {
  const plain = field?.value && field.type !== 'password' ? field.value.slice(...selectionOf(field, 0)) : '';
  return { resources: [], html: '', plain };
}

/** Sets the value past the watch that components keep on the element's own property. */
function setValue(field: TextField, value: string): void {
  const fieldClass = field.tagName === 'TEXTAREA' ? HTMLTextAreaElement : HTMLInputElement;
  Object.getOwnPropertyDescriptor(fieldClass.prototype, 'value')?.set?.call(field, value);
}

/** Replaces the selected text as typing would: the component around the field notices, and undo takes it back. */
export function insertIntoTextInput(field: TextField | null, text: unknown): true | null {
  if (!field || typeof text !== 'string') return null;
  const [start, end] = selectionOf(field, field.value.length);
  const { value, ownerDocument: page } = field;
  if (page.activeElement === field && (text || start < end)) {
    field.setSelectionRange(start, end);
    typeInField(field, text);
  }
  if (field.value === value) {
    setValue(field, value.slice(0, start) + text + value.slice(end));
    field.setSelectionRange(start + text.length, start + text.length);
  }
  field.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}

export function deleteTextInputSelection(field: TextField | null): true | null {
  return insertIntoTextInput(field, '');
}

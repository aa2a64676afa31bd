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

/** In the shape of a copy from the note. */
export function copyFromTextInput(field: TextField | null): {
  resources: never[];
  html: string;
  plain: string;
} {
  const plain = field?.value ? field.value.slice(...selectionOf(field, 0)) : '';
  return { resources: [], html: '', plain };
}

/** Replaces the selected text as typing would, so that the component around the field notices. */
export function insertIntoTextInput(field: TextField | null, text: unknown): true | null {
  if (!field || typeof text !== 'string') return null;
  const [start, end] = selectionOf(field, field.value.length);
  const value = field.value.slice(0, start) + text + field.value.slice(end);
  // Components watch the element's own `value` property; the class's setter goes past the watch.
  const fieldClass = field.tagName === 'TEXTAREA' ? HTMLTextAreaElement : HTMLInputElement;
  Object.getOwnPropertyDescriptor(fieldClass.prototype, 'value')?.set?.call(field, value);
  field.setSelectionRange(start + text.length, start + text.length);
  field.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}

export function deleteTextInputSelection(field: TextField | null): true | null {
  return insertIntoTextInput(field, '');
}

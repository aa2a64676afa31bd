/*
 * Carries out paste, copy and cut for a text field of the page that has the focus, through the
 * document's own editing commands.
 */
import { parseInert } from '../../../common/dom/inertDocument';

interface ClipboardEntry {
  type: string;
  value: string;
}

export interface PasteValue {
  values?: ClipboardEntry[];
}

/** Types the clipboard's text into the field that has the focus. */
export function pasteIntoField(value?: PasteValue): boolean {
  const textOf = (type: string) => value?.values?.find(entry => entry.type === type)?.value;
  if (!value?.values) return false;
  // Plain text wins, even when empty; HTML is reduced to its text.
  const text = textOf('text/plain') ?? parseInert(textOf('text/html') ?? '').textContent;
  document.execCommand('insertText', false, text ?? '');
  return true;
}

export function takeSelectedText(andDelete: boolean) {
  // The text is read before the deletion empties the selection.
  const answer = { resources: [], plain: String(document.getSelection()) };
  if (andDelete) document.execCommand('delete');
  return answer;
}

/**
 * Inputs and text areas have a select method.
 */
export const isFieldFocused = (): boolean => 'select' in (document.activeElement ?? {});

import { runBrowserCommand } from './runBrowserCommand';

/**
 * Puts a text in the place of what is selected in the field that one is in, as a key would. After each line that the
 * browser writes it lays out the page, for seconds where there are many: all but the last come at once.
 */
export function typeInField(field: HTMLInputElement | HTMLTextAreaElement, text: string): boolean {
  const { tagName, readOnly, selectionStart, selectionEnd, ownerDocument, maxLength, textLength } =
    field as HTMLTextAreaElement;
  // The browser cuts what is too long.
  const isFree =
    tagName === 'TEXTAREA' && !readOnly && (maxLength < 0 || textLength + text.length <= maxLength);
  const last = isFree ? text.lastIndexOf('\n', text.length - 2) + 1 : 0;
  if (last) field.setRangeText(text.slice(0, last), selectionStart, selectionEnd, 'end');
  return runBrowserCommand(text ? 'insertText' : 'delete', text.slice(last), ownerDocument);
}

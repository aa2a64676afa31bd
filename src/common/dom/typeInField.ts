import { runBrowserCommand } from './runBrowserCommand';

/**
 * Puts a text in the place of what is selected in the field that one is in, as a key would. After each line that the
 * browser writes it lays out the page, for seconds where there are many: all but the last come at once.
 */
export function typeInField(field: HTMLInputElement | HTMLTextAreaElement, given: string): boolean {
  // A field ends its lines so. By the length of the text as it came, the caret would go too far.
  const text = given.replace(/\r\n?/g, '\n');
  const { tagName, readOnly, selectionStart, selectionEnd, ownerDocument, maxLength, textLength } =
    field as HTMLTextAreaElement;
  // The browser cuts what is too long.
  const isFree =
    tagName === 'TEXTAREA' && !readOnly && (maxLength < 0 || textLength + text.length <= maxLength);
  const last = isFree ? text.slice(0, -1).lastIndexOf('\n') + 1 : 0;
  if (last) field.setRangeText(text.slice(0, last), selectionStart, selectionEnd, 'end');
  return runBrowserCommand(text ? 'insertText' : 'delete', text.slice(last), ownerDocument);
}

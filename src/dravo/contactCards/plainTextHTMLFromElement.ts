import { escapeMarkup } from '../../common/text/escapeMarkup';
import { plainText } from '../base/dom/plainText';

/** What the element says, as markup without any formatting. */
export function plainTextHTMLFromElement(element: HTMLElement, isMultiline = false): string {
  const text = plainText(element).trim();
  if (!isMultiline) return escapeMarkup(text.replace(/\r?\n/g, ' '));
  return text
    .split('\n')
    .map(line => `<div>${line.trim() ? escapeMarkup(line) : '<br>'}</div>`)
    .join('');
}

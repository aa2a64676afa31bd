import { parseInert } from '../../../common/dom/inertDocument';

/** Earlier clients stored names with character references. What looks like markup stays text. */
export function decodeHTMLEntities(text: string): string {
  if (!text.includes('&')) return text;
  return parseInert(text.replaceAll('<', '&lt;').replaceAll('>', '&gt;')).textContent ?? '';
}

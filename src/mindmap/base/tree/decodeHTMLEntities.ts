import { parseInert } from '../../../common/dom/inertDocument';

/**
 * Earlier clients stored names with character references. What looks like markup stays text, and so does
 * what only a browser's leniency would take for a reference, as in "?a=1&copy=2".
 */
export function decodeHTMLEntities(text: string): string {
  return text.replace(/&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/gi, reference => {
    const read = parseInert(reference).textContent ?? '';
    // Of "&copyright;" a browser reads the beginning.
    return read.length > 1 && read.endsWith(';') ? reference : read;
  });
}

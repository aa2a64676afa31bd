import { escapeMarkup } from '../../common/text/escapeMarkup';
import { plainText } from '../base/dom/plainText';

const asMarkup = (text: string, isMultiline: boolean) =>
  isMultiline
    ? text
        .split('\n')
        .map(line => `<div>${line.trim() ? escapeMarkup(line) : '<br>'}</div>`)
        .join('')
    : escapeMarkup(text.replace(/\r?\n/g, ' '));

/** What the element says, as markup without any formatting. */
export const plainTextHTMLFromElement = (element: HTMLElement, isMultiline = false): string =>
  asMarkup(plainText(element).trim(), isMultiline);

/** The same while somebody writes there: the blank before the next word, and the next line, are there already. */
export const unfinishedHTMLFromElement = (element: HTMLElement, isMultiline = false): string =>
  asMarkup(plainText(element).replace(/^ | (?= |$)/gm, '\u00a0'), isMultiline);

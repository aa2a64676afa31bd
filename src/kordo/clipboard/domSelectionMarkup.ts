/*
 * Turns a page selection's first range into HTML that keeps its meaning when parsed alone, by
 * putting back the table, list or inline parents that cloning the range's contents leaves out.
 */
import { inertDocument } from '../../common/dom/inertDocument';

const wrappers: [first: RegExp, before: string, after: string][] = [
  [/^\s*<td\b/i, '<table><tbody><tr>', '</tr></tbody></table>'],
  [/^\s*<tr\b/i, '<table><tbody>', '</tbody></table>'],
  [/^\s*<tbody\b/i, '<table>', '</table>'],
];

/** The HTML of the page's own selection, so that it stands alone. */
export function domSelectionMarkup(selection: Selection | null): string {
  if (!selection?.rangeCount) return '';
  const range = selection.getRangeAt(0);
  const holder = inertDocument.createElement('div');
  holder.append(range.cloneContents());
  let markup = holder.innerHTML;
  const { commonAncestorContainer: container } = range;
  const around = container instanceof Element ? container : container.parentElement;
  // Words followed by tags get a shallow copy of the element around them, attributes included;
  // plain words without a tag stay bare. A collapsed range yields that element empty.
  if (!markup.startsWith('<') && (range.collapsed || markup.includes('<')) && around) {
    const copy = inertDocument.importNode(around, false);
    copy.innerHTML = markup;
    markup = copy.outerHTML;
  }
  const wrapper = wrappers.find(([first]) => first.test(markup));
  if (wrapper) return wrapper[1] + markup + wrapper[2];
  if (!/^\s*<li\b/i.test(markup)) return markup;
  const tag = around?.closest('ol, ul')?.nodeName === 'OL' ? 'OL' : 'UL';
  return `<${tag}>${markup}</${tag}>`;
}

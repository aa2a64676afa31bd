import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { cleanForeignMarkup } from '../../../common/trust/cleanMarkup';
import { cleanStyle } from '../../../common/trust/noteStyles';

const shown = new Map<string, string>();

/** What our own editors write without formats of their own: nothing in it needs cleaning. */
const plainMarkup =
  /^(?:[^<&]|&(?:amp|lt|gt|quot|nbsp|#39);|<\/?(?:p|h[123]|ul|ol|li|strong|em|s|u|br|blockquote)>|<(?:p|h[123]|li) style='margin: 0;'>)*$/;

/**
 * A node's rich text as the drawing may show it: formats and nothing that runs, loads or leaves its
 * place. Links look like links but lead nowhere, since a tap selects the node.
 */
export function displayMarkup(html: string): string {
  if (plainMarkup.test(html)) return html;
  const known = shown.get(html);
  if (known !== undefined) return known;
  const holder = inertDocument.createElement('div');
  holder.append(cleanForeignMarkup(html));
  for (const picture of holder.querySelectorAll('img')) picture.remove();
  for (const element of holder.querySelectorAll('*')) {
    const style = cleanStyle(element.getAttribute('style') ?? '', { level: 'text', loads: false });
    for (const name of element.getAttributeNames()) element.removeAttribute(name);
    if (style) element.setAttribute('style', style);
  }
  if (shown.size > 5000) shown.clear();
  shown.set(html, holder.innerHTML);
  return holder.innerHTML;
}

/** The opacity that the text's paragraphs carry: it dims the whole node. */
export function opacityOf(html: string | undefined): string | undefined {
  if (!html?.includes('opacity')) return;
  const blocks = parseInert(html).querySelectorAll<HTMLElement>('p, h1, h2, h3, li');
  return [...blocks].map(block => block.style.opacity).find(Boolean);
}

import DOMPurify from 'dompurify';
import { parseInert } from '../../../common/dom/inertDocument';

const shown = new Map<string, string>();

const options = {
  ALLOWED_TAGS: [
    ...['p', 'h1', 'h2', 'h3', 'ul', 'ol', 'li', 'blockquote', 'div', 'br'],
    ...['span', 'strong', 'b', 'em', 'i', 's', 'u', 'a', 'font', 'sub', 'sup'],
  ],
  ALLOWED_ATTR: ['style'],
  RETURN_DOM_FRAGMENT: true as const,
};
const styles = new Set([
  ...['color', 'background-color', 'font-size', 'font-weight', 'font-style', 'text-align', 'line-height'],
  ...['letter-spacing', 'text-decoration', 'text-decoration-line'],
]);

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
  const holder = document.createElement('div');
  holder.append(DOMPurify.sanitize(html, options) ?? '');
  for (const element of holder.querySelectorAll<HTMLElement>('[style]'))
    for (const property of [...element.style])
      if (!styles.has(property) || element.style.getPropertyValue(property).includes('url('))
        element.style.removeProperty(property);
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

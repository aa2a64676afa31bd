import { computedStyleOf, isElement, matches, parentNode } from '../page/dom';

const bullet = /^[•●○◦∙·▪■‣▸►›»*–—-]$/;

/**
 * Whether the words are only the bullet or number that the page draws in place of the list's own. A note's lists have
 * these always: the page's would stand beside them.
 */
export function isSignOfItem(words: string, item: Element): boolean {
  const list = parentNode(item);
  if (!isElement(list) || !matches(item, 'ul > li, ol > li')) return false;
  const { display, listStyleType } = computedStyleOf(item);
  if (display === 'list-item' && listStyleType !== 'none') return false;
  const sign = words.trim();
  if (bullet.test(sign)) return true;
  const items = Array.from(list.children).filter(child => matches(child, 'li'));
  const number = ((list as HTMLOListElement).start ?? 1) + items.indexOf(item);
  return matches(list, 'ol') && /^\d+[.):]?$/.test(sign) && Number.parseInt(sign, 10) === number;
}

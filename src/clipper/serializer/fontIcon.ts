import { closest, computedStyleOf, textContent } from '../page/dom';

/**
 * Icon fonts draw a sign for a name, such as "expand_more", or for a letter that only they have. A note has no such font;
 * the name "check" says something where nothing else stands in a table's cell.
 */
export function isFontIcon(element: Element): boolean {
  if (element.firstElementChild) return false;
  const name = textContent(element)?.trim() ?? '';
  if (/^[\ue000-\uf8ff]+$/.test(name)) return true;
  if (!/^[a-z][a-z\d_]*$/.test(name)) return false;
  if (!/^[^,]*\b(?:icons|symbols)\b/i.test(computedStyleOf(element).fontFamily)) return false;
  const cell = closest(element, 'td');
  return !cell || textContent(cell)?.trim() !== name;
}

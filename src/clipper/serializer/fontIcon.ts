import { computedStyleOf, textContent } from '../page/dom';

/** Icon fonts draw a sign for a name, such as "expand_more", or for a letter that only they have. A note has no such font. */
export function isFontIcon(element: Element): boolean {
  if (element.firstElementChild) return false;
  const name = textContent(element)?.trim() ?? '';
  if (/^[\ue000-\uf8ff]+$/.test(name)) return true;
  return (
    /^[a-z][a-z\d_]*$/.test(name) && /^[^,]*\b(?:icons|symbols)\b/i.test(computedStyleOf(element).fontFamily)
  );
}

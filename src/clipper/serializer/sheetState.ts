import { documentOf, getAttribute, isElement, queryFirst, windowOf } from '../page/dom';

export const mediaMatch = (media: string, document: Document): boolean =>
  !media || windowOf(document).matchMedia(media).matches;

/**
 * Views list an alternate sheet like any other, and don't tell whether it is the chosen one. A page that has
 * chosen one has switched the others off.
 */
export function isSwitchedOff({ disabled, ownerNode: owner }: CSSStyleSheet): boolean {
  if (disabled) return true;
  if (!isElement(owner) || !/\balternate\b/i.test(getAttribute(owner, 'rel') ?? '')) return false;
  return !queryFirst(documentOf(owner), 'link[rel~="stylesheet" i][title][disabled]');
}

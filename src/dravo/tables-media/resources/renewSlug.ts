import { createUid } from './slugs';

/** Names that a person's selection, and not the file, gives the element. */
const stays = ['vq-media-selected'];

const isTile = (slug: Element) => slug.matches('.vq-media-rendered');

/**
 * Shows the new state of a resource. A tile stays the same element: only its picture changes. True:
 * there was something new.
 */
export function renewSlug(slug: HTMLElement, fresh: HTMLElement): boolean {
  fresh.dataset.reference ||= createUid();
  for (const name of stays) if (slug.classList.contains(name)) fresh.classList.add(name);
  if (fresh.outerHTML === slug.outerHTML) return false;
  if (!isTile(slug) || !isTile(fresh)) {
    slug.replaceWith(fresh);
    return true;
  }
  for (const name of slug.getAttributeNames()) if (!fresh.hasAttribute(name)) slug.removeAttribute(name);
  for (const { name, value } of fresh.attributes)
    if (slug.getAttribute(name) !== value) slug.setAttribute(name, value);
  return true;
}

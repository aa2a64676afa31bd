import type { Editor } from '../../base/editor/Editor';
import type { ResourceDict } from '../../base/editor/EditorContext';
import { getStyle, removeStyle } from '../../base/styles/styleText';
import { dictFromElement, isPdf } from './resource';
import { convertMediaToSlug, mediaFromSlug, present } from './slugs';

/** Names that a person's selection or a failed load, and not the file, gives the element. */
const stays = ['vq-media-selected', 'vq-media-missing'];

function copyAttributes(from: Element, to: Element): void {
  for (const name of to.getAttributeNames()) if (!from.hasAttribute(name)) to.removeAttribute(name);
  for (const { name, value } of from.attributes)
    if (to.getAttribute(name) !== value) to.setAttribute(name, value);
}

/** The stored form with what the host changes in it. Null takes a size away. */
function changedMedia(slug: HTMLElement, { style, width, height, hidden }: ResourceDict): Element {
  const media = mediaFromSlug(slug);
  // The old height went with the old width.
  if (width !== undefined && String(width) !== media.getAttribute('width')) media.removeAttribute('height');
  for (const [name, value] of Object.entries({ style, width, height }))
    if (value) media.setAttribute(name, String(value));
    else if (value !== undefined) media.removeAttribute(name);
  if (hidden === false && getStyle(media, 'display') === 'none') removeStyle(media, 'display');
  return media;
}

/**
 * Shows a resource anew from its stored form, its record and the changes. A picture or a tile stays the
 * same element, so that the selection stays too. Gives the slug, or null where nothing was new.
 */
export function refreshSlug(
  slug: HTMLElement,
  editor: Editor,
  changes: ResourceDict = {},
): HTMLElement | null {
  const isImg = slug.matches('img');
  const known = {
    ...dictFromElement(slug),
    // On the element these are the page's own.
    width: null,
    height: null,
    attachment: isImg && isPdf(slug),
    elementId: slug.id.startsWith('vq-media:') ? null : slug.id || null,
  };
  const fresh = convertMediaToSlug(changedMedia(slug, changes), { ...present(known), ...changes }, editor);
  for (const name of stays) if (slug.classList.contains(name)) fresh.classList.add(name);
  if (fresh.isEqualNode(slug)) return null;
  if (isImg && fresh.matches('img')) {
    copyAttributes(fresh, slug);
    return slug;
  }
  editor.realtime?.switchAssociation(slug, fresh);
  // In this order who writes behind it stays there, and a selection keeps it.
  slug.before(fresh);
  slug.remove();
  return fresh;
}

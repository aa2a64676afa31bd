/*
 * Shows and hands on a note's files without regard to a special host, and lends its methods to the
 * other variants, which spread it and replace some. A pasted picture counts only when a record has
 * its address or hash, so the search and the later lookup share dictFromClipboardElement. On the
 * way out a slug loses its data attributes, save a few by which it can be found again.
 */
import type { ResourceDict } from '../../../base/editor/EditorContext';
import { createImageSlug } from '../../images/imageSlug';
import { render } from '../../tiles/compactTile';
import { isShownEverywhere } from '../mimeRules';
import { STATES } from '../states';
import type { ResourceVariant } from './ResourceVariant';

/** Pictures that stand for something else than a picture of the note. */
const otherPictures = '.vq-todo, .vq-crypt, .vq-richlink';

export const pastedPictures = (root: ParentNode): Element[] =>
  [...root.querySelectorAll('img')].filter(
    image =>
      image.hasAttribute('data-url') ||
      (!image.matches(otherPictures) && !image.getAttribute('src')?.startsWith('data:')),
  );

/**
 * The names are a copied list, so removing attributes during the walk skips none.
 */
export function removeDataAttributes(element: Element): void {
  for (const name of element.getAttributeNames()) if (name.startsWith('data-')) element.removeAttribute(name);
}

const kept = ['data-url', 'data-hash', 'data-type', 'data-filename'];

export const generic: ResourceVariant = {
  isImage: isShownEverywhere,
  findResourcesInClientHtml: () => [],
  findResourcesInClipboardHtml: (root, context) =>
    pastedPictures(root).filter(element => generic.dictFromClipboardElement(element, context)),
  createSlug(props, editor) {
    // No state counts as loaded; an image still marked as loading gets a tile.
    const isReady = !props.state || props.state === STATES.LOADED;
    if (isReady && isShownEverywhere(props.type ?? '')) return createImageSlug(props, editor);
    return render(props, editor);
  },
  dictFromElement: () => ({}),
  dictFromClipboardElement(element, { resources }): ResourceDict | undefined {
    if (!element.matches('img, object')) return undefined;
    const [url, src] = ['data-url', 'src'].map(name => element.getAttribute(name));
    // Empty addresses are passed over, or they would fit a record whose url is empty.
    return Object.values(resources).find(
      dict => (url && url === dict.url) || (src && (src === dict.hash || src === dict.url)),
    );
  },
  formatForExport: markup => markup,
  convertSlugToClientElement(slug) {
    // Read before the stripping, which takes these names too.
    const values = kept.map(name => slug.getAttribute(name));
    removeDataAttributes(slug);
    for (const [at, name] of kept.entries()) if (values[at]) slug.setAttribute(name, values[at]!);
    return slug;
  },
  applyPDFStyles: () => {},
  toggleObjectsInRange: () => false,
  fixSlugInTableDimensions: () => false,
};

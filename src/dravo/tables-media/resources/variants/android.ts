/*
 * Adapts the generic variant to Android: types that are shown everywhere become image slugs, and
 * other files become a drawn touch tile. Client elements carry src and hash attributes, and the
 * hash lets a pasted element find its resource again.
 */
import { createImageSlug } from '../../images/imageSlug';
import { drawTouchTile } from '../../tiles/drawTile';
import { isShownEverywhere } from '../mimeRules';
import { createTile, generic, pastedPictures } from './generic';
import type { ResourceVariant } from './ResourceVariant';

export const android: ResourceVariant = {
  ...generic,
  findResourcesInClipboardHtml: root => [
    ...pastedPictures(root),
    ...root.querySelectorAll('object.vq-media'),
  ],
  createSlug(props, editor) {
    if (isShownEverywhere(props.type ?? '')) return createImageSlug(props, editor);
    const tile = createTile(props, drawTouchTile(props, editor));
    tile.classList.add('vq-touch-tile');
    return tile;
  },
  dictFromClipboardElement(element, context) {
    // The generic lookup goes first. The hash attribute helps only when that finds nothing, and a
    // hash the context doesn't know gives undefined.
    const hash = element.matches('img, object') && element.getAttribute('hash');
    return generic.dictFromClipboardElement(element, context) ?? (hash ? context.resources[hash] : undefined);
  },
  convertSlugToClientElement(slug) {
    // Both are read before the generic conversion, so they hold whatever it does to the data
    // attributes. Its return value isn't used: the slug itself is the client element.
    const { url, hash } = slug.dataset;
    generic.convertSlugToClientElement(slug);
    if (url) slug.setAttribute('src', url);
    if (hash) slug.setAttribute('hash', hash);
    return slug;
  },
  fitsColumn: 'wider',
};

/*
 * Builds on the generic variant and lets a file go out and come back by a plain hash attribute,
 * which is written on the slug for the client's HTML and read again when no address of a pasted
 * element fits a record.
 */
import { fitColumnIfNeeded } from '../../../tables/model/columnWidths';
import { createImageSlug } from '../../images/imageSlug';
import { renderForTouch } from '../../tiles/touchTile';
import { isShownEverywhere } from '../mimeRules';
import { fitColumnOf } from './fitColumnOf';
import { generic, pastedPictures } from './generic';
import type { ResourceVariant } from './ResourceVariant';

export const android: ResourceVariant = {
  ...generic,
  findResourcesInClipboardHtml: root => [
    ...pastedPictures(root),
    ...root.querySelectorAll('object.vq-media'),
  ],
  createSlug: (props, editor) =>
    isShownEverywhere(props.type ?? '') ? createImageSlug(props, editor) : renderForTouch(props, editor),
  dictFromClipboardElement(element, context) {
    const hash = element.matches('img, object') && element.getAttribute('hash');
    return generic.dictFromClipboardElement(element, context) ?? (hash ? context.resources[hash] : undefined);
  },
  convertSlugToClientElement(slug) {
    const { url, hash } = slug.dataset;
    // This changes the slug in place and gives back the same element, so its result can be
    // dropped.
    generic.convertSlugToClientElement(slug);
    if (url) slug.setAttribute('src', url);
    if (hash) slug.setAttribute('hash', hash);
    return slug;
  },
  fixSlugInTableDimensions: slug => fitColumnOf(slug, fitColumnIfNeeded),
  fitsDrawnTiles: true,
};

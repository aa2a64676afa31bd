/*
 * Builds on the generic variant for a client whose pasted pictures carry the key of their record
 * in src, and whose own HTML gets the slug with the file's address as src.
 */
import { EditorLogger } from '../../../base/log/editorLog';
import { createImageSlug } from '../../images/imageSlug';
import { render } from '../../tiles/compactTile';
import { isShownWithScans } from '../mimeRules';
import { generic, pastedPictures, removeDataAttributes } from './generic';
import type { ResourceVariant } from './ResourceVariant';

const log = new EditorLogger('dravo.util.resource.ios');

export const ios: ResourceVariant = {
  ...generic,
  isImage: isShownWithScans,
  findResourcesInClipboardHtml: pastedPictures,
  createSlug: (props, editor) =>
    isShownWithScans(props.type ?? '') ? createImageSlug(props, editor) : render(props, editor),
  dictFromClipboardElement(element, { resources }) {
    if (element.matches('img')) return resources[element.getAttribute('src') ?? ''];
    log.severe('ios resource from clipboard is not an img');
    log.info(`ios.dictFromClipboardElement received ${element.tagName}`);
  },
  convertSlugToClientElement(slug) {
    // Null makes convertSlugToClientElement in slugs.ts take the slug out, except for the
    // clipboard, where the slug itself is kept.
    if (slug.matches('.vq-media-rendered')) return null;
    // Taken first, since the stripping removes data-url as well.
    const { url } = slug.dataset;
    removeDataAttributes(slug);
    if (url) slug.setAttribute('src', url);
    return slug;
  },
};

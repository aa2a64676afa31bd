/*
 * Shows a PDF as an embedded object unless it is an attachment, and other files as pictures.
 * createSlug chooses the form; dictFromElement reads address, type, size and file name back from
 * attributes or param children. It finds no hash, so in a paste only a record with the same src
 * can give one. toggleObjectsInRange works in two calls: the first hands out clones, the second
 * takes them to put the objects back.
 */
import { isElementNode } from '../../../base/dom/nodeKinds';
import type { ResourceDict } from '../../../base/editor/EditorContext';
import { containerElement } from '../../../base/range/rangePoints';
import { createImageSlug } from '../../images/imageSlug';
import { isPdfType, isShownEverywhere } from '../mimeRules';
import type { ResourceProps } from '../ResourceProps';
import { generic, pastedPictures, removeDataAttributes } from './generic';
import type { ResourceVariant } from './ResourceVariant';

const protectedLinks = 'vq-resource://database/pprotect:';

/** Pictures of check boxes are no resources. */
const findResources = (root: ParentNode): Element[] => [
  ...root.querySelectorAll('object'),
  ...pastedPictures(root).filter(
    image =>
      !/\/check/i.test((image as HTMLImageElement).src) &&
      (image.hasAttribute('data-url') || !image.getAttribute('src')?.startsWith(protectedLinks)),
  ),
];

/**
 * Only null and undefined are left out; 0 and an empty string are written.
 */
function setPresent(element: Element, values: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(values))
    if (value !== undefined && value !== null) element.setAttribute(name, String(value));
}

function createObject({ url, type, filename, width, height, state }: ResourceProps): HTMLElement {
  const object = document.createElement('object');
  const param = document.createElement('param');
  // Written even when empty; dictFromElement then goes on to data-filename.
  setPresent(param, { name: 'filename', value: filename ?? '' });
  setPresent(object, { data: url, type, width, height, 'data-state': state });
  object.append(param);
  return object;
}

function createFilePicture({ url, type, filename, width, height, state }: ResourceProps): HTMLElement {
  const picture = document.createElement('img');
  picture.className = 'vq-media vq-media-file';
  setPresent(picture, { src: url, type, width, height, 'data-type': type });
  // convertMediaToSlug leaves a data-width that is already there, so the size given here is the
  // one that mediaFromSlug later reads.
  setPresent(picture, { 'data-filename': filename, 'data-width': width, 'data-height': height });
  if (state) picture.dataset.state = state;
  return picture;
}

function dictFromElement(element: Element): ResourceDict {
  const [type, data, style, width, height] = ['type', 'data', 'style', 'width', 'height'].map(name =>
    element.getAttribute(name),
  );
  // The scope keeps to the element's own children, so the params of a nested object don't count.
  const param = (name: string) =>
    element.querySelector(`:scope > param[name="${name}"]`)?.getAttribute('value');
  const filename = param('filename') || element.getAttribute('data-filename');
  const link = data || param('data');
  const isPicture = element.matches('img');
  // A link with neither word is passed over for src, which an object lacks, so its url is then
  // undefined. The height is dropped for a type shown everywhere. A PDF that stands as an img is
  // marked as an attachment, so that createSlug makes a picture of it again and not an object.
  return {
    url: link && /devevuz|vq-resource/.test(link) ? link : (element as HTMLImageElement).src,
    mime: type || (isPicture ? 'image/unknown' : undefined),
    ...(style && { style }),
    ...(width && { width }),
    ...(height && !isShownEverywhere(type ?? '') && { height }),
    ...(filename && { filename }),
    ...(isPicture && isPdfType(type ?? '') && { attachment: true }),
  };
}

const identity = ['data-reference', 'data-filename', 'data-url'];

function toggleObjectsInRange(range: Range, saved: Element[] = []): Element[] | false {
  const container = range.collapsed ? range.startContainer : containerElement(range);
  if (!isElementNode(container)) return false;
  const objects = [...container.querySelectorAll('object')];
  // An empty list counts as none, and the caller's own array is filled.
  if (!saved.length) {
    saved.push(...objects.map(object => object.cloneNode(true) as Element));
    return saved;
  }
  for (const object of objects) {
    // An attribute missing on both sides counts as equal, since both give null. An object without
    // a match stays.
    const copy = saved.find(each =>
      identity.every(name => each.getAttribute(name) === object.getAttribute(name)),
    );
    if (copy) object.replaceWith(copy);
  }
  return false;
}

export const win: ResourceVariant = {
  ...generic,
  findResourcesInClientHtml: findResources,
  findResourcesInClipboardHtml: findResources,
  createSlug(props, editor) {
    const type = props.type ?? '';
    if (isShownEverywhere(type)) return createImageSlug(props, editor);
    return isPdfType(type) && !props.attachment ? createObject(props) : createFilePicture(props);
  },
  dictFromElement,
  dictFromClipboardElement(element, { resources }) {
    const src = element.getAttribute('src');
    const stored = src && Object.values(resources).find(({ url }) => url === src);
    // The record wins over the element here. Without one the element's own values remain, so the
    // answer is never undefined.
    return { ...dictFromElement(element), ...(stored || {}) };
  },
  convertSlugToClientElement(slug) {
    removeDataAttributes(slug);
    return slug;
  },
  toggleObjectsInRange,
  applyPDFStyles(slug) {
    // The picture of an attachment shows no pages.
    if (slug.matches('object') && window.innerHeight > 0) slug.style.height = `${window.innerHeight}px`;
  },
};

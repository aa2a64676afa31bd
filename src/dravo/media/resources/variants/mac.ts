/*
 * Lets a file's identity travel in an element's id, which stays when the data attributes are
 * stripped for the client's HTML. createSlug composes that id from type and hash, and
 * dictFromElement takes it apart again, for client HTML and pastes alike. A paste then joins the
 * result with the stored record, which is looked up under the hash. Columns that hold files are
 * fitted only in a WKWebView.
 */
import type { ResourceDict } from '../../../base/editor/EditorContext';
import { fitColumnContent } from '../../../tables/model/columnWidths';
import { createImageSlug } from '../../images/imageSlug';
import { renderByMac } from '../../tiles/wideTile';
import { isPdfType, isShownWithScans } from '../mimeRules';
import type { ResourceProps } from '../ResourceProps';
import { STATES } from '../states';
import { fitColumnOf } from './fitColumnOf';
import { generic, pastedPictures, removeDataAttributes } from './generic';
import type { ResourceVariant } from './ResourceVariant';

/** The host serves a note's files under links of its own. */
const hostLinks = 'corvantacid';

/**
 * A PDF with the hash abc gives vq-media:application/pdf:abc:none:none. dictFromElement reads the
 * second and third parts, so these must keep their places.
 */
const getElementId = ({ type, hash }: ResourceProps) => `vq-media:${type}:${hash}:none:none`;

function createEmbed({ url, type, hash, width, height }: ResourceProps): HTMLElement {
  const embed = document.createElement('embed');
  const isPdf = isPdfType(type ?? '');
  if (url) embed.setAttribute('src', url);
  embed.setAttribute('type', isPdf ? 'corvanta/x-pdf' : 'corvanta/x-attachment');
  embed.id = `vq-media:${isPdf ? 'application/pdf' : 'corvanta/x-attachment'}:${hash}`;
  for (const [name, value] of Object.entries({ width, height }))
    if (value) embed.setAttribute(name, String(value));
  return embed;
}

const findResources = (root: ParentNode): Element[] => {
  const pictures = pastedPictures(root).filter(
    image => image.hasAttribute('data-url') || image.getAttribute('src')?.startsWith(hostLinks),
  );
  const named = root.querySelectorAll('embed[id^="vq-media"], img[id^="vq-media:"]');
  // A picture with both a data-url and such an id is found twice; the set keeps it once.
  return [...new Set([...pictures, ...named])];
};

function dictFromElement(element: Element): ResourceDict | undefined {
  const [hash, type, url, width, filename] = [
    'data-hash',
    'data-type',
    'data-url',
    'width',
    'data-filename',
  ].map(name => element.getAttribute(name));
  const more = { ...(width && { width }), ...(filename && { filename }) };
  // The data attributes count only together and with a host link; otherwise the id decides.
  if (hash && type && url?.includes(hostLinks))
    return { url, mime: type, hash, elementId: getElementId({ type, hash }), ...more };
  const parts = element.id.split(':');
  if (parts.length <= 2) return undefined;
  // An img with the id vq-media::abc gives the type image/unknown and the hash abc.
  const mime = parts[1] || (element.matches('img') ? 'image/unknown' : '');
  return { url: (element as HTMLImageElement).src, mime, hash: parts[2], elementId: element.id, ...more };
}

export const mac: ResourceVariant = {
  ...generic,
  isImage: isShownWithScans,
  findResourcesInClientHtml: findResources,
  findResourcesInClipboardHtml: findResources,
  createSlug(props, editor) {
    const isComing = props.state === STATES.LOADING || props.state === STATES.MOCK;
    const isPicture = !isComing && isShownWithScans(props.type ?? '');
    const isTile = isComing || editor.config.isWKWebview;
    // In the client's HTML nothing else tells a picture, or that of a tile, from any other.
    if (isPicture || isTile) props.elementId ||= getElementId(props);
    if (isPicture) return createImageSlug(props, editor);
    const slug = isTile ? renderByMac(props, editor) : createEmbed(props);
    // An embed already has a shorter id from createEmbed; one that came with the record replaces
    // it.
    if (props.elementId) slug.id = props.elementId;
    return slug;
  },
  dictFromElement,
  dictFromClipboardElement(element, { resources }) {
    const dict = dictFromElement(element);
    // Without a record the answer is undefined, and convertClipboardElementToSlug gives up on the
    // element.
    const stored = dict && resources[dict.hash ?? ''];
    // An embedded file names only its kind of element, not its own type.
    return stored && { ...stored, ...dict, mime: stored.mime || dict.mime };
  },
  // An embed that ends without a slash gets one; where the slash is there already, the pattern
  // doesn't fit and the markup stays.
  formatForExport: markup => markup.replace(/<embed([^>]*[^/>]\s*)>/g, '<embed $1 />'),
  convertSlugToClientElement(slug) {
    removeDataAttributes(slug);
    return slug;
  },
  fixSlugInTableDimensions: (slug, { config }) => config.isWKWebview && fitColumnOf(slug, fitColumnContent),
  fixResourceInTableDimensions(editor) {
    const files = [...editor.field.querySelectorAll<HTMLElement>('vq-table .vq-media-file')];
    // Each file must have its column fitted, so this is filter and not some, which would stop at
    // the first change.
    return files.filter(slug => mac.fixSlugInTableDimensions(slug, editor)).length > 0;
  },
};

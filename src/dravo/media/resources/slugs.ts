import { cleanStyle } from '../../../common/trust/noteStyles';
import { isFollowedByContent } from '../../base/dom/emptiness';
import { isBr } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import type { EditorContext, ResourceDict } from '../../base/editor/EditorContext';
import { type ContentFormat, format } from '../../base/editor/format';
import { EditorLogger } from '../../base/log/editorLog';
import { isMetadataAttribute } from '../../base/styles/metadata';
import { removeStyle, setStyle } from '../../base/styles/styleText';
import type { ResourceProps } from './ResourceProps';
import { isImage, isPdf } from './resource';
import { variant } from './variants/variant';

const log = new EditorLogger('dravo.util.resource');

/**
 * What the stored form says beside hash and type. A slug keeps it in data attributes, apart from what
 * the page does to the element: its live style and size are never saved.
 */
const mediaAttributes =
  'style width height align alt longdesc title lang dir border hspace vspace usemap'.split(' ');

/** By this the binding of a shared note knows whose element it is. */
const hookAttribute = 'data-hook';

let uidCounter = 0;

/** The name of one occurrence: two may show the same file. */
function createUid(): string {
  const uid = `resource-${uidCounter}`;
  uidCounter += 1;
  return uid;
}

export const present = (values: object): ResourceProps =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null && value !== undefined));

function propsFromVqml(media?: Element | null): ResourceProps {
  if (!media) return {};
  const names = ['hash', 'type', ...mediaAttributes];
  return present(Object.fromEntries(names.map(name => [name, media.getAttribute(name)])));
}

export function propsFromDict(dict?: ResourceDict | null): ResourceProps {
  if (!dict) return {};
  const { mime, hidden, id: _id, action: _action, style: _style, ...others } = dict;
  return { ...present(others), hidden: hidden === true, type: mime ? String(mime).toLowerCase() : '' };
}

const dataNames: Record<string, string> = {
  reference: 'data-reference',
  hash: 'data-hash',
  type: 'data-type',
  filename: 'data-filename',
  filesize: 'data-filesize',
  thumbnailURL: 'data-thumbnail-url',
  title: 'data-title',
  url: 'data-url',
  state: 'data-state',
};

function addMetaData(slug: Element, props: ResourceProps): void {
  for (const [name, attribute] of Object.entries(dataNames))
    if (props[name] !== undefined && props[name] !== null) slug.setAttribute(attribute, String(props[name]));
  if (!props.timestamp && slug.getAttribute('data-timestamp')) return;
  props.timestamp ||= Date.now();
  slug.setAttribute('data-timestamp', String(props.timestamp));
}

function copyMetadata(from: Element, to: Element): void {
  for (const { name, value } of from.attributes) if (isMetadataAttribute(name)) to.setAttribute(name, value);
}

function mark(slug: HTMLElement, type: string | undefined): void {
  slug.classList.add('vq-media', isImage(type) ? 'vq-media-image' : 'vq-media-file');
  if (isImage(type) || !isPdf(type)) return;
  slug.classList.add('vq-media-pdf');
  variant().applyPDFStyles(slug);
}

/** A paste finds a file by its record; one that came by a command, or with the note alone, had none. */
function keepRecord(
  { hash, type, url, filename, filesize, state }: ResourceProps,
  { context }: Editor,
): void {
  if (!hash || !type) return;
  const known = present({ hash, mime: type, url, filename, filesize, state });
  context.resources[hash] = { ...context.resources[hash], ...known };
}

/** Shows a stored resource. What the host says of it counts more than what the note says. */
export function convertMediaToSlug(
  media: Element,
  dict: ResourceDict | null | undefined,
  editor: Editor,
): HTMLElement {
  if (dict?.hidden === true) setStyle(media, 'display', 'none');
  const stored = propsFromVqml(media);
  const told = present(propsFromDict(dict));
  const props: ResourceProps = {
    ...stored,
    ...told,
    // Without them the file would be lost at the next save.
    hash: told.hash || stored.hash,
    type: told.type || stored.type?.toLowerCase(),
  };
  props.reference ||= media.getAttribute('data-reference') || createUid();
  keepRecord(props, editor);
  const slug = variant().createSlug(props, editor);
  slug.setAttribute(hookAttribute, 'vq-resource');
  copyMetadata(media, slug);
  for (const name of mediaAttributes)
    if (stored[name] !== undefined && !slug.hasAttribute(`data-${name}`))
      slug.setAttribute(`data-${name}`, String(stored[name]));
  addMetaData(slug, props);
  // The clipboard, too, can say what the stored style is.
  if (props.style)
    slug.setAttribute(
      'style',
      [cleanStyle(props.style), slug.getAttribute('style')].filter(Boolean).join('; '),
    );
  media.replaceWith(slug);
  if (slug.parentNode && !isFollowedByContent(slug) && needsBreak(slug))
    slug.after(document.createElement('br'));
  mark(slug, props.type);
  return slug;
}

/** After an embedded document at a line's end the caret would find no place. */
const needsBreak = (slug: Element) => slug.matches('object, embed');

/** The stored form of a slug, or of its copy on the clipboard. */
export function mediaFromSlug(slug: Element): Element {
  const media = slug.ownerDocument.createElement('vq-media');
  for (const name of ['hash', 'type', ...mediaAttributes]) {
    const value = slug.getAttribute(`data-${name}`);
    if (value !== null) media.setAttribute(name, value);
  }
  copyMetadata(slug, media);
  return media;
}

/** Puts the stored form in the slug's place. Null for what nobody could find again. */
export function convertSlugToMedia(slug: HTMLElement): Element | null {
  if (!slug.dataset.hash || !slug.dataset.type) return null;
  const next = slug.nextSibling;
  // Stored, the caret's place would be an empty line to others.
  if (needsBreak(slug) && isBr(next) && !isFollowedByContent(next)) next.remove();
  const media = mediaFromSlug(slug);
  slug.replaceWith(media);
  return media;
}

export function createMediaFromDict({ mime, hash, style, width, height }: ResourceDict): Element {
  const media = document.createElement('vq-media');
  media.setAttribute('type', mime ?? '');
  media.setAttribute('hash', hash ?? '');
  for (const [name, value] of Object.entries({ style, width, height }))
    if (value) media.setAttribute(name, String(value));
  return media;
}

/** What the client's own HTML says of a file, which is little, and what the host has told of it. */
function dictOfClientElement(element: HTMLElement, { resources }: EditorContext): ResourceDict | undefined {
  const said = variant().dictFromElement(element);
  const addresses = ['src', 'data'].map(name => element.getAttribute(name));
  const known = Object.entries(resources);
  const found =
    known.find(([, dict]) => dict?.hash && dict.hash === said?.hash) ??
    known.find(([, dict]) => dict?.url && addresses.includes(dict.url));
  if (!found) return said;
  const [key, record] = found;
  // The host files its records under their hashes.
  return { ...said, ...present(record), hash: record.hash || said?.hash || key, reference: said?.reference };
}

/** An element of the client's own HTML becomes the slug itself. */
export function convertClientElementToSlug(element: HTMLElement, editor: Editor): void {
  const props = propsFromDict(dictOfClientElement(element, editor.context));
  props.reference ||= element.getAttribute('data-reference') || createUid();
  element.setAttribute(hookAttribute, 'vq-resource');
  const hasSize = element.hasAttribute('height') && element.hasAttribute('width');
  if (isImage(props.type) && hasSize && !editor.hasForeignSource()) element.removeAttribute('height');
  // That of the window, which the page gives an embedded document.
  if (element.matches('object')) removeStyle(element, 'height');
  for (const name of ['style', 'width'])
    if (element.hasAttribute(name)) element.setAttribute(`data-${name}`, element.getAttribute(name)!);
  addMetaData(element, props);
  keepRecord(props, editor);
  mark(element, props.type);
}

/** The hash by which the copy of a slug names its file, also in the form that a web view carries. */
const copiedHash = (element: Element) =>
  element.getAttribute('data-hash') ?? (element.matches('embed') ? element.getAttribute('hash') : null);

/** Encoded, as the newer editor stores them; a mind map that is new there isn't yet. No sign may end the declaration. */
const declareMarks = (marks: string) =>
  `--vq-marks:${(marks.includes('<') ? encodeURIComponent(marks) : marks).replace(
    /[\s;"'()[\]{}\\]/g,
    sign => `%${sign.charCodeAt(0).toString(16).padStart(2, '0')}`,
  )};`;

/** The newer editor's copy has the stored attributes under their own names. */
function mediaFromNewerCopy(copy: Element): Element {
  const media = mediaFromSlug(copy);
  const marks = copy.getAttribute('marks') ?? copy.getAttribute('style')?.match(/--vq-marks:\s*([^;]+)/)?.[1];
  if (marks) media.setAttribute('style', declareMarks(marks));
  for (const name of ['alt', 'longdesc', 'usemap', 'width'])
    if (copy.hasAttribute(name)) media.setAttribute(name, copy.getAttribute(name)!);
  return media;
}

/** The record of a slug that was copied in an editor. A host stores pasted records under names of its own. */
function dictOfCopy(element: Element, { resources }: EditorContext): ResourceDict | undefined {
  const hash = copiedHash(element);
  return hash ? Object.values(resources).find(dict => dict?.hash === hash) : undefined;
}

export function findResourcesInClipboardHtml(root: ParentNode, context: EditorContext): Element[] {
  const copies = [...root.querySelectorAll('img, embed, object')].filter(each => dictOfCopy(each, context));
  return [...new Set([...copies, ...variant().findResourcesInClipboardHtml(root, context)])];
}

export function convertClipboardElementToSlug(
  element: Element,
  context: EditorContext,
  editor: Editor,
): HTMLElement | null {
  const own = dictOfCopy(element, context);
  const dict = own ?? variant().dictFromClipboardElement(element, context);
  if (!dict) {
    log.warning('Could not find resource dictionary for resource');
    return null;
  }
  const isWhole = own && element.hasAttribute('data-type');
  const fromCopy = element.matches('.vq-media') ? mediaFromSlug : mediaFromNewerCopy;
  const media = isWhole ? fromCopy(element) : createMediaFromDict(dict);
  media.setAttribute('hash', dict.hash ?? '');
  // A slug's own width is the page's.
  const width = !isWhole && isImage(dict.mime) && element.getAttribute('width');
  if (width) media.setAttribute('width', width);
  const size = isWhole || width ? { width: null, height: null } : {};
  const attachment = dict.attachment ?? (isWhole && element.matches('img'));
  element.replaceWith(media);
  // A copy is an occurrence of its own.
  return convertMediaToSlug(
    media,
    { ...dict, ...size, attachment, reference: undefined, elementId: undefined },
    editor,
  );
}

/** What a copy keeps on every client, so that a paste finds the file again and stores it as it was. */
const copiedData = ['hash', 'type', 'url', 'filename', ...mediaAttributes].map(name => `data-${name}`);

export function convertSlugToClientElement(
  slug: HTMLElement,
  options: { format?: ContentFormat } = {},
): HTMLElement | null {
  const isCopy = options.format === format.CLIPBOARD;
  const kept = [...slug.attributes].filter(
    ({ name }) => isCopy && (copiedData.includes(name) || isMetadataAttribute(name)),
  );
  slug.removeAttribute('aria-label');
  const element = variant().convertSlugToClientElement(slug) ?? (isCopy ? slug : null);
  if (!element) {
    slug.remove();
    return null;
  }
  for (const { name, value } of kept) element.setAttribute(name, value);
  if (!isCopy) element.removeAttribute('class');
  if (element !== slug) slug.replaceWith(element);
  return element;
}

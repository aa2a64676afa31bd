/*
 * Converts resources between three shapes: the stored `vq-media` element, the `img` slug shown in
 * the editor, and the dictionary exchanged with the host. The slug carries everything in data
 * attributes, and the way back to `vq-media` reads them from there. The lookups and type tests
 * here are what the other resource code uses to find slugs and tell pictures from files.
 */
import { isElementNode, matches } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import type { ResourceDict } from '../../base/editor/EditorContext';
import { rxCorvantaCustomDataAttr } from '../../base/styles/metadata';
import { drawTile } from './drawTile';

/** What `vq-media` says beside hash, type and style; a slug keeps it in data attributes of these names. */
const mediaAttributes = 'width height align alt longdesc title lang dir border hspace vspace usemap'.split(
  ' ',
);

/** How far the host has got with a file. */
export const STATES = { LOADING: 'loading', UNLOADED: 'unloaded', LOADED: 'loaded', MOCK: 'mock' } as const;

type Props = Record<string, any>;

/**
 * Shared by the whole module, so two editors on one page don't get the same uid from it.
 */
let uidCounter = 0;

/** The name of one occurrence in a note: two may show the same file. */
export function createUid(): string {
  const uid = `resource-${uidCounter}`;
  uidCounter += 1;
  return uid;
}

/**
 * A copied array, so callers can reverse it or replace slugs while they go through it.
 */
export const allResources = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('.vq-media'),
];

export const isResource = (node: Node | null): node is HTMLElement => matches(node, '.vq-media');

export const findByRef = (reference: string, root: ParentNode): HTMLElement | undefined =>
  allResources(root).find(slug => slug.dataset.reference === reference);

/**
 * Image types that get a file tile instead of being shown as pictures.
 */
const drawnElsewhere = ['image/vnd.adobe.photoshop', 'image/tif', 'image/tiff', 'image/x-xcf'];

/**
 * Accepts a type or an element that carries one. The result is in lower case, and empty when there
 * is none, so "image/PNG" and "image/png" are treated alike.
 */
const typeOf = (from: string | Element | null | undefined) =>
  (isElementNode(from as Node) ? mimeTypeFor(from as Element) : (from as string | null))?.toLowerCase() ?? '';

export function isImage(from: string | Element | null | undefined): boolean {
  const type = typeOf(from);
  return (
    type === 'application/vnd.corvanta.ink' || (type.startsWith('image/') && !drawnElsewhere.includes(type))
  );
}

export const isPdf = (from: string | Element | null | undefined): boolean =>
  ['application/pdf', 'corvanta/x-pdf'].includes(typeOf(from));

/**
 * Reads the plain attribute of `vq-media` first, then the data attribute of a slug, so it serves
 * both forms. An empty attribute counts as missing.
 */
export const mimeTypeFor = (element: Element): string | null =>
  element.getAttribute('type') || element.getAttribute('data-type');
export const hashFor = (element: Element): string | null =>
  element.getAttribute('hash') || element.getAttribute('data-hash');

/** Only what is said: null counts as not said. */
const present = (values: Props): Props =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null && value !== undefined));

function propsFromVqml(media: Element): Props {
  const names = ['hash', 'type', 'style', ...mediaAttributes];
  return present(Object.fromEntries(names.map(name => [name, media.getAttribute(name)])));
}

function propsFromDict(dict: ResourceDict | undefined): Props {
  if (!dict) return {};
  // The style is left out because it reaches the slug through the `vq-media` element. `id` and
  // `action` describe the request and not the resource.
  const { mime, hidden, id: _id, action: _action, style: _style, ...others } = dict;
  // Without a mime there is no `type` key at all, so the type on the stored element remains in
  // force.
  return { ...others, hidden: hidden === true, ...(mime && { type: String(mime).toLowerCase() }) };
}

const dataNames: Record<string, string> = {
  reference: 'data-reference',
  hash: 'data-hash',
  type: 'data-type',
  filename: 'data-filename',
  filesize: 'data-filesize',
  thumbnailURL: 'data-thumbnail-url',
  url: 'data-url',
  state: 'data-state',
};

export function addMetaData(slug: Element, props: Props): void {
  // Null and undefined leave an existing attribute alone, while 0 and false are written as text.
  for (const [name, attribute] of Object.entries(dataNames))
    if (props[name] !== undefined && props[name] !== null) slug.setAttribute(attribute, String(props[name]));
  // A given timestamp replaces the old one. Without one, an existing stamp stays, and only a slug
  // that has none gets the current time.
  if (props.timestamp || !slug.getAttribute('data-timestamp'))
    slug.setAttribute('data-timestamp', String(props.timestamp || Date.now()));
}

function createElement(props: Props): HTMLImageElement {
  const slug = document.createElement('img');
  const isShown = isImage(props.type);
  slug.classList.add('vq-media', isShown ? 'vq-media-image' : 'vq-media-file');
  if (isPdf(props.type)) slug.classList.add('vq-media-pdf');
  if (!isShown) {
    slug.src = drawTile(props);
    slug.alt = props.filename ?? '';
  } else if (props.url) slug.src = props.url;
  // "120px" becomes "120", as the attribute takes a bare number. A tile keeps the size of its
  // drawing.
  if (isShown && props.width) slug.setAttribute('width', String(props.width).replace(/px$/, ''));
  return slug;
}

/** Shows a stored resource: a picture as itself, any other file as a tile. */
export function convertMediaToSlug(media: Element, dict: ResourceDict | undefined): HTMLImageElement {
  // The dictionary wins wherever it has a value. A stored width of 100 survives a null in the
  // dictionary but gives way to 200.
  const props = { ...propsFromVqml(media), ...present(propsFromDict(dict)) } as Props;
  // The dictionary's reference comes first, then one already on the element, and only then a new
  // uid.
  props.reference ??= media.getAttribute('data-reference') ?? createUid();
  const slug = createElement(props);
  for (const { name, value } of media.attributes)
    if (rxCorvantaCustomDataAttr.test(name) || name === 'data-has-metadata') slug.setAttribute(name, value);
  addMetaData(slug, props);
  // Keeps the stored values under data names, so `convertSlugToMedia` can restore them:
  // `height="80"` becomes `data-height="80"` and later `height="80"` again.
  for (const name of mediaAttributes)
    if (props[name] !== undefined) slug.setAttribute(`data-${name}`, String(props[name]));
  if (props.style) slug.setAttribute('style', props.style);
  // Has to follow the style attribute, which would otherwise overwrite it.
  if (props.hidden) slug.style.display = 'none';
  media.replaceWith(slug);
  return slug;
}

/** The stored form. A slug that nobody could find again stays as it is. */
export function convertSlugToMedia(slug: HTMLElement): Element | null {
  const { hash, type } = slug.dataset;
  if (!hash || !type) return null;
  const media = slug.ownerDocument.createElement('vq-media');
  media.setAttribute('hash', hash);
  media.setAttribute('type', type);
  const style = slug.getAttribute('style');
  if (style) media.setAttribute('style', style);
  for (const name of mediaAttributes) {
    // Reads `data-width`, not the `width` that the `img` shows, so code that resizes a picture
    // must set both for the new size to be stored.
    const value = slug.getAttribute(`data-${name}`);
    if (value !== null) media.setAttribute(name, value);
  }
  for (const { name, value } of slug.attributes)
    if (rxCorvantaCustomDataAttr.test(name) || name === 'data-has-metadata') media.setAttribute(name, value);
  slug.replaceWith(media);
  return media;
}

/**
 * Missing values come out as null, which callers must drop before merging the result over other
 * values. Width is read from the plain attribute, but height from `data-height`, the only place
 * where a converted slug has it.
 */
export function dictFromElement(element: Element): ResourceDict {
  const data = (name: string) => element.getAttribute(`data-${name}`);
  return {
    filename: data('filename'),
    filesize: data('filesize'),
    hash: data('hash') || element.getAttribute('hash'),
    reference: data('reference'),
    thumbnailURL: data('thumbnail-url'),
    title: data('title'),
    mime: data('type') || element.getAttribute('type'),
    url: data('url'),
    state: data('state'),
    width: element.getAttribute('width'),
    height: data('height'),
    timestamp: data('timestamp'),
  };
}

/**
 * Carries just these five values. Callers pass the dictionary to `convertMediaToSlug` as well,
 * which supplies the rest, such as url and filename.
 */
export function createMediaFromDict({ mime, hash, style, width, height }: ResourceDict): Element {
  const media = document.createElement('vq-media');
  media.setAttribute('type', mime);
  media.setAttribute('hash', hash);
  for (const [name, value] of Object.entries({ style, width, height }))
    if (value) media.setAttribute(name, String(value));
  return media;
}

/** What the host is told of an occurrence. */
export function toDict(slug: HTMLElement, range?: Range | null): ResourceDict {
  // The rectangle is relative to the window; adding the scroll offsets makes it relative to the
  // page. A top of 40 with scrollY 300 gives 340.
  const { left, top, width, height } = slug.getBoundingClientRect();
  const { reference, url, filename, filesize } = slug.dataset;
  // A caret alone selects nothing, even right beside the slug.
  const isSelected = Boolean(range && !range.collapsed && range.intersectsNode(slug));
  return {
    hash: hashFor(slug),
    mime: mimeTypeFor(slug),
    url,
    rect: { left: left + window.scrollX, top: top + window.scrollY, width, height },
    reference,
    selected: isSelected,
    ...(filename && { filename }),
    ...(filesize && { filesize }),
  };
}

/** The host's record of a pasted element. */
export function dictForPasted(element: Element, editor: Editor): ResourceDict | undefined {
  const [src, url, hash] = ['src', 'data-url', 'data-hash'].map(name => element.getAttribute(name));
  // Takes the first record that matches in any of these ways; `src` may hold either a hash or a
  // URL. The checks before each comparison keep a missing attribute from matching a record that
  // lacks the same value.
  return Object.values(editor.context.resources).find(
    dict =>
      (url && dict.url === url) ||
      (src && (dict.hash === src || dict.url === src)) ||
      (hash && dict.hash === hash),
  );
}

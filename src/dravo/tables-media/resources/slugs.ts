/*
 * Turns stored vq-media elements into the slugs shown in the field and back again, and does the
 * same for clipboard elements and the client's own HTML. On the way in, the note's attributes and
 * the host's dictionary are merged, the platform's variant builds the element, and the result is
 * written into data attributes. On the way out, the stored form is rebuilt from those data
 * attributes and the style alone. Styles the page adds are listed on the slug while it is built,
 * so that a save can take them off again.
 */
import { isFollowedByContent } from '../../base/dom/emptiness';
import type { Editor } from '../../base/editor/Editor';
import type { EditorContext, ResourceDict } from '../../base/editor/EditorContext';
import { type ContentFormat, format } from '../../base/editor/format';
import { EditorLogger } from '../../base/log/editorLog';
import { hasMetadata, rxCorvantaCustomDataAttr } from '../../base/styles/metadata';
import type { ResourceProps } from './ResourceProps';
import { isImage, isPdf } from './resource';
import { variant } from './variants/variant';

const log = new EditorLogger('dravo.util.resource');

/** What the stored form says beside hash, type and style; a slug keeps it in data attributes. */
const mediaAttributes = 'width height align alt longdesc title lang dir border hspace vspace usemap'.split(
  ' ',
);

/** By this the binding of a shared note knows whose element it is. */
const hookAttribute = 'data-hook';

/**
 * Shared by every editor on the page, so names don't clash between them; it starts again at 0 when
 * the module is loaded anew.
 */
let uidCounter = 0;

/** The name of one occurrence: two may show the same file. */
export function createUid(): string {
  const uid = `resource-${uidCounter}`;
  uidCounter += 1;
  return uid;
}

/**
 * Drops null and undefined but keeps an empty string, 0 and false. Without this, a missing host
 * value would overwrite the note's value when the two are spread together.
 */
const present = (values: object): ResourceProps =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null && value !== undefined));

export function propsFromVqml(media?: Element | null): ResourceProps {
  if (!media) return {};
  const names = ['hash', 'type', 'style', ...mediaAttributes];
  return present(Object.fromEntries(names.map(name => [name, media.getAttribute(name)])));
}

/**
 * The dictionary's id, action and style are held back from the props. A missing mime gives an
 * empty type, not undefined, so callers can fall back with a plain "or"; hidden counts only when
 * it is exactly true.
 */
export function propsFromDict(dict?: ResourceDict | null): ResourceProps {
  if (!dict) return {};
  const { mime, hidden, id: _id, action: _action, style: _style, ...others } = dict;
  return { ...others, hidden: hidden === true, type: mime ? String(mime).toLowerCase() : '' };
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

/**
 * Writes only the values that are there, so an attribute already on the slug survives a partial
 * update.
 */
export function addMetaData(slug: Element, props: ResourceProps): void {
  for (const [name, attribute] of Object.entries(dataNames))
    if (props[name] !== undefined && props[name] !== null) slug.setAttribute(attribute, String(props[name]));
  // A slug keeps its timestamp unless the props bring a new one. Only when neither has one is the
  // present time used, and it is then written into the caller's props too.
  if (!props.timestamp && slug.getAttribute('data-timestamp')) return;
  props.timestamp ||= Date.now();
  slug.setAttribute('data-timestamp', String(props.timestamp));
}

function copyMetadata(from: Element, to: Element): void {
  for (const { name, value } of from.attributes)
    if (rxCorvantaCustomDataAttr.test(name) || name === 'data-has-metadata') to.setAttribute(name, value);
}

/**
 * A PDF gets both vq-media-file and vq-media-pdf. The variant may set inline styles here, which is
 * why convertMediaToSlug compares the style before and after this call.
 */
function mark(slug: HTMLElement, type: string | undefined): void {
  slug.classList.add('vq-media', isImage(type) ? 'vq-media-image' : 'vq-media-file');
  if (isImage(type) || !isPdf(type)) return;
  slug.classList.add('vq-media-pdf');
  variant().applyPDFStyles(slug);
}

/** What only the page adds to a picture's looks: a save leaves it out. */
const ownStyles = 'data-own-styles';

/** Shows a stored resource. What the host says of it counts more than what the note says. */
export function convertMediaToSlug(
  media: Element,
  dict: ResourceDict | null | undefined,
  editor: Editor,
): HTMLElement {
  const stored = propsFromVqml(media);
  const told = present(propsFromDict(dict));
  // With text/plain in the note and IMAGE/PNG from the host the type is image/png; if the host
  // gives no mime, told.type is empty and the note's own type is used in lower case.
  const props: ResourceProps = { ...stored, ...told, type: told.type || stored.type?.toLowerCase() };
  props.reference ||= media.getAttribute('data-reference') || createUid();
  const slug = variant().createSlug(props, editor);
  // Has to be read before the note's style is merged in, while the slug carries nothing but what
  // the variant set.
  const ownBefore = [...slug.style];
  slug.setAttribute(hookAttribute, 'vq-resource');
  copyMetadata(media, slug);
  // A data attribute the variant or the copied metadata has already set is left alone; addMetaData
  // runs afterwards and has the last word on the title.
  for (const name of mediaAttributes)
    if (stored[name] !== undefined && !slug.hasAttribute(`data-${name}`))
      slug.setAttribute(`data-${name}`, String(stored[name]));
  addMetaData(slug, props);
  // The note's style comes first and the variant's after it, so where both set a property the
  // variant's value shows.
  if (props.style)
    slug.setAttribute('style', [props.style, slug.getAttribute('style')].filter(Boolean).join('; '));
  if (props.hidden) slug.style.display = 'none';
  // The slug has to stand in its final place before the break is decided, since that depends on
  // what follows it. A detached media element has no parent, and then no break is added.
  media.replaceWith(slug);
  if (slug.parentNode && !isFollowedByContent(slug) && needsBreak(slug))
    slug.after(document.createElement('br'));
  // Counts the style properties before mark adds its own. If there are three now and five
  // afterwards, the last two names go on the list of own styles.
  const shown = slug.style.length;
  mark(slug, props.type);
  const own = [...ownBefore, ...[...slug.style].slice(shown)];
  if (own.length) slug.setAttribute(ownStyles, own.join(' '));
  return slug;
}

/** After an embedded document at a line's end the caret would find no place. */
const needsBreak = (slug: Element) => slug.matches('object, embed');

/** The stored form, or null for what nobody could find again. */
export function convertSlugToMedia(slug: HTMLElement): Element | null {
  // The slug stays where it is when null is returned, so the caller still has it to deal with.
  const { hash, type } = slug.dataset;
  if (!hash || !type) return null;
  const media = slug.ownerDocument.createElement('vq-media');
  media.setAttribute('hash', hash);
  media.setAttribute('type', type);
  // Takes the page's own styles off the slug itself, and must do so before the style is read, or
  // they would be saved with the note.
  for (const name of slug.getAttribute(ownStyles)?.split(' ') ?? []) slug.style.removeProperty(name);
  const style = slug.getAttribute('style');
  if (style) media.setAttribute('style', style);
  // Tests for null, so an attribute that is present but empty, such as an empty alt, is kept.
  for (const name of mediaAttributes) {
    const value = slug.getAttribute(`data-${name}`);
    if (value !== null) media.setAttribute(name, value);
  }
  if (hasMetadata(slug)) copyMetadata(slug, media);
  slug.replaceWith(media);
  return media;
}

/**
 * Type and hash are written even when unknown, as empty strings; style, width and height are left
 * out when empty or 0.
 */
export function createMediaFromDict({ mime, hash, style, width, height }: ResourceDict): Element {
  const media = document.createElement('vq-media');
  media.setAttribute('type', mime ?? '');
  media.setAttribute('hash', hash ?? '');
  for (const [name, value] of Object.entries({ style, width, height }))
    if (value) media.setAttribute(name, String(value));
  return media;
}

/** An element of the client's own HTML becomes the slug itself. */
export function convertClientElementToSlug(element: HTMLElement, editor: Editor): void {
  const dict = variant().dictFromElement(element);
  const props = propsFromDict(dict);
  // A name from the dictionary goes first, then one already on the element; only without either is
  // a new one made.
  props.reference ||= element.getAttribute('data-reference') || createUid();
  element.setAttribute(hookAttribute, 'vq-resource');
  const hasSize = element.hasAttribute('height') && element.hasAttribute('width');
  // With the height gone, the browser works it out from the width and the picture's proportions.
  // Content from a foreign source keeps both.
  if (isImage(props.type) && hasSize && !editor.hasForeignSource()) element.removeAttribute('height');
  addMetaData(element, props);
  mark(element, props.type);
}

export function convertClipboardElementToSlug(
  element: Element,
  context: EditorContext,
  editor: Editor,
): HTMLElement | null {
  const dict = variant().dictFromClipboardElement(element, context);
  if (!dict) {
    log.warning('Could not find resource dictionary for resource');
    return null;
  }
  // Pasting goes through the stored form so that it takes the same path as loading. The media
  // element must be in the document first, because the slug takes its place there. It carries no
  // reference and the dictionary's is blanked, so convertMediaToSlug gives the copy a new name.
  const media = createMediaFromDict(dict);
  element.replaceWith(media);
  // A copy is an occurrence of its own.
  return convertMediaToSlug(media, { ...dict, reference: undefined }, editor);
}

export function convertSlugToClientElement(
  slug: HTMLElement,
  options: { format?: ContentFormat } = {},
): HTMLElement | null {
  // The variant may hand back the slug itself, a new element, or nothing; with nothing the slug is
  // removed from the document.
  const element = variant().convertSlugToClientElement(slug);
  if (!element) {
    slug.remove();
    return null;
  }
  // The clipboard form keeps its classes, by which a later paste can find it: the android variant
  // looks for object.vq-media.
  if (options.format !== format.CLIPBOARD) element.removeAttribute('class');
  if (element !== slug) slug.replaceWith(element);
  return element;
}

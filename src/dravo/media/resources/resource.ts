/*
 * Finds the files of a note in the DOM and reads from their attributes what is known of them. A
 * file has two forms, the shown slug with data- attributes and the stored element with plain ones,
 * and the readers of hash and type take either. The searches start from one list of slugs and
 * compare dataset values. Questions whose answer depends on the client go to variant(), which is
 * asked at each call and not once at import. Two records come out: dictFromElement for drawing a
 * slug anew, toDict for the host.
 */
import { isElementNode, matches } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import type { ResourceDict } from '../../base/editor/EditorContext';
import { isPdfType } from './mimeRules';
import { variant } from './variants/variant';

/**
 * A fixed array in document order, so a caller may replace or remove slugs while it loops. The
 * root itself is not in it.
 */
export const allResources = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('.vq-media'),
];

export const isResource = (node: Node | null | undefined): node is HTMLElement => matches(node, '.vq-media');

/** Names come from the host and from notes: they are compared, never made part of a selector. */
export const findByRef = (reference: string | null | undefined, root: ParentNode): HTMLElement | null =>
  (reference && allResources(root).find(slug => slug.dataset.reference === reference)) || null;
export const findByURL = (url: string, root: ParentNode): HTMLElement[] =>
  allResources(root).filter(slug => slug.dataset.url === url);
/**
 * Strict comparison: an empty hash does not match a slug without the attribute, but undefined
 * does.
 */
export const findByHash = (hash: string | undefined, root: ParentNode): HTMLElement[] =>
  allResources(root).filter(slug => slug.dataset.hash === hash);

type Typed = string | Element | null | undefined;

/**
 * An empty plain attribute counts as missing, so the data- one is read next.
 */
export const mimeTypeFor = (element: Element): string | null =>
  element.getAttribute('type') || element.getAttribute('data-type');
export const hashFor = (element: Element): string | null =>
  element.getAttribute('hash') || element.getAttribute('data-hash');
export const referenceFor = (element: Element): string | null => element.getAttribute('data-reference');
export const fileNameFor = (element: Element): string | null => element.getAttribute('data-filename');
export const urlFor = (element: Element): string | null => element.getAttribute('data-url');

/**
 * Gives undefined for a missing or empty size, so that an unknown size is not taken for 0 bytes.
 */
export function filesizeFor(element: Element): number | undefined {
  const text = element.getAttribute('data-filesize');
  return text ? Number.parseInt(text, 10) : undefined;
}

function parseMime(from: Typed): string | undefined {
  if (typeof from === 'string') return from;
  return isElementNode(from) ? (mimeTypeFor(from) ?? undefined) : undefined;
}

export const isImage = (from: Typed): boolean => variant().isImage((parseMime(from) ?? '').toLowerCase());

/**
 * The type lists are in lower case, so IMAGE/PNG must be lowered first. A missing type becomes an
 * empty string, which is no PDF.
 */
export const isPdf = (from: Typed): boolean => isPdfType((parseMime(from) ?? '').toLowerCase());

export const isFileUI = (node: Node | null | undefined): node is HTMLElement =>
  matches(node, '.vq-media-file');
export const isDefaultContextButton = (node: Element): boolean =>
  node.classList.contains('vq-resource-context-default');
export const isOverflowContextButton = (node: Element): boolean =>
  node.classList.contains('vq-resource-context-overflow');

/** On some clients a table's column makes room for a file in one of its cells. */
export const fixSlugInTableDimensions = (slug: HTMLElement, editor: Editor): boolean =>
  variant().fixSlugInTableDimensions(slug, editor);

/** The same for all files of the note. */
export const fixResourceInTableDimensions = (editor: Editor): boolean =>
  variant().fixResourceInTableDimensions?.(editor) ?? false;

export const toggleObjectsInRange = (range: Range, saved?: Element[]): Element[] | false =>
  variant().toggleObjectsInRange(range, saved);

/** The record that a slug, or its stored form, carries itself. */
export function dictFromElement(element?: Element | null): ResourceDict {
  // An empty record can be spread by the caller without a check.
  if (!element) return {};
  const data = (name: string) => element.getAttribute(`data-${name}`);
  return {
    filename: data('filename'),
    filesize: data('filesize'),
    hash: hashFor(element),
    reference: data('reference'),
    thumbnailURL: data('thumbnail-url'),
    title: data('title'),
    mime: data('type') || element.getAttribute('type'),
    url: data('url'),
    state: data('state'),
    width: element.getAttribute('width'),
    height: element.getAttribute('height'),
    timestamp: data('timestamp'),
  };
}

/**
 * True if the points before and behind the slug both lie in the range. With the slug as child 1
 * and a range from 0 to 2 of the same parent, points 1 and 2 are inside; a range that ends at 1
 * fails on the second.
 */
function holds(range: Range | null | undefined, slug: Element): boolean {
  const parent = slug.parentNode;
  if (!range || range.collapsed || !parent) return false;
  const at = [...parent.childNodes].indexOf(slug as ChildNode);
  return range.comparePoint(parent, at) === 0 && range.comparePoint(parent, at + 1) === 0;
}

/** What the host is told of an occurrence. */
export function toDict(slug: HTMLElement, range?: Range | null): ResourceDict {
  // The rectangle counts from the window's corner. Adding the scroll makes it count from the
  // page's: top 50 after scrolling by 200 becomes 250.
  const { left, top, width, height } = slug.getBoundingClientRect();
  const { reference, url, filename, filesize } = slug.dataset;
  return {
    hash: hashFor(slug),
    mime: slug.dataset.type || mimeTypeFor(slug),
    url,
    rect: { left: left + window.scrollX, top: top + window.scrollY, width, height },
    reference,
    selected: holds(range, slug),
    ...(filename && { filename }),
    ...(filesize && { filesize }),
  };
}

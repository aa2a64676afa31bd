import { hasMetadata } from '../styles/metadata';
import { hasLayoutStyle } from './layoutStyle';
import { getTagName, isBlockNode, isInlineObject, isTextNode, isVqnote, matches } from './nodeKinds';
import { getNodeLeaves } from './walkNodes';

const contentElements =
  'img embed object input param hr vq-media vq-table vq-todo vq-crypt magic-drawing'.split(' ');

/** They count by where they stand: anchors, and the parts of a picture that are links. */
export const placeSelector = 'a[name], area';

/** What makes an element more than empty by being there. */
export const contentSelector = [...contentElements, '.vq-crypt'].join();

export const zeroWidthSpace = '\u200b';

/** Marks where a saved selection starts or ends. */
const marksSelection = ({ style }: HTMLElement) =>
  style.getPropertyValue('--vq-sel-start') !== '' || style.getPropertyValue('--vq-sel-end') !== '';

interface EmptyOptions {
  /** Counts as empty by itself, whatever its style. */
  root?: Node;
  ignoreAttachments?: boolean;
}

/** Whether the test holds for the node and all below it. It ends at the first that fails, so a long note costs nothing. */
function everyNode(node: Node, test: (node: Node) => boolean): boolean {
  if (!test(node)) return false;
  for (let child = node.firstChild; child; child = child.nextSibling)
    if (!everyNode(child, test)) return false;
  return true;
}

function isEmptyLeaf(element: HTMLElement, { root, ignoreAttachments }: EmptyOptions): boolean {
  if (!element.style) return true;
  if (marksSelection(element)) return false;
  // Its style is how the page shows it: its margins and its zoom.
  if (element === root || isVqnote(element)) return true;
  // Icons, dots and bars of a clipped page are boxes without text.
  const isBox = isBlockNode(element) || element.style.display === 'inline-block';
  if (isBox && (hasLayoutStyle(element) || hasMetadata(element))) return false;
  if (element.style.clear) return false;
  if (ignoreAttachments && matches(element, '.vq-media-file')) return true;
  return !contentElements.includes(getTagName(element));
}

/** Whether the node shows nothing: a lone line break is nothing, a styled block is something. */
export function isEmpty(node: Node | null | undefined, options: EmptyOptions = {}): boolean {
  if (!node) return true;
  let breaks = 0;
  return everyNode(node, at => {
    if (isTextNode(at)) return at.length === 0;
    const tag = at === node ? '' : getTagName(at);
    if (['li', 'blockquote', 'table'].includes(tag) || (tag === 'br' && ++breaks > 1)) return false;
    if (!at.firstChild) return isEmptyLeaf(at as HTMLElement, options);
    return !(isBlockNode(at) && at.getAttribute('style') && !isVqnote(at));
  });
}

/** Whether the node holds no content, whatever its styles. */
export function isEmptyContent(node: Node | null | undefined): boolean {
  if (!node) return true;
  let lines = 0;
  return everyNode(node, at => {
    if (isTextNode(at)) return at.length === 0;
    if (at !== node && ['br', 'li'].includes(getTagName(at)) && ++lines > 1) return false;
    return Boolean(at.firstChild) || !contentElements.includes(getTagName(at));
  });
}

/** Whether a reader sees nothing there; placeholders of the caret don't count. */
export function isSeeminglyEmpty(node: Node): boolean {
  if (node.textContent?.replaceAll(zeroWidthSpace, '').trim()) return false;
  return !(node as Element).querySelector?.(contentSelector);
}

/** Whether anything follows the node in its line, a further line break included. */
export function isFollowedByContent(node: Node): boolean {
  for (let at: Node | null = node; at && !isBlockNode(at); at = at.parentNode)
    for (let next = at.nextSibling; next; next = next.nextSibling) {
      if (isBlockNode(next)) return false;
      if (isInlineObject(next) || getNodeLeaves(next).some(isInlineObject)) return true;
      if (/[^ \t\r\n\u200b]/.test(next.textContent ?? '')) return true;
    }
  return false;
}

/** Whether text or an object comes before the node in its block. */
export function isPrecededByInlineContent(node: Node, container: Node | null): boolean {
  if (!container) return false;
  let preceded = false;
  for (const child of container.childNodes) {
    if (child === node) return preceded;
    if (child.contains(node)) return isPrecededByInlineContent(node, child) || preceded;
    if (isBlockNode(child)) preceded = isPrecededByInlineContent(node, child);
    else if (!isTextNode(child) || (child.data !== '' && child.data !== zeroWidthSpace)) preceded = true;
  }
  return preceded;
}

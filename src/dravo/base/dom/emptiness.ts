import { hasLayoutStyle } from './layoutStyle';
import { getTagName, isBlockNode, isInlineObject, isTextNode, isVqnote, matches } from './nodeKinds';
import { getNodeLeaves } from './walkNodes';

const contentElements = 'img embed object input param hr vq-media vq-table vq-todo vq-crypt'.split(' ');

/** What makes an element more than empty by being there. */
export const contentSelector = contentElements.join();

export const zeroWidthSpace = '\u200b';

/** Marks where a saved selection starts or ends. */
const marksSelection = ({ style }: HTMLElement) =>
  style.getPropertyValue('--vq-sel-start') !== '' || style.getPropertyValue('--vq-sel-end') !== '';

interface EmptyOptions {
  /** Counts as empty by itself, whatever its style. */
  root?: Node;
  ignoreAttachments?: boolean;
}

/** Whether the node shows nothing: a lone line break is nothing, a styled block is something. */
export function isEmpty(node: Node | null | undefined, options: EmptyOptions = {}): boolean {
  if (!node) return true;
  if (isTextNode(node)) return node.length === 0;
  const element = node as HTMLElement;
  if (node.firstChild) {
    if (element.querySelectorAll('br').length > 1) return false;
    if (element.querySelector('li, blockquote, table')) return false;
    if (isBlockNode(node) && !isVqnote(node) && element.getAttribute('style')) return false;
    return [...node.childNodes].every(child => isEmpty(child, options));
  }
  if (!element.style) return true;
  if (marksSelection(element)) return false;
  if (node === options.root) return true;
  if (isBlockNode(node) && hasLayoutStyle(node)) return false;
  if (element.style.clear) return false;
  if (options.ignoreAttachments && matches(node, '.vq-media-file')) return true;
  return !contentElements.includes(getTagName(node));
}

/** Whether the node holds no content, whatever its styles. */
export function isEmptyContent(node: Node | null | undefined): boolean {
  if (!node) return true;
  if (isTextNode(node)) return node.length === 0;
  if (!node.firstChild) return !contentElements.includes(getTagName(node));
  if ((node as Element).querySelectorAll('br, li').length > 1) return false;
  return [...node.childNodes].every(isEmptyContent);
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

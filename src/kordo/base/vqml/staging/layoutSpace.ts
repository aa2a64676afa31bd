import { inertDocument } from '../../../../common/dom/inertDocument';
import { isInCodeBlock } from './codeBlocks';

const blockTags =
  /^(?:address|article|aside|blockquote|center|details|div|dl|dd|dt|fieldset|figcaption|figure|footer|form|h[1-6]|header|hgroup|hr|li|main|nav|ol|p|pre|section|summary|table|caption|tbody|thead|tfoot|tr|td|th|colgroup|col|ul|vq-note|vq-media)$/i;
export const isBlock = (node: Node | null) => !!node && blockTags.test(node.nodeName);

/** Whatever the text around keeps, white space between rows and cells is never shown. */
export const isAmongCells = ({ parentElement }: Text) =>
  !!parentElement?.matches('table, tbody, thead, tfoot, tr');

export function nodesOf<T extends Node>(root: Node, kind: number): T[] {
  const walker = inertDocument.createTreeWalker(root, kind);
  const found: T[] = [];
  while (walker.nextNode()) found.push(walker.currentNode as T);
  return found;
}

/** What is encrypted is no text yet. */
export const textNodes = (root: Node) =>
  nodesOf<Text>(root, NodeFilter.SHOW_TEXT).filter(({ parentNode }) => parentNode?.nodeName !== 'VQ-CRYPT');

/** White space that lays the markup out, between blocks or alone in one, is no line of the note. */
export function removeLayoutSpace(container: Node): void {
  for (const text of textNodes(container)) {
    if (/[^ \t\r\n\f]/.test(text.data)) continue;
    const { previousSibling: before, nextSibling: after, parentElement } = text;
    if ((before && !isBlock(before)) || (after && !isBlock(after))) continue;
    if (!before && !after && !(isBlock(parentElement) && /[\r\n]/.test(text.data))) continue;
    if (isInCodeBlock(parentElement)) continue;
    text.remove();
    if (parentElement?.matches('div, p') && !parentElement.firstChild && parentElement !== container)
      parentElement.remove();
  }
}

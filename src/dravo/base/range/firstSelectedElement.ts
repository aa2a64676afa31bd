import { isTextNode } from '../dom/nodeKinds';
import { normalize } from './normalize';

/**
 * The element whose looks the selection begins with. WebKit puts its start at the end of the text before; at a
 * caret it is where that stands.
 */
export function firstSelectedElement(given: Range | null): Element | null {
  const range = normalize(given);
  if (!range) return null;
  let { startContainer: node } = range;
  if (!range.collapsed && isTextNode(node) && range.startOffset === node.length) {
    const walker = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
    walker.currentNode = node;
    let next = walker.nextNode() as Text | null;
    while (next && !next.length) next = walker.nextNode() as Text | null;
    if (next && range.intersectsNode(next)) node = next;
  }
  return node instanceof Element ? node : node.parentElement;
}

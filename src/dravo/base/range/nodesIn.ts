import { isTextNode } from '../dom/nodeKinds';
import { nextNode, nextNodeDescendants } from '../dom/walkNodes';

/**
 * All that the range touches inside the node that holds it, in document order. One walk: asking the
 * range about each node would count that node's siblings every time.
 */
export function nodesIn(range: Range): Node[] {
  const { startContainer, startOffset, endContainer, endOffset, commonAncestorContainer: root } = range;
  if (isTextNode(root)) return [root];
  const nodes: Node[] = [];
  for (let at = startContainer; at !== root; at = at.parentNode!) nodes.unshift(at);
  const after = (node: Node, offset: number) => node.childNodes[offset] ?? nextNodeDescendants(node, root);
  const end = after(endContainer, endOffset);
  for (let at: Node | null = after(startContainer, startOffset); at && at !== end; at = nextNode(at, root))
    nodes.push(at);
  return nodes;
}

/** The texts of which the range covers something. */
export const selectedTexts = (range: Range): Text[] =>
  nodesIn(range)
    .filter(isTextNode)
    .filter(
      text =>
        (text === range.startContainer ? range.startOffset : 0) <
        (text === range.endContainer ? range.endOffset : text.length),
    );

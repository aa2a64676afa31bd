import type { MindMapNode } from '../../base/tree/treeRecord';
import { pathTo } from '../../base/tree/walkTree';

export interface Neighbours {
  node?: MindMapNode;
  parent?: MindMapNode;
  grandParent?: MindMapNode;
  previousSibling?: MindMapNode;
  nextSibling?: MindMapNode;
}

function siblingOf(parent: MindMapNode | undefined, node: MindMapNode | undefined, step: 1 | -1) {
  return node && parent?.children?.[parent.children.indexOf(node) + step];
}

/** A shown node and those around it; none of them for any other id. */
export function neighboursOf(tree: MindMapNode, id: string): Neighbours {
  const [node, parent, grandParent]: (MindMapNode | undefined)[] = pathTo(tree, id).reverse();
  const previousSibling = siblingOf(parent, node, -1);
  return { node, parent, grandParent, previousSibling, nextSibling: siblingOf(parent, node, 1) };
}

/** The node shown directly above. */
export function getPreviousNodeBasedOn(tree: MindMapNode, id: string): MindMapNode | undefined {
  let { previousSibling: above, parent } = neighboursOf(tree, id);
  while (above?.children?.length) above = above.children.at(-1);
  return above ?? parent;
}

/** The next node that is no descendant. */
export function getNextSiblingNodeBasedOn(tree: MindMapNode, id: string): MindMapNode | undefined {
  const upwards = pathTo(tree, id).reverse();
  return upwards.map((node, i) => siblingOf(upwards[i + 1], node, 1)).find(Boolean);
}

/** The node shown directly below. */
export const getNextNodeBasedOn = (tree: MindMapNode, id: string): MindMapNode | undefined =>
  neighboursOf(tree, id).node?.children?.[0] ?? getNextSiblingNodeBasedOn(tree, id);

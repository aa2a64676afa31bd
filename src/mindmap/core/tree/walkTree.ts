import type { MindMapNode } from './treeRecord';

/** The node, then the subtrees of its shown children, then those of its folded ones. */
export function* walkTree(node: MindMapNode): Generator<MindMapNode> {
  yield node;
  for (const child of node.children ?? []) yield* walkTree(child);
  for (const child of node._children ?? []) yield* walkTree(child);
}

export function findRecord(root: MindMapNode, id: string | undefined): MindMapNode | undefined {
  for (const node of walkTree(root)) if (node.id === id) return node;
}

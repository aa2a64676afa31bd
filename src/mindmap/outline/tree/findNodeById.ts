import type { MindMapNode } from '../../base/tree/treeRecord';

/** Looks level by level, among the shown nodes unless folded ones are wanted too. */
export function findNodeById(
  id: string | number | undefined,
  root: MindMapNode | undefined,
  includesFolded = false,
): MindMapNode | null {
  const queue = root ? [root] : [];
  const sought = String(id);
  // The loop also visits what it appends.
  for (const node of queue) {
    if (String(node.id) === sought) return node;
    queue.push(...(node.children ?? []));
    if (includesFolded) queue.push(...(node._children ?? []));
  }
  return null;
}

export const checkChildrenExist = ({ children, _children }: MindMapNode): boolean =>
  Boolean(children?.length || _children?.length);

/** The nodes of the subtree, folded ones and the node itself included. */
export function countNodeAmount(node: MindMapNode): number {
  let count = 1;
  for (const child of node.children ?? []) count += countNodeAmount(child);
  for (const child of node._children ?? []) count += countNodeAmount(child);
  return count;
}

import type { MindMapNode } from '../../base/tree/treeRecord';
import { pathTo } from '../../base/tree/walkTree';

/** Looks among the shown nodes unless folded ones are wanted too. */
export const findNodeById = (
  id: string | number | undefined,
  root: MindMapNode,
  includesFolded = false,
): MindMapNode | null => pathTo(root, String(id), includesFolded).at(-1) ?? null;

export const checkChildrenExist = ({ children, _children }: MindMapNode): boolean =>
  Boolean(children?.length || _children?.length);

/** It shows in where the children are: not every client keeps `isFolded` in step. */
export const hasFoldedChildren = ({ _children }: MindMapNode): boolean => Boolean(_children?.length);

/** The nodes of the subtree, folded ones and the node itself included. */
export function countNodeAmount(node: MindMapNode): number {
  let count = 1;
  for (const child of node.children ?? []) count += countNodeAmount(child);
  for (const child of node._children ?? []) count += countNodeAmount(child);
  return count;
}

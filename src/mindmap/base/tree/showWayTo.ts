import type { MindMapNode } from './treeRecord';
import { pathTo } from './walkTree';

/** Unfolds whatever hides the node of that id: who is writing in it must go on seeing it. */
export function showWayTo(root: MindMapNode, id: string | undefined): void {
  const path = pathTo(root, id, true);
  for (const [i, node] of path.slice(1).entries()) {
    const parent = path[i];
    if (parent._children?.includes(node))
      Object.assign(parent, {
        isFolded: false,
        children: [...(parent.children ?? []), ...parent._children],
        _children: [],
      });
    // A side that the map has folded at the root.
    if (node.display === false)
      for (const other of parent.children ?? []) if (other.direction === node.direction) other.display = true;
  }
}

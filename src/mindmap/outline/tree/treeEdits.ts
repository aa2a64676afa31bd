import type { MindMapNode } from '../../core/tree/treeRecord';

type Change = (node: MindMapNode) => MindMapNode;

/**
 * The tree with one node changed. Only the nodes above it are new objects: whoever draws or keeps the
 * others sees that they are the same. An unknown id answers with the very same tree.
 */
export function changeNode<Tree extends MindMapNode>(tree: Tree, id: string, change: Change): Tree {
  if (tree.id === id) return change(tree) as Tree;
  for (const list of ['children', '_children'] as const) {
    const nodes = tree[list];
    if (!nodes) continue;
    for (let i = 0; i < nodes.length; i++) {
      const changed = changeNode(nodes[i], id, change);
      if (changed !== nodes[i]) return { ...tree, [list]: nodes.with(i, changed) };
    }
  }
  return tree;
}

const without = (nodes: MindMapNode[], id: string) => nodes.filter(node => node.id !== id);

export function removeNode<Tree extends MindMapNode>(tree: Tree, id: string, parentId: string): Tree {
  return changeNode(tree, parentId, parent => {
    const { children, _children } = parent;
    if (![...(children ?? []), ...(_children ?? [])].some(child => child.id === id)) return parent;
    return {
      ...parent,
      ...(children && { children: without(children, id) }),
      ...(_children && { _children: without(_children, id) }),
    };
  });
}

/** Shows the children of a folded node. */
export function unfold<Node extends MindMapNode>(node: Node): Node {
  if (!node.isFolded && !node._children?.length) return node;
  const children = [...(node.children ?? []), ...(node._children ?? [])];
  return { ...node, isFolded: false, children, _children: [] };
}

export function fold<Node extends MindMapNode>(node: Node): Node {
  const hidden = [...(node.children ?? []), ...(node._children ?? [])];
  return hidden.length ? { ...node, isFolded: true, children: [], _children: hidden } : node;
}

/** Puts nodes among the shown children of a node, which unfolds for them. */
export function insertNodes<Tree extends MindMapNode>(
  tree: Tree,
  parentId: string,
  position: number,
  nodes: MindMapNode[],
): Tree {
  const own = nodes.map(node => ({ ...node, parent: parentId }));
  return changeNode(tree, parentId, parent => {
    const open = unfold(parent);
    return { ...open, children: (open.children ?? []).toSpliced(position, 0, ...own) };
  });
}

export interface Move {
  id: string;
  from: string;
  to: string;
  /** Among the children of the new parent once the node has left its old place. */
  position: (siblings: MindMapNode[]) => number;
}

/** Moves a node with its subtree; a node can't go into itself. */
export function moveNode<Tree extends MindMapNode>(tree: Tree, { id, from, to, position }: Move): Tree {
  let moved: MindMapNode | undefined;
  changeNode(tree, id, node => {
    moved = node;
    return node;
  });
  if (!moved) return tree;
  let isInside = false;
  changeNode(moved, to, node => {
    isInside = true;
    return node;
  });
  const removed = removeNode(tree, id, from);
  if (isInside || removed === tree) return tree;
  let place = 0;
  changeNode(removed, to, parent => {
    place = position(unfold(parent).children ?? []);
    return parent;
  });
  return insertNodes(removed, to, place, [moved]);
}


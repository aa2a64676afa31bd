import type { MindMapNode } from '../../base/tree/treeRecord';
import { findNodeById } from './findNodeById';

/**
 * The tree with one node changed. Only the nodes above it are new objects: whoever draws or keeps the
 * others sees that they are the same. An unknown id answers with the very same tree.
 */
export function changeNode<Tree extends MindMapNode>(
  tree: Tree,
  id: string,
  change: (node: MindMapNode) => MindMapNode,
): Tree {
  if (tree.id === id) return change(tree) as Tree;
  for (const list of ['children', '_children'] as const) {
    const nodes = tree[list];
    if (!nodes) continue;
    for (let i = 0; i < nodes.length; i++) {
      const changed = changeNode(nodes[i], id, change);
      if (changed !== nodes[i])
        return { ...tree, [list]: [...nodes.slice(0, i), changed, ...nodes.slice(i + 1)] };
    }
  }
  return tree;
}

export function removeNode<Tree extends MindMapNode>(tree: Tree, id: string, parentId: string): Tree {
  const others = (nodes: MindMapNode[]) => nodes.filter(node => node.id !== id);
  return changeNode(tree, parentId, parent => {
    const { children, _children } = parent;
    if (![...(children ?? []), ...(_children ?? [])].some(child => child.id === id)) return parent;
    return {
      ...parent,
      ...(children && { children: others(children) }),
      ...(_children && { _children: others(_children) }),
      ...(_children?.length === 1 && { isFolded: false }),
    };
  });
}

/** Shows the children of a folded node. */
export function unfold(node: MindMapNode): MindMapNode {
  if (!node.isFolded && !node._children?.length) return node;
  const children = [...(node.children ?? []), ...(node._children ?? [])];
  return { ...node, isFolded: false, children, _children: [] };
}

export function fold(node: MindMapNode): MindMapNode {
  const hidden = [...(node.children ?? []), ...(node._children ?? [])];
  return hidden.length ? { ...node, isFolded: true, children: [], _children: hidden } : node;
}

type Position = number | ((siblings: readonly MindMapNode[]) => number);

/** Puts nodes among the children of a node, which unfolds for them. */
export function insertNodes<Tree extends MindMapNode>(
  tree: Tree,
  parentId: string,
  position: Position,
  nodes: readonly MindMapNode[],
): Tree {
  return changeNode(tree, parentId, parent => {
    const open = unfold(parent);
    const children = [...(open.children ?? [])];
    const start = typeof position === 'number' ? position : position(children);
    children.splice(start, 0, ...nodes.map(node => ({ ...node, parent: parentId })));
    return { ...open, children };
  });
}

/** Moves a node with its subtree, never into itself. The position counts once it has left its old place. */
export function moveNode<Tree extends MindMapNode>(
  tree: Tree,
  id: string,
  from: string,
  to: string,
  position: Position,
): Tree {
  const moved = findNodeById(id, tree, true);
  if (!moved || findNodeById(to, moved, true)) return tree;
  const rest = removeNode(tree, id, from);
  return rest === tree || !findNodeById(to, rest, true) ? tree : insertNodes(rest, to, position, [moved]);
}

export const behind =
  (id: string) =>
  (siblings: readonly MindMapNode[]): number =>
    siblings.findIndex(node => node.id === id) + 1;

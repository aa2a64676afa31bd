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

/** The tree without those nodes and all below them. */
export function removeNodes<Tree extends MindMapNode>(tree: Tree, ids: ReadonlySet<string>): Tree {
  const nodes = tree.children ?? [];
  const kept = nodes.filter(({ id }) => !ids.has(id)).map(node => removeNodes(node, ids));
  return nodes.every((node, i) => node === kept[i]) ? tree : { ...tree, children: kept };
}

export function removeNode<Tree extends MindMapNode>(tree: Tree, id: string, parentId: string): Tree {
  return changeNode(tree, parentId, parent =>
    parent.children?.some(child => child.id === id) ? removeNodes(parent, new Set([id])) : parent,
  );
}

/** Shows the children of a folded node. */
export function unfold(node: MindMapNode): MindMapNode {
  if (!node.isFolded && !node._children?.length) return node;
  // The map marks the nodes of a side that it has folded at the root.
  const hidden = (node._children ?? []).map(({ display: _hidden, ...child }) => child);
  const children = [...(node.children ?? []), ...hidden];
  return { ...node, isFolded: false, children, _children: [] };
}

export function fold(node: MindMapNode): MindMapNode {
  const hidden = [...(node.children ?? []), ...(node._children ?? [])];
  return hidden.length ? { ...node, isFolded: true, children: [], _children: hidden } : node;
}

/**
 * A map that grows both ways shows the first level's right side before its left: who comes between two nodes
 * joins their side, or the map would show them in another order.
 */
function onSideAt(siblings: readonly MindMapNode[], start: number, node: MindMapNode): MindMapNode {
  const [before, behind] = [siblings[start - 1], siblings[start]];
  const isBetweenSides = before?.direction !== 'left' && (!behind || behind.direction === 'left');
  const { direction = (before ?? behind)?.direction, ...others } = node;
  const side = isBetweenSides ? direction : (before?.direction === 'left' ? before : behind).direction;
  return side ? { ...others, direction: side } : others;
}

export type Position = number | ((siblings: readonly MindMapNode[]) => number);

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
    for (const [i, node] of nodes.entries()) {
      const placed = parentId === tree.id ? onSideAt(children, start + i, node) : node;
      children.splice(start + i, 0, { ...placed, parent: parentId });
    }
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
  const moved = findNodeById(id, tree);
  if (!moved || findNodeById(to, moved, true)) return tree;
  const rest = removeNode(tree, id, from);
  return rest === tree || !findNodeById(to, rest, true) ? tree : insertNodes(rest, to, position, [moved]);
}

export const atEnd: Position = siblings => siblings.length;

export const behind =
  (id: string) =>
  (siblings: readonly MindMapNode[]): number =>
    siblings.findIndex(node => node.id === id) + 1;

import { ROOT_ID } from '../../base/pageConstants';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { TREE_DIRECTION } from '../layoutConstants';
import { type Side, sideState, toggleSide } from './sides';

/** The root of a map that grows both ways folds one side at a time. */
export const hasSides = (node: MindMapNode, treeDirection: string): boolean =>
  node.id === ROOT_ID && treeDirection === TREE_DIRECTION.BOTH;

/** Shows all of a node's children, or those of that side. Answers with the list of the shown ones. */
export function unfold(node: MindMapNode, treeDirection: string, side: Side): MindMapNode[] {
  if (hasSides(node, treeDirection)) {
    if (!sideState(node, side).isShow) toggleSide(node, side);
  } else if (node._children?.length)
    Object.assign(node, {
      isFolded: false,
      children: [...(node.children ?? []), ...node._children],
      _children: null,
    });
  node.children ??= [];
  return node.children;
}

/** Folds or unfolds a node, or a side of the root. */
export function toggleChildren(node: MindMapNode, treeDirection: string, side?: Side): MindMapNode {
  if (hasSides(node, treeDirection)) {
    if (side) toggleSide(node, side);
  } else if (node._children?.length) unfold(node, treeDirection, TREE_DIRECTION.RIGHT);
  else if (node.children?.length)
    Object.assign(node, { isFolded: true, _children: node.children, children: null });
  return node;
}

import { ROOT_ID } from '../../base/pageConstants';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { TREE_DIRECTION } from '../layoutConstants';
import { type Side, toggleSide } from './sides';

const { BOTH, LEFT, RIGHT } = TREE_DIRECTION;

/** Folds or unfolds a node; the root of a map that grows both ways folds one side at a time. */
export function toggleChildren(node: MindMapNode, treeDirection: string, side?: Side): MindMapNode {
  if (node.id === ROOT_ID && treeDirection === BOTH) {
    if (side === LEFT || side === RIGHT) toggleSide(node, side);
  } else if (node.children?.length) {
    Object.assign(node, { isFolded: true, _children: node.children, children: null });
  } else if (node._children?.length) {
    Object.assign(node, { isFolded: false, children: node._children, _children: null });
  }
  return node;
}

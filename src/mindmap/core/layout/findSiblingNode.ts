import { TREE_DIRECTION } from '../layoutConstants';
import type { LayoutNode } from './LayoutNode';
import { sideOf } from './sides';

/** The neighbour, on the first level that of the same side; from the last one it goes on with the first. */
export function findSiblingNode(
  which: 'previous' | 'next',
  node: LayoutNode,
  treeDirection: string,
): LayoutNode | undefined {
  const hasSides = node.depth === 1 && treeDirection === TREE_DIRECTION.BOTH;
  const siblings = (node.parent?.children ?? []).filter(
    ({ data }) => !hasSides || sideOf(data) === sideOf(node.data),
  );
  const index = siblings.findIndex(sibling => sibling.data.id === node.data.id);
  if (index < 0) return;
  return siblings.at((index + (which === 'next' ? 1 : -1)) % siblings.length);
}

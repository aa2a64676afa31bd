import { flextree } from 'd3-flextree';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { DRAG_PLACEHOLDER_ID, spacingOfNonSiblingNodes, TREE_DIRECTION } from '../layoutConstants';
import { descendants, type LayoutLink, type LayoutNode, type PositionMap } from './LayoutNode';
import { sizeOf } from './measureNode';
import { type Side, sideOf } from './sides';

const { LEFT, RIGHT, BOTH, ORGANIZATION, DENDRIFORM } = TREE_DIRECTION;

export type ChildrenOf = (node: MindMapNode) => MindMapNode[] | null | undefined;

export interface PlacedTree {
  root: LayoutNode;
  nodes: LayoutNode[];
  links: LayoutLink[];
  positions: PositionMap;
}

const spacing = 27;
/** Below the root of the dendriform layout: room for its fold toggle. */
const trunk = 44;
/** From the trunk to the first level. */
const bough = 40;

/** Across the direction of growth, then along it. */
function extentOf(
  { data, depth }: { data: MindMapNode; depth: number },
  isVertical: boolean,
): [number, number] {
  const { width, height } = sizeOf(data);
  return isVertical ? [width - 50, height + (depth === 0 ? 100 : 80)] : [height, width];
}

function arrange(data: MindMapNode, childrenOf: ChildrenOf, isVertical = false): LayoutNode {
  const flextreeLayout = flextree<MindMapNode>({ spacing, nodeSize: node => extentOf(node, isVertical) });
  const tree = flextreeLayout.hierarchy(data, childrenOf as (node: MindMapNode) => MindMapNode[]);
  return flextreeLayout(tree) as unknown as LayoutNode;
}

/** The left side is the right side's mirror: each node ends where its parent begins. */
function generateLeftPositon(parent: LayoutNode, positions: PositionMap): void {
  const end = positions.get(parent.data.id)?.y ?? 0;
  for (const node of parent.children ?? []) {
    const gap = node.data.id === DRAG_PLACEHOLDER_ID ? spacingOfNonSiblingNodes(parent) : 0;
    const y = end - node.ySize - gap;
    positions.set(node.data.id, { x: node.x, y, direction: LEFT });
    generateLeftPositon(node, positions);
  }
}

function placeAlong(root: LayoutNode, direction: string, positions: PositionMap): void {
  for (const node of descendants(root)) positions.set(node.data.id, { x: node.x, y: node.y, direction });
}

/** The root stands on top of its branches, which leave a trunk below it. */
function generateTRightPositon(root: LayoutNode, positions: PositionMap): void {
  const shift = root.ySize - sizeOf(root.data).width / 2 - bough;
  let top = 0;
  for (const node of descendants(root)) {
    if (node === root) continue;
    node.y -= shift;
    top = Math.min(top, node.x - node.xSize / 2 - trunk);
    positions.set(node.data.id, { x: node.x, y: node.y, direction: DENDRIFORM });
  }
  root.x = top;
  positions.set(root.data.id, { x: top, y: 0, direction: DENDRIFORM });
}

function constructLeftAndRightTree(data: MindMapNode, childrenOf: ChildrenOf, positions: PositionMap): void {
  const treeOf = (side: Side) =>
    arrange(data, node =>
      node === data ? childrenOf(node)?.filter(child => sideOf(child) === side) : childrenOf(node),
    );
  placeAlong(treeOf(RIGHT), RIGHT, positions);
  // Each link from the root takes the side of its child.
  positions.set(data.id, { x: 0, y: 0 });
  generateLeftPositon(treeOf(LEFT), positions);
}

/** Gives every shown node its place. Each must have been measured. */
export function constructNodesAndLinks(
  data: MindMapNode,
  direction: string,
  childrenOf: ChildrenOf,
): PlacedTree {
  const positions: PositionMap = new Map();
  const root = arrange(data, childrenOf, direction === ORGANIZATION);
  if (direction === BOTH) constructLeftAndRightTree(data, childrenOf, positions);
  else if (direction === DENDRIFORM) generateTRightPositon(root, positions);
  else if (direction === LEFT) {
    positions.set(data.id, { x: 0, y: 0, direction: LEFT });
    generateLeftPositon(root, positions);
  } else placeAlong(root, direction === ORGANIZATION ? ORGANIZATION : RIGHT, positions);

  const nodes = [...descendants(root)];
  const links = nodes.flatMap(target => (target.parent ? [{ source: target.parent, target }] : []));
  return { root, nodes, links, positions };
}

/** Each branch of the root gets the next of the theme's colours. */
export function setNodeThemeColors(root: LayoutNode, colors: readonly string[]): void {
  root.children?.forEach((branch, i) => {
    for (const node of descendants(branch)) node.color = colors[i % colors.length];
  });
}

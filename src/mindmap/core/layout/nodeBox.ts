import { NODE_DRAG_DETECTION_SECTION, spacingOfNonSiblingNodes, TREE_DIRECTION } from '../layoutConstants';
import type { LayoutNode, PositionMap } from './LayoutNode';
import { sizeOf } from './measureNode';

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The width of a node's box, without the gap behind it. */
export const boxWidth = (node: Pick<LayoutNode, 'data'>): number =>
  sizeOf(node.data).width - spacingOfNonSiblingNodes(node);

/** The point in the drawing that a node's parts are placed from. */
export function anchorOf({ data, depth }: LayoutNode, positions: PositionMap): { x: number; y: number } {
  const place = positions.get(data.id) ?? { x: 0, y: 0 };
  if (place.direction === TREE_DIRECTION.ORGANIZATION) return { x: place.x, y: place.y };
  if (place.direction === TREE_DIRECTION.DENDRIFORM && depth === 0) {
    const { width, height } = sizeOf(data);
    return { x: (width - spacingOfNonSiblingNodes()) / 2, y: place.x - height / 2 };
  }
  return { x: place.y, y: place.x };
}

/** Where a node's box stands in the drawing. */
export function boxOf(node: LayoutNode, positions: PositionMap): Box {
  const { x, y } = anchorOf(node, positions);
  const { height } = sizeOf(node.data);
  const width = boxWidth(node);
  return positions.get(node.data.id)?.direction === TREE_DIRECTION.ORGANIZATION
    ? { x: x - width / 2, y, width, height }
    : { x, y: y - height / 2, width, height };
}

/** What all nodes take, with the fold marks at their ends. */
export function treeBounds(nodes: readonly LayoutNode[], positions: PositionMap): Box {
  let [left, top, right, bottom] = [0, 0, 0, 0];
  nodes.forEach((node, i) => {
    const { x, y, width, height } = boxOf(node, positions);
    const { direction } = positions.get(node.data.id) ?? {};
    const mark = node.data._children?.length ? 64 : 0;
    const [before, after, below] =
      direction === TREE_DIRECTION.LEFT
        ? [mark, 0, 0]
        : direction === TREE_DIRECTION.ORGANIZATION
          ? [0, 0, mark / 2]
          : [0, mark, 0];
    const edges = [x - before, y, x + width + after, y + height + below];
    if (i === 0) [left, top, right, bottom] = edges;
    left = Math.min(left, edges[0]);
    top = Math.min(top, edges[1]);
    right = Math.max(right, edges[2]);
    bottom = Math.max(bottom, edges[3]);
  });
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** Where a node catches the pointer, counted from its anchor: its box and a margin around it. */
export function dragSectionOf({ data, depth }: LayoutNode, positions: PositionMap): Box {
  const { TOP, RIGHT, BOTTOM } = NODE_DRAG_DETECTION_SECTION;
  const { width: realW, height: realH } = sizeOf(data);
  const { direction } = positions.get(data.id) ?? {};
  const width = depth === 0 ? realW : realW - spacingOfNonSiblingNodes() + RIGHT;
  const height = realH + TOP + BOTTOM;
  if (direction === TREE_DIRECTION.ORGANIZATION)
    return { x: -realW / 2 + 5, y: 22 - TOP, width: width + (depth === 0 ? 0 : 30), height: height - 10 };
  return { x: depth === 0 || direction === TREE_DIRECTION.LEFT ? -RIGHT : 0, y: -height / 2, width, height };
}

/**
 * The extents of the whole drawing, the nodes' margins too: the canvas and the picture are sized by them.
 * They are worked out rather than read from the page, which would have to be laid out for it.
 */
export function findHighestAndWidthestNode(nodes: readonly LayoutNode[], positions: PositionMap) {
  const bounds = treeBounds(nodes, positions);
  let { x: widthestX, y: highestY } = bounds;
  let [right, bottom] = [bounds.x + bounds.width, bounds.y + bounds.height];
  for (const node of nodes) {
    const anchor = anchorOf(node, positions);
    const { x, y, width, height } = dragSectionOf(node, positions);
    widthestX = Math.min(widthestX, anchor.x + x);
    highestY = Math.min(highestY, anchor.y + y);
    right = Math.max(right, anchor.x + x + width);
    bottom = Math.max(bottom, anchor.y + y + height);
  }
  return { widthestX, highestY, width: right - widthestX, height: bottom - highestY };
}

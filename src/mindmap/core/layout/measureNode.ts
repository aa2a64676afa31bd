import { displayMarkup } from '../../base/richText/displayMarkup';
import type { MindMapNode, RelatedImage } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';
import {
  NODE_ICON,
  RECT_STYLE,
  REMARK_ICON,
  spacingOfNonSiblingNodes,
  TREE_DIRECTION,
  URL_ICON,
} from '../layoutConstants';
import { levelStyle, type TreeTheme } from '../themes/TreeTheme';
import type { LayoutNode } from './LayoutNode';

export interface Size {
  width: number;
  height: number;
}

export const isFilled = (record: object | undefined | null): boolean =>
  Boolean(record && Object.keys(record).length > 0);

/** The size that a node's image is shown in. */
export function getImageBoundingRect(image: RelatedImage | undefined): Size {
  if (!image || !isFilled(image)) return { width: 0, height: 0 };
  const width = Number(image.resizeWidth || image.width) || 0;
  const height = Number(image.resizeHeight || image.height) || 0;
  return { width, height };
}

type Measured = Pick<LayoutNode, 'data' | 'depth'>;

/**
 * The sizes of nodes' texts, taken from hidden boxes that are styled as the nodes are. All are written
 * before the first is read: the browser lays them out once.
 */
function calculateContentSize(nodes: readonly Measured[], theme: TreeTheme): Size[] {
  const template = document.getElementById('template');
  const boxes = nodes.map(({ data, depth }) => {
    const { fontSize, horizontalPadding } = levelStyle(theme, depth);
    const box = document.createElement('div');
    box.style.cssText = `font-size:${fontSize};padding:${RECT_STYLE.VERTICAL_PADDING}px ${horizontalPadding}px`;
    if (data.html) box.innerHTML = displayMarkup(data.html);
    else box.textContent = data.name ?? '';
    return box;
  });
  template?.replaceChildren(...boxes);
  // A fraction of a pixel less, and the last word would wrap.
  const sizes = boxes.map(box => ({ width: box.offsetWidth + 6, height: box.offsetHeight }));
  template?.replaceChildren();
  return sizes;
}

const minimumHeights = [48, 44, 38];

/** The node's box around its text, with the gap that follows it. */
function calculateNodeWidthAndHeight(text: Size, node: Measured): Size {
  const { relatedUrl, remark, icons, relatedImage } = node.data;
  const spacing = spacingOfNonSiblingNodes(node);
  const image = getImageBoundingRect(relatedImage);
  let width =
    text.width +
    spacing +
    (isFilled(relatedUrl) ? URL_ICON.WIDTH : 0) +
    (isFilled(remark) ? REMARK_ICON.WIDTH : 0) +
    (icons?.length ? icons.length * NODE_ICON.WIDTH + NODE_ICON.PADDING : 0);
  let { height } = text;
  if (image.width) {
    if (width - spacing <= image.width) width = image.width + 40 + spacing;
    if (image.height > 0) height += image.height + 10;
  }
  const minimum = minimumHeights[Math.min(node.depth, 2)];
  return { width, height: height - 10 > minimum ? height : minimum };
}

/** Measures nodes and writes their sizes into the records, in the order in which the layout reads them. */
function measureNodes(nodes: readonly Measured[], theme: TreeTheme, treeDirection: string): void {
  const isVertical = treeDirection === TREE_DIRECTION.ORGANIZATION;
  const texts = calculateContentSize(nodes, theme);
  nodes.forEach((node, i) => {
    const { width, height } = calculateNodeWidthAndHeight(texts[i], node);
    const size = isVertical ? [width - 50, height + (node.depth === 0 ? 100 : 80)] : [height, width];
    Object.assign(node.data, { size, realW: width, realH: height });
  });
}

/** The node and all below it, folded or not, are measured anew when they are shown next. */
export function forgetSizes(root: MindMapNode): void {
  for (const node of walkTree(root)) delete node.size;
}

/** Measures what is shown of a tree; what has a size keeps it, unless all are wanted. */
export function resetNodeSize(
  root: MindMapNode,
  theme: TreeTheme,
  isForced: boolean,
  treeDirection: string,
): void {
  if (isForced) forgetSizes(root);
  const nodes: Measured[] = [];
  const collect = (data: MindMapNode, depth: number) => {
    if (!data.size?.length) nodes.push({ data, depth });
    for (const child of data.children ?? []) collect(child, depth + 1);
  };
  collect(root, 0);
  if (nodes.length) measureNodes(nodes, theme, treeDirection);
}

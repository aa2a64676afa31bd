import {
  NODE_ICON,
  REMARK_ICON,
  spacingOfNonSiblingNodes,
  TREE_DIRECTION,
  URL_ICON,
} from '../constants/layoutConstants';
import { displayMarkup } from '../render/displayMarkup';
import { levelStyle, type TreeTheme } from '../themes/TreeTheme';
import type { MindMapNode, RelatedImage } from '../tree/treeRecord';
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

/** The size of a node's text, taken from a hidden element that is styled as the node is. */
export function calculateContentSize({ data, depth }: Measured, theme: TreeTheme): Size | undefined {
  const template = document.getElementById('template');
  if (!template) return;
  const { fontSize, horizontalPadding } = levelStyle(theme, depth);
  template.style.fontSize = fontSize;
  template.style.paddingLeft = template.style.paddingRight = `${horizontalPadding}px`;
  if (data.html) template.innerHTML = displayMarkup(data.html);
  else template.textContent = data.name ?? '';
  // A fraction of a pixel less, and the last word would wrap.
  return { width: template.offsetWidth + 6, height: template.offsetHeight };
}

const minimumHeights = [48, 44, 38];

/** The node's box, with the gap that follows it. */
export function calculateNodeWidthAndHeight(node: Measured, theme: TreeTheme): Size {
  const { relatedUrl, remark, icons, relatedImage } = node.data;
  const text = calculateContentSize(node, theme);
  if (!text) return { width: 0, height: 0 };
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

/** Writes the node's size into its record, in the order in which the layout reads it. */
export function resetSingleNodeSize(node: Measured, theme: TreeTheme, treeDirection: string): void {
  const { width, height } = calculateNodeWidthAndHeight(node, theme);
  const isVertical = treeDirection === TREE_DIRECTION.ORGANIZATION;
  node.data.size = isVertical ? [width - 50, height + (node.depth === 0 ? 100 : 80)] : [height, width];
  node.data.realW = width;
  node.data.realH = height;
}

/** Measures the node and what is shown below it; what has a size keeps it, unless forced. */
export function resetNodeSize(
  data: MindMapNode,
  theme: TreeTheme,
  force: boolean,
  treeDirection: string,
  depth = 0,
): void {
  if (force || !data.size?.length) resetSingleNodeSize({ data, depth }, theme, treeDirection);
  for (const child of data.children ?? []) resetNodeSize(child, theme, force, treeDirection, depth + 1);
}

import { displayMarkup } from '../../base/richText/displayMarkup';
import type { MindMapNode, RelatedImage } from '../../base/tree/treeRecord';
import { badgesWidth, isFilled } from '../badges';
import { NODE_ICON, RECT_STYLE, spacingOfNonSiblingNodes } from '../layoutConstants';
import { levelStyle, type TreeTheme } from '../themes/TreeTheme';
import type { LayoutNode } from './LayoutNode';

export interface Size {
  width: number;
  height: number;
}

/** For an image that says nothing of its size; the outline shows the same. */
const defaultImageSize = 72;

/** The size that a node's image is shown in. */
export function getImageBoundingRect(image: RelatedImage | undefined): Size {
  if (!image || !isFilled(image)) return { width: 0, height: 0 };
  const width = Number(image.resizeWidth || image.width) || defaultImageSize;
  const height = Number(image.resizeHeight || image.height) || defaultImageSize;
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
  const { icons, relatedImage } = node.data;
  const spacing = spacingOfNonSiblingNodes(node);
  const image = getImageBoundingRect(relatedImage);
  let width =
    text.width +
    spacing +
    badgesWidth(node.data) +
    (icons?.length ? icons.length * NODE_ICON.WIDTH + NODE_ICON.PADDING : 0);
  let { height } = text;
  if (image.width) {
    if (width - spacing <= image.width) width = image.width + 40 + spacing;
    if (image.height > 0) height += image.height + 10;
  }
  const minimum = minimumHeights[Math.min(node.depth, 2)];
  return { width, height: height - 10 > minimum ? height : minimum };
}

interface Known extends Size {
  /** What it was measured from: as long as that is the same, the size is too. */
  from: readonly unknown[];
}

/** Kept beside the records: notes have no use for them. */
const known = new WeakMap<MindMapNode, Known>();
const unknownSize: Size = { width: 0, height: 0 };

/** A node's box, with the gap that follows it. */
export const sizeOf = (record: MindMapNode): Size => known.get(record) ?? unknownSize;

/** For what isn't measured: the place of a node that is being dragged. */
export const setSize = (record: MindMapNode, size: Size): void =>
  void known.set(record, { ...size, from: [] });

function sourcesOf({ data, depth }: Measured, theme: TreeTheme): unknown[] {
  const { fontSize, horizontalPadding } = levelStyle(theme, depth);
  const image = getImageBoundingRect(data.relatedImage);
  return [
    ...[data.html, data.name, Math.min(depth, 2), fontSize, horizontalPadding, image.width, image.height],
    ...[badgesWidth(data), data.icons?.length ?? 0],
  ];
}

/** Measures what is shown of a tree, as far as it has changed; with `isForced` all of it. */
export function resetNodeSize(root: MindMapNode, theme: TreeTheme, isForced: boolean): void {
  const nodes: (Measured & { from: unknown[] })[] = [];
  const collect = (data: MindMapNode, depth: number) => {
    const from = sourcesOf({ data, depth }, theme);
    const before = known.get(data)?.from;
    if (isForced || !before || from.some((value, i) => value !== before[i]))
      nodes.push({ data, depth, from });
    for (const child of data.children ?? []) collect(child, depth + 1);
  };
  collect(root, 0);
  if (nodes.length === 0) return;
  const texts = calculateContentSize(nodes, theme);
  for (const [i, node] of nodes.entries())
    known.set(node.data, { ...calculateNodeWidthAndHeight(texts[i], node), from: node.from });
}

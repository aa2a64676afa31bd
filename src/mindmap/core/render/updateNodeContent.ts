/*
 * Places a node's group and drag section and draws its box with the text. Positions come from the
 * layout's position map, sizes from the measured data and colours from the theme's level style.
 * The view remembers the place, style and text last written, and the updates compare against these
 * to leave the page alone when nothing has changed. Code that alters those elements by other means
 * must keep this memory in step.
 */
import { displayMarkup, opacityOf } from '../../base/richText/displayMarkup';
import { setAttributes } from '../../base/ui/svgElement';
import { badgesWidth } from '../badges';
import type { LayoutNode } from '../layout/LayoutNode';
import { getImageBoundingRect, sizeOf } from '../layout/measureNode';
import { anchorOf, boxWidth, dragSectionOf } from '../layout/nodeBox';
import {
  DEFAULT_OPACITY,
  DRAG_PLACEHOLDER_ID,
  NODE_ICON,
  RECT_STYLE,
  TREE_DIRECTION,
} from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';
import { levelStyle, type TreeTheme } from '../themes/TreeTheme';
import type { NodeView } from './NodeView';

const cornerRadius = 8;
const placeholderSize = { width: 81, height: 30 };

/** The node hangs below its point, rather than beside it. */
export const isVertical = (layout: TreeLayout): boolean =>
  layout.treeDirection === TREE_DIRECTION.ORGANIZATION;

/**
 * Undefined as long as the layout holds no position for the node.
 */
export const getNodeDirection = (layout: TreeLayout, { id }: { id: string }): string | undefined =>
  layout.allPositionMap.get(id)?.direction;

export function updateNodeGroup(view: NodeView, layout: TreeLayout): void {
  const { x, y } = anchorOf(view.node, layout.allPositionMap);
  // Moving a node touches only the group's transform; what lies inside is placed relative to it.
  if (view.place?.x === x && view.place.y === y) return;
  view.place = { x, y };
  setAttributes(view.group, { transform: `translate(${x},${y})` });
}

export function updateNodeDragSection(view: NodeView, layout: TreeLayout): void {
  setAttributes(view.dragSection, { ...dragSectionOf(view.node, layout.allPositionMap) });
}

/**
 * The drop placeholder takes its own theme colours, or the root's where the theme has none. Only
 * the root and the first level have a filled box.
 */
function getNodeBgColor({ node, id }: NodeView, { theme }: TreeLayout): string {
  if (id === DRAG_PLACEHOLDER_ID) return (theme.PLACEHOLDER ?? theme.ROOT).backgroundColor;
  return node.depth > 1 ? 'transparent' : levelStyle(theme, node.depth).backgroundColor;
}

/** How far from the box's left edge the letters begin: behind the icons, if there are some. */
export const textStart = ({ data, depth }: LayoutNode, theme: TreeTheme): number =>
  data.icons?.length
    ? 46 + (data.icons.length - 1) * NODE_ICON.WIDTH
    : levelStyle(theme, depth).horizontalPadding;

/** The box with its text. Its looks stand on the element itself: an exported picture has no style sheet. */
export function updateNodeContent(view: NodeView, layout: TreeLayout): void {
  const { node, container, text, group } = view;
  const { data, depth } = node;
  const { theme } = layout;
  const isPlaceholder = view.id === DRAG_PLACEHOLDER_ID;
  const size = isPlaceholder ? placeholderSize : { width: boxWidth(node), height: sizeOf(data).height };
  const { BORDER_WIDTH } = RECT_STYLE;
  // The container is larger than the box by the border on each side, and the text's margin of the
  // same width fills that gap.
  const [width, height] = [size.width + 2 * BORDER_WIDTH, size.height + 2 * BORDER_WIDTH];
  setAttributes(group, { opacity: opacityOf(data.html) ?? DEFAULT_OPACITY });
  setAttributes(
    container,
    isVertical(layout)
      ? { width, height, x: -width / 2, y: -BORDER_WIDTH }
      : { width, height, x: 0, y: -height / 2 },
  );

  const style = levelStyle(theme, depth);
  const image = getImageBoundingRect(data.relatedImage).height;
  const badges = badgesWidth(data);
  // Leaves room for the badges, at least 30 plus 12: a badge width of 20 gives 42, one of 50 gives
  // 62.
  const right = badges ? 12 + Math.max(badges, 30) : style.horizontalPadding;
  const left = textStart(node, theme);
  const frame = depth === 0 && theme.ROOT.nodeStrokeColor;
  // The image stands above the text, so the top padding grows with it: 80 for an image 60 high, 10
  // without one. With `border-box` the paddings count within the given width and height.
  const looks = `margin:${BORDER_WIDTH}px;box-sizing:border-box;width:${size.width}px;height:${size.height}px;border-radius:${cornerRadius}px;padding:${image ? image + 20 : 10}px ${right}px 10px ${left}px;color:${style.fontColor};font-size:${style.fontSize};background:${getNodeBgColor(view, layout)};line-height:1.4;white-space:pre-wrap;overflow-wrap:break-word;align-content:unsafe center;${frame ? `box-shadow:inset 0 0 0 2px ${frame};` : ''}`;

  if (view.style !== looks) {
    view.style = looks;
    text.style.cssText = looks;
  }

  const markup = data.html ? displayMarkup(data.html) : undefined;
  // The prefix keeps a plain name apart from markup that reads the same, so a change from one to
  // the other is still written.
  const written = markup ?? `text ${data.name ?? ''}`;
  // Skipping the write also leaves in place whatever other code has changed inside the element
  // since.
  if (view.written === written) return;
  view.written = written;
  // A plain name is set as text, so a "<" in it shows as a character; only `displayMarkup` output
  // is parsed as HTML.
  if (markup === undefined) text.textContent = data.name ?? '';
  else text.innerHTML = markup;
}

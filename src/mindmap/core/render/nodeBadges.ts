/*
 * Draws the badges at a node's right end and the icons at its left, into elements that the node's
 * view holds. Both update functions first ask `view.part` for their element, handing it a maker
 * when there is something to show and undefined when there is not, and then set the position.
 * Listeners are attached inside the makers, so they call the gestures that were passed in when the
 * element was made. Places are relative to the node's own origin: the middle of the left edge, or
 * the middle of the top edge in a vertical layout.
 */
import { nodeIcons } from '../../base/icons/nodeIcons';
import { setAttributes, svgAddress, svgElement } from '../../base/ui/svgElement';
import { type Badge, badgesWidth, isFilled } from '../badges';
import { getImageBoundingRect, sizeOf } from '../layout/measureNode';
import { boxWidth } from '../layout/nodeBox';
import { NODE_DRAG_DETECTION_SECTION, NODE_ICON } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';
import { levelStyle } from '../themes/TreeTheme';
import type { NodeView } from './NodeView';
import { isVertical } from './updateNodeContent';

/** What a hover, a click or a leaving pointer on a badge does. */
export interface BadgeGestures {
  over: Record<Badge['field'], (view: NodeView, badge: SVGElement) => void>;
  click: Record<Badge['field'], (view: NodeView, badge: SVGElement, event: Event) => void>;
  badgeOut(): void;
  nodeOut(view: NodeView, event: MouseEvent): void;
  iconClick(view: NodeView, icon: string, badge: SVGElement, event: Event): void;
  iconOut(): void;
}

const size = 20;
/** Stays free at the box's right end. */
const inset = 10;

/**
 * Measures from the box's right end, so a larger offset stands further left. With a width of 200
 * and an offset of 20, x is 170 beside the parent. An image 60 high gives a shift of 35, and y
 * becomes 25.
 */
function badgePlace(view: NodeView, layout: TreeLayout, offset: number) {
  const { data } = view.node;
  const realH = sizeOf(data).height;
  const { height } = getImageBoundingRect(data.relatedImage);
  const width = boxWidth(view.node);
  // Below an image, the badges stand beside the text.
  const below = height ? (height + 10) / 2 : 0;
  return isVertical(layout)
    ? { x: width / 2 - offset - inset, y: realH / 2 - size / 2 + below }
    : { x: width - offset - inset, y: -size / 2 + below };
}

export function updateNodeBadge(
  view: NodeView,
  layout: TreeLayout,
  gestures: BadgeGestures,
  badge: Badge,
): void {
  const { data, depth } = view.node;
  const { field, className } = badge;
  const make = () => {
    const made = svgElement('image', { class: className, width: size, height: size });
    made.addEventListener('mouseenter', () => gestures.over[field](view, made));
    made.addEventListener('mouseleave', gestures.badgeOut);
    made.addEventListener('click', event => {
      // Keeps the click from listeners further up, which would otherwise take it as a click on the
      // node.
      event.stopPropagation();
      // A double click opens a link once.
      if (event.detail < 2) gestures.click[field](view, made, event);
    });
    return made;
  };
  const drawn = view.part(field, isFilled(data[field]) ? make : undefined);
  // Set on each call, because the picture depends on the theme's level style and the offset on the
  // node's data.
  if (drawn)
    setAttributes(drawn, {
      ...badgePlace(view, layout, badgesWidth(data, badge)),
      href: svgAddress(badge.picture(levelStyle(layout.theme, depth), data)),
    });
}

export function updateNodeIcon(view: NodeView, layout: TreeLayout, gestures: BadgeGestures): void {
  const { icons = [], relatedImage } = view.node.data;
  const group = view.part(
    'icons',
    icons.length ? () => svgElement('g', { class: 'node__custom-icon' }) : undefined,
  );
  if (!group) return;
  const key = icons.join(' ');
  const { height } = getImageBoundingRect(relatedImage);
  // The vertical origin is the top centre, so the icons go back by half the width and down by half
  // the height to reach the middle of the left edge.
  const start = isVertical(layout)
    ? { x: -boxWidth(view.node) / 2, y: sizeOf(view.node.data).height / 2 }
    : { x: 0, y: 0 };
  const below = height ? (height + 10) / 2 : 0;
  setAttributes(group, {
    transform: `translate(${start.x + NODE_DRAG_DETECTION_SECTION.LEFT},${start.y + below})`,
  });
  // The place is set before this check, since a box can change its size while its icons stay the
  // same. Only the rebuilding of the pictures is skipped.
  if (group.dataset.icons === key) return;
  group.dataset.icons = key;
  group.replaceChildren(
    ...icons.flatMap((icon, i) => {
      const x = i * NODE_ICON.WIDTH;
      // The own-property check keeps a name such as "constructor" from finding something
      // inherited; an unlisted icon gets no address.
      const picture = svgElement('image', {
        class: 'node__custom-icon-image',
        width: NODE_ICON.WIDTH,
        height: NODE_ICON.HEIGHT,
        x,
        y: -NODE_ICON.HEIGHT / 2,
        href: Object.hasOwn(nodeIcons, icon) ? nodeIcons[icon] : undefined,
      });
      picture.addEventListener('click', event => gestures.iconClick(view, icon, picture, event));
      picture.addEventListener('mouseleave', gestures.iconOut);
      // SVG paints in document order, so the circle has to come first to lie behind its picture.
      return [
        svgElement('circle', { class: 'node__custom-icon-bg', r: 12, cx: x + 12, cy: 0, fill: '#fff' }),
        picture,
      ];
    }),
  );
}

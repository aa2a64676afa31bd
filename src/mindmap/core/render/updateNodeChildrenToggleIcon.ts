/*
 * Draws the round button that folds and unfolds a node's children, with the number of nodes behind
 * it. Each update works out afresh which toggles the node needs, then goes through the three
 * possible sides and draws or drops the part for each. The state comes from the node's data:
 * children held in `_children` count as folded away. Clicks go to the callback with the side, and
 * nothing here changes the data itself.
 */
import type { MindMapNode } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';
import { setAttributes, svgElement } from '../../base/ui/svgElement';
import { sizeOf } from '../layout/measureNode';
import { boxWidth } from '../layout/nodeBox';
import { type Side, sideState } from '../layout/sides';
import { TREE_DIRECTION, VERTICAL_TOGGLE_DEVIATION } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';
import type { NodeView } from './NodeView';
import { getNodeDirection, isVertical } from './updateNodeContent';

const { LEFT, RIGHT, BOTH, DENDRIFORM } = TREE_DIRECTION;

/** The badge's width for a count of hidden nodes: the circle, then the digits. */
const countNodeWidth = (count: number): number => 36 + 7 * String(count).length;

/**
 * Walks whole subtrees, not just the direct children, so the cost grows with the size of the
 * branch.
 */
const countNodeAmount = (nodes: MindMapNode[]): number =>
  nodes.reduce((sum, node) => sum + [...walkTree(node)].length, 0);

/**
 * `side` is set only for the root of a map that grows both ways; elsewhere it stays undefined, and
 * the update looks the toggle up by that.
 */
interface Toggle {
  id: string;
  side?: Side;
  isFolded: boolean;
  count: number;
}

/** One for each node with children; the root of a map that grows both ways has one for each side. */
function togglesOf({ node }: NodeView, layout: TreeLayout): Toggle[] {
  const { children, _children } = node.data;
  if (node.depth === 0 && layout.treeDirection === BOTH)
    return ([RIGHT, LEFT] as const).flatMap((side, i) => {
      const state = sideState(node.data, side);
      const nodes = [...state.children, ...state._children];
      const toggle = { id: `node__circle-group-${i}`, side, isFolded: !state.isShow };
      // A side without nodes yields an empty list, which `flatMap` drops, so it gets no toggle.
      return nodes.length ? [{ ...toggle, count: countNodeAmount(nodes) }] : [];
    });
  const nodes = [...(children ?? []), ...(_children ?? [])];
  return nodes.length
    ? [{ id: '', isFolded: Boolean(_children?.length), count: countNodeAmount(nodes) }]
    : [];
}

/** Where the circle's centre stands, and which way the count goes from there. */
function placeOf(view: NodeView, layout: TreeLayout, side: Side | undefined) {
  const { depth, data } = view.node;
  const { height } = sizeOf(data);
  if (isVertical(layout)) return { x: 0, y: height + VERTICAL_TOGGLE_DEVIATION, towards: 1 };
  if (depth === 0 && layout.treeDirection === DENDRIFORM)
    return { x: boxWidth(view.node) / 2, y: height / 2 + 6, towards: 1 };
  // The given side comes first, because a root with two toggles can't take both from its one
  // layout direction. The circle's radius is 12, so at -12 it just touches the box's left edge.
  if ((side ?? getNodeDirection(layout, data)) === LEFT) return { x: -12, y: 0, towards: -1 };
  return { x: boxWidth(view.node) + 12, y: 0, towards: 1 };
}

export type OnToggle = (view: NodeView, side: Side | undefined, event: Event) => void;

export function updateNodeChildrenToggleIcon(view: NodeView, layout: TreeLayout, onToggle: OnToggle): void {
  const toggles = togglesOf(view, layout);
  // All three kinds are visited, even those not needed now. When a map stops growing both ways,
  // this clears the root's two side toggles.
  for (const side of [undefined, RIGHT, LEFT]) {
    const toggle = toggles.find(candidate => candidate.side === side);
    const kind = `toggle ${side ?? ''}`;
    if (!toggle) {
      view.part(kind, undefined);
      continue;
    }
    const group = view.part(kind, () => {
      const made = svgElement('g', { class: 'node__circle-group' });
      const circle = svgElement('circle', { class: 'node__circle', r: 12 });
      circle.addEventListener('click', event => onToggle(view, side, event));
      // A text that is being written stays open, and so keeps the focus.
      circle.addEventListener('mousedown', event => event.preventDefault());
      // `drawToggle` takes these children by position, so the order must match there. It is also
      // the paint order: the circle covers the near end of the count's box, and the sign lies on
      // the circle.
      made.append(
        svgElement('rect', { class: 'node__circle-count', rx: 10, height: 24 }),
        svgElement('text', { 'font-size': 12, 'text-anchor': 'middle' }),
        circle,
        svgElement('path', { class: 'node__circle-icon', 'stroke-width': 1.6, 'stroke-linecap': 'round' }),
      );
      return made;
    })!;
    drawToggle(group, toggle, placeOf(view, layout, side), layout);
  }
}

function drawToggle(
  group: SVGElement,
  { id, isFolded, count }: Toggle,
  { x, y, towards }: { x: number; y: number; towards: number },
  { theme, onPhone }: TreeLayout,
): void {
  const [badge, text, circle, icon] = group.children;
  // A count of 12 gives 36 + 14 = 50. Towards the right the box runs from -12 to 38 with its text
  // centred at 24; towards the left it runs from -38 to 12 with the text at -24.
  const width = countNodeWidth(count);
  const { NODE_OPERATIONS, TOGGLEICON } = theme;
  // An unfolded toggle is hidden except on a phone. Being a presentation attribute, this yields to
  // any style sheet rule for visibility.
  setAttributes(group, {
    id: id || undefined,
    transform: `translate(${x},${y})`,
    visibility: isFolded || onPhone ? 'visible' : 'hidden',
  });
  const hidden = isFolded ? undefined : 'none';
  setAttributes(badge, {
    x: towards > 0 ? -12 : 12 - width,
    y: -12,
    width,
    fill: TOGGLEICON.backgroundColor,
    display: hidden,
  });
  setAttributes(text, { x: towards * (width / 2 - 1), y: 4, fill: TOGGLEICON.fontColor, display: hidden });
  text.textContent = String(count);
  setAttributes(circle, {
    fill: NODE_OPERATIONS.backgroundColor,
    stroke: NODE_OPERATIONS.borderColor,
    'stroke-width': NODE_OPERATIONS.borderWidth,
  });
  // A plus when folded, a minus when open.
  setAttributes(icon, { d: isFolded ? 'M-4,0H4M0,-4V4' : 'M-4,0H4', stroke: '#424242' });
}

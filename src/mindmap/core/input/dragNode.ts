/*
 * Drags a node with the mouse while a placeholder shows where it would land. A press starts
 * listening; past the threshold, a `DropPlace` is put in `layout.dropPlace`, and each further move
 * runs through `movePlaceholder` and `placeAt`, which turn the pointer's position into a parent,
 * an index and perhaps a side. Only when that place changes is the tree drawn again. The end of
 * the drag clears the shared state first and then hands the last place to `layout.changes`.
 */
import type { MindMapNode } from '../../base/tree/treeRecord';
import { locate } from '../../base/tree/walkTree';
import type { LayoutNode } from '../layout/LayoutNode';
import { type Side, sideOf, sideState, toggleSide } from '../layout/sides';
import { toggleChildren } from '../layout/toggleChildren';
import { DRAG_PLACEHOLDER_ID, spacingOfNonSiblingNodes, TREE_DIRECTION } from '../layoutConstants';
import type { NodeView } from '../render/NodeView';
import type { TreeLayout } from '../TreeLayout';

const { LEFT, RIGHT, BOTH, ORGANIZATION } = TREE_DIRECTION;

/** Where the dragged node would go: counted without itself. */
export interface DropPlace {
  dragged: MindMapNode;
  placeholder: MindMapNode;
  parentId: string;
  /**
   * With siblings A, B, C and B dragged, the place after C is 2, since only A and C are counted.
   */
  index: number;
}

const threshold = 4;
/** So far outside the tree, the drag ends. */
const reach = 150;

function placeholderFor(layout: TreeLayout, direction: string | undefined): MindMapNode {
  const width = 81 + spacingOfNonSiblingNodes();
  const isVertical = layout.treeDirection === ORGANIZATION;
  // `size` puts the extent across the siblings first: the width in an ORGANIZATION tree, the
  // height in the others.
  return {
    id: DRAG_PLACEHOLDER_ID,
    name: '',
    direction,
    realW: width,
    realH: 30,
    size: isVertical ? [width - 50, 110] : [30, width],
  };
}

/** The pointer on the near half of a node means before it, on the far half after it, beyond it below it. */
function placeAt(target: LayoutNode, layout: TreeLayout, x: number, y: number) {
  const box = layout.renderer.viewOf(target.data.id)?.container.getBoundingClientRect();
  if (!box) return;
  const direction = layout.allPositionMap.get(target.data.id)?.direction;
  const isVertical = layout.treeDirection === ORGANIZATION;
  const isBeyond = isVertical ? y > box.bottom : direction === LEFT ? x < box.left : x > box.right;
  // The root has no siblings to go between, so anywhere on it means "into it".
  if (!target.parent || isBeyond) {
    const isLeft = x < box.left + box.width / 2;
    // Only the root of a BOTH tree has two sides to choose from. If its box spans 300 to 500, a
    // pointer at 350 is left of the middle, 400, and gives LEFT.
    const side: Side | undefined =
      target.parent || layout.treeDirection !== BOTH ? undefined : isLeft ? LEFT : RIGHT;
    return { parent: target, side };
  }
  // The exact middle still counts as before: in a box with top 100 and height 40, y 120 is before
  // and y 121 after.
  const isAfter = isVertical ? x > box.left + box.width / 2 : y > box.top + box.height / 2;
  return { parent: target.parent, before: isAfter ? undefined : target, after: isAfter ? target : undefined };
}

function unfold(node: MindMapNode, layout: TreeLayout, side: Side | undefined): void {
  if (!node._children?.length) return;
  if (!side) toggleChildren(node, layout.treeDirection);
  else if (!sideState(node, side).isShow) toggleSide(node, side);
}

function movePlaceholder(drop: DropPlace, layout: TreeLayout, x: number, y: number): void {
  const target = layout.targetNodeForDrag;
  // Over the placeholder itself the place stays as it is; measured against its own box, it would
  // move away from under the pointer.
  if (!target || target.data.id === DRAG_PLACEHOLDER_ID) return;
  const place = placeAt(target, layout, x, y);
  if (!place) return;
  const { parent, side, before, after } = place;
  // Unfolding comes before the children are read, so that the index below counts those just shown.
  if (parent === target) unfold(parent.data, layout, side);
  const others = (parent.data.children ?? []).filter(child => child !== drop.dragged);
  const beside = before ?? after;
  // Among A, C, D, before C gives 1 and after C gives 2; without a neighbour the node goes to the
  // end, 3.
  const index = beside ? others.indexOf(beside.data) + (after ? 1 : 0) : others.length;
  const isFirstLevel = parent.depth === 0 && layout.treeDirection === BOTH;
  // Over the root the pointer's half decides; beside a first-level node, that neighbour's side
  // does. Elsewhere there is no side to keep.
  const direction = isFirstLevel ? (side ?? (beside && sideOf(beside.data))) : undefined;
  const { placeholder } = drop;
  // Without this, each mouse move over the same half would draw the whole tree again.
  if (drop.parentId === parent.data.id && drop.index === index && placeholder.direction === direction) return;
  Object.assign(drop, { parentId: parent.data.id, index });
  placeholder.direction = direction;
  layout.update({ isContentChange: false });
}

/** Follows the pointer from its press on a node: beyond a few pixels, the node goes with it. */
export function startDrag(view: NodeView, layout: TreeLayout, press: MouseEvent): void {
  const { data, depth } = view.node;
  const from = locate(layout.data, data.id);
  if (depth === 0 || !from?.parent || layout.editingNode?.data.id === data.id) return;
  const { parent } = from;

  const move = (event: MouseEvent) => {
    const { clientX: x, clientY: y } = event;
    if (!layout.dropPlace) {
      // Moving 3 pixels across and 2 down makes about 3.6 and is still a click; 3 and 3 make about
      // 4.2 and begin the drag.
      if (Math.hypot(x - press.clientX, y - press.clientY) < threshold) return;
      layout.editingNode = null;
      layout.template.removeModal();
      layout.template.removeRemarkModal();
      layout.template.removeDesktopImageToolbar();
      // The node's own index is already right for a list without it, as only the siblings before
      // it count.
      const index = parent.children?.indexOf(data) ?? 0;
      const placeholder = placeholderFor(layout, data.direction);
      layout.dropPlace = { dragged: data, placeholder, parentId: parent.id, index };
      layout.treeContainer.classList.add('dragging');
      layout.update({ isContentChange: false });
    }
    event.preventDefault();
    layout.template.generateDragNodePlaceholder(view.node, event);
    const tree = layout.groupContainer.getBoundingClientRect();
    const isFar =
      x < tree.left - reach || x > tree.right + reach || y < tree.top - reach || y > tree.bottom + reach;
    // Going too far doesn't cancel: it ends the drag as a release would, with the last place
    // found.
    if (isFar) end();
    else movePlaceholder(layout.dropPlace, layout, x, y);
  };

  const end = () => {
    window.removeEventListener('mousemove', move);
    window.removeEventListener('mouseup', end);
    const drop = layout.dropPlace;
    // Released before the threshold, the press was a plain click, which must go through.
    if (!drop) return;
    layout.dropPlace = null;
    layout.treeContainer.classList.remove('dragging');
    layout.template.removeDragNodePlaceholder();
    // The click that ends the drag selects nothing.
    const swallow = (event: Event) => event.stopPropagation();
    window.addEventListener('click', swallow, { capture: true, once: true });
    // If no click follows, as when the drag ended by distance, the timeout takes the listener away
    // before it can swallow a later, real click.
    setTimeout(() => window.removeEventListener('click', swallow, { capture: true }));
    const { parentId, index, placeholder } = drop;
    layout.changes.handleNodeDrag(data.id, { parentId, index, direction: placeholder.direction });
  };

  // Listening on the window keeps the drag going when the pointer leaves the node, whose element
  // may be redrawn meanwhile.
  window.addEventListener('mousemove', move);
  window.addEventListener('mouseup', end);
}

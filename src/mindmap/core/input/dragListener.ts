import type { MindMapNode } from '../../base/tree/treeRecord';
import { locate } from '../../base/tree/walkTree';
import type { LayoutNode } from '../layout/LayoutNode';
import { setSize } from '../layout/measureNode';
import { type Side, sideOf } from '../layout/sides';
import { toggleChildren, unfold } from '../layout/toggleChildren';
import { DRAG_PLACEHOLDER_ID, spacingOfNonSiblingNodes, TREE_DIRECTION } from '../layoutConstants';
import type { NodeView } from '../render/NodeView';
import type { TreeLayout } from '../TreeLayout';

const { LEFT, RIGHT, BOTH, ORGANIZATION } = TREE_DIRECTION;

/** Where the dragged node would go: counted without itself. */
export interface DropPlace {
  dragged: MindMapNode;
  placeholder: MindMapNode;
  parentId: string;
  index: number;
  /** What the pointer has unfolded on its way. */
  opened: { record: MindMapNode; side?: Side }[];
}

const threshold = 4;
/** So far outside the tree, the drag ends. */
const reach = 150;

function placeholderFor(direction: string | undefined): MindMapNode {
  const placeholder = { id: DRAG_PLACEHOLDER_ID, name: '', direction };
  setSize(placeholder, { width: 81 + spacingOfNonSiblingNodes(), height: 30 });
  return placeholder;
}

/** The pointer on the near half of a node means before it, on the far half after it, beyond it below it. */
function placeAt(target: LayoutNode, layout: TreeLayout, x: number, y: number) {
  const box = layout.renderer.viewOf(target.data.id)?.container.getBoundingClientRect();
  if (!box) return;
  const direction = layout.allPositionMap.get(target.data.id)?.direction;
  const isVertical = layout.treeDirection === ORGANIZATION;
  const isBeyond = isVertical ? y > box.bottom : direction === LEFT ? x < box.left : x > box.right;
  if (!target.parent || isBeyond) {
    const isLeft = x < box.left + box.width / 2;
    const side: Side | undefined =
      target.parent || layout.treeDirection !== BOTH ? undefined : isLeft ? LEFT : RIGHT;
    return { parent: target, side };
  }
  const isAfter = isVertical ? x > box.left + box.width / 2 : y > box.top + box.height / 2;
  return { parent: target.parent, before: isAfter ? undefined : target, after: isAfter ? target : undefined };
}

function movePlaceholder(drop: DropPlace, layout: TreeLayout, x: number, y: number): void {
  const target = layout.targetNodeForDrag;
  // Until the next drawing, the dragged branch itself is still under the pointer.
  if (!target || target.data.id === DRAG_PLACEHOLDER_ID || locate(drop.dragged, target.data.id)) return;
  const place = placeAt(target, layout, x, y);
  if (!place) return;
  const { parent, side, before, after } = place;
  const folded = parent.data._children?.length ?? 0;
  if (parent === target && folded) unfold(parent.data, layout.treeDirection, side ?? RIGHT);
  const hasUnfolded = folded > (parent.data._children?.length ?? 0);
  if (hasUnfolded) drop.opened.push({ record: parent.data, side });
  const others = (parent.data.children ?? []).filter(child => child !== drop.dragged);
  const beside = before ?? after;
  const index = beside ? others.indexOf(beside.data) + (after ? 1 : 0) : others.length;
  const isFirstLevel = parent.depth === 0 && layout.treeDirection === BOTH;
  const direction = isFirstLevel ? (side ?? (beside && sideOf(beside.data))) : undefined;
  const { placeholder } = drop;
  const staysPut =
    drop.parentId === parent.data.id && drop.index === index && placeholder.direction === direction;
  if (staysPut && !hasUnfolded) return;
  Object.assign(drop, { parentId: parent.data.id, index });
  placeholder.direction = direction;
  layout.update({ isContentChange: false });
}

/** Follows the pointer from its press on a node: beyond a few pixels, the node goes with it. */
export function dragListener(view: NodeView, layout: TreeLayout, press: MouseEvent): void {
  const { data, depth } = view.node;
  const from = locate(layout.data, data.id);
  if (depth === 0 || !from?.parent || layout.editingNode?.data.id === data.id) return;
  const { parent } = from;
  const { data: tree, life } = layout;
  const whole = layout.groupContainer.getBoundingClientRect();

  const move = (event: MouseEvent) => {
    const { clientX: x, clientY: y } = event;
    // Where a menu opened over the page, its release was never told.
    if (!event.buttons || !layout.canWrite || layout.data !== tree) return end();
    if (!layout.dropPlace) {
      if (Math.hypot(x - press.clientX, y - press.clientY) < threshold) return;
      layout.finishWriting();
      const index = parent.children?.indexOf(data) ?? 0;
      const placeholder = placeholderFor(data.direction);
      layout.dropPlace = { dragged: data, placeholder, parentId: parent.id, index, opened: [] };
      layout.treeContainer.classList.add('dragging');
      layout.update({ isContentChange: false });
    }
    event.preventDefault();
    layout.template.generateDragNodePlaceholder(view.node, event);
    // Without a large branch the tree is smaller than where one was going.
    const isFar = [whole, layout.groupContainer.getBoundingClientRect()].every(
      ({ left, right, top, bottom }) =>
        x < left - reach || x > right + reach || y < top - reach || y > bottom + reach,
    );
    if (isFar) end();
    else movePlaceholder(layout.dropPlace, layout, x, y);
  };

  const end = () => {
    for (const stop of listeners) stop();
    layout.treeContainer.classList.remove('dragging');
    layout.template.removeDragNodePlaceholder();
    const drop = layout.dropPlace;
    if (!drop) return;
    layout.dropPlace = null;
    // The drop itself unfolds where the node has gone, and undo folds that again.
    for (const { record, side } of drop.opened) toggleChildren(record, layout.treeDirection, side);
    layout.update({ isContentChange: false });
    // The click that ends the drag selects nothing.
    life.setTimeout(life.listen(window, 'click', event => event.stopPropagation(), true));
    const { parentId, index, placeholder } = drop;
    layout.changes.handleNodeDrag(data.id, { parentId, index, direction: placeholder.direction });
  };

  const listeners = [
    life.listen(window, 'mousemove', move),
    life.listen(window, 'mouseup', end),
    // Of what is selected, such as a clicked picture, the browser would begin a drag of its own, and tell no more.
    life.listen(window, 'dragstart', event => event.preventDefault()),
  ];
}

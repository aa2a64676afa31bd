/*
 * Follows one drag from press to release. Moves only draw: each frame shows a badge at the pointer
 * and a line where the node would land, and keeps the target and position in fields. The drop
 * reads those fields, clears the drag and only then changes the tree with a single action, so a
 * drag that is given up leaves the tree as it was.
 */
import { DRAG_LINE_ID, DRAG_MODAL_ID, NODE_CONTENT_CLASSNAME, ROOT_NODE_CLASSNAME } from '../constants';
import { nodeElementOf, treeContainer } from '../nodeElements';
import { cancelAllSelectedNodes, dragNode, type NodeDrop } from '../store/actions';
import { appStore } from '../store/appStore';
import { neighboursOf } from '../tree/shownNodes';

const { dispatch, getState } = appStore;
/** Near the window's edge the page moves along. */
const scrollZone = 40;

function pageElement(id: string, parent: Element): HTMLElement {
  const made = document.getElementById(id) ?? document.createElement('div');
  made.id = id;
  // A later call finds the same element by its id and moves it, so there is one badge and one
  // line.
  if (!made.isConnected) parent.append(made);
  return made;
}

/** Takes a node by its point to another place. */
export class NodeDragging {
  private dragged: HTMLElement | null = null;
  /**
   * Empty while the pointer is over no place that could take the node.
   */
  private dragTargetNodeId = '';
  private dragPosition: NodeDrop['position'] = 'before';
  private frame = 0;

  get isDragging(): boolean {
    return this.dragged !== null;
  }

  start(point: Element): void {
    dispatch(cancelAllSelectedNodes());
    this.dragged = nodeElementOf(point);
    this.dragged?.classList.add('dragging');
    document.body.classList.add('outline--dragging');
  }

  move({ clientX, clientY }: { clientX: number; clientY: number }): void {
    // Several moves within one frame are drawn once, at the last point.
    cancelAnimationFrame(this.frame);
    this.frame = requestAnimationFrame(() => this.show(clientX, clientY));
  }

  private show(x: number, y: number): void {
    const { dragged } = this;
    const container = treeContainer();
    if (!dragged || !container) return;
    const badge = pageElement(DRAG_MODAL_ID, container);
    badge.textContent = dragged.querySelector(`.${NODE_CONTENT_CLASSNAME}`)?.textContent ?? '';
    const around = container.getBoundingClientRect();
    Object.assign(badge.style, { left: `${x - around.left + 24}px`, top: `${y - around.top + 8}px` });
    if (y < scrollZone) window.scrollBy(0, -12);
    else if (y > window.innerHeight - scrollZone) window.scrollBy(0, 12);

    const target = nodeElementOf(document.elementFromPoint(x, y));
    const row = target?.firstElementChild;
    // Nothing goes beside or below the central topic's own row this way, nor into the dragged node
    // or what it contains.
    if (!target || !row || target.classList.contains(ROOT_NODE_CLASSNAME) || dragged.contains(target)) {
      this.dragTargetNodeId = '';
      document.getElementById(DRAG_LINE_ID)?.remove();
      return;
    }
    this.dragTargetNodeId = target.id;
    const text = row.querySelector('.outline__row') ?? row;
    const box = row.getBoundingClientRect();
    const { left: start, top, height } = text.getBoundingClientRect();
    // With a text at left 50, top 100 and height 20, y 105 means before; y 115 means after at x
    // 60, but child at x 70.
    if (y < top + height / 2) this.dragPosition = 'before';
    else this.dragPosition = x > start + 15 ? 'child' : 'after';
    // A child's line lies right below the row, that of after below the target's whole element,
    // with all it contains.
    const edge = { before: box.top, child: box.bottom, after: target.getBoundingClientRect().bottom };
    const from = start + (this.dragPosition === 'child' ? 20 : 0);
    Object.assign(pageElement(DRAG_LINE_ID, document.body).style, {
      top: `${edge[this.dragPosition] + window.scrollY}px`,
      left: `${from + window.scrollX}px`,
      width: `${Math.max(box.right - from, 40)}px`,
    });
  }

  drop(): void {
    // Read before the reset, which empties these fields. The reset runs ahead of the checks, so a
    // drop that moves nothing clears the page too.
    const { dragged, dragTargetNodeId, dragPosition } = this;
    const baseParent = neighboursOf(getState().data, dragged?.id ?? '').parent;
    const targetParent = neighboursOf(getState().data, dragTargetNodeId).parent;
    this.resetDragStatus();
    if (!dragged || !baseParent || !targetParent || dragged.id === dragTargetNodeId) return;
    dispatch(
      dragNode({
        position: dragPosition,
        baseNodeId: dragged.id,
        baseNodeParentId: baseParent.id,
        targetNodeId: dragTargetNodeId,
        targetNodeParentId: targetParent.id,
      }),
    );
  }

  /**
   * May be called with no drag under way, as each step then finds nothing to undo.
   */
  resetDragStatus(): void {
    cancelAnimationFrame(this.frame);
    this.dragged?.classList.remove('dragging');
    this.dragged = null;
    this.dragTargetNodeId = '';
    this.dragPosition = 'before';
    document.body.classList.remove('outline--dragging');
    for (const id of [DRAG_LINE_ID, DRAG_MODAL_ID]) document.getElementById(id)?.remove();
  }
}

import { NODE_CLASSNAME, NODE_CONTENT_CLASSNAME } from '../constants';
import { nodeElementOf } from '../nodeElements';
import {
  addToSelectedGroup,
  cancelEditNode,
  removeFromSelectedGroup,
  reverseSelectedGroup,
  selectNodesEnd,
} from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;
const isSelected = (id: string) => getState().selectedGroup.has(id);

/** Selects the nodes that the pointer passes, from the one that was pressed onwards. */
export class NodeSelecting {
  private selectedBaseNode: HTMLElement | null = null;
  private selectingDirection?: 'up' | 'down';

  handleSelectStart(pressed: Element): void {
    this.selectedBaseNode = nodeElementOf(pressed);
  }

  get isSelecting(): boolean {
    return this.selectedBaseNode !== null;
  }

  handleSelect(event: PointerEvent): void {
    const base = this.selectedBaseNode;
    const node = nodeElementOf(event.target as Element);
    const content = node?.querySelector(`.${NODE_CONTENT_CLASSNAME}`);
    if (!base || !node || !content) return;
    const { top, height } = content.getBoundingClientRect();
    const { clientY: y } = event;
    const { id } = node;

    if (node === base) {
      // Inside its own text the pointer selects letters; at the edge, the node.
      const isAtEdge = (y > top - 12 && y <= top + 2) || (y >= top + height - 2 && y < top + height + 12);
      if (isAtEdge) this.takeBase(id);
      else if (isSelected(id)) dispatch(removeFromSelectedGroup(id));
      return;
    }
    const isBelow =
      top > (base.querySelector(`.${NODE_CONTENT_CLASSNAME}`) ?? base).getBoundingClientRect().top;
    this.selectingDirection = isBelow ? 'down' : 'up';
    this.takeBase(base.id);
    if (isBelow ? y < top + 10 : y > top + height - 5) {
      if (isSelected(id)) dispatch(removeFromSelectedGroup(id));
    } else if (!isSelected(id) && !isInSelected(node)) {
      for (const child of node.querySelectorAll(`.${NODE_CLASSNAME}`))
        if (isSelected(child.id)) dispatch(removeFromSelectedGroup(child.id));
      dispatch(addToSelectedGroup(id));
    }
  }

  private takeBase(id: string): void {
    const { editNodeId, data } = getState();
    if (editNodeId) {
      dispatch(cancelEditNode());
      document.getSelection()?.removeAllRanges();
    }
    if (id !== data.id && !isSelected(id)) dispatch(addToSelectedGroup(id));
  }

  handleSelectEnd(): void {
    if (!this.selectedBaseNode) return;
    if (this.selectingDirection === 'up') dispatch(reverseSelectedGroup());
    this.selectedBaseNode = null;
    this.selectingDirection = undefined;
    if (getState().selectedGroup.size) dispatch(selectNodesEnd());
  }
}

function isInSelected(node: Element): boolean {
  for (let above = nodeElementOf(node.parentElement); above; above = nodeElementOf(above.parentElement))
    if (isSelected(above.id)) return true;
  return false;
}

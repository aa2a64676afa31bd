import { isStill } from '../../../common/dom/isStill';
import { NODE_CLASSNAME, NODE_CONTENT_CLASSNAME } from '../constants';
import { nodeElementOf, nodeInside, treeContainer } from '../nodeElements';
import {
  addToSelectedGroup,
  cancelAllSelectedNodes,
  cancelEditNode,
  removeFromSelectedGroup,
  reverseSelectedGroup,
  selectNodesEnd,
} from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;

/** Selects the nodes from the one that was pressed to the pointer, however fast it has got there. */
export class NodeSelecting {
  private selectedBaseNode: HTMLElement | null = null;
  /** Where that was, until the pointer has left it. */
  private press?: PointerEvent;
  private selectingDirection?: 'up' | 'down';

  handleSelectStart(pressed: Element, press: PointerEvent): void {
    this.selectedBaseNode = nodeElementOf(pressed);
    this.press = press;
  }

  get isSelecting(): boolean {
    return this.selectedBaseNode !== null;
  }

  handleSelect(event: PointerEvent): void {
    const { press } = this;
    if (press && isStill(press, event)) return;
    this.press = undefined;
    const base = this.selectedBaseNode;
    const { clientY: y } = event;
    const target = event.target as Element;
    // Who selects a text up to its start often draws on, past the row: it is still that row.
    const node = target.matches(`.${NODE_CLASSNAME}`)
      ? nodeInside(target, ({ top, bottom }) => y >= top && y < bottom)
      : nodeElementOf(target);
    const content = node?.querySelector(`.${NODE_CONTENT_CLASSNAME}`);
    if (!base?.isConnected || !node || !content) return;
    const { top, height } = content.getBoundingClientRect();

    if (node === base) {
      // Inside its own text the pointer selects letters; at the edge, the node.
      const isAtEdge = (y > top - 12 && y <= top + 2) || (y >= top + height - 2 && y < top + height + 12);
      select(isAtEdge ? [base] : []);
      return;
    }
    const rows = [...(treeContainer()?.querySelectorAll(`.${NODE_CLASSNAME}`) ?? [])];
    const [from, to] = [rows.indexOf(base), rows.indexOf(node)];
    this.selectingDirection = to > from ? 'down' : 'up';
    const passed = to > from ? rows.slice(from, to + 1) : rows.slice(to, from + 1).reverse();
    const hasEntered = to > from ? y >= top + 10 : y <= top + height - 5;
    select(hasEntered ? passed : passed.slice(0, -1));
  }

  handleSelectEnd(): void {
    if (!this.selectedBaseNode) return;
    if (this.selectingDirection === 'up') dispatch(reverseSelectedGroup());
    this.selectedBaseNode = null;
    this.selectingDirection = undefined;
    if (getState().selectedGroup.size) dispatch(selectNodesEnd());
  }
}

/** A selected node stands for all below it. The central topic is never among them. */
function select(rows: Element[]): void {
  if (getState().isAllNodesSelected) dispatch(cancelAllSelectedNodes());
  const { editNodeId, data, selectedGroup } = getState();
  if (editNodeId && rows.length > 0) {
    dispatch(cancelEditNode());
    document.getSelection()?.removeAllRanges();
  }
  const passed = new Set(rows.filter(({ id }) => id !== data.id));
  const isInPassed = (row: Element): boolean => {
    const above = nodeElementOf(row.parentElement);
    return above !== null && (passed.has(above) || isInPassed(above));
  };
  const wanted = new Set([...passed].filter(row => !isInPassed(row)).map(({ id }) => id));
  for (const id of selectedGroup) if (!wanted.has(id)) dispatch(removeFromSelectedGroup(id));
  for (const id of wanted) if (!selectedGroup.has(id)) dispatch(addToSelectedGroup(id));
}

import { ROOT_ID } from '../../base/pageConstants';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { locate, newNodeId, walkTree } from '../../base/tree/walkTree';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import { i18n } from '../i18n';
import type { LayoutNode } from '../layout/LayoutNode';
import { sideState, toggleSide } from '../layout/sides';
import { toggleChildren as toggle } from '../layout/toggleChildren';
import { TREE_DIRECTION } from '../layoutConstants';
import { TASK_PRIORITY, TASK_TYPE } from '../render/renderTasks';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { checkClickedNodeVisible } from '../viewport';
import { type CoreCommand, layoutOf, toRecord } from './CoreCommand';

const { BOTH, LEFT, RIGHT } = TREE_DIRECTION;
const { ADD_CHILD_NODE, ADD_SIBLING_NODE } = HISTORY_ACTION_TYPE;

/** A command on the one selected node. */
export const onSelected =
  (run: (layout: TreeLayout, node: LayoutNode) => unknown): CoreCommand =>
  core => {
    const layout = layoutOf(core);
    if (!layout.singleNode) return false;
    run(layout, layout.singleNode);
    return true;
  };

export const addChildNode: CoreCommand = core => {
  layoutOf(core).changes.handleNodeAdd({ type: ADD_CHILD_NODE });
  return true;
};

export const addSiblingNode: CoreCommand = core => {
  layoutOf(core).changes.handleNodeAdd({ type: ADD_SIBLING_NODE });
  return true;
};

/** Puts a new node between the selected one and its parent. */
export const addParentNode = onSelected((layout, { data }) => {
  const parent = locate(layout.data, data.id)?.parent;
  if (!parent?.children) return;
  const name = i18n.getString('Node.newNode');
  const added: MindMapNode = {
    id: newNodeId(),
    name,
    html: `<p>${name}</p>`,
    parent: parent.id,
    children: [data],
    direction: data.direction,
  };
  parent.children[parent.children.indexOf(data)] = added;
  data.parent = added.id;
  layout.renderer.taskQueue.enqueue({
    type: TASK_TYPE.AFTER_NODE_ADDED,
    priority: TASK_PRIORITY.LOWEST,
    needToDo() {
      const node = layout.getNode(added.id);
      if (!node) return;
      layout.handler.handleNodeClick(node, undefined, true);
      layout.handler.handleNodeEditStart(node);
    },
  });
  // The level of every node below has changed, and with it the size of its text.
  layout.update({ isFirstRender: true });
});

/** Removes the selected node; its children go up to its parent. */
export const deleteCurrentNode = onSelected((layout, { data }) => {
  const parent = locate(layout.data, data.id)?.parent;
  if (!parent?.children) return;
  const lifted = (data._children?.length ? data._children : data.children) ?? [];
  for (const node of lifted) Object.assign(node, { parent: parent.id, direction: data.direction });
  parent.children = [...parent.children.filter(node => node !== data), ...lifted];
  layout.clickedNode = null;
  layout.update({ isFirstRender: true });
});

/** While a text is written, its selection goes; else the selected node. */
export const deleteNode: CoreCommand = core => {
  const { richTextEditor } = store.getState();
  if (richTextEditor) richTextEditor.deleteFragment();
  else layoutOf(core).changes.handleNodeDelete();
  return true;
};

export const editNode: CoreCommand = core => {
  const layout = layoutOf(core);
  layout.handler.handleNodeEditStart();
  layout.track({ category: 'mindmap_editor', action: 'click_quickbar_edit', label: 'mode_mindmap' });
  return true;
};

function foldLevel(node: MindMapNode, depth: number, treeDirection: string): void {
  if (depth > 0) for (const child of node.children ?? []) foldLevel(child, depth - 1, treeDirection);
  else if (node.children?.length) toggle(node, treeDirection);
}

function unfoldAll(root: MindMapNode, treeDirection: string): void {
  for (const node of walkTree(root)) {
    if (node.id === ROOT_ID && treeDirection === BOTH) {
      for (const side of [RIGHT, LEFT] as const) if (!sideState(node, side).isShow) toggleSide(node, side);
    } else if (node._children?.length) {
      node.children = [...(node.children ?? []), ...node._children];
      Object.assign(node, { _children: null, isFolded: false });
    }
  }
}

/** With a level, folds what stands there or unfolds everything; without one, the selected node. */
export const toggleChildren: CoreCommand = (core, value) => {
  const layout = layoutOf(core);
  const { data, treeDirection } = layout;
  const { depth, foldStatus } = toRecord(value) ?? {};
  if (depth && foldStatus === 'fold') foldLevel(data, depth, treeDirection);
  else if (depth && foldStatus === 'unfold') unfoldAll(data, treeDirection);
  else if (!depth) {
    if (!layout.singleNode) return false;
    toggle(layout.singleNode.data, treeDirection);
  }
  layout.update();
  return true;
};

export const navigateTo: CoreCommand = (core, id) => {
  const layout = layoutOf(core);
  const node = layout.getNode(id);
  if (node) layout.handler.handleNodeClick(node);
  checkClickedNodeVisible(layout);
  return true;
};

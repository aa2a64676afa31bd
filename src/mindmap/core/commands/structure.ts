/*
 * Adds, deletes, opens, folds and visits nodes at the host's command. Adding, deleting and editing
 * are passed on to the layout's `changes` and `handler`, with `onSelected` turning a command away
 * when no single node is selected. Folding is worked out here on the tree's records:
 * `toggleChildren` picks the selected node, one level or the whole tree, then has the fold run as
 * a change or, for a reader, through `foldForReader`.
 */
import type { MindMapNode } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import type { LayoutNode } from '../layout/LayoutNode';
import { sideState, toggleSide } from '../layout/sides';
import { hasSides, toggleChildren as toggle, unfold } from '../layout/toggleChildren';
import { TREE_DIRECTION } from '../layoutConstants';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { checkClickedNodeVisible } from '../viewport';
import { type CoreCommand, layoutOf, readRecord } from './CoreCommand';

const sides = [TREE_DIRECTION.RIGHT, TREE_DIRECTION.LEFT] as const;
const { ADD_CHILD_NODE, ADD_SIBLING_NODE } = HISTORY_ACTION_TYPE;

/** A command on the one selected node. */
export const onSelected =
  (run: (layout: TreeLayout, node: LayoutNode) => unknown): CoreCommand =>
  core => {
    const layout = layoutOf(core);
    if (!layout.singleNode) return false;
    // What `run` returns is dropped: true means only that there was a node to run on.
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

export const addParentNode = onSelected((layout, { data }) => layout.changes.handleParentNodeAdd(data.id));

export const deleteCurrentNode = onSelected((layout, { data }) =>
  layout.changes.handleCurrentNodeDelete(data.id),
);

/** While a text is written, its selection goes; else the selected node. */
export const deleteNode: CoreCommand = core => {
  // Read at the moment of the call, since an open text decides what is deleted.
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

/** Of a root with two sides, both are folded as long as one shows. */
function toggleWhole(node: MindMapNode, treeDirection: string): void {
  if (!hasSides(node, treeDirection)) {
    toggle(node, treeDirection);
    return;
  }
  // Settled before the loop, because toggling a side changes `children`. With the right side shown
  // and the left one folded it is true: the right is toggled, the left stays, and both are folded.
  // The next call finds `children` empty and shows both.
  const folds = Boolean(node.children?.length);
  for (const side of sides) if (sideState(node, side).isShow === folds) toggleSide(node, side);
}

/**
 * `depth` counts down from the node given: with 2 from the root, the root's grandchildren are
 * toggled. Only shown children are followed, and a node without any is left alone, so this folds
 * and never unfolds.
 */
function foldLevel(node: MindMapNode, depth: number, treeDirection: string): void {
  if (depth > 0) for (const child of node.children ?? []) foldLevel(child, depth - 1, treeDirection);
  else if (node.children?.length) toggleWhole(node, treeDirection);
}

function unfoldAll(root: MindMapNode, treeDirection: string): void {
  // Nodes with nothing folded away are passed over; the others are unfolded on both sides.
  for (const node of walkTree(root))
    if (node._children?.length) for (const side of sides) unfold(node, treeDirection, side);
}

/** With a level, folds what stands there or unfolds everything; without one, the selected node. */
export const toggleChildren: CoreCommand = (core, value) => {
  const layout = layoutOf(core);
  const { data, treeDirection, singleNode } = layout;
  const { depth, foldStatus } = readRecord(value) ?? {};
  // A depth of 0 counts as none, so it too needs a selected node.
  if (!depth && !singleNode) return false;
  const fold = () => {
    if (depth && foldStatus === 'fold') foldLevel(data, Number(depth), treeDirection);
    else if (depth && foldStatus === 'unfold') unfoldAll(data, treeDirection);
    else if (!depth && singleNode) toggleWhole(singleNode.data, treeDirection);
  };
  // Who can't write still folds, but by a way of its own instead of `changes.apply`.
  if (!layout.canWrite) return layout.foldForReader(fold);
  // The layout is updated inside the change and after the fold, so it is worked out from the lists
  // as they now stand.
  return layout.changes.apply(() => {
    fold();
    layout.update();
  });
};

export const navigateTo: CoreCommand = (core, id) => {
  const layout = layoutOf(core);
  layout.changes.afterLastWord(() => {
    // Looked up once the last word is in, not when the command came, so that the node is one of
    // the present layout. With an unknown id nothing is clicked, but the view is still checked.
    const node = layout.getNode(String(id));
    layout.renderer.flush();
    if (node) layout.handler.handleNodeClick(node);
    checkClickedNodeVisible(layout);
  });
  return true;
};

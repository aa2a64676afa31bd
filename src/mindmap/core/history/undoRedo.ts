import type { TreeLayout } from '../TreeLayout';
import type { HistoryEntry, Payloads } from './historyTypes';

type Way = 'undo' | 'redo';
type Steps = { [Type in keyof Payloads]: Record<Way, (layout: TreeLayout, payload: Payloads[Type]) => void> };

const added: Steps['add_child_node'] = {
  undo: ({ handler }, { data }) => handler.handleNodeDelete(data.id),
  redo: ({ handler }, { data, sourceId }) =>
    handler.handleNodeAdd({ parentId: data.parent, sourceId, data: structuredClone(data) }),
};

const toggled: Steps['toggle_node_children']['undo'] = ({ handler }, { data, toggleMark }) =>
  handler.handeNodeCollapsibleStateChange(data.id, toggleMark);

const steps: Steps = {
  add_child_node: added,
  add_sibling_node: added,
  add_parent_node: {
    undo: ({ handler }, { data }) => handler.handleParentNodeRemove(data.id),
    redo: ({ handler }, { data, childId }) => handler.handleParentNodeAdd(childId, structuredClone(data)),
  },
  delete_node: {
    undo: ({ handler }, { data, parentId, index }) =>
      handler.handleNodeAdd({ parentId, previousIndex: index, data: structuredClone(data) }),
    redo: ({ handler }, { data }) => handler.handleNodeDelete(data.id),
  },
  delete_current_node: {
    undo({ handler }, { data, parentId, index }) {
      handler.handleBatchRemoveNodes(parentId, [...(data.children ?? []), ...(data._children ?? [])]);
      handler.handleNodeAdd({ parentId, previousIndex: index, data: structuredClone(data) });
    },
    redo: ({ handler }, { data }) => handler.handleCurrentNodeDelete(data.id),
  },
  batch_add_nodes: {
    undo: ({ handler }, { data }) => handler.handleBatchRemoveNodes(data.parent, data.children),
    redo: ({ handler }, { data }) => handler.addBatch(data.parent, structuredClone(data.children)),
  },
  toggle_node_children: { undo: toggled, redo: toggled },
  change_node_value: {
    undo: ({ handler }, { data, previousName }) => handler.handleNodeValueUpdate(previousName, data.id),
    redo: ({ handler }, { data, currentName }) => handler.handleNodeValueUpdate(currentName, data.id),
  },
  change_node_link: {
    undo: ({ handler }, { data, previousRelatedUrl }) =>
      handler.handleNodeLinkChange(data.id, previousRelatedUrl),
    redo: ({ handler }, { data, currentRelatedUrl }) =>
      handler.handleNodeLinkChange(data.id, currentRelatedUrl),
  },
  change_node_remark: {
    undo: ({ handler }, { data, previousRemark }) => handler.handleNodeRemarkChange(data.id, previousRemark),
    redo: ({ handler }, { data, currentRemark }) => handler.handleNodeRemarkChange(data.id, currentRemark),
  },
  change_node_image: {
    undo: ({ handler }, { data, previousRelatedImage }) =>
      handler.handleNodeImageChange(data.id, previousRelatedImage),
    redo: ({ handler }, { data, currentRelatedImage }) =>
      handler.handleNodeImageChange(data.id, currentRelatedImage),
  },
  change_node_icon: {
    undo: ({ handler }, { data, previousIcons }) => handler.handleNodeIconChange(data.id, previousIcons),
    redo: ({ handler }, { data, currentIcons }) => handler.handleNodeIconChange(data.id, currentIcons),
  },
  delete_node_icon: {
    undo: ({ handler }, { data, previousIcons }) => handler.handleNodeIconChange(data.id, previousIcons),
    redo: ({ handler }, { data }) => handler.handleNodeIconDelete(data.id),
  },
  drag_node: {
    undo: ({ handler }, { data, previousParentId, previousIndex, previousDirection }) =>
      handler.handleNodeDrag(data.id, previousParentId, previousIndex, previousDirection),
    redo: ({ handler }, { data, currentParentId, currentIndex, currentDirection }) =>
      handler.handleNodeDrag(data.id, currentParentId, currentIndex, currentDirection),
  },
  change_tree_direction: {
    undo: (layout, { prevTreeDirection, prevSides }) => layout.showDirection(prevTreeDirection, prevSides),
    redo: (layout, { currentTreeDirection }) => layout.showDirection(currentTreeDirection),
  },
  change_path_type: {
    undo: (layout, { prevPathType }) => layout.showPathType(prevPathType),
    redo: (layout, { currentPathType }) => layout.showPathType(currentPathType),
  },
  change_tree_theme: {
    undo: (layout, { prevTreeTheme }) => layout.handleChangeTreeTheme(prevTreeTheme),
    redo: (layout, { currentTreeTheme }) => layout.handleChangeTreeTheme(currentTreeTheme),
  },
};

const labels = { undo: 'tab_with_repeal', redo: 'tab_with_back' };

/** Takes a recorded change back, or makes it again. */
export function applyEntry<Type extends keyof Payloads>(
  layout: TreeLayout,
  { type, payload }: HistoryEntry<Type>,
  way: Way,
): void {
  // What concerns the whole map leaves the selection alone.
  if (!('isTreeLayout' in payload)) {
    if (layout.clickedNode) layout.clickedNode = null;
    layout.dispatch('toolbarStatus', { hidden: true });
    if (layout.configs.module)
      layout.track({ action: 'note_editor_block', label: labels[way], category: 'brimleaf_mindmap' });
  }
  steps[type][way](layout, payload);
}

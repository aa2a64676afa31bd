import type { TreeLayout } from '../TreeLayout';
import { HISTORY_ACTION_TYPE, type HistoryEntry } from './historyTypes';

type Step = (layout: TreeLayout, payload: any) => void;
type Steps = { readonly [type: string]: { undo: Step; redo: Step } };

/** A field of a node: the handler's operation gets the value before or after. */
function field(
  operation:
    | 'handleNodeLinkChange'
    | 'handleNodeRemarkChange'
    | 'handleNodeImageChange'
    | 'handleNodeIconChange',
) {
  const set =
    (which: 'previous' | 'current'): Step =>
    ({ handler }, payload) =>
      handler[operation](payload.id, payload[which]);
  return { undo: set('previous'), redo: set('current') };
}

const added: Steps[string] = {
  undo: ({ handler }, { data }) => handler.handleNodeDelete(data.id),
  redo: ({ handler }, { data, sourceId }) =>
    handler.handleNodeAdd({ parentId: data.parent, sourceId, data: structuredClone(data) }),
};
const toggled: Step = ({ handler }, { id, side }) => handler.handeNodeCollapsibleStateChange(id, side);

const steps: Steps = {
  [HISTORY_ACTION_TYPE.ADD_CHILD_NODE]: added,
  [HISTORY_ACTION_TYPE.ADD_SIBLING_NODE]: added,
  [HISTORY_ACTION_TYPE.DELETE_NODE]: {
    undo: ({ handler }, { data, index }) => handler.handleNodeAdd({ parentId: data.parent, index, data }),
    redo: ({ handler }, { data }) => handler.handleNodeDelete(data.id),
  },
  [HISTORY_ACTION_TYPE.TOGGLE_NODE_CHILDREN]: { undo: toggled, redo: toggled },
  [HISTORY_ACTION_TYPE.CHANGE_NODE_VALUE]: {
    undo: ({ handler }, { id, previousName }) => handler.handleNodeValueUpdate(previousName, id),
    redo: ({ handler }, { id, currentName }) => handler.handleNodeValueUpdate(currentName, id),
  },
  [HISTORY_ACTION_TYPE.CHANGE_NODE_LINK]: field('handleNodeLinkChange'),
  [HISTORY_ACTION_TYPE.CHANGE_NODE_REMARK]: field('handleNodeRemarkChange'),
  [HISTORY_ACTION_TYPE.CHANGE_NODE_IMAGE]: field('handleNodeImageChange'),
  [HISTORY_ACTION_TYPE.CHANGE_NODE_ICON]: field('handleNodeIconChange'),
  [HISTORY_ACTION_TYPE.DELETE_NODE_ICON]: field('handleNodeIconChange'),
  [HISTORY_ACTION_TYPE.DRAG_NODE]: {
    undo: ({ handler }, { id, previous }) =>
      handler.handleNodeDrag(id, previous.parentId, previous.index, previous.direction),
    redo: ({ handler }, { id, current }) =>
      handler.handleNodeDrag(id, current.parentId, current.index, current.direction),
  },
  [HISTORY_ACTION_TYPE.BATCH_ADD_NODES]: {
    undo: ({ handler }, { parent, children }) => handler.handleBatchRemoveNodes(parent, children),
    redo: ({ handler }, { parent, children }) => handler.addBatch(parent, structuredClone(children)),
  },
  [HISTORY_ACTION_TYPE.CHANGE_TREE_DIRECTION]: {
    undo: (layout, { prevTreeDirection }) => layout.changeDirection(prevTreeDirection, 'undo'),
    redo: (layout, { currentTreeDirection }) => layout.changeDirection(currentTreeDirection, 'redo'),
  },
  [HISTORY_ACTION_TYPE.CHANGE_PATH_TYPE]: {
    undo: (layout, { prevPathType }) => layout.showPathType(prevPathType),
    redo: (layout, { currentPathType }) => layout.showPathType(currentPathType),
  },
  [HISTORY_ACTION_TYPE.CHANGE_TREE_THEME]: {
    undo: (layout, { prevTreeTheme }) => layout.showTreeTheme(prevTreeTheme),
    redo: (layout, { currentTreeTheme }) => layout.showTreeTheme(currentTreeTheme),
  },
};

function apply(
  layout: TreeLayout,
  { type, payload }: HistoryEntry,
  which: 'undo' | 'redo',
  label: string,
): void {
  // What concerns the whole map leaves the selection alone.
  if (!payload.isTreeLayout) {
    if (layout.editingNode) layout.editingNode = null;
    if (layout.clickedNode) layout.clickedNode = null;
    layout.dispatch('toolbarStatus', { hidden: true });
    if (layout.configs.module)
      layout.track({ action: 'note_editor_block', label, category: 'brimleaf_mindmap' });
  }
  steps[type][which](layout, payload);
}

export const undoChange = (layout: TreeLayout, entry: HistoryEntry): void =>
  apply(layout, entry, 'undo', 'tab_with_repeal');

export const redoChange = (layout: TreeLayout, entry: HistoryEntry): void =>
  apply(layout, entry, 'redo', 'tab_with_back');

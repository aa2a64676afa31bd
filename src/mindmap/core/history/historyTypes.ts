import type { CarryOver } from '../../base/EditorDelegator';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import type { TreeDirection } from '../layoutConstants';
import type { RecordChange } from './treeChanges';

/** The kinds of changes. Analytics see some of these texts. */
export const HISTORY_ACTION_TYPE = {
  CHANGE_NODE_VALUE: 'change_node_value',
  DELETE_NODE: 'delete_node',
  ADD_CHILD_NODE: 'add_child_node',
  ADD_SIBLING_NODE: 'add_sibling_node',
  ADD_PARENT_NODE: 'add_parent_node',
  DELETE_CURRENT_NODE: 'delete_current_node',
  TOGGLE_NODE_CHILDREN: 'toggle_node_children',
  CHANGE_NODE_LINK: 'change_node_link',
  DRAG_NODE: 'drag_node',
  BATCH_ADD_NODES: 'batch_add_nodes',
  DELETE_NODE_ICON: 'delete_node_icon',
  CHANGE_NODE_IMAGE: 'change_node_image',
  CHANGE_NODE_ICON: 'change_node_icon',
  CHANGE_NODE_REMARK: 'change_node_remark',
  CHANGE_TREE_DIRECTION: 'change_tree_direction',
  CHANGE_PATH_TYPE: 'change_path_type',
  CHANGE_TREE_THEME: 'change_tree_theme',
} as const;

export type HistoryActionType = (typeof HISTORY_ACTION_TYPE)[keyof typeof HISTORY_ACTION_TYPE];

/** How the whole map was drawn before and after: only what has changed. */
export interface LookChange {
  isTreeLayout: true;
  prevTreeDirection?: TreeDirection;
  currentTreeDirection?: TreeDirection;
  prevPathType?: string;
  currentPathType?: string;
  prevTreeTheme?: string;
  currentTreeTheme?: string;
}

export interface NodeChange {
  /** The node that the user changed, added or removed. */
  data: { id: string };
  /** Names the writing that stored a text: what one opened text box stores is one step. */
  writing?: object;
}

export interface HistoryEntry {
  type: HistoryActionType;
  /** The tree that the step was made in, once that has given way to another. */
  former?: { tree: MindMapRoot; carryOver: CarryOver };
  payload: (LookChange | NodeChange) & { changes: readonly RecordChange[] };
}

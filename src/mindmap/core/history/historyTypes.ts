import type { RichTextValue } from '../../base/richText/RichTextEditor';
import type { MindMapNode, NodeRemark, RelatedImage, RelatedUrl } from '../../base/tree/treeRecord';
import type { Side } from '../layout/sides';
import type { TreeDirection } from '../layoutConstants';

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

type OfNode<Fields> = { data: { id: string } } & Fields;

/** A record with all below it, and where it stood. */
interface Removed {
  data: MindMapNode;
  parentId: string;
  index: number;
}

/** What each kind of change remembers. Records are copies: the tree's own go on changing. */
export interface Payloads {
  add_child_node: { data: MindMapNode; sourceId?: string };
  add_sibling_node: { data: MindMapNode; sourceId?: string };
  add_parent_node: { data: MindMapNode; childId: string };
  delete_node: Removed;
  delete_current_node: Removed;
  batch_add_nodes: { data: { parent: string; children: MindMapNode[] } };
  toggle_node_children: OfNode<{ toggleMark?: Side }>;
  change_node_value: OfNode<Record<'previousName' | 'currentName', Partial<RichTextValue>>>;
  change_node_link: OfNode<{ previousRelatedUrl?: RelatedUrl; currentRelatedUrl?: RelatedUrl }>;
  change_node_image: OfNode<{ previousRelatedImage?: RelatedImage; currentRelatedImage?: RelatedImage }>;
  change_node_remark: OfNode<{ previousRemark?: NodeRemark; currentRemark?: NodeRemark }>;
  change_node_icon: OfNode<{ previousIcons?: string[]; currentIcons: string[] }>;
  delete_node_icon: OfNode<{ previousIcons: string[] }>;
  drag_node: OfNode<{
    previousParentId: string;
    previousIndex: number;
    previousDirection?: string;
    currentParentId: string;
    currentIndex: number;
    currentDirection?: string;
  }>;
  change_tree_direction: {
    isTreeLayout: true;
    prevTreeDirection: TreeDirection;
    currentTreeDirection: TreeDirection;
    /** The side of each first-level node before, by its id. */
    prevSides: Map<string, string | undefined>;
  };
  change_path_type: { isTreeLayout: true; prevPathType: string; currentPathType: string };
  change_tree_theme: { isTreeLayout: true; prevTreeTheme: string; currentTreeTheme: string };
}

export type HistoryEntry<Type extends keyof Payloads = keyof Payloads> = {
  [Each in Type]: { type: Each; payload: Payloads[Each] };
}[Type];

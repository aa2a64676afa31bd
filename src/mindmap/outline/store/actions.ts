import type { AIConfig } from '../../base/MindMapConfigs';
import type { RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';
import type { BaseUrl, MindMapNode, RelatedImage, RelatedUrl } from '../../base/tree/treeRecord';
import { GLOBAL_OPERATION_ACTIONS as Global, NODE_OPERATION_ACTIONS as Node } from './actionTypes';
import type { OutlineState } from './OutlineState';

const plain = (type: string) => () => ({ type });
const having =
  <Payload>(type: string) =>
  (payload: Payload) => ({ type, payload });

export const initialData = having<Partial<OutlineState>>(Global.INITIAL_DATA);
export const initialCommands = having<Pick<OutlineState, 'commands'>>(Global.INITIAL_COMMANDS);
export const cleanupData = plain(Global.CLEANUP_DATA);
export const changeTheme = (theme: string) => ({ type: Global.CHANGE_THEME, payload: { theme } });
export const changeImgBase64 = having<string>(Global.CHANGE_IMGBASE64);
export const deleteInitialCreationFlag = plain(Global.DELETE_INITIAL_CREATION_FLAG);
export const undo = plain(Global.UNDO);
export const redo = plain(Global.REDO);
export const paste = (parentNodeId: string, data: MindMapNode[]) => ({
  type: Global.PASTE,
  payload: { parentNodeId, data },
});
export const changeMargin = having<Pick<OutlineState, 'margin'>>(Global.CHANGE_MARGIN);
export const changeReadonlyStatus = having<boolean>(Global.CHANGE_READONLY_STATUS);
export const fullscreen = plain(Global.FULLSCREEN);
export const exitFullscreen = plain(Global.EXIT_FULLSCREEN);
export const changeNodeAmount = having<Pick<OutlineState, 'nodeAmount'>>(Global.CHANGE_NODE_AMOUNT);
export const updateUser = having<OutlineState['user']>(Global.UPDATE_USER);
export const updateEditor = having<RichTextEditor | undefined>(Global.UPDATE_EDITOR);
export const changeTextStatus = having<boolean>(Global.CHANGE_TEXT_STATUS);
export const updateAIConfig = having<AIConfig>(Global.UPDATE_AI_CONFIG);
export const showHighlighBar = plain(Global.SHOW_HIGHLIGHT_BAR);
export const updateHighlightPositon = having<number[]>(Global.UPDATE_HIGHLIGHT_POSITIONS);
export const hideHighlighBar = plain(Global.HIDE_HIGHLIGHT_BAR);
export const openNodeIconSelector = having<boolean>(Global.OPEN_NODE_ICON_SELECTOR);
export const updateResourcesWithBase = having<BaseUrl[]>(Global.UPDATE_RESOURCES_WITH_BASE);

const ofNode = (type: string) => (nodeId: string) => ({ type, payload: { nodeId } });

export const selectNodesEnd = plain(Node.SELECT_NODES_END);
export const addToSelectedGroup = ofNode(Node.ADD_TO_SELECTED_GROUP);
export const reverseSelectedGroup = plain(Node.REVERSE_SELECTED_GROUP);
export const removeFromSelectedGroup = ofNode(Node.REMOVE_FROM_SELECTED_GRPUP);
export const selectAllNodes = plain(Node.SELECT_ALL_NODES);
export const cancelAllSelectedNodes = plain(Node.CANCEL_ALL_SELECTED_NODES);
export const editNode = (editNodeId: string) => ({ type: Node.EDIT_NODE, payload: { editNodeId } });
export const cancelEditNode = plain(Node.CANCEL_EDIT_NODE);

/** A change that belongs to a step already recorded is not undoable by itself. */
export const updateNodeContent = (nodeId: string, content: RichTextValue, undoable = true) => ({
  type: Node.UPDATE_NODE_CONTENT,
  payload: { nodeId, content, undoable },
});
export const supplyNodeContent = (nodeId: string, content: RichTextValue) => ({
  type: Node.SUPPLY_NODE_CONTENT,
  payload: { nodeId, content },
});
export const editLink = having<{ nodeId: string; link: RelatedUrl }>(Node.EDIT_LINK);
export const deleteLink = ofNode(Node.DELETE_LINK);
export const editNodeIcon = having<{ nodeId: string; icons: string[] }>(Node.EDIT_NODE_ICON);
export const deleteNodeIcon = ofNode(Node.DELETE_NODE_ICON);
export const editImage = having<{ nodeId: string; image: RelatedImage }>(Node.EDIT_IMAGE);
export const deleteImage = ofNode(Node.DELETE_IMAGE);
export const resizeImage = having<{ nodeId: string; width: number; height: number }>(Node.RESIZE_IMAGE);
export const editImageThumb = having<{ nodeId: string; thumb: string }>(Node.EDIT_IMAGE_THUMB);

export type NewNodeData = Partial<MindMapNode> & { plain?: string };

export interface AdjacentNode {
  position: 'before' | 'after';
  baseNodeId: string;
  /** The parent of both. */
  insertedNodeId: string;
  data?: NewNodeData;
  /** The new node takes over the base node's children. */
  transformChild?: boolean;
  direction?: string;
}
export const insertAdjacentNode = having<AdjacentNode>(Node.INSERT_ADJACENT_NODE);
export const appendChildNode = (appendedNodeId: string, data: NewNodeData = {}) => ({
  type: Node.APPEND_CHILD_NODE,
  payload: { appendedNodeId, data },
});
export const batchAppendChildNode = (
  appendedNodeId: string,
  insertPos: number,
  dataArray: NewNodeData[],
) => ({ type: Node.BATCH_APPEND_CHILD_NODE, payload: { appendedNodeId, insertPos, dataArray } });

export interface NodeDrop {
  position: 'before' | 'after' | 'child';
  baseNodeId: string;
  baseNodeParentId: string;
  targetNodeId: string;
  targetNodeParentId: string;
}
export const dragNode = having<NodeDrop>(Node.DRAG_NODE);
export const deleteNode = (deletedNodeId: string, parentNodeId: string, undoable = true) => ({
  type: Node.DELETE_NODE,
  payload: { deletedNodeId, parentNodeId, undoable },
});
export const batchRemoveNodes = plain(Node.BATCH_REMOVE_NODES);
export const batchUpdateNodes = having<{
  batchNodes: MindMapNode[];
  editNodeId: string;
  batchNodeAmount: number;
}>(Node.BATCH_UPDATE_NODES);
export const increaseIndent = having<{ baseNodeId: string; siblingNodeId: string; parentNodeId: string }>(
  Node.INCREASE_INDENT,
);
export const decreaseIndent = having<{
  baseNodeId: string;
  parentNodeId: string;
  grandParentNodeId: string;
}>(Node.DECREASE_INDENT);
export const changeFoldingStatus = having<{ nodeId: string; status: boolean }>(Node.CHANGE_FOLDING_STATUS);

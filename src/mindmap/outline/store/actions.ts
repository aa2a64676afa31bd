/*
 * Builds the plain objects that the outline's store takes: a creator fixes one action type and
 * shapes the payload that goes with it. Nothing here changes state; callers dispatch the result,
 * and the store's middlewares may first take the open text into the tree. `OutlineAction` is
 * inferred from what this module's exports return, so a new creator joins the union by itself, and
 * an exported value that is not a function would break that type.
 */
import type { AIConfig } from '../../base/MindMapConfigs';
import type { RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';
import type { WritingPlace } from '../../base/richText/writingPlace';
import type { BaseUrl, MindMapNode, RelatedImage, RelatedUrl } from '../../base/tree/treeRecord';
import { atEnd, type Position } from '../tree/treeEdits';
import { GLOBAL_OPERATION_ACTIONS as Global, NODE_OPERATION_ACTIONS as Node } from './actionTypes';
import type { EditFocus, OutlineState } from './OutlineState';

/**
 * `Type` is inferred as the one type passed in, which lets `Handlers` find the payload that
 * belongs to it. Without a payload the field is present but undefined.
 */
const action = <Type extends Global | Node, Payload = undefined>(type: Type, payload?: Payload) => ({
  type,
  payload: payload as Payload,
});

/**
 * The store neither takes open text into the tree before this nor counts it as an unsaved change.
 */
export const initialData = (fields: Partial<OutlineState>) => action(Global.INITIAL_DATA, fields);
export const initialCommands = (fields: Pick<OutlineState, 'commands'>) =>
  action(Global.INITIAL_COMMANDS, fields);
export const cleanupData = () => action(Global.CLEANUP_DATA);
export const changeTheme = (theme: string) => action(Global.CHANGE_THEME, { theme });
export const changeImgBase64 = (picture: string) => action(Global.CHANGE_IMGBASE64, picture);
export const deleteInitialCreationFlag = () => action(Global.DELETE_INITIAL_CREATION_FLAG);
export const undo = () => action(Global.UNDO);
/**
 * While the open editor has steps of its own to redo, the store redoes those and the reducer never
 * sees this action.
 */
export const redo = () => action(Global.REDO);
/**
 * By default the nodes go behind the parent's last child.
 */
export const paste = (parentNodeId: string, data: MindMapNode[], position: Position = atEnd) =>
  action(Global.PASTE, { parentNodeId, data, position });
export const changeMargin = (margin: { top: number }) => action(Global.CHANGE_MARGIN, { margin });
export const changeReadonlyStatus = (isReadonly: boolean) =>
  action(Global.CHANGE_READONLY_STATUS, isReadonly);
export const fullscreen = () => action(Global.FULLSCREEN);
export const exitFullscreen = () => action(Global.EXIT_FULLSCREEN);
export const updateUser = (user: Record<string, unknown>) => action(Global.UPDATE_USER, user);
/**
 * The markup is read when the action is made, which leaves a fixed string to compare with while
 * the editor goes on changing.
 */
export const updateEditor = (editor: RichTextEditor) =>
  action(Global.UPDATE_EDITOR, { editor, stored: editor.serializing().html });
/** The editor's text has changed, to this markup. */
export const changeTextStatus = (html: string) => action(Global.CHANGE_TEXT_STATUS, html);
export const updateAIConfig = (config: AIConfig) => action(Global.UPDATE_AI_CONFIG, config);
export const showHighlighBar = () => action(Global.SHOW_HIGHLIGHT_BAR);
export const hideHighlighBar = () => action(Global.HIDE_HIGHLIGHT_BAR);
export const openNodeIconSelector = (isOpen: boolean) => action(Global.OPEN_NODE_ICON_SELECTOR, isOpen);
export const updateResourcesWithBase = (list: BaseUrl[]) => action(Global.UPDATE_RESOURCES_WITH_BASE, list);

export const selectNodesEnd = () => action(Node.SELECT_NODES_END);
export const addToSelectedGroup = (nodeId: string) => action(Node.ADD_TO_SELECTED_GROUP, { nodeId });
export const reverseSelectedGroup = () => action(Node.REVERSE_SELECTED_GROUP);
export const removeFromSelectedGroup = (nodeId: string) =>
  action(Node.REMOVE_FROM_SELECTED_GRPUP, { nodeId });
export const selectAllNodes = () => action(Node.SELECT_ALL_NODES);
export const cancelAllSelectedNodes = () => action(Node.CANCEL_ALL_SELECTED_NODES);
export const editNode = (editNodeId: string, editFocus: EditFocus = 'end') =>
  action(Node.EDIT_NODE, { editNodeId, editFocus });
export const cancelEditNode = () => action(Node.CANCEL_EDIT_NODE);
/** The text closes for as long as the note is locked. */
export const interruptWriting = (place?: WritingPlace) => action(Node.INTERRUPT_WRITING, place);

/** A change that belongs to a step already recorded is not undoable by itself. */
export const updateNodeContent = (nodeId: string, content: RichTextValue, undoable = true) =>
  action(Node.UPDATE_NODE_CONTENT, { nodeId, content, undoable });
/**
 * Unlike `updateNodeContent`, this is not exempt in the store's middleware, so open text goes into
 * the tree first.
 */
export const supplyNodeContent = (nodeId: string, content: RichTextValue) =>
  action(Node.SUPPLY_NODE_CONTENT, { nodeId, content });
export const editLink = (change: { nodeId: string; link: RelatedUrl }) => action(Node.EDIT_LINK, change);
export const deleteLink = (nodeId: string) => action(Node.DELETE_LINK, { nodeId });
export const editNodeIcon = (change: { nodeId: string; icons: string[] }) =>
  action(Node.EDIT_NODE_ICON, change);
export const deleteNodeIcon = (nodeId: string) => action(Node.DELETE_NODE_ICON, { nodeId });
export const editImage = (change: { nodeId: string; image: RelatedImage }) => action(Node.EDIT_IMAGE, change);
export const deleteImage = (nodeId: string) => action(Node.DELETE_IMAGE, { nodeId });
export const resizeImage = (change: { nodeId: string; width: number; height: number }) =>
  action(Node.RESIZE_IMAGE, change);

/**
 * A new node beside an existing one: `baseNodeId` stays where it is.
 */
export interface AdjacentNode {
  position: 'before' | 'after';
  baseNodeId: string;
  /** The parent of both. */
  insertedNodeId: string;
  data?: RichTextValue;
  /** The new node takes over the base node's children. */
  transformChild?: boolean;
  direction?: string;
}
export const insertAdjacentNode = (insertion: AdjacentNode) => action(Node.INSERT_ADJACENT_NODE, insertion);
/**
 * `appendedNodeId` is the parent, and the new node becomes its first child, not its last.
 */
export const appendChildNode = (appendedNodeId: string, data?: RichTextValue) =>
  action(Node.APPEND_CHILD_NODE, { appendedNodeId, data });
/**
 * `insertPos` runs from 0 to the number of children that the parent has.
 */
export const batchAppendChildNode = (appendedNodeId: string, insertPos: number, dataArray: RichTextValue[]) =>
  action(Node.BATCH_APPEND_CHILD_NODE, { appendedNodeId, insertPos, dataArray });

/**
 * Here `baseNodeId` is the node that moves and the target is the one that it lands by, whereas in
 * `AdjacentNode` the base stays.
 */
export interface NodeDrop {
  /**
   * With 'child' the node becomes the target's first child.
   */
  position: 'before' | 'after' | 'child';
  baseNodeId: string;
  baseNodeParentId: string;
  targetNodeId: string;
  targetNodeParentId: string;
}
export const dragNode = (drop: NodeDrop) => action(Node.DRAG_NODE, drop);

export interface Deletion {
  undoable?: boolean;
  /** Takes over the node's remark. */
  heirId?: string;
}
/**
 * A parent is required, so the root cannot be named here. Without an heir the remark goes with the
 * node.
 */
export const deleteNode = (deletedNodeId: string, parentNodeId: string, deletion: Deletion = {}) =>
  action(Node.DELETE_NODE, { deletedNodeId, parentNodeId, ...deletion });
/**
 * Carries no ids: what goes is the selection held in the state.
 */
export const batchRemoveNodes = () => action(Node.BATCH_REMOVE_NODES);
/**
 * The nodes are added below `editNodeId`, behind its last child.
 */
export const batchUpdateNodes = (answer: { batchNodes: MindMapNode[]; editNodeId: string }) =>
  action(Node.BATCH_UPDATE_NODES, answer);
/**
 * `siblingNodeId` is the sibling just above; it becomes the parent, and the node goes behind its
 * last child.
 */
export const increaseIndent = (move: { baseNodeId: string; siblingNodeId: string; parentNodeId: string }) =>
  action(Node.INCREASE_INDENT, move);
/**
 * The node ends up right behind its former parent, among the children of `grandParentNodeId`.
 */
export const decreaseIndent = (move: {
  baseNodeId: string;
  parentNodeId: string;
  grandParentNodeId: string;
}) => action(Node.DECREASE_INDENT, move);
export const changeFoldingStatus = (change: { nodeId: string; status: boolean }) =>
  action(Node.CHANGE_FOLDING_STATUS, change);

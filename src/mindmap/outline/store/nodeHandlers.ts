/*
 * Turns node actions into new outline states: selecting, writing, decorating, inserting, moving,
 * removing and folding nodes. The tree edits come from treeEdits and return a tree, which withTree
 * compares with the current one and records as a step if it differs. Insertions share insert,
 * which also clears the selection and names the node to write next. Selection and editing fields
 * change without a step.
 */
import { merge } from '../../../common/store/slice';
import type { RichTextValue } from '../../base/richText/RichTextEditor';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { newNodeId } from '../../base/tree/walkTree';
import { appendHtml } from '../tree/appendHtml';
import { checkChildrenExist, findNodeById, hasFoldedChildren } from '../tree/findNodeById';
import { markupOf, withText } from '../tree/nodeText';
import {
  atEnd,
  behind,
  changeNode,
  fold,
  insertNodes,
  moveNode,
  type Position,
  removeNode,
  removeNodes,
  unfold,
} from '../tree/treeEdits';
import type { AdjacentNode, NodeDrop } from './actions';
import { NODE_OPERATION_ACTIONS as Node } from './actionTypes';
import { withTree } from './history';
import type { Handlers } from './OutlineAction';
import type { OutlineState } from './OutlineState';

/**
 * Callers needn't check whether their change did anything: withTree returns the same state when
 * the new tree equals the old one.
 */
const withNode = (
  state: OutlineState,
  id: string,
  change: (node: MindMapNode) => MindMapNode,
  isUndoable = true,
) => withTree(state, changeNode(state.data, id, change), isUndoable);

const withFields = (state: OutlineState, id: string, fields: Partial<MindMapNode>) =>
  withNode(state, id, node => ({ ...node, ...fields }));

const withoutField = (state: OutlineState, id: string, field: 'relatedUrl' | 'relatedImage' | 'icons') =>
  withNode(state, id, node => {
    // The computed key takes the field out of the copy altogether, rather than leaving it there as
    // undefined.
    const { [field]: gone, ...others } = node;
    // Wrapping and flattening lets one test serve single values and lists: a link gives length 1,
    // two icons give 2, and undefined or an empty list gives 0, which leaves the node as it is.
    return [gone ?? []].flat().length ? others : node;
  });

const withGroup = (state: OutlineState, ids: string[]) => ({ ...state, selectedGroup: new Set(ids) });

/**
 * This also forgets an interrupted place of writing, so a later return from read-only doesn't jump
 * back to it. An empty selection keeps its set object instead of getting a new one.
 */
const withoutSelection = (state: OutlineState) =>
  merge(state, {
    isAllNodesSelected: false,
    editNodeId: '',
    interrupted: undefined,
    selectedGroup: state.selectedGroup.size ? new Set() : state.selectedGroup,
  });

const newNode = ({ isStandalone }: OutlineState, text: RichTextValue = { plain: '', html: '<p><br></p>' }) =>
  withText({ id: newNodeId() }, text, isStandalone);

/** Adds nodes below a parent; the last one is written next. */
function insert(
  state: OutlineState,
  parentId: string,
  position: Position,
  nodes: MindMapNode[],
  tree = state.data,
): OutlineState {
  const data = insertNodes(tree, parentId, position, nodes);
  const last = nodes.at(-1);
  // With an unknown parent or no nodes, the state from before is returned whole. That also
  // discards a tree that insertAdjacent has already changed.
  if (data === tree || !last) return state;
  return { ...withTree(withoutSelection(state), data), editNodeId: last.id, editFocus: 'end' };
}

/**
 * Here insertedNodeId is the parent that receives the new node, and baseNodeId is the sibling it
 * is placed next to.
 */
function insertAdjacent(state: OutlineState, insertion: AdjacentNode): OutlineState {
  const { position, baseNodeId, insertedNodeId, data, transformChild, direction } = insertion;
  const made = newNode(state, data);
  // A side is set only on nodes directly below the root.
  if (insertedNodeId === state.data.id && direction) made.direction = direction;
  if (position === 'before') {
    // One less than the place behind the base node is the base node's own place. If it stands
    // second, behind gives 2, and the new node goes in at 1 and pushes it on.
    const next = insert(state, insertedNodeId, siblings => behind(baseNodeId)(siblings) - 1, [made]);
    // Outside standalone use, writing stays in the node where it was, although insert has just
    // moved it to the new one.
    return state.isStandalone ? next : merge(next, { editNodeId: state.editNodeId });
  }
  // The callback fills made while it empties the base node, so it has to run before insert puts
  // made into the tree.
  const tree = changeNode(state.data, baseNodeId, base => {
    if (!transformChild) return base;
    // Both lists move over, each child with its new parent id. A base node folded over b1 and b2
    // hands them on in _children, so the new node starts folded and the base node is left empty
    // and unfolded.
    for (const list of ['children', '_children'] as const)
      made[list] = (base[list] ?? []).map(child => ({ ...child, parent: made.id }));
    made.isFolded = hasFoldedChildren(made);
    return { ...base, children: [], _children: [], isFolded: false };
  });
  // insert gets the changed tree, but withTree compares with state.data, so handing over the
  // children and inserting the node are undone in one step.
  return insert(state, insertedNodeId, behind(baseNodeId), [made], tree);
}

function drop(tree: MindMapRoot, nodeDrop: NodeDrop): MindMapRoot {
  const { position, baseNodeId: id, baseNodeParentId: from, targetNodeId, targetNodeParentId } = nodeDrop;
  // A node dropped onto another becomes its first child.
  if (position === 'child') return moveNode(tree, id, from, targetNodeId, 0);
  const place = behind(targetNodeId);
  return moveNode(tree, id, from, targetNodeParentId, siblings =>
    position === 'after' ? place(siblings) : Math.max(place(siblings) - 1, 0),
  );
}

/** The outline doesn't show remarks: nobody would notice that one went with its node. */
function inherit(heir: MindMapNode, { remark }: MindMapNode): MindMapNode {
  // Without remark text to pass on, the heir stays the same object. Otherwise the text goes behind
  // the heir's own: "<p>a</p>" and "<p>b</p>" become "<p>a</p><p>b</p>".
  const added = remark?.htmlContent;
  if (!added) return heir;
  return { ...heir, remark: { ...heir.remark, htmlContent: (heir.remark?.htmlContent ?? '') + added } };
}

/** Everything but the central topic can go. */
function removeSelected(state: OutlineState): OutlineState {
  const { data, selectedGroup, isAllNodesSelected } = state;
  // A root without children is kept as it is, since adding empty lists to it could count as a
  // change and record a step.
  const bare = checkChildrenExist(data) ? { ...data, children: [], _children: [], isFolded: false } : data;
  return withTree(withoutSelection(state), isAllNodesSelected ? bare : removeNodes(data, selectedGroup));
}

/** What changes the tree, and which of its nodes are selected or being written. */
export const nodeHandlers: Handlers<Node> = {
  [Node.SELECT_NODES_END]: state => merge(state, { editNodeId: '' }),
  // A set keeps the order of insertion and ignores duplicates, so a node that is added twice stays
  // at its first place.
  [Node.ADD_TO_SELECTED_GROUP]: (state, { nodeId }) => withGroup(state, [...state.selectedGroup, nodeId]),
  [Node.REMOVE_FROM_SELECTED_GRPUP]: (state, { nodeId }) =>
    withGroup(
      state,
      [...state.selectedGroup].filter(id => id !== nodeId),
    ),
  [Node.REVERSE_SELECTED_GROUP]: state => withGroup(state, [...state.selectedGroup].reverse()),
  [Node.SELECT_ALL_NODES]: state => ({ ...state, isAllNodesSelected: true, editNodeId: '' }),
  [Node.CANCEL_ALL_SELECTED_NODES]: withoutSelection,
  // The selection is cleared first, because that also empties editNodeId, which the payload then
  // sets.
  [Node.EDIT_NODE]: (state, edit) => merge(withoutSelection(state), edit),
  [Node.CANCEL_EDIT_NODE]: state => merge(state, { editNodeId: '' }),
  // The place is kept until CHANGE_READONLY_STATUS allows writing again. If no node is being
  // written, a place remembered earlier is dropped.
  [Node.INTERRUPT_WRITING]: ({ editNodeId, ...state }, place) => ({
    ...state,
    editNodeId: '',
    interrupted: editNodeId ? { editNodeId, editFocus: place ?? 'end' } : undefined,
  }),

  // If undoable is left out, it arrives as undefined and withNode's default of true applies.
  [Node.UPDATE_NODE_CONTENT](state, { nodeId, content, undoable }) {
    const next = withNode(state, nodeId, node => withText(node, content, state.isStandalone), undoable);
    // Only the open text of this very node is now stored. Its html becomes what CHANGE_TEXT_STATUS
    // compares later typing with.
    if (nodeId !== state.editNodeId || !next.text) return next;
    return { ...next, text: { ...next.text, stored: content.html, isWritten: false } };
  },
  [Node.SUPPLY_NODE_CONTENT]: (state, { nodeId, content }) =>
    withNode(state, nodeId, node => {
      // appendHtml can continue the last block instead of starting a new one, while the bare words
      // are simply joined: "x quote" and " on" give "x quote on".
      const html = appendHtml(markupOf(node, false), content.html);
      return withText(node, { plain: (node.name ?? '') + content.plain, html }, false);
    }),
  [Node.EDIT_LINK]: (state, { nodeId, link }) => withFields(state, nodeId, { relatedUrl: link }),
  [Node.DELETE_LINK]: (state, { nodeId }) => withoutField(state, nodeId, 'relatedUrl'),
  [Node.EDIT_NODE_ICON]: (state, { nodeId, icons }) =>
    icons.length ? withFields(state, nodeId, { icons }) : withoutField(state, nodeId, 'icons'),
  [Node.DELETE_NODE_ICON]: (state, { nodeId }) => withoutField(state, nodeId, 'icons'),
  [Node.EDIT_IMAGE]: (state, { nodeId, image }) => withFields(state, nodeId, { relatedImage: image }),
  [Node.DELETE_IMAGE]: (state, { nodeId }) => withoutField(state, nodeId, 'relatedImage'),
  [Node.RESIZE_IMAGE]: (state, { nodeId, width, height }) =>
    withNode(state, nodeId, node => {
      const { relatedImage } = node;
      // Somebody else may have deleted it while it was pulled.
      if (!relatedImage) return node;
      return { ...node, relatedImage: { ...relatedImage, resizeWidth: width, resizeHeight: height } };
    }),

  [Node.APPEND_CHILD_NODE]: (state, { appendedNodeId, data }) =>
    insert(state, appendedNodeId, 0, [newNode(state, data)]),
  [Node.BATCH_APPEND_CHILD_NODE]: (state, { appendedNodeId, insertPos, dataArray }) =>
    insert(
      state,
      appendedNodeId,
      insertPos,
      dataArray.map(text => newNode(state, text)),
    ),
  [Node.INSERT_ADJACENT_NODE]: insertAdjacent,
  [Node.DRAG_NODE]: (state, nodeDrop) => withTree(state, drop(state.data, nodeDrop)),
  // The node is looked up before it is removed, because its remark may have to go to the heir. If
  // it doesn't stand below the given parent, nothing changes. Removal and inheritance form one
  // step.
  [Node.DELETE_NODE](state, { deletedNodeId, parentNodeId, undoable, heirId }) {
    const deleted = findNodeById(deletedNodeId, state.data);
    const rest = removeNode(state.data, deletedNodeId, parentNodeId);
    if (!deleted || rest === state.data) return state;
    return withTree(
      state,
      heirId ? changeNode(rest, heirId, heir => inherit(heir, deleted)) : rest,
      undoable,
    );
  },
  [Node.BATCH_REMOVE_NODES]: removeSelected,
  [Node.BATCH_UPDATE_NODES]: (state, { editNodeId, batchNodes }) =>
    withTree(state, insertNodes(state.data, editNodeId, atEnd, batchNodes)),
  [Node.INCREASE_INDENT]: (state, { baseNodeId, siblingNodeId, parentNodeId }) =>
    withTree(state, moveNode(state.data, baseNodeId, parentNodeId, siblingNodeId, atEnd)),
  // The node leaves its parent and stands right behind it: a1 below a becomes the next sibling of
  // a.
  [Node.DECREASE_INDENT]: (state, { baseNodeId, parentNodeId, grandParentNodeId }) =>
    withTree(state, moveNode(state.data, baseNodeId, parentNodeId, grandParentNodeId, behind(parentNodeId))),
  // In a read-only note the first folding saves the tree in unchangedData, and later ones keep
  // that same tree. In a writable note folding is a step that can be undone.
  [Node.CHANGE_FOLDING_STATUS](state, { nodeId, status }) {
    const data = changeNode(state.data, nodeId, status ? fold : unfold);
    // A reader may fold to find their way, but the note stays as it is.
    return state.readonly
      ? { ...state, data, unchangedData: state.unchangedData ?? state.data }
      : withTree(state, data);
  },
};

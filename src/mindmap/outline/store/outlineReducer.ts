import { merge, type Reducer, set, sliceReducer } from '../../../common/store/slice';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { appendHtml } from '../tree/appendHtml';
import { countNodeAmount } from '../tree/findNodeById';
import { behind, changeNode, fold, insertNodes, moveNode, removeNode, unfold } from '../tree/treeEdits';
import type { AdjacentNode, NodeDrop } from './actions';
import { GLOBAL_OPERATION_ACTIONS as Global, NODE_OPERATION_ACTIONS as Node } from './actionTypes';
import { capabilitiesOf } from './capabilities';
import { newNode } from './newNode';
import { initialState, type OutlineState } from './OutlineState';

type Edit = (tree: MindMapRoot, payload: any, state: OutlineState) => MindMapRoot;
type Handler = (state: OutlineState, payload: any) => OutlineState;

const historyLimit = 100;

/** A changed tree is never changed again, so keeping it is all that a step back needs. */
function withTree(state: OutlineState, data: MindMapRoot, isUndoable = true): OutlineState {
  if (data === state.data) return state;
  const past = isUndoable ? [...state.past.slice(1 - historyLimit), state.data] : state.past;
  return { ...state, data, past, future: isUndoable ? [] : state.future };
}

const edit =
  (change: Edit): Handler =>
  (state, payload) =>
    withTree(state, change(state.data, payload, state), payload?.undoable !== false);

const editFields = (fields: (payload: any, node: MindMapNode) => Partial<MindMapNode>) =>
  edit((tree, payload) => changeNode(tree, payload.nodeId, node => ({ ...node, ...fields(payload, node) })));

const withoutField = (field: keyof MindMapNode) =>
  edit((tree, { nodeId }) =>
    changeNode(tree, nodeId, node => {
      const { [field]: _gone, ...rest } = node;
      return field in node ? (rest as MindMapNode) : node;
    }),
  );

/** Adds nodes below a parent; the last one is written next. */
function insert(
  state: OutlineState,
  parentId: string,
  position: Parameters<typeof insertNodes>[2],
  nodes: MindMapNode[],
) {
  const next = withTree(state, insertNodes(state.data, parentId, position, nodes));
  const last = nodes.at(-1);
  return next === state || !last ? state : { ...next, editNodeId: last.id, selectedGroup: new Set<string>() };
}

function insertAdjacent(state: OutlineState, payload: AdjacentNode): OutlineState {
  const { position, baseNodeId, insertedNodeId, data, transformChild = false, direction } = payload;
  const made = newNode(data);
  if (insertedNodeId === state.data.id && direction) made.direction = direction;
  if (position === 'before') {
    const next = insert(state, insertedNodeId, siblings => behind(baseNodeId)(siblings) - 1, [made]);
    return { ...next, editNodeId: state.editNodeId };
  }
  let tree = state.data;
  if (transformChild)
    tree = changeNode(tree, baseNodeId, base => {
      for (const list of ['children', '_children'] as const)
        made[list] = (base[list] ?? []).map(child => ({ ...child, parent: made.id }));
      made.isFolded = Boolean(made._children?.length);
      return { ...base, children: [], _children: [], isFolded: false };
    });
  const next = insertNodes(tree, insertedNodeId, behind(baseNodeId), [made]);
  return next === tree ? state : { ...withTree(state, next), editNodeId: made.id };
}

function drop(tree: MindMapRoot, payload: NodeDrop): MindMapRoot {
  const { position, baseNodeId: id, baseNodeParentId: from, targetNodeId, targetNodeParentId } = payload;
  if (position === 'child') return moveNode(tree, id, from, targetNodeId, 0);
  const place = behind(targetNodeId);
  return moveNode(tree, id, from, targetNodeParentId, siblings =>
    position === 'after' ? place(siblings) : Math.max(place(siblings) - 1, 0),
  );
}

/** Everything but the central topic can go. */
function removeSelected(state: OutlineState): OutlineState {
  const { data, selectedGroup, isAllNodesSelected } = state;
  if (isAllNodesSelected)
    return { ...withTree(state, { ...data, children: [], _children: [] }), isAllNodesSelected: false };
  const prune = (node: MindMapNode): MindMapNode => {
    const kept = (nodes: MindMapNode[] | null | undefined) =>
      nodes?.filter(({ id }) => !selectedGroup.has(id)).map(prune);
    const changed = { ...node, children: kept(node.children), _children: kept(node._children) };
    const isSame = (['children', '_children'] as const).every(
      list =>
        (node[list] ?? []).length === (changed[list] ?? []).length &&
        changed[list]?.every((child, i) => child === node[list]?.[i]) !== false,
    );
    return isSame ? node : changed;
  };
  return { ...withTree(state, prune(data) as MindMapRoot), selectedGroup: new Set(), editNodeId: '' };
}

const selected = (change: (ids: string[], id: string) => string[]): Handler => {
  return (state, payload) => ({
    ...state,
    selectedGroup: new Set(change([...state.selectedGroup], payload?.nodeId)),
  });
};

const highlightBar =
  (member: 'visible' | 'positions', fixed?: boolean): Handler =>
  (state, payload) => ({ ...state, highlightBar: { ...state.highlightBar, [member]: fixed ?? payload } });

const reduce = sliceReducer<OutlineState>(initialState, {
  [Global.INITIAL_DATA]: merge,
  [Global.INITIAL_COMMANDS]: merge,
  [Global.CLEANUP_DATA]: initialState,
  [Global.CHANGE_THEME]: merge,
  [Global.CHANGE_MARGIN]: merge,
  [Global.CHANGE_NODE_AMOUNT]: merge,
  [Global.CHANGE_IMGBASE64]: set('imgBase64'),
  [Global.CHANGE_READONLY_STATUS]: set('readonly'),
  [Global.FULLSCREEN]: state => ({ ...state, isFullscreen: true }),
  [Global.EXIT_FULLSCREEN]: state => ({ ...state, isFullscreen: false }),
  [Global.UPDATE_USER]: set('user'),
  [Global.UPDATE_EDITOR]: set('editor'),
  [Global.CHANGE_TEXT_STATUS]: set('hasWrittenText'),
  [Global.UPDATE_AI_CONFIG]: (state, payload) => ({ ...state, aiConfig: { ...state.aiConfig, ...payload } }),
  [Global.OPEN_NODE_ICON_SELECTOR]: set('isOpenNodeIconSelector'),
  [Global.UPDATE_RESOURCES_WITH_BASE]: set('resourcesBaseUrlList'),
  [Global.SHOW_HIGHLIGHT_BAR]: highlightBar('visible', true),
  [Global.HIDE_HIGHLIGHT_BAR]: state => ({
    ...state,
    highlightBar: { visible: false, positions: [], searches: state.highlightBar.searches + 1 },
  }),
  [Global.UPDATE_HIGHLIGHT_POSITIONS]: highlightBar('positions'),
  [Global.DELETE_INITIAL_CREATION_FLAG](state) {
    const { initCreated, ...data } = state.data;
    return initCreated === undefined ? state : { ...state, data };
  },
  [Global.UNDO](state) {
    const data = state.past.at(-1);
    if (!data) return state;
    return { ...state, data, past: state.past.slice(0, -1), future: [...state.future, state.data] };
  },
  [Global.REDO](state) {
    const data = state.future.at(-1);
    if (!data) return state;
    return { ...state, data, future: state.future.slice(0, -1), past: [...state.past, state.data] };
  },
  [Global.PASTE]: edit((tree, { parentNodeId, data }) =>
    insertNodes(tree, parentNodeId, siblings => siblings.length, data),
  ),

  [Node.SELECT_NODES_END]: state => merge(state, { editNodeId: '' }),
  [Node.ADD_TO_SELECTED_GROUP]: selected((ids, id) => [...ids, id]),
  [Node.REMOVE_FROM_SELECTED_GRPUP]: selected((ids, id) => ids.filter(other => other !== id)),
  [Node.REVERSE_SELECTED_GROUP]: selected(ids => ids.reverse()),
  [Node.SELECT_ALL_NODES]: state => ({ ...state, isAllNodesSelected: true, editNodeId: '' }),
  [Node.CANCEL_ALL_SELECTED_NODES]: state =>
    merge(state, {
      isAllNodesSelected: false,
      editNodeId: '',
      selectedGroup: state.selectedGroup.size ? new Set() : state.selectedGroup,
    }),
  [Node.EDIT_NODE]: merge,
  [Node.CANCEL_EDIT_NODE]: state => merge(state, { editNodeId: '' }),

  [Node.UPDATE_NODE_CONTENT]: editFields(({ content }) => ({ name: content.plain, html: content.html })),
  [Node.SUPPLY_NODE_CONTENT]: editFields(({ content }, { name = '', html }) => ({
    name: name + content.plain,
    html: appendHtml(html || `<p>${name}</p>`, content.html),
  })),
  [Node.EDIT_LINK]: editFields(({ link }) => ({ relatedUrl: link })),
  [Node.DELETE_LINK]: withoutField('relatedUrl'),
  [Node.EDIT_NODE_ICON]: editFields(({ icons }) => ({ icons })),
  [Node.DELETE_NODE_ICON]: withoutField('icons'),
  [Node.EDIT_IMAGE]: editFields(({ image }) => ({ relatedImage: image })),
  [Node.DELETE_IMAGE]: withoutField('relatedImage'),
  [Node.RESIZE_IMAGE]: editFields(({ width, height }, { relatedImage }) => ({
    relatedImage: { ...relatedImage, resizeWidth: width, resizeHeight: height },
  })),
  [Node.EDIT_IMAGE_THUMB]: (state, { nodeId, thumb }) =>
    withTree(
      state,
      changeNode(state.data, nodeId, node => ({ ...node, relatedImage: { ...node.relatedImage, thumb } })),
      false,
    ),

  [Node.APPEND_CHILD_NODE]: (state, { appendedNodeId, data }) =>
    insert(state, appendedNodeId, 0, [newNode(data)]),
  [Node.BATCH_APPEND_CHILD_NODE]: (state, { appendedNodeId, insertPos, dataArray }) =>
    insert(state, appendedNodeId, insertPos, dataArray.map(newNode)),
  [Node.INSERT_ADJACENT_NODE]: insertAdjacent,
  [Node.DRAG_NODE]: edit(drop),
  [Node.DELETE_NODE]: edit((tree, { deletedNodeId, parentNodeId }) =>
    removeNode(tree, deletedNodeId, parentNodeId),
  ),
  [Node.BATCH_REMOVE_NODES]: removeSelected,
  [Node.BATCH_UPDATE_NODES]: edit((tree, { editNodeId, batchNodes }) =>
    insertNodes(tree, editNodeId, siblings => siblings.length, batchNodes),
  ),
  [Node.INCREASE_INDENT]: edit((tree, { baseNodeId, siblingNodeId, parentNodeId }) =>
    moveNode(tree, baseNodeId, parentNodeId, siblingNodeId, siblings => siblings.length),
  ),
  [Node.DECREASE_INDENT]: edit((tree, { baseNodeId, parentNodeId, grandParentNodeId }) =>
    moveNode(tree, baseNodeId, parentNodeId, grandParentNodeId, behind(parentNodeId)),
  ),
  [Node.CHANGE_FOLDING_STATUS]: edit((tree, { nodeId, status }) =>
    changeNode(tree, nodeId, status ? fold : unfold),
  ),
});

/** The outline's whole state. What follows from the tree and the node being written is kept in step. */
export const outlineReducer: Reducer<OutlineState> = (state = initialState(), action) => {
  const next = reduce(state, action);
  const isTreeSame = next.data === state.data;
  if (isTreeSame && next.editNodeId === state.editNodeId) return next;
  const isEditing = Boolean(next.editNodeId);
  const { couldDeleteNode: _, ...indents } = capabilitiesOf(next.data, next.editNodeId);
  return {
    ...next,
    nodeAmount: isTreeSame ? next.nodeAmount : countNodeAmount(next.data) - 1,
    toolbar: { ...indents, couldAddNodeIcon: isEditing, couldInsertSomething: isEditing, couldAI: isEditing },
  };
};

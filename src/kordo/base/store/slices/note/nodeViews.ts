/*
 * Keeps a record of each live node view under its id, from its creation until it is destroyed or
 * all are cleared. A reset of the context doesn't empty the map; that takes clearNodeViews.
 */
import { action, type Reducer, without } from '../../../../../common/store/slice';
import type { NodeViewRecord } from '../../../views/BaseNodeView';
import { editorSlice } from '../../editorSlice';

export interface NodeViewsState {
  byId: Record<string, NodeViewRecord>;
}

export const CREATE_NODEVIEW = 'CREATE_NODEVIEW';
export const UPDATE_NODEVIEW = 'UPDATE_NODEVIEW';
export const DESTROY_NODEVIEW = 'DESTROY_NODEVIEW';
export const CLEAR_NODEVIEWS = 'CLEAR_NODEVIEWS';

export const createNodeView = (nodeView: NodeViewRecord) => action(CREATE_NODEVIEW, { nodeView });
export const updateNodeView = (nodeView: NodeViewRecord) => action(UPDATE_NODEVIEW, { nodeView });
export const destroyNodeView = (id: string) => action(DESTROY_NODEVIEW, { id });
export const clearNodeViews = () => action(CLEAR_NODEVIEWS);

const initialState: NodeViewsState = { byId: {} };

/**
 * Serves both creating and updating: the record replaces the old one whole, so an update must
 * bring all its members, and one for an unknown id adds it.
 */
const store = (state: NodeViewsState, { nodeView }: { nodeView: NodeViewRecord }): NodeViewsState => ({
  ...state,
  byId: { ...state.byId, [nodeView.id]: nodeView },
});

export const nodeViews: Reducer<NodeViewsState> = editorSlice(() => initialState, {
  [CREATE_NODEVIEW]: store,
  [UPDATE_NODEVIEW]: store,
  [DESTROY_NODEVIEW]: (state, { id }) => ({ ...state, byId: without(state.byId, id) }),
  [CLEAR_NODEVIEWS]: state => ({ ...state, byId: {} }),
});

import type { ComponentType } from 'react';
import { sliceReducer, without } from '../../../../../common/store/slice';

/** What a block view registers so that its component is drawn into its element. */
export interface NodeViewEntry {
  id: string;
  dom: HTMLElement;
  contentDOM?: HTMLElement | null;
  selected?: boolean;
  node?: any;
  view?: any;
  getPos?: () => number | undefined;
  options?: any;
  decorations?: any;
  component: ComponentType<any>;
  componentProps?: Record<string, any>;
}

export interface NodeViewsState {
  byId: Record<string, NodeViewEntry>;
}

export const CREATE_NODEVIEW = 'CREATE_NODEVIEW';
export const UPDATE_NODEVIEW = 'UPDATE_NODEVIEW';
export const DESTROY_NODEVIEW = 'DESTROY_NODEVIEW';
export const CLEAR_NODEVIEWS = 'CLEAR_NODEVIEWS';

export const createNodeView = (nodeView: NodeViewEntry) => ({ type: CREATE_NODEVIEW, payload: { nodeView } });
export const updateNodeView = (nodeView: NodeViewEntry) => ({ type: UPDATE_NODEVIEW, payload: { nodeView } });
export const destroyNodeView = (id: string) => ({ type: DESTROY_NODEVIEW, payload: { id } });
export const clearNodeViews = () => ({ type: CLEAR_NODEVIEWS });

const initialState: NodeViewsState = { byId: {} };

const store = (state: NodeViewsState, { nodeView }: { nodeView: NodeViewEntry }): NodeViewsState => ({
  ...state,
  byId: { ...state.byId, [nodeView.id]: nodeView },
});

export const nodeViews = sliceReducer<NodeViewsState>(() => initialState, {
  [CREATE_NODEVIEW]: store,
  [UPDATE_NODEVIEW]: store,
  [DESTROY_NODEVIEW]: (state, { id }) => ({ ...state, byId: without(state.byId, id) }),
  [CLEAR_NODEVIEWS]: state => ({ ...state, byId: {} }),
});

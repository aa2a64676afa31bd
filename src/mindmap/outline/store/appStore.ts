import { applyMiddleware, legacy_createStore, type Middleware, type Store } from 'redux';
import { locate } from '../../base/tree/walkTree';
import { NODE_OPERATION_ACTIONS as Node } from './actionTypes';
import type { OutlineState } from './OutlineState';
import { outlineReducer } from './outlineReducer';
import { toolbarStatusOf } from './toolbarStatus';

type Action = { type: string; payload?: any };

const insertions: readonly string[] = [
  Node.APPEND_CHILD_NODE,
  Node.BATCH_APPEND_CHILD_NODE,
  Node.INSERT_ADJACENT_NODE,
];

/** The page's count follows the tree, and the host learns what can be done with a new node. */
const announce: Middleware<object, OutlineState> = store => next => action => {
  const before = store.getState();
  const result = next(action);
  const state = store.getState();
  (globalThis as { nodeAmount?: number }).nodeAmount = state.nodeAmount;
  const { type, payload } = action as Action;
  if (state.data !== before.data && insertions.includes(type)) {
    let id = state.editNodeId;
    if (payload.position === 'before') {
      const siblings = locate(state.data, payload.insertedNodeId)?.record.children ?? [];
      id = siblings[siblings.findIndex(node => node.id === payload.baseNodeId) - 1]?.id ?? id;
    }
    state.eventManager?.dispatch('toolbarStatus', toolbarStatusOf(state, id));
  }
  return result;
};

/** The outline's state: one for the page, whichever outline it shows. */
export const appStore: Store<OutlineState, Action> = legacy_createStore(
  outlineReducer as (state: OutlineState | undefined, action: Action) => OutlineState,
  applyMiddleware(announce),
) as any;

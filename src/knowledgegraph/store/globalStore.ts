import { combineReducers, legacy_createStore, type Store } from 'redux';
import type { StoreAction } from '../../common/store/slice';
import { type CommonGraphState, commonReducer } from './commonSlice';
import type { GraphPageState, PageSlice } from './pageSlice';

export interface GraphState {
  page: GraphPageState;
  common: CommonGraphState;
}

export type GraphStore = Store<GraphState, StoreAction>;

declare global {
  /** The page's store, for the painter, which has no way to it through the views. */
  var globalStore: GraphStore;
}

export function createGraphStore(page: PageSlice): GraphStore {
  return legacy_createStore(
    combineReducers({ page: page.reducer, common: commonReducer }),
  ) as unknown as GraphStore;
}

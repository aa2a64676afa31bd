import { applyMiddleware, combineReducers, legacy_createStore, type Middleware } from 'redux';
import type { Reducer, StoreDispatch } from './slice';

export interface PageStore<State> {
  getState(): State;
  dispatch: StoreDispatch<State>;
  /** Calls `listener` after every dispatch that reached the reducers; returns how to end that. */
  subscribe(listener: () => void): () => void;
}

/** Runs an action that is a function; its result is the dispatch's. */
const deferredActions: Middleware = store => next => action =>
  typeof action === 'function' ? action(store.dispatch, store.getState) : next(action);

/** A failing reducer or listener reaches `logError`, never the code that dispatched. */
function errorCatcher(logError: (error: unknown) => void): Middleware {
  return () => next => async action => {
    try {
      return next(action);
    } catch (error) {
      logError(error);
    }
  };
}

/** A page's store: one member of its state for each slice, in the order of `slices`. */
export function createPageStore<Slices extends Record<string, Reducer<any>>>(
  slices: Slices,
  logError: (error: unknown) => void,
): PageStore<{ [Name in keyof Slices]: ReturnType<Slices[Name]> }> {
  return legacy_createStore(
    combineReducers(slices as Record<string, any>),
    applyMiddleware(deferredActions, errorCatcher(logError)),
  ) as any;
}

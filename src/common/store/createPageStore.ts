import { applyMiddleware, combineReducers, legacy_createStore, type Middleware } from 'redux';
import type { Reducer, StoreAction, StoreDispatch } from './slice';

export interface PageStore<State, Known extends StoreAction = StoreAction> {
  getState(): State;
  dispatch: StoreDispatch<State, Known>;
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
export function createPageStore<State, Known extends StoreAction = StoreAction>(
  slices: { [Name in keyof State]: Reducer<State[Name]> },
  logError: (error: unknown) => void,
): PageStore<State, Known> {
  const reducer = combineReducers(slices) as Reducer<State>;
  // The library's types know nothing of what the two middlewares make of `dispatch`.
  const store = legacy_createStore(reducer, applyMiddleware(deferredActions, errorCatcher(logError)));
  return { ...store, dispatch: store.dispatch as StoreDispatch<State, Known> };
}

import {
  type DeferredAction,
  type StoreAction,
  sliceReducer,
  without,
} from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';
import type { PopupEntries, PopupEntry, PopupRecord } from './registry';

/** A slice that holds one popup at a time: storing an entry drops any other. */
export interface SinglePopupState {
  popups: PopupEntries;
}

/** Makes the creator of an action that stores `record`, whole, under an id that is already open. */
export function rewriter<Args extends unknown[]>(type: string, toRecord: (...args: Args) => PopupRecord) {
  return (id: string, ...args: Args): DeferredAction =>
    dispatch => {
      dispatch({ type, payload: { popup: { ...toRecord(...args), enabled: true, id } } });
    };
}

export function singlePopupReducer(storing: string[], closing: string) {
  const initialState: SinglePopupState = { popups: {} };
  const store = (_state: SinglePopupState, { popup }: { popup: PopupEntry }) => ({
    popups: { [popup.id]: popup },
  });
  return sliceReducer<SinglePopupState>(() => initialState, {
    ...Object.fromEntries(storing.map(type => [type, store])),
    [closing]: (state, { id }) => ({ ...state, popups: without(state.popups, id) }),
    [RESET_CONTEXT]: () => initialState,
  });
}

/** Makes the creator of the action that removes an entry. */
export const closer =
  (type: string) =>
  (id: string): StoreAction => ({ type, payload: { id } });

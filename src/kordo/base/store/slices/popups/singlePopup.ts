import { action, type DeferredAction, sliceReducer, without } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';
import type { PopupEntries, PopupEntry } from './registry';

/** A slice that holds one popup at a time: storing an entry drops any other. */
export interface SinglePopupState {
  popups: PopupEntries;
}

export const storing = (type: string) => (popup: PopupEntry) => action(type, { popup });

/** Makes the creator of an action that stores `record`, whole, under an id that is already open. */
export function rewriter<Args extends unknown[]>(type: string, toRecord: (...args: Args) => object) {
  return (id: string, ...args: Args): DeferredAction =>
    dispatch => {
      dispatch(storing(type)({ ...toRecord(...args), enabled: true, id }));
    };
}

export function singlePopupReducer(storingTypes: string[], closing: string) {
  const initialState: SinglePopupState = { popups: {} };
  const store = (_state: SinglePopupState, { popup }: { popup: PopupEntry }) => ({
    popups: { [popup.id]: popup },
  });
  return sliceReducer<SinglePopupState>(() => initialState, {
    ...Object.fromEntries(storingTypes.map(type => [type, store])),
    [closing]: (state: SinglePopupState, { id }: { id: string }) => ({
      ...state,
      popups: without(state.popups, id),
    }),
    [RESET_CONTEXT]: () => initialState,
  });
}

/** Makes the creator of the action that removes an entry. */
export const closer =
  <Type extends string>(type: Type) =>
  (id: string) =>
    action(type, { id });

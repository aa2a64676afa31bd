import { sliceReducer } from '../../../../../common/store/slice';

export interface ListState {
  orderedListMenu: { pos: number | null; anchorEl: HTMLElement | null };
}

export const SET_ORDERED_LIST_MENU = 'SET_ORDERED_LIST_MENU';
export const CLOSE_ORDERED_LIST_MENU = 'CLOSE_ORDERED_LIST_MENU';

export const setOrderedListMenu = (payload: Partial<ListState['orderedListMenu']>) => ({
  type: SET_ORDERED_LIST_MENU,
  payload,
});
export const closeOrderedListMenu = () => ({ type: CLOSE_ORDERED_LIST_MENU });

const initialState: ListState = { orderedListMenu: { pos: null, anchorEl: null } };

export const list = sliceReducer<ListState>(() => initialState, {
  [SET_ORDERED_LIST_MENU]: (state, payload) => ({
    ...state,
    orderedListMenu: { ...state.orderedListMenu, ...payload },
  }),
  [CLOSE_ORDERED_LIST_MENU]: () => initialState,
});

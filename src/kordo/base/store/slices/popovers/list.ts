/*
 * Holds the ordered list's menu: the position it is for and the element it hangs on. Setting
 * merges a partial payload, and closing puts both back to null.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface ListState {
  orderedListMenu: { pos: number | null; anchorEl: HTMLElement | null };
}

export const SET_ORDERED_LIST_MENU = 'SET_ORDERED_LIST_MENU';
export const CLOSE_ORDERED_LIST_MENU = 'CLOSE_ORDERED_LIST_MENU';

export const setOrderedListMenu = (payload: Partial<ListState['orderedListMenu']>) =>
  action(SET_ORDERED_LIST_MENU, payload);
export const closeOrderedListMenu = () => action(CLOSE_ORDERED_LIST_MENU);

const initialState: ListState = { orderedListMenu: { pos: null, anchorEl: null } };

export const list: Reducer<ListState> = editorSlice(() => initialState, {
  // The merge is done inside `orderedListMenu`, so giving only `pos` keeps the `anchorEl` set
  // before.
  [SET_ORDERED_LIST_MENU]: (state, payload) => ({
    ...state,
    orderedListMenu: { ...state.orderedListMenu, ...payload },
  }),
  [CLOSE_ORDERED_LIST_MENU]: () => initialState,
});

import { replace, sliceReducer, without } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';
import { dismissed, opener, type PopupEntries, type PopupEntry } from './registry';

export interface MenuState {
  menus: PopupEntries;
}

export const SET_MENU_STATE = 'SET_MENU_STATE';
export const CREATE_MENU = 'CREATE_MENU';
export const UPDATE_MENU = 'UPDATE_MENU';
export const DISMISS_MENU = 'DISMISS_MENU';
export const CLEANUP_MENU = 'CLEANUP_MENU';
export const CLEANUP_ALL_MENUS = 'CLEANUP_ALL_MENUS';

export const setMenuState = (payload: MenuState) => ({ type: SET_MENU_STATE, payload });
export const createMenu = opener(CREATE_MENU, 'menu');
export const updateMenu = (menu: PopupEntry) => ({ type: UPDATE_MENU, payload: { menu } });
export const dismissMenu = (id: string) => ({ type: DISMISS_MENU, payload: { id } });
export const cleanupMenu = (id: string) => ({ type: CLEANUP_MENU, payload: { id } });
export const cleanupAllMenus = () => ({ type: CLEANUP_ALL_MENUS });

const initialState: MenuState = { menus: {} };

const store = (state: MenuState, { menu }: { menu: PopupEntry }) => ({
  ...state,
  menus: { ...state.menus, [menu.id]: menu },
});

export const menu = sliceReducer<MenuState>(() => initialState, {
  [CREATE_MENU]: store,
  [UPDATE_MENU]: store,
  [DISMISS_MENU]: (state, { id }) => {
    const menus = dismissed(state.menus, id);
    return menus === state.menus ? state : { ...state, menus };
  },
  [CLEANUP_MENU]: (state, { id }) => ({ ...state, menus: without(state.menus, id) }),
  [CLEANUP_ALL_MENUS]: state => ({ ...state, menus: {} }),
  [SET_MENU_STATE]: replace,
  [RESET_CONTEXT]: () => initialState,
});

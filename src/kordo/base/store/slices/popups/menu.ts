/*
 * Keeps menus side by side, keyed by id. Dispatching createMenu returns the new id, by which the
 * caller updates, dismisses or cleans up that menu. Dismissing keeps the entry with enabled off,
 * while cleaning up is what takes it out.
 */
import { action, type Reducer, replace, without } from '../../../../../common/store/slice';
import type { MenuRecord } from '../../../../../common/ui/menu/menuTypes';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';
import { dismissed, opener } from './registry';

export interface MenuState {
  menus: Record<string, MenuRecord>;
}

export const SET_MENU_STATE = 'SET_MENU_STATE';
export const CREATE_MENU = 'CREATE_MENU';
export const UPDATE_MENU = 'UPDATE_MENU';
export const DISMISS_MENU = 'DISMISS_MENU';
export const CLEANUP_MENU = 'CLEANUP_MENU';
export const CLEANUP_ALL_MENUS = 'CLEANUP_ALL_MENUS';

export const setMenuState = (payload: MenuState) => action(SET_MENU_STATE, payload);
export const menuCreated = (menu: MenuRecord) => action(CREATE_MENU, { menu });
export const createMenu = opener<Omit<MenuRecord, 'id' | 'enabled'>>(menuCreated);
export const updateMenu = (menu: MenuRecord) => action(UPDATE_MENU, { menu });
export const dismissMenu = (id: string) => action(DISMISS_MENU, { id });
export const cleanupMenu = (id: string) => action(CLEANUP_MENU, { id });
export const cleanupAllMenus = () => action(CLEANUP_ALL_MENUS);

const initialState: MenuState = { menus: {} };

/**
 * Replaces the whole entry without merging, so an update must carry each field worth keeping,
 * enabled included. An update for an id already cleaned up puts the entry back.
 */
const store = (state: MenuState, { menu }: { menu: MenuRecord }) => ({
  ...state,
  menus: { ...state.menus, [menu.id]: menu },
});

export const menu: Reducer<MenuState> = editorSlice(() => initialState, {
  [CREATE_MENU]: store,
  [UPDATE_MENU]: store,
  [DISMISS_MENU]: (state, { id }) => {
    const menus = dismissed(state.menus, id);
    // For an unknown id the state object stays the same one, so a comparison by reference sees no
    // change.
    return menus === state.menus ? state : { ...state, menus };
  },
  [CLEANUP_MENU]: (state, { id }) => ({ ...state, menus: without(state.menus, id) }),
  [CLEANUP_ALL_MENUS]: state => ({ ...state, menus: {} }),
  [SET_MENU_STATE]: replace,
  [RESET_CONTEXT]: () => initialState,
});

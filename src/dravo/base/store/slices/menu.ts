/*
 * Keeps menu records by id. Creating and updating both store the whole record, so an update must
 * bring all its fields.
 */
import { replace, without } from '../../../../common/store/slice';
import type { MenuRecord } from '../../../../common/ui/menu/menuTypes';
import { pageSlice } from '../pageSlice';

export interface MenuState {
  menus: Record<string, MenuRecord>;
}

const initial = (): MenuState => ({ menus: {} });
const keep = ({ menus }: MenuState, { menu }: { menu: MenuRecord }) => ({
  menus: { ...menus, [menu.id]: menu },
});

/** The context menus that are open, or closing. */
export const menu = pageSlice<MenuState>(initial, {
  SET_MENU_STATE: replace,
  CREATE_MENU: keep,
  UPDATE_MENU: keep,
  // An unknown id returns the same state, so a dismissal that comes after the cleanup doesn't
  // bring back a record.
  DISMISS_MENU: (state, id: string) =>
    state.menus[id] ? keep(state, { menu: { ...state.menus[id], enabled: false } }) : state,
  CLEANUP_MENU: ({ menus }, id: string) => ({ menus: without(menus, id) }),
  CLEANUP_ALL_MENUS: initial,
});

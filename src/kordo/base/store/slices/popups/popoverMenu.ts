/*
 * Keeps the popover menus by id and, beside them, a record of the mind-map block being edited.
 * Creating and updating both go through one function that turns off the menu enabled until then,
 * so the new one takes its place. Dismissing turns an entry off but leaves it stored until it is
 * cleaned up. A context reset empties both halves.
 */
import { action, type Reducer, replace, without } from '../../../../../common/store/slice';
import type { PopoverAction } from '../../../../../common/ui/popover/ElementPopover';
import type { KeptRange } from '../../../document/keptRanges';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';
import { dismissed, opener, type PopupEntries, type PopupEntry } from './registry';

/** The row of actions above a block. */
interface PopoverMenu {
  targetElement?: Element | null;
  items?: readonly PopoverAction[];
}

export interface PopoverMenuState {
  /** At most one is enabled. */
  popoverMenus: PopupEntries<PopoverMenu>;
  /** The mind-map block that was opened in the host: where it stands, and its reference then. */
  editingMindmapModule: { place?: KeptRange; reference?: string; [member: string]: unknown };
}

export const SET_POPOVERMENU_STATE = 'SET_POPOVERMENU_STATE';
export const CREATE_POPOVERMENU = 'CREATE_POPOVERMENU';
export const UPDATE_POPOVERMENU = 'UPDATE_POPOVERMENU';
export const DISMISS_POPOVERMENU = 'DISMISS_POPOVERMENU';
export const CLEANUP_POPOVERMENU = 'CLEANUP_POPOVERMENU';
export const SET_EDITING_MINDMAP_MODULE = 'SET_EDITING_MINDMAP_MODULE';
export const CLEAR_EDITING_MINDMAP_MODULE = 'CLEAR_EDITING_MINDMAP_MODULE';

export const setPopoverMenuState = (payload: PopoverMenuState) => action(SET_POPOVERMENU_STATE, payload);
export const popoverMenuCreated = (popoverMenu: PopupEntry<PopoverMenu>) =>
  action(CREATE_POPOVERMENU, { popoverMenu });
export const createPopoverMenu = opener<PopoverMenu>(popoverMenuCreated);
export const updatePopoverMenu = (popoverMenu: PopupEntry<PopoverMenu>) =>
  action(UPDATE_POPOVERMENU, { popoverMenu });
export const dismissPopoverMenu = (id: string) => action(DISMISS_POPOVERMENU, { id });
export const cleanupPopoverMenu = (id: string) => action(CLEANUP_POPOVERMENU, { id });
/**
 * Called without a payload, this stores an empty record, just as clearing does.
 */
export const setEditingMindmapModule = (payload: PopoverMenuState['editingMindmapModule'] = {}) =>
  action(SET_EDITING_MINDMAP_MODULE, payload);
export const clearEditingMindmapModule = () => action(CLEAR_EDITING_MINDMAP_MODULE);

const initialState: PopoverMenuState = { popoverMenus: {}, editingMindmapModule: {} };

function store(
  state: PopoverMenuState,
  { popoverMenu }: { popoverMenu: PopupEntry<PopoverMenu> },
): PopoverMenuState {
  const menus = state.popoverMenus;
  // Looking for the first is enough only while no two are enabled, so a state put in whole through
  // setPopoverMenuState has to respect that too.
  const enabled = Object.values(menus).find(menu => menu.enabled);
  const others = enabled ? { ...menus, [enabled.id]: { ...enabled, enabled: false } } : menus;
  // An update merges only into the enabled menu: { id, enabled: true, targetElement } keeps its
  // items. The same update to a menu that is off replaces the entry, and its items are lost.
  const stored = enabled?.id === popoverMenu.id ? { ...enabled, ...popoverMenu } : popoverMenu;
  // The stored entry must come after the others, since for the enabled menu they hold a
  // switched-off copy under the same id.
  return { ...state, popoverMenus: { ...others, [popoverMenu.id]: stored } };
}

export const popoverMenu: Reducer<PopoverMenuState> = editorSlice(() => initialState, {
  [CREATE_POPOVERMENU]: store,
  [UPDATE_POPOVERMENU]: store,
  [DISMISS_POPOVERMENU]: (state, { id }) => {
    const popoverMenus = dismissed(state.popoverMenus, id);
    return popoverMenus === state.popoverMenus ? state : { ...state, popoverMenus };
  },
  [CLEANUP_POPOVERMENU]: (state, { id }) => ({ ...state, popoverMenus: without(state.popoverMenus, id) }),
  [SET_POPOVERMENU_STATE]: replace,
  // Replaces the earlier record: setting { reference } alone drops a place that was stored before.
  [SET_EDITING_MINDMAP_MODULE]: (state, payload) => ({ ...state, editingMindmapModule: { ...payload } }),
  [CLEAR_EDITING_MINDMAP_MODULE]: state => ({ ...state, editingMindmapModule: {} }),
  [RESET_CONTEXT]: () => initialState,
});

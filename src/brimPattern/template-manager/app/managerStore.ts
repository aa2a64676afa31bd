/*
 * Holds the state that the manager's views are drawn from, and the functions that change it. Such
 * a function dispatches an action with its payload, and the slices that know the action's type
 * work out their new state. One action, CLEAR_VIEWS, is handled by four slices at once, so that
 * dialog, search text, menus and toasts go in a single step.
 */
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { createPageStore } from '../../../common/store/createPageStore';
import { type ActionsOf, merge, set, sliceMaker, without } from '../../../common/store/slice';
import { uniqueKey } from '../../../common/store/uniqueKey';
import type { MenuRecord } from '../../../common/ui/menu/menuTypes';
import type { ToastEntry } from '../../../common/ui/toast/ToastList';
import type { TemplateDialogProps } from '../components/TemplateDialog';

type Entries<Entry> = { readonly [id: string]: Entry };

/**
 * The payload that belongs to each action type. Both the slices' handlers and the dispatch
 * functions take their types from here, so a new action starts with an entry in this table.
 */
interface Payloads {
  SET_ACTIVE_APP: string | null;
  SET_ENABLED_APP: Entries<boolean>;
  SET_USER: object | undefined;
  UPDATE_CLIENT: { isSabrotel: boolean };
  SET_TEMPLATE_DIALOG: TemplateDialogProps | null;
  SET_FILTER_TEXT: string;
  CLEAR_VIEWS: undefined;
  CREATE_MENU: MenuRecord;
  DISMISS_MENU: string;
  CLEANUP_MENU: string;
  CREATE_TOAST: ToastEntry;
  CLEANUP_TOAST: string;
}

const slice = sliceMaker<ActionsOf<Payloads>>();

const slices = {
  mediator: slice<{ activeApp: string | null; enabled: Entries<boolean> }>(
    () => ({ activeApp: null, enabled: {} }),
    {
      SET_ACTIVE_APP: set('activeApp'),
      // Merges by app: with { a: true } stored, { b: false } leaves a as it was.
      SET_ENABLED_APP: (state, enabled) => ({ ...state, enabled: { ...state.enabled, ...enabled } }),
    },
  ),
  user: slice<Record<string, unknown>>(() => ({}), { SET_USER: (_, user) => ({ ...user }) }),
  client: slice<{ isSabrotel: boolean }>(() => ({ isSabrotel: false }), { UPDATE_CLIENT: merge }),
  templateDialog: slice<TemplateDialogProps | null>(() => null, {
    SET_TEMPLATE_DIALOG: (_, dialog) => dialog,
    CLEAR_VIEWS: () => null,
  }),
  list: slice(() => ({ filterText: '' }), {
    SET_FILTER_TEXT: set('filterText'),
    CLEAR_VIEWS: () => ({ filterText: '' }),
  }),
  menu: slice<{ menus: Entries<MenuRecord> }>(() => ({ menus: {} }), {
    // Menus are kept side by side by id, unlike toasts.
    CREATE_MENU: ({ menus }, menu) => ({ menus: { ...menus, [menu.id]: menu } }),
    // Dismissing only disables the menu; its record stays until CLEANUP_MENU removes it. An
    // unknown id returns the same state object, so nothing counts as changed.
    DISMISS_MENU: (state, id) =>
      state.menus[id] ? { menus: { ...state.menus, [id]: { ...state.menus[id], enabled: false } } } : state,
    CLEAR_VIEWS: () => ({ menus: {} }),
    CLEANUP_MENU: ({ menus }, id) => ({ menus: without(menus, id) }),
  }),
  toast: slice<{ toasts: Entries<ToastEntry> }>(() => ({ toasts: {} }), {
    // A newer one takes the place of the last: they tell how one thing goes on.
    CREATE_TOAST: (_, toast) => ({ toasts: { [toast.id]: toast } }),
    CLEAR_VIEWS: () => ({ toasts: {} }),
    // Removal goes by id, so a late cleanup of a replaced toast leaves the newer one alone.
    CLEANUP_TOAST: ({ toasts }, id) => ({ toasts: without(toasts, id) }),
  }),
};

export const managerStore = createPageStore(slices, error =>
  getLogger('template.store').error(errorText(error)),
);

/**
 * Binds an action type and returns a function that takes just the payload, checked against that
 * type's entry in Payloads.
 */
const dispatch =
  <Type extends keyof Payloads>(type: Type) =>
  (payload: Payloads[Type]) =>
    void managerStore.dispatch({ type, payload });

export const setActiveApp = dispatch('SET_ACTIVE_APP');
export const setEnabledApp = dispatch('SET_ENABLED_APP');
export const setUser = dispatch('SET_USER');
export const updateClient = dispatch('UPDATE_CLIENT');
export const setTemplateDialog = dispatch('SET_TEMPLATE_DIALOG');
export const setFilterText = dispatch('SET_FILTER_TEXT');
/** Takes the dialog, the menus, the toasts and the search text away. */
export const clearViews = (): void => dispatch('CLEAR_VIEWS')(undefined);
export const dismissMenu = dispatch('DISMISS_MENU');
export const cleanupMenu = dispatch('CLEANUP_MENU');
export const cleanupToast = dispatch('CLEANUP_TOAST');

/**
 * The id is made here and returned, as the caller needs it to dismiss the menu or clean it up
 * later.
 */
export function createMenu(menu: Omit<MenuRecord, 'id' | 'enabled'>): string {
  const id = uniqueKey();
  dispatch('CREATE_MENU')({ ...menu, id, enabled: true });
  return id;
}

/**
 * The fresh id makes a repeated message a new toast, even with the same text.
 */
export function createToast(toast: Omit<ToastEntry, 'id'>): void {
  dispatch('CREATE_TOAST')({ ...toast, id: uniqueKey() });
}

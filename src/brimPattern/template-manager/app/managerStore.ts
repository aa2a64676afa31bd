import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { createPageStore } from '../../../common/store/createPageStore';
import { merge, set, sliceReducer, without } from '../../../common/store/slice';
import { uniqueKey } from '../../../common/store/uniqueKey';
import type { MenuRecord } from '../../../common/ui/menu/menuTypes';
import type { ToastEntry } from '../../../common/ui/toast/ToastList';
import type { TemplateDialogProps } from '../components/TemplateDialog';

type Entries<Entry> = { readonly [id: string]: Entry };

const slices = {
  mediator: sliceReducer<{ activeApp: string | null; enabled: Entries<boolean> }>(
    () => ({ activeApp: null, enabled: {} }),
    {
      SET_ACTIVE_APP: set('activeApp'),
      SET_ENABLED_APP: (state, enabled) => ({ ...state, enabled: { ...state.enabled, ...enabled } }),
    },
  ),
  user: sliceReducer<Record<string, unknown>>(() => ({}), { SET_USER: (_, user) => user ?? {} }),
  client: sliceReducer<{ isSabrotel: boolean }>(() => ({ isSabrotel: false }), { UPDATE_CLIENT: merge }),
  templateDialog: sliceReducer<TemplateDialogProps | null>(() => null, {
    SET_TEMPLATE_DIALOG: (_, dialog) => dialog,
    CLEAR_VIEWS: () => null,
  }),
  list: sliceReducer(() => ({ filterText: '' }), {
    SET_FILTER_TEXT: set('filterText'),
    CLEAR_VIEWS: () => ({ filterText: '' }),
  }),
  menu: sliceReducer<{ menus: Entries<MenuRecord> }>(() => ({ menus: {} }), {
    CREATE_MENU: ({ menus }, menu) => ({ menus: { ...menus, [menu.id]: menu } }),
    DISMISS_MENU: (state, id) =>
      state.menus[id] ? { menus: { ...state.menus, [id]: { ...state.menus[id], enabled: false } } } : state,
    CLEAR_VIEWS: () => ({ menus: {} }),
    CLEANUP_MENU: ({ menus }, id) => ({ menus: without(menus, id) }),
  }),
  toast: sliceReducer<{ toasts: Entries<ToastEntry> }>(() => ({ toasts: {} }), {
    // A newer one takes the place of the last: they tell how one thing goes on.
    CREATE_TOAST: (_, toast) => ({ toasts: { [toast.id]: toast } }),
    CLEAR_VIEWS: () => ({ toasts: {} }),
    CLEANUP_TOAST: ({ toasts }, id) => ({ toasts: without(toasts, id) }),
  }),
};

export const managerStore = createPageStore(slices, error =>
  getLogger('template.store').error(errorText(error)),
);

const dispatch = (type: string) => (payload: unknown) => void managerStore.dispatch({ type, payload });

export const setActiveApp: (name: string | null) => void = dispatch('SET_ACTIVE_APP');
export const setEnabledApp: (enabled: Entries<boolean>) => void = dispatch('SET_ENABLED_APP');
export const setUser = dispatch('SET_USER');
export const updateClient: (client: { isSabrotel: boolean }) => void = dispatch('UPDATE_CLIENT');
export const setTemplateDialog: (dialog: TemplateDialogProps | null) => void =
  dispatch('SET_TEMPLATE_DIALOG');
export const setFilterText: (text: string) => void = dispatch('SET_FILTER_TEXT');
/** Takes the dialog, the menus, the toasts and the search text away. */
export const clearViews = (): void => dispatch('CLEAR_VIEWS')(undefined);
export const dismissMenu: (id: string) => void = dispatch('DISMISS_MENU');
export const cleanupMenu: (id: string) => void = dispatch('CLEANUP_MENU');
export const cleanupToast: (id: string) => void = dispatch('CLEANUP_TOAST');

export function createMenu(menu: Omit<MenuRecord, 'id' | 'enabled'>): string {
  const id = uniqueKey();
  dispatch('CREATE_MENU')({ ...menu, id, enabled: true });
  return id;
}

export function createToast(toast: Omit<ToastEntry, 'id'>): void {
  dispatch('CREATE_TOAST')({ ...toast, id: uniqueKey() });
}

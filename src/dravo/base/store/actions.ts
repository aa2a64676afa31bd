/*
 * Makes the actions that the page store's slices answer to. Most creators only pair a type with a
 * payload, while those for a new menu or toast return a function that gets `dispatch`, makes an id
 * and returns it to the caller. `PageAction` is derived from this module's exports, so a payload
 * type changed here changes what the slices' handlers receive. One thing is remembered here
 * outside the store: whether anyone has zoomed yet.
 */
import type { HostMargin, UserSection } from '../../../common/host/mediator/SetupConfig';
import { action, type DeferredAction } from '../../../common/store/slice';
import { uniqueKey } from '../../../common/store/uniqueKey';
import type { MenuRecord } from '../../../common/ui/menu/menuTypes';
import type { ToastEntry } from '../../../common/ui/toast/ToastList';
import type { CommentUiState } from '../editor/CommentingState';
import type { StatusBar } from '../editor/statusBar';
import type { TasksState } from '../tasks/TasksState';
import { CLOSE_NOTE } from './pageStore';
import type { LinkGraph } from './slices/biDirectionalLink';
import type { MenuState } from './slices/menu';
import type { NavbarState } from './slices/navBar';
import type { PlaceholderState } from './slices/placeholder';
import type { PopoverMenuState } from './slices/popoverMenu';
import type { PreviewState } from './slices/preview';

/** Takes away all that is shown for the note. */
export const closeNote = () => action(CLOSE_NOTE);

/**
 * Groups that the payload leaves out keep their former values, as the client slice lays the new
 * margins over the old.
 */
export const setMarginStyles = (payload: HostMargin) => action('SET_MARGIN_STYLES', payload);
export const setDarkmode = (payload: boolean) => action('SET_DARKMODE_ENABLED', payload);
export const setDebug = (payload: boolean) => action('SET_DEBUG', payload);
export const setNoteTitle = (payload: string) => action('SET_NOTE_TITLE', payload);
export const setNoteEditable = (payload: boolean) => action('SET_NOTE_EDITABLE', payload);
export const setNoteTitleFocused = (payload: boolean) => action('SET_NOTE_TITLE_FOCUSED', payload);
export const setClientName = (payload: string) => action('SET_CLIENT_NAME', payload);
export const setIsSabrotel = (payload: boolean) => action('SET_IS_SABROTEL', payload);
export const setEditorMode = (payload: string) => action('SET_EDITOR_MODE', payload);
export const setRecentlyUsedFonts = (payload: string[]) => action('SET_RECENTLY_USED_FONTS', payload);
export const setUsedFonts = (payload: string[]) => action('SET_USED_FONTS', payload);
/**
 * The fields are spread over the client slice's state, and a `locale` among them also decides
 * `isChinese`.
 */
export const setClientInfo = (payload: object) => action('SET_CLIENT_INFO', payload);
export const setParagraphSpacing = (payload: string) => action('SET_PARAGRAPHSPACING', payload);
export const setTitleFontSize = (payload: string) => action('SET_TITLEFONTSIZE', payload);
export const setNoteLineHeight = (payload: string) => action('SET_NOTE_LINEHEIGHT', payload);

/**
 * More than the mediator slice answers to this: the placeholder, the popover menu and the preview
 * go back to their initial state too.
 */
export const setActiveApp = (payload: string | null) => action('SET_ACTIVE_APP', payload);
/**
 * With the second argument left out the app is disabled, not enabled.
 */
export const setEnabledApp = (appName: string, isEnabled = false) =>
  action('SET_ENABLED_APP', { appName, isEnabled });
export const setEditorLocked = (payload: boolean) => action('SET_EDITOR_LOCKED', payload);

export const setUserInfo = (payload: UserSection | undefined) => action('SET_USER_INFO', payload);
export const setCommentState = (payload: CommentUiState | null) => action('SET_COMMENT_STATE', payload);
export const setStatusBarState = (payload: StatusBar | null) => action('SET_STATUSBAR_STATE', payload);
export const setTasksState = (payload: TasksState | null) => action('SET_TASKS_STATE', payload);
export const setTemplateDialogState = (payload: object | null) =>
  action('SET_TEMPLATE_DIALOG_STATE', payload);
export const setPlaceholderState = (payload: PlaceholderState) => action('SET_PLACEHOLDER_STATE', payload);
export const setPreviewState = (payload: PreviewState | null) => action('SET_PREVIEW_STATE', payload);
export const setPopoverMenuState = (payload: PopoverMenuState) => action('SET_POPOVERMENU_STATE', payload);
export const setAwarenessData = (payload: object) => action('SET_AWARENESS_DATA', payload);
/**
 * Without an argument the payload is null, which takes the cover away. An object is merged into
 * the cover that is there.
 */
export const setBookCover = (cover?: object) => action('SET_BOOK_COVER', cover ?? null);

/**
 * `data` must hold only the keys that are to change, because the slice spreads it over the old
 * values. Thus `showCounter(true)` leaves the count, and `updateCounter(5)` leaves the visibility.
 */
const updateComponent = (name: 'counter', data: { show?: boolean; count?: number }) =>
  action('UPDATE_COMPONENT', { name, data });
export const showCounter = (show: boolean) => updateComponent('counter', { show });
export const updateCounter = (count: number) => updateComponent('counter', { count });

/**
 * Makes the panel visible along with the new graph, whereas loading a graph leaves the panel shown
 * or hidden as it was.
 */
export const showBiDirectionalLinkPage = (payload: LinkGraph) =>
  action('SHOW_BIDIRECTIONALLINK_PAGE', payload);
export const loadBiDirectionalLinkPage = (payload: LinkGraph) =>
  action('LOAD_BIDIRECTIONALLINK_PAGE', payload);
export const hideBiDirectionalLinkPage = () => action('HIDE_BIDIRECTIONALLINK_PAGE');
export const toggleBiDirectionalLinkPage = () => action('TOGGLE_BIDIRECTIONALLINK_PAGE');

export const setNavbarState = (payload: Partial<NavbarState>) => action('SET_NAVBAR_STATE', payload);
export const showBiDiNavbar = () => action('SHOW_BIDINAVBAR');

export const setMenuState = (payload: MenuState) => action('SET_MENU_STATE', payload);
export const menuCreated = (menu: MenuRecord) => action('CREATE_MENU', { menu });
/**
 * The id is made when the store runs the inner function, so dispatching the same result twice
 * opens two menus. The caller needs the returned id to dismiss the menu and clean it up.
 */
export const createMenu = (record: Omit<MenuRecord, 'id' | 'enabled'>): DeferredAction<string> => {
  return dispatch => {
    const id = uniqueKey();
    dispatch(menuCreated({ ...record, enabled: true, id }));
    return id;
  };
};
export const updateMenu = (menu: MenuRecord) => action('UPDATE_MENU', { menu });
/**
 * Only marks the menu as no longer enabled. Its record stays in the store until `cleanupMenu`
 * takes it out.
 */
export const dismissMenu = (payload: string) => action('DISMISS_MENU', payload);
export const cleanupMenu = (payload: string) => action('CLEANUP_MENU', payload);
export const cleanupAllMenus = () => action('CLEANUP_ALL_MENUS');

/** Hosts set the usual size with every note: that is nothing to tell until someone has zoomed. */
let hasZoomed = false;

export function showZoomPopover({ zoom }: { zoom: number }) {
  // Once true it stays true until the page is loaded anew, even through a reset of the store.
  // Zooms of 1, 1.5 and 1 in turn give `show` as false, true and true: the way back to the usual
  // size is shown as well.
  hasZoomed ||= zoom !== 1;
  return action('SHOW_ZOOM_POPOVER', { zoom, timestamp: Date.now(), show: hasZoomed });
}
/**
 * The time is given as undefined rather than left out, so that merging overwrites the old one. The
 * zoom isn't sent and stays as it was.
 */
export const hideZoomPopover = () => action('HIDE_ZOOM_POPOVER', { show: false, timestamp: undefined });

export const clearHighlightBar = () => action('HIGHLIGHT_CLEAR');
export const showHighlightBar = () => action('HIGHLIGHT_SHOW');
export const hiddenHighlightBar = () => action('HIGHLIGHT_HIDDEN');
/**
 * Called without positions, it empties the marks but doesn't hide the bar.
 */
export const updateHighlightPosition = (positions: { top: number }[][] = []) =>
  action('HIGHLIGHT_UPDATE_POSITIONS', { positions });

export const toastCreated = (toast: ToastEntry) => action('CREATE_TOAST', toast);
/** The page shows one toast at a time. */
export const createToast = (options: Omit<ToastEntry, 'id'>): DeferredAction<string> => {
  // Works as `createMenu` does: a fresh id with each run, handed back for `cleanupToast`.
  return dispatch => {
    const id = uniqueKey();
    dispatch(toastCreated({ ...options, id }));
    return id;
  };
};
export const cleanupToast = (payload: string) => action('CLEANUP_TOAST', payload);

import type { HostMargin } from '../../../common/host/mediator/SetupConfig';
import type { DeferredAction, StoreAction } from '../../../common/store/slice';
import { uniqueKey } from '../../../common/store/uniqueKey';
import type { MenuRecord } from '../../../common/ui/menu/menuTypes';
import type { ToastEntry } from '../../../common/ui/toast/ToastList';
import type { CommentUiState } from '../editor/CommentingState';
import { CLOSE_NOTE } from './pageStore';
import type { LinkGraph } from './slices/biDirectionalLink';
import type { MenuState } from './slices/menu';
import type { NavbarState } from './slices/navBar';
import type { PlaceholderState } from './slices/placeholder';
import type { PopoverMenuState } from './slices/popoverMenu';
import type { PreviewState } from './slices/preview';

const creator =
  <Payload>(type: string) =>
  (payload: Payload): StoreAction => ({ type, payload });

/** Takes away all that is shown for the note. */
export const closeNote = (): StoreAction => ({ type: CLOSE_NOTE });

export const setMarginStyles = creator<HostMargin>('SET_MARGIN_STYLES');
export const setDarkmode = creator<boolean>('SET_DARKMODE_ENABLED');
export const setDebug = creator<boolean>('SET_DEBUG');
export const setNoteTitle = creator<string>('SET_NOTE_TITLE');
export const setNoteEditable = creator<boolean>('SET_NOTE_EDITABLE');
export const setNoteTitleFocused = creator<boolean>('SET_NOTE_TITLE_FOCUSED');
export const setClientName = creator<string>('SET_CLIENT_NAME');
export const setIsSabrotel = creator<boolean>('SET_IS_SABROTEL');
export const setEditorMode = creator<string>('SET_EDITOR_MODE');
export const setRecentlyUsedFonts = creator<string[]>('SET_RECENTLY_USED_FONTS');
export const setUsedFonts = creator<string[]>('SET_USED_FONTS');
export const setClientInfo = creator<object>('SET_CLIENT_INFO');
export const setParagraphSpacing = creator<string>('SET_PARAGRAPHSPACING');
export const setTitleFontSize = creator<string>('SET_TITLEFONTSIZE');
export const setNoteLineHeight = creator<string>('SET_NOTE_LINEHEIGHT');

export const setActiveApp = creator<string | null>('SET_ACTIVE_APP');
export const setEnabledApp = (appName: string, isEnabled = false): StoreAction => ({
  type: 'SET_ENABLED_APP',
  payload: { appName, isEnabled },
});
export const setEditorLocked = creator<boolean>('SET_EDITOR_LOCKED');

export const setUserInfo = creator<object | undefined>('SET_USER_INFO');
export const setCommentState = creator<CommentUiState | null>('SET_COMMENT_STATE');
export const setStatusBarState = creator<object | null>('SET_STATUSBAR_STATE');
export const setTasksState = creator<object | null>('SET_TASKS_STATE');
export const setTemplateDialogState = creator<object | null>('SET_TEMPLATE_DIALOG_STATE');
export const setPlaceholderState = creator<PlaceholderState>('SET_PLACEHOLDER_STATE');
export const setPreviewState = creator<PreviewState | null>('SET_PREVIEW_STATE');
export const setPopoverMenuState = creator<PopoverMenuState>('SET_POPOVERMENU_STATE');
export const setAwarenessData = creator<object>('SET_AWARENESS_DATA');
export const setBookCover = (cover?: object): StoreAction => ({
  type: 'SET_BOOK_COVER',
  payload: cover ?? null,
});

const updateComponent = (name: string, data: object): StoreAction => ({
  type: 'UPDATE_COMPONENT',
  payload: { name, data },
});
export const showCounter = (show: boolean) => updateComponent('counter', { show });
export const updateCounter = (count: number) => updateComponent('counter', { count });

export const showBiDirectionalLinkPage = creator<LinkGraph>('SHOW_BIDIRECTIONALLINK_PAGE');
export const loadBiDirectionalLinkPage = creator<LinkGraph>('LOAD_BIDIRECTIONALLINK_PAGE');
export const hideBiDirectionalLinkPage = (): StoreAction => ({ type: 'HIDE_BIDIRECTIONALLINK_PAGE' });
export const toggleBiDirectionalLinkPage = (): StoreAction => ({ type: 'TOGGLE_BIDIRECTIONALLINK_PAGE' });

export const setNavbarState = creator<Partial<NavbarState>>('SET_NAVBAR_STATE');
export const showBiDiNavbar = (): StoreAction => ({ type: 'SHOW_BIDINAVBAR' });

export const setMenuState = creator<MenuState>('SET_MENU_STATE');
export const createMenu = (record: Omit<MenuRecord, 'id' | 'enabled'>): DeferredAction<string> => {
  return dispatch => {
    const id = uniqueKey();
    dispatch({ type: 'CREATE_MENU', payload: { menu: { ...record, enabled: true, id } } });
    return id;
  };
};
export const updateMenu = (menu: MenuRecord): StoreAction => ({ type: 'UPDATE_MENU', payload: { menu } });
export const dismissMenu = creator<string>('DISMISS_MENU');
export const cleanupMenu = creator<string>('CLEANUP_MENU');
export const cleanupAllMenus = (): StoreAction => ({ type: 'CLEANUP_ALL_MENUS' });

/** Hosts set the usual size with every note: that is nothing to tell until someone has zoomed. */
let hasZoomed = false;

export function showZoomPopover({ zoom }: { zoom: number }): StoreAction {
  hasZoomed ||= zoom !== 1;
  return { type: 'SHOW_ZOOM_POPOVER', payload: { zoom, timestamp: Date.now(), show: hasZoomed } };
}
export const hideZoomPopover = (): StoreAction => ({
  type: 'HIDE_ZOOM_POPOVER',
  payload: { show: false, timestamp: undefined },
});

export const clearHighlightBar = (): StoreAction => ({ type: 'HIGHLIGHT_CLEAR' });
export const showHighlightBar = (): StoreAction => ({ type: 'HIGHLIGHT_SHOW' });
export const hiddenHighlightBar = (): StoreAction => ({ type: 'HIGHLIGHT_HIDDEN' });
export const updateHighlightPosition = (positions: { top: number }[][] = []): StoreAction => ({
  type: 'HIGHLIGHT_UPDATE_POSITIONS',
  payload: { positions },
});

/** The page shows one toast at a time. */
export const createToast = (options: Omit<ToastEntry, 'id'>): DeferredAction<string> => {
  return dispatch => {
    const id = uniqueKey();
    dispatch({ type: 'CREATE_TOAST', payload: { ...options, id } });
    return id;
  };
};
export const cleanupToast = creator<string>('CLEANUP_TOAST');

/*
 * Keeps table popups by id, several at once if need be. An entry is created enabled, may be
 * replaced by updates, is turned off by dismissing and leaves the store on cleanup, singly or all
 * together. The id that dispatching createTablePopup returns ties these steps together.
 */
import { action, type Reducer, replace, without } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';
import { dismissed, opener, type PopupEntries, type PopupEntry } from './registry';

export interface TablePopupState {
  popups: PopupEntries;
}

export const SET_TABLE_POPUP_STATE = 'SET_TABLE_POPUP_STATE';
export const CREATE_TABLE_POPUP = 'CREATE_TABLE_POPUP';
export const UPDATE_TABLE_POPUP = 'UPDATE_TABLE_POPUP';
export const DISMISS_TABLE_POPUP = 'DISMISS_TABLE_POPUP';
export const CLEANUP_TABLE_POPUP = 'CLEANUP_TABLE_POPUP';
export const CLEANUP_ALL_TABLE_POPUP = 'CLEANUP_ALL_TABLE_POPUP';

export const setTablePopupState = (payload: TablePopupState) => action(SET_TABLE_POPUP_STATE, payload);
export const tablePopupCreated = (popup: PopupEntry) => action(CREATE_TABLE_POPUP, { popup });
export const createTablePopup = opener(tablePopupCreated);
export const updateTablePopup = (popup: PopupEntry) => action(UPDATE_TABLE_POPUP, { popup });
export const dismissTablePopup = (id: string) => action(DISMISS_TABLE_POPUP, { id });
export const cleanupTablePopup = (id: string) => action(CLEANUP_TABLE_POPUP, { id });
export const cleanupAllTablePopup = () => action(CLEANUP_ALL_TABLE_POPUP);

const initialState: TablePopupState = { popups: {} };

/**
 * Serves creation and update alike: the given popup takes the place of what stood under its id,
 * and the other entries stay. An update that leaves out a field therefore removes it.
 */
const store = (state: TablePopupState, { popup }: { popup: PopupEntry }) => ({
  ...state,
  popups: { ...state.popups, [popup.id]: popup },
});

export const tablepopup: Reducer<TablePopupState> = editorSlice(() => initialState, {
  [CREATE_TABLE_POPUP]: store,
  [UPDATE_TABLE_POPUP]: store,
  [DISMISS_TABLE_POPUP]: (state, { id }) => {
    const popups = dismissed(state.popups, id);
    // dismissed hands back the same entries when the id is empty or unknown, and passing on the
    // old state then avoids a change that is none.
    return popups === state.popups ? state : { ...state, popups };
  },
  [CLEANUP_TABLE_POPUP]: (state, { id }) => ({ ...state, popups: without(state.popups, id) }),
  [CLEANUP_ALL_TABLE_POPUP]: state => ({ ...state, popups: {} }),
  [SET_TABLE_POPUP_STATE]: replace,
  [RESET_CONTEXT]: () => initialState,
});

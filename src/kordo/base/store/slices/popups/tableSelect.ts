import { opener, type PopupRecord } from './registry';
import { closer, rewriter, singlePopupReducer } from './singlePopup';

export const CREATE_SELECT = 'CREATE_SELECT';
export const UPDATE_SELECT = 'UPDATE_SELECT';
export const ADD_OPTION = 'ADD_OPTION';
export const CLOSE_SELECT = 'CLOSE_SELECT';

export const createSelect = opener(CREATE_SELECT, 'popup');
export const updateTableSelect = rewriter(UPDATE_SELECT, (record: PopupRecord = {}) => record);
export const addOption = rewriter(ADD_OPTION, (inputText: string) => ({ inputText }));
export const closeSelect = closer(CLOSE_SELECT);

export const tableSelect = singlePopupReducer([CREATE_SELECT, UPDATE_SELECT, ADD_OPTION], CLOSE_SELECT);

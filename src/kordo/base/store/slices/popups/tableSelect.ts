/*
 * Holds one table select popup at a time; updating, adding an option and closing go by the id that
 * opening returned.
 */
import { opener } from './registry';
import { closer, rewriter, singlePopupReducer, storing } from './singlePopup';

export const CREATE_SELECT = 'CREATE_SELECT';
export const UPDATE_SELECT = 'UPDATE_SELECT';
export const ADD_OPTION = 'ADD_OPTION';
export const CLOSE_SELECT = 'CLOSE_SELECT';

export const createSelect = opener(storing(CREATE_SELECT));
export const updateTableSelect = rewriter(UPDATE_SELECT, (record: object = {}) => record);
/**
 * Replaces the entry, leaving inputText, enabled and id without the fields it was created with.
 */
export const addOption = rewriter(ADD_OPTION, (inputText: string) => ({ inputText }));
export const closeSelect = closer(CLOSE_SELECT);

export const tableSelect = singlePopupReducer([CREATE_SELECT, UPDATE_SELECT, ADD_OPTION], CLOSE_SELECT);

/*
 * Holds one time picker at a time: creating another drops the first, and cleanupPopup removes it
 * by its id.
 */
import { opener } from './registry';
import { closer, singlePopupReducer, storing } from './singlePopup';

export const CREATE_TIMEPICKER = 'CREATE_TIMEPICKER';
export const CLEANUP_POPUP = 'CLEANUP_POPUP';

export const createTimePicker = opener(storing(CREATE_TIMEPICKER));
export const cleanupPopup = closer(CLEANUP_POPUP);

export const timepicker = singlePopupReducer([CREATE_TIMEPICKER], CLEANUP_POPUP);

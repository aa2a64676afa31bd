import { opener } from './registry';
import { closer, singlePopupReducer } from './singlePopup';

export const CREATE_TIMEPICKER = 'CREATE_TIMEPICKER';
export const CLEANUP_POPUP = 'CLEANUP_POPUP';

export const createTimePicker = opener(CREATE_TIMEPICKER, 'popup');
export const cleanupPopup = closer(CLEANUP_POPUP);

export const timepicker = singlePopupReducer([CREATE_TIMEPICKER], CLEANUP_POPUP);

import { action } from '../../../common/store/slice';

export const RESET_CONTEXT = 'RESET_CONTEXT';
export const RESET_STORE = 'RESET_STORE';

/** Closes what belongs to one note: popovers, menus, panels and tips return to their initial state. */
export const resetContext = () => action(RESET_CONTEXT);

/** No slice handles it. */
export const resetStore = () => action(RESET_STORE);

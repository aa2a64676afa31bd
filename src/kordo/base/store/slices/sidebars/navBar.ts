/*
 * Keeps the flag that hides the navigation bar and offers one deferred action that gives the
 * comments the side bar's place. SET_NAVBAR_STATE writes its boolean payload to `hidden`, and
 * RESET_CONTEXT brings the shared initial object back.
 */
import type { DeferredAction } from '../../../../../common/store/slice';
import { action, type Reducer, set } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';
import { hideBiDirectionalLinkPage } from './biDirectionalLink';
import { unfoldCommentNavBar } from './commentNavBar';

export interface NavBarState {
  hidden: boolean;
}

export const SET_NAVBAR_STATE = 'SET_NAVBAR_STATE';
/** Handled by no slice. */
export const SHOW_BIDINAVBAR = 'SHOW_BIDINAVBAR';

export const setNavbarState = (payload: boolean) => action(SET_NAVBAR_STATE, payload);

/** The side bars share one place: opens the comments and closes the others. */
export const showOneNavbarAndHideOthers =
  (_name: 'comment'): DeferredAction =>
  dispatch => {
    dispatch(hideBiDirectionalLinkPage());
    dispatch(unfoldCommentNavBar());
    // The click waits for a zero-delay timer, so it comes after both dispatches and the rest of
    // the current call. Without such a button in the page nothing happens.
    setTimeout(() => document.querySelector<HTMLElement>('.__tableContentNavBarCloseBtn__')?.click());
  };

const initialState: NavBarState = { hidden: false };

export const navBar: Reducer<NavBarState> = editorSlice(() => initialState, {
  [SET_NAVBAR_STATE]: set('hidden'),
  [RESET_CONTEXT]: () => initialState,
});

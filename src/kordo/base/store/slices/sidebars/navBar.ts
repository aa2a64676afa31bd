import { type DeferredAction, set, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';
import { hideBiDirectionalLinkPage } from './biDirectionalLink';
import { unfoldCommentNavBar } from './commentNavBar';

export interface NavBarState {
  hidden: boolean;
}

export const SET_NAVBAR_STATE = 'SET_NAVBAR_STATE';
/** Handled by no slice. */
export const SHOW_BIDINAVBAR = 'SHOW_BIDINAVBAR';

export const setNavbarState = (payload: boolean) => ({ type: SET_NAVBAR_STATE, payload });

/** The side bars share one place: opens the comments and closes the others. */
export const showOneNavbarAndHideOthers =
  (_name: 'comment'): DeferredAction =>
  dispatch => {
    dispatch(hideBiDirectionalLinkPage());
    dispatch(unfoldCommentNavBar());
    setTimeout(() => document.querySelector<HTMLElement>('.__tableContentNavBarCloseBtn__')?.click());
  };

const initialState: NavBarState = { hidden: false };

export const navBar = sliceReducer<NavBarState>(() => initialState, {
  [SET_NAVBAR_STATE]: set('hidden'),
  [RESET_CONTEXT]: () => initialState,
});

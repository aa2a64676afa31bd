import { merge } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

export interface NavbarState {
  biDiVisible: boolean;
  hidden?: boolean;
}

/** The bar that leads to the panels beside the note. */
export const navBar = pageSlice<NavbarState>(() => ({ biDiVisible: false, hidden: false }), {
  SET_NAVBAR_STATE: merge,
  SHOW_BIDINAVBAR: () => ({ biDiVisible: true }),
});

import { merge, sliceReducer } from '../../../../common/store/slice';

export interface NavbarState {
  biDiVisible: boolean;
  hidden?: boolean;
}

/** The bar that leads to the panels beside the note. */
export const navBar = sliceReducer<NavbarState>(() => ({ biDiVisible: false, hidden: false }), {
  SET_NAVBAR_STATE: merge,
  SHOW_BIDINAVBAR: () => ({ biDiVisible: true }),
});

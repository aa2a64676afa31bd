import { action, type DeferredAction, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import type { StoreState } from '../../slices';

interface SheetButton {
  text: string;
  handler: () => void;
}

/** The bottom sheet of phones and tablets. */
export interface MobileSheet {
  state: 'off' | 'on';
  type: 'half' | 'full' | 'auto';
  /** Which content the sheet shows. */
  name: string;
  /** What opened it. */
  fromModule: string;
  /** What it was opened for is no longer in the note. */
  isGone?: () => boolean;
  /** Gives the content its properties, so that it follows the store. */
  mapStateToProps: (state: StoreState) => object;
  title?: string;
  leftButtonConfig?: SheetButton;
  rightButtonConfig?: SheetButton;
  /**
   * Run when the sheet is pulled down, the app closes it, or its note is about to be locked or left. Only "Cancel"
   * gives up what was picked.
   */
  onLeave?: () => void;
  /** Run with the store's state when the sheet has come to rest. */
  onOpenEnd?: (state: unknown) => void;
  onCloseEnd?: (state?: unknown) => void;
}

export interface MobileContainerState {
  menus: MobileSheet;
}

export const SHOW_MOBILE_CONTAINER_WITH_DATA = 'SHOW_MOBILE_CONTAINER_WITH_DATA';
export const HIDE_MOBILE_CONTAINER = 'HIDE_MOBILE_CONTAINER';
export const EXPAND_MOBILE_CONTAINER = 'EXPAND_MOBILE_CONTAINER';

export const hideMobileContainer = (payload: Partial<MobileSheet> = {}) =>
  action(HIDE_MOBILE_CONTAINER, payload);
export const mobileContainerShown = (payload: Partial<MobileSheet>) =>
  action(SHOW_MOBILE_CONTAINER_WITH_DATA, payload);
export const showMobileContainerWithData =
  (record: Partial<MobileSheet>): DeferredAction =>
  dispatch => {
    dispatch(mobileContainerShown({ onCloseEnd: () => dispatch(hideMobileContainer()), ...record }));
  };
export const expandMobileContainer = () => action(EXPAND_MOBILE_CONTAINER);

/** Opens another sheet once the open one has closed completely. */
export const changeContainerTo =
  (record: Partial<MobileSheet>): DeferredAction =>
  dispatch => {
    dispatch(
      hideMobileContainer({
        onCloseEnd: () => setTimeout(() => dispatch(showMobileContainerWithData({ ...record }))),
      }),
    );
  };

const initialState: MobileContainerState = {
  menus: { state: 'off', type: 'half', name: '', fromModule: '', mapStateToProps: state => state },
};

export const mobileContainer: Reducer<MobileContainerState> = editorSlice(() => initialState, {
  [SHOW_MOBILE_CONTAINER_WITH_DATA]: (state, payload) => ({
    ...state,
    menus: {
      ...state.menus,
      ...payload,
      fromModule: payload.fromModule || '',
      isGone: payload.isGone,
      onLeave: payload.onLeave,
      leftButtonConfig: payload.leftButtonConfig,
      rightButtonConfig: payload.rightButtonConfig,
      state: 'on',
    },
  }),
  [HIDE_MOBILE_CONTAINER]: (state, payload) => ({
    ...state,
    menus: { ...state.menus, ...payload, state: 'off' },
  }),
  [EXPAND_MOBILE_CONTAINER]: state =>
    state.menus.state === 'on' ? { ...state, menus: { ...state.menus, type: 'full' } } : state,
});

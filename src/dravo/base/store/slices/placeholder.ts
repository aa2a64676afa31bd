/*
 * Keeps whether the placeholder shows and in which element. Each new state replaces the last, so a
 * `domContainer` left out is not carried over.
 */
import { replace } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

export interface PlaceholderState {
  visible: boolean;
  domContainer?: HTMLElement | null;
}

const initial = (): PlaceholderState => ({ visible: false, domContainer: null });

export const placeholder = pageSlice<PlaceholderState>(initial, {
  SET_PLACEHOLDER_STATE: replace,
  // Another editor's note needn't be empty.
  SET_ACTIVE_APP: initial,
});

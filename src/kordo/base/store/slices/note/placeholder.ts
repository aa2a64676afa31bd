/*
 * Holds whether the placeholder shows, and in which DOM container. Each update puts its payload in
 * place of the old state instead of merging, so callers send the full state; an optional field
 * left out is gone.
 */
import { action, type Reducer, replace } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface PlaceholderState {
  visible: boolean;
  domContainer: HTMLElement | null;
  isMobile?: boolean;
  /** The time of the last forced drawing. */
  renderMark?: number;
}

export const SET_PLACEHOLDER_STATE = 'SET_PLACEHOLDER_STATE';
export const setPlaceholderState = (payload: PlaceholderState) => action(SET_PLACEHOLDER_STATE, payload);

const initialState: PlaceholderState = { visible: false, domContainer: null };

export const placeholder: Reducer<PlaceholderState> = editorSlice(() => initialState, {
  [SET_PLACEHOLDER_STATE]: replace,
});

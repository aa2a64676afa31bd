/*
 * Holds whether the diff mode is on; a reset of the context doesn't switch it off.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface DiffModeState {
  enabled: boolean;
}

export const SET_DIFFMODE_STATE = 'SET_DIFFMODE_STATE';
export const setDiffModeState = (payload: DiffModeState) => action(SET_DIFFMODE_STATE, payload);

const initialState: DiffModeState = { enabled: false };

export const diffMode: Reducer<DiffModeState> = editorSlice(() => initialState, {
  // Copies the one known member, so whatever else the payload carries stays out of the state.
  [SET_DIFFMODE_STATE]: (_state, payload: DiffModeState) => ({ enabled: payload.enabled }),
});

import { sliceReducer } from '../../../../../common/store/slice';

export interface DiffModeState {
  enabled: boolean;
}

export const SET_DIFFMODE_STATE = 'SET_DIFFMODE_STATE';
export const setDiffModeState = (payload: DiffModeState) => ({ type: SET_DIFFMODE_STATE, payload });

const initialState: DiffModeState = { enabled: false };

export const diffMode = sliceReducer<DiffModeState>(() => initialState, {
  [SET_DIFFMODE_STATE]: (_state, payload: DiffModeState) => ({ enabled: payload.enabled }),
});

import { sliceReducer } from '../../../../../common/store/slice';

export interface DropCoordsState {
  /** Where the drop cursor stands while something is dragged over the note. */
  coords: { x: number; y: number } | null;
}

export const SET_DROP_COORDS = 'SET_DROP_COORDS';
/** Handled by no slice. */
export const SET_DROP_RANGE = 'SET_DROP_RANGE';

export const setDropCoordinates = (coords?: DropCoordsState['coords']) => ({
  type: SET_DROP_COORDS,
  payload: { coords },
});

const initialState: DropCoordsState = { coords: null };

export const dropCoords = sliceReducer<DropCoordsState>(() => initialState, {
  [SET_DROP_COORDS]: (state, { coords }) => ({ ...state, coords: coords ?? null }),
});

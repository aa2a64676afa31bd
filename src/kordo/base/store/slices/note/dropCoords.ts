import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface DropCoordsState {
  /** Where the drop cursor stands while something is dragged over the note. */
  coords: { x: number; y: number } | null;
}

export const SET_DROP_COORDS = 'SET_DROP_COORDS';
/** Handled by no slice. */
export const SET_DROP_RANGE = 'SET_DROP_RANGE';

export const setDropCoordinates = (coords?: DropCoordsState['coords']) => action(SET_DROP_COORDS, { coords });

const initialState: DropCoordsState = { coords: null };

export const dropCoords: Reducer<DropCoordsState> = editorSlice(() => initialState, {
  [SET_DROP_COORDS]: (state, { coords }) => ({ ...state, coords: coords ?? null }),
});

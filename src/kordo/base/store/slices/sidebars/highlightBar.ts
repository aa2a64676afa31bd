import { sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export interface HighlightBarState {
  visible: boolean;
  /** Where the search matches stand. */
  positions: { top: number }[][];
}

export const SHOW_HIGHLIGHT_BAR = 'HIGHLIGHT_SHOW';
export const HIDDEN_HIGHLIGHT_BAR = 'HIGHLIGHT_HIDDEN';
export const UPDATE_POSITIONS = 'HIGHLIGHT_UPDATE_POSITIONS';
export const CLEAR_HIGHLIGHT_BAR = 'HIGHLIGHT_CLEAR';

export const showHighlightBar = () => ({ type: SHOW_HIGHLIGHT_BAR });
export const hiddenHighlightBar = () => ({ type: HIDDEN_HIGHLIGHT_BAR });
export const updateHighlightPosition = (positions: HighlightBarState['positions'] = []) => ({
  type: UPDATE_POSITIONS,
  payload: { positions },
});
export const clearHighlightBar = () => ({ type: CLEAR_HIGHLIGHT_BAR });

const initialState: HighlightBarState = { visible: false, positions: [] };

export const highlightBar = sliceReducer<HighlightBarState>(() => initialState, {
  [SHOW_HIGHLIGHT_BAR]: state => ({ ...state, visible: true }),
  [HIDDEN_HIGHLIGHT_BAR]: state => ({ ...state, visible: false }),
  [UPDATE_POSITIONS]: (state, { positions }) => ({ ...state, positions }),
  [CLEAR_HIGHLIGHT_BAR]: () => initialState,
  [RESET_CONTEXT]: () => initialState,
});

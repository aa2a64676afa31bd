/*
 * Keeps whether the highlight bar is visible and the positions it marks. The two change
 * separately: positions can be updated while the bar is hidden, and updating them does not show
 * it.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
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

export const showHighlightBar = () => action(SHOW_HIGHLIGHT_BAR);
export const hiddenHighlightBar = () => action(HIDDEN_HIGHLIGHT_BAR);
/**
 * A call without an argument empties the positions and leaves visibility alone.
 */
export const updateHighlightPosition = (positions: HighlightBarState['positions'] = []) =>
  action(UPDATE_POSITIONS, { positions });
export const clearHighlightBar = () => action(CLEAR_HIGHLIGHT_BAR);

const initialState: HighlightBarState = { visible: false, positions: [] };

export const highlightBar: Reducer<HighlightBarState> = editorSlice(() => initialState, {
  [SHOW_HIGHLIGHT_BAR]: state => ({ ...state, visible: true }),
  // The positions stay, so showing the bar again brings back the last ones.
  [HIDDEN_HIGHLIGHT_BAR]: state => ({ ...state, visible: false }),
  [UPDATE_POSITIONS]: (state, { positions }) => ({ ...state, positions }),
  // Hides the bar and drops the positions in one step.
  [CLEAR_HIGHLIGHT_BAR]: () => initialState,
  [RESET_CONTEXT]: () => initialState,
});

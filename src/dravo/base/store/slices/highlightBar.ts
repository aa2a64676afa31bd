import { pageSlice } from '../pageSlice';

interface HighlightBarState {
  visible: boolean;
  /** Of each search hit the boxes that it covers, in the page. */
  positions: { top: number }[][];
}

const initial: HighlightBarState = { visible: false, positions: [] };

/** The bar beside the note that marks where the search hits are. */
export const highlightBar = pageSlice<HighlightBarState>(() => initial, {
  HIGHLIGHT_CLEAR: () => initial,
  HIGHLIGHT_SHOW: state => ({ ...state, visible: true }),
  HIGHLIGHT_HIDDEN: state => ({ ...state, visible: false }),
  HIGHLIGHT_UPDATE_POSITIONS: (state, { positions }: Pick<HighlightBarState, 'positions'>) => ({
    ...state,
    positions,
  }),
});

/*
 * Holds the graph of linked notes and whether its page is visible. Showing and loading each
 * replace the data as a whole, whereas hiding keeps it for later.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

/** The page of notes that link to this one or are linked from it. */
export interface BiDirectionalLinkState {
  visible: boolean;
  type?: string;
  currentNodeGuid?: string;
  nodes?: { nodeGuid: string; nodeTitle?: string | null; nodeInternalUrl?: string }[];
  edges?: { sourceNodeGuid: string; destinationNodeGuid: string }[];
}

export const SHOW_BIDIRECTIONALLINK_PAGE = 'SHOW_BIDIRECTIONALLINK_PAGE';
export const HIDE_BIDIRECTIONALLINK_PAGE = 'HIDE_BIDIRECTIONALLINK_PAGE';
export const LOAD_BIDIRECTIONALLINK_PAGE = 'LOAD_BIDIRECTIONALLINK_PAGE';

export const showBiDirectionalLinkPage = (payload: Partial<BiDirectionalLinkState>) =>
  action(SHOW_BIDIRECTIONALLINK_PAGE, payload);
export const hideBiDirectionalLinkPage = () => action(HIDE_BIDIRECTIONALLINK_PAGE);
export const loadBiDirectionalLinkPage = (payload: Partial<BiDirectionalLinkState>) =>
  action(LOAD_BIDIRECTIONALLINK_PAGE, payload);

const initialState: BiDirectionalLinkState = {
  visible: false,
  type: 'setup',
  currentNodeGuid: '',
  nodes: [],
  edges: [],
};

export const biDirectionalLink: Reducer<BiDirectionalLinkState> = editorSlice(() => initialState, {
  // Fields missing from the payload become undefined and do not fall back to the initial values: {
  // type } alone leaves nodes undefined, not an empty list.
  [SHOW_BIDIRECTIONALLINK_PAGE]: (_state, payload) => ({ visible: true, ...payload }),
  // Visibility carries over unless the payload names it, so data that arrives after the page was
  // hidden does not open it again.
  [LOAD_BIDIRECTIONALLINK_PAGE]: (state, payload) => ({ visible: state.visible, ...payload }),
  [HIDE_BIDIRECTIONALLINK_PAGE]: state => ({ ...state, visible: false }),
  [RESET_CONTEXT]: () => initialState,
});

import { sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export interface CommentLists {
  all: any[] | null;
  undeleted: any[] | null;
  unresolved: any[] | null;
}

export interface CommentNavBarState {
  folded: boolean;
  comments: CommentLists;
  /** Who can be mentioned. */
  contacts: any[] | null;
  teamMembers: any[] | null;
  /** The shared-document selection for a new comment. */
  ySelection: any | null;
  /** The threads at the cursor. */
  activeThreadIds: string[] | null;
  /** Comments have been stored. */
  initialized: boolean;
}

export const CLEAR = 'COMMENTNAVBAR_CLEAR';
export const UNFOLD_COMMENT_NAVBAR = 'COMMENTNAVBAR_UNFOLD_COMMENT_NAVBAR';
export const FOLD_COMMENT_NAVBAR = 'COMMENTNAVBAR_FOLD_COMMENT_NAVBAR';
export const TOGGLE_COMMENT_NAVBAR = 'COMMENTNAVBAR_TOGGLE_COMMENT_NAVBAR';
export const SET_COMMENTS = 'COMMENTNAVBAR_SET_COMMENTS';
export const SET_COMMENT_CONTACTS = 'COMMENTNAVBAR_SET_COMMENT_CONTACTS';
export const SET_COMMENT_TEAM_CONTACTS = 'COMMENTNAVBAR_SET_COMMENT_TEAM_CONTACTS';
export const SET_COMMENT_Y_SELECTION_DATA = 'COMMENTNAVBAR_SET_COMMENT_Y_SELECTION_DATA';
export const SET_ACTIVE_THREADS = 'COMMENTNAVBAR_SET_ACTIVE_THREADS';

export const clearComments = () => ({ type: CLEAR });
export const unfoldCommentNavBar = () => ({ type: UNFOLD_COMMENT_NAVBAR });
export const foldCommentNavBar = () => ({ type: FOLD_COMMENT_NAVBAR });
export const toggleCommentNavBar = () => ({ type: TOGGLE_COMMENT_NAVBAR });
export const setComments = (comments: Partial<CommentLists> | null = null) => ({
  type: SET_COMMENTS,
  payload: { comments },
});
export const setCommentContacts = (contacts: any[] | null = null) => ({
  type: SET_COMMENT_CONTACTS,
  payload: { contacts },
});
export const setCommentSabrotelAllContacts = (teamMembers: any[] | null = null) => ({
  type: SET_COMMENT_TEAM_CONTACTS,
  payload: { teamMembers },
});
export const setCommentYSelectionData = (data: any = null) => ({
  type: SET_COMMENT_Y_SELECTION_DATA,
  payload: { data },
});
export const setActiveThreads = (ids: string[] | null = null) => ({
  type: SET_ACTIVE_THREADS,
  payload: { ids },
});

const initialState: CommentNavBarState = {
  folded: true,
  comments: { all: null, undeleted: null, unresolved: null },
  contacts: [],
  teamMembers: [],
  ySelection: null,
  activeThreadIds: null,
  initialized: false,
};

export const commentNavBar = sliceReducer<CommentNavBarState>(() => initialState, {
  [CLEAR]: () => initialState,
  [UNFOLD_COMMENT_NAVBAR]: state => ({ ...state, folded: false }),
  [FOLD_COMMENT_NAVBAR]: state => ({ ...state, folded: true }),
  [TOGGLE_COMMENT_NAVBAR]: state => ({ ...state, folded: !state.folded }),
  [SET_COMMENTS]: (state, { comments }) => ({
    ...state,
    initialized: true,
    comments: { ...state.comments, ...comments },
  }),
  [SET_COMMENT_CONTACTS]: (state, { contacts }) => ({ ...state, contacts }),
  [SET_COMMENT_TEAM_CONTACTS]: (state, { teamMembers }) => ({ ...state, teamMembers }),
  [SET_COMMENT_Y_SELECTION_DATA]: (state, { data }) => ({ ...state, ySelection: data }),
  [SET_ACTIVE_THREADS]: (state, { ids }) => ({ ...state, activeThreadIds: ids }),
  [RESET_CONTEXT]: () => initialState,
});

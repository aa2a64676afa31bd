/*
 * Holds what the comment bar works with: its folded state, three lists of threads, the contacts,
 * the selection for a new comment and the active threads. Each setter replaces its own part and
 * leaves the rest, except that the lists are merged one by one. Clearing and a context reset both
 * return to the folded, uninitialized start.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';
import type { CommentedSelection, Contact, ThreadRecord } from './commentRecords';

/**
 * A list is null until one is stored, which differs from an empty array, a list without threads.
 */
export interface CommentLists {
  all: ThreadRecord[] | null;
  undeleted: ThreadRecord[] | null;
  unresolved: ThreadRecord[] | null;
}

export interface CommentNavBarState {
  folded: boolean;
  comments: CommentLists;
  /** Who can be mentioned. */
  contacts: Contact[] | null;
  teamMembers: Contact[] | null;
  /** The shared-document selection for a new comment. */
  ySelection: CommentedSelection | null;
  /** The threads at the cursor. */
  activeThreadIds: string[] | null;
  /** Comments have been stored. */
  initialized: boolean;
}

/**
 * The prefix in the value keeps so general a name apart from the action types of other slices.
 */
export const CLEAR = 'COMMENTNAVBAR_CLEAR';
export const UNFOLD_COMMENT_NAVBAR = 'COMMENTNAVBAR_UNFOLD_COMMENT_NAVBAR';
const FOLD_COMMENT_NAVBAR = 'COMMENTNAVBAR_FOLD_COMMENT_NAVBAR';
const TOGGLE_COMMENT_NAVBAR = 'COMMENTNAVBAR_TOGGLE_COMMENT_NAVBAR';
const SET_COMMENTS = 'COMMENTNAVBAR_SET_COMMENTS';
const SET_COMMENT_CONTACTS = 'COMMENTNAVBAR_SET_COMMENT_CONTACTS';
const SET_COMMENT_TEAM_CONTACTS = 'COMMENTNAVBAR_SET_COMMENT_TEAM_CONTACTS';
const SET_COMMENT_Y_SELECTION_DATA = 'COMMENTNAVBAR_SET_COMMENT_Y_SELECTION_DATA';
export const SET_ACTIVE_THREADS = 'COMMENTNAVBAR_SET_ACTIVE_THREADS';

export const clearComments = () => action(CLEAR);
export const unfoldCommentNavBar = () => action(UNFOLD_COMMENT_NAVBAR);
export const foldCommentNavBar = () => action(FOLD_COMMENT_NAVBAR);
export const toggleCommentNavBar = () => action(TOGGLE_COMMENT_NAVBAR);
/**
 * With no argument or null the lists stay as they are, yet the state still becomes initialized.
 */
export const setComments = (comments: Partial<CommentLists> | null = null) =>
  action(SET_COMMENTS, { comments });
export const setCommentContacts = (contacts: Contact[] | null = null) =>
  action(SET_COMMENT_CONTACTS, { contacts });
export const setCommentSabrotelAllContacts = (teamMembers: Contact[] | null = null) =>
  action(SET_COMMENT_TEAM_CONTACTS, { teamMembers });
export const setCommentYSelectionData = (data: CommentedSelection | null = null) =>
  action(SET_COMMENT_Y_SELECTION_DATA, { data });
export const setActiveThreads = (ids: string[] | null = null) => action(SET_ACTIVE_THREADS, { ids });

const initialState: CommentNavBarState = {
  folded: true,
  comments: { all: null, undeleted: null, unresolved: null },
  contacts: [],
  teamMembers: [],
  ySelection: null,
  activeThreadIds: null,
  initialized: false,
};

export const commentNavBar: Reducer<CommentNavBarState> = editorSlice(() => initialState, {
  // Goes further than the comments: contacts, selection and active threads are dropped too, and
  // the bar folds.
  [CLEAR]: () => initialState,
  [UNFOLD_COMMENT_NAVBAR]: state => ({ ...state, folded: false }),
  [FOLD_COMMENT_NAVBAR]: state => ({ ...state, folded: true }),
  [TOGGLE_COMMENT_NAVBAR]: state => ({ ...state, folded: !state.folded }),
  // Lists that are not given survive: { unresolved: [] } leaves all and undeleted untouched. A key
  // given as undefined would overwrite its list.
  [SET_COMMENTS]: (state, { comments }) => ({
    ...state,
    initialized: true,
    comments: { ...state.comments, ...comments },
  }),
  // Contacts start as an empty array, but a call without an argument makes them null, so readers
  // have to cope with both.
  [SET_COMMENT_CONTACTS]: (state, { contacts }) => ({ ...state, contacts }),
  [SET_COMMENT_TEAM_CONTACTS]: (state, { teamMembers }) => ({ ...state, teamMembers }),
  [SET_COMMENT_Y_SELECTION_DATA]: (state, { data }) => ({ ...state, ySelection: data }),
  // Does not unfold the bar; that takes an action of its own.
  [SET_ACTIVE_THREADS]: (state, { ids }) => ({ ...state, activeThreadIds: ids }),
  [RESET_CONTEXT]: () => initialState,
});

import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export const TABS = { SEARCH: 'search', REPLACE: 'replace' } as const;

export interface SearchAndReplaceDialogState {
  show: boolean;
  search: string;
  replace: string;
  caseSensitive: boolean;
  currentTab: (typeof TABS)[keyof typeof TABS];
  matchesCount: number;
  focusedIndex: number;
  /** The match that was the current one has gone from the note, and nobody has looked for the next yet. */
  isUnseen: boolean;
  /** Since matches were replaced, nobody has written in the dialog: a step back there means them. */
  hasReplaced: boolean;
}

export const SET_SEARCH_AND_REPLACE_DIALOG = 'SET_SEARCH_AND_REPLACE_DIALOG';
export const RESET_SEARCH_AND_REPLACE_DIALOG = 'RESET_SEARCH_AND_REPLACE_DIALOG';

export const setSearchAndReplaceDialog = (payload: Partial<SearchAndReplaceDialogState>) =>
  action(SET_SEARCH_AND_REPLACE_DIALOG, payload);
export const resetSearchAndReplaceDialog = () => action(RESET_SEARCH_AND_REPLACE_DIALOG);

const initialState = (): SearchAndReplaceDialogState => ({
  show: false,
  search: '',
  replace: '',
  caseSensitive: false,
  currentTab: TABS.SEARCH,
  matchesCount: 0,
  focusedIndex: 0,
  isUnseen: false,
  hasReplaced: false,
});

export const searchAndReplaceDialog: Reducer<SearchAndReplaceDialogState> = editorSlice(initialState, {
  [SET_SEARCH_AND_REPLACE_DIALOG]: merge,
  [RESET_SEARCH_AND_REPLACE_DIALOG]: initialState,
  [RESET_CONTEXT]: initialState,
});

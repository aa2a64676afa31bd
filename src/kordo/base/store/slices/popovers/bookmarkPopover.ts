/*
 * Drives the popover that makes a bookmark from a URL. Opening merges a record into the state,
 * then the loading flag and the error are updated on their own while the request runs. Dismissing
 * hides it, and a context reset builds a new initial state.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface BookmarkPopoverState {
  url: string;
  type: '' | 'create' | 'insert';
  error: '' | 'network' | 'invalid' | 'other';
  show: boolean;
  loading: boolean;
  /**
   * Set anew at each opening, so a later opening with the same URL can still be told from the one
   * before.
   */
  timestamp: number;
}

export const CREATE_BOOKMARK_POPOVER = 'CREATE_BOOKMARK_POPOVER';
export const UPDATE_BOOKMARK_POPOVER = 'UPDATE_BOOKMARK_POPOVER';
export const UPDATE_BOOKMARK_LOADING_STATUS = 'UPDATE_BOOKMARK_LOADING_STATUS';
export const UPDATE_BOOKMARK_ERROR_INFO = 'ERROR_BOOKMARK_POPOVER';
export const DISMISS_BOOKMARK_POPOVER = 'DISMISS_BOOKMARK_POPOVER';

/**
 * The record comes first, so it can override neither the time nor `show`.
 */
export const showCreateBookmarkPopover = (record?: Partial<BookmarkPopoverState>) =>
  action(CREATE_BOOKMARK_POPOVER, { ...record, timestamp: Date.now(), show: true });
export const showBookmarkLoadingStatus = (loading: boolean) =>
  action(UPDATE_BOOKMARK_LOADING_STATUS, { loading });
export const showBookmarkPopoverErrorInfo = ({ error }: Pick<BookmarkPopoverState, 'error'>) =>
  action(UPDATE_BOOKMARK_ERROR_INFO, { error });
/**
 * Clears the error but leaves `url`, `type` and `loading`, so the next opening must give those
 * that should differ.
 */
export const dismissBookmarkPopover = () => action(DISMISS_BOOKMARK_POPOVER, { show: false, error: '' });

/**
 * A function, not a constant, so that each reset takes the current time.
 */
const initialState = (): BookmarkPopoverState => ({
  url: '',
  type: '',
  error: '',
  show: false,
  loading: false,
  timestamp: Date.now(),
});

export const bookmarkPopover: Reducer<BookmarkPopoverState> = editorSlice(initialState, {
  [CREATE_BOOKMARK_POPOVER]: merge,
  [UPDATE_BOOKMARK_POPOVER]: merge,
  [UPDATE_BOOKMARK_LOADING_STATUS]: merge,
  [UPDATE_BOOKMARK_ERROR_INFO]: merge,
  [DISMISS_BOOKMARK_POPOVER]: merge,
  [RESET_CONTEXT]: initialState,
});

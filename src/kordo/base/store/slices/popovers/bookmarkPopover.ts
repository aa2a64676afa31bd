import { merge, set, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export interface BookmarkPopoverState {
  url: string;
  type: '' | 'create' | 'insert';
  error: '' | 'network' | 'invalid' | 'other';
  show: boolean;
  loading: boolean;
  timestamp: number;
}

export const CREATE_BOOKMARK_POPOVER = 'CREATE_BOOKMARK_POPOVER';
export const UPDATE_BOOKMARK_POPOVER = 'UPDATE_BOOKMARK_POPOVER';
export const UPDATE_BOOKMARK_LOADING_STATUS = 'UPDATE_BOOKMARK_LOADING_STATUS';
export const UPDATE_BOOKMARK_ERROR_INFO = 'ERROR_BOOKMARK_POPOVER';
export const DISMISS_BOOKMARK_POPOVER = 'DISMISS_BOOKMARK_POPOVER';

export const showCreateBookmarkPopover = (record?: Partial<BookmarkPopoverState>) => ({
  type: CREATE_BOOKMARK_POPOVER,
  payload: { ...record, timestamp: Date.now(), show: true },
});
export const showBookmarkLoadingStatus = (loading: boolean) => ({
  type: UPDATE_BOOKMARK_LOADING_STATUS,
  payload: { loading },
});
export const showBookmarkPopoverErrorInfo = ({ error }: Pick<BookmarkPopoverState, 'error'>) => ({
  type: UPDATE_BOOKMARK_ERROR_INFO,
  payload: { error },
});
export const dismissBookmarkPopover = () => ({
  type: DISMISS_BOOKMARK_POPOVER,
  payload: { show: false, error: '' },
});

const initialState = (): BookmarkPopoverState => ({
  url: '',
  type: '',
  error: '',
  show: false,
  loading: false,
  timestamp: Date.now(),
});

export const bookmarkPopover = sliceReducer<BookmarkPopoverState>(initialState, {
  [CREATE_BOOKMARK_POPOVER]: merge,
  [UPDATE_BOOKMARK_POPOVER]: merge,
  [UPDATE_BOOKMARK_LOADING_STATUS]: merge,
  [UPDATE_BOOKMARK_ERROR_INFO]: (state, payload) =>
    set<BookmarkPopoverState>('error')(state, payload.error, payload),
  [DISMISS_BOOKMARK_POPOVER]: merge,
  [RESET_CONTEXT]: initialState,
});

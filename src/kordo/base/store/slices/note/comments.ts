import { replace, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export const SET_COMMENT_STATE = 'SET_COMMENT_STATE';
export const setCommentState = (payload: Record<string, unknown> | null) => ({
  type: SET_COMMENT_STATE,
  payload,
});

export const comments = sliceReducer<Record<string, unknown> | null>(() => null, {
  [SET_COMMENT_STATE]: replace,
  [RESET_CONTEXT]: () => null,
});

/*
 * Holds one loosely typed record for the comments, which each new payload replaces whole, so a
 * caller must pass every member that it wants to keep.
 */
import { action, type Reducer, replace } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export const SET_COMMENT_STATE = 'SET_COMMENT_STATE';
export const setCommentState = (payload: Record<string, unknown> | null) =>
  action(SET_COMMENT_STATE, payload);

export const comments: Reducer<Record<string, unknown> | null> = editorSlice<Record<string, unknown> | null>(
  () => null,
  {
    [SET_COMMENT_STATE]: replace,
    [RESET_CONTEXT]: () => null,
  },
);

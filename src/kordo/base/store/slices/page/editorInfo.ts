/*
 * Holds the editor's layout measures. Updates are partial and merged in: a key that is left out
 * keeps its value, while an explicit null takes a padding or margin back to unset. Until the first
 * update the width is 760.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

/** The editor's width and paddings in pixels; null where none is set. */
export interface EditorInfo {
  width: number;
  paddingLeft: number | null;
  paddingRight: number | null;
  marginRight: number | null;
  paddingTop: number | null;
  paddingBottom: number | null;
}

export const SET_EDITOR_INFO = 'SET_EDITOR_INFO';
export const setEditorInfo = (payload: Partial<EditorInfo>) => action(SET_EDITOR_INFO, payload);

const initialState: EditorInfo = {
  width: 760,
  paddingLeft: null,
  paddingRight: null,
  marginRight: null,
  paddingTop: null,
  paddingBottom: null,
};

export const editorInfoReducer: Reducer<EditorInfo> = editorSlice(() => initialState, {
  [SET_EDITOR_INFO]: merge,
});

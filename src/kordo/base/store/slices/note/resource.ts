/*
 * Tracks the progress of uploads by resource hash. An entry appears with the first progress set
 * for its hash and stays, even at 100, until it is deleted by name.
 */
import { action, type Reducer, without } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface ResourceState {
  /** From resource hash to percent. */
  uploadProgressMap: Record<string, number>;
}

export const SET_RESOURCE_UPLOAD_PROGRESS = 'SET_RESOURCE_UPLOAD_PROGRESS';
export const DELETE_RESOURCE_UPLOAD_PROGRESS = 'DELETE_RESOURCE_UPLOAD_PROGRESS';

export const setResourceUploadProgress = (hash: string, progress: number) =>
  action(SET_RESOURCE_UPLOAD_PROGRESS, { hash, progress });
export const deleteResourceUploadProgress = (hash: string) =>
  action(DELETE_RESOURCE_UPLOAD_PROGRESS, { hash });

const initialState: ResourceState = { uploadProgressMap: {} };

export const resource: Reducer<ResourceState> = editorSlice(() => initialState, {
  // Both levels are copied, so the old state stays as it was. From `{ a: 40 }`, setting `b` to 10
  // gives `{ a: 40, b: 10 }`, and setting `a` again overwrites its 40.
  [SET_RESOURCE_UPLOAD_PROGRESS]: (state, { hash, progress }) => ({
    ...state,
    uploadProgressMap: { ...state.uploadProgressMap, [hash]: progress },
  }),
  [DELETE_RESOURCE_UPLOAD_PROGRESS]: (state, { hash }) => ({
    ...state,
    uploadProgressMap: without(state.uploadProgressMap, hash),
  }),
});

import { sliceReducer, without } from '../../../../../common/store/slice';

export interface ResourceState {
  /** From resource hash to percent. */
  uploadProgressMap: Record<string, number>;
}

export const SET_RESOURCE_UPLOAD_PROGRESS = 'SET_RESOURCE_UPLOAD_PROGRESS';
export const DELETE_RESOURCE_UPLOAD_PROGRESS = 'DELETE_RESOURCE_UPLOAD_PROGRESS';

export const setResourceUploadProgress = (hash: string, progress: number) => ({
  type: SET_RESOURCE_UPLOAD_PROGRESS,
  payload: { hash, progress },
});
export const deleteResourceUploadProgress = (hash: string) => ({
  type: DELETE_RESOURCE_UPLOAD_PROGRESS,
  payload: { hash },
});

const initialState: ResourceState = { uploadProgressMap: {} };

export const resource = sliceReducer<ResourceState>(() => initialState, {
  [SET_RESOURCE_UPLOAD_PROGRESS]: (state, { hash, progress }) => ({
    ...state,
    uploadProgressMap: { ...state.uploadProgressMap, [hash]: progress },
  }),
  [DELETE_RESOURCE_UPLOAD_PROGRESS]: (state, { hash }) => ({
    ...state,
    uploadProgressMap: without(state.uploadProgressMap, hash),
  }),
});

import { replace, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

/** What the full-size view shows. */
export interface PreviewState {
  initialIndex: number;
  items: any[];
  animated: boolean;
  translucent: boolean;
  scrollYOffset: number;
  onClose: () => void;
}

export const SET_PREVIEW_STATE = 'SET_PREVIEW_STATE';
export const setPreviewState = (payload: PreviewState | null) => ({ type: SET_PREVIEW_STATE, payload });

export const preview = sliceReducer<PreviewState | null>(() => null, {
  [SET_PREVIEW_STATE]: replace,
  [RESET_CONTEXT]: () => null,
});

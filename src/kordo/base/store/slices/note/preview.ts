/*
 * Keeps what the full-size picture view shows, or null while there is nothing to show. Opening
 * hands over the whole state at once, and both a null payload and a context reset empty it.
 */
import type { ResolvedPos } from 'prosemirror-model';
import { action, type Reducer, replace } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface PreviewItem {
  /**
   * A resolved position belongs to the document it was resolved in, so after an edit it must not
   * be used as if it were current.
   */
  $node: ResolvedPos;
  /** The picture in the note, once it is drawn. */
  dom: HTMLImageElement | null;
}

/** What the full-size view shows. */
export interface PreviewState {
  initialIndex: number;
  items: PreviewItem[];
  animated: boolean;
  translucent: boolean;
  scrollYOffset: number;
  onClose: () => void;
  onChange?: (item: PreviewItem) => void;
  isVisibleInView?: (item: PreviewItem) => boolean;
}

export const SET_PREVIEW_STATE = 'SET_PREVIEW_STATE';
export const setPreviewState = (payload: PreviewState | null) => action(SET_PREVIEW_STATE, payload);

export const preview: Reducer<PreviewState | null> = editorSlice<PreviewState | null>(() => null, {
  [SET_PREVIEW_STATE]: replace,
  [RESET_CONTEXT]: () => null,
});

import { replace } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

export interface PreviewState {
  /** The note's pictures. */
  items: readonly HTMLImageElement[];
  initialIndex: number;
  animated?: boolean;
  translucent?: boolean;
  /** How far the note was scrolled when the viewer opened. */
  scrollYOffset?: number;
  onClose: () => void;
  onChange?: (image: HTMLImageElement) => void;
  isVisibleInView?: (image: HTMLImageElement) => boolean;
}

/** What the image viewer shows. */
export const preview = pageSlice<PreviewState | null>(() => null, {
  SET_PREVIEW_STATE: replace,
  SET_ACTIVE_APP: () => null,
});

/*
 * Keeps the zoom popover's state. Both actions merge, so hiding it leaves the last zoom in place.
 */
import { merge } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

export interface ZoomPopoverState {
  show: boolean;
  zoom: number;
  /** When it was last shown. */
  timestamp?: number;
}

export const zoomPopover = pageSlice<ZoomPopoverState>(
  () => ({ show: false, zoom: 1, timestamp: Date.now() }),
  { SHOW_ZOOM_POPOVER: merge, HIDE_ZOOM_POPOVER: merge },
);

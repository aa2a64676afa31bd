/*
 * Keeps the zoom level and whether its indicator shows. What decides on showing is a module
 * variable outside the store, so a context reset leaves it as it was.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface ZoomPopoverState {
  show: boolean;
  zoom: number;
  timestamp: number | null;
}

export const SHOW_ZOOM_POPOVER = 'SHOW_ZOOM_POPOVER';
export const HIDE_ZOOM_POPOVER = 'HIDE_ZOOM_POPOVER';

/** The indicator stays away until the page's zoom has once left 1. */
let zoomHasChanged = false;

export function showZoomPopover(record: { zoom: number }) {
  // Nothing sets the flag back: calls with 1, 1.5 and 1 give show as false, true and true.
  if (record.zoom !== 1) zoomHasChanged = true;
  return action(SHOW_ZOOM_POPOVER, { ...record, timestamp: Date.now(), show: zoomHasChanged });
}
export const hideZoomPopover = () => action(HIDE_ZOOM_POPOVER, { show: false, timestamp: null });

/**
 * A function, so that a reset takes the time anew.
 */
const initialState = (): ZoomPopoverState => ({ show: false, zoom: 1, timestamp: Date.now() });

export const zoomPopover: Reducer<ZoomPopoverState> = editorSlice(initialState, {
  [SHOW_ZOOM_POPOVER]: merge,
  [HIDE_ZOOM_POPOVER]: merge,
  [RESET_CONTEXT]: initialState,
});

/*
 * Holds just whether the map popover shows. Each creator takes no argument and carries the fixed
 * flag in its payload, which the reducer merges; a context reset hides the popover too.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface MapPopoverState {
  show: boolean;
}

export const CREATE_MAP_POPOVER = 'CREATE_MAP_POPOVER';
export const DISMISS_MAP_POPOVER = 'DISMISS_MAP_POPOVER';

export const showCreateMapPopover = () => action(CREATE_MAP_POPOVER, { show: true });
export const dismissMapPopover = () => action(DISMISS_MAP_POPOVER, { show: false });

const initialState: MapPopoverState = { show: false };

export const mapPopover: Reducer<MapPopoverState> = editorSlice(() => initialState, {
  [CREATE_MAP_POPOVER]: merge,
  [DISMISS_MAP_POPOVER]: merge,
  [RESET_CONTEXT]: () => initialState,
});

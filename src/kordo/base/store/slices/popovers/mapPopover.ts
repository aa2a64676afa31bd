import { merge, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export interface MapPopoverState {
  show: boolean;
}

export const CREATE_MAP_POPOVER = 'CREATE_MAP_POPOVER';
export const DISMISS_MAP_POPOVER = 'DISMISS_MAP_POPOVER';

export const showCreateMapPopover = () => ({ type: CREATE_MAP_POPOVER, payload: { show: true } });
export const dismissMapPopover = () => ({ type: DISMISS_MAP_POPOVER, payload: { show: false } });

const initialState: MapPopoverState = { show: false };

export const mapPopover = sliceReducer<MapPopoverState>(() => initialState, {
  [CREATE_MAP_POPOVER]: merge,
  [DISMISS_MAP_POPOVER]: merge,
  [RESET_CONTEXT]: () => initialState,
});

/*
 * Keeps which of the three video overlays show, together with their positions and a video type.
 * All six creators come from one factory that writes a fixed flag into the payload, and the slice
 * handles their types alike, so it is the payload and not the type that says what changes.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface VideoState {
  visible: boolean;
  visibleMenu: boolean;
  visibleMouseMenu: boolean;
  menuLeft: number;
  menuTop: number;
  mouseMenuLeft: number;
  mouseMenuTop: number;
  videoType: string;
}

export const VISIBLE_VIDOE_POPOVER = 'VISIBLE_VIDOE_POPOVER';
export const HIDE_VIDOE_POPOVER = 'HIDE_VIDOE_POPOVER';
export const VISIBLE_VIDOE_MENU = 'VISIBLE_VIDOE_MENU';
export const HIDE_VIDOE_MENU = 'HIDE_VIDOE_MENU';
export const VISIBLE_VIDOE_MOUSE_MENU = 'VISIBLE_VIDOE_MOUSE_MENU';
export const HIDE_VIDOE_MOUSE_MENU = 'HIDE_VIDOE_MOUSE_MENU';

/**
 * The flag is spread last, so a record cannot override it: showVideoMenu({ menuLeft: 40,
 * visibleMenu: false }) sends { menuLeft: 40, visibleMenu: true }. With no record, the payload is
 * the flag alone.
 */
const switcher =
  <Type extends string>(type: Type, member: 'visible' | 'visibleMenu' | 'visibleMouseMenu', on: boolean) =>
  (record?: Partial<VideoState>) =>
    action(type, { ...record, [member]: on });

export const showVideoPopover = switcher(VISIBLE_VIDOE_POPOVER, 'visible', true);
export const hideVideoPopover = switcher(HIDE_VIDOE_POPOVER, 'visible', false);
export const showVideoMenu = switcher(VISIBLE_VIDOE_MENU, 'visibleMenu', true);
export const hideVideoMenu = switcher(HIDE_VIDOE_MENU, 'visibleMenu', false);
export const showVideoMouseMenu = switcher(VISIBLE_VIDOE_MOUSE_MENU, 'visibleMouseMenu', true);
export const hideVideoMouseMenu = switcher(HIDE_VIDOE_MOUSE_MENU, 'visibleMouseMenu', false);

/**
 * The first state and each reset share this one object, so it must not be changed in place.
 */
const initialState: VideoState = {
  visible: false,
  visibleMenu: false,
  visibleMouseMenu: false,
  menuLeft: 0,
  menuTop: 0,
  mouseMenuLeft: 0,
  mouseMenuTop: 0,
  videoType: '',
};

export const video: Reducer<VideoState> = editorSlice(() => initialState, {
  [VISIBLE_VIDOE_POPOVER]: merge,
  [HIDE_VIDOE_POPOVER]: merge,
  [VISIBLE_VIDOE_MENU]: merge,
  [HIDE_VIDOE_MENU]: merge,
  [VISIBLE_VIDOE_MOUSE_MENU]: merge,
  [HIDE_VIDOE_MOUSE_MENU]: merge,
  [RESET_CONTEXT]: () => initialState,
});

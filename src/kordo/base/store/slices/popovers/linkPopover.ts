/*
 * Drives the link popover through its modes: creating, showing info, editing and hidden.
 * `displayMode` is the only sign of visibility, and each opener sets it together with a new time.
 * Details of the linked page may come later and are merged on their own, without touching the mode
 * or the time.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface LinkInfo {
  type: string;
  data: {
    title: string;
    summary: string;
    imageCount: number;
    textCount: number;
    readingTime: number;
  };
}

export interface LinkPopoverState {
  /** When the popover was last opened. */
  timestamp: number;
  displayMode: 'hidden' | 'create' | 'info' | 'edit';
  /** The link's text may be edited. */
  modifyText: boolean;
  text: string;
  href: string;
  from: number;
  to: number;
  linkInfo: LinkInfo;
}

export const CREATE_LINK_POPOVER = 'CREATE_LINK_POPOVER';
export const UPDATE_LINK_INFO_POPOVER = 'UPDATE_LINK_INFO_POPOVER';
export const UPDATE_LINK_EDIT_POPOVER = 'UPDATE_LINK_EDIT_POPOVER';
export const UPDATE_LINK_DETAIL_INFO = 'UPDATE_LINK_DETAIL_INFO';
export const DISMISS_LINK_POPOVER = 'DISMISS_LINK_POPOVER';

/**
 * Makes an opener for one action type and mode. Time and mode come after the record, so the caller
 * can't override them, and the time is taken at each call, not when the opener is made.
 */
const shower =
  <Type extends string>(type: Type, displayMode: LinkPopoverState['displayMode']) =>
  (record?: Partial<LinkPopoverState>) =>
    action(type, { ...record, timestamp: Date.now(), displayMode });

export const showCreateLinkPopover = shower(CREATE_LINK_POPOVER, 'create');
export const showLinkInfoPopover = shower(UPDATE_LINK_INFO_POPOVER, 'info');
export const showLinkEditPopover = shower(UPDATE_LINK_EDIT_POPOVER, 'edit');
export const updateLinkDetailInfo = (payload: { type?: string; data?: Partial<LinkInfo['data']> }) =>
  action(UPDATE_LINK_DETAIL_INFO, payload);
/**
 * The mode comes last, so a record can change other fields but never keep the popover open.
 */
export const dismissLinkPopover = (record?: Partial<LinkPopoverState>) =>
  action(DISMISS_LINK_POPOVER, { ...record, displayMode: 'hidden' });

/**
 * A function, so that each reset gets the current time and its own `linkInfo` object.
 */
const initialState = (): LinkPopoverState => ({
  timestamp: Date.now(),
  displayMode: 'hidden',
  modifyText: false,
  text: '',
  href: '',
  from: 0,
  to: 0,
  linkInfo: {
    type: '',
    data: { title: '', summary: '', imageCount: 12, textCount: 29, readingTime: 3 },
  },
});

export const linkPopover: Reducer<LinkPopoverState> = editorSlice(initialState, {
  [CREATE_LINK_POPOVER]: merge,
  [UPDATE_LINK_INFO_POPOVER]: merge,
  [UPDATE_LINK_EDIT_POPOVER]: merge,
  [DISMISS_LINK_POPOVER]: merge,
  // Merges two levels deep. With title `A` and summary `B` stored, a payload of `{ data: { title:
  // 'C' } }` gives title `C` and keeps `B` and the type. `data` must stand after `...payload`, or
  // the partial data would replace the whole; a payload without `data` adds nothing.
  [UPDATE_LINK_DETAIL_INFO]: (state, payload) => ({
    ...state,
    linkInfo: { ...state.linkInfo, ...payload, data: { ...state.linkInfo.data, ...payload.data } },
  }),
  [RESET_CONTEXT]: initialState,
});

/*
 * Holds the state that the gallery's views share, in one store made of independent slices. An
 * action goes in through `dispatch`, the slice that has a reducer under its type gives a new
 * state, and components read it through `useGalleryState`. Reducers must return new objects for
 * what changes and the old state for what doesn't, because React tells a change by identity.
 */
import { type ReactNode, useSyncExternalStore } from 'react';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { createPageStore } from '../../common/store/createPageStore';
import { merge, set, sliceReducer, without } from '../../common/store/slice';
import type { TemplateNoteRef, TemplateRecord } from '../store/catalogue/catalogueTypes';
import { modalsSlice } from './modalsSlice';

export interface GalleryMessage {
  level: 'MessageLevel_DEBUG' | 'MessageLevel_INFO' | 'MessageLevel_ERROR';
  message: string;
  timestamp: number;
  /** False keeps it until it is removed. */
  autoDismiss?: boolean;
  /**
   * This and `children` can't be written as JSON, so the messages hold live objects of the page.
   */
  undoAction?: () => void;
  children?: ReactNode;
}

export interface GalleryMenu {
  id: string;
  /**
   * False once the menu is dismissed, while its entry remains until it is cleaned up.
   */
  enabled: boolean;
  items: { id: number; label: string; action: () => void }[];
  anchorElement?: HTMLElement;
}

/**
 * Showing lays the new fields over the old ones, so a field that is left out keeps its value.
 * Hiding replaces the whole, and so forgets `templateInfo`.
 */
export interface ApplyPopupState {
  isShow?: boolean;
  /** It was opened from the preview. */
  isModal?: boolean;
  templateInfo?: TemplateRecord;
}

/** The same message again within this time, in milliseconds, is the same message. */
const repeatTime = 2500;

/**
 * Each key here is also the name of that part of the state. The first state comes from a function,
 * and -1 stands for a series or subseries until an id has been set.
 */
const slices = {
  searchField: sliceReducer(() => ({ searchText: '' }), {
    'SearchField/UPDATE_SEARCH_TEXT': set('searchText'),
    'SearchField/CLEAN_SEARCH_TEXT': () => ({ searchText: '' }),
  }),
  applying: sliceReducer(() => ({ applyingStatus: false, modalApplyingStatus: false }), {
    'Applying/UPDATE_APPLYING_STATUS': set('applyingStatus'),
    'Applying/UPDATE_MODAL_APPLYING_STATUS': set('modalApplyingStatus'),
  }),
  modals: modalsSlice,
  sidebar: sliceReducer(() => ({ currentSelectedSeriesId: -1 }), {
    'Sidebar/UPDATE_SELECTED_SERIES_ID': set('currentSelectedSeriesId'),
  }),
  subseriesNavbar: sliceReducer(() => ({ activeSubseriesId: -1 }), {
    'SubseriesNavbar/SET_ACTIVE_SUBSERIES_ID': set('activeSubseriesId'),
  }),
  applyPopupMenu: sliceReducer<ApplyPopupState>(() => ({ isModal: false }), {
    'ApplyPopupMenu/SHOW_APPLY_MENU': (state, popup: ApplyPopupState) => ({
      ...state,
      ...popup,
      isShow: true,
    }),
    'ApplyPopupMenu/HIDE_APPLY_MENU': () => ({ isModal: false, isShow: false }),
  }),
  menu: sliceReducer<{ menus: Record<string, GalleryMenu> }>(() => ({ menus: {} }), {
    'Menu/CREATE_MENU': ({ menus }, { menu }: { menu: GalleryMenu }) => ({
      menus: { ...menus, [menu.id]: menu },
    }),
    'Menu/DISMISS_MENU': (state, { id }: { id: string }) =>
      state.menus[id] ? { menus: { ...state.menus, [id]: { ...state.menus[id], enabled: false } } } : state,
    'Menu/CLEANUP_MENU': ({ menus }, { id }: { id: string }) => ({ menus: without(menus, id) }),
  }),
  message: sliceReducer<{ messages: GalleryMessage[] }>(() => ({ messages: [] }), {
    'Message/ADD_MESSAGE'(state, _, { message }) {
      const added = message as GalleryMessage;
      const last = state.messages.at(-1);
      // Compared with the last message only: the same text 1000 ms later is dropped, 2500 ms later
      // it is added, and so it is when another message came between. The difference is taken
      // without its sign, because a caller may give an earlier timestamp. With no messages yet the
      // texts differ, and `last.timestamp` isn't read.
      const isRepeat =
        last?.message === added.message && Math.abs(added.timestamp - last.timestamp) < repeatTime;
      // A repeat keeps the first message's timestamp, so the time runs from the one that is in the
      // list.
      return isRepeat ? state : { messages: [...state.messages, added] };
    },
    'Message/REMOVE_MESSAGE': (state, _, { message }) =>
      state.messages.includes(message as GalleryMessage)
        ? { messages: state.messages.filter(entry => entry !== message) }
        : state,
    'Message/CLEAR_MESSAGES': () => ({ messages: [] }),
  }),
  notesList: sliceReducer<{ selectedNote: TemplateNoteRef | null }>(() => ({ selectedNote: null }), {
    'Preview/UPDATE_SELECTED_NOTE': set('selectedNote'),
  }),
  loading: sliceReducer<Record<string, boolean>>(() => ({}), { 'Loading/SET': merge }),
};

export const galleryState = createPageStore(slices, error =>
  getLogger('gallery.state').error(errorText(error)),
);

/**
 * Derived from the store, so a new slice is known to the selectors without a type of its own.
 */
type GalleryState = ReturnType<typeof galleryState.getState>;

/**
 * `select` must give the same value as long as the state is the same. One that builds an object or
 * filters a list gives a new one at each call, and React would render again and again; select the
 * parts singly instead.
 */
export function useGalleryState<Value>(select: (state: GalleryState) => Value): Value {
  return useSyncExternalStore(galleryState.subscribe, () => select(galleryState.getState()));
}

/**
 * A search text that was set to null or undefined reads as an empty one, so callers can use it as
 * a string.
 */
export const selectSearchText = ({ searchField }: GalleryState) => searchField.searchText ?? '';
export const selectSelectedNote = ({ notesList }: GalleryState) => notesList.selectedNote;

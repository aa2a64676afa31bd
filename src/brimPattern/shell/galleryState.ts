/*
 * Holds the page's shared state in one store made of slices. The exported functions each dispatch
 * an action, the slice that knows its type works out the next state, and components read it
 * through `useGalleryState`.
 */
import { useSyncExternalStore } from 'react';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { createPageStore } from '../../common/store/createPageStore';
import { set, sliceReducer } from '../../common/store/slice';

export interface GalleryMessage {
  level: 'MessageLevel_DEBUG' | 'MessageLevel_INFO' | 'MessageLevel_ERROR';
  message: string;
  timestamp: number;
}

/** The same message again within this time, in milliseconds, is the same message. */
const repeatTime = 2500;

const slices = {
  searchField: sliceReducer(() => ({ searchText: '' }), {
    'SearchField/UPDATE_SEARCH_TEXT': set('searchText'),
  }),
  applying: sliceReducer(() => ({ applyingStatus: false, modalApplyingStatus: false }), {
    'Applying/UPDATE_APPLYING_STATUS': set('applyingStatus'),
    'Applying/UPDATE_MODAL_APPLYING_STATUS': set('modalApplyingStatus'),
  }),
  message: sliceReducer<{ messages: GalleryMessage[] }>(() => ({ messages: [] }), {
    'Message/ADD_MESSAGE'(state, _, { message }) {
      // Compared with the last message alone, so A, B, A are all kept. A dropped repeat doesn't
      // renew the time: with A at 0 ms, one at 2000 is dropped and one at 4000 is added. Without
      // `Math.abs` a clock set back would make the same text a repeat however far back it went.
      const added = message as GalleryMessage;
      const last = state.messages.at(-1);
      const isRepeat =
        last?.message === added.message && Math.abs(added.timestamp - last.timestamp) < repeatTime;
      return isRepeat ? state : { messages: [...state.messages, added] };
    },
    'Message/REMOVE_MESSAGE': (state, _, { message }) =>
      state.messages.includes(message as GalleryMessage)
        ? { messages: state.messages.filter(entry => entry !== message) }
        : state,
  }),
  loading: sliceReducer<Record<string, boolean>>(() => ({}), {
    'Loading/SET': (state, loading) => ({ ...state, ...loading }),
  }),
};

export const galleryState = createPageStore(slices, error =>
  getLogger('gallery.state').error(errorText(error)),
);

export function useGalleryState<Value>(
  select: (state: ReturnType<typeof galleryState.getState>) => Value,
): Value {
  // `select` must return an identical value for an unchanged state. One that builds a new object
  // at each call would make React render again without end.
  return useSyncExternalStore(galleryState.subscribe, () => select(galleryState.getState()));
}

export const updateSearchText = (payload: string) =>
  void galleryState.dispatch({ type: 'SearchField/UPDATE_SEARCH_TEXT', payload });

/**
 * A modal has a flag of its own, so applying from it leaves the page's `applyingStatus` alone.
 */
export const updateApplying = (payload: boolean, isModal = false) =>
  void galleryState.dispatch({
    type: isModal ? 'Applying/UPDATE_MODAL_APPLYING_STATUS' : 'Applying/UPDATE_APPLYING_STATUS',
    payload,
  });

export const setLoading = (name: string, isLoading: boolean) =>
  void galleryState.dispatch({ type: 'Loading/SET', payload: { [name]: isLoading } });

export const addMessage = (level: GalleryMessage['level'], text: string) =>
  void galleryState.dispatch({
    type: 'Message/ADD_MESSAGE',
    message: { level, message: text, timestamp: Date.now() },
  });

/**
 * Found by identity: pass the object taken from the state, since an equal copy removes nothing.
 */
export const removeMessage = (message: GalleryMessage) =>
  void galleryState.dispatch({ type: 'Message/REMOVE_MESSAGE', message });

/*
 * Keeps the state record of the media page, and offers the ways to read and change it. `change`
 * dispatches a typed action, a reducer of the `media` slice makes the next state from it, and
 * components that read through `useMediaState` render again. Code outside React reads the same
 * record with `mediaState`.
 */
import { useSyncExternalStore } from 'react';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { createPageStore } from '../../common/store/createPageStore';
import { type ActionsOf, merge, set, sliceReducer } from '../../common/store/slice';
import type { Margin, MediaData, MediaPageSetup, OriginalContent } from './mediaRecords';

export interface MediaPageState {
  client?: string;
  wjurl?: string;
  serverUrl?: string;
  auth?: string;
  userId?: string | number;
  serviceLevel?: string | number;
  showTrigger?: boolean;
  margin?: Margin;
  darkMode?: boolean;
  lang?: string;
  mediaData?: MediaData;
  originalContent?: Partial<OriginalContent>;
  protectedResources: object[];
  showMedia: boolean;
  /** How often the window has changed its size. */
  viewPortResizeCount: number;
  [field: string]: unknown;
}

const initialState: MediaPageState = { protectedResources: [], showMedia: true, viewPortResizeCount: 0 };

/** These belong to one setup: the next one without them takes them away. */
const setupFields = [
  'client',
  'mediaData',
  'wjurl',
  'serverUrl',
  'auth',
  'userId',
  'serviceLevel',
  'showTrigger',
  'darkMode',
] as const;

function setUp(state: MediaPageState, setup: MediaPageSetup): MediaPageState {
  // A listed field that the setup lacks is written as an explicit undefined. After a setup with
  // `userId: 1`, one that holds just `client: 'mac'` leaves `userId` undefined, which spreading
  // the setup alone would not do.
  const fields = Object.fromEntries(setupFields.map(name => [name, setup[name]]));
  // The original content goes with its setup too, while margin and protected resources stay as
  // they were if the setup doesn't name them.
  return {
    ...state,
    ...setup,
    ...fields,
    originalContent: setup.originalContentData,
    margin: setup.margin ?? state.margin,
    protectedResources: setup.protectedResources ?? state.protectedResources,
  };
}

interface Payloads {
  SETUP_MEDIA_PAGE: MediaPageSetup;
  SET_MEDIA_DATA: MediaData;
  SET_ORIGINAL_CONTENT: Partial<OriginalContent>;
  HIDE_MEDIA: undefined;
  SHOW_MEDIA: undefined;
  SET_PROTECTED_RESOURCES: object[];
  SET_LANG: string | undefined;
  SET_DARK_MODE: boolean;
  UPDATE_USER_INFO: Pick<MediaPageState, 'serviceLevel'> | undefined;
  SET_MARGIN: Margin | undefined;
  RESET_MEDIA_PAGE: undefined;
  SET_VIEWPORT_RESIZE_COUNT: number;
}

const media = sliceReducer<MediaPageState, ActionsOf<Payloads>>(() => initialState, {
  SETUP_MEDIA_PAGE: setUp,
  // Data that names only some fields keeps the others. A key that is present as undefined does
  // overwrite, and so `renderMediaData` can drop the hash and url of the recording before.
  SET_MEDIA_DATA: (state, data) => ({ ...state, mediaData: { ...state.mediaData, ...data } }),
  SET_ORIGINAL_CONTENT: set('originalContent'),
  HIDE_MEDIA: state => merge(state, { showMedia: false }),
  SHOW_MEDIA: state => merge(state, { showMedia: true }),
  SET_PROTECTED_RESOURCES: set('protectedResources'),
  SET_LANG: set('lang'),
  SET_DARK_MODE: set('darkMode'),
  UPDATE_USER_INFO: (state, user) =>
    user && 'serviceLevel' in user ? merge(state, { serviceLevel: user.serviceLevel }) : state,
  // Sides are merged one by one: `{ top: 9 }` over `{ top: 8, left: 16 }` gives `{ top: 9, left:
  // 16 }`.
  SET_MARGIN: (state, margin) => ({ ...state, margin: { ...state.margin, ...margin } }),
  RESET_MEDIA_PAGE: () => initialState,
  SET_VIEWPORT_RESIZE_COUNT: set('viewPortResizeCount'),
});

export const mediaStore = createPageStore({ media }, error => getLogger('media').error(errorText(error)));

export const mediaState = (): MediaPageState => mediaStore.getState().media;

export const change = <Type extends keyof Payloads>(type: Type, payload?: Payloads[Type]): void => {
  void mediaStore.dispatch({ type, payload });
};

/**
 * React compares the results of `mediaState` by reference, so it must return the stored object
 * itself: a fresh copy at each call would make it render without end.
 */
export const useMediaState = (): MediaPageState => useSyncExternalStore(mediaStore.subscribe, mediaState);

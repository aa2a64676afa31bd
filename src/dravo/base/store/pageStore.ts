/*
 * Builds the page's store from its slices and exports its `dispatch`. Each slice is wrapped so
 * that certain actions first discard its state: `RESET_STORE` does so for every slice,
 * `CLOSE_NOTE` only for those tied to the open note. A new slice has to be put into one of these
 * two groups, and the type of the whole state follows from the table by itself.
 */
import { getLogger } from '../../../common/log/loggers';
import { localStore } from '../../../common/storage/localStore';
import { createPageStore } from '../../../common/store/createPageStore';
import { type Reducer, replace } from '../../../common/store/slice';
import type { CommentUiState } from '../editor/CommentingState';
import type { StatusBar } from '../editor/statusBar';
import type { TasksState } from '../tasks/TasksState';
import { type PageAction, pageSlice } from './pageSlice';
import { biDirectionalLink } from './slices/biDirectionalLink';
import { client } from './slices/client';
import { components } from './slices/components';
import { highlightBar } from './slices/highlightBar';
import { mediator } from './slices/mediator';
import { menu } from './slices/menu';
import { navBar } from './slices/navBar';
import { placeholder } from './slices/placeholder';
import { popoverMenu } from './slices/popoverMenu';
import { preview } from './slices/preview';
import { toast } from './slices/toast';
import { user } from './slices/user';
import { zoomPopover } from './slices/zoomPopover';

export const RESET_STORE = 'RESET_STORE';
export const CLOSE_NOTE = 'CLOSE_NOTE';

const bookCover = pageSlice<object | null>(() => null, {
  // Null passes through and removes the cover. Spreading a null state adds nothing, so the first
  // cover needs no case of its own.
  SET_BOOK_COVER: (state, cover) => cover && { ...state, ...cover },
});

/** The slice starts again at these actions. */
function endingAt<State>(types: string[], reducer: Reducer<State>): Reducer<State> {
  // An undefined state makes the reducer begin from its initial one. The action is still passed
  // on, so a slice could also handle it.
  return (state, action) => reducer(types.includes(action.type) ? undefined : state, action);
}

/**
 * State wrapped so outlives the note. At `CLOSE_NOTE` the client's margins stay, for example,
 * while the open menus are gone.
 */
const ofPage = <State>(reducer: Reducer<State>) => endingAt([RESET_STORE], reducer);
/** What it shows belongs to the open note, and goes with it. */
const ofNote = <State>(reducer: Reducer<State>) => endingAt([RESET_STORE, CLOSE_NOTE], reducer);

const slices = {
  menu: ofNote(menu),
  toast: ofNote(toast),
  mediator: ofPage(mediator),
  client: ofPage(client),
  comments: ofNote(pageSlice<CommentUiState | null>(() => null, { SET_COMMENT_STATE: replace })),
  bookCover: ofPage(bookCover),
  zoomPopover: ofPage(zoomPopover),
  placeholder: ofNote(placeholder),
  popoverMenu: ofNote(popoverMenu),
  preview: ofNote(preview),
  statusbar: ofNote(pageSlice<StatusBar | null>(() => null, { SET_STATUSBAR_STATE: replace })),
  tasks: ofNote(pageSlice<TasksState | null>(() => null, { SET_TASKS_STATE: replace })),
  templateDialog: ofNote(pageSlice<object | null>(() => null, { SET_TEMPLATE_DIALOG_STATE: replace })),
  user: ofPage(user),
  navBar: ofNote(navBar),
  biDirectionalLink: ofNote(biDirectionalLink),
  awareness: ofNote(pageSlice<object>(() => ({}), { SET_AWARENESS_DATA: replace })),
  highlightBar: ofNote(highlightBar),
  components: ofNote(components),
};

/**
 * Derived from `slices`, so a slice added there needs no entry here.
 */
export type PageState = { [Name in keyof typeof slices]: ReturnType<(typeof slices)[Name]> };

/** What the page's panels, menus and popovers show. */
export const store = createPageStore<PageState, PageAction>(slices, error => getLogger().error(error));

// Written only when the key is absent, so a value that someone has set is kept.
if (localStore.getItem('rdxLog') === null) localStore.setItem('rdxLog', 'false');
// Read once, as the module loads: a later change of `env` takes effect with the next load.
if (localStore.getItem('env') === 'dev') Object.assign(globalThis, { store });

/**
 * Taken off the store, it is called without the store as `this`.
 */
export const { dispatch } = store;

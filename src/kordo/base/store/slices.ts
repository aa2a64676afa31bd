/*
 * Gathers the reducers of the interface state into one object, whose keys become the names of the
 * root state's parts. The store is created from this object, and StoreState is derived from it
 * too, so adding a reducer here extends both the running state and its type. An action is offered
 * by type, and a slice answers only those it has a handler for; several may answer the same one,
 * as with RESET_CONTEXT. Renaming a key moves that part of the state, so the selectors and other
 * code that read it by name, such as the search highlights with `searchAndReplaceDialog`, must
 * change along with it. Two reducers, for the note information and the editor info, are listed
 * under shorter keys than their own names.
 */
import { audio } from './slices/note/audio';
import { bookCover } from './slices/note/bookCover';
import { comments } from './slices/note/comments';
import { diffMode } from './slices/note/diffMode';
import { dropCoords } from './slices/note/dropCoords';
import { nodeViews } from './slices/note/nodeViews';
import { noteInformationReducer } from './slices/note/noteInformation';
import { placeholder } from './slices/note/placeholder';
import { preview } from './slices/note/preview';
import { resource } from './slices/note/resource';
import { tasks } from './slices/note/tasks';
import { templateDialog } from './slices/note/templateDialog';
import { client } from './slices/page/client';
import { components } from './slices/page/components';
import { editorInfoReducer } from './slices/page/editorInfo';
import { user } from './slices/page/user';
import { aiPopover } from './slices/popovers/aiPopover';
import { bookmarkPopover } from './slices/popovers/bookmarkPopover';
import { contextMenu } from './slices/popovers/contextMenu';
import { convertMenu } from './slices/popovers/convertMenu';
import { cryptPopover } from './slices/popovers/cryptPopover';
import { datetimePopover } from './slices/popovers/datetimePopover';
import { debut } from './slices/popovers/debut';
import { imageLinkMenu } from './slices/popovers/imageLinkMenu';
import { insertMenu } from './slices/popovers/insertMenu';
import { linkPopover } from './slices/popovers/linkPopover';
import { list } from './slices/popovers/list';
import { mapPopover } from './slices/popovers/mapPopover';
import { mathDialog } from './slices/popovers/mathDialog';
import { searchAndReplaceDialog } from './slices/popovers/searchAndReplaceDialog';
import { video } from './slices/popovers/video';
import { zoomPopover } from './slices/popovers/zoomPopover';
import { contact } from './slices/popups/contact';
import { menu } from './slices/popups/menu';
import { popoverMenu } from './slices/popups/popoverMenu';
import { tablepopup } from './slices/popups/tablepopup';
import { tableSelect } from './slices/popups/tableSelect';
import { timepicker } from './slices/popups/timepicker';
import { toast } from './slices/popups/toast';
import { awareness } from './slices/sidebars/awareness';
import { biDirectionalLink } from './slices/sidebars/biDirectionalLink';
import { commentNavBar } from './slices/sidebars/commentNavBar';
import { contextRecommend } from './slices/sidebars/contextRecommend';
import { highlightBar } from './slices/sidebars/highlightBar';
import { mobileContainer } from './slices/sidebars/mobileContainer';
import { navBar } from './slices/sidebars/navBar';
import { tableContentNavBar } from './slices/sidebars/tableContentNavBar';
import { selectMenu } from './slices/toolbar/selectMenu';
import { topMenu } from './slices/toolbar/topMenu';

/** Every slice of the page's state, in the order of the root state. */
export const slices = {
  menu,
  toast,
  client,
  comments,
  cryptPopover,
  linkPopover,
  bookmarkPopover,
  bookCover,
  zoomPopover,
  placeholder,
  popoverMenu,
  preview,
  tasks,
  templateDialog,
  nodeViews,
  dropCoords,
  user,
  selectMenu,
  topMenu,
  insertMenu,
  convertMenu,
  datetimePopover,
  tablepopup,
  timepicker,
  tableSelect,
  contact,
  video,
  contextMenu,
  tableContentNavBar,
  navBar,
  audio,
  mapPopover,
  mobileContainer,
  biDirectionalLink,
  mathDialog,
  commentNavBar,
  awareness,
  contextRecommend,
  highlightBar,
  aiPopover,
  searchAndReplaceDialog,
  debut,
  noteInformation: noteInformationReducer,
  diffMode,
  editorInfo: editorInfoReducer,
  imageLinkMenu,
  components,
  list,
  resource,
};

/**
 * Takes each part's type from what its reducer returns, so there is no second list to keep in
 * step. `StoreState['bookCover']`, for example, is `BookCover | null`, because that reducer is
 * declared as `Reducer<BookCover | null>`; a reducer declared too loosely would loosen the type
 * for everyone who reads the state.
 */
export type StoreState = { [Name in keyof typeof slices]: ReturnType<(typeof slices)[Name]> };

import { editorStore, type StoreState } from './editorStore';

const now = () => editorStore.getState();

/** The questions that are asked of the store most often. Without a state they read the current one. */
export const storeSelectors = {
  getMargin: (state: StoreState = now()) => state.client?.margin,
  isDarkmodeEnabled: (state: StoreState = now()) => [true, 'true'].includes(state.client?.darkmode),
  isPlaceholderVisible: (state: StoreState = now()) => state.placeholder?.visible ?? false,
  /** It is edited in real time: others may write in it, too, and it has comments. */
  isNoteShared: (state: StoreState = now()) => Boolean(state.noteInformation?.realtime),
  /** Both side bars are folded, so that the note has the whole width. */
  getAffectLayoutNavBarFolded: (state: StoreState = now()) =>
    state.tableContentNavBar?.folded && state.commentNavBar?.folded,
  isConvertMenuShow: (state: StoreState = now()) => state.convertMenu?.show,
  getFoldedBlocks: (state: StoreState = now()) => state.noteInformation?.foldedBlocks,
  getTableContentNavbarFolded: (state: StoreState = now()) => state.tableContentNavBar?.folded,
};

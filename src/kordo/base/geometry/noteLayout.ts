import { EventEmitter } from '../../../common/events/EventEmitter';
import { platform } from '../config/platform';
import { viewIndentStep } from '../schema/editorConstants';
import { setEditorInfo } from '../store/actions';
import { dispatchToStore, editorStore } from '../store/editorStore';
import { storeSelectors } from '../store/storeSelectors';

/** Says when the note's width has changed, so that pictures and tables measure again. */
export const noteWidthEmitter = new EventEmitter();
export const NOTE_WIDTH_CHANGE = 'NOTE_WIDTH_CHANGE';

/** One indent step and the side bar, in pixels. */
export const indentWidth = viewIndentStep;
export const navBarWidth = 228;

const readingWidth = 760;
const desktopPadding = 65;
const mobilePadding = 24;

export interface NoteLayout {
  fullWidth: number;
  noteWidth: number;
  /** Left and right of the note's body. */
  padding: number;
  /** Kept free for the side bar. */
  marginRight: number;
}

function ownPadding(): number {
  if (platform.getClient() === 'wechat') return 0;
  return platform.getIsMobile() ? mobilePadding : desktopPadding;
}

/** A note keeps a comfortable line length where there is room, beside the side bar if that is open. */
function widths(editorWidth: number): NoteLayout {
  const side = ownPadding();
  const sideBar = storeSelectors.getAffectLayoutNavBarFolded() ? 0 : navBarWidth;
  const fullWidth = Math.max(0, editorWidth - 2 * side);
  const needed = readingWidth + 2 * side;
  if (editorWidth >= needed + sideBar) {
    const padding = (editorWidth - readingWidth - sideBar) / 2;
    return { fullWidth, noteWidth: readingWidth, padding, marginRight: sideBar };
  }
  if (editorWidth >= needed) {
    const noteWidth = editorWidth - 2 * desktopPadding - sideBar;
    return { fullWidth, noteWidth, padding: desktopPadding, marginRight: sideBar };
  }
  const hostPadding = platform.getIsMobile() && storeSelectors.getMargin()?.note?.left;
  return { fullWidth, noteWidth: fullWidth, padding: hostPadding || side, marginRight: 0 };
}

export function computeNoteLayout({ editorWidth }: { editorWidth: number }): NoteLayout {
  const layout = widths(editorWidth);
  const { flatten, zoomValue } = editorStore.getState().noteInformation;
  if (flatten) {
    layout.noteWidth = layout.fullWidth;
    layout.padding = platform.getIsMobile() ? mobilePadding : desktopPadding;
  }
  const zoom = zoomValue || 1;
  layout.padding = Math.floor(layout.padding / zoom);
  layout.marginRight = Math.floor(layout.marginRight / zoom);
  return layout;
}

/** Fits the note's column into the page as it is now; the paddings follow the store. */
export function storeNoteLayout(): NoteLayout {
  const layout = computeNoteLayout({ editorWidth: document.body.offsetWidth });
  const { noteWidth, padding, marginRight } = layout;
  const paddingRight = Math.ceil(platform.getIsMobile() ? padding - 2 : padding);
  dispatchToStore(
    setEditorInfo({ width: noteWidth, paddingLeft: Math.floor(padding), paddingRight, marginRight }),
  );
  return layout;
}

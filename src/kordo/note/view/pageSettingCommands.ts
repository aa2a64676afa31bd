/*
 * Changes settings that lie outside the document, and puts the caret back in order. Settings go to
 * the store; where the editor has to draw them, an empty transaction follows. On desktop the host
 * is told of a new size if the page doesn't scroll.
 */
import { Selection } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import {
  setNavbarState,
  updateLineHeight,
  updateParagraphSpacing,
  updateTitleFontSize,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

const pageScrolls = () =>
  Math.max(document.body.scrollHeight, document.documentElement.scrollHeight) > window.innerHeight;

/** A page that scrolls tells the host of its size by itself. */
function tellSize(): void {
  if (platform.getIsDesktop() && !pageScrolls()) HostNotifier.send('editorSizeChanged', {});
}

/** Line height, paragraph spacing and title size of the note. */
export const changePageSettingCommand: CommandModule<{
  lineHeight?: string;
  paragraphSpacing?: string;
  titleFontSize?: string;
}> = {
  execCommand({ value, dispatch, view }) {
    if (!value) return false;
    if (!dispatch) return true;
    // Only a missing title size becomes 28. An empty string stays empty and skips the update at
    // the end.
    const { lineHeight, paragraphSpacing, titleFontSize = '28' } = value;
    // Read before the store changes. With 'sameLineHeight' a new line height also needs a redraw.
    const before = editorStore.getState().noteInformation.paragraphSpacing;
    const redraw = () => view.dispatch(view.state.tr);
    // With neither value given both are emptied, also when only a title size was sent.
    if (!lineHeight && !paragraphSpacing) {
      dispatchToStore(updateLineHeight(''));
      dispatchToStore(updateParagraphSpacing(''));
      tellSize();
    }
    if (lineHeight) {
      dispatchToStore(updateLineHeight(lineHeight));
      tellSize();
      if (before === 'sameLineHeight') redraw();
    }
    if (paragraphSpacing) {
      dispatchToStore(updateParagraphSpacing(paragraphSpacing));
      tellSize();
      redraw();
    }
    if (titleFontSize) dispatchToStore(updateTitleFontSize(Number(titleFontSize)));
    return true;
  },
};

export const toggleNavBarCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    // True means hidden: 'hide' gives true, any other value false.
    if (dispatch) dispatchToStore(setNavbarState(value === 'hide'));
    return true;
  },
};

export const resetSelectionCommand: CommandModule = {
  execCommand({ state: { tr, selection }, dispatch, view }) {
    // Searches backwards from the selection's end first, so a selected range in text collapses to
    // its end.
    dispatch?.(tr.setSelection(Selection.near(selection.$to, -1)));
    // The host may have taken the page's own caret away: a phone would write at the note's start.
    if (view?.hasFocus()) view.focus();
    return true;
  },
};

/*
 * Sets the note's margins and zoom, and reports its rectangle. Margins and zoom go to the store
 * and not into the document, so dispatch only tells a real run from a question and is never
 * called. The rectangle is measured from the DOM at each query.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import type { NoteMargin } from '../../base/config/initConfig';
import { storeNoteLayout } from '../../base/geometry/noteLayout';
import { setEditorInfo, showZoomPopover, updateZoomValue, zoomIn, zoomOut } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

export const setMarginCommand: CommandModule<{ note?: NoteMargin }> = {
  execCommand({ value, dispatch, view }) {
    if (!view) return false;
    if (!dispatch) return true;
    // The editor's own padding is added to the margin asked for: a top of 20 is stored as 35, or
    // as 20 in aiWriteMode.
    const own = { top: editorConfig.getConfig()?.aiWriteMode ? 0 : 15, bottom: 0, left: 0, right: 0 };
    const names = { top: 'paddingTop', bottom: 'paddingBottom', left: 'paddingLeft', right: 'paddingRight' };
    const paddings = Object.fromEntries(
      (['top', 'bottom', 'left', 'right'] as const).flatMap(side => {
        const margin = value?.note?.[side];
        // A side that is missing, negative or NaN yields no entry; 0 is a valid margin.
        return typeof margin === 'number' && margin >= 0 ? [[names[side], margin + own[side]]] : [];
      }),
    );
    if (Object.keys(paddings).length) dispatchToStore(setEditorInfo(paddings));
    return true;
  },
};

/** The rectangle that the note takes up in the page. */
export const boundsCommand: CommandModule = {
  queryCommandValue({ view }) {
    const box = view.dom.getBoundingClientRect();
    const parent = view.dom.parentElement;
    const cover = document.querySelector('vq-book-cover');
    const coverMargin = cover ? Number.parseFloat(getComputedStyle(cover).marginBottom) || 0 : 0;
    const coverHeight = cover ? cover.clientHeight + coverMargin : 0;
    const scrollTop = parent?.scrollTop || document.documentElement.scrollTop || window.pageYOffset;
    // The box is relative to the window, so scrolling is added and the cover taken off: -100 + 400
    // - 250 gives 50.
    const top = Math.round(box.top + scrollTop - coverHeight);
    const left = Math.round(box.left + (parent?.scrollLeft ?? 0));
    const bottom = Math.round(top + box.height);
    const right = Math.round(left + box.width);
    const height = parent?.scrollHeight ?? 0;
    // y is counted from the lower edge: a height of 1000 and a bottom of 300 give 700.
    return { left, top, right, bottom, width: box.width, height, x: left, y: Math.round(height - bottom) };
  },
};

function layOut(): void {
  storeNoteLayout();
  dispatchToStore(showZoomPopover({ zoom: editorStore.getState().noteInformation.zoomValue }));
}

export const zoomScaleCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    const number = Number.parseFloat(String(value));
    const isStep = value === '+' || value === '-';
    if (!dispatch) return value === undefined || isStep || number > 0;
    // Written as a negation so that NaN is refused along with 0 and negative numbers.
    if (!isStep && !(number > 0)) return false;
    if (isStep) dispatchToStore(value === '+' ? zoomIn() : zoomOut());
    else dispatchToStore(updateZoomValue(number));
    // Runs after the current call has finished; layOut then reads the new zoom from the store.
    setTimeout(layOut);
    return {};
  },
};

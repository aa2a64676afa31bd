import { Plugin } from 'prosemirror-state';
import { frameTop, scrollingWindow } from '../../base/geometry/scrollingWindow';

/** What stays free between the caret and the window's edge. */
const room = 8;

/** The framework scrolls no further than to the frame's edge: the page around it goes along here. */
export const framedCaretPlugin = (): Plugin =>
  new Plugin({
    props: {
      handleScrollToSelection(view) {
        const page = scrollingWindow();
        if (page === window) return false;
        const { top, bottom } = view.coordsAtPos(view.state.selection.head);
        const first = Number.parseFloat(page.document.documentElement.style.scrollPaddingTop) || 0;
        const above = frameTop() + top - room - first;
        const below = frameTop() + bottom + room - (page.visualViewport?.height ?? page.innerHeight);
        if (above < 0 || below > 0) page.scrollBy(0, above < 0 ? above : below);
        return false;
      },
    },
  });

import { Plugin } from 'prosemirror-state';
import { frameTop, pageBottom, pageTop, scrollingWindow } from '../../base/geometry/scrollingWindow';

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
        const above = frameTop() + top - room - pageTop();
        const below = frameTop() + bottom + room - pageBottom();
        if (above < 0 || below > 0) page.scrollBy(0, above < 0 ? above : below);
        return false;
      },
    },
  });

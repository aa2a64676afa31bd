import { Plugin } from 'prosemirror-state';
import { scrollingWindow, showInPage } from '../../base/geometry/scrollingWindow';

export const framedCaretPlugin = (): Plugin =>
  new Plugin({
    props: {
      handleScrollToSelection(view) {
        if (scrollingWindow() !== window) showInPage(view.coordsAtPos(view.state.selection.head));
        return false;
      },
    },
  });

import { Plugin } from 'prosemirror-state';
import { isMouseSelecting, isPressed } from '../../base/editor/frameworkInternals';
import { scrollingWindow, showInPage } from '../../base/geometry/scrollingWindow';

export const framedCaretPlugin = (): Plugin =>
  new Plugin({
    props: {
      handleScrollToSelection(view) {
        // What is pressed is in sight: were the page to move, the pointer would select what comes under it. A drag
        // leads on.
        const isNewPress = isMouseSelecting(view) && !isPressed(view);
        if (scrollingWindow() !== window && !isNewPress)
          showInPage(view.coordsAtPos(view.state.selection.head));
        return false;
      },
    },
  });

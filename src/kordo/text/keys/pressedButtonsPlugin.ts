import { Plugin } from 'prosemirror-state';

/** Who writes goes on there after a press on anything else. */
export const pressedButtonsPlugin = () =>
  new Plugin({
    view(view) {
      let end: (() => void) | undefined;
      let isOver = false;
      // No press comes before the first text.
      import(/* webpackChunkName: 'components' */ './keepWriter').then(({ keepWriter }) => {
        if (!isOver) end = keepWriter(view);
      });
      return {
        destroy() {
          isOver = true;
          end?.();
        },
      };
    },
  });

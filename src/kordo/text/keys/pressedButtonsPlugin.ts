import { Plugin } from 'prosemirror-state';
import { platform } from '../../base/config/platform';

/**
 * Who writes in the note writes on after a press on a button, wherever that stands. The button would keep the focus,
 * and the next letters with it. On phones the keyboard goes for a press beside the text.
 */
export const pressedButtonsPlugin = () =>
  new Plugin({
    view({ dom }) {
      if (platform.getIsMobile()) return {};
      const keepFocus = (event: MouseEvent) => {
        const { activeElement: focused } = document;
        const isWriting =
          focused instanceof HTMLElement && focused.isContentEditable && dom.contains(focused);
        if (isWriting && event.target instanceof Element && event.target.closest('button'))
          event.preventDefault();
      };
      document.addEventListener('mousedown', keepFocus);
      return { destroy: () => document.removeEventListener('mousedown', keepFocus) };
    },
  });

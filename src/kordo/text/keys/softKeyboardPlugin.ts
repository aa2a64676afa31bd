import { Plugin, type Selection } from 'prosemirror-state';
import { isAtEnd, isAtStart, leavesLine } from '../../base/document/places';
import { forgetPendingEnter } from '../../base/editor/frameworkInternals';
import { backspace, del, enter, type Key, pressKey } from './pressKey';

function keyFor({ inputType }: InputEvent, selection: Selection): Key | undefined {
  if (inputType === 'insertParagraph') return enter;
  if (inputType === 'insertLineBreak') return { ...enter, shiftKey: true };
  if (/^delete.*Backward$/.test(inputType)) return leavesLine(selection, isAtStart) ? backspace : undefined;
  if (/^delete.*Forward$/.test(inputType)) return leavesLine(selection, isAtEnd) ? del : undefined;
}

/**
 * Keyboards on the screen don't say which key was pressed, but what the web view is about to do. Between
 * blocks it would move elements that aren't text, and text would be lost: our keys do it instead.
 */
export const softKeyboardPlugin = () =>
  new Plugin({
    props: {
      handleDOMEvents: {
        beforeinput(view, event) {
          const key = view.editable && keyFor(event as InputEvent, view.state.selection);
          // A new line ends a composition; whatever else happens within one is the input method's.
          if (!key || (view.composing && key.key !== 'Enter')) return false;
          event.preventDefault();
          forgetPendingEnter(view);
          pressKey(view, key);
          return true;
        },
      },
    },
  });

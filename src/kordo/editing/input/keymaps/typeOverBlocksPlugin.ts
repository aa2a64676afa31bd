import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { keepCaretAtComposition } from '../../../base/page/keepCaretAtComposition';
import { isInOneTextblock } from './places';

/** As a key of a real keyboard writes. */
function type(view: EditorView, text: string): void {
  const { from, to } = view.state.selection;
  const write = () => view.state.tr.insertText(text).scrollIntoView();
  if (!view.someProp('handleTextInput', handle => handle(view, from, to, text, write)))
    view.dispatch(write());
}

/** Leaves the caret where a typed letter would stand: to delete the selection may leave no line there. */
function makeRoom(view: EditorView): void {
  const tr = view.state.tr.insertText(' ');
  const { from, $from } = tr.selection;
  if ($from.nodeBefore?.isText) view.dispatch(tr.delete(from - 1, from));
}

/**
 * Text that comes without a key (from an input method, a keyboard on the screen, dictation) over a selection of
 * blocks. Left to the web view, it would land beside the selection, or tear tables and code apart.
 */
export const typeOverBlocksPlugin = () =>
  new Plugin({
    props: {
      handleDOMEvents: {
        compositionstart(view) {
          if (!view.editable || isInOneTextblock(view.state.selection)) return false;
          makeRoom(view);
          keepCaretAtComposition(view);
          return false;
        },
        beforeinput(view, event) {
          const { inputType, data } = event as InputEvent;
          // WebKit deletes before it tells that a composition starts.
          if (inputType === 'deleteByComposition' && !isInOneTextblock(view.state.selection)) {
            event.preventDefault();
            makeRoom(view);
          }
          if (inputType !== 'insertText' || !data || !view.editable || isInOneTextblock(view.state.selection))
            return false;
          event.preventDefault();
          type(view, data);
          return true;
        },
      },
    },
  });

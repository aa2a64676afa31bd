import { type Command, Selection } from 'prosemirror-state';

const enterCodeBlock =
  (key: 'left' | 'right' | 'up' | 'down'): Command =>
  (state, dispatch, view) => {
    const { $head, empty } = state.selection;
    if (!empty || !$head.depth || !view?.endOfTextblock(key)) return false;
    const direction = key === 'left' || key === 'up' ? -1 : 1;
    const $beside = state.doc.resolve(direction > 0 ? $head.after() : $head.before());
    const next = Selection.near($beside, direction);
    if (next.$head.parent.type.name !== 'codeblock') return false;
    dispatch?.(state.tr.setSelection(next).scrollIntoView());
    return true;
  };

/** The caret goes into a code block from the text beside it. */
export const codeBlockArrowKeymap = (): Record<string, Command> => ({
  ArrowLeft: enterCodeBlock('left'),
  ArrowRight: enterCodeBlock('right'),
  ArrowUp: enterCodeBlock('up'),
  ArrowDown: enterCodeBlock('down'),
});

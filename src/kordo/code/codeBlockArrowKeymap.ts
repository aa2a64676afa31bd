import { type Command, Selection, TextSelection } from 'prosemirror-state';
import { codeBlockFor, inCodeblock } from '../base/blocks/codeBlocks';
import { isFolded } from '../base/blocks/foldedBlocks';

const enterCodeBlock =
  (key: 'left' | 'right' | 'up' | 'down'): Command =>
  (state, dispatch, view) => {
    const { $head, $from, $to, empty } = state.selection;
    const direction = key === 'left' || key === 'up' ? -1 : 1;
    // The browser knows no place in code: the text would stay selected, and the next letter would replace it.
    if (!empty && (inCodeblock($from) || inCodeblock($to))) {
      const { pos } = direction < 0 ? $from : $to;
      dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, pos)).scrollIntoView());
      return true;
    }
    if (!empty || !$head.depth || !view?.endOfTextblock(key)) return false;
    const $beside = state.doc.resolve(direction > 0 ? $head.after() : $head.before());
    let next = Selection.near($beside, direction);
    const code = codeBlockFor(next.$head, false);
    if (!code) return false;
    // A folded one stays as it is: the caret goes on beyond it.
    if (isFolded(code.node)) {
      const edge = direction > 0 ? code.pos + code.node.nodeSize : code.pos;
      next = Selection.findFrom(state.doc.resolve(edge), direction) ?? next;
    }
    dispatch?.(state.tr.setSelection(next).scrollIntoView());
    return true;
  };

/** The caret goes into a code block from the text beside it, and from a selection that ends there. */
export const codeBlockArrowKeymap = (): Record<string, Command> => ({
  ArrowLeft: enterCodeBlock('left'),
  ArrowRight: enterCodeBlock('right'),
  ArrowUp: enterCodeBlock('up'),
  ArrowDown: enterCodeBlock('down'),
});

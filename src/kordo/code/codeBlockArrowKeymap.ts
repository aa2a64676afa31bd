import { type Command, Selection, TextSelection } from 'prosemirror-state';
import { codeBlockFor, inCodeblock } from '../base/blocks/codeBlocks';
import { isFolded } from '../base/blocks/foldedBlocks';

/** The browser knows no place in code: the text would stay selected, and the next letter would replace it. */
const leaveSelection =
  (direction: 1 | -1): Command =>
  ({ selection: { $from, $to, empty }, tr, doc }, dispatch) => {
    if (empty || !(inCodeblock($from) || inCodeblock($to))) return false;
    const { pos } = direction < 0 ? $from : $to;
    dispatch?.(tr.setSelection(TextSelection.create(doc, pos)).scrollIntoView());
    return true;
  };

const enterCodeBlock =
  (key: 'left' | 'right' | 'up' | 'down'): Command =>
  (state, dispatch, view) => {
    const { $head, empty } = state.selection;
    const direction = key === 'left' || key === 'up' ? -1 : 1;
    if (leaveSelection(direction)(state, dispatch)) return true;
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

/** The caret goes into a code block from the text beside it, and out of a selection that ends in one. */
export const codeBlockArrowKeymap = (): Record<string, Command> => ({
  ArrowLeft: enterCodeBlock('left'),
  ArrowRight: enterCodeBlock('right'),
  ArrowUp: enterCodeBlock('up'),
  ArrowDown: enterCodeBlock('down'),
  Home: leaveSelection(-1),
  End: leaveSelection(1),
  'Mod-ArrowLeft': leaveSelection(-1),
  'Mod-ArrowRight': leaveSelection(1),
  // By word, on a Mac.
  'Alt-ArrowLeft': leaveSelection(-1),
  'Alt-ArrowRight': leaveSelection(1),
});

import { type Command, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

function elementAt(view: EditorView, pos: number): Element {
  const { node } = view.domAtPos(pos);
  return node instanceof Element ? node : node.parentElement!;
}

/** Not in a folded section, nor in code, which has an editor of its own. */
const takesCaret = (view: EditorView, { $head }: Selection) =>
  $head.parent.type.spec.role === 'line' && elementAt(view, $head.pos).getClientRects().length > 0;

/**
 * From the start of a line to the end of the one before. The web view would stop beside what only decorates
 * the line, which is the same place in the note, and never get further.
 */
const stepBack =
  (direction: 'ltr' | 'rtl', extendsSelection: boolean): Command =>
  ({ selection, doc, tr }, dispatch, view) => {
    const { $head, anchor, empty } = selection;
    if (!view || !(selection instanceof TextSelection) || !(empty || extendsSelection)) return false;
    if (!$head.parent.isTextblock || $head.parentOffset > 0) return false;
    if (getComputedStyle(elementAt(view, $head.pos)).direction !== direction) return false;
    let before: Selection | null = new TextSelection($head);
    do {
      before = Selection.findFrom(doc.resolve(before.$head.before()), -1, extendsSelection);
      // A block without text is the framework's to select.
      if (!(before instanceof TextSelection)) return false;
    } while (!takesCaret(view, before));
    const { head } = before;
    dispatch?.(
      tr.setSelection(TextSelection.create(doc, extendsSelection ? anchor : head, head)).scrollIntoView(),
    );
    return true;
  };

export const lineStartKeymap = {
  ArrowLeft: stepBack('ltr', false),
  'Shift-ArrowLeft': stepBack('ltr', true),
  ArrowRight: stepBack('rtl', false),
  'Shift-ArrowRight': stepBack('rtl', true),
};

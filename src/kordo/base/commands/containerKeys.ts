/*
 * Moves paragraphs across the edges of a container block when Backspace, Delete or Enter is
 * pressed there. Each key first checks that a bare caret stands at the edge it handles, and
 * returns false otherwise, which leaves the key to other handlers. When it applies, it builds a
 * single transaction, sets the caret in it and returns true, even without `dispatch`.
 */
import { Fragment, type ResolvedPos } from 'prosemirror-model';
import { type Command, type EditorState, Selection, TextSelection } from 'prosemirror-state';
import { isSpareLine } from '../lists/paragraphs';

/**
 * `$cursor` is null for a text selection that isn't empty, so a selected range never gets past
 * this.
 */
function caret({ selection }: EditorState): ResolvedPos | null {
  return selection instanceof TextSelection ? selection.$cursor : null;
}

/** Takes the first paragraph out of its container, and the empty lines that only made room beside it. */
function liftFirst(
  state: EditorState,
  $caret: ResolvedPos,
  type: string,
): { pos: number; tr: EditorState['tr'] } | null {
  const { depth, parent } = $caret;
  const container = depth > 1 ? $caret.node(depth - 1) : null;
  // Depth above 1 keeps the document itself from counting as the container, and the index must be
  // 0: later paragraphs aren't lifted.
  if (parent.type.name !== 'p' || container?.type.name !== type || $caret.index(depth - 1) > 0) return null;
  const { tr, doc } = state;
  let from = $caret.before(depth - 1);
  let to = $caret.after(depth - 1);
  const before = doc.resolve(from).nodeBefore;
  const after = doc.resolve(to).nodeAfter;
  // The position equals the size of the node before only if that node opens the document. With an
  // empty line and then the container, both are 2, and the replacement starts at 0.
  if (isSpareLine(before) && from === before!.nodeSize) from = 0;
  // The line below is dropped only when the container goes away entirely and that line ends the
  // document.
  if (container.childCount === 1 && isSpareLine(after) && to + after!.nodeSize === doc.content.size)
    to = doc.content.size;
  // The copy keeps the container's attributes for the paragraphs that stay in it.
  const rest = container.childCount > 1 ? [container.copy(Fragment.from(container.children.slice(1)))] : [];
  tr.replaceWith(from, to, Fragment.from([parent, ...rest]));
  return { pos: from + 1, tr };
}

/**
 * The keys at the edges of a block that holds paragraphs, such as a quote: they move paragraphs out of it and
 * into it.
 */
export function containerKeys(type: string): { backspace: Command; delete: Command; enter: Command } {
  return {
    backspace(state, dispatch) {
      const $caret = caret(state);
      if (!$caret || $caret.parentOffset > 0) return false;
      const lifted = liftFirst(state, $caret, type);
      if (lifted) {
        lifted.tr.setSelection(TextSelection.create(lifted.tr.doc, lifted.pos));
        dispatch?.(lifted.tr.scrollIntoView());
        return true;
      }
      const { parent, doc } = $caret;
      if (parent.type.name !== 'p') return false;
      const start = $caret.before();
      const container = doc.resolve(start).nodeBefore;
      if (container?.type.name !== type) return false;
      const { tr } = state;
      // Behind the text of the container's last paragraph.
      const end = start - 2;
      // The deleted paragraph lies behind `end`, so `end` still holds for the insertion. With "ab"
      // in the container and "cd" below it, `start` is 6 and `end` is 4, and the caret lands
      // between b and c.
      tr.delete(start, start + parent.nodeSize).insert(end, parent.content);
      dispatch?.(tr.setSelection(TextSelection.create(tr.doc, end)).scrollIntoView());
      return true;
    },
    delete(state, dispatch) {
      const $caret = caret(state);
      if (!$caret?.depth || $caret.parentOffset < $caret.parent.content.size) return false;
      const end = $caret.after();
      const container = $caret.doc.resolve(end).nodeAfter;
      const first = container?.firstChild;
      if (container?.type.name !== type || !first) return false;
      const { tr } = state;
      // A container with one child goes as a whole, so that no empty one is left behind.
      if (container.childCount === 1) tr.delete(end, end + container.nodeSize);
      else tr.delete(end + 1, end + 1 + first.nodeSize);
      tr.insert($caret.pos, first.content);
      dispatch?.(tr.setSelection(TextSelection.create(tr.doc, $caret.pos)).scrollIntoView());
      return true;
    },
    enter(state, dispatch) {
      const $caret = caret(state);
      const depth = $caret?.depth ?? 0;
      const container = $caret && depth > 1 ? $caret.node(depth - 1) : null;
      if (!$caret || container?.type.name !== type || $caret.parent.content.size > 0) return false;
      // An empty line in the middle stays in the container; only the last one leads out of it.
      if ($caret.index(depth - 1) < container.childCount - 1) return false;
      const { tr, schema } = state;
      const end = $caret.after(depth - 1);
      // The empty last line goes on below; without another line the whole block becomes it.
      if (container.childCount === 1) tr.replaceWith($caret.before(depth - 1), end, schema.nodes.p.create());
      else tr.insert(end, schema.nodes.p.create()).delete($caret.before(), $caret.after());
      // Deleting the empty line moves the new paragraph forward by that line's size: with "a" and
      // an empty line in the container, `end` is 7 and the new paragraph starts at 5.
      const line = container.childCount === 1 ? $caret.before(depth - 1) : end - $caret.parent.nodeSize;
      dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(line + 1))).scrollIntoView());
      return true;
    },
  };
}

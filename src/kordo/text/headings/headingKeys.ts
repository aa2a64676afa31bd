import { type Command, TextSelection } from 'prosemirror-state';
import { FoldState } from '../../base/blocks/foldedBlocks';
import { openFoldedAncestors, setHeadingFold } from '../../base/blocks/headingFolds';

/** Enter opens a folded heading that it would write behind, and makes room in front of one. */
export const headingEnter: Command = (state, dispatch, view) => {
  const { $to, empty } = state.selection;
  const heading = $to.parent;
  if (heading.type.name !== 'h') return false;
  const atEnd = $to.parentOffset === heading.content.size;
  const inFront = empty && $to.parentOffset === 0;
  // The heading stays folded when the new line goes above it.
  if (view && atEnd && !inFront && heading.attrs.opened !== FoldState.Open) {
    setHeadingFold(view, $to.before(), FoldState.Open, false);
  }
  if (!inFront) return false;
  dispatch?.(state.tr.insert($to.before(), state.schema.nodes.p.create()).scrollIntoView());
  if (dispatch && view) openFoldedAncestors(view, $to.before());
  return true;
};

/** Backspace in an empty line turns a heading into text, and goes back into a heading above. */
export const headingBackspace: Command = (state, dispatch) => {
  const { selection, schema, tr, doc } = state;
  const { $from, empty } = selection;
  const block = $from.parent;
  if (!empty || !(selection instanceof TextSelection) || !block.isTextblock || block.content.size > 0)
    return false;
  const pos = $from.before();
  if (block.type.name === 'h') {
    dispatch?.(
      tr.setNodeMarkup(pos, schema.nodes.p, { ...block.attrs, blockId: undefined }).scrollIntoView(),
    );
    return true;
  }
  if (doc.resolve(pos).nodeBefore?.type.name !== 'h') return false;
  tr.delete(pos, pos + block.nodeSize);
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, pos - 1)).scrollIntoView());
  return true;
};

/** Delete in an empty line above a heading takes the line away, and leaves the heading one. */
export const headingDelete: Command = (state, dispatch) => {
  const { selection, tr, doc } = state;
  const { $from, empty } = selection;
  if (!empty || $from.parent.type.name !== 'p' || $from.parent.content.size > 0) return false;
  const pos = $from.before();
  if (doc.resolve(pos + 2).nodeAfter?.type.name !== 'h') return false;
  tr.delete(pos, pos + 2);
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, pos + 1)).scrollIntoView());
  return true;
};

/** A key that deletes over the edge of a block opens the fold that hides what is there, and then goes on. */
export const revealBeside =
  (side: -1 | 1): Command =>
  ({ selection, doc }, _dispatch, view) => {
    const $caret = selection instanceof TextSelection ? selection.$cursor : null;
    if (!view || $caret?.depth !== 1 || $caret.pos !== (side < 0 ? $caret.start() : $caret.end()))
      return false;
    const index = $caret.index(0) + side;
    if (index >= 0 && index < doc.childCount) openFoldedAncestors(view, $caret.posAtIndex(index, 0));
    return false;
  };

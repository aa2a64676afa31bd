import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { insertBlock, textBelow } from '../base/blocks/insertBlock';
import { placeBelow } from '../base/writer/placeBelow';

function replaceWithCard(state: EditorState, card: Node): Transaction {
  const { tr } = state;
  const $below = insertBlock(tr, state, card);
  return tr.setSelection(textBelow(tr, $below, !$below.nodeAfter?.isTextblock)).scrollIntoView();
}

/** Puts a card at the caret: before an empty paragraph, which stays, or between the text around the caret. */
export function insertCardAtCaret(state: EditorState, card: Node): Transaction {
  const { $from, empty } = state.selection;
  if (!empty || placeBelow(state) !== undefined || !$from.parent.isTextblock || $from.parent.content.size)
    return replaceWithCard(state, card);
  for (let depth = $from.depth; depth > 0; depth--) {
    const index = $from.index(depth - 1);
    if ($from.node(depth - 1).canReplaceWith(index, index, card.type))
      return state.tr.insert($from.before(depth), card);
  }
  return replaceWithCard(state, card);
}

/** For a card that comes late, when the writer may be elsewhere: below what is selected by then, in nobody's place. */
export function insertCardBelow({ tr, selection: { $to } }: EditorState, card: Node): Transaction {
  return tr.insert($to.depth ? $to.after(1) : $to.pos, card);
}

/** Inserts one of several cards that a command brings, below those before it. The caret stands in an empty line below. */
export function insertCardAtSelection(tr: Transaction, state: EditorState, card: Node): void {
  tr.setSelection(textBelow(tr, insertBlock(tr, state, card), true));
}

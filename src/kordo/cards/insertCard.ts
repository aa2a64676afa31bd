import type { Node } from 'prosemirror-model';
import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { insertBlock } from '../base/blocks/insertBlock';
import { placeBelow } from '../base/blocks/leaveBlock';
import { markerRecord } from '../base/schema/markerGroupFinder';

/** What is typed next goes on in the text below the card, not in its place. */
function replaceWithCard(tr: Transaction, card: Node): Transaction {
  const { pos, nodeAfter } = insertBlock(tr, card);
  if (!nodeAfter?.isTextblock || markerRecord(nodeAfter)) tr.insert(pos, card.type.schema.nodes.p.create());
  return tr.setSelection(TextSelection.create(tr.doc, pos + 1)).scrollIntoView();
}

/** Puts a card at the caret: before an empty paragraph, which stays, or between the text around the caret. */
export function insertCardAtCaret({ tr, selection }: EditorState, card: Node): Transaction {
  const { $from, empty } = selection;
  if (!empty || placeBelow(selection) !== undefined || !$from.parent.isTextblock || $from.parent.content.size)
    return replaceWithCard(tr, card);
  for (let depth = $from.depth; depth > 0; depth--) {
    const index = $from.index(depth - 1);
    if ($from.node(depth - 1).canReplaceWith(index, index, card.type))
      return tr.insert($from.before(depth), card);
  }
  return replaceWithCard(tr, card);
}

/** For a card that comes late, when the writer may be elsewhere: below what is selected by then, in nobody's place. */
export function insertCardBelow({ tr, selection: { $to } }: EditorState, card: Node): Transaction {
  return tr.insert($to.depth ? $to.after(1) : $to.pos, card);
}

/** Inserts one of several cards that a command brings, below those before it. The caret stands in an empty line below. */
export function insertCardAtSelection(tr: Transaction, card: Node): void {
  const { pos } = insertBlock(tr, card);
  tr.insert(pos, card.type.schema.nodes.p.create());
  tr.setSelection(TextSelection.create(tr.doc, pos + 1));
}

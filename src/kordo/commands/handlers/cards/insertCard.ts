import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { mapPosThrough } from '../../../base/utils/docUtils';

/** Splits the text at the selection around the card. What is typed next goes on below it, not in its place. */
function replaceWithCard(tr: Transaction, card: Node): Transaction {
  tr.replaceSelectionWith(card);
  const { selection } = tr;
  if (!(selection instanceof NodeSelection) || selection.node.type !== card.type) return tr;
  const below = selection.to;
  if (!selection.$to.nodeAfter?.isTextblock) tr.insert(below, card.type.schema.nodes.p.create());
  return tr.setSelection(TextSelection.create(tr.doc, below + 1)).scrollIntoView();
}

/** Puts a card at the caret: before an empty paragraph, which stays, or between the text around the caret. */
export function insertCardAtCaret({ tr, selection }: EditorState, card: Node): Transaction {
  const { $from, empty } = selection;
  if (!empty || !$from.parent.isTextblock || $from.parent.content.size) return replaceWithCard(tr, card);
  for (let depth = $from.depth; depth > 0; depth--) {
    const index = $from.index(depth - 1);
    if ($from.node(depth - 1).canReplaceWith(index, index, card.type))
      return tr.insert($from.before(depth), card);
  }
  return replaceWithCard(tr, card);
}

/**
 * Inserts one of several cards that a command brings: all at the place where it found the selection, each
 * followed by an empty paragraph, where the caret then stands.
 */
export function insertCardAtSelection(tr: Transaction, { selection, schema }: EditorState, card: Node): void {
  const atStart = selection.empty && !!selection.$from.nodeBefore;
  if (atStart) tr.insert(mapPosThrough(tr, selection.from, 1).pos, card);
  else tr.replaceSelectionWith(card);
  const place = mapPosThrough(tr, atStart ? selection.from : selection.to, 1).pos;
  tr.insert(place, schema.nodes.p.create());
  tr.setSelection(TextSelection.near(tr.doc.resolve(place + 1)));
}

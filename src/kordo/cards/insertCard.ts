import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { insertBlock, textBelow } from '../base/blocks/insertBlock';
import { hasRole } from '../base/schema/nodeRoles';
import { placeBelow } from '../base/writer/placeBelow';

/** Puts a card in the place of the selection. One writes on below it, and not in the code or table that follows. */
export function replaceWithCard(state: EditorState, card: Node): Transaction {
  const { tr } = state;
  const $below = insertBlock(tr, state, card);
  return tr.setSelection(textBelow(tr, $below, !hasRole($below.nodeAfter, 'line'))).scrollIntoView();
}

/** Puts a card at the caret: before an empty paragraph, which stays, or between the text around the caret. */
export function insertCardAtCaret(state: EditorState, card: Node): Transaction {
  const { $from, empty } = state.selection;
  if (!empty || placeBelow(state) !== undefined || !$from.parent.isTextblock || $from.parent.content.size)
    return replaceWithCard(state, card);
  const takesCard = (depth: number) =>
    $from.node(depth).canReplaceWith($from.index(depth), $from.index(depth), card.type);
  let around = $from.depth - 1;
  while (around > 0 && !takesCard(around)) around--;
  let { depth } = $from;
  while (depth - 1 > around && !$from.index(depth - 1)) depth--;
  const pos = $from.before(depth);
  // What stands above in the same list or box stays above the card.
  const parted = depth - 1 - around;
  const tr = parted ? state.tr.split(pos, parted) : state.tr;
  return tr.insert(pos + parted, card);
}

/** For a card that comes late, when the writer may be elsewhere: below what is selected by then, in nobody's place. */
export function insertCardBelow({ tr, selection: { $to } }: EditorState, card: Node): Transaction {
  return tr.insert($to.depth ? $to.after(1) : $to.pos, card);
}

/** Inserts the cards that a command brings, one below the other. The caret stands in an empty line below them. */
export function insertCardAtSelection(tr: Transaction, state: EditorState, ...cards: Node[]): void {
  let $below: ResolvedPos | undefined;
  for (const card of cards) $below = insertBlock(tr, state, card, $below?.pos);
  if ($below) tr.setSelection(textBelow(tr, $below, true));
}

import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { changedRanges } from '../document/selectionRanges';
import { placeBelow } from './leaveBlock';

/**
 * Puts a block in the place of the selection, between the text around a caret or below the line that ends
 * there, and answers the place behind it.
 */
export function insertBlock(tr: Transaction, block: Node): ResolvedPos {
  const below = placeBelow(tr.selection);
  if (below === undefined) tr.replaceSelectionWith(block, false);
  else tr.insert(below, block);
  let behind = tr.selection.to;
  for (const { from, to } of changedRanges(tr)) {
    tr.doc.nodesBetween(from, to, (node, pos) => {
      if (node === block) behind = pos + node.nodeSize;
      return node !== block && !node.isTextblock;
    });
  }
  return tr.doc.resolve(behind);
}

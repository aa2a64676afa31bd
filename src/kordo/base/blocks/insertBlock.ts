import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { changedRanges } from '../document/selectionRanges';

/**
 * Puts a block in the place of the selection, between the text around a caret or below the line that ends
 * there, and answers the place behind it.
 */
export function insertBlock(tr: Transaction, block: Node): ResolvedPos {
  tr.replaceSelectionWith(block, false);
  let behind = tr.selection.to;
  for (const { from, to } of changedRanges(tr)) {
    tr.doc.nodesBetween(from, to, (node, pos) => {
      if (node === block) behind = pos + node.nodeSize;
      return node !== block && !node.isTextblock;
    });
  }
  return tr.doc.resolve(behind);
}

/*
 * Moves list items, other paragraphs and lines of code in or out by one level. The selection is
 * trimmed and tested first, and without a dispatch that test is the whole answer. Otherwise each
 * range is handed to editInPieces, whose callback looks up what a piece holds and shifts it, and
 * all changes go out in one transaction.
 */
import type { Node } from 'prosemirror-model';
import type { SelectionRange, Transaction } from 'prosemirror-state';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import { isCodeblock, shiftLines } from '../../base/blocks/codeBlocks';
import type { CommandModule } from '../../base/commands/commandModule';
import { editInPieces } from '../../base/commands/editInPieces';
import { mapPosThrough, type ResolvedRange } from '../../base/document/findNodes';
import { trimSelectionRange } from '../../base/document/selectionRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { indent as indentItem, outdent as outdentItem } from '../../base/lists/listItems';
import { paragraphsAndListItems } from '../../base/lists/lists';
import { indent, outdent } from '../../base/lists/paragraphs';

function touchesParagraph({ $from, $to }: SelectionRange): boolean {
  let found = $from.parent.type.name === 'p';
  if (!found) {
    // Once a paragraph is found, the visitor no longer descends, and `||=` keeps the result.
    $from.doc.nodesBetween($from.pos, $to.pos, node => {
      found ||= node.type.name === 'p';
      return !found;
    });
  }
  return found;
}

function codeBlocksIn(doc: Node, { $from, $to }: ResolvedRange): { node: Node; pos: number }[] {
  const blocks: { node: Node; pos: number }[] = [];
  doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
    if (isCodeblock(node)) blocks.push({ node, pos });
    return !node.isTextblock;
  });
  return blocks;
}

/** `indent` and `outdent`: one level for every list item, line of code and other paragraph of the selection. */
export const indentCommand: CommandModule = {
  execCommand({ name, state, dispatch }) {
    const { selection, doc, tr, storedMarks } = state;
    const ranges = selection.ranges.map(trimSelectionRange);
    const canIndent = ranges.some(range => touchesParagraph(range) || codeBlocksIn(doc, range).length > 0);
    if (!dispatch || !canIndent) return canIndent;
    const isOutdent = name === 'outdent';
    // Gathered over all pieces and ranges: one paragraph anywhere makes the analytics label end in
    // 'paragraph'.
    let hasParagraphs = false;
    const shift = (piece: Transaction, part: ResolvedRange) => {
      // The document before this piece's edits. Items and paragraphs are looked up in it, so their
      // positions go through mapPosThrough, as each edit may move those that follow.
      const { doc: before } = piece;
      const { listItems, paragraphs } = paragraphsAndListItems(before, part);
      hasParagraphs ||= paragraphs.length > 0;
      for (const { pos } of listItems)
        (isOutdent ? outdentItem : indentItem)(piece, mapPosThrough(piece, pos));
      for (const { pos } of paragraphs) (isOutdent ? outdent : indent)(piece, mapPosThrough(piece, pos));
      const range = { from: part.$from.pos, to: part.$to.pos };
      // Blocks and range are both given in positions of `before`, so they agree with each other.
      for (const block of codeBlocksIn(before, part)) shiftLines(piece, block, range, isOutdent);
    };
    // Selected cells one by one, from the last.
    for (const { $from, $to } of ranges.sort((a, b) => b.$from.pos - a.$from.pos))
      editInPieces(tr, { from: $from.pos, to: $to.pos }, shift, { joinsLists: true });
    // Steps clear a transaction's stored marks, so these are set again after the edits; otherwise
    // a format chosen for the next typed text would be lost.
    tr.setStoredMarks(storedMarks).setMeta(pluginKeys.selectMenu, { forceCalc: true });
    dispatch(
      addAnalyticsMeta(
        tr,
        'note-format',
        `${isOutdent ? 'outdent' : 'indent'}-${hasParagraphs ? 'paragraph' : 'list'}`,
      ),
    );
    return true;
  },
};

/*
 * Moves the selection's list items, lines of code and other paragraphs one level in or out, all in
 * a single transaction. The targets are gathered from the unchanged document first, then each kind
 * goes to its own helpers. Only the first range of the selection is used, after trimming.
 */
import type { Node } from 'prosemirror-model';
import { addAnalyticsMeta } from '../../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../../base/commands/commandModule';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { paragraphsAndListItems } from '../../../base/lists/listHelpers';
import { indent as indentItem, outdent as outdentItem } from '../../../base/lists/listItemHelpers';
import { indent, outdent } from '../../../base/lists/paragraphHelpers';
import {
  indent as indentCode,
  isCodeblock,
  lineStartsIn,
  outdent as outdentCode,
} from '../../../base/utils/codeBlocks';
import { mapPosThrough, type ResolvedRange } from '../../../base/utils/docUtils';
import { trimSelectionRange } from '../../../base/utils/selectionUtils';
import { touchesParagraph } from './touchesParagraph';

/** Where the lines of code start that a range touches. */
function codeLines(doc: Node, { $from, $to }: ResolvedRange): number[] {
  const starts: number[] = [];
  doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
    if (isCodeblock(node)) starts.push(...lineStartsIn({ node, pos }, $from.pos, $to.pos));
    // Text blocks have no blocks inside, so the walk stops at them.
    return !node.isTextblock;
  });
  return starts;
}

/** `indent` and `outdent`: one level for every list item, line of code and other paragraph of the selection. */
export const indentCommand: CommandModule = {
  execCommand({ name, state, dispatch }) {
    const { selection, doc, tr, storedMarks } = state;
    const range = trimSelectionRange(selection.ranges[0]);
    const code = codeLines(doc, range);
    // A dry run ends here, before any helper touches the transaction.
    if (!dispatch) return code.length > 0 || touchesParagraph(range);
    const { listItems: items, paragraphs } = paragraphsAndListItems(doc, range);
    if (!items.length && !paragraphs.length && !code.length) return false;
    const isOutdent = name === 'outdent';
    // Earlier steps may shift what follows, so each position is mapped through the transaction
    // just before use.
    for (const { pos } of items) (isOutdent ? outdentItem : indentItem)(tr, mapPosThrough(tr, pos));
    for (const { pos } of paragraphs) (isOutdent ? outdent : indent)(tr, mapPosThrough(tr, pos));
    for (const line of code) (isOutdent ? outdentCode : indentCode)(tr, doc.resolve(line));
    // ProseMirror drops stored marks when a step changes the document; putting them back keeps the
    // formatting chosen for the next typed text.
    tr.setStoredMarks(storedMarks).setMeta(pluginKeys.selectMenu, { forceCalc: true });
    dispatch(
      addAnalyticsMeta(
        tr,
        'note-format',
        `${isOutdent ? 'outdent' : 'indent'}-${paragraphs.length ? 'paragraph' : 'list'}`,
      ),
    );
    return true;
  },
};

/*
 * Takes formats off, at a caret by replacing the stored marks and in a selection by clearing its
 * ranges. Each of the two commands refuses the other's case.
 */
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../base/commands/commandModule';
import { isLineHeightMark, takesLineHeight } from '../../base/document/lineHeightMarks';
import { clearAllFormatting } from '../../base/document/resetBlockFormatting';
import { marksInEffect } from './marksInEffect';

/** What is typed next is plain, but for the paragraph's line height. */
export const clearNextInputMarksCommand: CommandModule = {
  execCommand({ state, dispatch }) {
    if (!state.selection.empty) return false;
    // An empty list differs from null here: it keeps typed text from taking up the marks around
    // the caret.
    dispatch?.(state.tr.setStoredMarks(marksInEffect(state).filter(isLineHeightMark)));
    return true;
  },
};

export const removeFormatCommand: CommandModule = {
  execCommand({ state: { selection, doc, schema, tr }, dispatch }) {
    if (selection.empty) return false;
    if (!dispatch) return true;
    for (const { $from, $to } of selection.ranges) {
      doc.nodesBetween($from.pos, $to.pos, (node, pos, parent) => {
        if (!takesLineHeight(node, parent)) return true;
        // The whole block loses `abbr`, even if only part of it is selected. A block at 4 with
        // content of size 6 is cleared from 5 to 11.
        tr.removeMark(pos + 1, pos + 1 + node.content.size, schema.marks.abbr);
        return false;
      });
    }
    for (const { $from, $to } of selection.ranges) clearAllFormatting(tr, $from.pos, $to.pos);
    dispatch(addAnalyticsMeta(tr, 'note-format', 'remove-format'));
    return true;
  },
};

/*
 * Switches the mark that has the command's name. A selection counts as active when all its text
 * has the mark, a caret when the next typed text would get it; what is active is removed, anything
 * else added. The command is refused where no part of the selection allows the mark.
 */
import type { Mark, MarkType } from 'prosemirror-model';
import { type EditorState, TextSelection } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { rangesAllHaveMark } from '../../base/document/findMarks';
import { showsBold } from '../../base/schema/boldMarks';
import { addMarkToSelection, removeMarkFromSelection } from './applyMark';
import { marksInEffect } from './marksInEffect';

function appliesInSelection({ doc, selection }: EditorState, type: MarkType): boolean {
  return selection.ranges.some(({ $from, $to }) => {
    // The walk visits nodes below the document but not the document itself, so a range that starts
    // directly in it asks its type here.
    let applies = $from.depth === 0 && doc.type.allowsMarkType(type);
    doc.nodesBetween($from.pos, $to.pos, node => {
      applies ||= node.inlineContent && node.type.allowsMarkType(type);
      return !applies;
    });
    return applies;
  });
}

function isActive(state: EditorState, type: MarkType): boolean {
  const { empty, ranges } = state.selection;
  // Bold is judged by its look, since a `fontweight` such as 700 shows it without a bold mark.
  const counts = type.name === 'bold' ? showsBold : (mark: Mark) => mark.type === type;
  return empty ? marksInEffect(state).some(counts) : rangesAllHaveMark(ranges, counts);
}

/** `bold` and its siblings: the mark has the command's name. */
export const toggleMarkCommand: CommandModule = {
  execCommand({ name, state, dispatch }) {
    const type = state.schema.marks[name];
    const { selection } = state;
    if (selection.empty && !(selection instanceof TextSelection)) return false;
    if (!appliesInSelection(state, type)) return false;
    if (dispatch) {
      // Both helpers hand back the transaction, so that the weight can be removed in the same one.
      const tr = isActive(state, type)
        ? removeMarkFromSelection(state, type)
        : addMarkToSelection(state, type.create());
      // A weight of the text's own would hold over bold, on or off.
      if (name === 'bold') removeMarkFromSelection({ tr, selection }, state.schema.marks.fontweight);
      dispatch(tr.scrollIntoView());
    }
    return true;
  },
  queryCommandValue: ({ name, state }) => isActive(state, state.schema.marks[name]),
};

/*
 * Inserts check boxes and changes their state. Both commands build one transaction from the
 * selection: a caret means a single insertion, or the whole note when checking, while another
 * selection works on what its first range touches. A check box is an inline node of size 1, and
 * the position arithmetic here depends on that.
 */
import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, TextSelection } from 'prosemirror-state';
import type { CommandModule } from '../../../base/commands/commandModule';
import { findDescendants, findInRange } from '../../../base/utils/docUtils';
import { isLineHeightMark } from '../../../base/utils/lineHeightMarks';
import { marksInEffect } from '../marks/marksInEffect';
import { touchesParagraph } from '../paragraphs/touchesParagraph';

const isTodo = (node: Node | null | undefined) => node?.type.name === 'todo';
const isParagraph = (node: Node) => node.type.name === 'p';

const atCaret = ({ selection }: EditorState) => selection instanceof TextSelection && selection.empty;

/** `inserttodo`: a check box at the caret, or one at the start of every selected paragraph. */
export const insertTodoCommand: CommandModule = {
  execCommand({ value, state, dispatch }) {
    const { selection, schema, tr } = state;
    // Code is text only: a check box there would be gone with the next save.
    if (atCaret(state) && selection.$from.parent.type.name === 'codeblock') return false;
    if (!dispatch) return atCaret(state) || touchesParagraph(selection.ranges[0]);
    const paragraphs = findInRange(selection.ranges[0], isParagraph);
    const { $to } = selection;
    // Explicitly stored marks come first; failing those, the marks in effect count unless the
    // selection ends at the very start of its parent.
    const stored = state.storedMarks ?? ($to.parentOffset ? marksInEffect(state) : []);
    const todo = schema.nodes.todo.create(null, null, stored.filter(isLineHeightMark));

    if (value === 'toggle') {
      // Toggling flips boxes that open a paragraph and adds none. The first child stands at pos +
      // 1.
      for (const { pos, nodeAfter } of paragraphs) {
        const first = nodeAfter?.firstChild;
        if (isTodo(first)) tr.setNodeAttribute(pos + 1, 'checked', !first?.attrs.checked);
      }
    } else if (atCaret(state)) tr.replaceSelectionWith(todo, true);
    else {
      for (const { pos, nodeAfter } of paragraphs) {
        // Earlier insertions and deletions shift later paragraphs. With paragraphs at 0 and 10, a
        // box put into the first moves the second one's start from 11 to 12.
        const start = tr.mapping.map(pos + 1);
        // Paragraphs are handled one by one: a box at the start is removed, text without one gets
        // it, and an empty paragraph is left as it is.
        if (isTodo(nodeAfter?.firstChild)) tr.delete(start, start + 1);
        else if (nodeAfter?.childCount) tr.insert(start, todo).scrollIntoView();
      }
    }
    // Changing the document clears the stored marks, so they are set again for the text typed
    // next.
    dispatch(tr.ensureMarks(stored));
    return true;
  },
  queryCommandValue: ({ state: { selection } }) =>
    selection instanceof NodeSelection && isTodo(selection.node),
};

/** `controltodos`: checks, clears or flips the selected check boxes; at a caret those of the whole note. */
export const controlTodosCommand: CommandModule = {
  execCommand({ value, state, dispatch }) {
    if (!dispatch) return true;
    const { selection, doc, tr } = state;
    const found = atCaret(state) ? findDescendants(doc, isTodo) : findInRange(selection.ranges[0], isTodo);
    for (const { pos, nodeAfter } of found) {
      // 'on' checks and 'off' clears; another value, or none, flips each box by its own state.
      const checked = value === 'on' || (value !== 'off' && !nodeAfter?.attrs.checked);
      if (checked !== nodeAfter?.attrs.checked) tr.setNodeAttribute(pos, 'checked', checked);
    }
    dispatch(tr);
    return true;
  },
};

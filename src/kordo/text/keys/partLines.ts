import { type Command, TextSelection } from 'prosemirror-state';
import { clearBetween, endsLine, partsCells } from '../../base/document/deleteText';
import { isAtStart } from '../../base/document/places';
import { joinAdjacentLists } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';

/**
 * Enter over text of several lines takes it out. What is left of the first and the last stays apart, and in the list or
 * box where it was. False where nothing is left of the last, and within an item: one goes on as at a caret then.
 */
export const partLines: Command = ({ selection, tr }, dispatch) => {
  const { $from, $to } = selection;
  const isText = selection instanceof TextSelection && $from.parent.isTextblock && $to.parent.isTextblock;
  if (!isText || $from.sameParent($to) || endsLine($to) || partsCells($from, $to)) return false;
  if (hasRole($from.node($from.sharedDepth($to.pos)), 'item')) return false;
  clearBetween(tr, $from, $to);
  // The empty line in the place of a done task has nothing that could be done.
  if (isAtStart($from) && !$from.index(-1) && $from.node(-1).attrs.checked)
    tr.setNodeAttribute($from.before(-1), 'checked', false);
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map($to.pos)));
  joinAdjacentLists(tr, tr.selection.$from, -1);
  dispatch?.(tr.scrollIntoView());
  return true;
};

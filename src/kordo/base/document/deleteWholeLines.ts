import { TextSelection, type Transaction } from 'prosemirror-state';
import { hasRole } from '../schema/nodeRoles';
import { isAtStart } from './places';

/**
 * Deletes the lines that are selected with their ends, from the start of one to that of another. The line below stays
 * what it is: joined to the first, it would become an item, a heading or done like that. False for other selections.
 */
export function deleteWholeLines(tr: Transaction): boolean {
  const { selection, doc } = tr;
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || $from.sameParent($to)) return false;
  if (!isAtStart($from) || !isAtStart($to) || !hasRole($from.parent, 'line')) return false;
  const shared = $from.sharedDepth($to.pos);
  const leavesCell = [$from, $to].some($end => {
    for (let depth = $end.depth - 1; depth > shared; depth--)
      if (hasRole($end.node(depth), 'cell')) return true;
    return false;
  });
  if (leavesCell) return false;
  tr.setSelection(TextSelection.create(doc, $to.pos));
  for (let depth = $to.depth; depth > shared + 1; depth--) tr.delete($to.start(depth - 1), $to.before(depth));
  let first = $from.depth;
  while (first > shared + 1 && !$from.index(first - 1)) first--;
  // Level by level, from behind: in one step what follows would join a list or box that the lines end.
  let end = $to.before(shared + 1);
  for (let depth = shared + 1; depth < first; depth++) {
    tr.delete($from.after(depth), end);
    end = $from.end(depth);
  }
  tr.delete($from.before(first), end);
  return true;
}

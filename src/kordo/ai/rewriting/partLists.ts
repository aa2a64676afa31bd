import { Fragment, type Node } from 'prosemirror-model';
import { type Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { clearBetween } from '../../base/document/deleteText';
import { isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import type { Range } from './meantText';

/** Gives some of a list's items a list of their own, and answers where that stands: another kind would go into theirs. */
export function partList(tr: Transaction, { start, end }: Range): Range {
  const $start = tr.doc.resolve(start);
  if (!isList($start.parent)) return { start, end };
  if (end < $start.end()) tr.split(end);
  if (!$start.nodeBefore) return { start: start - 1, end: end + 1 };
  tr.split(start);
  return { start: start + 1, end: end + 3 };
}

/** Parts a list or box from its lines below the selected text: they would go into the first one that is selected. */
export function partBelow(tr: Transaction, { $from, $to }: Selection): number | undefined {
  const depth = $from.sharedDepth($to.pos) + 1;
  if (depth >= $to.depth || $from.node(depth)?.type === $to.node(depth).type) return;
  const end = $to.after(depth + 1);
  if (!hasRole($to.node(depth), 'list', 'box') || end === $to.end(depth)) return;
  tr.split(end);
  // The split leaves a caret of a selection that begins beside a table.
  tr.setSelection(TextSelection.create(tr.doc, $from.pos, $to.pos));
  return end + 1;
}

/** Lists that have come between the halves of another kind's items part their list. */
export function partAround(tr: Transaction, pos: number, lists: readonly Node[]): void {
  const $pos = tr.doc.resolve(pos);
  let { depth } = $pos;
  while (depth && !isList($pos.node(depth))) depth--;
  if (!depth || depth === $pos.depth) return;
  const start = $pos.after(depth + 1);
  if (!tr.doc.nodeAt(start)?.eq(lists[0])) return;
  const place = partList(tr, { start, end: start + Fragment.from(lists).size });
  tr.replaceWith(place.start, place.end, lists);
}

/** Leaves a caret in place of all that is selected above the line at whose start that ends: this one stays apart. */
export function takeAbove(tr: Transaction, { $from, $to }: Selection): undefined {
  clearBetween(tr, $from, $to);
  tr.setSelection(TextSelection.create(tr.doc, $from.pos));
}

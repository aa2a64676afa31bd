import type { ResolvedPos } from 'prosemirror-model';
import { TextSelection, type Transaction } from 'prosemirror-state';
import { joinAdjacentLists, joinListsBelow } from '../lists/lists';
import { hasRole } from '../schema/nodeRoles';
import { isAtEnd, isAtStart } from './places';

/** Takes out what stands between two places in different blocks. What is left of their lines stays apart. */
export function clearBetween(tr: Transaction, $from: ResolvedPos, $to: ResolvedPos): void {
  const shared = $from.sharedDepth($to.pos);
  let end = $to.pos;
  // Level by level, from behind: in one step what follows would join a list or box that the lines end.
  for (let depth = $to.depth; depth > shared; depth--) {
    tr.delete($to.start(depth), end);
    end = $to.before(depth);
  }
  for (let depth = shared + 1; depth <= $from.depth; depth++) {
    tr.delete($from.after(depth), end);
    end = $from.end(depth);
  }
  tr.delete($from.pos, end);
}

/** The line at the place is empty, and so is what it leaves empty around it. */
function deleteEmptiedLine(tr: Transaction, $line: ResolvedPos, shared: number): void {
  let { depth } = $line;
  while (depth > shared + 1 && !$line.index(depth - 1)) depth--;
  const pos = $line.before(depth);
  tr.delete(pos, pos + tr.doc.nodeAt(pos)!.nodeSize);
}

/** Of a line that other blocks have parted nothing may be left: it goes, with the item, list or box that had no other. */
export function removeEmptiedLine(tr: Transaction, pos: number): void {
  const $pos = tr.doc.resolve(pos);
  if (!hasRole($pos.parent, 'line') || $pos.parent.childCount) return;
  let { depth } = $pos;
  while (
    depth > 1 &&
    $pos.node(depth - 1).childCount === 1 &&
    hasRole($pos.node(depth - 1), 'item', 'list', 'box')
  )
    depth--;
  if ($pos.node(depth - 1).childCount > 1) tr.delete($pos.before(depth), $pos.after(depth));
}

/** The line at the second place goes on behind the first. Lines below it stay in their box. */
function joinLines(tr: Transaction, from: number, to: number): void {
  const $to = tr.doc.resolve(to);
  const isParted = hasRole($to.node(-1), 'box') && $to.node(-1).childCount > 1 && from < $to.start(-1);
  if (isParted) tr.split($to.after());
  tr.delete(from, to);
}

/** Whether one of the places is in a cell in which the other isn't. */
export function partsCells($from: ResolvedPos, $to: ResolvedPos): boolean {
  const shared = $from.sharedDepth($to.pos);
  return [$from, $to].some($end => {
    for (let depth = $end.depth; depth > shared; depth--) if (hasRole($end.node(depth), 'cell')) return true;
    return false;
  });
}

/** Whether nothing is left of the line in which a selection ends. A line at whose start it ends isn't meant at all. */
export const endsLine = ($to: ResolvedPos): boolean => isAtEnd($to) && !isAtStart($to);

/**
 * Deletes text that is selected over several blocks. A first line that goes whole leaves the last what it is: joined to
 * the first, it would become an item, a heading or done like that. Else the first goes on with what is left of the last,
 * but code and text don't mix. Where nothing is left, an empty line stays to write in. False for other selections.
 */
export function deleteText(tr: Transaction): boolean {
  const { selection } = tr;
  const { $from, $to } = selection;
  const [isFirst, isLast] = [$from, $to].map(({ parent }) => parent.isTextblock);
  if (!(selection instanceof TextSelection) || $from.sameParent($to) || !(isFirst || isLast)) return false;
  if (partsCells($from, $to)) return false;

  const steps = tr.steps.length;
  clearBetween(tr, $from, $to);
  const isWhole = isLast && (!isFirst || (isAtStart($from) && !endsLine($to)));
  if (isWhole && isFirst) deleteEmptiedLine(tr, $from, $from.sharedDepth($to.pos));
  const next = tr.mapping.slice(steps).map($to.pos);
  const isMixed = hasRole($from.parent, 'code') !== hasRole($to.parent, 'code');
  if (!isWhole && isLast && (!isMixed || endsLine($to))) joinLines(tr, $from.pos, next);
  tr.setSelection(TextSelection.create(tr.doc, isWhole ? next : $from.pos));
  joinAdjacentLists(tr, tr.selection.$from, -1);
  joinListsBelow(tr);
  return true;
}

/** Deletes any selection: text as above, blocks and cells as the framework does. */
export function removeSelected(tr: Transaction): void {
  if (!deleteText(tr)) tr.deleteSelection();
}

import type { ResolvedPos } from 'prosemirror-model';
import { type EditorState, SelectionRange, type Transaction } from 'prosemirror-state';

/** A start at the very end of its block moves behind the blocks that close there. */
function trimStart($start: ResolvedPos): ResolvedPos {
  let $pos = $start;
  while (!$pos.nodeAfter && $pos.depth > 0) {
    let depth = $pos.depth;
    while (depth > 1 && $pos.end(depth - 1) === $pos.end(depth) + 1) depth--;
    $pos = $pos.doc.resolve($pos.after(depth));
  }
  return $pos;
}

/** An end at the very start of its block moves to the end of what stands before. */
function trimEnd($end: ResolvedPos): ResolvedPos {
  let $pos = $end;
  while ($pos.parentOffset === 0 && $pos.pos > 0) {
    let depth = $pos.depth;
    while (depth > 1 && $pos.index(depth - 1) === 0) depth--;
    const before = $pos.index(depth - 1) === 0 ? $pos.before() : $pos.before(depth);
    $pos = $pos.doc.resolve(Math.max(0, before - 1));
  }
  return $pos;
}

/**
 * The range without the blocks that it only touches: a selection that ends at offset 0 of a
 * paragraph doesn't mean that paragraph.
 */
export function trimSelectionRange(range: SelectionRange): SelectionRange {
  const { $from, $to } = range;
  if ($from.pos === $to.pos) return range;
  const $start = trimStart($from);
  const $end = trimEnd($to);
  return new SelectionRange($start.min($end), $start.max($end));
}

export interface ChangeRange {
  from: number;
  to: number;
}

/** All that the steps replaced, and what lies between. */
export function changedSpan({ mapping }: Transaction): ChangeRange | undefined {
  let span: ChangeRange | undefined;
  for (const map of mapping.maps) {
    if (span) span = { from: map.map(span.from, -1), to: map.map(span.to, 1) };
    map.forEach((_start, _end, from, to) => {
      span = { from: Math.min(span?.from ?? from, from), to: Math.max(span?.to ?? to, to) };
    });
  }
  return span;
}

/** More steps than that change most of a long note: to follow each through all others would take seconds. */
const manySteps = 200;

/**
 * What each step replaced, in order and unmerged, as ranges of the transaction's final document; of very many
 * steps the one range that holds them all.
 */
export function changedRanges(transaction: Transaction): ChangeRange[] {
  const ranges: ChangeRange[] = [];
  const { mapping } = transaction;
  if (mapping.maps.length > manySteps) return [changedSpan(transaction)].filter(span => !!span);
  mapping.maps.forEach((map, step) => {
    const rest = mapping.slice(step);
    map.forEach((start, end) => {
      ranges.push({ from: rest.map(start, -1), to: rest.map(end, 1) });
    });
  });
  return ranges;
}

/** Whether the selection has gone elsewhere: a change of the note above it only pushes it along. */
export const hasLeft = (tr: Transaction, before: EditorState, after: EditorState): boolean =>
  !before.selection.map(tr.doc, tr.mapping).eq(after.selection);

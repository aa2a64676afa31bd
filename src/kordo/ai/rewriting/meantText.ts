import type { Node, ResolvedPos } from 'prosemirror-model';
import { Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { partsCells } from '../../base/document/deleteText';
import { isAtEnd, isAtStart } from '../../base/document/places';
import { isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findAnyTable, findCellOf, findSmartTable } from '../../base/tables/tableFinders';

export interface Range {
  start: number;
  end: number;
}

/** A triple click selects the whole cell, and means its text. */
function textOfCell(selection: Selection): Selection {
  const { $from, $to, ranges } = selection;
  if (!(selection instanceof CellSelection) || ranges.length > 1 || findSmartTable($from)) return selection;
  const text = TextSelection.between($from, $to);
  const isInCell = text instanceof TextSelection && text.from > $from.pos && text.to < $to.pos;
  return isInCell ? text : selection;
}

/** A selection that goes down to the start of a line means nothing of that. */
export function beforeNextLine(selection: Selection): Selection {
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || !isAtStart($to) || $from.sameParent($to)) return selection;
  const last = Selection.findFrom($to.doc.resolve($to.before()), -1, true);
  if (!last || last.head < $from.pos || partsCells($from, last.$head)) return selection;
  return beforeNextLine(TextSelection.create($to.doc, $from.pos, last.head));
}

/** Nor does one that begins at a line's end mean that line: the answer would run into its last word. */
function belowLineEnd(selection: Selection): Selection {
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || !isAtEnd($from) || $from.sameParent($to)) return selection;
  const first = Selection.findFrom($from.doc.resolve($from.after()), 1, true);
  if (!first || first.head > $to.pos || partsCells(first.$head, $to)) return selection;
  return belowLineEnd(TextSelection.create($from.doc, first.head, $to.pos));
}

/** An answer has no blanks at its ends: those that part the selected words from others in their line stay. */
function betweenBlanks(selection: Selection): Selection {
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection)) return selection;
  const first = isAtStart($from) ? '' : ($from.nodeAfter?.text ?? '');
  const last = isAtEnd($to) ? '' : ($to.nodeBefore?.text ?? '');
  const from = $from.pos + first.length - first.trimStart().length;
  const to = $to.pos - last.length + last.trimEnd().length;
  return from < to ? TextSelection.create($from.doc, from, to) : selection;
}

/** Nor is there a task without words: its box goes with them. */
function withBox(selection: Selection): Selection {
  const { $from, $to } = selection;
  const isWhole = $from.parentOffset === 1 && $to.pos >= $from.end() && $to.pos > $from.pos;
  if (!isWhole || $from.nodeBefore?.type.name !== 'todo') return selection;
  return TextSelection.create($from.doc, $from.pos - 1, $to.pos);
}

/** What somebody means by a selection who wants an answer in its place. */
export const meantText = (selection: Selection): Selection =>
  withBox(betweenBlanks(belowLineEnd(beforeNextLine(textOfCell(selection)))));

/** The blocks that are selected from the first one's start to the last one's end, with the list that holds no more. */
export function wholeBlocks({ $from, $to, from, to }: Selection): Range | null {
  const range = $from.blockRange($to);
  if (!range) return null;
  let { depth, start, end } = range;
  if (from - start !== $from.depth - depth || end - to !== $to.depth - depth) return null;
  for (; depth && !$from.node(depth).type.spec.isolating; depth--) {
    if (start !== $from.start(depth) || end !== $from.end(depth)) break;
    start--;
    end++;
  }
  // A box holds lines only.
  return hasRole($from.node(depth), 'box') ? null : { start, end };
}

/** A whole list within a list. */
export function isInnerList(doc: Node, { start, end }: Range): boolean {
  const { parent, nodeAfter } = doc.resolve(start);
  return isList(parent) && isList(nodeAfter) && start + nodeAfter.nodeSize === end;
}

/** Whether it goes down to the start of a line that isn't meant. */
export const endsAbove = ({ $from, $to }: Selection): boolean => !$from.sameParent($to) && isAtStart($to);

/** The place before all that begins there. */
export function aboveStart($pos: ResolvedPos): ResolvedPos {
  return $pos.depth && !$pos.parentOffset ? aboveStart($pos.doc.resolve($pos.before())) : $pos;
}

/** Below a table whose selected cells are no place for an answer: several, or one of numbers, dates and the like. */
export function belowCells(selection: Selection): number | undefined {
  const { $to } = selection;
  const smart = findSmartTable($to);
  const cell = smart && findCellOf(smart, $to);
  const isOfValues = !!cell && typeInfoOf(cell.node).type !== 'text';
  const table = isOfValues ? smart : selection instanceof CellSelection && findAnyTable($to);
  return table ? table.pos + table.node.nodeSize : undefined;
}

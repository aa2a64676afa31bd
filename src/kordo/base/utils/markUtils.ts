/*
 * Answers questions about marks: how far one reaches around a position, and whether the text of
 * several ranges agrees on a mark or its attribute. The range functions gather the text nodes
 * through one helper, then compare their mark sets. Without text they report no agreement: null or
 * false.
 */
import type { Mark, MarkType, Node, ResolvedPos } from 'prosemirror-model';
import { findInRange, type ResolvedRange } from './docUtils';

export function markAttrInSet(marks: Mark | readonly Mark[], type: MarkType, name: string): any {
  const list: readonly Mark[] = Array.isArray(marks) ? marks : [marks];
  return type.isInSet(list)?.attrs[name];
}

export interface MarkExtent {
  from: number;
  to: number;
  mark: Mark;
}

/** The run of neighbours around the position that carry the same mark: a whole link, say. */
export function markExtentAt($pos: ResolvedPos | null | undefined, type: MarkType): MarkExtent | null {
  const parent = $pos?.parent;
  if (!$pos || !parent?.childCount) return null;
  // At the end of the parent the index equals childCount, so the last child is taken; between two
  // children it is the one after the position.
  const index = Math.min($pos.index(), parent.childCount - 1);
  const mark = type.isInSet(parent.child(index).marks);
  if (!mark) return null;
  // Attributes are compared too, so a neighbouring link to another address ends the run.
  const carries = (at: number) => mark.isInSet(parent.child(at).marks);
  let first = index;
  while (first > 0 && carries(first - 1)) first--;
  let last = index;
  while (last < parent.childCount - 1 && carries(last + 1)) last++;
  // With children "ab", linked "cd" and linked bold "ef", a position inside "cd" gives first 1 and
  // last 2: the run spans offsets 2 to 6 in the parent.
  return { from: $pos.posAtIndex(first), to: $pos.posAtIndex(last + 1), mark };
}

function textNodes(ranges: readonly ResolvedRange[]): Node[] {
  const nodes: Node[] = [];
  for (const range of ranges) {
    findInRange(range, node => {
      if (node.isText) nodes.push(node);
      return false;
    });
  }
  return nodes;
}

/** The attribute that all text in the ranges shares: null when it differs, or without text. */
export function commonMarkAttr(ranges: readonly ResolvedRange[], type: MarkType, name: string): any {
  const nodes = textNodes(ranges);
  if (nodes.length === 0) return null;
  const value = markAttrInSet(nodes[0].marks, type, name);
  const differs = (node: Node) => {
    const other = markAttrInSet(node.marks, type, name);
    // Falsy values count as equal, so text without the mark (undefined) doesn't differ from a mark
    // whose attribute is null.
    return other !== value && (!!other || !!value);
  };
  return nodes.some(differs) ? null : value;
}

export function rangesAllHaveMark(ranges: readonly ResolvedRange[], type: MarkType): boolean {
  const nodes = textNodes(ranges);
  return nodes.length > 0 && nodes.every(node => type.isInSet(node.marks));
}

/** Whether all text in the ranges carries the same marks. */
export function rangesShareMarks(ranges: readonly ResolvedRange[]): boolean {
  const nodes = textNodes(ranges);
  const marks = nodes[0]?.marks;
  return (
    nodes.length > 0 &&
    nodes.every(node => node.marks.length === marks.length && marks.every(mark => mark.isInSet(node.marks)))
  );
}

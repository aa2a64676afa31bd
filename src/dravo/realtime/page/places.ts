/*
 * Translates between DOM points and indexes into a list of units, in both directions; the binary
 * search in indexAt needs the units in document order.
 */
import { isTextNode } from '../../base/dom/nodeKinds';
import type { RangePoint } from '../../base/range/rangePoints';
import { behind, type PageUnit } from './readPage';

function pointOf({ node, offset }: Pick<PageUnit, 'node' | 'offset'>): RangePoint | undefined {
  if (!node?.parentNode) return;
  // The text may have become shorter since it was read, and comparePoint throws for an offset
  // beyond its end.
  if (typeof offset === 'number')
    return { container: node, offset: isTextNode(node) ? Math.min(offset, node.length) : offset };
  const index = Array.prototype.indexOf.call(node.parentNode.childNodes, node);
  return { container: node.parentNode, offset: index + Number(offset === 'after') };
}

/** How many of the units begin before the point. */
export function indexAt(units: readonly PageUnit[], { container, offset }: RangePoint): number {
  const range = document.createRange();
  range.setStart(container, offset);
  let [low, high] = [0, units.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    let start: RangePoint | undefined;
    // A unit without a place in the page is judged by the next one that has a place.
    for (let i = middle; i < units.length && !start; i++) start = pointOf(units[i]);
    if (start && range.comparePoint(start.container, start.offset) < 0) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The point before a unit; within a line, it belongs to the letter before. */
export function pointAt(units: readonly PageUnit[], index: number): RangePoint | undefined {
  const [before, unit] = [units[index - 1], units[index]];
  // Behind a one-unit letter at offset 4 this gives offset 5 in the same text, even if the next
  // unit begins in another node.
  const isInText = before?.kind === 'letter' || (before?.kind === 'object' && unit?.kind !== 'letter');
  return (isInText ? pointOf(behind(before)) : undefined) ?? (unit && pointOf(unit));
}

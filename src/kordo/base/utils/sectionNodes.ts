import type { Node, ResolvedPos } from 'prosemirror-model';
import { findInRange, isInGroup, type ResolvedRange } from './docUtils';

const isSection = (node: Node) => isInGroup(node, 'section');

/** The positions before the blocks that a range touches: the innermost around its start, then those inside. */
export function sectionNodesInRange(range: ResolvedRange): ResolvedPos[] {
  return findInRange(range, isSection);
}

/** The same among the blocks that stand directly in the document. */
export function topLevelSectionNodesInRange({ $from, $to }: ResolvedRange): ResolvedPos[] {
  const { doc } = $from;
  const found: ResolvedPos[] = [];
  let pos = $from.depth ? $from.before(1) : $from.pos;
  for (let index = $from.index(0); index < doc.childCount; index++) {
    if (pos >= $to.pos && pos >= $from.pos) break;
    const block = doc.child(index);
    if (isSection(block)) found.push(doc.resolve(pos));
    pos += block.nodeSize;
  }
  return found;
}

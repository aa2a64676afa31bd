import type { Node, ResolvedPos } from 'prosemirror-model';
import { findInRange, isInGroup, type ResolvedRange } from './findNodes';

const isSection = (node: Node) => isInGroup(node, 'section');

/** The positions before the blocks that a range touches: the innermost around its start, then those inside. */
export function sectionNodesInRange(range: ResolvedRange): ResolvedPos[] {
  return findInRange(range, isSection);
}

export interface PlacedBlock {
  node: Node;
  pos: number;
}

/** The blocks directly in the document that a range touches, one after another. */
export function* topLevelBlocksInRange({ $from, $to }: ResolvedRange): Generator<PlacedBlock> {
  const { doc } = $from;
  let pos = $from.depth ? $from.before(1) : $from.pos;
  for (let index = $from.index(0); index < doc.childCount; index++) {
    if (pos >= $to.pos && pos >= $from.pos) return;
    const node = doc.child(index);
    if (isSection(node)) yield { node, pos };
    pos += node.nodeSize;
  }
}

export function topLevelSectionNodesInRange(range: ResolvedRange): ResolvedPos[] {
  return Array.from(topLevelBlocksInRange(range), ({ pos }) => range.$from.doc.resolve(pos));
}

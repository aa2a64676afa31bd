import type { Node } from 'prosemirror-model';
import { matchesIn, type TermMatcher } from '../../common/search/searchTermMatcher';
import { codeText } from '../base/blocks/codeBlocks';

export interface TextBlock {
  node: Node;
  pos: number;
  /** What is no text keeps its room in it, so that an offset is a place in the document. */
  text: string;
}

export interface Match {
  from: number;
  to: number;
  block: TextBlock;
}

/** A document never changes, and a find bar searches the same one at every letter. */
const known = new WeakMap<Node, TextBlock[]>();

export function textBlocksOf(doc: Node): readonly TextBlock[] {
  let blocks = known.get(doc);
  if (!blocks) {
    const found: TextBlock[] = [];
    doc.descendants((node, pos) => {
      if (node.isTextblock) found.push({ node, pos, text: codeText(node) });
      return !node.isTextblock;
    });
    blocks = found;
    known.set(doc, blocks);
  }
  return blocks;
}

/** Every occurrence of a term, in order; each text block is searched alone. */
export function findMatches(doc: Node, matcher: TermMatcher): Match[] {
  const matches: Match[] = [];
  for (const block of textBlocksOf(doc)) {
    for (const [start, end] of matchesIn(matcher, block.text)) {
      if (start < end) matches.push({ from: block.pos + 1 + start, to: block.pos + 1 + end, block });
    }
  }
  return matches;
}

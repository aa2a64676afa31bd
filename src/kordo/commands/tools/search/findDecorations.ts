/*
 * Turns a search term into decorations for the whole document. Each text block is searched as
 * plain text, the offsets found are turned into document positions, and those become inline
 * decorations. The collected list goes through `decorateBlocks` at the end.
 */
import type { Node } from 'prosemirror-model';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { matchesIn, plainTermMatcher } from '../../../../common/search/searchTermMatcher';
import { decorateBlocks } from '../../../base/utils/decorateBlocks';

/** Marks every occurrence of a term. A block of foreign markup marks them itself, told the term. */
export function buildFindDecorations(
  doc: Node,
  _schema: unknown,
  { term }: { term?: string | null },
): DecorationSet {
  if (!term) return DecorationSet.empty;
  const matcher = plainTermMatcher(term);
  const decorations: Decoration[] = [];
  doc.descendants((node, pos) => {
    if (node.type.name === 'foreigncontent') {
      // The attributes are empty, so nothing is painted here; the term travels in the decoration's
      // spec.
      decorations.push(Decoration.node(pos, pos + node.nodeSize, {}, { term }));
    }
    if (!node.isTextblock) return true;
    for (const [start, end] of matchesIn(matcher, node.textContent)) {
      decorations.push(...inText(node, pos + 1, start, end));
    }
    // The inline content has been dealt with as one text, so the walk does not go down into it.
    return false;
  });
  return decorateBlocks(doc, decorations);
}

/** Offsets count text only, positions also what stands between it: chips, check boxes. */
export function textPosition(block: Node, offset: number, isEnd: boolean): number {
  let rest = offset;
  let pos = 0;
  for (const child of block.children) {
    const length = child.text?.length ?? 0;
    // At a border between children a start leans forward and an end stays back. With "ab", a chip
    // of size 1 and "cd", offset 2 gives 3 as a start and 2 as an end, so a match does not take in
    // a chip at its edge.
    if (child.isText && (isEnd ? rest <= length : rest < length)) return pos + rest;
    rest -= length;
    pos += child.nodeSize;
  }
  return pos;
}

function inText(block: Node, contentStart: number, start: number, end: number): Decoration[] {
  const from = contentStart + textPosition(block, start, false);
  const to = contentStart + textPosition(block, end, true);
  return from < to ? [Decoration.inline(from, to, { class: 'accentuate' })] : [];
}

/*
 * Turns a term into a decoration set: inline marks for text matches, and for each foreigncontent
 * node a decoration whose spec carries the term. An empty term gives the empty set.
 */
import type { Node } from 'prosemirror-model';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { plainTermMatcher } from '../../common/search/searchTermMatcher';
import { findDescendants } from '../base/document/findNodes';
import { decorateBlocks } from './decorateBlocks';
import { findMatches } from './findMatches';

/** Marks every occurrence of a term. A block of foreign markup marks them itself, told the term. */
export function buildFindDecorations(
  doc: Node,
  _schema: unknown,
  { term }: { term?: string | null },
): DecorationSet {
  if (!term) return DecorationSet.empty;
  const marks = findMatches(doc, plainTermMatcher(term)).map(({ from, to }) =>
    Decoration.inline(from, to, { class: 'accentuate' }),
  );
  // A node decoration must cover its node exactly, so this span fits only a node of size 1.
  const foreign = findDescendants(doc, node => node.type.name === 'foreigncontent').map(({ pos }) =>
    Decoration.node(pos, pos + 1, {}, { term }),
  );
  return decorateBlocks(
    doc,
    [...marks, ...foreign].sort((a, b) => a.from - b.from),
  );
}

import type { Node } from 'prosemirror-model';
import { Decoration, type DecorationSet } from 'prosemirror-view';
import { plainTermMatcher } from '../../common/search/searchTermMatcher';
import { isCodeblock } from '../base/blocks/codeBlocks';
import { editorStore } from '../base/store/editorStore';
import { decorateBlocks } from './decorateBlocks';
import { findMatches, type Match } from './findMatches';

/** The `source` of the changes that the search-and-replace dialog makes: it counts its matches itself. */
export const searchAndReplaceSource = 'searchAndReplace';

export interface SearchHighlights {
  decorations: DecorationSet;
  matchesCount: number;
  /** The decoration of the current match. */
  focusedHighlight: Decoration | null;
}

interface SearchRequest {
  doc: Node;
  searchQuery: string;
  caseSensitive: boolean;
}

export const searchMatches = ({ doc, searchQuery, caseSensitive }: SearchRequest): Match[] =>
  searchQuery ? findMatches(doc, plainTermMatcher(searchQuery, caseSensitive)) : [];

function highlight({ from, to, block: { node, pos } }: Match, focus: boolean): Decoration {
  if (!isCodeblock(node))
    return Decoration.inline(from, to, { class: `search-match${focus ? ' current-match' : ''}` }, { focus });
  const spec = { name: 'highlight', from: from - pos - 1, to: to - pos - 1, type: 'block', focus };
  return Decoration.node(pos, pos + node.nodeSize, {}, spec);
}

/** More than that at once is felt at each key: of very many, those around the current one are marked. */
export const mostHighlights = 400;

/** Marks what the search-and-replace dialog looks for. */
export function computeSearchHighlights(
  request: SearchRequest,
  matches: readonly Match[] = searchMatches(request),
): SearchHighlights {
  const { focusedIndex } = editorStore.getState().searchAndReplaceDialog;
  const first = Math.max(0, Math.min(focusedIndex - mostHighlights / 2, matches.length - mostHighlights));
  const decorations = matches
    .slice(first, first + mostHighlights)
    .map((match, index) => highlight(match, first + index === focusedIndex));
  return {
    decorations: decorateBlocks(request.doc, [...decorations]),
    matchesCount: matches.length,
    focusedHighlight: decorations[focusedIndex - first] ?? null,
  };
}

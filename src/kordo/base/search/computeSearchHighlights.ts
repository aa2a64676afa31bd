import type { Node } from 'prosemirror-model';
import { Decoration, type DecorationSet } from 'prosemirror-view';
import { editorStore } from '../store/editorStore';
import { codeText, isCodeblock } from '../utils/codeBlocks';
import { decorateBlocks } from '../utils/decorateBlocks';
import { escapeRegExp } from '../utils/textCodecUtils';

/** The `source` of the changes that the search-and-replace dialog makes: it counts its matches itself. */
export const searchAndReplaceSource = 'searchAndReplace';

export interface SearchMatch {
  from: number;
  to: number;
  /** The code block that it stands in. */
  code?: { pos: number; size: number };
}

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

/** Every occurrence of a text, in order; each text block is searched alone. */
export function searchMatches({ doc, searchQuery, caseSensitive }: SearchRequest): SearchMatch[] {
  const matches: SearchMatch[] = [];
  if (!searchQuery) return matches;
  const pattern = new RegExp(escapeRegExp(searchQuery), caseSensitive ? 'g' : 'gi');
  doc.descendants((block, pos) => {
    if (!block.isTextblock) return true;
    const code = isCodeblock(block) ? { pos, size: block.nodeSize } : undefined;
    // What is no text keeps its room, so that an offset is a place in the document.
    for (const { index, 0: found } of codeText(block).matchAll(pattern)) {
      matches.push({ from: pos + 1 + index, to: pos + 1 + index + found.length, code });
    }
    return false;
  });
  return matches;
}

function highlight({ from, to, code }: SearchMatch, focus: boolean): Decoration {
  if (!code) return Decoration.inline(from, to, { class: `search-match${focus ? ' current-match' : ''}` });
  const { pos, size } = code;
  const spec = { name: 'highlight', from: from - pos - 1, to: to - pos - 1, type: 'block', focus };
  return Decoration.node(pos, pos + size, {}, spec);
}

/** More than that at once is felt at each key: of very many, those around the current one are marked. */
const most = 400;

/** Marks what the search-and-replace dialog looks for. */
export function computeSearchHighlights(
  request: SearchRequest,
  matches: readonly SearchMatch[] = searchMatches(request),
): SearchHighlights {
  const { focusedIndex } = editorStore.getState().searchAndReplaceDialog;
  const first = Math.max(0, Math.min(focusedIndex - most / 2, matches.length - most));
  const decorations = matches
    .slice(first, first + most)
    .map((match, index) => highlight(match, first + index === focusedIndex));
  return {
    decorations: decorateBlocks(request.doc, [...decorations]),
    matchesCount: matches.length,
    focusedHighlight: decorations[focusedIndex - first] ?? null,
  };
}

import type { Node } from 'prosemirror-model';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { editorStore } from '../store/editorStore';
import { codeText, isCodeblock } from '../utils/codeBlocks';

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

const classes = (focus: boolean) => `search-match${focus ? ' current-match' : ''}`;

/** Marks every occurrence of a text; each text block is searched alone. */
export function computeSearchHighlights({
  doc,
  searchQuery,
  caseSensitive,
}: SearchRequest): SearchHighlights {
  const decorations: Decoration[] = [];
  if (!searchQuery) return { decorations: DecorationSet.empty, matchesCount: 0, focusedHighlight: null };
  const pattern = new RegExp(searchQuery.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), caseSensitive ? 'g' : 'gi');
  const { focusedIndex } = editorStore.getState().searchAndReplaceDialog;
  doc.descendants((block, pos) => {
    if (!block.isTextblock) return true;
    // What is no text keeps its room, so that an offset is a place in the document.
    for (const { index, 0: found } of codeText(block).matchAll(pattern)) {
      const focus = decorations.length === focusedIndex;
      const to = index + found.length;
      decorations.push(
        isCodeblock(block)
          ? Decoration.node(
              pos,
              pos + block.nodeSize,
              {},
              { name: 'highlight', from: index, to, type: 'block', focus },
            )
          : Decoration.inline(pos + 1 + index, pos + 1 + to, { class: classes(focus) }),
      );
    }
    return false;
  });
  const focusedHighlight = decorations[focusedIndex] ?? null;
  const matchesCount = decorations.length;
  return { decorations: DecorationSet.create(doc, decorations), matchesCount, focusedHighlight };
}

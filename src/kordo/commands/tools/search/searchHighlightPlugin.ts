import { Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { pluginKeys } from '../../../base/editor/pluginKeys';

/** What the `search` command found: each pair counts from the place before its text block. */
export interface SearchHighlights {
  highlights: readonly [from: number, to: number][];
}

/** Paints the matches of the host's find bar; they move with the text, and go with the next search. */
export function searchHighlightPlugin(): Plugin<DecorationSet> {
  return new Plugin<DecorationSet>({
    key: pluginKeys.search,
    state: {
      init: () => DecorationSet.empty,
      apply(tr, marked) {
        const meta: SearchHighlights | undefined = tr.getMeta(pluginKeys.search);
        if (!meta) return tr.docChanged ? marked.map(tr.mapping, tr.doc) : marked;
        return DecorationSet.create(
          tr.doc,
          meta.highlights.map(([from, to]) => Decoration.inline(from + 1, to + 1, { class: 'search-match' })),
        );
      },
    },
    props: { decorations: state => pluginKeys.search.getState(state) },
  });
}

import { Plugin } from 'prosemirror-state';
import { DecorationSet } from 'prosemirror-view';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { setSearchAndReplaceDialog } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { computeSearchHighlights, searchAndReplaceSource } from '../computeSearchHighlights';

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    searchHighlight: DecorationSet;
  }
}

const key = pluginKeys.searchHighlight;

/** Shows the matches of the search-and-replace dialog, and counts them again when the note changes. */
export const searchHighlightPlugin = (): Plugin<DecorationSet> =>
  new Plugin<DecorationSet>({
    key,
    state: {
      init: () => DecorationSet.empty,
      apply(tr, shown) {
        const given: DecorationSet | null | undefined = tr.getMeta(key);
        if (given !== undefined) return given || DecorationSet.empty;
        return shown === DecorationSet.empty ? shown : shown.map(tr.mapping, tr.doc);
      },
    },
    props: { decorations: state => key.getState(state) },
    appendTransaction(transactions, _, { doc, tr }) {
      const { search, caseSensitive } = editorStore.getState().searchAndReplaceDialog;
      if (!search || !transactions.some(({ docChanged }) => docChanged)) return null;
      if (transactions.some(made => made.getMeta('source') === searchAndReplaceSource)) return null;
      const { decorations, matchesCount } = computeSearchHighlights({
        doc,
        searchQuery: search,
        caseSensitive,
      });
      dispatchToStore(setSearchAndReplaceDialog({ matchesCount }));
      return tr.setMeta(key, decorations);
    },
  });

import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import { DecorationSet } from 'prosemirror-view';
import { placeInChangedLine } from '../../base/document/keptRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { setSearchAndReplaceDialog } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { computeSearchHighlights, searchAndReplaceSource, searchMatches } from '../computeSearchHighlights';

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    searchHighlight: DecorationSet;
  }
}

const key = pluginKeys.searchHighlight;

/** Where the current match starts after a change: the next click replaces what is shown, whatever came above it. */
function currentPlace(before: EditorState, changes: readonly Transaction[]): number | undefined {
  const [current] = key.getState(before)?.find(undefined, undefined, ({ focus }) => focus) ?? [];
  if (!current) return undefined;
  const { type, from } = current.spec;
  const start = type === 'block' ? current.from + 1 + from : current.from;
  return changes.reduce((pos, tr) => placeInChangedLine(tr, pos) ?? tr.mapping.map(pos), start);
}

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
    appendTransaction(transactions, before, { doc, tr }) {
      const { search, caseSensitive } = editorStore.getState().searchAndReplaceDialog;
      if (!search || !transactions.some(({ docChanged }) => docChanged)) return null;
      if (transactions.some(made => made.getMeta('source') === searchAndReplaceSource)) return null;
      const request = { doc, searchQuery: search, caseSensitive };
      const matches = searchMatches(request);
      const place = currentPlace(before, transactions);
      const index = matches.findIndex(({ from }) => from >= (place ?? 0));
      const focused = place !== undefined && { focusedIndex: Math.max(index, 0) };
      dispatchToStore(setSearchAndReplaceDialog({ matchesCount: matches.length, ...focused }));
      return tr.setMeta(key, computeSearchHighlights(request, matches).decorations);
    },
  });

/*
 * Keeps the dialog's match highlights in step with the note. The plugin state is a decoration set
 * that comes in whole through the key's meta, and is otherwise mapped along. After a change of the
 * document, appendTransaction searches anew, follows the old current match to its new place,
 * writes count and focus to the store, and appends a transaction that carries the fresh set.
 */
import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import { DecorationSet } from 'prosemirror-view';
import { followText } from '../../base/document/keptRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { FollowedPlace } from '../../base/editor/sharedMetas';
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
function currentPlace(before: EditorState, changes: readonly Transaction[]): FollowedPlace | undefined {
  const [current] = key.getState(before)?.find(undefined, undefined, ({ focus }) => focus) ?? [];
  if (!current) return undefined;
  const { type, from } = current.spec;
  // A match of type block is decorated on the whole node and keeps its offset inside in the spec:
  // with the node at 10 and an offset of 2, it starts at 10 + 1 + 2 = 13.
  const start = type === 'block' ? current.from + 1 + from : current.from;
  return changes.reduce<FollowedPlace>(
    (place, tr) => {
      const { pos, isGone } = followText(tr, place.pos, 1);
      return { pos, isGone: isGone || place.isGone };
    },
    { pos: start, isGone: false },
  );
}

/** Shows the matches of the search-and-replace dialog, and counts them again when the note changes. */
export const searchHighlightPlugin = (): Plugin<DecorationSet> =>
  new Plugin<DecorationSet>({
    key,
    state: {
      init: () => DecorationSet.empty,
      apply(tr, shown) {
        const given: DecorationSet | null | undefined = tr.getMeta(key);
        // Null and undefined differ here: null empties the set, while undefined means that the
        // transaction says nothing about highlights.
        if (given !== undefined) return given || DecorationSet.empty;
        return shown === DecorationSet.empty ? shown : shown.map(tr.mapping, tr.doc);
      },
    },
    props: { decorations: state => key.getState(state) },
    appendTransaction(transactions, before, { doc, tr }) {
      const { search, caseSensitive } = editorStore.getState().searchAndReplaceDialog;
      if (!search || !transactions.some(({ docChanged }) => docChanged)) return null;
      // Changes that carry this source are left out, so neither the count nor the focus is touched
      // here for them.
      if (transactions.some(made => made.getMeta('source') === searchAndReplaceSource)) return null;
      const request = { doc, searchQuery: search, caseSensitive };
      const matches = searchMatches(request);
      const place = currentPlace(before, transactions);
      // The first match at or behind the followed place takes the focus. With matches at 1, 4 and
      // 7 and the place at 7, the index is 2. If none follows, findIndex gives -1 and the focus
      // goes to the first match.
      const index = matches.findIndex(({ from }) => from >= (place?.pos ?? 0));
      const isGone = !!place && (place.isGone || matches[index]?.from !== place.pos);
      const focused = place && { focusedIndex: Math.max(index, 0), ...(isGone && { isUnseen: true }) };
      dispatchToStore(setSearchAndReplaceDialog({ matchesCount: matches.length, ...focused }));
      return tr.setMeta(key, computeSearchHighlights(request, matches).decorations);
    },
  });

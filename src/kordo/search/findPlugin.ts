/*
 * Keeps one term and its marks as plugin state. The term comes from the editor config at the start
 * or later from an accentuate meta, and the marks are built once for it. They go when the document
 * is edited, when the editor gets the focus, or on a clear meta; changes that count as no edit
 * only move them.
 */
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { plainTermMatcher } from '../../common/search/searchTermMatcher';
import { editorConfig } from '../base/config/editorConfig';
import { findDescendants } from '../base/document/findNodes';
import { pluginKeys } from '../base/editor/pluginKeys';
import { isNoChange } from '../base/editor/sharedMetas';
import { editorStore } from '../base/store/editorStore';
import { decorateBlocks } from './decorateBlocks';
import { findMatches } from './findMatches';

/** Marks every occurrence of a term. A block of foreign markup marks them itself, told the term. */
function buildFindDecorations(
  doc: Node,
  _schema: unknown,
  { term }: { term?: string | null },
): DecorationSet {
  if (!term) return DecorationSet.empty;
  const marks = findMatches(doc, plainTermMatcher(term)).map(({ from, to }) =>
    Decoration.inline(from, to, { class: 'accentuate' }),
  );
  const foreign = findDescendants(doc, node => node.type.name === 'foreigncontent').map(({ pos }) =>
    Decoration.node(pos, pos + 1, {}, { term }),
  );
  // Text marks and foreign blocks are found in two separate walks, so they are merged by their
  // start before they are handed on.
  return decorateBlocks(
    doc,
    [...marks, ...foreign].sort((a, b) => a.from - b.from),
  );
}

interface FindState {
  term: string | null;
  decos: DecorationSet;
}

declare module '../base/editor/pluginKeys' {
  interface PluginStates {
    find: FindState;
  }
}

const nothing: FindState = { term: null, decos: DecorationSet.empty };

/** A note that came by `setup` stands without the host's `active`. */
const isLoading = (state: EditorState): boolean =>
  pluginKeys.editor.getState(state)?.loaded === false && !editorStore.getState().client.contentLoaded;

/** Shows where the term that the host looked for occurs, until the writer goes on. */
export function findPlugin(): Plugin<FindState> {
  return new Plugin<FindState>({
    key: pluginKeys.find,
    state: {
      init(_config, { doc, schema }) {
        const term = editorConfig.getConfig()?.search;
        return term ? { term, decos: buildFindDecorations(doc, schema, { term }) } : nothing;
      },
      apply(tr, state, before) {
        // The state before the transaction decides, so the one that itself sets loaded to true
        // still keeps the term. Until then document changes don't end the marking, and metas for
        // this key are ignored as well.
        if (isLoading(before)) return state;
        const meta: { action?: string; term?: string } | undefined = tr.getMeta(pluginKeys.find);
        // A table that fits itself to its content is no edit.
        if (tr.docChanged && state.term && isNoChange(tr))
          return { ...state, decos: state.decos.map(tr.mapping, tr.doc) };
        // An edit while a term is shown wins over an accentuate meta in the same transaction,
        // because this is tested first.
        if (meta?.action === 'clear' || (tr.docChanged && state.term)) return nothing;
        if (meta?.action !== 'accentuate') return state;
        // Without a term the result is an empty set, and the empty string counts as no term in the
        // tests above and in the focus handler.
        const { term = '' } = meta;
        return { term, decos: buildFindDecorations(tr.doc, tr.doc.type.schema, { term }) };
      },
    },
    props: {
      decorations: state => pluginKeys.find.getState(state)?.decos,
      handleDOMEvents: {
        focus(view) {
          // Asked first so that a focus with nothing marked makes no transaction.
          if (pluginKeys.find.getState(view.state)?.term) {
            view.dispatch(view.state.tr.setMeta(pluginKeys.find, { action: 'clear' }));
          }
          // False leaves the event to the other handlers and to the editor's own.
          return false;
        },
      },
    },
  });
}

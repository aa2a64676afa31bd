/*
 * Paints a list of matches that arrives by meta, but only a slice of at most mostHighlights at a
 * time. The state holds the list, the slice's bounds and its decorations. For a list longer than
 * that, the plugin view looks on scrolling which match is first in the window, and when the slice
 * no longer fits, dispatches a meta with a new start, from which apply paints again.
 */
import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { pluginKeys } from '../base/editor/pluginKeys';
import { mostHighlights } from './computeSearchHighlights';
import { decorateBlocks } from './decorateBlocks';

type Highlight = readonly [from: number, to: number];

/** What the `search` command found: each pair counts from the place before its text block. */
export interface SearchHighlights {
  highlights: readonly Highlight[];
}

interface Painted {
  highlights: readonly Highlight[];
  /** Which of them are painted. */
  first: number;
  /**
   * Exclusive, as in slice: the painted ones are first up to last - 1.
   */
  last: number;
  decorations: DecorationSet;
}

declare module '../base/editor/pluginKeys' {
  interface PluginStates {
    search: Painted;
  }
}

const nothing: Painted = { highlights: [], first: 0, last: 0, decorations: DecorationSet.empty };

/** Of a long list only what is near the window is painted. */
function paint(doc: Node, highlights: readonly Highlight[], first: number): Painted {
  const last = Math.min(first + mostHighlights, highlights.length);
  // Pairs count from before the text block, so each end moves by one: [4, 6] is painted from 5 to
  // 7.
  const marks = highlights
    .slice(first, last)
    .map(([from, to]) => Decoration.inline(from + 1, to + 1, { class: 'search-match' }));
  return { highlights, first, last, decorations: decorateBlocks(doc, marks) };
}

const stateOf = ({ state }: EditorView): Painted => pluginKeys.search.getState(state) ?? nothing;

export function clearSearchHighlights(view: EditorView): void {
  if (stateOf(view).highlights.length)
    view.dispatch(view.state.tr.setMeta(pluginKeys.search, { highlights: [] }));
}

/** The first match that isn't above the window. */
function firstInWindow(view: EditorView, highlights: readonly Highlight[]): number {
  let low = 0;
  let high = highlights.length;
  // Halving works because the matches stand in document order, and it measures few positions even
  // in a long list. If all lie above the window, the result is the length of the list.
  while (low < high) {
    const middle = (low + high) >> 1;
    if (view.coordsAtPos(highlights[middle][0] + 1).bottom < 0) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Paints the matches of the host's find bar; they move with the text, and go with the search. */
export function hostSearchPlugin(): Plugin<Painted> {
  return new Plugin<Painted>({
    key: pluginKeys.search,
    state: {
      init: () => nothing,
      apply(tr, painted) {
        const meta: Partial<SearchHighlights & { first: number }> | undefined = tr.getMeta(pluginKeys.search);
        if (meta?.highlights) return paint(tr.doc, meta.highlights, 0);
        // A new start keeps the very same list, and the update below relies on that identity.
        if (meta?.first !== undefined) return paint(tr.doc, painted.highlights, meta.first);
        if (!tr.docChanged || !painted.highlights.length) return painted;
        // While the writer writes, only what is painted is carried along.
        const kept = painted.highlights
          .slice(painted.first, painted.last)
          .map(([from, to]) => [tr.mapping.map(from + 1) - 1, tr.mapping.map(to + 1, -1) - 1] as const);
        const decorations = painted.decorations.map(tr.mapping, tr.doc);
        // The list shrinks to the painted slice, so the bounds start again at 0. It then has at
        // most mostHighlights entries, and scrolling no longer repaints until a new list comes.
        return { highlights: kept, first: 0, last: kept.length, decorations };
      },
    },
    view(editorView) {
      let frame = 0;
      const follow = () => {
        frame = 0;
        const { highlights, first, last } = stateOf(editorView);
        if (highlights.length <= mostHighlights) return;
        const shown = firstInWindow(editorView, highlights);
        const isPainted =
          shown >= first && (shown + mostHighlights / 4 <= last || last === highlights.length);
        if (isPainted) return;
        // A quarter of the slice is kept above the window, for scrolling back. If mostHighlights
        // were 400 and match 500 came first, 400 to 799 would be painted, and that would hold
        // while the first shown match is between 400 and 700.
        const next = Math.max(shown - mostHighlights / 4, 0);
        editorView.dispatch(editorView.state.tr.setMeta(pluginKeys.search, { first: next }));
      };
      const onScroll = () => {
        // A frame that is already requested is kept, so many scroll events lead to one
        // measurement.
        frame ||= requestAnimationFrame(follow);
      };
      // Scroll events of inner elements don't bubble; capturing on the window catches them too.
      window.addEventListener('scroll', onScroll, { capture: true, passive: true });
      return {
        // A long list that has just come may start far above the window, so it is checked without
        // waiting for a scroll. A repaint leaves the list the same and so doesn't ask again.
        update(view, before) {
          const { highlights } = stateOf(view);
          if (
            highlights.length > mostHighlights &&
            highlights !== pluginKeys.search.getState(before)?.highlights
          )
            onScroll();
        },
        destroy() {
          cancelAnimationFrame(frame);
          window.removeEventListener('scroll', onScroll, { capture: true });
        },
      };
    },
    props: { decorations: state => pluginKeys.search.getState(state)?.decorations },
  });
}

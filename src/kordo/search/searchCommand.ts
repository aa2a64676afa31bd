import type { EditorView } from 'prosemirror-view';
import {
  matchesIn,
  noteSearchMatcher,
  plainTermMatcher,
  type TermMatcher,
} from '../../common/search/searchTermMatcher';
import type { CommandModule } from '../base/commands/commandModule';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { pluginKeys } from '../base/editor/pluginKeys';
import { isRangeMostlyVisible } from '../base/geometry/domGeometry';
import { finishLayout } from '../base/geometry/pendingLayout';
import { showHighlightBar, updateHighlightPosition } from '../base/store/actions';
import { dispatchToStore } from '../base/store/editorStore';
import { findMatches, textBlocksOf } from './findMatches';
import { clearSearchHighlights } from './hostSearchPlugin';
import { type MatchRect, matchRects, pageScrollTop } from './matchRects';
import { type NoteText, noteTextOf, placeOf, runsBetween } from './noteText';

export interface SearchOptions {
  value?: string;
  limit?: number | string;
  excludeMatches?: boolean;
  /** Whole words, whatever their accents, in place of the term as it is written. */
  noteSearchMatching?: boolean;
}

export interface SearchResult {
  limit: number;
  hasMore: boolean;
  count: number;
  /** The line boxes of each match. */
  items?: MatchRect[][];
  /** The match to show as the current one. */
  index: number;
}

const defaultLimit = 100;

function limitOf(limit: unknown): number {
  const isUnusable = typeof limit === 'number' && (Number.isNaN(limit) || limit < 0);
  return isUnusable ? defaultLimit : Number.parseInt(String(limit), 10);
}

interface Place {
  from: number;
  to: number;
}

/** A plain term may run from one block into the next; for whole words a block's edge is the end of a word. */
function* inFlatText({ text, runs }: NoteText, matcher: TermMatcher): Generator<Place> {
  for (const range of matchesIn(matcher, text)) yield placeOf(runs, range);
}

/** Puts the matches in foreign blocks, each of which is known by its block only, among the others. */
function* withForeign(
  places: Iterable<Place>,
  { foreign }: NoteText,
  matcher: TermMatcher,
): Generator<Place> {
  const waiting = foreign.flatMap(({ pos, text }) =>
    [...matchesIn(matcher, text)].map(() => ({ from: pos, to: pos + 1 })),
  );
  for (const place of places) {
    while (waiting[0]?.from < place.from) yield* waiting.splice(0, 1);
    yield place;
  }
  yield* waiting;
}

/** The matches that show, up to the limit. */
function report(view: EditorView, { runs }: NoteText, places: Iterable<Place>, result: SearchResult): void {
  const items: MatchRect[][] = [];
  const all = [...places];
  // Far blocks of a very long note come back before the first is measured, for one layout.
  for (const { from } of all.slice(0, result.limit)) view.domAtPos(from, 1);
  for (const { from, to } of all) {
    if (items.length >= result.limit) {
      result.hasMore = true;
      break;
    }
    const rects = matchRects(view, runsBetween(runs, from, to), from, to);
    if (!rects.length) continue;
    const [{ top, height }] = rects;
    const windowTop = top - pageScrollTop();
    if (isRangeMostlyVisible(windowTop, windowTop + height)) result.index = items.length;
    items.push(rects);
  }
  result.items = items;
  result.count = items.length;
  result.index = Math.max(result.index, 0);
}

export const searchCommand: CommandModule<SearchOptions> = {
  queryCommandValue({ value: given, dispatch, view }): SearchResult {
    if (given?.value) finishLayout();
    const { state } = view;
    const options: SearchOptions = { limit: defaultLimit, ...editorConfig.getConfig()?.find, ...given };
    const { value, excludeMatches, noteSearchMatching } = options;
    const limit = limitOf(options.limit);
    const result: SearchResult = { limit, hasMore: false, count: 0, items: [], index: -1 };
    if (typeof value === 'string' && value && limit > 0) {
      const matcher = noteSearchMatching ? noteSearchMatcher(value) : plainTermMatcher(value);
      const noteText = noteTextOf(state.doc);
      const matches = matcher ? findMatches(state.doc, matcher) : [];
      if (matcher) {
        const places = noteSearchMatching ? matches : inFlatText(noteText, matcher);
        report(view, noteText, withForeign(places, noteText, matcher), result);
      } else result.index = 0;
      dispatch(
        state.tr.setMeta(pluginKeys.search, {
          textNodesArray: noteText.runs,
          textNodeblocks: textBlocksOf(state.doc).map(({ node }) => node),
          highlights: matches.map(({ from, to }) => [from - 1, to - 1]),
        }),
      );
    } else clearSearchHighlights(view);
    if (excludeMatches) delete result.items;
    if (!platform.getIsMac()) {
      dispatchToStore(showHighlightBar());
      dispatchToStore(updateHighlightPosition(result.items));
    }
    return result;
  },
};

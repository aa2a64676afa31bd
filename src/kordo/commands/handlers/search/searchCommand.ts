/*
 * Finds a search term in the note and answers where its matches stand on the page. The query
 * merges its options, gets a matcher for the term, then runs it over the note's text twice: once
 * for the document ranges that the search plugin receives by transaction, once for the line boxes
 * that go back to the caller. The limit cuts the second pass and not the first, so there can be
 * more highlights than reported matches. Although it is a query, it dispatches to the editor and,
 * except on a Mac, to the store.
 */
import type { EditorView } from 'prosemirror-view';
import {
  matchesIn,
  noteSearchMatcher,
  plainTermMatcher,
  type TermMatcher,
} from '../../../../common/search/searchTermMatcher';
import type { CommandModule } from '../../../base/commands/commandModule';
import { editorConfig } from '../../../base/config/editorConfig';
import { platform } from '../../../base/config/platform';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { showHighlightBar, updateHighlightPosition } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { isRangeMostlyVisible } from '../../../base/utils/domGeometry';
import { textPosition } from '../../tools/search/findDecorations';
import { type MatchRect, matchRects, pageScrollTop } from './matchRects';
import { type NoteText, noteTextOf } from './noteText';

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
  // A negative number or NaN falls back to 100; other input is parsed, so '20' gives 20 and 2.7
  // gives 2.
  const isUnusable = typeof limit === 'number' && (Number.isNaN(limit) || limit < 0);
  return isUnusable ? defaultLimit : Number.parseInt(String(limit), 10);
}

/** All matches that lie within one block, as places in the document. */
function highlightsOf({ lines, blocks }: NoteText, { regex, getTextRange }: TermMatcher): [number, number][] {
  const found: [number, number][] = [];
  let index = 0;
  // The regex keeps its place in lastIndex between exec calls, so it needs the global or sticky
  // flag; without one the loop would find the first match again and again.
  regex.lastIndex = 0;
  for (let match = regex.exec(lines); match; match = regex.exec(lines)) {
    const [start, end] = getTextRange(match);
    while (index + 1 < blocks.length && blocks[index + 1].start <= start) index++;
    const next = blocks[index + 1]?.start ?? lines.length;
    // One separator stands before the next block. With blocks starting at 10 and 16, a match that
    // ends at 15 is inside the first, while one that ends at 16 has taken in the separator.
    if (end >= next) {
      // It runs into the next block, which may have a match of its own there.
      regex.lastIndex = Math.max(next, match.index + 1);
      continue;
    }
    const { node, pos, start: blockStart } = blocks[index];
    const from = start - blockStart;
    const to = end - blockStart;
    // Text and document offsets agree when the content is as long as the text, here 16 - 10 - 1 =
    // 5; otherwise textPosition has to convert them.
    const isPlain = next - blockStart - 1 === node.content.size;
    found.push(
      isPlain
        ? [pos + from, pos + to]
        : [pos + textPosition(node, from, false), pos + textPosition(node, to, true)],
    );
    // Moves on by at least one character, so an empty range can't hold the loop in place.
    regex.lastIndex = Math.max(end, match.index + 1);
  }
  return found;
}

/** The matches that show, up to the limit. */
function report(
  view: EditorView,
  { text, runs }: NoteText,
  matcher: TermMatcher,
  result: SearchResult,
): void {
  const items: MatchRect[][] = [];
  for (const range of matchesIn(matcher, text)) {
    // Checked with a further match in hand, so hasMore stays false when there are exactly as many
    // matches as the limit.
    if (items.length >= result.limit) {
      result.hasMore = true;
      break;
    }
    const rects = matchRects(view, runs, range);
    if (!rects.length) continue;
    const [{ top, height }] = rects;
    const windowTop = top - pageScrollTop();
    // The length before the push is the index this match will get. The last mostly visible match
    // wins, judged by its first line box; report turns a remaining -1 into 0.
    if (isRangeMostlyVisible(windowTop, windowTop + height)) result.index = items.length;
    items.push(rects);
  }
  result.items = items;
  result.count = items.length;
  result.index = Math.max(result.index, 0);
}

export const searchCommand: CommandModule<SearchOptions> = {
  queryCommandValue({ value: given, state, dispatch, view }): SearchResult {
    const options: SearchOptions = { limit: defaultLimit, ...editorConfig.getConfig()?.find, ...given };
    const { value, excludeMatches, noteSearchMatching } = options;
    const limit = limitOf(options.limit);
    const result: SearchResult = { limit, hasMore: false, count: 0, items: [], index: -1 };
    if (typeof value === 'string' && value && limit > 0) {
      const matcher = noteSearchMatching ? noteSearchMatcher(value) : plainTermMatcher(value);
      const noteText = noteTextOf(state.doc);
      const highlights = matcher ? highlightsOf(noteText, matcher) : [];
      if (matcher) report(view, noteText, matcher, result);
      else result.index = 0;
      dispatch(
        state.tr.setMeta(pluginKeys.search, {
          textNodesArray: noteText.runs,
          textNodeblocks: noteText.blockNodes,
          highlights,
        }),
      );
    }
    // Must come after report, which fills the items; count and index stay, and the highlight
    // position below is then updated with undefined.
    if (excludeMatches) delete result.items;
    if (!platform.getIsMac()) {
      dispatchToStore(showHighlightBar());
      dispatchToStore(updateHighlightPosition(result.items));
    }
    return result;
  },
};

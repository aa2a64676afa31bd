import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../../base/commands/commandModule';
import { editorConfig } from '../../../base/config/editorConfig';
import { platform } from '../../../base/config/platform';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import {
  matchesIn,
  noteSearchMatcher,
  plainTermMatcher,
  type TermMatcher,
} from '../../../base/search/searchTermMatcher';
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
  const isUnusable = typeof limit === 'number' && (Number.isNaN(limit) || limit < 0);
  return isUnusable ? defaultLimit : Number.parseInt(String(limit), 10);
}

function highlightsOf({ blocks }: NoteText, matcher: TermMatcher): [number, number][] {
  const found: [number, number][] = [];
  for (const { node, pos } of blocks) {
    const text = node.textContent;
    const isPlain = text.length === node.content.size;
    const at = (offset: number, isEnd: boolean) =>
      pos + (isPlain ? offset : textPosition(node, offset, isEnd));
    for (const [start, end] of matchesIn(matcher, text)) found.push([at(start, false), at(end, true)]);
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
    if (items.length >= result.limit) {
      result.hasMore = true;
      break;
    }
    const rects = matchRects(view, runs, range);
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

export const searchCommand: CommandModule = {
  queryCommandValue(_name, given, state, dispatch, view): SearchResult {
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
          textNodeblocks: noteText.blocks.map(({ node }) => node),
          highlights,
        }),
      );
    }
    if (excludeMatches) delete result.items;
    if (!platform.getIsMac()) {
      dispatchToStore(showHighlightBar());
      dispatchToStore(updateHighlightPosition(result.items));
    }
    return result;
  },
};

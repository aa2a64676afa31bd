/*
 * Answers a query for text in the note with the boxes of each hit, placed on the page. The work
 * hangs on the query, not on executing the command, and its options and hits are remembered so
 * that a later query without options can repeat the search. Options given are laid over those of
 * the configuration. Outside the mac client each query also updates the highlight bar.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { showHighlightBar, updateHighlightPosition } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import { type FindMatchBox, findInElement, termMatcher } from './findInElement';

export interface FindOptions {
  value?: string;
  caseSensitive?: boolean;
  limit?: number;
  /** Leaves out where the hits are. */
  excludeMatches?: boolean;
  selector?: string;
  /** Whole words whatever their accents, as the search over all notes finds them. */
  noteSearchMatching?: boolean;
  /** Tells in which text nodes the hits stand, for callers in the page. */
  includeRangeInfo?: boolean;
}

export interface FindResult {
  limit: number;
  hasMore: boolean;
  count: number;
  items?: FindMatchBox[][];
  /** The hit to show first: the last one on screen. */
  index: number;
}

const defaultLimit = 100;
const wholeNote = 'vq-note';

function limitOf({ limit }: FindOptions): number {
  // A limit of '20' becomes 20 and 2.7 becomes 2. Negative numbers and text that is no number fall
  // back to 100, while 0 is kept and lets no new search run.
  const number = Math.trunc(Number(limit ?? defaultLimit));
  return number >= 0 ? number : defaultLimit;
}

const scrollTop = () => window.scrollY + document.body.scrollTop;
const isOnScreen = ({ top, bottom }: { top: number; bottom: number }) =>
  bottom > 0 && top < window.innerHeight;

/** Searches the note's text and tells where the hits are on the page. */
export class Find extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  private options: FindOptions = {};
  private found: { items: FindMatchBox[][]; hasMore: boolean; index: number } = {
    items: [],
    hasMore: false,
    index: -1,
  };

  constructor() {
    super('Find', 'find');
  }

  override execCommand(): boolean {
    // Executing does nothing; callers ask for the value instead.
    return false;
  }

  /** Without options the last search runs again. */
  override queryCommandValue(_?: string, given?: FindOptions): FindResult {
    const { config } = this.editor!;
    // Remembered options are already merged, so repeating them does not read the configuration
    // again.
    const options = given ? { ...config.find, ...given } : this.options;
    const limit = limitOf(options);
    // Without a term or with a limit of 0 nothing is searched or remembered, and the answer below
    // is built from the hits of the last search.
    if (typeof options.value === 'string' && options.value && limit) {
      this.options = options;
      this.search(options, limit);
    }
    const { items, hasMore, index } = this.found;
    const result: FindResult = { limit, hasMore, count: items.length, items, index };
    // Only the boxes are left out; count, hasMore and index still tell of the hits. The bar then
    // gets no positions either.
    if (options.excludeMatches) delete result.items;
    if (config.client !== 'mac') {
      dispatch(showHighlightBar());
      dispatch(updateHighlightPosition(result.items));
    }
    return result;
  }

  private search(options: FindOptions, limit: number): void {
    const { value = '', caseSensitive = false, noteSearchMatching = false, includeRangeInfo } = options;
    const matcher = termMatcher(value, caseSensitive, noteSearchMatching);
    const selector = typeof options.selector === 'string' && options.selector ? options.selector : wholeNote;
    const items: FindMatchBox[][] = [];
    let hasMore = false;
    let index = 0;
    // Read once, before the loop, so all hits are shifted by the same amount.
    const scrolled = scrollTop();
    // Without a matcher there are no roots to go through, and the stored result becomes empty.
    for (const root of matcher ? document.querySelectorAll(selector) : []) {
      if (items.length >= limit) break;
      hasMore = false;
      for (const { location, boxes } of findInElement(root, matcher!)) {
        // Looks one hit past the limit: with 100 stored, hit 101 is not kept but proves that there
        // are more.
        if (items.length === limit) {
          hasMore = true;
          break;
        }
        // The hit is not stored yet, so the length is its coming index. Each later hit on screen
        // overwrites it, which leaves the last one; if none is on screen it stays 0.
        if (isOnScreen(boxes[0])) index = items.length;
        const { string, length, startIndex, endIndex } = location;
        const text = { string, length, from: startIndex, to: endIndex };
        const where = includeRangeInfo ? { rangeInfo: location } : {};
        // Tops come relative to the window, and adding the scroll makes them relative to the page:
        // 50 in a page scrolled by 300 becomes 350. Each box of a hit carries the same text
        // details, so any one of them can tell where the hit stands.
        items.push(boxes.map(box => ({ ...box, top: box.top + scrolled, ...text, ...where })));
      }
    }
    this.found = { items, hasMore, index };
  }
}

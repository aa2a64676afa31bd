import type { LineBox } from '../../../common/dom/lineBoxes';
import {
  escapeRegexChars,
  noteSearchMatcher,
  plainTermMatcher,
  type TermMatcher,
} from '../../../common/search/searchTermMatcher';
import { textsIn } from '../../base/dom/walkNodes';
import { getBoundingBoxesFromRange } from './getBoundingBoxesFromRange';

/** Where a hit stands in the note's text nodes. */
export interface MatchLocation {
  offset: number;
  startNode: Text;
  startOffset: number;
  startIndex: number;
  endNode: Text;
  endOffset: number;
  endIndex: number;
  string: string;
  length: number;
}

export interface FindMatchBox extends LineBox {
  string: string;
  length: number;
  from: number;
  to: number;
  rangeInfo?: MatchLocation;
}

interface Run {
  node: Text;
  start: number;
  end: number;
}

/** Any white space. A line feed in the markup shows as one blank with all that lays out the lines around it. */
const blank = '(?:[ \\t]*[\\r\\n][ \\t\\r\\n]*|\\s)';

/** The term as written; a blank stands for any white space. */
function getFindInNoteRegex(term: string, caseSensitive: boolean): TermMatcher {
  const pattern = escapeRegexChars(term).replace(/\s+/g, ({ length }) =>
    length === 1 ? blank : '\\s'.repeat(length),
  );
  return plainTermMatcher(new RegExp(pattern), caseSensitive);
}

export function termMatcher(
  term: string,
  caseSensitive: boolean,
  asNoteSearch: boolean,
): TermMatcher | undefined {
  return asNoteSearch ? noteSearchMatcher(term, caseSensitive) : getFindInNoteRegex(term, caseSensitive);
}

function textRuns(root: Element): Run[] {
  const runs: Run[] = [];
  let start = 0;
  for (const node of textsIn(root)) {
    if (!node.length) continue;
    runs.push({ node, start, end: start + node.length });
    start += node.length;
  }
  return runs;
}

/** The hits in the element's text, in order, that show on the page. */
export function* findInElement(
  root: Element,
  { regex, getTextRange }: TermMatcher,
): Generator<{ location: MatchLocation; boxes: LineBox[] }> {
  const runs = textRuns(root);
  const text = runs.map(({ node }) => node.data).join('');
  const range = document.createRange();
  let at = 0;
  regex.lastIndex = 0;
  for (let match = regex.exec(text); match; match = regex.exec(text)) {
    const [start, end] = getTextRange(match);
    regex.lastIndex = Math.max(end, match.index + 1);
    // A hit begins no earlier than the one before: the runs are walked once.
    while (runs[at].end <= start) at += 1;
    const first = runs[at];
    let to = at;
    while (runs[to].end < end) to += 1;
    const last = runs[to];
    // From the last hit's place, the range would first count the blocks up to both.
    range.selectNodeContents(first.node);
    range.setStart(first.node, start - first.start);
    range.setEnd(last.node, end - last.start);
    const boxes = getBoundingBoxesFromRange(range);
    if (!boxes.length) continue;
    const string = first === last ? first.node.data : `${first.node.data} ${last.node.data}`;
    yield {
      boxes,
      location: {
        offset: first.start,
        startNode: first.node,
        startOffset: start - first.start,
        startIndex: first.start,
        endNode: last.node,
        endOffset: end - last.start,
        endIndex: last.end,
        string,
        length: end - start,
      },
    };
  }
}

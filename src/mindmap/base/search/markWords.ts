import { matchesIn, plainTermMatcher } from '../../../common/search/searchTermMatcher';

const removed = /[-[\]/{}()*+?.\\^$|]/g;

/** What is looked for: the word without the characters that older searches took for patterns. */
export const searchText = (word: string): string => word.replace(removed, '');

/** Wraps what stands between two places of one line. Each piece keeps its formats. */
function wrap(first: Text, from: number, last: Text, to: number): void {
  const range = document.createRange();
  range.setStart(first, from);
  range.setEnd(last, to);
  const mark = document.createElement('span');
  mark.className = first === last ? 'highlight not-child' : 'highlight';
  mark.append(range.extractContents());
  range.insertNode(mark);
}

const lineOf = (node: Text) => node.parentElement?.closest('p, h1, h2, h3, li, blockquote, div');

/**
 * Marks every occurrence of the word below the element, whatever its letter case. One that runs over
 * several lines has a mark in each. Answers with their number.
 */
export function markWord(root: Element, word: string): number {
  const wanted = searchText(word);
  if (!wanted) return 0;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: { node: Text; start: number }[] = [];
  let all = '';
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    texts.push({ node, start: all.length });
    all += node.data;
  }
  const found = [...matchesIn(plainTermMatcher(wanted), all)];
  // From the last to the first, so that offsets before a mark stay right.
  for (const [start, end] of found.reverse()) {
    const touched = texts.filter(text => text.start < end && text.start + text.node.length > start);
    for (const line of new Set(touched.map(({ node }) => lineOf(node)))) {
      const pieces = touched.filter(({ node }) => lineOf(node) === line);
      const [first, last] = [pieces[0], pieces[pieces.length - 1]];
      const to = Math.min(end - last.start, last.node.length);
      wrap(first.node, Math.max(start - first.start, 0), last.node, to);
    }
  }
  return found.length;
}

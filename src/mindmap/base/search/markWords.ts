const removed = /[-[\]/{}()*+?.\\^$|]/g;

/** What is looked for: the word without the characters that older searches took for patterns. */
export const searchText = (word: string): string => word.replace(removed, '').toLowerCase();

/** Wraps the part of a text node between two offsets. */
function wrap(node: Text, from: number, to: number, isWhole: boolean): void {
  const part = node.splitText(from);
  part.splitText(to - from);
  const mark = document.createElement('span');
  mark.className = isWhole ? 'highlight not-child' : 'highlight';
  part.replaceWith(mark);
  mark.append(part);
}

/**
 * Marks every occurrence of the word below the element, whatever its letter case. One that runs over
 * several formats is marked piece by piece, so that each keeps its looks. Answers with their number.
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
    // Letters whose lower case is longer would shift what follows.
    all += [...node.data]
      .map(letter => (letter.toLowerCase().length === letter.length ? letter.toLowerCase() : letter))
      .join('');
  }
  const found: number[] = [];
  for (let at = all.indexOf(wanted); at >= 0; at = all.indexOf(wanted, at + wanted.length)) found.push(at);
  // From the last to the first, so that offsets before a mark stay right.
  for (const start of found.reverse()) {
    const end = start + wanted.length;
    const touched = texts.filter(text => text.start < end && text.start + text.node.length > start);
    for (const text of touched.reverse())
      wrap(
        text.node,
        Math.max(start - text.start, 0),
        Math.min(end - text.start, text.node.length),
        touched.length === 1,
      );
  }
  return found.length;
}

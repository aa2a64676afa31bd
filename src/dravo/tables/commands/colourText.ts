import { isTextNode } from '../../base/dom/nodeKinds';
import { closest, getNodeLeaves, inlineAncestors } from '../../base/dom/walkNodes';
import { currentRange, selectFromInfo } from '../../base/range/rangePoints';
import { highlight } from '../../base/styles/highlight';
import { colourOfMarked, colourOne } from '../../base/styles/markTexts';

/** A highlight has a ground of its own, on which text has to be read. */
const isMarked = (text: Node) =>
  inlineAncestors(text).some(({ style }) => highlight.regex.test(style.backgroundColor));

/** Gives all text in the elements a colour. The browser's own command would lay the page out for each of them. */
export function colourText(elements: Element[], colour: string): void {
  const range = currentRange();
  const ends = range && [
    { container: range.startContainer, offset: range.startOffset },
    { container: range.endContainer, offset: range.endOffset },
  ];
  for (const text of elements.flatMap(element => getNodeLeaves(element))) {
    if (!isTextNode(text) || closest(text, '[contenteditable="false"]')) continue;
    // Blanks between blocks are no text.
    if (!/[^ \t\r\n]/.test(text.data)) continue;
    colourOne(text, isMarked(text) ? colourOfMarked() : colour);
  }
  if (ends) selectFromInfo(ends[0], ends[1]);
}

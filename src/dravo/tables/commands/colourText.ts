import { getCustomLightProperty } from '../../base/colours/darkmode';
import { wrap } from '../../base/dom/changeNodes';
import { isTextNode } from '../../base/dom/nodeKinds';
import { closest, getNodeLeaves, inlineAncestors } from '../../base/dom/walkNodes';
import { currentRange, selectFromInfo } from '../../base/range/rangePoints';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { highlight } from '../../base/styles/highlight';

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
    const own = isMarked(text) ? (isDarkmodeEnabled() ? 'white' : 'black') : colour;
    const parent = text.parentElement!;
    const isAlone = parent.matches('span') && parent.childNodes.length === 1;
    const { style } = isAlone ? parent : wrap(text, document.createElement('span'));
    style.color = own;
    style.removeProperty(getCustomLightProperty('color'));
  }
  if (ends) selectFromInfo(ends[0], ends[1]);
}

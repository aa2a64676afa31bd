import { getCustomLightProperty } from '../colours/darkmode';
import { flattenElement, wrap } from '../dom/changeNodes';
import { isBlockNode, isWhitespaceNode, matches } from '../dom/nodeKinds';
import { closest, getAncestor, textsIn } from '../dom/walkNodes';
import { selectedTexts } from '../range/nodesIn';
import { isDarkmodeEnabled } from '../store/dravoStoreSelectors';
import { highlight } from './highlight';

// The browser's own command lays the note out anew for each text that it marks.

const savedColor = '--light-background-color';

/** Blanks between blocks are no text, and what can't be edited keeps its looks. */
export const canBeMarked = (text: Text) =>
  !(isWhitespaceNode(text) && (isBlockNode(text.previousSibling) || isBlockNode(text.nextSibling))) &&
  !closest(text, '[contenteditable="false"]');

export const markableTexts = (range: Range): Text[] => selectedTexts(range).filter(canBeMarked);

/** The selected texts, each parted from what isn't selected of it. */
export function cutOutTexts(range: Range): Text[] {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const texts = markableTexts(range);
  const last = texts.at(-1);
  if (last === endContainer && endOffset < last.length) last.splitText(endOffset);
  if (texts[0] === startContainer && startOffset > 0) texts[0] = texts[0].splitText(startOffset);
  return texts;
}

/** The style of the text alone. */
function ownStyle(text: Text): CSSStyleDeclaration {
  const parent = text.parentElement;
  const isAlone = matches(parent, 'span') && !text.previousSibling && !text.nextSibling;
  return (isAlone ? parent : wrap(text, document.createElement('span'))).style;
}

export function markTexts(texts: Text[], color: string): void {
  for (const text of texts) {
    const style = ownStyle(text);
    style.removeProperty(savedColor);
    style.backgroundColor = color;
  }
}

/** The element whose ground shows behind the node. */
const groundOf = (node: Node) => getAncestor(node, at => Boolean((at as HTMLElement).style?.backgroundColor));

export function unmarkTexts(texts: Text[]): void {
  const selected = new Set(texts);
  for (const text of texts)
    for (let mark = groundOf(text); mark; mark = groundOf(text)) {
      const { backgroundColor } = mark.style;
      if (!highlight.regex.test(backgroundColor) || mark.matches('vq-note, body, html')) break;
      const others = textsIn(mark).filter(
        other => !selected.has(other) && other.length && canBeMarked(other) && groundOf(other) === mark,
      );
      markTexts(others, backgroundColor);
      for (const property of ['background-color', savedColor]) mark.style.removeProperty(property);
      if (!mark.getAttribute('style')) mark.removeAttribute('style');
      if (mark.matches('span') && !mark.hasAttributes()) flattenElement(mark);
    }
}

/** On a highlight, which has a ground of its own. */
export const colourOfMarked = () => (isDarkmodeEnabled() ? 'rgb(255, 255, 255)' : 'rgb(0, 0, 0)');

export function colourOne(text: Text, colour: string): void {
  const style = ownStyle(text);
  style.color = colour;
  style.removeProperty(getCustomLightProperty('color'));
}

/** A coloured cell's words have the colour for its ground. Once they are marked, or no longer, they stand on another. */
export function fitToGround(texts: Text[], isMarked: boolean): void {
  const marked = colourOfMarked();
  const changes = texts.flatMap(text => {
    const cell = closest(text, 'td');
    if (!cell?.style.color) return [];
    const ofCell = getComputedStyle(cell).color;
    const [before, after] = isMarked ? [ofCell, marked] : [marked, ofCell];
    return before !== after && getComputedStyle(text.parentElement!).color === before
      ? [() => colourOne(text, after)]
      : [];
  });
  for (const change of changes) change();
}

import { isTextNode } from '../dom/nodeKinds';
import { fromInfo } from './rangePoints';

const textIn = (part: Node | Range) =>
  (part instanceof Node ? part.textContent! : String(part)).replaceAll('\u00a0', ' ');

function textAround(field: Node, { startContainer, startOffset }: Range): [before: string, behind: string] {
  const before = document.createRange();
  before.selectNodeContents(field);
  const behind = before.cloneRange();
  before.setEnd(startContainer, startOffset);
  behind.setStart(startContainer, startOffset);
  return [textIn(before), textIn(behind)];
}

function caretAt(field: Node, offset: number): Range | null {
  const texts = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  let left = offset;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (left <= text.length) return fromInfo({ container: text, offset: left });
    left -= text.length;
  }
  return null;
}

/** A caret that outlives whatever is written beside it. Who knows on which side the text stays says so. */
export function keepCaret(field: Node, caret: Range, side?: 'before' | 'behind'): () => Range | null {
  const live = caret.cloneRange();
  const { startContainer } = live;
  const [before, behind] = textAround(field, live);
  return () => {
    const text = textIn(field);
    let offset: number | undefined;
    if (side !== 'behind' && text.startsWith(before)) offset = before.length;
    else if (side !== 'before' && text.endsWith(behind)) offset = text.length - behind.length;
    const isThere = field.contains(startContainer) && live.startContainer === startContainer;
    if (offset === undefined) return isThere ? live : null;
    // The browser moves it where it writes a blank anew, and a command where it parts or joins lines.
    return isThere && textAround(field, live)[0].length === offset ? live : caretAt(field, offset);
  };
}

/**
 * Before what somebody at the given caret has written over the selected text. Nowhere while that is still there, or where
 * nobody can tell.
 */
export function keepWrittenOver(field: Node, selected: Range): (writer: Range) => Range | null {
  const { startContainer, startOffset } = selected;
  const isInLine = isTextNode(startContainer) && startOffset > 0;
  const text = textIn(selected);
  const start = selected.cloneRange();
  start.collapse(true);
  const keep = keepCaret(field, start);
  return writer => {
    const place = keep();
    if (!place || textAround(field, place)[1].startsWith(text)) return null;
    const written = writer.cloneRange();
    written.setStart(place.startContainer, place.startOffset);
    const { endContainer: container, endOffset } = written;
    const offset = endOffset - textIn(written).length;
    if (isTextNode(container) && offset >= 0) return fromInfo({ container, offset });
    // By the letters before it alone, a line's start is the end of the one above.
    return isInLine ? place : null;
  };
}

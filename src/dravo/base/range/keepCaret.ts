import { isBlockNode, isTextNode } from '../dom/nodeKinds';
import { getAncestor } from '../dom/walkNodes';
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

/** A caret that stays in its line while all lines are made anew, some of which others have changed. */
export function keepCaretInLine(field: HTMLElement, caret: Range): () => Range | null {
  const readLines = () => {
    const blocks = [...field.querySelectorAll('*')].filter(isBlockNode);
    const lines = blocks.filter(({ firstElementChild }) => !isBlockNode(firstElementChild));
    return { lines, texts: lines.map(textIn) };
  };
  const { lines, texts } = readLines();
  const line = getAncestor(caret.startContainer, isBlockNode, true)!;
  const at = lines.indexOf(line);
  const [{ length: offset }] = textAround(line, caret);
  if (at < 0) return () => null;
  return () => {
    const now = readLines();
    const added = now.lines.length - lines.length;
    const isAboveSame = at > 0 && String(texts.slice(0, at)) === String(now.texts.slice(0, at));
    const isBelowSame =
      at + 1 < texts.length && String(texts.slice(at + 1)) === String(now.texts.slice(at + 1 + added));
    const places = [isAboveSame ? at : -1, isBelowSame ? at + added : -1, now.texts.indexOf(texts[at])];
    // The line itself may have been changed.
    const found = places.find(i => now.texts[i] === texts[at]) ?? places.find(i => now.lines[i]);
    if (found === undefined) return null;
    const container = now.lines[found];
    return (
      caretAt(container, Math.min(offset, now.texts[found].length)) ?? fromInfo({ container, offset: 0 })
    );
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

import { commonPairs, gapsBetween, sharedEnds } from '../../common/data/commonPairs';
import { inlineObjects, isBlockNode, isTextNode } from '../base/dom/nodeKinds';
import { getAncestor } from '../base/dom/walkNodes';
import { fromInfo } from '../base/range/rangePoints';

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

const objects = inlineObjects.join();

function readLines(field: HTMLElement): { lines: HTMLElement[]; texts: string[] } {
  const blocks = [...field.querySelectorAll(':not(hr, col, vq-adornments *)')].filter(isBlockNode);
  const lines = blocks.filter(({ firstElementChild }) => !isBlockNode(firstElementChild));
  return { lines, texts: lines.map(textIn) };
}

/** Where a line stands now, or what has taken its place; -1 in another note, which may share empty lines. */
function findLine(before: string[], at: number, now: string[]): number {
  if (before.join('\n') === now.join('\n')) return at;
  const pairs = commonPairs(before, now);
  // The only line may have been changed.
  if (!pairs.some(([old]) => before[old]) && before.length + now.length > 2) return -1;
  const same = pairs.find(([old]) => old === at);
  if (same) return same[1];
  // Somebody may have moved it, or written beside it: it is the new line that has most of its text.
  const taken = new Set(pairs.map(([, place]) => place));
  const letters = [...before[at]];
  let [found, most] = [-1, letters.length / 2];
  for (const [place, text] of now.entries()) {
    const [start, end] = taken.has(place) ? [0, 0] : sharedEnds(letters, [...text]);
    if (start + end > most) [found, most] = [place, start + end];
  }
  if (found >= 0) return found;
  const { from, newFrom, newTo } = gapsBetween(pairs, before.length, now.length).find(({ to }) => to > at)!;
  return Math.max(Math.min(newFrom + at - from, newTo - 1), 0);
}

/** A caret that stays in its line while all lines are made anew, some of which others have changed. */
export function keepCaretInLine(field: HTMLElement, caret: Range): () => Range | null {
  const { lines, texts } = readLines(field);
  const line = getAncestor(caret.startContainer, isBlockNode, true)!;
  const at = lines.indexOf(line);
  if (at < 0) return () => null;
  const [before, behind] = textAround(line, caret);
  const passed = [...line.querySelectorAll(objects)].filter(each => caret.comparePoint(each, 0) < 0).length;
  return () => {
    const now = readLines(field);
    const found = findLine(texts, at, now.texts);
    const container = now.lines[found];
    if (!container) return null;
    const text = now.texts[found];
    const isOnlyBehindSame = !text.startsWith(before) && text.endsWith(behind);
    const offset = isOnlyBehindSame ? text.length - behind.length : Math.min(before.length, text.length);
    const place = caretAt(container, offset) ?? fromInfo({ container, offset: 0 });
    const object = container.querySelectorAll(objects)[passed - 1];
    if (object && place.comparePoint(object, 0) >= 0) place.setStartAfter(object);
    return place;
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

import { isElementNode, isTextNode } from '../dom/nodeKinds';
import { getNodeLength, index } from '../dom/walkNodes';

/** A place in the document, as a range's end gives it. */
export interface RangePoint {
  container: Node;
  offset: number;
}

export function currentRange(): Range | null {
  const selection = document.getSelection();
  return selection?.rangeCount ? selection.getRangeAt(0) : null;
}

export function selectRange(range: Range): Range {
  document
    .getSelection()
    ?.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset);
  return range;
}

/** Collapsed at the start without an end. */
export function fromInfo(start: RangePoint, end = start): Range {
  const range = document.createRange();
  range.setStart(start.container, start.offset);
  range.setEnd(end.container, end.offset);
  return range;
}

/** What an event says that it will change, unless that has changed by now. */
export function liveRange({
  startContainer,
  startOffset,
  endContainer,
  endOffset,
}: AbstractRange): Range | null {
  if (startOffset > getNodeLength(startContainer) || endOffset > getNodeLength(endContainer)) return null;
  return fromInfo(
    { container: startContainer, offset: startOffset },
    { container: endContainer, offset: endOffset },
  );
}

export const selectFromInfo = (start: RangePoint, end?: RangePoint): Range =>
  selectRange(fromInfo(start, end));

export function selectNode(node: Node): Range {
  const range = document.createRange();
  range.selectNode(node);
  return selectRange(range);
}

export function placeCaretAfter(node: Node): Range {
  const caret = document.createRange();
  caret.setStartAfter(node);
  caret.collapse(true);
  return selectRange(caret);
}

export function selectNodeContents(node: Node): Range {
  const range = document.createRange();
  range.selectNodeContents(node);
  return selectRange(range);
}

export function equal(a: Range | null | undefined, b: Range | null | undefined): boolean {
  if (!a || !b) return !a === !b;
  return (
    a.startContainer === b.startContainer &&
    a.startOffset === b.startOffset &&
    a.endContainer === b.endContainer &&
    a.endOffset === b.endOffset
  );
}

/** The element that holds the whole range. */
export function containerElement(range: Range): HTMLElement {
  const container = range.commonAncestorContainer;
  return (isElementNode(container) ? container : container.parentElement) as HTMLElement;
}

/** The caret that the document has at a point of the view. */
export function createFromPoints(x: number, y: number): Range | null {
  const place = document.caretPositionFromPoint?.(x, y);
  if (place) return fromInfo({ container: place.offsetNode, offset: place.offset });
  return document.caretRangeFromPoint?.(x, y) ?? null;
}

function printPoint(node: Node, offset: number): string {
  const path: string[] = [];
  for (let at = node; at.parentNode && isElementNode(at.parentNode); at = at.parentNode)
    path.unshift(`${at.parentNode.tagName}(${index(at)})`);
  const name = isTextNode(node) ? `#${getNodeLength(node)}` : node.nodeName;
  return `{ /${path.join('/')}/${name}::${offset} }`;
}

/** The range for a log; of a text only its length is told. */
export function print(range: Range): string {
  const start = printPoint(range.startContainer, range.startOffset);
  return range.collapsed ? start : `[${start} -- ${printPoint(range.endContainer, range.endOffset)}]`;
}

import {
  getTagName,
  isA,
  isBlockObject,
  isHr,
  isInlineObject,
  isRevealedCrypt,
  isTextNode,
  isUneditable,
} from '../dom/nodeKinds';
import { getNodeLength, index } from '../dom/walkNodes';
import { fromInfo, type RangePoint } from './rangePoints';

/** Moves a point into the text beside it, or next to the object that stands there. */
function settle({ container, offset }: RangePoint, isForward: boolean, isCaret: boolean): RangePoint {
  let node = container;
  let at = offset;
  while (isUneditable(node) && node.parentNode) {
    at = index(node);
    node = node.parentNode;
  }
  const stops = (child: Node) =>
    isInlineObject(child) || isHr(child) || (!isCaret && (isBlockObject(child) || isA(child)));
  while (!isTextNode(node) && !isInlineObject(node)) {
    let step = Math.min(at, node.childNodes.length);
    let child: Node | undefined;
    for (;;) {
      child = node.childNodes[isForward ? step : step - 1];
      if (!child) return { container: node, offset: at };
      if (stops(child)) return { container: node, offset: step };
      if (!isUneditable(child) && getTagName(child) !== 'colgroup') break;
      step += isForward ? 1 : -1;
    }
    node = child;
    at = isForward ? 0 : getNodeLength(child);
  }
  return { container: node, offset: at };
}

/** The same range with its ends in text, as far as there is any. */
export function normalize(range: Range): Range;
export function normalize(range: Range | null | undefined): Range | undefined;
export function normalize(range: Range | null | undefined): Range | undefined {
  if (!range) return;
  const { startContainer, endContainer, startOffset, endOffset, collapsed } = range;
  const coversObject =
    startContainer === endContainer &&
    isBlockObject(startContainer) &&
    startOffset === 0 &&
    endOffset === startContainer.childNodes.length;
  if (!collapsed && coversObject) return range;
  const start = settle({ container: startContainer, offset: startOffset }, true, collapsed);
  const end = settle({ container: endContainer, offset: endOffset }, false, collapsed);
  if (!collapsed) return fromInfo(start, end);
  // A caret before an object or a line break is in that line, not in the revealed section that ends there.
  const leavesLine =
    isRevealedCrypt(start.container.childNodes[start.offset - 1]) &&
    start.offset < getNodeLength(start.container);
  return fromInfo(start.container.contains(end.container) && !leavesLine ? end : start);
}

/** A selection that reaches to the very start of a node ends before that node. */
export function truncateTrailingOpenTag(range: Range): Range {
  const { startContainer, startOffset, endContainer, endOffset, collapsed } = range;
  const isAfterBr = endOffset > 0 && getTagName(endContainer.childNodes[endOffset - 1]) === 'br';
  if (collapsed || (isAfterBr ? endOffset - 1 : endOffset) !== 0) return normalize(range);
  let before = endContainer.previousSibling;
  while (isUneditable(before)) before = before.previousSibling;
  for (let at = endContainer.parentNode; !before && at; at = at.parentNode) before = at.previousSibling;
  // An empty line may be all that is selected: the end of the line above is no part of it.
  if (!before || range.comparePoint(before, getNodeLength(before)) < 0) return range;
  const end = { container: before, offset: getNodeLength(before) };
  return normalize(fromInfo({ container: startContainer, offset: startOffset }, end));
}

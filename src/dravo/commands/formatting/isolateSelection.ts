import { isEmptyContent } from '../../base/dom/emptiness';
import { twinOf } from '../../base/dom/liftOutOf';
import { isBlockNode, isTextNode, newerCard } from '../../base/dom/nodeKinds';
import { closest, getNodeLength, index } from '../../base/dom/walkNodes';
import { covers } from '../../base/range/covers';
import { nodesIn } from '../../base/range/nodesIn';
import { normalize } from '../../base/range/normalize';
import { fromInfo, type RangePoint } from '../../base/range/rangePoints';
import { shownText } from '../../base/range/withWholeCard';

/** Each half of a card would be saved as the whole link: it is selected as a whole, or not at all. */
function edgeOfCard(card: HTMLElement, point: RangePoint, isEnd: boolean): number {
  const length = getNodeLength(card);
  const edge = { container: card, offset: isEnd ? 0 : length };
  const selected = shownText(isEnd ? fromInfo(edge, point) : fromInfo(point, edge));
  return isEnd === Boolean(selected) ? length : 0;
}

/** Parts the text and the inline elements around the point, up to its paragraph. */
function cut({ container, offset }: RangePoint, isEnd: boolean): RangePoint {
  const card = closest(container, `.vq-richlink, ${newerCard}`);
  let node = card ?? container;
  let at = card ? edgeOfCard(card, { container, offset }, isEnd) : offset;
  while (!isBlockNode(node) && node.parentNode) {
    const length = getNodeLength(node);
    const place = index(node);
    if (at > 0 && at < length) {
      const rest = isTextNode(node) ? node.splitText(at) : twinOf(node as HTMLElement);
      if (!isTextNode(node)) {
        (rest as Element).append(...[...node.childNodes].slice(at));
        (node as Element).after(rest);
      }
    }
    at = at === 0 ? place : place + 1;
    node = node.parentNode;
  }
  return { container: node, offset: at };
}

/** The same selection, with no element that reaches over one of its ends, but for blocks. */
export function isolate(given: Range): Range {
  const range = normalize(given);
  const end = cut({ container: range.endContainer, offset: range.endOffset }, true);
  const next = end.container.childNodes[end.offset];
  const start = cut({ container: range.startContainer, offset: range.startOffset }, false);
  // Parting at the start may have added to what comes before the end.
  const offset = next ? index(next) : end.container.childNodes.length;
  return fromInfo(start, { container: end.container, offset });
}

/** The largest nodes that are selected whole; a table's parts count one by one. */
export function wholeNodes(range: Range): Node[] {
  const touched = new Set(nodesIn(range));
  const { startContainer, endContainer } = range;
  const visit = (node: Node): Node[] => {
    const isPart =
      isBlockNode(node) &&
      (node.matches('vq-note, td, th, tr, tbody, thead, tfoot, li') || isEmptyContent(node));
    const holdsEnd = node.contains(startContainer) || node.contains(endContainer);
    if (!isPart && (!holdsEnd || covers(range, node))) return [node];
    return [...node.childNodes].filter(child => touched.has(child)).flatMap(visit);
  };
  return visit(range.commonAncestorContainer);
}

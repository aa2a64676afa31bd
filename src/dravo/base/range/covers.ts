import { endContent, getNodeLength, startContent } from '../dom/walkNodes';

/** Whether all that the node holds lies in the range. */
export function covers(range: Range, node: Node): boolean {
  const [first, last] = [startContent(node), endContent(node)];
  return range.comparePoint(first, 0) >= 0 && range.comparePoint(last, getNodeLength(last)) <= 0;
}

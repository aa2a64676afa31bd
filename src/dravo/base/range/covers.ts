import { isVqtable } from '../dom/nodeKinds';
import { endContent, getNodeLength, startContent } from '../dom/walkNodes';

/** Whether all that the node holds lies in the range. */
export function covers(range: Range, node: Node): boolean {
  const [first, last] = [startContent(node), endContent(node)];
  return range.comparePoint(first, 0) >= 0 && range.comparePoint(last, getNodeLength(last)) <= 0;
}

/** Whether a table is selected as a block, and not the text in it. */
export const isWholeTable = (range: Range | null): boolean =>
  isVqtable(range?.startContainer) && range?.startContainer === range?.endContainer;

import { getNodeLength } from '../base/dom/walkNodes';
import type { RangePoint } from '../base/range/rangePoints';

/** Once a text has been split, WebKit may still tell of an offset beyond its end. */
const pointIn = (container: Node, offset: number): RangePoint => ({
  container,
  offset: Math.min(offset, getNodeLength(container)),
});

/** The ends of the page's selection, in the order in which it was made. */
export function selectionPoints(): [anchor: RangePoint, focus: RangePoint] | undefined {
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = document.getSelection() ?? {};
  if (!anchorNode || !focusNode) return;
  return [pointIn(anchorNode, anchorOffset), pointIn(focusNode, focusOffset)];
}

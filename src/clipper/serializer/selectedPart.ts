import { contains, nodeName, nodeValue, outerNode, parentNode, treeOf } from '../page/dom';

/**
 * Elements may draw a tree of their own, with slots for what stands in them. This is the place at which a tree shows
 * a node: the node itself, or the slot or element through which it comes there.
 */
function placeIn(tree: Node, node: Node): Node | null {
  let place: Node | null = node;
  while (place && treeOf(place) !== tree) place = (place as Element | Text).assignedSlot ?? outerNode(place);
  return place;
}

/** Whether the page shows the other node before this one, or behind it, and not around or in it. */
function shows(other: Node, side: 'before' | 'behind', node: Node): boolean {
  for (let own: Node | null = node; own; own = outerNode(treeOf(own))) {
    const place = placeIn(treeOf(own), other);
    if (!place) continue;
    const order = own.compareDocumentPosition(place);
    return (
      order === (side === 'before' ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING)
    );
  }
  return false;
}

/** A range knows only the nodes of one tree, but the page shows those of others among them. */
function isOutside(node: Node, range: Range): boolean {
  const { commonAncestorContainer: around, startContainer, endContainer } = range;
  const place = placeIn(treeOf(around), node) ?? node;
  if (place !== around && !range.intersectsNode(place)) return true;
  return place !== node && (shows(startContainer, 'behind', node) || shows(endContainer, 'before', node));
}

/** A triple click ends in the next paragraph, at its start. */
export const outsideRange = (element: Element, range: Range): boolean =>
  isOutside(element, range) || (element === range.endContainer && range.endOffset === 0);

/**
 * Where a selection begins amid a row and goes on below it, the row's first cells keep their places: the others
 * would come under the wrong heads.
 */
export function keepsPlace(cell: Element, range: Range): boolean {
  const row = parentNode(cell);
  return (
    /^t[dh]$/i.test(nodeName(cell)) &&
    row !== null &&
    !contains(row, range.commonAncestorContainer) &&
    cell.compareDocumentPosition(range.startContainer) === Node.DOCUMENT_POSITION_FOLLOWING
  );
}

export function textInRange(node: Node, range: Range | null | undefined): string {
  const text = nodeValue(node) ?? '';
  if (!range) return text;
  if (isOutside(node, range)) return '';
  const start = node === range.startContainer ? range.startOffset : 0;
  return node === range.endContainer ? text.slice(start, range.endOffset) : text.slice(start);
}

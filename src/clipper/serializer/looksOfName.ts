import { computedStyleOf, getAttribute, isElement, nodeName, outerNode } from '../page/dom';
import type { StyleMap } from './cascade';

/** A drawing's words stand where they were put; in the clip each gets a line, or they would run together. */
const isPlacedText = (element: Element) =>
  /^tspan$/i.test(nodeName(element)) && getAttribute(element, 'x') !== null;

/** Every child of such a box counts as a block, whatever its name. */
function isInRow(element: Element): boolean {
  const outer = outerNode(element);
  return isElement(outer) && /(?:flex|grid)$/.test(computedStyleOf(outer).display);
}

/**
 * Browsers show some elements as blocks, or marked, by their names alone. Where the clip calls them `span`,
 * their style says so.
 */
export function keepLooksOfName(element: Element, map: StyleMap): void {
  const { display, backgroundColor, color } = computedStyleOf(element);
  if (!map.has('display') && ((display === 'block' && !isInRow(element)) || isPlacedText(element)))
    map.set('display', { value: 'block' });
  if (/^mark$/i.test(nodeName(element)) && ![...map.keys()].some(name => /^background/.test(name))) {
    map.set('background-color', { value: backgroundColor });
    map.set('color', { value: color });
  }
}

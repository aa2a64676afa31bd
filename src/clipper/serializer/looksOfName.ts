import { computedStyleOf, getAttribute, nodeName } from '../page/dom';
import type { StyleMap } from './cascade';

/** A drawing's words stand where they were put; in the clip each gets a line, or they would run together. */
const isPlacedText = (element: Element) =>
  /^tspan$/i.test(nodeName(element)) && getAttribute(element, 'x') !== null;

/**
 * Browsers show some elements as blocks, or marked, by their names alone. Where the clip calls them `span`,
 * their style says so.
 */
export function keepLooksOfName(element: Element, map: StyleMap): void {
  const { display, backgroundColor, color } = computedStyleOf(element);
  if (!map.has('display') && (display === 'block' || isPlacedText(element)))
    map.set('display', { value: 'block' });
  if (/^mark$/i.test(nodeName(element)) && ![...map.keys()].some(name => /^background/.test(name))) {
    map.set('background-color', { value: backgroundColor });
    map.set('color', { value: color });
  }
}

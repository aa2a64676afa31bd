import { computedStyleOf, getAttribute, isElement, nodeName, outerNode } from '../page/dom';
import type { StyleMap } from './cascade';
import { mathMl } from './formula';

/** A drawing's words stand where they were put; in the clip each gets a line, or they would run together. */
const isPlacedText = (element: Element) =>
  /^tspan$/i.test(nodeName(element)) && getAttribute(element, 'x') !== null;

/** Safari's engine draws each part of a formula as a block. The clip writes them in one line. */
const isFormulaPart = (element: Element) =>
  element.namespaceURI === mathMl && !/^math$/i.test(nodeName(element));

/** What floats, is put somewhere or stands in a row counts as a block, whatever its name. */
function isMadeBlock(element: Element): boolean {
  const { position, cssFloat } = computedStyleOf(element);
  if (/^(?:absolute|fixed)$/.test(position) || cssFloat !== 'none') return true;
  const outer = outerNode(element);
  return isElement(outer) && /(?:flex|grid)$/.test(computedStyleOf(outer).display);
}

/** Whether the page shows it as a block where it would by itself stand in a line. */
export const isShownAsBlock = (element: Element) =>
  /^(?:block|flex|grid)$/.test(computedStyleOf(element).display) &&
  !isMadeBlock(element) &&
  !isFormulaPart(element);

/**
 * Browsers show some elements as blocks, or marked, by their names alone. Where the clip calls them `span`,
 * their style says so.
 */
export function keepLooksOfName(element: Element, map: StyleMap): void {
  const { backgroundColor, color } = computedStyleOf(element);
  if (!map.has('display') && (isShownAsBlock(element) || isPlacedText(element)))
    map.set('display', { value: 'block' });
  if (!/^mark$/i.test(nodeName(element))) return;
  if (![...map.keys()].some(name => /^background/.test(name)))
    map.set('background-color', { value: backgroundColor });
  if (!map.has('color')) map.set('color', { value: color });
}

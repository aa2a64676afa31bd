import { computedStyleOf, documentOf, isElement, outerNode, queryAll } from '../page/dom';
import type { StyleMap } from './cascade';

const isLight = (colour: string) =>
  /^rgb/.test(colour) && colour.match(/\d+/g)!.every((channel, i) => i > 2 || Number(channel) > 200);

/** Below a picture that stands in a line is room for the feet of letters. */
const gapBelow = 10;

function isBehind(picture: Element, inner: DOMRect): boolean {
  const outer = picture.getBoundingClientRect();
  return (
    outer.top <= inner.top &&
    outer.bottom + gapBelow >= inner.bottom &&
    outer.left <= inner.left &&
    outer.right >= inner.right
  );
}

/** Whether a picture or a gradient is behind the element, and no colour in which its light words could be read. */
function standsOnPicture(element: Element): boolean {
  let hasPicture = false;
  for (let outer: Node | null = element; isElement(outer); outer = outerNode(outer)) {
    const { backgroundColor, backgroundImage } = computedStyleOf(outer);
    if (/^rgb\(/.test(backgroundColor)) {
      if (isLight(backgroundColor)) break;
      return false;
    }
    hasPicture ||= backgroundImage !== 'none';
  }
  if (hasPicture) return true;
  const place = element.getBoundingClientRect();
  return [...queryAll(documentOf(element), 'img, video')].some(each => isBehind(each, place));
}

/**
 * Notes have no pictures or gradients behind words. Without them light words could not be seen, nor transparent ones,
 * through which a gradient shows or, in a viewer of documents, the page.
 */
export function keepWordsSeen(element: Element, map: StyleMap): void {
  if (!map.has('color')) return;
  const { color } = computedStyleOf(element);
  if (color === 'rgba(0, 0, 0, 0)') map.delete('color');
  else if (isLight(color) && standsOnPicture(element))
    map.set('background-color', { value: '#333', score: Number.MAX_SAFE_INTEGER });
}

import { documentOf, isElement, matches, nodeValue, parentNode, queryAll, queryFirst } from '../page/dom';
import { pictureToStandIn } from '../utils/waitingPicture';
import { isOnlyHeard } from './unseen';
import { nodeAllowed, transformNode } from './vocabulary';

/** Whether a clip has any words of the element: those of most buttons, and what a drawing is called, stay out. */
function hasWords(element: Element): boolean {
  const texts = documentOf(element).createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    if (!nodeValue(texts.currentNode)?.trim()) continue;
    let outer = parentNode(texts.currentNode);
    while (isElement(outer) && outer !== element && nodeAllowed(transformNode(outer)) && !isOnlyHeard(outer))
      outer = parentNode(outer);
    if (outer === element) return true;
  }
  return false;
}

/**
 * Pages offer to share or save an article by a list of signs, of which, or of some, only the bullets would be left; the
 * box of those at a heading would be one more, without words.
 */
export const isListOfSigns = (element: Element) =>
  matches(element, 'ul, ol, li, :is(h1, h2, h3, h4, h5, h6) div') &&
  queryFirst(element, 'button, svg, i') !== null &&
  queryFirst(element, 'img, video, audio, canvas, iframe') === null &&
  !hasWords(element) &&
  ![...queryAll(element, '*')].some(pictureToStandIn);

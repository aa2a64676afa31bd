import { closest, matches, queryAll, queryFirst } from '../page/dom';
import { backgroundPicture, pictureToStandIn } from '../utils/waitingPicture';
import { hasWords } from './signs';
import { nodeAllowed, transformNode } from './vocabulary';

/** Shops have a button with a small picture for each that they can show large, and the clip has no such buttons. */
function isInClip(picture: Element): boolean {
  const button = closest(picture, 'button');
  return !button || nodeAllowed(transformNode(button));
}

/**
 * Pages offer to share or save an article by a list of signs, of which, or of some, only the bullets would be left; the
 * box of those at a heading would be one more, without words.
 */
export const isListOfSigns = (element: Element) =>
  matches(element, 'ul, ol, li, :is(h1, h2, h3, h4, h5, h6) div') &&
  queryFirst(element, 'a, button, svg, i') !== null &&
  ![...queryAll(element, 'img, video, audio, canvas, iframe')].some(isInClip) &&
  !hasWords(element) &&
  ![...queryAll(element, '*')].some(part => pictureToStandIn(part) ?? backgroundPicture(part));

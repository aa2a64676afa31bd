import { matches, queryAll, queryFirst } from '../page/dom';
import { pictureToStandIn } from '../utils/waitingPicture';
import { hasWords } from './unseen';

/**
 * Pages offer to share or save an article by a list of signs, of which, or of some, only the bullets would be left; the
 * box of those at a heading would be one more, without words.
 */
export const isListOfSigns = (element: Element) =>
  matches(element, 'ul, ol, li, :is(h1, h2, h3, h4, h5, h6) div') &&
  queryFirst(element, 'a, button, svg, i') !== null &&
  queryFirst(element, 'img, video, audio, canvas, iframe') === null &&
  !hasWords(element) &&
  ![...queryAll(element, '*')].some(pictureToStandIn);

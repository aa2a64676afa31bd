import { matches, queryFirst } from '../page/dom';
import { isLeftBySelection } from './lineNumbers';

/** Encyclopedias offer to edit each part behind its heading. */
export const isHeadingsButton = (element: Element): boolean =>
  matches(element, ':is(h1, h2, h3, h4, h5, h6) > span, :is(h1, h2, h3, h4, h5, h6) + span') &&
  queryFirst(element, 'a') !== null &&
  isLeftBySelection(element);

import { atLinkBoundary, linkFor } from '../dom/links';
import { newerCard } from '../dom/nodeKinds';
import { closest } from '../dom/walkNodes';

/** The range's text, without what cards hide. */
export function shownText(range: Range): string {
  const content = range.cloneContents();
  for (const hidden of content.querySelectorAll('var')) hidden.remove();
  return content.textContent ?? '';
}

function isAtStart(card: Node, { startContainer, startOffset }: Range): boolean {
  const before = document.createRange();
  before.setStart(card, 0);
  before.setEnd(startContainer, startOffset);
  return !shownText(before);
}

/** A card of the newer editor keeps its title and the like hidden before its address, where no selection begins. */
export function withWholeCard(given: Range): Range {
  const card = closest(given.startContainer, 'a');
  if (!card?.querySelector('var') || !isAtStart(card, given)) return given;
  const range = given.cloneRange();
  range.setStartBefore(card);
  return range;
}

function beside(link: Node, caret: Range): Range {
  const place = document.createRange();
  if (isAtStart(link, caret)) place.setStartBefore(link);
  else place.setStartAfter(link);
  place.collapse(true);
  return place;
}

/** Where something comes in: of its cards the newer editor reads only what it has written there itself. */
export function besideCard(caret: Range): Range {
  const card = closest(caret.startContainer, newerCard);
  return card ? beside(card, caret) : caret;
}

/** Where a picture or a file comes in: at the edge of a link it is no part of that, which a press on it would open. */
export function besideLink(caret: Range): Range {
  const link = atLinkBoundary(caret) && linkFor(caret.startContainer);
  return link ? beside(link, caret) : besideCard(caret);
}

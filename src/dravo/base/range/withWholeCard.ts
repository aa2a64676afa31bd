import { matches, newerCard } from '../dom/nodeKinds';
import { closest } from '../dom/walkNodes';

/** A card of the newer editor keeps its title and the like hidden before its address, where no selection begins. */
export function withWholeCard(given: Range): Range {
  const card = closest(given.startContainer, 'a');
  if (!card?.querySelector('var')) return given;
  const before = document.createRange();
  before.setStart(card, 0);
  before.setEnd(given.startContainer, given.startOffset);
  const isHidden = (node: Node) => !node.textContent || matches(node, 'var');
  if (![...before.cloneContents().childNodes].every(isHidden)) return given;
  const range = given.cloneRange();
  range.setStartBefore(card);
  return range;
}

/** The range's text, without what cards hide. */
export function shownText(range: Range): string {
  const content = range.cloneContents();
  for (const hidden of content.querySelectorAll('var')) hidden.remove();
  return content.textContent ?? '';
}

/** Where something comes in: of its cards the newer editor reads only what it has written there itself. */
export function besideCard(caret: Range): Range {
  const card = closest(caret.startContainer, newerCard);
  if (!card) return caret;
  const before = document.createRange();
  before.setStart(card, 0);
  before.setEnd(caret.startContainer, caret.startOffset);
  const place = document.createRange();
  if (shownText(before)) place.setStartAfter(card);
  else place.setStartBefore(card);
  place.collapse(true);
  return place;
}

import {
  closest,
  computedStyleOf,
  documentOf,
  isElement,
  matches,
  nodeValue,
  parentNode,
  queryAll,
  queryFirst,
  textContent,
} from '../page/dom';
import { sumOf } from '../page/sumOf';
import { hasPicture, isLargePicture, isPictureToCome } from '../utils/waitingPicture';
import type { StyleMap } from './cascade';
import { isFontIcon } from './fontIcon';
import { nodeAllowed, transformNode } from './vocabulary';

/** Whether the declarations leave a place, but nothing to be seen in it. */
export const isUnseen = (map: StyleMap): boolean =>
  /^(?:hidden|collapse)/.test(map.get('visibility')?.value ?? '') || Number(map.get('opacity')?.value) === 0;

/** Farther to the left than any slide that waits for its turn. */
const leastAway = 5000;

/** Whether the page keeps the text out of sight, for those who listen. A formula is there only in theirs. */
export function isHeard(element: Element): boolean {
  const { position, overflow, left } = computedStyleOf(element);
  if (position !== 'absolute' || queryFirst(element, 'math, img')) return false;
  const { width, height } = element.getBoundingClientRect();
  return Number.parseFloat(left) < -leastAway || (overflow === 'hidden' && width <= 1 && height <= 1);
}

/** Whether a clip has any words of the element: those of most buttons and signs, and what a drawing is called, stay out. */
export function hasWords(element: Element): boolean {
  const texts = documentOf(element).createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    if (!nodeValue(texts.currentNode)?.trim()) continue;
    let outer = parentNode(texts.currentNode);
    while (isElement(outer) && outer !== element && nodeAllowed(transformNode(outer)) && !isSign(outer))
      outer = parentNode(outer);
    if (outer === element) return true;
  }
  return false;
}

const isSign = (element: Element) => isHeard(element) || isFontIcon(element);

/** Stars often have a box of their own. What enlarges or turns pictures counts them there. */
const holdsOnlySigns = (box: Element) =>
  matches(box, 'div, p') &&
  queryFirst(box, ':empty') !== null &&
  queryFirst(box, 'img, video, button, [role=button], input') === null &&
  !hasWords(box);

/**
 * Stars and tables say "4 of 5" or "Late" by signs, which the clip doesn't have. A link that is a sign says what it does,
 * and a sign behind its words where it opens.
 */
function standsForSign(element: Element): boolean {
  const outer = parentNode(element);
  if (!isElement(outer)) return false;
  const link = closest(outer, 'a, button');
  const hasNumber = /\p{N}/u.test(textContent(element) ?? '');
  const isValue = !link || (hasNumber && hasWords(link));
  if (isValue && hasNumber && holdsOnlySigns(outer)) return true;
  const box = closest(outer, isValue ? 'td, th, dd, i, span, abbr' : 'td, th, dd');
  return box !== null && queryFirst(box, 'input') === null && !hasWords(box);
}

/** Most such texts say once more what stands beside them. Some introduce it, such as an old price, or who says it. */
export const isOnlyHeard = (element: Element) =>
  isHeard(element) && !/[:：]\s*$/.test(textContent(element) ?? '') && !standsForSign(element);

const texts = 'h1, h2, h3, h4, h5, h6, p, table, pre, blockquote';

/** Hints and labels are shorter, and menus are links. */
const leastParagraph = 80;

function isParagraph(element: Element): boolean {
  const lettersOf = (part: Element) => (textContent(part) ?? '').replace(/\s+/g, ' ').length;
  const others = Array.from(queryAll(element, 'a, button, script, style'));
  return lettersOf(element) - sumOf(others, lettersOf) >= leastParagraph;
}

const holdsText = (element: Element) =>
  matches(element, `${texts}, li`) ||
  queryFirst(element, texts) !== null ||
  isParagraph(element) ||
  hasPicture(element);

function isUnseenIn(box: Element, text: Node): boolean {
  for (let outer = parentNode(text); isElement(outer) && outer !== box; outer = parentNode(outer)) {
    const { opacity, visibility } = computedStyleOf(outer);
    if (Number(opacity) === 0 || visibility === 'hidden') return true;
  }
  return false;
}

/** So many words tell whether a line is to come. */
const wordsAsked = 20;

/** Headings and paragraphs also come word by word: then none of theirs is seen. A hint stands beside others. */
function comesByWords(element: Element): boolean {
  const box = closest(element, 'h1, h2, h3, h4, h5, h6, p, blockquote');
  if (!box) return false;
  const texts = documentOf(element).createTreeWalker(box, NodeFilter.SHOW_TEXT);
  for (let asked = 0; asked < wordsAsked && texts.nextNode(); ) {
    if (!nodeValue(texts.currentNode)?.trim()) continue;
    if (!isUnseenIn(box, texts.currentNode)) return false;
    asked++;
  }
  return true;
}

/**
 * Pages and their sections fade in, many of them only when the reader comes near, and the clip may be taken
 * before; so do pictures. What is unseen for another reason lies over the page, or in a line, or is a menu.
 */
export function isToCome(element: Element, isTransparent: boolean): boolean {
  if (isPictureToCome(element)) return true;
  const { position, display, cssFloat } = computedStyleOf(element);
  if (!/^(?:static|relative)$/.test(position)) return false;
  if (/^inline/.test(display)) return isLargePicture(element) || comesByWords(element);
  return (isTransparent && cssFloat === 'none') || holdsText(element);
}

export const lengthOf = (element: Element) => textContent(element)?.length ?? 0;

/**
 * Menus and hints that wait for the pointer have no words in the clip: not every note knows how to hide them.
 * What holds most of the clip is only about to be seen.
 */
export function hidesTexts(element: Element, map: StyleMap, isWithinHidden: boolean, whole: number): boolean {
  if (isUnseen(map)) return lengthOf(element) * 2 < whole;
  return isWithinHidden && !map.get('visibility')?.value.startsWith('visible');
}

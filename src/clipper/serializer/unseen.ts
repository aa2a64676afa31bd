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
import { hasPicture, isDrawnByBox, isLargePicture, isPictureToCome } from '../utils/waitingPicture';
import type { StyleMap } from './cascade';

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
  // In a sign that turns, the corners reach farther.
  const { offsetWidth = width, offsetHeight = height } = element as Partial<HTMLElement>;
  const isPoint = Math.min(width, offsetWidth) <= 1 && Math.min(height, offsetHeight) <= 1;
  return Number.parseFloat(left) < -leastAway || (overflow === 'hidden' && isPoint);
}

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
  if (isPictureToCome(element) || isDrawnByBox(element)) return true;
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

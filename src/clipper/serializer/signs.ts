import {
  closest,
  documentOf,
  getAttribute,
  isElement,
  matches,
  nextSibling,
  nodeType,
  nodeValue,
  parentNode,
  previousSibling,
  queryAll,
  queryFirst,
  textContent,
} from '../page/dom';
import { isFontIcon } from './fontIcon';
import { isHeard } from './unseen';
import { nodeAllowed, transformNode } from './vocabulary';

/** Whether a clip has any words of the element: those of most buttons and signs, and what a drawing is called, stay out. */
export function hasWords(element: Element): boolean {
  const texts = documentOf(element).createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    if (!nodeValue(texts.currentNode)?.trim()) continue;
    let outer = parentNode(texts.currentNode);
    while (isElement(outer) && nodeAllowed(transformNode(outer)) && !isFontIcon(outer) && !isHeard(outer)) {
      if (outer === element) return true;
      outer = parentNode(outer);
    }
  }
  return false;
}

const controls =
  'a, button, label, summary, input, [role=button], [role=radio], [role=slider], [role=status]';
const noSigns = `${controls}, img, video, canvas, iframe, table`;

/** Larger places wait for something, such as an advertisement, or frame what follows. */
function isSign(part: Element): boolean {
  const { width, height } = part.getBoundingClientRect();
  return Math.min(width, height) > 3 && (matches(part, 'svg') || (width < 300 && height < 80));
}

/** What turns on and on says that something is still to come. */
const isWaiting = (element: Element) =>
  element.getAnimations({ subtree: true }).some(({ effect }) => effect?.getTiming().iterations === Infinity);

/** Whether the page shows something there of which the clip has nothing. */
function isDrawing(node: Node): boolean {
  if (!isElement(node) || matches(node, noSigns) || queryFirst(node, noSigns) || hasWords(node)) return false;
  return (isSign(node) || Array.from(queryAll(node, '*')).some(isSign)) && !isWaiting(node);
}

const isShown = (node: Node) =>
  isElement(node)
    ? node.getBoundingClientRect().width > 1 && !isHeard(node)
    : nodeType(node) === 3 && Boolean(nodeValue(node)?.trim());

/** Calendars and maps have thousands of signs in a row. */
const mostPassed = 20;

/** What stands next to the element on either side, or to what is around it alone. */
function beside(element: Element, isPassed: (node: Node) => boolean): Node[] {
  const found = [previousSibling, nextSibling].flatMap(next => {
    let node = next(element);
    for (let passed = 0; node && passed < mostPassed && isPassed(node); passed++) node = next(node);
    return node ?? [];
  });
  const outer = parentNode(element);
  return found.length > 0 || !isElement(outer) ? found : beside(outer, isPassed);
}

const lineOf = (text: string | null) => text?.replace(/\s+/g, ' ').trim() ?? '';

/** Whether the whole words stand first in the line. Pages often have no blank between their boxes. */
const begins = (line: string, words: string) =>
  words !== '' &&
  line.startsWith(words) &&
  !/^(?:\p{L}\p{Ll}|\p{N}[.,]?\p{N})/u.test(words.slice(-1) + line.slice(words.length));

/** A number often stands beside its stars, and the name beside a face. */
function isSaidBeside(element: Element, words: string): boolean {
  const said = lineOf(words);
  return beside(element, node => !isShown(node) || isDrawing(node)).some(node => {
    const line = lineOf(textContent(node));
    return begins(line, said) || begins(said, line);
  });
}

function isByDrawing(element: Element): boolean {
  const outer = parentNode(element);
  return beside(element, node => !isShown(node)).some(isDrawing) || (isElement(outer) && isDrawing(outer));
}

/**
 * Stars, ticks and flags are drawn: the words beside a drawing, or in it, say what it shows, and so do those that a table's
 * cell has alone. Those of a link say what it does, unless they are a value amid its words.
 */
function standsForSign(element: Element, words: string, isDrawn = isByDrawing): boolean {
  const cell = closest(element, 'td, th, dd');
  if (cell && !queryFirst(cell, 'input') && !hasWords(cell)) return true;
  const control = closest(element, controls);
  if (control && !(/\p{N}/u.test(words) && hasWords(control))) return false;
  return isDrawn(element) && !isSaidBeside(element, words);
}

/** What the page calls a drawing for those who listen. Libraries of signs call each of theirs by its file's name. */
export function nameOfDrawing(element: Element): string {
  const name = matches(element, '[role=img]:not(img)') && getAttribute(element, 'aria-label');
  if (!name) return '';
  const isNamed = () => isDrawing(element) && !/^[a-z][a-z\d-]*$/.test(name);
  return standsForSign(element, name, isNamed) ? ` ${name} ` : '';
}

/** Most such texts say once more what stands beside them. Some introduce it, such as an old price, or who says it. */
export function isOnlyHeard(element: Element): boolean {
  if (!isHeard(element)) return false;
  const words = textContent(element) ?? '';
  return !/[:：]\s*$/.test(words) && !standsForSign(element, words);
}

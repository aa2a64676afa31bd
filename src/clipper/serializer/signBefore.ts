import {
  closest,
  computedStyleOf,
  documentOf,
  getAttribute,
  isElement,
  matches,
  outerNode,
  queryAll,
  queryFirst,
  textContent,
} from '../page/dom';
import { escapeHTML } from './escape';
import { isWithinLine, transformNode } from './vocabulary';

const wordsOf = (element: Element) => textContent(element)?.trim() ?? '';

function isSeen(element: Element): boolean {
  const { display, opacity, visibility } = computedStyleOf(element);
  return display !== 'none' && visibility === 'visible' && Number(opacity) > 0;
}

function beginsItem(element: Element): boolean {
  const item = closest(element, 'li');
  if (!item) return false;
  const before = documentOf(element).createRange();
  before.setStart(item, 0);
  before.setEndBefore(element);
  return String(before).trim() === '';
}

/** The box that an item of a list of tasks begins with, also where it stands in a box of its own. */
function taskBoxOf(element: Element): HTMLInputElement | undefined {
  if (!matches(element, 'li *') || wordsOf(element) || queryFirst(element, 'img, svg')) return;
  const [field, ...others] = matches(element, 'input') ? [element] : queryAll(element, 'input');
  if (!field || others.length > 0 || getAttribute(field, 'type')?.toLowerCase() !== 'checkbox') return;
  return isSeen(field) && beginsItem(field) ? (field as HTMLInputElement) : undefined;
}

const bullet = /^(?:[•●○◦∙·▪■‣▸►✓✔✗✘–—-]|\d{1,2}[.)]|\p{Extended_Pictographic}\ufe0f?)$/u;

/** Steps are numbered in the order of their boxes. Other numbers say how many votes or answers there are. */
function isNumberOfStep(element: Element, sign: string): boolean {
  const box = element.parentElement;
  if (!/^\d{1,2}$/.test(sign) || element.previousElementSibling || !box) return false;
  const steps = Array.from(box.parentElement?.children ?? []).filter(
    ({ className }) => className === box.className,
  );
  return steps.length > 1 && steps.indexOf(box) + 1 === Number(sign);
}

/** Whether the element holds only the bullet or the number of the text that the page shows beside it. */
function isBulletOfNext(element: Element): boolean {
  const next = element.nextElementSibling;
  if (!next || matches(element, 'li, dt, dd, th, td') || isInGrid(element)) return false;
  const sign = wordsOf(element);
  if (!bullet.test(sign) && !isNumberOfStep(element, sign)) return false;
  const words = wordsOf(next);
  if (!words || (/^\d/.test(sign) && /^\d/.test(words)) || isWithinLine(transformNode(next))) return false;
  const [a, b] = [element, next].map(each => each.getBoundingClientRect());
  return a.width > 0 && a.right <= b.left + 1 && a.top < b.bottom && b.top < a.bottom;
}

/**
 * What the page shows at the side of the words that follow. A note has boxes only before its tasks, and no columns: the
 * sign would have a line of its own.
 */
export function signBefore(element: Element): string {
  const box = taskBoxOf(element);
  if (box) return `<vq-todo checked="${box.checked}"></vq-todo>`;
  return isBulletOfNext(element) ? `<span>${escapeHTML(wordsOf(element))}</span> ` : '';
}

/** What stands in a grid keeps its place there, or all that follows would move. */
export function isInGrid(element: Element): boolean {
  const outer = outerNode(element);
  return isElement(outer) && /grid$/.test(computedStyleOf(outer).display);
}

import {
  closest,
  computedStyleOf,
  documentOf,
  getAttribute,
  matches,
  queryAll,
  queryFirst,
  textContent,
} from '../page/dom';
import { escapeHTML } from './escape';
import { isSignOfItem } from './signOfItem';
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
  if (!next || matches(element, 'li, dt, dd, th, td')) return false;
  const sign = wordsOf(element);
  if (!bullet.test(sign) && !isNumberOfStep(element, sign)) return false;
  const words = wordsOf(next);
  if (!words || (/^\d/.test(sign) && /^\d/.test(words)) || isWithinLine(transformNode(next))) return false;
  const [a, b] = [element, next].map(each => each.getBoundingClientRect());
  return a.width > 0 && a.right <= b.left + 1 && a.top < b.bottom && b.top < a.bottom;
}

/** Whether the element is what a list's item has in place of a bullet or number. */
function isSignOfList(element: Element): boolean {
  const item = closest(element, 'li');
  const sign = wordsOf(element);
  return item !== null && isSignOfItem(sign, item) && wordsOf(item) !== sign && beginsItem(element);
}

/**
 * What the page shows at the side of the words that follow; no value for other elements. A note has boxes only before its
 * tasks, and no columns: the sign would have a line of its own.
 */
export function signBefore(element: Element): string | undefined {
  const box = taskBoxOf(element);
  if (box) return `<vq-todo checked="${box.checked}"></vq-todo>`;
  if (isSignOfList(element)) return '';
  return isBulletOfNext(element) ? `${escapeHTML(wordsOf(element))} ` : undefined;
}

import {
  closest,
  computedStyleOf,
  isElement,
  matches,
  outerNode,
  queryFirst,
  textContent,
} from '../page/dom';

function canBeSelected(element: Element): boolean {
  const { userSelect, webkitUserSelect } = computedStyleOf(element);
  return (userSelect || webkitUserSelect) !== 'none';
}

/** Many highlighters put all numbers into one cell, and all code into the next. */
const hasOwnCell = (element: Element) =>
  matches(element, 'tr:only-child > td:first-child > pre') &&
  queryFirst(closest(element, 'tr') as Element, 'td + td pre') !== null;

/** Numbers of lines are no part of their code: they lie beside it, or can't be selected with it. */
export function isLineNumber(element: Element): boolean {
  const text = matches(element, 'pre, pre *') ? (textContent(element) ?? '') : '';
  if (!/^[\s\d]+$/.test(text) || !/\d/.test(text)) return false;
  const outer = outerNode(element);
  return (
    hasOwnCell(element) ||
    computedStyleOf(element).position === 'absolute' ||
    (isElement(outer) && canBeSelected(outer) && !canBeSelected(element))
  );
}

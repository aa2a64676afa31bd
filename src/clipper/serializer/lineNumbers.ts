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

/** Whether it can't be selected with the text around it. */
export function isLeftBySelection(element: Element): boolean {
  const outer = outerNode(element);
  return isElement(outer) && canBeSelected(outer) && !canBeSelected(element);
}

const isNumbers = (text: string | null) => /^\s*\d[\s\d]*$/.test(text ?? '');

/** Many highlighters put all numbers into one cell, and all code into the next. Examples in a table have a head. */
function hasOwnCell(element: Element): boolean {
  const cell = closest(element, 'tbody:only-child > tr:only-child > td:first-child');
  return (
    cell !== null &&
    isNumbers(textContent(cell)) &&
    queryFirst(outerNode(cell) as Element, 'td + td pre') !== null
  );
}

/** Numbers of lines are no part of their code: they lie beside it, or can't be selected with it. */
export function isLineNumber(element: Element): boolean {
  if (!matches(element, 'pre, pre *') || !isNumbers(textContent(element))) return false;
  return (
    hasOwnCell(element) || computedStyleOf(element).position === 'absolute' || isLeftBySelection(element)
  );
}

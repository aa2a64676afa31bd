import { computedStyleOf, isElement, matches, outerNode, textContent } from '../page/dom';

function canBeSelected(element: Element): boolean {
  const { userSelect, webkitUserSelect } = computedStyleOf(element);
  return (userSelect || webkitUserSelect) !== 'none';
}

/** Numbers of lines are no part of their code: they lie beside it, or can't be selected with it. */
export function isLineNumber(element: Element): boolean {
  const text = matches(element, 'pre *') ? (textContent(element) ?? '') : '';
  if (!/^[\s\d]+$/.test(text) || !/\d/.test(text)) return false;
  const outer = outerNode(element);
  return (
    computedStyleOf(element).position === 'absolute' ||
    (isElement(outer) && canBeSelected(outer) && !canBeSelected(element))
  );
}

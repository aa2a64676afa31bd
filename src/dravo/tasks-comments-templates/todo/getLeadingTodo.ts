import { isWhitespaceNode } from '../../base/dom/nodeKinds';
import { isTodo } from './todo';

/** The check box that the line begins with. */
export function getLeadingTodo(paragraph: Node): HTMLElement | null {
  let first = paragraph.firstChild;
  while (first && isWhitespaceNode(first)) first = first.nextSibling;
  return isTodo(first) ? first : null;
}

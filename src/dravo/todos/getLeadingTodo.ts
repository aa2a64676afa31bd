import { isWhitespaceNode } from '../base/dom/nodeKinds';
import { isTodo } from './todo';

/** The check box that the line begins with, be it inside the formatting of the line's first words. */
export function getLeadingTodo(paragraph: Node): HTMLElement | null {
  let first: Node | null = paragraph.firstChild;
  while (first && !isTodo(first)) first = isWhitespaceNode(first) ? first.nextSibling : first.firstChild;
  return first;
}

import { isWhitespaceNode } from './nodeKinds';

export const isTodo = (node: Node | null): node is HTMLElement =>
  node instanceof Element && node.matches('.vq-todo, .-vq-todo');

/** The check box that the line begins with, be it inside the formatting of the line's first words. */
export function getLeadingTodo(paragraph: Node): HTMLElement | null {
  let first: Node | null = paragraph.firstChild;
  while (first && !isTodo(first)) first = isWhitespaceNode(first) ? first.nextSibling : first.firstChild;
  return first;
}

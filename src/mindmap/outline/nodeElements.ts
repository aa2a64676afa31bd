import { NODE_CLASSNAME, TREE_CONTAINER_ID } from './constants';

export const treeContainer = (): HTMLElement | null => document.getElementById(TREE_CONTAINER_ID);

/** Every node is one element, which holds its own row and then the elements of its shown children. */
export const nodeElementOf = (element: Element | null | undefined): HTMLElement | null =>
  element?.closest<HTMLElement>(`.${NODE_CLASSNAME}`) ?? null;

/** Node ids come from notes: another element of the page may have the same one. */
export const elementOfNode = (id: string): HTMLElement | null =>
  id ? document.querySelector(`.${NODE_CLASSNAME}#${CSS.escape(id)}`) : null;

/**
 * The node whose own row is at a place where the pointer is over a node that holds it: beside the row, say, where that
 * steps in.
 */
export function nodeInside(holder: Element, isPlace: (box: DOMRect) => boolean): Element | undefined {
  const isThere = (element: Element) => isPlace(element.getBoundingClientRect());
  let node: Element | undefined = holder;
  while (node && !isThere(node.firstElementChild!)) node = [...node.children].slice(1).find(isThere);
  return node;
}

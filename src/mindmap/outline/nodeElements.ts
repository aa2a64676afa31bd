import { NODE_CLASSNAME, TREE_CONTAINER_ID } from './constants';

export const treeContainer = (): HTMLElement | null => document.getElementById(TREE_CONTAINER_ID);

/** Every node is one element, which holds its own row and then the elements of its shown children. */
export const nodeElementOf = (element: Element | null | undefined): HTMLElement | null =>
  element?.closest<HTMLElement>(`.${NODE_CLASSNAME}`) ?? null;

/** Node ids come from notes: another element of the page may have the same one. */
export const elementOfNode = (id: string): HTMLElement | null =>
  id ? document.querySelector(`.${NODE_CLASSNAME}#${CSS.escape(id)}`) : null;

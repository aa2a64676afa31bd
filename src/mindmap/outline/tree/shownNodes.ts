import { NODE_CLASSNAME } from '../constants';

/** Every node is one element, which holds its own row and then the elements of its shown children. */
export const nodeElementOf = (element: Element | null | undefined): HTMLElement | null =>
  element?.closest<HTMLElement>(`.${NODE_CLASSNAME}`) ?? null;

const asNode = (element: Element | null | undefined): HTMLElement | null =>
  element?.classList.contains(NODE_CLASSNAME) ? (element as HTMLElement) : null;

export const parentNodeOf = (element: Element | null | undefined) =>
  asNode(nodeElementOf(element)?.parentElement);
export const previousSiblingOf = (element: Element | null | undefined) =>
  asNode(nodeElementOf(element)?.previousElementSibling);
export const nextSiblingOf = (element: Element | null | undefined) =>
  asNode(nodeElementOf(element)?.nextElementSibling);

/** The node shown directly above. */
export function getPreviousNodeBasedOn(element: Element | null | undefined): HTMLElement | null {
  const above = previousSiblingOf(element);
  if (!above) return parentNodeOf(element);
  return [...above.querySelectorAll<HTMLElement>(`.${NODE_CLASSNAME}`)].at(-1) ?? above;
}

/** The next node that is no descendant. */
export function getNextSiblingNodeBasedOn(element: Element | null | undefined): HTMLElement | null {
  for (let node = nodeElementOf(element); node; node = parentNodeOf(node)) {
    const next = nextSiblingOf(node);
    if (next) return next;
  }
  return null;
}

/** The node shown directly below. */
export function getNextNodeBasedOn(element: Element | null | undefined): HTMLElement | null {
  const child = nodeElementOf(element)?.querySelector<HTMLElement>(`:scope > .${NODE_CLASSNAME}`);
  return child ?? getNextSiblingNodeBasedOn(element);
}

/** Node ids come from notes: they may hold anything that a selector would read otherwise. */
export const elementOfNode = (id: string): HTMLElement | null => (id ? document.getElementById(id) : null);

import { isElement, nodeName, outerNode, shownChildren } from '../page/dom';

const isSlot = (node: Node) => nodeName(node) === 'SLOT';

/** What the page shows in an element, also where the element draws itself: slots stand for what is in them. */
export const partsOf = (node: Node): Node[] =>
  Array.from(shownChildren(node)).flatMap(part => (isSlot(part) ? partsOf(part) : [part]));

/** Whose part the element is. */
export function elementAround(element: Element): Element | null {
  let outer: Node | null = element;
  do outer = (isElement(outer) && outer.assignedSlot) || outerNode(outer);
  while (outer && (!isElement(outer) || isSlot(outer)));
  return outer;
}

export function isWithin(inner: Element, outer: Element): boolean {
  let element: Element | null = inner;
  while (element && element !== outer) element = elementAround(element);
  return element !== null;
}

/** The element and all that the page shows in it, in the order of the page. */
export function shownElements(root: Element): Element[] {
  const elements: Element[] = [];
  const waiting: Node[] = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (!isElement(node)) continue;
    elements.push(node);
    for (const part of partsOf(node).reverse()) waiting.push(part);
  }
  return elements;
}

/**
 * In a form, a field named "childNodes" hides the property of that name, and so does a picture named "body"
 * in a document. These go past such names, to what the node's prototype has.
 */
const reader =
  <T extends Node>() =>
  <K extends keyof T>(name: K) =>
  (node: T): T[K] =>
    Reflect.get(Object.getPrototypeOf(node), name, node);

const method =
  <T extends Node, A extends unknown[], R>(name: string) =>
  (node: T, ...args: A): R =>
    Reflect.apply(Object.getPrototypeOf(node)[name], node, args);

const ofNode = reader<Node>();
export const nodeType = ofNode('nodeType');
export const nodeName = ofNode('nodeName');
export const nodeValue = ofNode('nodeValue');
export const parentNode = ofNode('parentNode');
export const childNodes = ofNode('childNodes');
export const firstChild = ofNode('firstChild');
export const nextSibling = ofNode('nextSibling');
export const previousSibling = ofNode('previousSibling');
export const textContent = ofNode('textContent');
export const contains: (outer: Node, inner: Node) => boolean = method('contains');
export const appendChild: <T extends Node>(parent: Node, child: T) => T = method('appendChild');
export const insertBefore: <T extends Node>(parent: Node, child: T, before: Node | null) => T =
  method('insertBefore');

const ofElement = reader<Element>();
export const attributes = ofElement('attributes');
export const innerHTML = ofElement('innerHTML');
/** Elements of unknown kinds have none. */
export const ownStyleOf = reader<Element & Partial<ElementCSSInlineStyle>>()('style');
export const getAttribute: (element: Element, name: string) => string | null = method('getAttribute');
export const closest: (element: Element, selector: string) => Element | null = method('closest');
export const matches: (element: Element, selector: string) => boolean = method('matches');
export const queryAll: <T extends Element = Element>(
  root: Element | Document,
  selector: string,
) => NodeListOf<T> = method('querySelectorAll');
export const queryFirst: <T extends Element = Element>(
  root: Element | Document,
  selector: string,
) => T | null = method('querySelector');

const ofDocument = reader<Document>();
export const bodyOf = ofDocument('body');
export const headOf = ofDocument('head');
export const titleOf = ofDocument('title');
export const addressOf = ofDocument('URL');
export const readyStateOf = ofDocument('readyState');
export const topElementOf = ofDocument('documentElement');
export const styleSheetsOf = ofDocument('styleSheets');
export const createElement: <K extends keyof HTMLElementTagNameMap>(
  document: Document,
  name: K,
) => HTMLElementTagNameMap[K] = method('createElement');

export const shadowRootOf = ofElement('shadowRoot');
export const treeOf: (node: Node) => Node = method('getRootNode');
const assignedTo: (slot: Element) => Node[] = method('assignedNodes');

export const isElement = (node: Node | null): node is Element => node !== null && nodeType(node) === 1;

/**
 * What the page shows inside a node: an element that draws itself shows a tree of its own, and in that tree's
 * slots what the page has put into the element.
 */
export function shownChildren(node: Node): ArrayLike<Node> {
  if (!isElement(node)) return childNodes(node);
  const own = shadowRootOf(node);
  if (own) return childNodes(own);
  if (nodeName(node) === 'SLOT') {
    const assigned = assignedTo(node);
    if (assigned.length > 0) return assigned;
  }
  return childNodes(node);
}

/** The tree that a node stands in, if an element has drawn it for itself. */
export function drawnTreeOf(node: Node): ShadowRoot | undefined {
  const tree = treeOf(node);
  return nodeType(tree) === 11 && 'host' in tree ? (tree as ShadowRoot) : undefined;
}

/** The node around another; around the tree that an element draws, that element. */
export const outerNode = (node: Node): Node | null =>
  parentNode(node) ?? (nodeType(node) === 11 ? ((node as ShadowRoot).host ?? null) : null);

export const documentOf = (node: Node): Document => ofNode('ownerDocument')(node) ?? (node as Document);

export const windowOf = (node: Node): Window => ofDocument('defaultView')(documentOf(node)) ?? window;

export const computedStyleOf = (element: Element, pseudo?: 'before' | 'after'): CSSStyleDeclaration =>
  windowOf(element).getComputedStyle(element, pseudo && `::${pseudo}`);

/** The address of a link as its document resolves it; empty for an `a` that is no HTML link. */
export function linkAddress(element: Element): string {
  const { href } = element as { href?: unknown };
  return typeof href === 'string' ? href : '';
}

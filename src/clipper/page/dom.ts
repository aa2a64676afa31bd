import { reader, realm, uncurry } from './realm';

/** The page's nodes, read so that neither its scripts nor the names of its elements get in the way. */
export const nodeType = reader(realm.Node, 'nodeType');
export const nodeName = reader(realm.Node, 'nodeName');
export const nodeValue = reader(realm.Node, 'nodeValue');
export const parentNode = reader(realm.Node, 'parentNode');
export const childNodes = reader(realm.Node, 'childNodes');
export const firstChild = reader(realm.Node, 'firstChild');
export const nextSibling = reader(realm.Node, 'nextSibling');
export const previousSibling = reader(realm.Node, 'previousSibling');
export const textContent = reader(realm.Node, 'textContent');
export const contains = uncurry(realm.Node.prototype.contains);
export const appendChild = uncurry(realm.Node.prototype.appendChild) as <T extends Node>(
  parent: Node,
  child: T,
) => T;
export const insertBefore = uncurry(realm.Node.prototype.insertBefore) as <T extends Node>(
  parent: Node,
  child: T,
  before: Node | null,
) => T;
export const removeChild = uncurry(realm.Node.prototype.removeChild) as <T extends Node>(
  parent: Node,
  child: T,
) => T;

export const attributes = reader(realm.Element, 'attributes');
export const getAttribute = uncurry(realm.Element.prototype.getAttribute);
export const setAttribute = uncurry(realm.Element.prototype.setAttribute);
export const matches = uncurry(realm.Element.prototype.matches) as (
  element: Element,
  selector: string,
) => boolean;
export const innerHTML = reader(realm.Element, 'innerHTML');
export const queryAll = uncurry(realm.Element.prototype.querySelectorAll) as (
  element: Element,
  selector: string,
) => NodeListOf<Element>;
export const queryFirst = uncurry(realm.Element.prototype.querySelector) as (
  element: Element,
  selector: string,
) => Element | null;

export const offsetWidth = reader(realm.HTMLElement, 'offsetWidth');
export const offsetHeight = reader(realm.HTMLElement, 'offsetHeight');
export const offsetLeft = reader(realm.HTMLElement, 'offsetLeft');
export const offsetTop = reader(realm.HTMLElement, 'offsetTop');

export const bodyOf = reader(realm.Document, 'body');
export const headOf = reader(realm.Document, 'head');
export const titleOf = reader(realm.Document, 'title');
export const addressOf = reader(realm.Document, 'URL');
export const readyStateOf = reader(realm.Document, 'readyState');
export const topElementOf = reader(realm.Document, 'documentElement');
export const styleSheetsOf = reader(realm.Document, 'styleSheets');
export const createElement = uncurry(realm.Document.prototype.createElement) as <
  K extends keyof HTMLElementTagNameMap,
>(
  document: Document,
  name: K,
) => HTMLElementTagNameMap[K];
export const documentQueryAll = uncurry(realm.Document.prototype.querySelectorAll) as <
  T extends Element = Element,
>(
  document: Document,
  selector: string,
) => NodeListOf<T>;
export const documentQuery = uncurry(realm.Document.prototype.querySelector) as <T extends Element = Element>(
  document: Document,
  selector: string,
) => T | null;

const anchorAddress = reader(realm.HTMLAnchorElement, 'href');
const ownerDocument = reader(realm.Node, 'ownerDocument');
const defaultView = reader(realm.Document, 'defaultView');
const computedStyle = realm.getComputedStyle;
const apply = realm.Reflect.apply;

export const isElement = (node: Node | null): node is Element => node !== null && nodeType(node) === 1;

export const documentOf = (node: Node): Document => ownerDocument(node) ?? (node as Document);

export function computedStyleOf(element: Element): CSSStyleDeclaration {
  return apply(computedStyle, defaultView(documentOf(element)) ?? window, [element]);
}

/** The address of a link as its document resolves it; empty for an `a` that is no HTML link. */
export function linkAddress(element: Element): string {
  try {
    return anchorAddress(element as HTMLAnchorElement);
  } catch {
    return '';
  }
}

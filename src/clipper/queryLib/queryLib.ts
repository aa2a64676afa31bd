/*
 * Wraps nodes in a small array-like list with lookup, attributes, styles and sizes, and adds
 * static helpers, among them a page request. The callable takes one node, a window or a list, and
 * find() wraps its results in the same class, so calls can be chained. Getters look at the first
 * entry only, while setters go to every element of the list and return the list itself.
 */
import { computedStyleOf, documentOf, isElement, nodeType } from '../page/dom';
import { sumOf } from '../page/sumOf';

/** A list of nodes as the clipper's components ask it: the part of the host's library that they use. */
export interface Selection {
  readonly length: number;
  readonly [index: number]: Node | Window;
  find(selector: string): Selection;
  attr(name: string): string | undefined;
  attr(name: string, value: string): Selection;
  css(name: string): string | undefined;
  css(name: string, value: string): Selection;
  /** The content box in CSS pixels. */
  width(): number;
  height(): number;
}

/**
 * At most one callback runs for a request; an aborted one calls neither, as nothing listens for
 * that.
 */
export interface PageRequest {
  url: string;
  type?: 'GET';
  dataType?: 'html';
  timeout?: number;
  success?(text: string, status: string, request: XMLHttpRequest): void;
  error?(request: XMLHttpRequest, status: string, error: string): void;
}

export interface QueryLib {
  (nodes: Node | Window | ArrayLike<Node>): Selection;
  contains(outer: Element, inner: Element): boolean;
  map<T, R>(list: ArrayLike<T>, convert: (item: T, index: number) => R | null | undefined): R[];
  ajax(request: PageRequest): XMLHttpRequest;
}

/**
 * What a border-box size holds besides the content, under the names that a computed style uses.
 */
const sides = {
  width: ['paddingLeft', 'paddingRight', 'borderLeftWidth', 'borderRightWidth'],
  height: ['paddingTop', 'paddingBottom', 'borderTopWidth', 'borderBottomWidth'],
} as const;

/**
 * An empty list gives 0, a window its inner size, and a node that is no element the client size of
 * its document's root.
 */
function contentSize(node: Node | Window | undefined, side: 'width' | 'height'): number {
  if (!node) return 0;
  if (!('nodeType' in node)) return side === 'width' ? node.innerWidth : node.innerHeight;
  if (!isElement(node)) {
    const { documentElement } = documentOf(node);
    return side === 'width' ? documentElement.clientWidth : documentElement.clientHeight;
  }
  const style = computedStyleOf(node);
  const size = Number.parseFloat(style[side]);
  // An inline box has no computed size of its own.
  if (Number.isNaN(size)) return node.getBoundingClientRect()[side];
  if (style.boxSizing !== 'border-box') return size;
  // A border-box width of 100px with 10px of padding and 1px of border on both sides gives 100 -
  // 22 = 78.
  return Math.max(0, size - sumOf(sides[side], name => Number.parseFloat(style[name]) || 0));
}

class Nodes implements Selection {
  readonly [index: number]: Node | Window;
  readonly length: number;

  constructor(nodes: ArrayLike<Node | Window>) {
    this.length = nodes.length;
    // The entries are copied, so a live collection that changes later doesn't change this list.
    for (let i = 0; i < nodes.length; i++) (this as Record<number, Node | Window>)[i] = nodes[i];
  }

  /**
   * Undefined for an empty list, a window or a document, which lets the getters return undefined
   * instead of throwing.
   */
  private get first(): Element | undefined {
    const node = this[0];
    return node && 'nodeType' in node && isElement(node) ? node : undefined;
  }

  private each(act: (element: HTMLElement) => void): this {
    for (let i = 0; i < this.length; i++) if (isElement(this[i] as Node)) act(this[i] as HTMLElement);
    return this;
  }

  find(selector: string): Selection {
    // Nested starting nodes find the same descendants, and the set keeps each once, in the order
    // of first finding.
    const found = new Set<Node>();
    for (let i = 0; i < this.length; i++) {
      for (const node of (this[i] as ParentNode).querySelectorAll(selector)) found.add(node);
    }
    return new Nodes([...found]);
  }

  attr(name: string): string | undefined;
  attr(name: string, value: string): this;
  attr(name: string, value?: string): string | undefined | this {
    // A missing attribute is null in the DOM and undefined here; an empty text is still a value.
    if (value === undefined) return this.first?.getAttribute(name) ?? undefined;
    return this.each(element => element.setAttribute(name, value));
  }

  css(name: string): string | undefined;
  css(name: string, value: string): this;
  css(name: string, value?: string): string | undefined | this {
    // setProperty knows hyphenated names only: font-size works, fontSize is ignored.
    if (value !== undefined) return this.each(element => element.style.setProperty(name, value));
    return this.first && computedStyleOf(this.first).getPropertyValue(name);
  }

  width(): number {
    return contentSize(this[0], 'width');
  }

  height(): number {
    return contentSize(this[0], 'height');
  }
}

/**
 * A timeout of 0 means no limit.
 */
function ajax({ url, type = 'GET', timeout = 0, success, error }: PageRequest): XMLHttpRequest {
  const request = new XMLHttpRequest();
  request.open(type, url);
  request.timeout = timeout;
  request.onreadystatechange = () => {
    // The headers are known and the body isn't loading yet: later, overrideMimeType would throw.
    if (request.readyState !== XMLHttpRequest.HEADERS_RECEIVED) return;
    // Old sites name their encoding only inside the page, where a request doesn't look: it is that of this page.
    if (!/charset=/i.test(request.getResponseHeader('Content-Type') ?? ''))
      request.overrideMimeType(`text/html; charset=${document.characterSet}`);
  };
  request.onload = () => {
    // A 304 counts as success.
    const fine = (request.status >= 200 && request.status < 300) || request.status === 304;
    if (fine) success?.(request.responseText, 'success', request);
    else error?.(request, 'error', request.statusText);
  };
  request.onerror = () => error?.(request, 'error', '');
  request.ontimeout = () => error?.(request, 'timeout', 'timeout');
  request.send();
  return request;
}

export const queryLib: QueryLib = Object.assign(
  (nodes: Node | Window | ArrayLike<Node>): Selection => {
    // A form or a select has a length as well, so nodes must be told apart before anything is
    // taken for a list.
    const one = nodes === (nodes as Window).window || nodeType(nodes as Node) !== undefined;
    return new Nodes(one ? [nodes as Node] : (nodes as ArrayLike<Node>));
  },
  {
    // Unlike the DOM's method, this says no when both are the same element.
    contains: (outer: Element, inner: Element) => outer !== inner && outer.contains(inner),
    map: <T, R>(list: ArrayLike<T>, convert: (item: T, index: number) => R | null | undefined): R[] =>
      Array.from(list, convert).filter(item => item != null) as R[],
    ajax,
  },
);

declare module '../page/clipperWindow' {
  interface ClipperGlobals {
    queryLibLuzenta?: QueryLib;
    queryLibForLuzentaComponent?: QueryLib;
  }
}

import { inertDocument } from '../../../common/dom/inertDocument';

type MaybeNode = Node | null | undefined;

export function isTextNode(node: MaybeNode): node is Text {
  return node?.nodeType === Node.TEXT_NODE;
}

export function isElementNode(node: MaybeNode): node is Element {
  return node?.nodeType === Node.ELEMENT_NODE;
}

/** How many offsets a range can have inside the node, less one. */
export function nodeLength(node: MaybeNode): number {
  switch (node?.nodeType) {
    case undefined:
    case Node.DOCUMENT_TYPE_NODE:
    case Node.PROCESSING_INSTRUCTION_NODE:
      return 0;
    case Node.TEXT_NODE:
    case Node.COMMENT_NODE:
      return (node as CharacterData).length;
    default:
      return node!.childNodes.length;
  }
}

const childOrSelf = (node: Node | null, offset: number): Node | null =>
  (isElementNode(node) && node.childNodes[offset]) || node;

export function anchorChildNode(selection: Selection | null): Node | null {
  return selection && childOrSelf(selection.anchorNode, selection.anchorOffset);
}

export function focusChildNode(selection: Selection | null): Node | null {
  return selection && childOrSelf(selection.focusNode, selection.focusOffset);
}

/** The nearest element above the node that matches; a stop tag (upper case) ends the search. */
export function findAncestorElement(
  start: MaybeNode,
  predicate: (element: HTMLElement) => unknown,
  stopTags: string | readonly string[] = 'VQ-NOTE',
  includeSelf = false,
): HTMLElement | null {
  const stops = typeof stopTags === 'string' ? [stopTags] : stopTags;
  let element = includeSelf && isElementNode(start) ? start : start?.parentElement;
  for (; element; element = element.parentElement) {
    if (stops.includes(element.tagName)) return null;
    if (predicate(element as HTMLElement)) return element as HTMLElement;
  }
  return null;
}

export function hasAncestorElement(...search: Parameters<typeof findAncestorElement>): boolean {
  return findAncestorElement(...search) !== null;
}

/** Of the lines of a long text there are more than one call takes arguments: each comes by itself. */
export function replaceWithAll(node: ChildNode, parts: Iterable<Node | string>): void {
  const all = node.ownerDocument!.createDocumentFragment();
  for (const part of [...parts]) all.append(part);
  node.replaceWith(all);
}

export function moveChildren<To extends ParentNode>(from: Node, to: To): To {
  while (from.firstChild) to.append(from.firstChild);
  return to;
}

/** Puts an element of another tag, with the same attributes and children, in the old one's place. */
export function replaceElementTag(element: Element | null | undefined, tag: string): HTMLElement | false {
  if (!element || !tag) return false;
  const replacement = element.ownerDocument.createElement(tag);
  // Attribute nodes, for foreign markup has names that `setAttribute` refuses.
  for (const attribute of element.attributes) replacement.setAttributeNode(attribute.cloneNode() as Attr);
  element.replaceWith(moveChildren(element, replacement));
  return replacement;
}

export function removeNode<T extends Node>(node: T | null | undefined): T | null {
  if (!node?.parentNode) return null;
  node.parentNode.removeChild(node);
  return node;
}

export function removeNodes<T extends Node | Iterable<Node>>(nodes: T): T {
  const list: Iterable<Node> = nodes instanceof Node ? [nodes] : [...(nodes as Iterable<Node>)];
  for (const node of list) removeNode(node);
  return nodes;
}

export function insertAfter(node: Node, reference: Node): void {
  reference.parentNode?.insertBefore(node, reference.nextSibling);
}

export function removeZeroWidthSpaces(node: Node): void {
  if (isTextNode(node)) {
    if (node.data.includes('\u200b')) node.data = node.data.replaceAll('\u200b', '');
  } else for (const child of node.childNodes) removeZeroWidthSpaces(child);
}

/** The nodes of an HTML text, without blank text between them. They stay inert until inserted. */
export function htmlToFragment(html: string): DocumentFragment {
  const scratch = inertDocument.createElement('div');
  scratch.innerHTML = html;
  const fragment = inertDocument.createDocumentFragment();
  for (const node of [...scratch.childNodes])
    if (!isTextNode(node) || node.data.trim() !== '') fragment.append(node);
  return fragment;
}

/** The HTML of the node's children, which are taken out of it. */
export function fragmentToHtml(node: DocumentFragment | Element): string {
  return moveChildren(node, inertDocument.createElement('div')).innerHTML;
}

const htmlEscapes: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
  '\0': '&#0;',
};

export function escapeHtml(text: string): string {
  return text.replace(/[&<>"'\0]/g, character => htmlEscapes[character]);
}

/** A selector that finds the same element in a copy of the page. */
export function selectorPath(
  element: MaybeNode,
  root: Element = document.documentElement,
): string | undefined {
  if (!isElementNode(element)) return undefined;
  const steps: string[] = [];
  for (let step: Element | null = element; step && step !== root; step = step.parentElement) {
    const tag = step.tagName.toLowerCase();
    if (step.id) {
      steps.unshift(`${tag}#${CSS.escape(step.id)}`);
      break;
    }
    let n = 1;
    for (let sibling = step.previousElementSibling; sibling; sibling = sibling.previousElementSibling)
      if (sibling.tagName === step.tagName) n++;
    steps.unshift(n > 1 ? `${tag}:nth-of-type(${n})` : tag);
  }
  return steps.join(' > ');
}

/** The parent frame's document, or null when the page may not reach it. */
export function parentDocument(): Document | null {
  try {
    return window.parent.document ?? null;
  } catch {
    return null;
  }
}

export function parentWindow(): Window | null {
  return parentDocument() && window.parent;
}

const svgNamespace = 'http://www.w3.org/2000/svg';
const xlinkNamespace = 'http://www.w3.org/1999/xlink';

/** Shows a symbol of the page's icon sprite. */
export function createSvgIcon(viewBox: string | null | undefined, id: string): SVGSVGElement {
  const svg = document.createElementNS(svgNamespace, 'svg');
  if (viewBox) svg.setAttribute('viewBox', viewBox);
  const use = document.createElementNS(svgNamespace, 'use');
  use.setAttributeNS(xlinkNamespace, 'href', `#${id}`);
  svg.append(use);
  return svg;
}

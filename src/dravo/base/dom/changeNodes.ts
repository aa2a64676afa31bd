import { isInlineNode, isInlineWrapper, isWhitespaceNode } from './nodeKinds';

export function detachNode(node: Node): void {
  node.parentNode?.removeChild(node);
}

/** Takes the node away, and the formatting or the link that held nothing else. */
export function removeWithWrappers(node: ChildNode): void {
  const { parentNode: parent } = node;
  if (isInlineWrapper(parent) && parent.childNodes.length === 1) removeWithWrappers(parent);
  else node.remove();
}

/** Puts an element of another tag with the same attributes and children in the element's place. */
export function changeTagName(element: HTMLElement, tag: string): HTMLElement {
  const changed = element.ownerDocument.createElement(tag);
  for (const { name, value } of element.attributes) changed.setAttribute(name, value);
  changed.append(...element.childNodes);
  element.replaceWith(changed);
  return changed;
}

/** Puts the element's children in its place. */
export function flattenElement(element: Element): void {
  element.replaceWith(...element.childNodes);
}

/** Puts the node into the wrapper, and the wrapper in the node's place. */
export function wrap(node: Node, wrapper: HTMLElement): HTMLElement {
  node.parentNode?.replaceChild(wrapper, node);
  wrapper.append(node);
  return wrapper;
}

/** Puts each run of inline children into a paragraph of its own. */
export function unflattenElement(element: HTMLElement): void {
  let paragraph: HTMLElement | null = null;
  for (const child of [...element.childNodes]) {
    if (!isInlineNode(child)) {
      paragraph = null;
      continue;
    }
    if (!paragraph) {
      if (isWhitespaceNode(child)) continue;
      paragraph = element.ownerDocument.createElement('div');
      child.before(paragraph);
    }
    paragraph.append(child);
  }
}

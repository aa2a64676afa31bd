import { computedStyleOf, offsetHeight, offsetLeft, offsetTop, offsetWidth } from '../page/dom';

/** Whether the layout gives the element neither a size nor a place. */
export function isNodeHidden(node: Node, tag: string): boolean {
  const element = node as HTMLElement;
  try {
    if (offsetWidth(element) > 0 || offsetHeight(element) > 0) return false;
    if (offsetLeft(element) > 0 || offsetTop(element) > 0) return false;
    return tag !== 'div' || (element.style.display || computedStyleOf(element).display) !== 'inline';
  } catch {
    // An element of another vocabulary, which has no place of this kind.
    return true;
  }
}

import { computedStyleOf } from '../page/dom';

/** Whether the layout gives the element neither a size nor a place. */
export function isNodeHidden(node: Node, tag: string): boolean {
  const element = node as HTMLElement;
  if (element.offsetWidth > 0 || element.offsetHeight > 0) return false;
  if (element.offsetLeft > 0 || element.offsetTop > 0) return false;
  const { display } = computedStyleOf(element);
  // It has no box of its own, but what it holds has.
  if (display === 'contents') return false;
  return tag !== 'div' || (element.style?.display || display) !== 'inline';
}

import { zeroWidthSpace } from './emptiness';
import { isInlineWrapper, isPhrase } from './nodeKinds';

/** A second element of the kind; what names the first stays with it. */
export function twinOf(element: HTMLElement): HTMLElement {
  const twin = element.cloneNode(false) as HTMLElement;
  for (const name of ['id', 'data-other-props', 'data-object-line']) twin.removeAttribute(name);
  return twin;
}

/** Parts each element around the node, up to that one, so that the node stands between its halves. */
export function liftOutOf(outermost: HTMLElement, node: ChildNode): void {
  while (outermost.contains(node)) {
    const first = node.parentElement!;
    const second = twinOf(first);
    while (node.nextSibling) second.append(node.nextSibling);
    first.after(node, second);
    for (const half of [first, second])
      if (
        (isInlineWrapper(half) || isPhrase(half)) &&
        !half.textContent?.replaceAll(zeroWidthSpace, '') &&
        !half.querySelector('*:not(br)')
      )
        half.remove();
  }
}

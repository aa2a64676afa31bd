import { isTextNode } from '../../base/dom/nodeKinds';
import { getNodeLeaves } from '../../base/dom/walkNodes';

/** Gives a link another text, in the formats that its text began with. */
export function setLinkText(anchor: Element, text: string): void {
  if (anchor.textContent === text) return;
  const first = getNodeLeaves(anchor).find(isTextNode);
  if (!first) {
    anchor.textContent = text;
    return;
  }
  first.data = text;
  for (let at: Node = first; at !== anchor; at = at.parentNode!)
    while (at.nextSibling) at.nextSibling.remove();
}

import { flattenElement } from '../../base/dom/changeNodes';
import { getTagName, isElementNode } from '../../base/dom/nodeKinds';
import { emptyVqmlElements, vqmlElements } from '../../base/editor/vqmlElements';
import { EditorLogger } from '../../base/log/editorLog';

const log = new EditorLogger('dravo.util.vqml');

function sanitizeElement(element: Element): void {
  const tag = getTagName(element);
  const allowed = vqmlElements.get(tag);
  if (!allowed) {
    log.info(`removing forbidden element <${element.tagName}>`);
    flattenElement(element);
    return;
  }
  if (emptyVqmlElements.includes(tag)) element.replaceChildren();
  for (const name of element.getAttributeNames()) if (!allowed.has(name)) element.removeAttribute(name);
}

/** Leaves only what a stored note may hold; the content of any other element takes its place. */
export function sanitize(root: Node): void {
  if (!isElementNode(root) && !(root instanceof DocumentFragment)) return;
  // Every subtree is clean before its parent, however deep the markup goes.
  const elements = [...root.querySelectorAll('*')].reverse();
  for (const element of elements) sanitizeElement(element);
  if (isElementNode(root)) sanitizeElement(root);
}

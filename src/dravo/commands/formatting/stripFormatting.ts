import { flattenElement } from '../../base/dom/changeNodes';
import { isBlockNode, isElementNode, isInlineStyleNode, isTextNode, matches } from '../../base/dom/nodeKinds';
import { getNodeStyle, type NodeStyle } from '../../base/styles/nodeStyle';

/** What says more than how text looks keeps its style: files, encrypted text, code and tables' measures. */
const kept =
  '.vq-media, vq-media, .vq-crypt, .vq-crypt *, .vq-todo, .vq-code, table, colgroup, col, tr, td, th';
const linkAttributes = ['href', 'rev'];
const simple = ['bold', 'italic', 'underline', 'strikethrough'];

/** The simple formats that the text has from the elements around it, up to the root. */
function simpleStyle(text: Node, root: Node): string {
  const style: NodeStyle = {};
  for (let at = text.parentNode; at; at = at.parentNode) {
    const own = getNodeStyle(at);
    for (const name of simple) if (own[name] !== undefined) style[name] ??= own[name];
    if (matches(at, 'sub, sup')) style.position ??= at.matches('sub') ? 'sub' : 'super';
    if (at === root) break;
  }
  const lines = [style.underline && 'underline', style.strikethrough && 'line-through'].filter(Boolean);
  return [
    style.bold && 'font-weight: bold;',
    style.italic && 'font-style: italic;',
    lines.length && `text-decoration: ${lines.join(' ')};`,
    style.position && `vertical-align: ${style.position};`,
  ]
    .filter(Boolean)
    .join(' ');
}

function textsOf(root: Node): Text[] {
  if (isTextNode(root)) return [root];
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts.filter(text => text.data && !text.parentElement?.closest('.vq-crypt, .vq-code'));
}

function strip(element: HTMLElement): void {
  if (element.matches(kept)) return;
  const isFormatting: boolean = isInlineStyleNode(element);
  if (isFormatting) flattenElement(element);
  else if (element.matches('a')) {
    for (const name of element.getAttributeNames())
      if (!linkAttributes.includes(name)) element.removeAttribute(name);
  } else if (isBlockNode(element)) {
    element.removeAttribute('style');
    element.removeAttribute('align');
  }
}

/** Takes the looks from all that the node holds, and tells what stands in its place. */
export function removeFormatting(node: Node): Node[] {
  if (!isElementNode(node)) return [node];
  const content = isInlineStyleNode(node) ? [...node.childNodes] : [node];
  for (const element of [...node.querySelectorAll<HTMLElement>('*')].reverse()) strip(element);
  const result = isInlineStyleNode(node) ? [...node.childNodes] : content;
  strip(node);
  return result;
}

/** Leaves bold, italic, lines and raised or lowered text, and nothing else. */
export function simplifyFormatting(node: Node): Node[] {
  const styles = textsOf(node).map((text): [Text, string] => [text, simpleStyle(text, node)]);
  const result = new Set(removeFormatting(node));
  for (const [text, style] of styles) {
    if (!style) continue;
    const before = text.previousSibling;
    const isContinued = matches(before, 'span') && before.getAttribute('style') === style;
    const span = isContinued ? before : document.createElement('span');
    if (!isContinued) {
      span.setAttribute('style', style);
      text.before(span);
    }
    span.append(text);
    if (result.delete(text)) result.add(span);
  }
  return [...result];
}

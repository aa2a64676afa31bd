import { isBlockNode, isElementNode, isList } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';

/** Runs of spaces stay as wide as they are. */
const keepSpaces = (text: string) => text.replaceAll('  ', ' \u00a0');

function lineOf(text: string): HTMLElement {
  const line = document.createElement('div');
  line.append(text.trim() ? keepSpaces(text) : document.createElement('br'));
  return line;
}

/** Puts the node's text in its place, a paragraph for each line. */
export function makePlainText(node: Node): Node[] {
  if (!isElementNode(node)) return [node];
  // Its text would stand in the clear, or be lost.
  if (node.matches('.vq-crypt')) return [node];
  if (node.querySelector('.vq-crypt')) return [...node.childNodes].flatMap(makePlainText);
  const holder = document.createElement('div');
  holder.append(node.cloneNode(true));
  const text = plainText(holder);
  const isBlock: boolean = isBlockNode(node);
  if (!isBlock && !text.includes('\n')) {
    const span = document.createElement('span');
    span.append(keepSpaces(text));
    node.replaceWith(span);
    return [span];
  }
  const lines = text.split('\n').map(lineOf);
  if (node.matches('td, th, li')) node.replaceChildren(...lines);
  else if (isList(node.parentNode)) {
    // A list holds items only: the lines go to the one before.
    let item = node.previousElementSibling;
    while (item && !item.matches('li')) item = item.previousElementSibling;
    if (item) item.append(...lines);
    else node.parentNode.before(...lines);
    node.remove();
  } else node.replaceWith(...lines);
  return lines;
}

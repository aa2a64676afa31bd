import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { wrap } from '../../base/dom/changeNodes';
import { createElement } from '../../base/dom/createElement';
import { isBlockNode, isBr, isElementNode, isList, isWhitespaceNode } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';
import type { Editor } from '../../base/editor/Editor';

/** Runs of spaces stay as wide as they are. */
const keepSpaces = (text: string) => text.replaceAll('  ', ' \u00a0').replace(/^ /, '\u00a0');

function textOf(element: HTMLElement, editor: Editor): string {
  const holder = inertDocument.createElement('div');
  holder.append(inertDocument.importNode(element, true));
  // What a picture stands for, a list of tasks or a link, only its filter knows.
  const needsFilters = holder.querySelector('img:not(.vq-todo, .vq-media)');
  return plainText(needsFilters ? parseInert(editor.plugins.getClipboardContent(holder)) : holder);
}

/** Puts the node's text in its place, in the font of plain text and with a paragraph for each line. */
export function makePlainText(node: Node, editor: Editor): Node[] {
  const inFont = (...content: (string | Node)[]) =>
    createElement('font', { face: editor.config.defaults.plainTextFont }, ...content);
  if (isBr(node) || isWhitespaceNode(node)) return [node];
  if (!isElementNode(node)) return [wrap(node, inFont())];
  // Its text would stand in the clear, or be lost.
  if (node.matches('.vq-crypt')) return [node];
  if (node.querySelector('.vq-crypt'))
    return [...node.childNodes].flatMap(child => makePlainText(child, editor));
  const text = textOf(node, editor);
  const isBlock: boolean = isBlockNode(node);
  if (!isBlock && !text.includes('\n')) {
    const plain = inFont(keepSpaces(text) || (node.parentNode?.textContent ? '' : createElement('br')));
    node.replaceWith(plain);
    return [plain];
  }
  const lines = text
    .split('\n')
    .map(line => createElement('div', {}, inFont(line.trim() ? keepSpaces(line) : createElement('br'))));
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

import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { flattenElement, wrap } from '../../base/dom/changeNodes';
import { createElement } from '../../base/dom/createElement';
import {
  isBlockNode,
  isBr,
  isElementNode,
  isInlineStyleNode,
  isList,
  isWhitespaceNode,
} from '../../base/dom/nodeKinds';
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

/** Around what stays: an encrypted passage, or a comment on its words. A table then keeps its cells. */
function makePartsPlain(element: HTMLElement, editor: Editor): Node[] {
  const isTable: boolean = element.matches('vq-table, table');
  const parts = isTable ? element.querySelectorAll('td, th') : element.childNodes;
  const plain = [...parts].flatMap(part => makePlainText(part, editor));
  if (element.querySelector('.vq-crypt')) return plain;
  const isFormatting: boolean = isInlineStyleNode(element);
  if (isFormatting || element.matches('a, .vq-code')) flattenElement(element);
  else if (element.matches('div, p, h1, h2, h3, h4, h5, h6')) {
    const line = createElement('div', {}, ...element.childNodes);
    element.replaceWith(line);
    return [line];
  }
  return plain;
}

/** Puts the node's text in its place, in the font of plain text and with a paragraph for each line. */
export function makePlainText(node: Node, editor: Editor): Node[] {
  const inFont = (...content: (string | Node)[]) =>
    createElement('font', { face: editor.config.defaults.plainTextFont }, ...content);
  if (isBr(node) || isWhitespaceNode(node)) return [node];
  if (!isElementNode(node)) return [wrap(node, inFont())];
  // Its text would stand in the clear, or be lost.
  if (node.matches('.vq-crypt')) return [node];
  if (node.matches('vq-comment') || node.querySelector('.vq-crypt, vq-comment'))
    return makePartsPlain(node, editor);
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
